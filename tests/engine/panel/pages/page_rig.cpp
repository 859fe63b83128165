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
    const auto pathOf = [] (const std::string& text) { return std::u8string (text.begin(), text.end()); };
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
