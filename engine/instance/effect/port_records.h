// The records that lie between the panel and the port's clients, and the panel's way out to the bridge.
#pragma once

#include "engine/instance/effect/property_port.h"
#include "engine/panel/panel.h"

namespace vorlan
{
class EngineCore;
class EngineStartRecord;

// For any thread but the audio thread. The lock is its own, and is never held across a call to the panel:
// a client may wait for the panel while the panel publishes.
class PortRecords final : public PanelHost
{
public:
    struct Menu
    {
        MenuRecord record;
        std::vector<MenuTableEntry> entries;
    };

    struct Content
    {
        PointerRecord pointer;
        std::array<std::byte, 1192> clientBlock {}; // the clients' own
        std::uint8_t wantsKeyboard = 0;
        std::array<Menu, CoreDsif::kMenuCount> menus;
    };

    // Without a start record nobody hears the reports. All three outlive it.
    PortRecords (CorePpwr& port, const EngineStartRecord* startRecord, SharedEvent& wakeController);

    // Before the panel's first cycle. It outlives the last.
    void setCore (EngineCore& engineCore) { core = &engineCore; }

    template <typename Action>
    auto access (Action&& action)
    {
        const CoreLock::Hold held (lock);
        return action (content);
    }

    void report (EngineOpcode opcode) override;
    PointerState pointerState() override;
    void setWantsKeyboard (bool wanted) override;
    void imagesChanged() override { port.takeQueuedItem (PortCode::imagesChanged); }
    void publishMenu (int index, const MenuRecord& record, std::span<const MenuTableEntry> entries) override;
    void loadPosted() override { wakeController.signal(); }
    void bootFailed() override;

private:
    CorePpwr& port;
    const EngineStartRecord* const startRecord;
    SharedEvent& wakeController;
    EngineCore* core = nullptr;

    CoreLock lock;
    Content content;
};
} // namespace vorlan
