// What each code of the property port reads and writes.
#include "engine/instance/effect/port_codes.h"

#include "engine/instance/effect/open_instance.h"

namespace vorlan
{
namespace
{
using Bytes = std::vector<std::byte>;
using Data = std::span<const std::byte>;
using Content = PortRecords::Content;

// The record that a code stands for. The index counts from its row's first code.
struct Target
{
    OpenInstance& instance;
    int index;
};

struct Row
{
    PortCode first;
    int count;
    std::int32_t size;
    Bytes (*get) (Target);
    PortResult (*set) (Target, Data);
};

constexpr std::int32_t kAsLongAsItsContent = -1, kNotTold = -2;

template <typename Elements>
Bytes bytesOfAll (const Elements& elements)
{
    const auto bytes = std::as_bytes (std::span (elements));
    return { bytes.begin(), bytes.end() };
}

template <typename Record>
Bytes bytesOf (const Record& record)
{
    return bytesOfAll (std::span (&record, 1));
}

PortResult overlay (std::span<std::byte> record, Data data)
{
    std::copy_n (data.begin(), std::min (data.size(), record.size()), record.begin());
    return PortResult::done;
}

template <typename Record>
Record recordFrom (Data data, Record record = {})
{
    overlay (std::as_writable_bytes (std::span (&record, 1)), data);
    return record;
}

template <std::size_t size>
Bytes zeros (Target)
{
    return Bytes (size);
}

PortResult ignore (Target, Data)
{
    return PortResult::done;
}

template <auto member>
Bytes getStored (Target target)
{
    return target.instance.records.access ([] (const Content& all) { return bytesOf (all.*member); });
}

template <auto member>
PortResult setStored (Target target, Data data)
{
    target.instance.records.access ([&] (Content& all) { all.*member = recordFrom (data, all.*member); });
    return PortResult::done;
}

PortResult pushEvent (Target target, Data data)
{
    target.instance.panel().eventQueue().push (recordFrom<PanelEvent> (data));
    return PortResult::done;
}

PortResult setAttachment (Target target, Data data)
{
    if (! data.empty())
        data.front() != std::byte (0) ? target.instance.controller.attach()
                                      : target.instance.controller.detach();
    return PortResult::done;
}

Bytes getCellGrid (Target target)
{
    auto grid = target.instance.panel().buildCellGrid();
    target.instance.panel().fillCellGrid (grid, platform::millisecondClock());
    return bytesOfAll (grid.values);
}

PortResult stepParameter (Target target, Data data)
{
    const auto record = recordFrom<ParameterStepsRecord> (data);
    if (data.size() >= sizeof record && EffectParameters::isParameter (record.parameter))
    {
        const CoreLock::Hold betweenTicks (target.instance.controller.lock());
        target.instance.panel().handle().setbi (IntId::parameterSteps, record.steps,
                                                element (record.parameter));
    }
    return PortResult::done;
}

Bytes getParameter (Target target)
{
    auto& handle = target.instance.panel().handle();
    const auto address = element (target.index);
    return bytesOf (ParameterRecord { .notAutomated = handle.getbb (BoolId::parameterUsesSecondSlot, address),
                                      .confirmed = handle.getbd (DoubleId::parameterAuxiliary, address) });
}

// Answers "not handled" although the record has been applied, because clients are used to that.
PortResult setParameter (Target target, Data data)
{
    auto& handle = target.instance.panel().handle();
    const auto record = recordFrom<ParameterRecord> (data);
    if (record.takesWheel != 0)
        handle.setbl (LongId::wheelParameter, target.index);
    if (record.writesConfirmed != 0)
        target.instance.parameters.confirm (target.index, record.confirmed);
    if (record.writesValue != 0)
        handle.setbd (DoubleId::parameter, record.value, element (target.index));
    return PortResult::notHandled;
}

// The cell grid is read-only, and its code lies among those of the parameters: a write goes to the parameter.
PortResult setParameterUnderGrid (Target target, Data data)
{
    return setParameter ({ target.instance, int (PortCode::cellGrid) - int (PortCode::firstParameter) },
                         data);
}

template <typename Action>
auto withMenu (Target target, Action&& action)
{
    return target.instance.records.access ([&] (Content& all) { return action (all.menus[target.index]); });
}

Bytes getMenuRecord (Target target)
{
    return withMenu (target, [] (auto& menu) { return bytesOf (menu.record); });
}

PortResult setMenuRecord (Target target, Data data)
{
    withMenu (target, [&] (auto& menu) { menu.record = recordFrom (data, menu.record); });
    return PortResult::done;
}

Bytes getMenuEntries (Target target)
{
    return withMenu (target, [] (auto& menu) { return bytesOfAll (menu.entries); });
}

// The chosen entry is written over the first one of the menu's table.
PortResult choose (Target target, Data data)
{
    const auto store = [&] (PortRecords::Menu& menu)
    {
        overlay (std::as_writable_bytes (std::span (menu.entries)), data);
        return menu.entries.empty() ? recordFrom<MenuTableEntry> (data) : menu.entries.front();
    };

    const auto chosen = withMenu (target, store);
    target.instance.controller.loadProgram (chosen.textView(), target.index);
    return PortResult::done;
}

constexpr int kMenus = CoreDsif::kMenuCount;

// The first row that holds a code counts.
constexpr Row kRows[] {
    { PortCode::panelEvent, 1, sizeof (PanelEvent), zeros<sizeof (PanelEvent)>, pushEvent },
    { PortCode::pointer, 1, sizeof (PointerRecord), getStored<&Content::pointer>,
      setStored<&Content::pointer> },
    { PortCode::clientBlock, 1, sizeof (Content::clientBlock), getStored<&Content::clientBlock>,
      setStored<&Content::clientBlock> },
    { PortCode::attachment, 1, 1, zeros<1>, setAttachment },
    { PortCode::cellGrid, 1, kAsLongAsItsContent, getCellGrid, setParameterUnderGrid },
    { PortCode::wantsKeyboard, 1, 1, getStored<&Content::wantsKeyboard>, setStored<&Content::wantsKeyboard> },
    { PortCode::reserved, 1, 1, zeros<1>, ignore },
    { PortCode::parameterSteps, 1, sizeof (ParameterStepsRecord), zeros<sizeof (ParameterStepsRecord)>,
      stepParameter },
    { PortCode::imagesChanged, 1, 1, zeros<1>, ignore },
    { PortCode::firstParameter, EffectParameters::kMostParameters, sizeof (ParameterRecord), getParameter,
      setParameter },
    { PortCode::firstMenuRecord, kMenus, sizeof (MenuRecord), getMenuRecord, setMenuRecord },
    { PortCode::firstMenuEntries, kMenus, kAsLongAsItsContent, getMenuEntries, nullptr },
    { PortCode::firstMenuChoice, 1, sizeof (MenuTableEntry), nullptr, choose },
    { PortCode::firstMenuChoice, kMenus, kNotTold, nullptr, choose },
};

constexpr Row kNoRow { {}, 0, kNotTold, nullptr, nullptr };

const Row& rowOf (PortCode code)
{
    const auto holdsCode = [&] (const Row& row) { return code >= row.first && code < row.first + row.count; };
    const auto* row = std::ranges::find_if (kRows, holdsCode);
    return row != std::end (kRows) ? *row : kNoRow;
}

Target targetOf (OpenInstance& instance, PortCode code)
{
    return { instance, int (code) - int (rowOf (code).first) };
}
} // namespace

PortResult portRecordSize (OpenInstance* instance, PortCode code, std::int32_t& size)
{
    const auto& row = rowOf (code);
    if (row.size == kNotTold)
        return PortResult::notHandled;

    if (row.size != kAsLongAsItsContent)
        size = row.size;
    else
        size = instance != nullptr ? std::int32_t (row.get (targetOf (*instance, code)).size()) : 0;
    return PortResult::done;
}

PortResult readPortRecord (OpenInstance& instance, PortCode code, std::span<std::byte> data)
{
    const auto get = rowOf (code).get;
    return get != nullptr ? overlay (data, get (targetOf (instance, code))) : PortResult::notHandled;
}

PortResult writePortRecord (OpenInstance& instance, PortCode code, std::span<const std::byte> data)
{
    const auto set = rowOf (code).set;
    return set != nullptr ? set (targetOf (instance, code), data) : PortResult::notHandled;
}
} // namespace vorlan
