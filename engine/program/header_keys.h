// The table of a program's header keys, which serves the reader and the writer.
#pragma once

#include "engine/program/program_header.h"

#include <span>
#include <variant>

namespace vorlan
{
struct HeaderKey
{
    // How a number in the document becomes the member.
    enum class Conversion
    {
        none,
        decibels, // to a gain
        percent,  // to a fraction
        int16,    // saturating
        lowByte
    };

    std::string_view key;
    std::variant<CoreString ProgramHeader::*, double ProgramHeader::*, int ProgramHeader::*,
                 bool ProgramHeader::*>
        member;
    Conversion conversion = Conversion::none;
    bool isSaved = false;
};

// The saved ones stand in the order in which they are written. A key's default is its member's, but
// SYNCINITEND's is SYNCINITBEGIN.
std::span<const HeaderKey> headerKeys();
} // namespace vorlan
