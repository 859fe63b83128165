// A view of one section of a program document, which reads its keys by the rules of docs/programs.md.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/program/section_keys.h"
#include "engine/stages/controls/sampled_time.h"

#include <optional>

namespace vorlan
{
// A section that is missing has no keys, so it reads as all defaults. Of equal keys the last counts.
class Section
{
public:
    explicit Section (const CoreNode* sectionNode) : node (sectionNode) {}

    // Whether the section exists; it may be empty.
    explicit operator bool() const { return node != nullptr; }

    Section child (std::string_view key) const
    {
        return Section (node != nullptr ? node->findChild (key) : nullptr);
    }
    Section child (std::string_view keyword, int index) const { return child (numberedKey (keyword, index)); }
    EngineVector<Section> children (std::string_view key) const; // in document order

    // A key written as 0, or empty, is present.
    bool has (std::string_view key) const { return node != nullptr && node->hasValue (key); }

    std::optional<CoreString> findText (std::string_view key) const;
    CoreString text (std::string_view key, std::string_view fallback = {}) const;

    // A number that is not finite counts as absent, and so do decibels whose gain is not.
    std::optional<double> findNumber (std::string_view key) const;
    std::optional<double> findGain (std::string_view key) const;

    double number (std::string_view key, double fallback = 0) const
    {
        return findNumber (key).value_or (fallback);
    }
    double gain (std::string_view key) const { return findGain (key).value_or (1); }
    bool flag (std::string_view key) const { return number (key) != 0; }

    // Truncated, and clamped to the type's range.
    int integer (std::string_view key, int fallback = 0) const;
    std::int16_t shortInteger (std::string_view key, int fallback = 0) const;

    // In samples. savedTime is for the keys that a save writes.
    int time (std::string_view key, int rate) const;
    SampledTime savedTime (std::string_view key, int rate, int fallback = 0) const;

    // The folder, FILEPATH and the file's name, with "/" for "\".
    CoreString filePath (std::string_view folder, std::string_view nameKey) const;

private:
    const CoreNode* node;
};

// Calls the reader with each of the sections KIND1, KIND2 and so on that is there, and the component of that
// number. Returns the highest index, or -1.
template <typename Several, typename Reader>
int readNumbered (const Section& parent, std::string_view kind, const Several& several, Reader read)
{
    int last = -1;
    for (int index = 0; index < std::ssize (several); ++index)
        if (const auto section = parent.child (kind, index))
        {
            read (section, *several[std::size_t (index)]);
            last = index;
        }
    return last;
}
} // namespace vorlan
