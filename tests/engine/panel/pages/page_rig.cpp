// A real engine on a copy of the folder `fixture`, and its panel in the test's hands.
#include "tests/engine/panel/pages/page_rig.h"

#include <algorithm>

namespace test
{
namespace
{
constexpr std::size_t kRowsAboveStrip = 14;

void insertBefore (const TemporaryFolder& folder, std::string_view file, std::string_view endTag,
                   std::string_view keys)
{
    auto document = folder.read (file);
    folder.write (file, document.insert (document.rfind (endTag), keys));
}
} // namespace

PageRig::PageRig()
{
    // Windows finds no folder whose name ends in a separator.
    const auto pathOf = [] (const std::string& text) { return std::u8string (text.begin(), text.end() - 1); };
    std::filesystem::copy (pathOf (kPageFixture), pathOf (folder.path()),
                           std::filesystem::copy_options::recursive);
}

void PageRig::configure (std::string_view keys) const
{
    insertBefore (folder, "ORVANTHELIUM.XML", "</MASTER>", keys);
}

void PageRig::extendSkin (std::string_view keys) const
{
    insertBefore (folder, "Skins/Plain/ROM.XML", "</SKIN>", keys);
}

void PageRig::listManyPrograms (int count) const
{
    std::string entries;
    for (int index = 0; index < count; ++index)
    {
        const auto number = std::to_string (index);
        const auto category = std::string (index < 10 ? "C0" : "C").append (number);
        const auto file = std::string ("P").append (number).append (".xml");

        folder.write ("Programs/" + file, "<PROGRAM><NAME>P" + number + "</NAME><CATEGORY>" + category
                                              + "</CATEGORY><A1></A1></PROGRAM>");
        entries += "<PROGRAM><SEQUENCE>" + number + "</SEQUENCE><FILENAME>" + file + "</FILENAME></PROGRAM>";
    }
    folder.write ("Lists/A.xml", "<SETUP>" + entries + "</SETUP>");
}

void PageRig::boot()
{
    panel.reset();
    engine.emplace (folder.path());
    panel.emplace (*engine);
    takeReports();
}

void PageRig::pressOn (std::string_view text)
{
    const auto lines = panel->screen();
    for (std::size_t index = 0; index < lines.size(); ++index)
        if (const auto column = lines[index].find (text); column != std::string::npos)
            return panel->press (int (column), int (index));

    throw CoreAnsx ("\"" + std::string (text) + "\" is not on this screen:" + screenLike (""));
}

void PageRig::pressButton (std::string_view name)
{
    constexpr int buttonRow = kRowsAboveStrip - 1;
    for (const std::string_view scroll : { "More>", "More>", "<More", "<More", "" })
    {
        const auto buttons = row (buttonRow);
        if (const auto column = buttons.find (name); column != std::string::npos)
            return panel->press (int (column), buttonRow);
        if (const auto column = buttons.find (scroll); column != std::string::npos && ! scroll.empty())
            panel->press (int (column), buttonRow);
    }
    throw CoreAnsx ("there is no button " + std::string (name) + ":" + screenLike (""));
}

std::string PageRig::highlighted (int index)
{
    auto grid = engine->panel().buildCellGrid();
    engine->panel().fillCellGrid (grid, engine->panel().blinkTiming().startMilliseconds);
    const auto& inverse = grid.layers[1];

    auto line = row (index);
    line.resize (std::size_t (inverse.columns), ' ');
    for (int column = 0; column < inverse.columns; ++column)
        if (grid.values[inverse.indexOf (column, index)] == DisplayCellGrid::kNoCharacter)
            line[std::size_t (column)] = '_';
    return line.erase (line.find_last_not_of ('_') + 1);
}

ScreenLines PageRig::screen() const
{
    auto lines = panel->screen();
    lines.resize (std::min (lines.size(), kRowsAboveStrip));
    return lines;
}

std::string PageRig::screenLike (std::string_view expected) const
{
    std::string all = "\n";
    for (auto line : screen())
    {
        expected.remove_prefix (std::min (expected.find ('\n'), expected.size() - 1) + 1);
        const auto pattern = expected.substr (0, expected.find ('\n'));

        for (auto column = pattern.find ('~'); column != std::string::npos;
             column = pattern.find ('~', column + 1))
        {
            line.resize (std::max (line.size(), column + 1), ' ');
            line[column] = '~';
        }
        all += line + '\n';
    }
    return all;
}

std::string PageRig::takeReports()
{
    std::string digits;
    for (const auto opcode : engine->takeReports())
        digits += char ('0' + int (opcode));
    return digits;
}
} // namespace test
