// The value fields and the edit fields of the page that is shown.
#pragma once

#include "engine/panel/widgets/edit_field.h"
#include "engine/panel/widgets/value_field.h"

namespace vorlan
{
// One control slot chooses the current field, and the next moves it. A page with fields calls `press` and
// then `update` in every cycle. The cell (0, 0) stands for no press.
class ValueFieldSet
{
public:
    ValueFieldSet (PanelScreen& panelScreen, CoreHandle& coreHandle, PanelHost& panelHost)
        : screen (panelScreen), handle (coreHandle), host (panelHost)
    {
    }

    // Replaces the fields. With any, the set takes the control slots over; with none it gives them back to
    // the program, so every page's set-up calls it.
    void create (int count);

    // What the page has filled in so far is no change. The cycle calls it after a page's set-up.
    void endSetUp();

    bool isActive() const { return ! fields.empty(); }
    int size() const { return int (fields.size()); }
    ValueField& operator[] (int index) { return fields.at (std::size_t (index)); }

    void press (int column, int row, bool pointerHeld);
    void update();
    void endDrag();

private:
    int chosenField() const;

    PanelScreen& screen;
    CoreHandle& handle;
    PanelHost& host;
    std::vector<ValueField> fields;
    int current = -1;
};

// The field that is pressed gets the keyboard, until its entry ends or the pointer presses elsewhere. Keys
// that come while no field has it are lost.
class EditFieldSet
{
public:
    EditFieldSet (PanelScreen& panelScreen, PanelHost& panelHost) : screen (panelScreen), host (panelHost) {}

    // Replaces the fields, and lets go of the keyboard.
    void create (int count);

    int size() const { return int (fields.size()); }
    EditField& operator[] (int index) { return fields.at (std::size_t (index)); }

    void press (int column, int row, bool pointerHeld);
    void type (std::string_view keys);
    void draw() const;

private:
    void updateFocus();

    PanelScreen& screen;
    PanelHost& host;
    std::vector<EditField> fields;
    bool hasKeyboard = false;
};
} // namespace vorlan
