// Loads, clears and saves banks of a hundred programs, and tells of latency, memory and buffers.
#pragma once

#include "engine/panel/pages/page.h"

namespace vorlan
{
// The list that the engine boots from belongs to bank 0, and to no other: moving either field takes the other
// along.
class DiskPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    struct Choice
    {
        int library, bank; // the fields' options
        CoreString bootList;
        bool isBootList;
    };

    Choice readChoice (PageContext& context) const;
    void keepFieldsConsistent (PageContext& context, const Choice& choice);
    void handleBankSpots (PageContext& context, const Choice& choice);
    bool takesBank (PageContext& context, const Choice& choice) const;

    std::vector<CoreString> fileNames;
    bool justOpened = false;
    bool saveRefused = false; // by the last press
};
} // namespace vorlan
