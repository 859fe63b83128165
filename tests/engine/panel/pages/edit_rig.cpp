// The page rig, with the ways to the edit pages and a view of what they change.
#include "tests/engine/panel/pages/edit_rig.h"

#include "platform/ascii.h"
#include "platform/number_text.h"

namespace test
{
namespace
{
// The rig prepares a program for the boot, finds the way to a page, works its fields by control
// slots or keys, and tells what each step has changed. For that, takeChanges() has keysOf()
// flatten the program's text into paths and values, compares them with those of the call before
// and keeps the new ones as the next starting point. Tests must therefore call it once before the
// step that they want to measure.
constexpr auto kAwkwardProgram = R"(<PROGRAM>
  <NAME>Studio</NAME><MIX1>0.123456789</MIX1><MIX2>-0.5</MIX2>
  <GAINPADOUT>-50</GAINPADOUT><FEEDBACKSOURCE>0.25</FEEDBACKSOURCE><GAINDRYSOURCE>0.25</GAINDRYSOURCE>
  <H1><ELEMENT><VECTOR><ELEMENT><FILENAME>Decay.wav</FILENAME></ELEMENT></VECTOR></ELEMENT></H1>
  <LFO1>
    <MINRATE>1</MINRATE><MAXRATE>40</MAXRATE><SOURCE>0.25</SOURCE><SHAPE>Sine</SHAPE><RATEQUANTIZE>3</RATEQUANTIZE>
  </LFO1>
  <FUN1><A>1.23456789</A><B>0.123456789</B><FUN>RESERVED</FUN></FUN1>
  <EVF1>
    <EXP>58</EXP><OUTPUTBALANCE>0.123</OUTPUTBALANCE>
    <MINATTACK>13605.5</MINATTACK><MAXATTACK>6000000</MAXATTACK><ATTACKSOURCE>0.5</ATTACKSOURCE>
    <MINRELEASE>100</MINRELEASE><MAXRELEASE>13605.5</MAXRELEASE><RELEASESOURCE>0.25</RELEASESOURCE>
    <DATTACKSOURCE>0.25</DATTACKSOURCE><DRELEASESOURCE>0.75</DRELEASESOURCE>
    <FILTERSOURCE>0.5</FILTERSOURCE><FILTERFREQUENCY>80.5</FILTERFREQUENCY><FILTERORDER>5</FILTERORDER>
  </EVF1>
  <ENV1>
    <CONTROL><ACTIVSOURCE>0.5</ACTIVSOURCE><DEACTIVSOURCE>0.25</DEACTIVSOURCE></CONTROL>
    <LEVEL><START>-0.5</START><ATTACK>2</ATTACK><BREAK>0.75</BREAK><SUSTAIN>0.25</SUSTAIN></LEVEL>
    <TIME><ATTACK>13605.5</ATTACK><DECAY>900000</DECAY><SLOPE>100</SLOPE><RELEASE>40000</RELEASE></TIME>
    <CURVE><ATTACK>12</ATTACK></CURVE>
  </ENV1>
  <DNM1>
    <INPUTSOURCE>EVF1</INPUTSOURCE><THRESHOLDSOURCE>0.5</THRESHOLDSOURCE><RATIOCOMSOURCE>0.25</RATIOCOMSOURCE>
    <RANGELIMIT>80</RANGELIMIT><GAINPADFACTOR>-3</GAINPADFACTOR>
  </DNM1>
  <DISPLAY><PRM1>
    <A>0.123456789</A><B>-1.5</B><FUN>RESERVED</FUN><LABEL>A long label</LABEL><PRELABEL>12</PRELABEL>
    <MINVALUE>0.123456789</MINVALUE><MAXVALUE>6.5</MAXVALUE>
  </PRM1></DISPLAY>
</PROGRAM>)";

// Normalises numbers: 0.5000000000 becomes 0.5.
std::string plainly (std::string_view text)
{
    const std::string value (platform::trimAscii (text));
    // Names such as MIX1 contain other characters and stay as they are. Numbers are cut to ten
    // significant digits, so a different spelling of the same value is no change.
    const auto isNumber = ! value.empty() && value.find_first_not_of ("+-.0123456789E") == std::string::npos;
    return isNumber ? platform::formatDouble ("%.10g", platform::parseDouble (value)) : value;
}

// The document's values by their paths below the root, such as LFO1/SHAPE.
std::map<std::string, std::string> keysOf (std::string_view document)
{
    std::map<std::string, std::string> keys;
    std::string path;

    // The search starts behind the root's own bracket, which keeps the root out of the paths. Each
    // element needs a start and an end tag for the path to come out right.
    for (auto at = document.find ('<', 1); at != std::string::npos; at = document.find ('<', at + 1))
    {
        const auto end = document.find ('>', at);
        if (document[at + 1] == '/')
        {
            // A closing tag drops the last part: /LFO1/SHAPE becomes /LFO1. At the root's closing
            // tag the path is empty, and rfind() would find nothing to cut at.
            path.resize (path.empty() ? 0 : path.rfind ('/'));
            continue;
        }

        path.append ("/").append (document.substr (at + 1, end - at - 1));
        // Only an element whose next tag is a closing one has a value of its own. If a path occurs
        // twice, the last value stays.
        if (const auto next = document.find ('<', end); document[next + 1] == '/')
            keys[path.substr (1)] = plainly (document.substr (end + 1, next - end - 1));
    }
    return keys;
}
} // namespace

void EditRig::useAwkwardProgram() const
{
    folder.write ("Programs/Studio.xml", kAwkwardProgram);
}

void EditRig::open (std::string_view button)
{
    // This page has no button in the bottom row. The way leads through the list, where the first
    // PRM must be selected before EDIT.
    if (button == page_word::parameter)
    {
        open (page_word::parameterList);
        panel->press (4, 2);
        return pressOn ("EDIT");
    }

    // The page of a single PRM offers only the way back to the list, which has the other buttons.
    if (panel->page() == int (PageNumber::parameter))
        pressOn ("PRMs");
    // The kernel page opens from the program page itself; the others lie behind EDIT.
    if (panel->page() == int (PageNumber::program) && button != page_word::kernel)
        pressOn ("EDIT");

    pressButton (button);
}

void EditRig::turn (int column, int row, double position, int slot)
{
    // The press selects the field that the slots then act on.
    panel->press (column, row);
    control_slot::move (engine->panel().handle(), slot, position);
    panel->settle();
}

void EditRig::enter (int column, int row, std::string_view keys)
{
    // A typed dot deletes a character. The dots must outnumber the characters of the old text, so
    // it may have 32 at most.
    const std::string deleteAll (32, '.');
    panel->press (column, row);
    panel->type (deleteAll + std::string (keys) + "\r");
}

std::string EditRig::takeChanges()
{
    const auto keys = keysOf (text (TextId::programDocument));
    std::string changes;

    for (const auto& [path, value] : keys)
        if (const auto last = lastKeys.find (path); last == lastKeys.end() || last->second != value)
            changes += " " + path + "=" + value;
    // Vanished keys need a pass of their own, as the new map no longer holds them.
    for (const auto& [path, value] : lastKeys)
        if (! keys.contains (path))
            changes += " no " + path;

    lastKeys = keys;
    return std::string (platform::trimAscii (changes));
}
} // namespace test
