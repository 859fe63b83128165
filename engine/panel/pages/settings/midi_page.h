// Which MIDI controller moves each of the eight mix parameters: typed in, or learnt.
#pragma once

#include "engine/panel/pages/page.h"

namespace vorlan
{
class MidiPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;
};
} // namespace vorlan
