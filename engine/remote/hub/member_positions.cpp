// The numbered places of a server's members.
#include "engine/remote/hub/member_positions.h"

#include <algorithm>
#include <utility>

namespace vorlan
{
void MemberPositions::add (std::int32_t instanceIndex, std::string_view name)
{
    const auto free = std::ranges::find_if (positions, [] (const auto& member) { return ! member; });
    auto& position = free != positions.end() ? *free : positions.emplace_back();
    position = HubMember {
        .instanceIndex = instanceIndex, .serial = instanceIndex, .kind = InstanceKind::member, .name = name
    };
}

void MemberPositions::remove (std::int32_t instanceIndex)
{
    if (const auto position = positionOf (instanceIndex); position >= 0)
        positions[std::size_t (position)].reset();
}

HubMember* MemberPositions::at (std::int32_t position)
{
    if (position < 0 || position >= count())
        return nullptr;

    auto& member = positions[std::size_t (position)];
    return member ? &*member : nullptr;
}

std::int32_t MemberPositions::positionOf (std::int32_t instanceIndex) const
{
    const auto found = std::ranges::find_if (positions, [=] (const auto& member)
                                             { return member && member->instanceIndex == instanceIndex; });
    return found != positions.end() ? std::int32_t (found - positions.begin()) : -1;
}

void MemberPositions::swap (std::int32_t from, std::int32_t to)
{
    positions.resize (std::max (positions.size(), std::size_t (to) + 1));
    if (from != to)
        positions[std::size_t (from)].swap (positions[std::size_t (to)]);
}

std::vector<const HubMember*> MemberPositions::applyGroup (std::string_view group)
{
    const auto inGroup = [=] (const auto& member) { return member && member->group == group; };
    const bool anySolo = std::ranges::any_of (positions, [&] (const auto& member)
                                              { return inGroup (member) && member->solo; });

    std::vector<const HubMember*> changed;
    for (auto& member : positions)
        if (inGroup (member))
        {
            const bool bypassed = member->mute || (anySolo && ! member->solo);
            if (std::exchange (member->bypassed, bypassed) != bypassed)
                changed.push_back (&*member);
        }
    return changed;
}
} // namespace vorlan
