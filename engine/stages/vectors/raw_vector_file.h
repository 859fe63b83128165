// The values of a RAW vector, from a CSV list or an audio file.
#pragma once

#include "engine/convolution/scheme/sample_array.h"
#include "engine/storage/file_system.h"

namespace vorlan
{
// Numbers that each end with ';'. Line feeds count for nothing, wherever they stand. What is no number, or
// not a finite one, reads 0.
SampleArray readCsvValues (std::string_view text, const CoreRef<CorePool>& pool);

// Belongs to one thread at a time, never the audio thread.
class RawVectorFile
{
public:
    RawVectorFile (CoreRef<CorePool> pool, CoreRef<CoreFsys> files);

    // Drops the last file's values and returns how many this one has. A ".CSV" file that can't be read has
    // none. Any other is an audio file, of which the second channel counts if it has one; it is never
    // resampled, and throws CoreAnsx when it can't be read. The caller must not hold the file system's lock.
    std::int32_t load (std::string_view path);

    std::int32_t count() const { return loaded.size(); }
    std::span<const double> values() const { return loaded.all(); }

private:
    SampleArray readList (std::string_view path) const;
    SampleArray readAudio (std::string_view path) const;

    CoreRef<CorePool> pool;
    CoreRef<CoreFsys> files;
    SampleArray loaded;
};
} // namespace vorlan
