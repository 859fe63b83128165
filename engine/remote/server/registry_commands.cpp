// The commands on a hub's two registries. As a rule a is the id of the info or record that is meant.
#include "engine/remote/server/hub_command.h"

namespace vorlan
{
namespace
{
using Code = RequestCode;
using Call = const CommandCall&;

CoreOriv& registry (Call c)
{
    return c.hub.orivPart();
}

// What the registry has filled in counts, even when its answer is false.
InstanceInfo info (Call c)
{
    InstanceInfo fetched { .id = c.a };
    registry (c).fetchInfo (fetched);
    return fetched;
}

template <typename Value>
Value ofRecord (Call c, Value InstanceSubRecord::*field, Value otherwise)
{
    InstanceRecord record { .id = c.a };
    return registry (c).fetchRecord (record) ? record.current.*field : otherwise;
}

template <typename Value>
Value ofPair (Call c, Value InfoPair::*field, Value otherwise)
{
    InfoPair pair { .key = c.b };
    return registry (c).fetchPair ({ .id = c.a }, pair) ? pair.*field : otherwise;
}

std::int32_t infoA3 (Call c)
{
    InstanceInfo fetched { .id = c.a };
    return registry (c).fetchInfo (fetched) ? fetched.a3 : -1;
}

std::int32_t checkedInfo (Call c)
{
    InstanceInfo found { .a1 = c.a };
    return registry (c).checkInfo (found, c.b) ? found.id : -1;
}

std::int32_t infoOfB2 (Call c)
{
    InstanceInfo found { .b2 = c.a };
    return registry (c).fetchNumber (found) ? found.id : -1;
}

std::int32_t infoOfEntry (Call c)
{
    InstanceInfo found;
    registry (c).findEntry (found, { .first = c.a }, c.b);
    return found.id;
}

std::int32_t infoNumber (Call c)
{
    const auto number = c.hub.oravPart().numberFor (c.b, -1);
    return number != -1 ? number : registry (c).infoNumber ({ .id = c.a }, c.b);
}

std::int32_t recordOfInfos (Call c)
{
    InstanceRecord record { .first = { .id = c.a }, .second = { .id = c.b } };
    return registry (c).fetchRecord (record) ? record.id : -1;
}

std::int32_t fetchedEntry (Call c, std::int32_t infoId, EntryRecord entry)
{
    registry (c).fetchEntry ({ .id = infoId }, entry);
    return entry.first;
}

std::int32_t currentNumber (Call c)
{
    const auto text = registry (c).currentText();
    return text.isEmpty() ? -1 : text.toInt();
}

void store (Call c, InstanceInfo changes)
{
    changes.id = c.a;
    registry (c).storeInfo (changes);
}

void storeInRecord (Call c, const InstanceSubRecord& entry)
{
    InstanceRecord record { .id = c.a };
    record.entry = entry;
    registry (c).storeRecord (record);
}

void storeInPair (Call c, InfoPair pair)
{
    pair.key = c.b;
    registry (c).storePair ({ .id = c.a }, pair);
}

using Sub = InstanceSubRecord;

constexpr HubCommand kCommands[] = {
    { Code::infoA1, [] (Call c) { return info (c).a1; } },
    { Code::infoA2, [] (Call c) { return info (c).a2; } },
    { Code::infoA3, [] (Call c) { return infoA3 (c); } },
    { Code::infoB1, [] (Call c) { return info (c).b1; } },
    { Code::infoC1Low, [] (Call c) { return info (c).c1Low; } },
    { Code::infoC1High, [] (Call c) { return info (c).c1High; } },
    { Code::infoX1, [] (Call c) { return info (c).x1; } },
    { Code::infoX2, [] (Call c) { return info (c).x2; } },
    { Code::infoText1, [] (Call c) { return info (c).text1; } },
    { Code::infoText2, [] (Call c) { return registry (c).describeInfo ({ .id = c.a }, c.b); } },
    { Code::infoText3, [] (Call c) { return info (c).text3; } },
    { Code::infoNumber, [] (Call c) { return infoNumber (c); } },
    { Code::testInfo, [] (Call c) { return registry (c).testInfo ({ .id = c.a }); } },
    { Code::checkInfo, [] (Call c) { return checkedInfo (c); } },
    { Code::infoOfB2, [] (Call c) { return infoOfB2 (c); } },
    { Code::infoOfEntry, [] (Call c) { return infoOfEntry (c); } },

    { Code::setInfoA1, [] (Call c) { return registry (c).storeInfo ({ .id = c.a, .a1 = c.b }); } },
    { Code::setInfoA2, [] (Call c) { store (c, { .a2 = c.integer() }); } },
    { Code::setInfoA3, [] (Call c) { store (c, { .a3 = c.integer() }); } },
    { Code::setInfoB1, [] (Call c) { store (c, { .b1 = c.integer() }); } },
    { Code::setInfoC1Low, [] (Call c) { store (c, { .c1Low = c.integer() }); } },
    { Code::setInfoC1High, [] (Call c) { store (c, { .c1High = c.integer() }); } },
    { Code::setInfoX1, [] (Call c) { store (c, { .x1 = c.number() }); } },
    { Code::setInfoX2, [] (Call c) { store (c, { .x2 = c.number() }); } },
    { Code::setInfoText1, [] (Call c) { store (c, { .text1 = c.text() }); } },
    { Code::setInfoText2,
      [] (Call c) { registry (c).setInfoText ({ .id = c.a, .text2 = c.text() }, c.b, c.text()); } },
    { Code::setInfoText3, [] (Call c) { store (c, { .b2 = c.b == -1 ? 0 : c.b, .text3 = c.text() }); } },
    { Code::setInfoNumber, [] (Call c) { registry (c).setInfoPair ({ .id = c.a }, c.b, c.integer()); } },
    { Code::linkInfos,
      [] (Call c) { registry (c).linkInfos ({ .id = c.a }, { .id = c.integer() }, false, c.b); } },
    { Code::unlinkInfos,
      [] (Call c) { registry (c).linkInfos ({ .id = c.a }, { .id = c.integer() }, true, 0); } },

    { Code::pairValue, [] (Call c) { return ofPair (c, &InfoPair::value, -1); } },
    { Code::pairFlag, [] (Call c) { return ofPair (c, &InfoPair::flag, false); } },
    { Code::setPairValue, [] (Call c) { storeInPair (c, { .value = c.integer() }); } },
    { Code::setPairFlag, [] (Call c) { storeInPair (c, { .flag = c.flag() }); } },

    { Code::recordOfInfos, [] (Call c) { return recordOfInfos (c); } },
    { Code::recordFlag, [] (Call c) { return ofRecord (c, &Sub::flag, std::uint8_t (0)); } },
    { Code::recordValueA, [] (Call c) { return ofRecord (c, &Sub::valueA, -1); } },
    { Code::recordValueB, [] (Call c) { return ofRecord (c, &Sub::valueB, -1); } },
    { Code::recordValueCOrD,
      [] (Call c) { return ofRecord (c, c.b != 0 ? &Sub::valueD : &Sub::valueC, -1); } },
    { Code::recordLevel, [] (Call c) { return ofRecord (c, &Sub::scale, -1.0); } },
    { Code::setRecordValueA, [] (Call c) { storeInRecord (c, { .valueA = c.integer() }); } },
    { Code::setRecordValueB, [] (Call c) { storeInRecord (c, { .valueB = c.integer() }); } },
    { Code::setRecordValuesCAndD,
      [] (Call c) { storeInRecord (c, { .valueC = c.integer(), .valueD = c.b }); } },
    { Code::setRecordLevel, [] (Call c) { registry (c).storeRecord ({ .id = c.a, .level = c.number() }); } },

    { Code::entryOfValues, [] (Call c) { return fetchedEntry (c, -1, { .second = c.b, .third = c.a }); } },
    { Code::entryOfInfo, [] (Call c) { return fetchedEntry (c, c.a, { .first = c.b }); } },
    { Code::entryFlag, [] (Call c) { return registry (c).testEntry ({ .first = c.a }); } },
    { Code::setEntryFlag, [] (Call c) { registry (c).storeEntry ({ .first = c.a }, c.flag()); } },
    { Code::storeEntryRecord, [] (Call c) { registry (c).storeEntryRecord ({ .first = c.integer() }); } },

    { Code::currentNumber, [] (Call c) { return currentNumber (c); } },
    { Code::mappedNumber, [] (Call c) { return registry (c).mapNumber (c.a); } },
    { Code::textForNumber, [] (Call c) { return registry (c).textForNumber (c.a); } },
    { Code::otherTextForNumber, [] (Call c) { return c.hub.oravPart().textForNumber (c.a); } },
    { Code::hubList, [] (Call c) { return c.hub.listText (-1); } },
    { Code::hubListOf, [] (Call c) { return c.hub.listText (c.a); } },
    { Code::setHubList, [] (Call c) { c.hub.storeText (c.text(), -1); } },
    { Code::setHubListOf, [] (Call c) { c.hub.storeText (c.text(), c.a); } },
    { Code::hubCommand, [] (Call c) { return c.hub.command (c.a, c.b); } },
};
} // namespace

std::span<const HubCommand> registryCommands()
{
    return kCommands;
}
} // namespace vorlan
