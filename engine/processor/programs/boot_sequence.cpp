// The twelve steps that bring a new processor into service.
#include "engine/processor/programs/boot_sequence.h"

#include "bridges/processor_state.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/processor/configuration/setup_writer.h"
#include "engine/runtime/files/paths.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/numbers/integers.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr std::int32_t kShortestDspBlock = 512, kLongestDspBlock = 8192;

CoreString withDetail (std::string_view status, const CoreString& detail)
{
    return CoreString (status).append ("(").append (detail).append (")");
}
} // namespace

BootReport BootSequence::boot (bool runAll)
{
    const CoreLock::Hold hold (bootLock);
    return runSteps (runAll, {});
}

void BootSequence::bootAndPublish (bool runAll)
{
    const CoreLock::Hold hold (bootLock);
    published.set (runSteps (runAll, published.get()));
}

bool BootSequence::completeBootIfPending()
{
    if (parts.status.booting)
        boot (true);
    return parts.status.booting;
}

BootReport BootSequence::runSteps (bool runAll, BootReport report)
{
    using Boot = BootSequence;

    // The panel and the log name a step by its number, so each keeps its place. The panel doesn't print the
    // last one, which is why the start stands there twice.
    static constexpr CoreString (Boot::*steps[])() = {
        &Boot::showVersion,
        &Boot::showLogLevel,
        &Boot::checkConfiguration,
        &Boot::openLibrary,
        &Boot::selectProgramRate,
        &Boot::checkInstructionSet,
        &Boot::fixDefaultAlgorithm,
        &Boot::setUpMeters,
        &Boot::loadFirstProgram,
        &Boot::completeSettings,
        &Boot::start,
        &Boot::start,
    };
    constexpr int stepCount = int (std::size (steps));

    report.status = "";
    report.last = true;
    for (bool goOn = true; goOn && bootStep < stepCount && ! bootError; goOn = runAll, ++bootStep)
    {
        report = { .step = bootStep, .first = bootStep == 0, .last = bootStep == stepCount - 1 };
        try
        {
            parts.standby.switchStandby (true);
            engineLog (
                { "CorePrcs (", intToText (parts.status.instanceNumber), ") boots:", intToText (bootStep) },
                7, 3);
            const auto step = steps[bootStep];
            report.status = (this->*step)();
        }
        catch (const std::exception& error)
        {
            bootError = true;
            engineLogError ({ "the boot failed: ", error.what() }, 1);
        }
    }
    report.succeeded = ! bootError;
    return report;
}

CoreString BootSequence::fail (CoreString status)
{
    bootError = true;
    engineLogError ({ "the boot failed: ", status }, 1);
    return status;
}

CoreString BootSequence::showVersion()
{
    return CoreString::concat (texts::bootLoaderVersion, texts::engineVersion);
}

CoreString BootSequence::showLogLevel()
{
    return CoreString::concat (texts::bootDebugLevel, intToText (parts.configuration.settings.logLevel));
}

CoreString BootSequence::checkConfiguration()
{
    const auto& source = parts.configuration.source;
    if (! source.configRead)
        return fail (withDetail (texts::bootMasterFailed, forwardSlashes (source.path)));
    return withDetail (texts::bootMasterOk, source.fileName.toLower());
}

CoreString BootSequence::openLibrary()
{
    const auto& settings = parts.configuration.settings;
    const auto listName = [&]
    {
        const AudioGate::ProgramHold hold (parts.gate);
        return settings.setupRomName;
    }();

    if (parts.configuration.source.installerOverlayUsed)
        parts.library.clearCacheFiles();
    parts.library.replayCsvJournal();

    auto options = listOptionsOf (settings);
    options.clearBank = options.isBootList = true;
    options.deferred = settings.lazyLoading;
    const bool listed = parts.library.loadListFile (listName, 0, options);
    if (listed && settings.scanBoot)
        scanFolders();
    if (settings.dynamicRateConversion)
        parts.loader.keepListedLocations();

    if (listed)
        return withDetail (texts::bootRomOk, listName.toLower());

    const auto separator = parts.configuration.paths.isContainer ? texts::slash : "";
    const auto path =
        CoreString::concat (settings.dataPath, separator).append (settings.setupSubPath).append (listName);
    return fail (withDetail (texts::bootRomFailed, forwardSlashes (path)));
}

void BootSequence::scanFolders()
{
    const bool frozen = parts.configuration.settings.frozenBoot;
    const auto options = listOptionsOf (parts.configuration.settings);

    parts.library.scanFolders (! frozen);
    parts.library.loadListFile (frozen ? texts::bootScanCacheFile : texts::none, kScannedBank, options);
}

CoreString BootSequence::selectProgramRate()
{
    const AudioGate::Pause pause (parts.gate);
    parts.programRate.selectProgramRate (parts.configuration.settings.programRate);
    return texts::bootProgramManagerOk;
}

CoreString BootSequence::checkInstructionSet()
{
    return bridges::hasSse2() ? texts::bootSse2Supported : texts::bootSse2Missing;
}

CoreString BootSequence::fixDefaultAlgorithm()
{
    parts.unitSetup.installDefaultAlgorithm();
    return texts::bootConvolverOk;
}

CoreString BootSequence::setUpMeters()
{
    parts.meters.applyMeterType (parts.configuration.settings.meterType, true);
    return texts::bootGraphicsOk;
}

CoreString BootSequence::loadFirstProgram()
{
    if (parts.library.loadLocation (0) == texts::none || ! parts.loader.loadProgramLocked (0))
        return fail (texts::bootFirstProgramFailed);

    if (const auto location = parts.library.selectedLocation(); location >= 0)
    {
        parts.sampleRates.applyRequestedRate();
        parts.loader.selectProgram (location);
    }
    return withDetail (texts::bootFirstProgramOk, parts.library.locationName (parts.status.currentLocation));
}

// Saves the keys that the configuration lacks, so that the next start finds them.
CoreString BootSequence::completeSettings()
{
    const AudioGate::ProgramHold hold (parts.gate);
    auto& configuration = parts.configuration;
    const bool hasFastBoot = configuration.wasGiven (keyword::fastBoot);
    const bool hasDspBuffer = configuration.wasGiven (keyword::dspBuffer);

    if (! hasFastBoot)
        configuration.settings.fastBoot = true;
    if (! hasDspBuffer)
        configuration.settings.dspBuffer =
            std::clamp (nextPowerOfTwo (parts.units.workerThreshold), kShortestDspBlock, kLongestDspBlock);

    const bool isComplete = hasFastBoot && hasDspBuffer && configuration.wasGiven (keyword::oTimed);
    if (! isComplete || configuration.source.installerOverlayUsed)
        saveSetup (configuration, parts.midiMap, parts.status.tempo);
    return texts::bootSettingsOk;
}

CoreString BootSequence::start()
{
    parts.status.booting = false;
    parts.standby.switchStandby (false);
    return texts::bootStarting;
}
} // namespace vorlan
