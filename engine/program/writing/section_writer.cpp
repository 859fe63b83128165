// Writes the keys of one section of a program document.
#include "engine/program/writing/section_writer.h"

#include "engine/program/times.h"
#include "engine/stages/controls/control.h"

namespace vorlan
{
SectionWriter SectionWriter::open (std::string_view key)
{
    auto* found = node.findChild (key);
    auto& section = found != nullptr ? *found : node.addChild (key);

    // An empty section was read with an empty value in it. Once there are keys beside that value, it would be
    // lost at the next save, so it is removed here.
    if (section.children().size() == 1 && section.firstChild()->isValue())
        section.clearChildren();
    return SectionWriter (section);
}

void SectionWriter::text (std::string_view key, std::string_view value)
{
    auto element = CoreNode::fromText (key);
    element->addChild (value);
    replace (std::move (element));
}

void SectionWriter::number (std::string_view key, double value)
{
    text (key, CoreString::constructFromDouble (value));
}

void SectionWriter::integer (std::string_view key, int value)
{
    text (key, CoreString::constructFromInt (value));
}

void SectionWriter::level (std::string_view key, double gain)
{
    number (key, gainToDb (gain));
}

void SectionWriter::time (std::string_view key, SampledTime time)
{
    number (key,
            time.storedMicroseconds != 0 ? time.storedMicroseconds : samplesToTime (time.samples, time.rate));
}

void SectionWriter::operand (std::string_view key, const Control& control)
{
    text (key, control.text());
}

// Removes all elements of that name, since the reader would take any that stayed.
void SectionWriter::remove (std::string_view key)
{
    while (node.takeChild (key) != nullptr)
    {
    }
}

void SectionWriter::replace (CoreNode::Owned element)
{
    node.takeChild (element->name());
    node.addChild (std::move (element));
}
} // namespace vorlan
