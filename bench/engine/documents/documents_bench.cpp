// Parsing, lookups and memory of a keyword document, beside pugixml on the same text.
#include "bench/support/goal.h"
#include "engine/documents/keyword_document.h"
#include "engine/runtime/files/text_files.h"

#include <pugixml.hpp>

#include <malloc.h>
#include <regex>
#include <set>

namespace
{
// Shaped like a large program: 20 sections of 249 keys are 5,000 elements.
constexpr std::size_t kSections = 20, kKeysPerSection = 249, kLookups = 5000;

// The table is a header of separate constants, so its names are taken from its text.
std::vector<std::string> allKeywords()
{
    const std::string table (
        vorlan::readWholeFile (REPOSITORY_FOLDER "engine/documents/keywords/keywords.h"));
    // Matches the end of a definition, such as = "Name"; and captures the name alone. Texts that
    // do not begin with a capital letter, or hold anything but word characters, are passed over.
    const std::regex definition (R"(= "([A-Z]\w*)\";)");

    // The set only detects repeated names, while the vector keeps them in the order of the table.
    std::set<std::string> seen;
    std::vector<std::string> names;
    for (std::sregex_token_iterator match (table.begin(), table.end(), definition, 1), end; match != end;
         ++match)
        if (seen.insert (*match).second)
            names.push_back (*match);
    return names;
}

// The text and the path of every key in it, built together so that each lookup has a target.
struct Sample
{
    struct Path
    {
        std::string section, key;
    };

    Sample()
    {
        const auto names = allKeywords();
        for (std::size_t s = 0; s < kSections; ++s)
        {
            // Throws if the table yields fewer than 20 names, which also rules out a division by
            // zero in the key index below.
            const auto& section = names.at (s);
            text.append ("<").append (section).append (">");
            for (std::size_t k = 0; k < kKeysPerSection; ++k)
            {
                // The number of paths so far runs on across the sections, so each section
                // continues in the name list where the last one stopped: the second begins at
                // index 249, wrapped to the list's size.
                const auto& key = names[paths.size() % names.size()];
                text.append ("<").append (key).append (">0.25</").append (key).append (">");
                paths.push_back ({ section, key });
            }
            text.append ("</").append (section).append (">");
        }
    }

    std::string text;
    std::vector<Path> paths;
};

// Built at the first call and shared by all benchmarks. Each of them calls it before its timed
// loop, so building is not measured.
const Sample& sample()
{
    static const Sample instance;
    return instance;
}

// With the allocator's own overhead.
double heapBytesInUse()
{
    // Large blocks are mapped separately from the heap and appear only in the second figure, so
    // both are needed.
    const auto heap = mallinfo2();
    return double (heap.uordblks + heap.hblkhd);
}

void parse (benchmark::State& state)
{
    const auto& text = sample().text;
    for (auto _ : state)
    {
        // The document is created and destroyed in each iteration, so the time includes freeing
        // it. The pugixml version does the same, which keeps the two comparable.
        vorlan::CoreXml_ document;
        benchmark::DoNotOptimize (document.parse (text));
    }

    // The documents of the loop are gone by now. This one stays alive while the heap is read, and
    // the growth is divided by the size of the text.
    const auto before = heapBytesInUse();
    vorlan::CoreXml_ document;
    document.parse (text);
    state.counters["memoryOverText"] = (heapBytesInUse() - before) / double (text.size());
}

void parseWithPugixml (benchmark::State& state)
{
    const auto& text = sample().text;
    for (auto _ : state)
    {
        pugi::xml_document document;
        // pugixml parses a private copy of the buffer, so the shared sample stays unchanged.
        if (! document.load_buffer (text.data(), text.size()))
            state.SkipWithError ("not parsed");
    }
}

// Both libraries run through this loop and differ only in the callable. The sample has 4980 paths,
// so the 5000 lookups wrap round and visit the first 20 twice. The first miss ends the benchmark
// with an error.
template <typename Find>
void lookUpEveryPath (benchmark::State& state, Find find)
{
    const auto& paths = sample().paths;
    for (auto _ : state)
        for (std::size_t i = 0; i < kLookups; ++i)
            if (! find (paths[i % paths.size()]))
                return state.SkipWithError ("not found");
}

void lookUp (benchmark::State& state)
{
    vorlan::CoreXml_ document;
    auto& root = *document.parse (sample().text);
    lookUpEveryPath (state, [&] (auto& path) { return root.findPath ({ path.section, path.key }); });
}

void lookUpWithPugixml (benchmark::State& state)
{
    pugi::xml_document document;
    document.load_string (sample().text.c_str());
    // A missing section gives a null node, whose children are null too, so a failure at either
    // level tests as false.
    lookUpEveryPath (state, [&] (auto& path)
                     { return document.child (path.section.c_str()).child (path.key.c_str()); });
}

BENCHMARK (parse)->Unit (benchmark::kMicrosecond);
BENCHMARK (parseWithPugixml)->Unit (benchmark::kMicrosecond);
BENCHMARK (lookUp)->Unit (benchmark::kMicrosecond);
BENCHMARK (lookUpWithPugixml)->Unit (benchmark::kMicrosecond);

// Both times come from the same text on the same machine, so the limit is a ratio and not a
// duration.
const bench::Goal parsing ("Parsing 5,000 elements", bench::Bound::atMost, 8, "times pugixml's time",
                           [] (auto& run)
                           { return run.seconds ("parse") / run.seconds ("parseWithPugixml"); });

const bench::Goal lookups ("5,000 lookups by path", bench::Bound::atMost, 2, "times pugixml's time",
                           [] (auto& run)
                           { return run.seconds ("lookUp") / run.seconds ("lookUpWithPugixml"); });

const bench::Goal memory ("Memory of a parsed document", bench::Bound::atMost, 10, "times its text",
                          [] (auto& run) { return run.counter ("parse", "memoryOverText"); });
} // namespace
