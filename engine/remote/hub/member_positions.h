// The numbered places of a server's members, like the strips of a mixer: each with solo and mute.
#pragma once

#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/text/engine_string.h"

#include <optional>
#include <vector>

namespace vorlan
{
enum class InstanceKind : std::int32_t
{
    plain = 0,
    member = 2,
    none = 3
};

// The defaults are what a client is told of an empty position.
struct HubMember
{
    std::int32_t instanceIndex = -1, serial = -1;
    InstanceKind kind = InstanceKind::none;
    CoreString name = texts::none;
    CoreString group = texts::defaultGroup; // solo works within it
    bool connected = false;
    bool solo = false, mute = false;
    bool bypassed = false; // by its own mute, or by another's solo
    bool switchOn = false;
};

// It has no lock of its own.
class MemberPositions
{
public:
    // A client chooses where to move, and must not choose how much memory that takes.
    static constexpr std::int32_t kHighestMoveTarget = 4095;

    // At the first free position. A solo in its group silences it only from the group's next change on.
    void add (std::int32_t instanceIndex, std::string_view name);
    void remove (std::int32_t instanceIndex);

    // Free ones too.
    std::int32_t count() const { return std::int32_t (positions.size()); }

    // Null, or -1, when there is none.
    HubMember* at (std::int32_t position);
    HubMember* ofInstance (std::int32_t instanceIndex) { return at (positionOf (instanceIndex)); }
    std::int32_t positionOf (std::int32_t instanceIndex) const;

    // From a taken position to any from 0 to kHighestMoveTarget.
    void swap (std::int32_t from, std::int32_t to);

    // Works out who is bypassed in the group, and returns those for whom that has changed.
    std::vector<const HubMember*> applyGroup (std::string_view group);

private:
    std::vector<std::optional<HubMember>> positions;
};
} // namespace vorlan
