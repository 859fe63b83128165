// The memory page: the loaded program's texts, and moving, deleting and saving under a new name.
#include "engine/panel/pages/edit/memory_page.h"

#include "engine/panel/pages/common/loaded_program.h"
#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/edit/edit_frame.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/runtime/text/runtime_texts.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
// Edits the texts of the loaded program and acts on a memory location chosen by bank and number.
// In every cycle committed texts are written first; then the two number fields are joined into one
// location, which is drawn and passed to the overwrite and delete spots. Moving, deleting and
// saving under a new name are posted as batches, and each marks the library's menus for
// rebuilding. The choice is kept in the shared state, from which set-up fills the number fields
// again.
enum NumberField
{
    memoryField,
    bankField,
    numberFieldCount
};

// Also sizes the block of category fields in TextField.
constexpr int kCategoryLevels = 3;

// The indices of the edit fields. The category levels take a block of their own: the name is 0,
// the categories are 1 to 3, the description is 4 and the version 5. A level's field is found by
// adding the level to firstCategoryField.
enum TextField
{
    nameField,
    firstCategoryField,
    descriptionField = firstCategoryField + kCategoryLevels,
    versionField,
    textFieldCount
};

constexpr int kFieldColumn = 8;
constexpr int kNameRow = 5, kCategoryRow = 6, kDescriptionRow = 7, kVersionRow = 9;
constexpr int kNameLength = 16, kCategoryLength = 3, kTextLength = 32;

// Offers the numbers from 0 up, so that an option's index is the number itself; takeChosenLocation
// relies on this. Bank and memory get equally many options, so there are as many banks to choose
// from as programs in a bank.
void placeNumber (PageContext& context, NumberField index, std::string_view label, int row, int selected)
{
    std::vector<CoreString> numbers;
    for (int number = 0; number < SharedPageState::kProgramsPerBank; ++number)
        numbers.push_back (intToText (number).append (" "));

    context.screen.writeAt (label, 0, row);
    context.valueFields[index].place ({ kFieldColumn, row, 2 });
    context.valueFields[index].setOptions (numbers, selected);
}

// Fills the field from the engine once. The fields must have been created before, as set-up does.
void placeText (PageContext& context, TextField index, std::string_view label, int row, int width, TextId id)
{
    context.screen.writeAt (label, 0, row);
    context.editFields[index].place (kFieldColumn, row, width, false, EditField::Kind::text);
    context.editFields[index].setText (context.handle.getbs (id));
}

void placeCategory (PageContext& context, int level)
{
    // Each level takes six cells, three for the text and three for the gap with its slash. The
    // fields stand at columns 8, 14 and 20, the slashes at 12 and 18.
    const auto column = kFieldColumn + 2 * kCategoryLength * level;
    if (level > 0)
        context.screen.writeAt ("/", column - 2, kCategoryRow);

    auto& field = context.editFields[firstCategoryField + level];
    field.place (column, kCategoryRow, kCategoryLength, true, EditField::Kind::text);
    field.setText (context.handle.getbs (TextId::programText, element (level)).toUpper());
}

// Each text goes to the loaded program and to the library's entry for it. The library's menu shows names and
// categories, so a change of these rebuilds it.
void writeTexts (PageContext& context)
{
    // The entry written is that of the loaded program, not of the location chosen in the number
    // fields.
    const auto current = context.input.currentProgram;
    auto& handle = context.handle;

    if (auto& field = context.editFields[nameField]; field.takeCommit())
    {
        handle.setbs (TextId::programName, field.textValue());
        handle.setbs (TextId::locationName, field.textValue(), element (current));
        context.shared.menusPending = true;
    }

    for (int level = 0; level < kCategoryLevels; ++level)
        if (auto& field = context.editFields[firstCategoryField + level]; field.takeCommit())
        {
            const auto category = field.textValue().toUpper();
            // Puts the capitals back into the field, so that it shows what is stored.
            field.setText (category);
            // The loaded program's category is addressed by level alone, the library's by location
            // and level.
            handle.setbs (TextId::programText, category, element (level));
            handle.setbs (TextId::newLocationCategory, category, element (current, level));
            context.shared.menusPending = true;
        }

    if (auto& field = context.editFields[descriptionField]; field.takeCommit())
    {
        handle.setbs (TextId::programDescription, field.textValue());
        handle.setbs (TextId::locationDescription, field.textValue(), element (current));
    }
}

// Keeps the choice in the shared state, so that the page still shows it after a batch.
std::int32_t takeChosenLocation (PageContext& context)
{
    auto& shared = context.shared;
    shared.bank = context.valueFields[bankField].optionIndex();
    shared.programInBank = context.valueFields[memoryField].optionIndex();
    // With 100 programs in a bank, for example, bank 2 and memory 5 would make location 205.
    return shared.bank * SharedPageState::kProgramsPerBank + shared.programInBank;
}

