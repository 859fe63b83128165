// The values of a RAW vector, from a CSV list or an audio file.
#include "engine/stages/vectors/raw_vector_file.h"

#include "engine/convolution/audio_files/wave_reader.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/numbers/foreign_numbers.h"

namespace vorlan
{
SampleArray readCsvValues (std::string_view text, const CoreRef<CorePool>& pool)
{
    SampleArray values (pool, std::ranges::count (text, ';'));
    for (auto& value : values.all())
    {
        const auto end = text.find (';');
        EngineBytes number (text.substr (0, end));
        std::erase (number, '\n');
        value = finiteOrZero (CoreString (std::string_view (number)).toDouble());
        text.remove_prefix (end + 1);
    }
    return values;
}

RawVectorFile::RawVectorFile (CoreRef<CorePool> valuePool, CoreRef<CoreFsys> fileSystem)
    : pool (std::move (valuePool)), files (std::move (fileSystem))
{
}

std::int32_t RawVectorFile::load (std::string_view path)
{
    loaded = {};
    loaded = fileExtension (path) == ".CSV" ? readList (path) : readAudio (path);
    return count();
}

SampleArray RawVectorFile::readList (std::string_view path) const
{
    // The file system doesn't cache the text, so the next load sees an edit.
    const auto text = files->readItemText (path);
    return text ? readCsvValues (*text, pool) : SampleArray();
}

SampleArray RawVectorFile::readAudio (std::string_view path) const
{
    WaveReader reader (files, pool);
    reader.open (path);

    SampleArray samples (pool, reader.frames());
    reader.readBlock (samples.size(), samples.data(), samples.data());
    return samples;
}
} // namespace vorlan
