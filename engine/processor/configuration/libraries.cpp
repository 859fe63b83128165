// Builds a processor's program library and its preset library.
#include "engine/processor/configuration/libraries.h"

#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/files/folders.h"
#include "engine/runtime/files/paths.h"

namespace vorlan
{
namespace
{
LibrarySettings programLibrarySettings (const Configuration& configuration, bool cacheOff)
{
    const auto& settings = configuration.settings;
    return { .pool = configuration.pool,
             .dataPath = settings.dataPath,
             .alternativeDataPaths = configuration.paths.alternativeDataPaths,
             .setupSubPath = settings.setupSubPath,
             .programSubPath = settings.programSubPath,
             .vectorSubPath = settings.vectorSubPath,
             .cacheSubPath = settings.cacheSubPath,
             .virelSubPath = settings.virelSubPath,
             .virelPluginSubPath = settings.virelPluginSubPath,
             .virelPluginPath = settings.virelPluginPath,
             .fileSystem = configuration.paths.resourceFileSystem,
             .noCategoryTruncation = settings.noCategoryTruncation,
             .useCache = ! cacheOff && configuration.wasGiven (keyword::cacheSubPath),
             .secondLevelCache = settings.cache2ndLevel,
             .cacheCsv = settings.cacheCsv,
             .compactionThreshold = settings.cache2ndLevelCompactionThreshold };
}

// Presets lie in the data folder, or beside the container that takes its place: in several containers, in
// one, or in a folder.
class PresetReader
{
public:
    PresetReader (const Configuration& given, Libraries& toFill) : configuration (given), libraries (toFill)
    {
    }

    void read()
    {
        if (! readContainersOfPattern() && ! settings.presetSubPath.isEmpty())
            readSubPath();
    }

private:
    bool readContainersOfPattern()
    {
        if (settings.presetSubPathRootName.isEmpty())
            return false;

        const auto root = besideDataPath (settings.presetSubPathRootName);
        const auto folder = forwardSlashes (fileFolder (root));
        const auto names = listDirectory (folder, fileName (root, true).append ("*"));
        if (names.isEmpty())
            return false;

        const auto container = makeLibraryInContainer();
        for (const auto& name : names)
            if (container->load (CoreString::concat (folder, name)))
                loadList (settings.setupRomName, 0, false);

        libraries.presetCount = libraries.presets->countUsedLocations();
        return true;
    }

    void readSubPath()
    {
        const auto path = besideDataPath (settings.presetSubPath);
        if (fileExtension (settings.presetSubPath) == texts::setupExtension)
            makeLibraryInContainer()->load (path);
        else
            makeLibraryInFolder (path);

        loadList (settings.setupRomName, 0, true);
        libraries.presets->scanFolders (true);
        loadList (texts::none, kScannedBank, false);
        libraries.presetCount = libraries.presets->firstFreeLocation();
    }

    CoreRef<CoreFsys> makeLibraryInContainer()
    {
        const auto container = CoreFsys::constructBare (configuration.pool);
        makeLibrary (
            { .virelSubPath = texts::none, .virelPluginSubPath = texts::none, .fileSystem = container });
        return container;
    }

    void makeLibraryInFolder (const CoreString& folder)
    {
        createDirectoryPath (folder);
        makeLibrary ({ .dataPath = folder,
                       .setupSubPath = settings.setupSubPath,
                       .programSubPath = settings.programSubPath,
                       .vectorSubPath = settings.vectorSubPath,
                       .cacheSubPath = settings.cacheSubPath.isEmpty() ? texts::temporarySubPath
                                                                       : settings.cacheSubPath.view(),
                       .virelSubPath = texts::none,
                       .virelPluginSubPath = texts::none,
                       .useCache = true });
    }

    void makeLibrary (LibrarySettings librarySettings)
    {
        librarySettings.pool = configuration.pool;
        libraries.presets = CoreRef<ProgramLibrary>::make (std::move (librarySettings));
        libraries.presets->setCategoryTranslations (libraries.dictionary);
    }

    void loadList (std::string_view name, int bank, bool clearBank)
    {
        libraries.presets->loadListFile (name, bank,
                                         { .clearBank = clearBank,
                                           .rateKhz = settings.defaultRateKhz,
                                           .keepRateName = settings.forcedRateKhz,
                                           .bracketCategory = true });
    }

    CoreString besideDataPath (const CoreString& name) const
    {
        return fileFolder (settings.dataPath).append (name);
    }

    const Configuration& configuration;
    const ProcessorSettings& settings = configuration.settings;
    Libraries& libraries;
};
} // namespace

Libraries::Libraries (const Configuration& configuration, bool cacheOff)
{
    const auto& settings = configuration.settings;
    dictionary =
        CoreRef<SectionDictionary>::make (CoreString::concat (settings.dataPath, settings.dictionarySubPath)
                                              .append (settings.dictionaryRomName)
                                              .view());

    programs = CoreRef<ProgramLibrary>::make (programLibrarySettings (configuration, cacheOff));
    programs->setCategoryTranslations (dictionary);

    fileSystem = CoreRef<CoreFsys>::make (configuration.pool, settings.dataPath.view());
    initFileSystem = CoreRef<CoreFsys>::make (configuration.pool, settings.dataPath.view());

    if (configuration.setupNumber == 1)
        PresetReader (configuration, *this).read();
}
} // namespace vorlan
