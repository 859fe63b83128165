// Writes the keys of one section of a program document, in the forms that docs/programs.md describes.
#pragma once

#include "engine/documents/keyword_tree.h"
#include "engine/program/section_keys.h"
#include "engine/stages/controls/sampled_time.h"

namespace vorlan
{
class Control;

// Writing a key removes the first one of its name and appends the new one. The reader takes the last, so the
// new one counts even where a document has several.
class SectionWriter
{
public:
    explicit SectionWriter (CoreNode& section) : node (section) {}

    // Opens the last section of that name, which is also the one that the reader takes. A missing section is
    // created.
    SectionWriter open (std::string_view key);

    // The section is built whole, and only then replaces the old one.
    template <typename Fill>
    void section (std::string_view key, Fill fill)
    {
        auto fresh = CoreNode::fromText (key);
        SectionWriter writer (*fresh);
        fill (writer);
        replace (std::move (fresh));
    }

    void text (std::string_view key, std::string_view value);
    void number (std::string_view key, double value);
    void integer (std::string_view key, int value);
    void flag (std::string_view key, bool value) { integer (key, value); }
    void level (std::string_view key, double gain);
    void time (std::string_view key, SampledTime);

    // A constant with ten decimals, or else the name of the signal.
    void operand (std::string_view key, const Control&);

    void remove (std::string_view key);

private:
    void replace (CoreNode::Owned);

    CoreNode& node;
};
} // namespace vorlan
