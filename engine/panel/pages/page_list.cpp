// All the panel's pages. A new one is a file of its own and a row here.
#include "engine/panel/pages/page_list.h"

#include "engine/panel/pages/programs/program_page.h"
#include "engine/panel/pages/system/batch_page.h"
#include "engine/panel/pages/system/boot_page.h"

#include <concepts>

namespace vorlan
{
namespace
{
class EmptyPage final : public Page
{
public:
    void setUp (PageContext& context) override { context.valueFields.create (0); }
    void handle (PageContext&) override {}
};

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
    { PageNumber::list, make<EmptyPage> },
    { PageNumber::master, make<EmptyPage> },
    { PageNumber::midi, make<EmptyPage> },
    { PageNumber::disk, make<EmptyPage> },
    { PageNumber::kernel, make<EmptyPage> },
    { PageNumber::memory, make<EmptyPage> },
    { PageNumber::lfos, make<EmptyPage> },
    { PageNumber::global, make<EmptyPage> },
    { PageNumber::functions, make<EmptyPage> },
    { PageNumber::followers, make<EmptyPage> },
    { PageNumber::envelopes, make<EmptyPage> },
    { PageNumber::dynamics, make<EmptyPage> },
    { PageNumber::parameterList, make<EmptyPage> },
    { PageNumber::parameter, make<EmptyPage> },
    { PageNumber::about, make<EmptyPage> },
    { PageNumber::test, make<EmptyPage> },
    { PageNumber::simpleList, make<EmptyPage> },
    { PageNumber::simpleProgram, make<EmptyPage> },
    { PageNumber::simpleMaster, make<EmptyPage> },
    { PageNumber::loneProgram, make<EmptyPage> },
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
