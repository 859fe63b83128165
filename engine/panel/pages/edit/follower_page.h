// The follower page: one of the twelve EVFs at a time.
#pragma once

#include "engine/panel/pages/common/field_table.h"
#include "engine/panel/pages/page.h"

namespace vorlan
{
class FollowerPage final : public Page
{
public:
    void setUp (PageContext& context) override;
    void handle (PageContext& context) override;

private:
    FieldTable fields;
    int followerIndex = 0;
};
} // namespace vorlan
