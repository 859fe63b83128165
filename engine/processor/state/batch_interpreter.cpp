// Runs the long jobs on a processor's library and program, a step per call.
#include "engine/processor/state/batch_interpreter.h"

#include "engine/processor/state/parameter_memory.h"
#include "engine/runtime/log/save_failures.h"
#include "engine/runtime/text/text_editing.h"
#include "platform/clock.h"

namespace vorlan
{
namespace
{
constexpr std::string_view kNextStep = "NEXTSTEP", kEnd = "END", kReadProgram = "READPROGRAM";
constexpr std::string_view kNewProgram = "NEWPROGRAM", kOldProgram = "OLDPROGRAM", kProgram = "PROG";
constexpr std::string_view kBank = "BANK", kList = "LIBRARY";

constexpr std::int16_t kControllerChannel = 42;
constexpr int kTestMilliseconds = 5000;

// What a step shows. The words are values that the caller has put into the store: those under wordsKey, and a
// detail behind them.
struct Message
{
    enum class Form
    {
        none,
        stepName,
        words,
        wordsAndDetail,
        wordsAndNewProgram,
        wordsAndProgramName
    };

    Form form = Form::none;
    std::string_view wordsKey = {}, detailKey = {};
};

constexpr Message says (std::string_view wordsKey, std::string_view detailKey = {})
{
    return { detailKey.empty() ? Message::Form::words : Message::Form::wordsAndDetail, wordsKey, detailKey };
}

constexpr Message kLoading { Message::Form::wordsAndNewProgram, "LOADING" };
constexpr Message kLoaded { Message::Form::wordsAndProgramName, "LOADED" };
constexpr Message kOwnName { Message::Form::stepName };
} // namespace

struct BatchInterpreter::Step
{
    std::string_view name;
    void (BatchInterpreter::*action)();
    Message message;
    std::string_view next = kEnd;

