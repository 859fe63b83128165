// Base64 decoding, for containers that are appended to a text file. One of the engine's services for others.
#pragma once

#include "engine/runtime/files/byte_writer.h"

namespace vorlan
{
// Returns the bytes. The first character outside the alphabet ends the input, be it "=" or a line break.
std::string decodeBase64 (std::string_view characters);

// Decodes what one writer holds in memory into a new one.
CoreRef<ByteWriter> decodeBase64Bytes (const CoreRef<ByteWriter>& input);
} // namespace vorlan
