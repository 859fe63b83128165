// Loads, clears and saves banks of a hundred programs.
#include "engine/panel/pages/settings/disk_page.h"

#include "engine/documents/keywords/constant_texts.h"
#include "engine/panel/pages/common/engine_lists.h"
#include "engine/panel/pages/common/page_texts.h"
#include "engine/panel/pages/programs/program_walk.h"
#include "engine/panel/texts/display_texts.h"
#include "engine/panel/texts/option_lists.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/text/text_editing.h"

#include <algorithm>

namespace vorlan
{
namespace
{
constexpr int kLibraryField = 0, kBankField = 1;
constexpr int kValueColumn = 17;
constexpr int kFirstFigureRow = 6, kBuffersRow = 9, kBridgeRow = 11;
constexpr int kBootBankOption = int (BankRangeOptions.size()) - 1;

bool hasDisk (PageContext& context)
{
    return ! context.handle.getbb (BoolId::dataInContainer);
}

void drawFixedFigures (PageContext& context)
{
    auto& handle = context.handle;
    const auto server = handle.serverName();
    const std::pair<std::string_view, CoreString> figures[] {
        { "LATENCY:", intToText (handle.getbl (LongId::latency)) },
        { "LOCAL MEM:", handle.getbs (TextId::poolBytes) },
        { "SHARED MEM:", handle.getbs (TextId::analysisBytes) },
        { "BUFFERS:", "" },
        { "VERSION:", joined ({ texts::engineName, " ", texts::engineVersion }) },
        { "BRIDGE:", handle.getbs (TextId::diskPageText) },
        { "SERVER:", server == texts::none ? texts::notAvailable : server.view() },
    };

    for (auto row = kFirstFigureRow; const auto& [label, figure] : figures)
    {
        context.screen.writeAt (label, 0, row);
        context.screen.writeAt (figure, kValueColumn, row++);
    }
}

void drawMovingFigures (PageContext& context)
{
    auto& handle = context.handle;
    if (handle.getbs (TextId::diskPageText) != texts::notAvailable)
        context.screen.writeAt (loadText (handle, 1), 52, kBridgeRow);

    const auto buffers = joined ({ intToText (handle.getbi (IntId::hostBlockLength)), "/",
                                   intToText (handle.getbi (IntId::subBlockLength)),
                                   handle.getbb (BoolId::zeroLatency) ? " (0)" : "" });
    context.screen.writeAt (fitted (buffers, 40), kValueColumn, kBuffersRow);
}

bool hasPrograms (PageContext& context, int bank)
{
    const auto first = bank * SharedPageState::kProgramsPerBank;
    const auto program = programFrom (context.handle, IntId::nextLocation, first);
    return program >= first && program < first + SharedPageState::kProgramsPerBank;
}

void postBankBatch (PageContext& context, std::string_view step, std::vector<BatchAction> actions)
{
    context.post ({ std::move (actions), step, page_word::disk });
    context.shared.menusPending = true;
}
} // namespace

void DiskPage::setUp (PageContext& context)
{
    saveRefused = false;
    drawFixedFigures (context);

    auto& fields = context.valueFields;
    fields.create (2);
    if (! hasDisk (context))
        return;

    fileNames = listFiles (context.handle, context.handle.getbs (TextId::setupFolder),
                           joined ({ "*", texts::xmlExtension }));
    justOpened = true;

    context.screen.writeAt ("SELECT LIBRARY:", 0, 3);
    fields[kLibraryField].place ({ kValueColumn, 3, 16 });
    fields[kLibraryField].setOptions (fileNames, 0);

    context.screen.writeAt ("SELECT BANK:", 0, 4);
    fields[kBankField].place ({ kValueColumn, 4, 9 });
    fields[kBankField].setOptions (BankRangeOptions, 0);
}

void DiskPage::handle (PageContext& context)
{
    drawTitle (context, "  DiskMode");
    drawInHeader (context, programMemoryText (context.handle), 44);
    if (! hasDisk (context))
        return;

    context.updateValueFields();
    const auto choice = readChoice (context);
    if (! fileNames.empty())
        keepFieldsConsistent (context, choice);

    handleBankSpots (context, choice);
    drawMovingFigures (context);
}

DiskPage::Choice DiskPage::readChoice (PageContext& context) const
{
    const auto& library = context.valueFields[kLibraryField];
    const auto bootList = context.handle.getbs (TextId::setupRomName).toUpper();
    const auto chosenList = CoreString (library.optionText (library.optionIndex())).toUpper();
    return { library.optionIndex(), context.valueFields[kBankField].optionIndex(), bootList,
             chosenList == bootList };
}

void DiskPage::keepFieldsConsistent (PageContext& context, const Choice& choice)
{
    auto& library = context.valueFields[kLibraryField];
    auto& bank = context.valueFields[kBankField];
    const auto isBootBank = choice.bank == kBootBankOption;

    if (std::exchange (justOpened, false) || bank.takeChange())
    {
        if (isBootBank)
            library.selectOption (indexInList (choice.bootList, fileNames));
        else if (choice.isBootList)
            library.selectOption ((choice.library + 1) % int (fileNames.size()));
    }
    else if (library.takeChange() && choice.isBootList != isBootBank)
        bank.selectOption (choice.isBootList ? kBootBankOption : 0);
}

void DiskPage::handleBankSpots (PageContext& context, const Choice& choice)
{
    const auto isBootBank = choice.bank == kBootBankOption;
    const auto bankNumber = isBootBank ? 0 : choice.bank + 1;
    const auto hasFile = ! fileNames.empty();

    // With its sign, since the text "0" stands for none.
    const BatchAction bank { "BANK", isBootBank ? "+0" : intToText (bankNumber) };
    const BatchAction library { "LIBRARY", hasFile ? fileNames[std::size_t (choice.library)] : "" };
    const BatchAction cleared { "BANKCLEARED", status_text::bankCleared };
    const BatchAction loaded { batch_key::loaded, status_text::loaded };

    if (context.hotSpot (50, 1, "  LOAD  ") && hasFile && ! isBootBank)
        postBankBatch (context, "READSETUP", { library, bank, cleared, loaded });

    if (context.hotSpot (50, 2, "  CLEAR ") && ! isBootBank)
        postBankBatch (context, "CLEARBANK", { bank, cleared, loaded });

    if (context.input.pressRow != 0)
        saveRefused = false;

    if (context.hotSpot (50, 3, "  SAVE  "))
    {
        saveRefused = ! hasFile || ! takesBank (context, choice) || ! hasPrograms (context, bankNumber);
        if (! saveRefused)
            postBankBatch (context, "SAVEBANK",
                           { library,
                             bank,
                             { "BANKSAVED", status_text::bankSaved },
                             { "BANKSTRING", BankRangeOptions[std::size_t (choice.bank)] } });
    }
    context.screen.writeAt (fitted (saveRefused ? texts::notAvailable : "", 3), 46, 3);
}

// The list that the engine boots from is bank 0's, but stays selected beside another bank when there is no
// other file. An add-on menu's list puts a program at the location that plays, and would no longer do so.
bool DiskPage::takesBank (PageContext& context, const Choice& choice) const
{
    if (choice.isBootList)
        return choice.bank == kBootBankOption;

    const auto file = normalizePath (fileNames[std::size_t (choice.library)]);
    return std::ranges::count (context.shared.addonFiles, file) == 0;
}
} // namespace vorlan
