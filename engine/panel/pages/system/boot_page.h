// The page that boots the engine, and the one that a failed boot ends on.
#pragma once

#include "engine/panel/pages/page.h"

namespace vorlan
{
// Runs one step of the boot in a cycle, or with a fast boot all of them, and prints their status lines. It is
// the first page, and is never set up.
class BootPage final : public Page
{
public:
    void setUp (PageContext&) override {}
    void handle (PageContext& context) override;
};

// Keeps the boot's lines on the screen. No way leads on from it.
class ErrorPage final : public Page
{
public:
    void setUp (PageContext& context) override { context.host.bootFailed(); }
    void handle (PageContext&) override {}
};
} // namespace vorlan
