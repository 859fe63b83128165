// A processor that hosts a setup: the processors of another configuration, which play in front of it.
#pragma once

#include "engine/instance/core/slot_set.h"

namespace vorlan
{
// The slots that the instance has around this processor: those of its setup, booted, and then its own. When
// it hosts nothing, its own alone. Of the arguments only what an instance's processors share is used.
//
// It takes as long as a boot, and needs no lock of the core.
SlotSet::Slots buildSlotsAround (const SlotProcessor& host, bool hostsSetup, const ProcessorFactory& factory,
                                 const ProcessorArguments& shared);

// The list file of an instance's later processors: number 2 of "Boot.xml" is "Boot2.XML".
CoreString numberedListName (std::string_view firstName, int number);
} // namespace vorlan