// Shows the name that the library holds for the location, or a text for an empty one.
void drawLocationName (PageContext& context, std::int32_t location)
{
    constexpr int column = 14;
    const auto name = context.handle.getbs (TextId::locationName, element (location));

    // The large font needs twice the width and two rows, so 32 by 2 cells are cleared for a name
    // of 16 characters.
    context.screen.blankArea (Font::blank, column, 2, 2 * kNameLength, 2);
    context.screen.writeAt (
        fitted (name == texts::none ? display_text::emptyLocation : name.view(), kNameLength), column, 1,
        Font::large);
}

// The menus are marked only after the post, so a failed sending, which throws, leaves them as they
// are.
void postLibraryChange (PageContext& context, const BatchRequest& request)
{
    context.post (request);
    context.shared.menusPending = true;
}

// Moves the choice and the program list along with the program, so that the page shows the new
// location when it is set up again.
void followProgramTo (SharedPageState& shared, std::int32_t location)
{
    shared.splitProgramNumber (location);
    shared.scrollerTop = shared.listPosition = location;
}

// Location 0 is never emptied or replaced.
void moveLoadedProgramTo (PageContext& context, std::int32_t location)
{
    const auto current = context.input.currentProgram;
    // A program moved onto itself would be named as both the old and the new one in the batch, so
    // this is refused too.
    if (location == 0 || current == 0 || location == current)
        return;

    followProgramTo (context.shared, location);
    context.handle.setbi (IntId::currentLocation, location);
    // Moving program 12 to location 40 sends 12 as the old program and 40 as the new one.
    postLibraryChange (context, { { { "OLDPROGRAM", intToText (current) },
                                    { batch_key::newProgram, intToText (location) },
                                    { "MOVED", status_text::moved } },
                                  "OVERWRITEMEMORYLOC",
                                  page_word::memory });
}

// To delete the loaded program, the batch first loads the next one.
void deleteLocation (PageContext& context, std::int32_t location)
{
    if (location == 0)
        return;

    const BatchAction status { "DELETED", status_text::deleted };
    // A location that isn't loaded needs no load: its number and the status are enough, and the
    // choice stays where it is.
    if (location != context.input.currentProgram)
        return postLibraryChange (
            context, { { { "PROG", intToText (location) }, status }, "DELETEMEMORYLOC", page_word::memory });

    // The lookup is given the number after the location, since the location itself is about to go.
    const auto next = context.handle.getbi (IntId::nextLocation, element (location + 1, 1));
    followProgramTo (context.shared, next);

    auto request = loadRequest (next, "REPLACEMEMORYLOC", page_word::memory);
    // The number to delete and the status go in front of the load's own actions. It is called the
    // old program here, as in a move, because another one takes its place.
    request.actions.insert (request.actions.begin(), { { "OLDPROGRAM", intToText (location) }, status });
    postLibraryChange (context, request);
}

// Only a program that has been renamed can be saved as a new one.
void handleNewVersion (PageContext& context)
{
    // Until the name has changed, the label and the spot aren't drawn, and the field stays hidden
    // as set-up left it.
    if (! context.handle.getbb (BoolId::programNameChanged))
        return;

    context.screen.writeAt ("NEW:", 0, kVersionRow);
    context.editFields[versionField].setHidden (false);

    // The new name is read from the field at the press. writeTexts doesn't handle this field, so
    // typing in it alone changes nothing in the engine.
    if (context.hotSpot (kSpotColumn, kVersionRow, " SAVEAS "))
        postLibraryChange (context, { { { "SAVING", status_text::saving },
                                        { "VERSIONINGNAME", context.editFields[versionField].textValue() } },
                                      "VERSIONING" });
}
} // namespace

// Both sets of fields must be created before they are placed. The number fields start from the
// shared choice, not from the loaded program.
void MemoryPage::setUp (PageContext& context)
{
    context.valueFields.create (numberFieldCount);
    placeNumber (context, bankField, "BANK:", 2, context.shared.bank);
    placeNumber (context, memoryField, "MEMORY:", 3, context.shared.programInBank);

    context.editFields.create (textFieldCount);
    placeText (context, nameField, "NAME:", kNameRow, kNameLength, TextId::programName);

    context.screen.writeAt ("CAT:", 0, kCategoryRow);
    for (int level = 0; level < kCategoryLevels; ++level)
        placeCategory (context, level);

    placeText (context, descriptionField, "DESC:", kDescriptionRow, kTextLength, TextId::programDescription);
    placeText (context, versionField, "", kVersionRow, kTextLength, TextId::suggestedFileName);
    context.editFields[versionField].setHidden (true);
}

void MemoryPage::handle (PageContext& context)
{
    handleEditHeader (context, "Memory");

    context.updateEditFields();
    // Texts are written before the spots are handled, so that a name committed in this cycle has
    // reached the engine when handleNewVersion asks whether it changed.
    writeTexts (context);

    context.updateValueFields();
    const auto location = takeChosenLocation (context);
    drawLocationName (context, location);
    // The program line follows the chosen location, which may differ from the loaded program.
    drawProgramLine (context, location);

    if (context.hotSpot (kSpotColumn, 2, " OVWRTE "))
        moveLoadedProgramTo (context, location);
    if (context.hotSpot (kSpotColumn, 3, " DELETE "))
        deleteLocation (context, location);
    handleNewVersion (context);
}
} // namespace vorlan
