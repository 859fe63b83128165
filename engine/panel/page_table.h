// The panel's pages, the words that lead from one to another, and the groups of page buttons.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace vorlan
{
// A panel boots into the full set of pages or the simple one, by BoolId::fullPageSet. A load action ends in
// the full set.
enum class PageNumber : std::int16_t
{
    program,
    list,
    master,
    midi,
    disk,
    kernel,
    memory,
    lfos,
    global,
    functions,
    followers,
    envelopes,
    dynamics,
    parameterList,
    parameter,
    about,
    test,
    simpleList,
    simpleProgram,
    simpleMaster,
    loneProgram, // the program page of a panel that has no others
    boot,
    error,
    batch,
    simpleBatch,
    reload
};

inline constexpr int kPageCount = int (PageNumber::reload) + 1;

constexpr bool isBatchPage (PageNumber page)
{
    return page == PageNumber::batch || page == PageNumber::simpleBatch;
}

// The words that lead to pages, which also label the page buttons.
namespace page_word
{
inline constexpr std::string_view program = "PROG", list = "LIST", master = "MAST", midi = "MIDI",
                                  disk = "DISK", kernel = "KERN", memory = "MEMO", edit = "EDIT",
                                  lfos = "LFOS", global = "GLOB", functions = "FUNS", followers = "EVFS",
                                  envelopes = "ENVS", dynamics = "DYNS", parameterList = "PRMS",
                                  parameter = "PARM", about = "ABOUT", test = "TEST", simpleMaster = "MAS2",
                                  loneProgram = "PRO3", batch = "BTCH", error = "ERRR", booted = "BOOT",
                                  bootedSimple = "BOO2", bootedLone = "BOO3";
} // namespace page_word

// The page transitions: (current page, word that it produced) -> next page.
class CoreStte
{
public:
    // Gives `from` when the word leads nowhere.
    static PageNumber step (PageNumber from, std::string_view word);
};

struct PageButton
{
    PageNumber page;
    std::string_view name;
};

// The button row begins with the first group, and changes when a page of another group is opened. A page is
// in one group at most.
std::span<const std::span<const PageButton>> pageButtonGroups();
} // namespace vorlan
