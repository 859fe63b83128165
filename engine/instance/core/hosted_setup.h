// A processor that hosts a setup: the processors of another configuration, which play in front of it.
#pragma once

#include "engine/instance/core/slot_set.h"

namespace vorlan
{
// Makes and boots the processors of the host's setup, and returns their slots with the host's own as the
// last. A host without a setup gets its own slot alone. Of the shared arguments only pool and sync bus are
// used.
//
// It takes as long as a boot, and needs no lock of the core.
SlotSet::Slots buildSlotsAround (const SlotProcessor& host, bool hostsSetup, const ProcessorFactory& factory,
                                 const ProcessorArguments& shared);

// The list file of an instance's later processors: number 2 of "Boot.xml" is "Boot2.XML".
CoreString numberedListName (std::string_view firstName, int number);
} // namespace vorlan
