// A text or a number that is typed in.
#pragma once

#include "engine/panel/widgets/screen.h"
#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// Keys are the host's key codes, of which some share their byte with a character: "#" is End, "$" Home, "%"
// and "'" are Left and Right, "-" is Insert and "." Delete. So "_" types a minus into a text, and "N" and ","
// type the minus and the point of a real number.
class EditField
{
public:
    enum class Kind
    {
        text,
        integer,
        real
    };

    // Presses count on the field itself, until setArea says otherwise.
    void place (int newColumn, int newRow, int newWidth, bool emptiedForEditing, Kind newKind);
    void setColumn (int newColumn) { column = newColumn; }
    void setArea (int areaColumn, int areaRow); // as large as two characters of the large font
    void setHidden (bool shouldHide) { hidden = shouldHide; }

    // What the page gives is no commit, and is ignored while the field is being edited.
    void setText (std::string_view newText);
    void setInt (std::int32_t number);
    void setReal (double number);

    // Trimmed, unless the field is being edited.
    const CoreString& textValue() const { return text; }
    std::int32_t intValue() const { return text.toInt(); }
    double realValue() const { return text.toDouble(); }

    bool isEditing() const { return editing; }

    // True once for each finished entry that differs from what the field held.
    bool takeCommit();

private:
    friend class EditFieldSet;

    struct Area
    {
        int column = 0, row = 0, width = 0, height = 0;
    };

    bool holds (int pressColumn, int pressRow) const;
    void press (int pressColumn);
    void startEditing();
    void endEditing();
    void applyKeys (std::string_view keys);
    void draw (PanelScreen& screen) const;

    void applyKey (std::string& line, char key);
    void deleteAtCursor (std::string& line);
    void type (std::string& line, char key);
    void validate();

    CoreString text = "", committedText = "";
    int column = 0, row = 0, width = 0;
    Area area;
    Kind kind = Kind::text;
    bool clearOnEdit = false, hidden = false;

    int cursor = 0;
    bool editing = false, modified = false, insertMode = false;
};
} // namespace vorlan
