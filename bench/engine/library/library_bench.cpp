// Boots of a large library against the work that they cannot avoid: reading and parsing its programs once.
#include "bench/support/goal.h"
#include "engine/library/program_library.h"
#include "engine/storage/container_tools.h"
#include "tests/support/temporary_folder.h"

#include <malloc.h>

namespace
{
using namespace vorlan;
namespace fs = std::filesystem;

// Program numbers are spread evenly: 5000 programs put 100 into each of the 50 categories, and
// 10000 put 200.
constexpr int kPrograms = 5000, kCategories = 50;
constexpr std::size_t kProgramBytes = 4096;

std::string nameOf (int number)
{
    return "Warm Plate " + std::to_string (number);
}

// Builds a program with the same text for the same number, so the loose file and its packed copy
// agree.
std::string textOf (int number)
{
    auto text = "<PROGRAM><NAME> " + nameOf (number) + " </NAME><CATEGORY> C"
                + std::to_string (number % kCategories)
                + " </CATEGORY><VENDOR> Studio </VENDOR><DESCRIPTION> A plate, recorded hot </DESCRIPTION>";
    // Entries are added until the text reaches 4096 bytes, so each program is slightly longer than
    // that once its closing tag follows.
    for (int vector = 0; text.size() < kProgramBytes; ++vector)
        text += "<VECTOR><FILENAME> kernel " + std::to_string (vector)
                + ".wav </FILENAME><GAIN> -3.5 </GAIN><LENGTH> 2048 </LENGTH></VECTOR>";
    return text + "</PROGRAM>";
}

// Loose programs in "Programs/", and the same ones packed into the one container of "Banks/".
struct DataFolder : test::TemporaryFolder
{
    // Writes everything that the boots need, which makes it far slower than a single boot. The
    // folder is therefore made once for each size and kept.
    explicit DataFolder (int programs)
    {
        const auto pool = CoreRef<CorePool>::make();
        CoreFsys bank (pool);
        for (int number = 0; number < programs; ++number)
        {
            const auto file = write ("Programs/" + nameOf (number) + ".xml", textOf (number));
            // The time is moved an hour back, so that no program looks newly written to the
            // libraries that scan the folder.
            fs::last_write_time (file, fs::file_time_type::clock::now() - std::chrono::hours (1));

            ByteWriter image;
            // Each program is first packed into an image of its own, and that image becomes one
            // item of the bank.
            packContainerImage (pool, textOf (number), image, nameOf (number) + ".xml");
            bank.setItemData (nameOf (number) + ".v2p", image.bytes());
        }
        makeFolder ("Banks");
        bank.save (path ("Banks/All.v2s"));
        // The setup refers only to the first program, so the other programs have to be found by
        // the scan.
        write ("Setups/Main.xml",
               "<SETUP><PROGRAM><FILENAME>" + nameOf (0) + ".xml</FILENAME></PROGRAM></SETUP>");
    }
};

// Gives all benchmarks of one size the same folder. What one leaves there stays for later
// repetitions, so each kind of cache has its own subfolder.
const DataFolder& folderFor (const benchmark::State& state)
{
    static std::map<std::int64_t, DataFolder> folders;
    // The folder is constructed only if the size is new. Entries of a map do not move, so earlier
    // references stay valid when another size is added.
    return folders.try_emplace (state.range(), int (state.range())).first->second;
}

// An empty cache path switches caching off. Every call makes a new pool, but boots that reuse the
// same settings share one.
LibrarySettings settingsFor (const benchmark::State& state, std::string_view cache = {})
{
    return { .pool = CoreRef<CorePool>::make(),
             .dataPath = folderFor (state).path(),
             .setupSubPath = "Setups/",
             .programSubPath = "Programs/",
             .cacheSubPath = cache,
             .useCache = ! cache.empty() };
}

// One complete start: the journal is replayed first, then the setup is loaded, the folders are
// scanned and the second list is loaded.
CoreRef<ProgramLibrary> boot (benchmark::State& state, const LibrarySettings& settings)
{
    auto library = CoreRef<ProgramLibrary>::make (settings);
    library->replayCsvJournal();
    library->loadListFile ("Main.xml", 0, {});
    library->scanFolders (true);
    library->loadListFile (texts::none, 2, {});
    // Checks that every program was found, so that a boot which loses some is reported as an error
    // and not as a fast one.
    if (library->countUsedLocations() != state.range())
        state.SkipWithError ("programs are missing");
    return library;
}

// The first boot, which writes what the later ones find, is not measured.
void laterBoots (benchmark::State& state, const LibrarySettings& settings)
{
    // The settings are the same as in the timed boots, so whatever this boot caches is in the
    // place where they look.
    boot (state, settings);
    for (auto _ : state)
    {
        auto library = boot (state, settings);
        // The library is released while the clock stands still. Left to the end of the scope, its
        // destruction would count as part of the boot.
        state.PauseTiming();
        library.reset();
        state.ResumeTiming();
    }
}

// Each round starts with the folder "Fresh/" empty.
template <typename Action>
void intoFreshFolder (benchmark::State& state, Action&& action)
{
    const auto& folder = folderFor (state);
    for (auto _ : state)
    {
        // Only the action is timed; deleting the results of the previous round can take long and
        // is left out.
        state.PauseTiming();
        fs::remove_all (folder.path ("Fresh"));
        folder.makeFolder ("Fresh");
        state.ResumeTiming();
        action();
    }
}

// The unit of the goals: their limits are multiples of this time. Each document is temporary and
// freed before the next, so no more than one is held at once.
void readAndParse (benchmark::State& state)
{
    const auto programs = folderFor (state).path ("Programs/");
    for (auto _ : state)
        for (int number = 0; number < state.range(); ++number)
            if (CoreXml_().loadFile (programs + nameOf (number) + ".xml") == nullptr)
                state.SkipWithError ("a program is missing");
}

// Writes one small file for each program. The goal of the first boot subtracts this time, so that
// it judges the library's own work and not the file system's.
void writeAndRename (benchmark::State& state)
{
    const auto fresh = folderFor (state).path ("Fresh/");
    const std::string record (400, 'x');
    intoFreshFolder (state,
                     [&]
                     {
                         for (int number = 0; number < state.range(); ++number)
                             platform::replaceDisposableFile (fresh + nameOf (number) + ".xml", record);
                     });
}

void scanAlone (benchmark::State& state)
{
    ProgramLibrary library (settingsFor (state));
    // The first scan has to take in every program. The timed ones then find the same files again.
    library.scanFolders (true);
    for (auto _ : state)
        library.scanFolders (true);
}

void bootWithoutCaches (benchmark::State& state)
{
    laterBoots (state, settingsFor (state));
}

void firstBoot (benchmark::State& state)
{
    auto settings = settingsFor (state, "Fresh/");
    settings.secondLevelCache = true;
    // An untimed boot without caches comes first, so the programs have been read once before
    // timing, while "Fresh/" is left alone.
    boot (state, settingsFor (state));
    intoFreshFolder (state, [&] { boot (state, settings); });
}

void bootFromCacheFiles (benchmark::State& state)
{
    // The second-level cache stays at its default here, unlike in the two benchmarks that follow.
    laterBoots (state, settingsFor (state, "Files/"));
}

void bootFromIndex (benchmark::State& state)
{
    auto settings = settingsFor (state, "Index/");
    settings.secondLevelCache = true;
    laterBoots (state, settings);
}

void bootFromJournal (benchmark::State& state)
{
    auto settings = settingsFor (state, "Journal/");
    // The journal is switched on in addition to the second-level cache, and not in its place.
    settings.secondLevelCache = settings.cacheCsv = true;
    laterBoots (state, settings);
}

void bootFromContainer (benchmark::State& state)
{
    auto settings = settingsFor (state);
    // The data folder has no "None/", so the programs can come only from the container. It holds
    // the same number of them, so the check in the boot still applies.
    settings.programSubPath = "None/";
    settings.virelSubPath = "Banks/";
    laterBoots (state, settings);
}

void treeAndListing (benchmark::State& state)
{
    // The boot is done once and not timed; each iteration builds, sorts and lists the tree again
    // from the same library.
    const auto library = boot (state, settingsFor (state));
    for (auto _ : state)
    {
        library->buildCategoryTree (false, 0);
        library->sortCategoryTree();
        benchmark::DoNotOptimize (library->setupsByCategoryXml());
    }
}

// At its largest: every program read, and the index in memory.
void memory (benchmark::State& state)
{
    const auto heapInUse = []
    {
        const auto heap = mallinfo2();
        return double (heap.uordblks + heap.hblkhd);
    };
    auto settings = settingsFor (state, "Fresh/");
    settings.secondLevelCache = true;
    intoFreshFolder (state,
                     [&]
                     {
                         const auto before = heapInUse();
                         // Kept in a variable, because the library must still exist when the heap
                         // is read below.
                         const auto library = boot (state, settings);
                         // With 5000 programs in as many locations this allows 30.72 MB for the
                         // text and 10.24 MB for the locations, about 41 MB. A share of 1 is
                         // exactly that.
                         const auto allowed =
                             1.5 * double (kProgramBytes * state.range()) + 2048.0 * library->locationCount();
                         state.counters["share"] = (heapInUse() - before) / allowed;
                     });
}

// Every benchmark with a growth goal needs both sizes, since the goal divides the time at 10000
// programs by the time at 5000.
void atBothSizes (benchmark::internal::Benchmark* measured)
{
    measured->Arg (kPrograms)
        ->Arg (2 * kPrograms)
        ->Iterations (1)
        ->Repetitions (5)
        ->Unit (benchmark::kMillisecond);
}

BENCHMARK (readAndParse)->Apply (atBothSizes);
BENCHMARK (writeAndRename)->Apply (atBothSizes);
BENCHMARK (scanAlone)->Apply (atBothSizes);
BENCHMARK (bootWithoutCaches)->Apply (atBothSizes);
BENCHMARK (firstBoot)->Apply (atBothSizes);
BENCHMARK (bootFromCacheFiles)->Apply (atBothSizes);
BENCHMARK (bootFromIndex)->Apply (atBothSizes);
BENCHMARK (bootFromJournal)->Apply (atBothSizes);
BENCHMARK (bootFromContainer)->Apply (atBothSizes);
BENCHMARK (treeAndListing)->Apply (atBothSizes);
BENCHMARK (memory)->Arg (kPrograms)->Iterations (1);

// Puts the name together as the benchmark library does, with the argument after a slash:
// "scanAlone/5000".
double secondsOf (const bench::Measurements& measured, const std::string& name, int programs = kPrograms)
{
    return measured.seconds (name + "/" + std::to_string (programs));
}

// Limits for a benchmark's time, as a multiple of reading and parsing the programs, and for its growth with
// twice as many. The time of the benchmark `besides` is subtracted.
struct Goals
{
    // The lambdas copy the strings, because they are called after the constructor's arguments are
    // gone.
    Goals (const std::string& title, const std::string& name, double limit, const std::string& besides = {})
        : time (title, bench::Bound::atMost, limit, "x reading and parsing the programs",
                [=] (const auto& measured)
                {
                    const auto excused = besides.empty() ? 0.0 : secondsOf (measured, besides);
                    // If a first boot takes 5 s, writing 1 s and reading 1 s, the result is (5 -
                    // 1) / 1 = 4.
                    return (secondsOf (measured, name) - excused) / secondsOf (measured, "readAndParse");
                }),
          growth (title + ", twice the programs", bench::Bound::atMost, 2.5, "x",
                  [=] (const auto& measured)
                  { return secondsOf (measured, name, 2 * kPrograms) / secondsOf (measured, name); })
    {
    }

    bench::Goal time, growth;
};

const Goals goals[] = { { "library: scan, nothing changed", "scanAlone", 0.25 },
                        { "library: boot without caches", "bootWithoutCaches", 2.5 },
                        { "library: first boot with caches", "firstBoot", 4, "writeAndRename" },
                        { "library: boot from cache files", "bootFromCacheFiles", 1.5 },
                        { "library: boot from the index", "bootFromIndex", 0.5 },
                        { "library: boot from the journal", "bootFromJournal", 0.5 },
                        { "library: boot from one container", "bootFromContainer", 4 },
                        { "library: category tree and listing", "treeAndListing", 0.25 } };

const bench::Goal memoryGoal ("library: memory", bench::Bound::atMost, 1,
                              "x (1.5 x the text + 2 KB a location)",
                              [] (const auto& measured)
                              { return measured.counter ("memory/" + std::to_string (kPrograms), "share"); });
} // namespace
