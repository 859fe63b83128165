// A text or a number that is typed in.
#include "engine/panel/widgets/edit_field.h"

#include "engine/runtime/text/runtime_texts.h"

#include <algorithm>
#include <optional>

namespace vorlan
{
namespace
{
constexpr char kBackspace = 8, kReturn = 13;
constexpr char kEnd = '#', kHome = '$', kLeft = '%', kRight = '\'', kInsert = '-', kDelete = '.';

// With a blank, since the text "0" stands for none and is not drawn.
constexpr auto kZero = "0 ";

bool isDigit (char key)
{
    return key >= '0' && key <= '9';
}

// Documents have no escapes, so these would not come back from the file that the text is saved in.
bool isUnsafeInDocuments (char key)
{
    return key == '<' || key == '"' || key == '\0';
}

std::optional<char> characterOf (char key, EditField::Kind kind)
{
    if (kind == EditField::Kind::text)
        return isUnsafeInDocuments (key) ? std::nullopt : std::optional (key == '_' ? '-' : key);

    if (isDigit (key))
        return key;
    if (kind == EditField::Kind::integer)
        return {};

    if (key == ',' || key == ' ')
        return '.';
    if (key == 'N' || key == 'n')
        return '-';
    return key == '+' ? std::optional (key) : std::nullopt;
}

std::string fittedTo (int width, std::string_view text)
{
    std::string line (text);
    line.resize (std::size_t (width), ' ');
    return line;
}

int lengthWithoutBlanks (std::string_view line)
{
    return int (line.find_last_not_of (' ') + 1);
}
} // namespace

void EditField::place (int newColumn, int newRow, int newWidth, bool emptiedForEditing, Kind newKind)
{
    column = newColumn;
    row = newRow;
    width = newWidth;
    area = { column, row, width, 1 };
    clearOnEdit = emptiedForEditing;
    kind = newKind;
    hidden = false;
}

void EditField::setArea (int areaColumn, int areaRow)
{
    area = { areaColumn, areaRow, 4, 2 };
}

void EditField::setText (std::string_view newText)
{
    if (editing)
        return;

    text = newText;
    validate();
    committedText = text;
}

void EditField::setInt (std::int32_t number)
{
    setText (CoreString::constructFromInt (number));
}

void EditField::setReal (double number)
{
    setText (CoreString::constructFromDouble (number));
}

bool EditField::takeCommit()
{
    if (editing || text == committedText)
        return false;

    committedText = text;
    return true;
}

// Normalises the entry, so that another spelling of the same value is no change.
void EditField::validate()
{
    if (kind == Kind::text)
        text = text.trimmed();
    else if (kind == Kind::integer)
        text = intValue() != 0 ? CoreString::constructFromInt (intValue()) : kZero;
    else
        text = realValue() != 0 ? CoreString::constructFromDouble (realValue()) : kZero;
}

bool EditField::holds (int pressColumn, int pressRow) const
{
    return ! hidden && pressColumn >= area.column && pressColumn < area.column + area.width
           && pressRow >= area.row && pressRow < area.row + area.height;
}

void EditField::press (int pressColumn)
{
    if (! editing)
        startEditing();

    const auto pressed = pressColumn - area.column;
    cursor = pressed >= width ? 0 : pressed;

    // In a field that was emptied for editing, the cursor must not leave blanks in front of the entry.
    if (clearOnEdit)
        cursor = std::min (cursor, lengthWithoutBlanks (text));
}

// An entry that the page hasn't taken yet is edited further, and not emptied.
void EditField::startEditing()
{
    modified = text != committedText;
    if (clearOnEdit && ! modified)
        text = "";

    editing = true;
    insertMode = false;
}

void EditField::endEditing()
{
    if (! editing)
        return;

    editing = false;
    if (modified)
        validate();
    else
        text = committedText;
}

void EditField::applyKeys (std::string_view keys)
{
    if (! editing || keys.empty())
        return;

    const auto untilReturn = keys.substr (0, keys.find (kReturn));
    auto line = fittedTo (width, text);
    for (const auto key : untilReturn)
        if (cursor < width)
            applyKey (line, key);

    text = line;
    if (cursor >= width || untilReturn.size() < keys.size())
        endEditing();
}

void EditField::applyKey (std::string& line, char key)
{
    switch (key)
    {
        case kBackspace:
            cursor = std::max (cursor - 1, 0);
            return deleteAtCursor (line);
        case kDelete:
            return deleteAtCursor (line);
        case kEnd:
            cursor = std::max (lengthWithoutBlanks (line) - 1, 0);
            return;
        case kHome:
            cursor = 0;
            return;
        case kLeft:
            cursor = std::max (cursor - 1, 0);
            return;
        case kRight:
            ++cursor;
            return;
        case kInsert:
            insertMode = ! insertMode && kind != Kind::integer;
            return;
        default:
            return type (line, key);
    }
}

void EditField::deleteAtCursor (std::string& line)
{
    line.erase (std::size_t (cursor), 1).push_back (' ');
    modified = true;
}

void EditField::type (std::string& line, char key)
{
    const auto character = characterOf (key, kind);
    modified |= character.has_value() || kind == Kind::real;
    if (! character || (insertMode && line.back() != ' '))
        return;

    const auto position = std::size_t (cursor++);
    if (insertMode)
        line.insert (position, 1, *character).pop_back();
    else
        line[position] = *character;
}

void EditField::draw (PanelScreen& screen) const
{
    if (hidden || text == texts::none)
        return;

    auto line = fittedTo (width, text);
    if (editing)
        std::ranges::replace (line, ' ', '.');

    screen.writeAt (line, column, row);
    if (editing)
        screen.writeAt (line.substr (std::size_t (cursor), 1), column + cursor, row,
                        blinking (Font::inverse, insertMode));
}
} // namespace vorlan
