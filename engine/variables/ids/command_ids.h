// The engine variables that are actions without a value: setbv.
// The notes beside them are explained in engine/variables/variable_ids.h.
#pragma once

#include <cstdint>

namespace vorlan
{
enum class CommandId : std::int32_t
{
    // The processor
    saveSetup = 79,
    resetBuffers = 80,
    updateExternalDelay = 533,
    applyChunkBuffer = 479,
    clearMessages = 222,
    resetStore = 225,
    listFolder = 239,
    rebuildCombinations = 288,

    // The program
    applyEvf = 121,    // [EVF]
    applyDnm = 133,    // [DNM]
    applyEnv = 143,    // [ENV]
    evaluatePrm = 195, // [PRM]
    evaluateAllPrms = 403,
    swapPrms = 205, // [PRM, PRM]
    refreshUserParameters = 241,
    tickModulators = 283,
    restartMixRate = 285,

    // Libraries
    saveListCount = 242,
    restoreListCount = 243,
    rebuildProgramTree = 244,
    rebuildPresetTree = 320,

    // The core and the panel's handle
    showLastSlot = 315, // only moves the handle
    bypassAll = 327,
    handOverNestedState = 351,
    reloadSetup = 352,
    refreshRouteLinks = 541,
};
} // namespace vorlan
