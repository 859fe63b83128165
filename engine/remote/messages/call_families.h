// The typed calls as a link knows them. Both ends work from these rows: client/remote_engine.cpp and
// server/typed_calls.cpp.
#pragma once

#include "engine/remote/messages/request_codes.h"
#include "engine/variables/engine_variables.h"

namespace vorlan
{
struct LinkCall
{
    RequestCode code;
    std::string_view name; // the text of the CoreAnsx when it fails
};

template <typename Id, typename Value, typename Argument = Value>
struct CallFamily
{
    LinkCall get, set;
    Value (EngineVariables::*getter) (Id, VariableAddress);
    void (EngineVariables::*setter) (Id, Argument, VariableAddress);
};

template <typename Id, typename Element>
struct ArrayFamily
{
    LinkCall get;
    void (EngineVariables::*getter) (Id, IndexedValueList<Element>&, std::int16_t);
};

namespace calls
{
using enum RequestCode;
using Engine = EngineVariables;

// clang-format off
inline constexpr CallFamily<BoolId, bool> bools
    { { getbb, "getbb" }, { setbb, "setbb" }, &Engine::getbb, &Engine::setbb };
inline constexpr CallFamily<DoubleId, double> doubles
    { { getbd, "getbd" }, { setbd, "setbd" }, &Engine::getbd, &Engine::setbd };
inline constexpr CallFamily<LongId, std::int32_t> longs
    { { getbl, "getbl" }, { setbl, "setbl" }, &Engine::getbl, &Engine::setbl };
inline constexpr CallFamily<IntId, std::int32_t> ints
    { { getbi, "getbi" }, { setbi, "setbi" }, &Engine::getbi, &Engine::setbi };
inline constexpr CallFamily<ShortId, std::int16_t> shorts
    { { getbh, "getbh" }, { setbh, "setbh" }, &Engine::getbh, &Engine::setbh };
inline constexpr CallFamily<TextId, CoreString, const CoreString&> strings
    { { getbs, "getbs" }, { setbs, "setbs" }, &Engine::getbs, &Engine::setbs };
// clang-format on

inline constexpr ArrayFamily<IntId, std::int32_t> intArrays { { getai, "getai" }, &Engine::getai };
inline constexpr ArrayFamily<BoolId, std::uint8_t> boolArrays { { getab, "getab" }, &Engine::getab };
inline constexpr ArrayFamily<DoubleId, double> doubleArrays { { getad, "getad" }, &Engine::getad };
inline constexpr ArrayFamily<ShortId, std::int16_t> shortArrays { { getah, "getah" }, &Engine::getah };

inline constexpr LinkCall command { setbv, "setbv" };
inline constexpr LinkCall getChunk { getck, "getck" };
inline constexpr LinkCall setChunk { setck, "setck" };
} // namespace calls
} // namespace vorlan
