// All the panel's pages. A new one is a file of its own and a row here, and has its number, its word and its
// button in page_table, without which no one reaches it.
#include "engine/panel/pages/page_list.h"

#include "engine/panel/pages/edit/dynamics_page.h"
#include "engine/panel/pages/edit/envelope_page.h"
#include "engine/panel/pages/edit/follower_page.h"
#include "engine/panel/pages/edit/function_page.h"
#include "engine/panel/pages/edit/global_page.h"
#include "engine/panel/pages/edit/kernel_page.h"
#include "engine/panel/pages/edit/lfo_page.h"
#include "engine/panel/pages/edit/memory_page.h"
#include "engine/panel/pages/edit/parameter_list_page.h"
#include "engine/panel/pages/edit/parameter_page.h"
#include "engine/panel/pages/programs/list_page.h"
#include "engine/panel/pages/programs/program_page.h"
#include "engine/panel/pages/settings/about_page.h"
#include "engine/panel/pages/settings/disk_page.h"
#include "engine/panel/pages/settings/master_page.h"
#include "engine/panel/pages/settings/midi_page.h"
#include "engine/panel/pages/settings/stress_page.h"
#include "engine/panel/pages/system/batch_page.h"
#include "engine/panel/pages/system/boot_page.h"

#include <concepts>

namespace vorlan
{
namespace
{
// A class that serves several pages takes the number as its constructor's argument.
template <std::derived_from<Page> PageClass>
std::unique_ptr<Page> make ([[maybe_unused]] PageNumber number)
{
    if constexpr (std::constructible_from<PageClass, PageNumber>)
        return std::make_unique<PageClass> (number);
    else
        return std::make_unique<PageClass>();
}

struct PageRow
{
    PageNumber number;
    std::unique_ptr<Page> (*make) (PageNumber);
    CommonHandling handling = CommonHandling::full;
};

constexpr PageRow kPages[] {
    { PageNumber::program, make<ProgramPage> },
    { PageNumber::list, make<ListPage> },
    { PageNumber::master, make<MasterPage> },
    { PageNumber::midi, make<MidiPage> },
    { PageNumber::disk, make<DiskPage> },
    { PageNumber::kernel, make<KernelPage> },
    { PageNumber::memory, make<MemoryPage> },
    { PageNumber::lfos, make<LfoPage> },
    { PageNumber::global, make<GlobalPage> },
    { PageNumber::functions, make<FunctionPage> },
    { PageNumber::followers, make<FollowerPage> },
    { PageNumber::envelopes, make<EnvelopePage> },
    { PageNumber::dynamics, make<DynamicsPage> },
    { PageNumber::parameterList, make<ParameterListPage> },
    { PageNumber::parameter, make<ParameterPage> },
    { PageNumber::about, make<AboutPage> },
    { PageNumber::test, make<StressPage> },
    { PageNumber::simpleList, make<ListPage> },
    { PageNumber::simpleProgram, make<ProgramPage> },
    { PageNumber::simpleMaster, make<MasterPage> },
    { PageNumber::loneProgram, make<ProgramPage> },
    { PageNumber::boot, make<BootPage>, CommonHandling::none },
    { PageNumber::error, make<ErrorPage>, CommonHandling::none },
    { PageNumber::batch, make<BatchPage>, CommonHandling::none },
    { PageNumber::simpleBatch, make<BatchPage>, CommonHandling::none },
    { PageNumber::reload, make<ReloadPage>, CommonHandling::withoutInput },
};

static_assert (std::size (kPages) == kPageCount);
} // namespace

std::array<PageEntry, kPageCount> makePages()
{
    std::array<PageEntry, kPageCount> pages;
    for (const auto& row : kPages)
        pages[std::size_t (row.number)] = { row.make (row.number), row.handling };
    return pages;
}
} // namespace vorlan
