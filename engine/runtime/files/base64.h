// Base64 decoding, for containers that are appended to a text file.
#pragma once

#include "engine/runtime/files/byte_writer.h"

namespace vorlan
{
// Returns the bytes. The first character outside the alphabet ends the input, be it "=" or a line break.
std::string decodeBase64 (std::string_view characters);

// The same from one writer's memory into a new one's.
CoreRef<ByteWriter> decodeBase64Bytes (const CoreRef<ByteWriter>& input);
} // namespace vorlan