    // The first step of each READPROGRAM batch does nothing until the store has a program number, even if it
    // needs none.
    bool needsNewProgram() const { return name.starts_with (kReadProgram) && ! name.ends_with ("_2"); }
};

const BatchInterpreter::Step* BatchInterpreter::findStep (std::string_view name)
{
    using B = BatchInterpreter;
    static constexpr Step steps[] = {
        { "READSETUP", &B::keepProgramAndClearBank, says ("BANKCLEARED"), "READSETUP_1" },
        { "READSETUP_1", &B::readList, says ("LOADED", kList), "READSETUP_2" },
        { "READSETUP_2", &B::selectFromCurrent, kLoaded },
        { "CLEARBANK", &B::keepProgramAndClearBank, says ("BANKCLEARED"), "CLEAREDBANK_2" },
        { "CLEAREDBANK_2", &B::selectFromCurrent, kLoaded },
        { "SAVEBANK", &B::saveBank, says ("BANKSAVED", "BANKSTRING") },

        { kReadProgram, &B::keepProgram, kLoading, "READPROGRAM_2" },
        { "READPROGRAM_2", &B::selectChoice, kLoaded },
        { "READPROGRAMNOMEMORY", &B::keepProgramAndValues, kLoading, "READPROGRAMNOMEMORY_2" },
        { "READPROGRAMNOMEMORY_2", &B::selectChoiceWithValues, kLoaded },
        { "READPROGRAMGAINNOMEMORY", &B::keepProgramAndGains, kLoading, "READPROGRAMGAINNOMEMORY_2" },
        { "READPROGRAMGAINNOMEMORY_2", &B::selectChoiceWithGains, kLoaded },
        { "READPROGRAMSKIPINIT", &B::selectNext, {} },
        { "READPROGRAMSKIPINITNOMEMORY", &B::selectNextWithValues, {} },

        { "DELETEMEMORYLOC", &B::deleteLocation, says ("DELETED", kProgram) },
        { "OVERWRITEMEMORYLOC", &B::moveLocation, says ("MOVED", kOldProgram) },
        { "REPLACEMEMORYLOC", &B::keepProgram, kLoading, "REPLACEMEMORYLOC_2" },
        { "REPLACEMEMORYLOC_2", &B::selectFromNewProgram, kLoaded, "REPLACEMEMORYLOC_3" },
        { "REPLACEMEMORYLOC_3", &B::deleteOldLocation, says ("DELETED", kOldProgram) },

        { "SAVEPROGRAM", &B::keepProgram, says ("SAVING"), "SAVEPROGRAM_1" },
        { "SAVEPROGRAM_1", &B::writeProgram, says ("SAVING") },
        { "VERSIONING", nullptr, says ("SAVING"), "VERSIONING_2" },
        { "VERSIONING_2", &B::saveVersion, says ("SAVING") },

        { "CHANGEHYBRID", &B::changeHybrid, says ("HYBRID"), "CHANGEHYBRID_2" },
        { "CHANGEHYBRID_2", &B::keepProgram, kLoading, "CHANGEHYBRID_3" },
        { "CHANGEHYBRID_3", &B::reloadFromNewProgram, kLoaded },
        { "CHANGEMONO", &B::changeMono, says ("MONO"), "CHANGEMONO_2" },
        { "CHANGEMONO_2", &B::keepProgram, kLoading, "CHANGEMONO_3" },
        { "CHANGEMONO_3", &B::reloadFromNewProgram, kLoaded },

        { "TEST", &B::waitForTest, kOwnName },
        { "DYNAMICRELOAD", &B::reloadForRate, kOwnName },
        { "DELAYEDCHUNK", &B::applyDelayedChunk, kOwnName },
    };

    const auto found = std::ranges::find (steps, name, &Step::name);
    return found != std::end (steps) ? found : nullptr;
}

bool BatchInterpreter::runBatch()
{
    const CoreLock::Hold hold (stepLock);
    const auto name = store.get (kNextStep);
    const auto* step = findStep (name);
    if (step != nullptr && step->needsNewProgram() && store.get (kNewProgram).isEmpty())
        return false;

    engineLog ({ "batch ", name }, 0, 2);
    parts.standby.switchStandby (true);
    shownMessage.set ("");

    if (step != nullptr)
    {
        run (*step);
        return false;
    }

    parts.standby.switchStandby (false);
    engineLog ("batch terminated", 0, 2);
    return true;
}

void BatchInterpreter::run (const Step& step)
{
    auto next = kEnd;
    try
    {
        if (step.name != kReadProgram || isMeantForThisProcessor())
        {
            if (step.action != nullptr)
                (this->*step.action)();
            shownMessage.set (messageOf (step));
            next = step.next;
        }
    }
    catch (const std::exception& error)
    {
        engineLogError ({ "batch ", step.name, " failed: ", error.what() }, 1);
    }
    store.set (kNextStep, next);
}

CoreString BatchInterpreter::messageOf (const Step& step) const
{
    const auto words = store.get (step.message.wordsKey);
    const auto withDetail = [&] (const CoreString& detail)
    { return CoreString::concat (words, texts::blank).append (detail); };

    switch (step.message.form)
    {
        case Message::Form::none:
            return "";
        case Message::Form::stepName:
            return step.name;
        case Message::Form::words:
            return words;
        case Message::Form::wordsAndDetail:
            return withDetail (store.get (step.message.detailKey));
        case Message::Form::wordsAndNewProgram:
            return withDetail (zeroBlankIfEmpty (store.get (kNewProgram)));
        case Message::Form::wordsAndProgramName:
            break;
    }

    const AudioGate::ProgramHold hold (parts.gate);
    return withDetail (parts.program.header.name);
}

bool BatchInterpreter::isMeantForThisProcessor() const
{
    const std::int16_t ownChannel = parts.settings.midiChannel;
    if (ownChannel == kControllerChannel && ! controllerAttached)
        return false;

    const auto channel = store.get ("MIDICHANNEL");
    return ownChannel < 0 || channel.isEmpty() || channel.toInt() < 0 || channel.toInt() == ownChannel;
}

// ---- Before a load: the program's edits stay in its location.

void BatchInterpreter::keepProgram()
{
    const AudioGate::ProgramHold hold (parts.gate);
    parts.programStore.storeInLibrary();
}

void BatchInterpreter::keepProgramAndValues()
{
    const AudioGate::ProgramHold hold (parts.gate);
    const bool forgets =
        parts.settings.forceNoMemory || (parts.settings.noMemory && ! parts.program.header.forceNoMemory);
    if (! hasOwnProgram() || forgets)
        return;

    parts.programStore.storeInLibrary();
    ParameterMemory::all (parts.program).remember();
}

void BatchInterpreter::keepProgramAndGains()
{
    keepProgram();
    if (hasOwnProgram())
        ParameterMemory::gains (parts.program).remember();
}

// ---- Banks

void BatchInterpreter::keepProgramAndClearBank()
{
    keepProgram();
    parts.library.clearBank (number (kBank));
}

void BatchInterpreter::readList()
{
    auto options = listOptionsOf (parts.settings);
    options.clearBank = true;
    parts.library.loadListFile (store.get (kList), number (kBank), options);
}

void BatchInterpreter::saveBank()
{
    if (const auto name = store.get (kList); ! parts.library.writeListFile (name, number (kBank)))
        reportFailedSave ({ "the bank can't be saved as ", name });
}

// ---- Loads. A location that is not in use stands for the next one that is.

void BatchInterpreter::select (std::int32_t location, LoadOptions options)
{
    parts.loader.selectProgram (location, { .keepStandby = true, .load = options });
}

void BatchInterpreter::selectFromCurrent()
{
    select (parts.library.findLocations (parts.status.currentLocation, 1));
}

std::int32_t BatchInterpreter::newProgramLocation() const
{
    return store.get (kNewProgram).isEmpty() ? 0 : parts.library.findLocations (number (kNewProgram), 1);
}

void BatchInterpreter::selectFromNewProgram()
{
    select (newProgramLocation());
}

void BatchInterpreter::reloadFromNewProgram()
{
    parts.loader.selectProgram (newProgramLocation(), { .keepStandby = true, .evenIfPlaying = true });
}

void BatchInterpreter::selectChosenLocation (LoadOptions options)
{
    if (store.get (kNewProgram).isEmpty())
        return;

    const auto chosen = parts.combinations.combine (parts.status.currentLocation, number (kNewProgram));
    select (parts.library.findLocations (chosen, 1), options);
}

void BatchInterpreter::selectChoice()
{
    selectChosenLocation ({});
}

void BatchInterpreter::selectChoiceWithValues()
{
    const bool restores = hasOwnProgram() && ! parts.settings.noMemory && ! parts.settings.forceNoMemory;
    selectChosenLocation ({ .keepParameters = parts.settings.noMemory });
    if (restores && hasOwnProgram())
        ParameterMemory::all (parts.program).restore();
}

void BatchInterpreter::selectChoiceWithGains()
{
    const bool restores = hasOwnProgram();
    selectChoice();
    if (restores && hasOwnProgram())
        ParameterMemory::gains (parts.program).restore();
}

// Selects the next location in use. Behind the last one it starts over, but skips location 0.
void BatchInterpreter::selectNext()
{
    keepProgram();
    const std::int32_t current = parts.status.currentLocation;
    auto next = parts.library.findLocations (std::min (current, ProgramLibrary::kMostLocations) + 1, 1);
    if (next == 0)
        next = parts.library.findLocations (1, 1);
    select (next != 0 ? next : current);
}

void BatchInterpreter::selectNextWithValues()
{
    const auto memory = ParameterMemory::all (parts.program);
    const bool restores = hasOwnProgram();
    if (restores)
        memory.remember();
    selectNext();
    if (restores && hasOwnProgram())
        memory.restore();
}

// ---- Locations

void BatchInterpreter::deleteLocation()
{
    parts.library.clearLocation (number (kProgram));
}

void BatchInterpreter::deleteOldLocation()
{
    parts.library.clearLocation (number (kOldProgram));
}

void BatchInterpreter::moveLocation()
{
    parts.library.copyLocation (number (kOldProgram), number (kNewProgram), true);
}

// ---- The program

void BatchInterpreter::writeProgram()
{
    const AudioGate::ProgramHold hold (parts.gate);
    parts.programStore.storeProgram();
}

void BatchInterpreter::saveVersion()
{
    const AudioGate::ProgramHold hold (parts.gate);
    parts.programStore.saveProgramAs (store.get ("VERSIONINGNAME"));
}

// These two take effect with the reload that follows them.
void BatchInterpreter::changeHybrid()
{
    const AudioGate::Pause pause (parts.gate);
    parts.program.resetForHybridSwitch();
    parts.program.header.forceHybrid = store.get ("BVFORCEHYBRID") == "1";
}

void BatchInterpreter::changeMono()
{
    const AudioGate::Pause pause (parts.gate);
    parts.program.header.forceMono = store.get ("BVFORCEMONO") == "1";
}

// ---- Others

void BatchInterpreter::waitForTest()
{
    platform::sleepMilliseconds (kTestMilliseconds);
}

void BatchInterpreter::reloadForRate()
{
    if (! parts.chunk.rateReloadPending)
        return;

    parts.chunk.reloadForRate();
    parts.chunk.rateReloadPending = false;
}

void BatchInterpreter::applyDelayedChunk()
{
    parts.chunk.applyDelayedChunk();
}
} // namespace vorlan
