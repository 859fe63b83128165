// A number with its unit, or one of a list of options, that the pointer or a control slot moves.
#pragma once

#include "engine/panel/panel_host.h"
#include "engine/panel/variable_handle.h"
#include "engine/panel/widgets/screen.h"

#include <optional>

namespace vorlan
{
// Control slots are the host parameters MIX1 to MIX8. A page with fields borrows them through their second
// value, so a controller's knobs move the fields and not the program. Positions run from 0 to 1.
namespace control_slot
{
inline constexpr int count = 8;
inline constexpr int chooser = 0; // which field is the current one
inline constexpr int value = 1;   // its value
inline constexpr int number = 2;  // the number of a dual field, whose options are on `value`

double position (CoreHandle& handle, int slot);
void move (CoreHandle& handle, int slot, double newPosition);
} // namespace control_slot

struct FieldPlace
{
    int column = 0, row = 0;
    int width = 0;              // of the value, without its unit
    std::string_view unit = {}; // a constant
    bool integer = false;       // shown rounded up to a whole number, unless `decimals` is given
    int decimals = -1;          // five when negative
};

// A field keeps the value that it was given, digit for digit and even outside its range, until somebody moves
// it. So a page that writes on `takeChange` never writes what nobody asked for.
class ValueField
{
public:
    void place (const FieldPlace& where) { at = where; }

    // A number. After the page's set-up, another value than the present one is a change.
    void setRange (double newMinimum, double newMaximum, double newValue);
    void setValue (double newValue) { setRange (minimum, maximum, newValue); }

    // Options, from any range of texts. An index outside them selects the nearest.
    template <typename Texts>
    void setOptions (const Texts& texts, int selected)
    {
        options.assign (std::begin (texts), std::end (texts));
        selectOption (selected);
    }
    void selectOption (int index);

    // A dual field has both, and shows whichever was moved last. Only the control slots move such a field.
    template <typename Texts>
    void configure (const Texts& texts, double newMinimum, double newMaximum, bool showOptions, int selected,
                    double newValue)
    {
        dual = true;
        setOptions (texts, showOptions ? selected : 0);
        setRange (newMinimum, newMaximum, newValue);
        numeric = ! showOptions;
    }

    bool isNumeric() const { return numeric; }
    double value() const { return number; }
    int optionIndex() const; // 0 while it shows a number
    std::string_view optionText (int index) const;

    // True once for each change.
    bool takeChange();

    // What it holds now is what the page has read, and no change.
    void markShown() { changePending = changeReported = false; }

    // Whether there has been any change since the page filled it. Until then, the value that was read is
    // better than the field's: it may be one that the field cannot show.
    bool hasChanged() const { return changePending || changeReported; }

private:
    friend class ValueFieldSet;

    bool holds (int column, int row) const;
    void startDrag (PointerState pointer) { dragAnchor = pointer; }
    void endDrag() { dragAnchor.reset(); }

    // For the current field.
    void bindControl (CoreHandle& handle);
    void syncWithEngine (CoreHandle& handle, PanelHost& host);

    void render (PanelScreen& screen, Font font) const;

    bool valueSlotMovesNumber() const { return numeric && ! dual; }
    double valueSlotPosition() const { return valueSlotMovesNumber() ? numberPosition : optionPosition; }
    void post (CoreHandle& handle);
    void drag (CoreHandle& handle, PointerState pointer);
    void moveValueSlotTo (double position);
    void moveNumberTo (double position);
    void showNumber (double newNumber);
    CoreString numberText() const;

    FieldPlace at;
    std::vector<CoreString> options;
    double minimum = 0, maximum = 0, number = 0;
    double numberPosition = 0, optionPosition = 0;
    bool numeric = false, dual = false;
    bool changePending = false, changeReported = false;

    double seenValueSlot = 0, seenNumberSlot = 0; // where the control slots stood when last looked at
    bool slotsAreStale = false;                   // the page has moved the field since
    std::optional<PointerState> dragAnchor;       // while the pointer holds the field
};
} // namespace vorlan
