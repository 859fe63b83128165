// The keys that stand directly below PROGRAM. The defaults are those of a document that lacks them.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// Where the BLENDER stages stand in the output path.
enum class BlenderPosition
{
    beforeMeters,
    afterOutputGain,
    afterClipper
};

// The members are named after their keys; header_keys.cpp has the table.
struct ProgramHeader
{
    CoreString name, category, subcategory1, subcategory2, vendor, description;
    CoreString vectorFileName = "0", routingRomName = "NULL";
    CoreString versionFrom = "0", versionTo = "9"; // VF and VT: the engines that it was made for
    CoreString pexoraElementName, pexoraGroup;
    int pexoraElement = -1;

    // Linear.
    double gainPadIn = 1, gainPadOut = 1, gainDryFactor = 1, feedbackFactor = 0, gainIr = 1;

    CoreString feedbackSource = "ON", lookAheadSource = "ON", gainDrySource;
    CoreString inputTrimSource, inputTrim2Source, inputTrimLeftSource, inputTrimRightSource;
    CoreString outputTrimSource, outputTrim2Source, outputTrimLeftSource, outputTrimRightSource;
    double trimRaiseStep = 0;

    // In microseconds. PROGRAMRATE is the interval of the ticks, not a sample rate.
    int lookAhead = 0, lookAheadDisplacement = 0;
    int programRate = 0, spotOffProgramRate = 0, kernelProgramRate = -1;

    int smooth = -1, chanFunConfig = -1;
    int hDim = 0, group = 0, gainDryType = 0, funsExtension = 0;
    int forceRate = 0; // in Hz
    int syncInitBegin = -1, syncInitEnd = -1;

    bool forceOt2 = false, forceHybrid = false, forceMono = false, invisibleThread = false;
    bool softwareBypass = false, disable = false, noEdit = false, forceQuadroRunning = false;
    bool forceMemory = false, forceNoMemory = false, forceGuiRefresh = false;
    bool forceDisableRateConversion = false, feedbackPingPong = false, feedbackBipolar = false;
    bool gainDryCompensation = false, enableSideChainFilter = false;
    bool blenderBeforeMeters = false, blenderAsFirst = false;

    BlenderPosition blenderPosition() const
    {
        if (blenderBeforeMeters)
            return BlenderPosition::beforeMeters;
        return blenderAsFirst ? BlenderPosition::afterOutputGain : BlenderPosition::afterClipper;
    }
};
} // namespace vorlan
