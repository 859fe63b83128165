// The table of a program's header keys.
#include "engine/program/header_keys.h"

#include "engine/documents/keywords/keywords.h"

namespace vorlan
{
namespace
{
using enum HeaderKey::Conversion;
using Header = ProgramHeader;

constexpr bool saved = true;

constexpr HeaderKey kHeaderKeys[] = {
    { keyword::name, &Header::name, none, saved },
    { keyword::category, &Header::category, none, saved },
    { keyword::subcategory1, &Header::subcategory1, none, saved },
    { keyword::subcategory2, &Header::subcategory2, none, saved },
    { keyword::description, &Header::description, none, saved },
    { keyword::vectorFileName, &Header::vectorFileName, none, saved },
    { keyword::gainPadIn, &Header::gainPadIn, decibels, saved },
    { keyword::gainPadOut, &Header::gainPadOut, decibels, saved },
    { keyword::lookAhead, &Header::lookAhead, none, saved },
    { keyword::feedbackFactor, &Header::feedbackFactor, percent, saved },
    { keyword::feedbackSource, &Header::feedbackSource, none, saved },
    { keyword::lookAheadSource, &Header::lookAheadSource, none, saved },
    { keyword::gainDryFactor, &Header::gainDryFactor, decibels, saved },
    { keyword::gainDrySource, &Header::gainDrySource, none, saved },
    { keyword::smooth, &Header::smooth, int16, saved },
    { keyword::forceOt2, &Header::forceOt2, none, saved },
    { keyword::invisibleThread, &Header::invisibleThread, none, saved },
    { keyword::forceHybrid, &Header::forceHybrid, none, saved },
    { keyword::forceMono, &Header::forceMono, none, saved },
    { keyword::hDim, &Header::hDim, int16, saved },
    { keyword::softwareBypass, &Header::softwareBypass, none, saved },
    { keyword::forceRate, &Header::forceRate, none, saved },
    { keyword::forceQuadroRunning, &Header::forceQuadroRunning, none, saved },
    { keyword::group, &Header::group, lowByte, saved },

    { keyword::vendor, &Header::vendor },
    { keyword::routingRomName, &Header::routingRomName },
    { keyword::vf, &Header::versionFrom },
    { keyword::vt, &Header::versionTo },
    { keyword::pexoraElement, &Header::pexoraElement },
    { keyword::pexoraElementName, &Header::pexoraElementName },
    { keyword::pexoraGroup, &Header::pexoraGroup },
    { keyword::gainIr, &Header::gainIr },
    { keyword::gainPadInTrimSource, &Header::inputTrimSource },
    { keyword::gainPadInTrim2Source, &Header::inputTrim2Source },
    { keyword::gainPadInTrimLeftSource, &Header::inputTrimLeftSource },
    { keyword::gainPadInTrimRightSource, &Header::inputTrimRightSource },
    { keyword::gainPadOutTrimSource, &Header::outputTrimSource },
    { keyword::gainPadOutTrim2Source, &Header::outputTrim2Source },
    { keyword::gainPadOutTrimLeftSource, &Header::outputTrimLeftSource },
    { keyword::gainPadOutTrimRightSource, &Header::outputTrimRightSource },
    { keyword::gainPadTrimRaiseStep, &Header::trimRaiseStep },
    { keyword::lookAheadDisplacement, &Header::lookAheadDisplacement },
    { keyword::programRate, &Header::programRate },
    { keyword::spotOffProgramRate, &Header::spotOffProgramRate },
    { keyword::kernelProgramRate, &Header::kernelProgramRate },
    { keyword::chanFunConfig, &Header::chanFunConfig, int16 },
    { keyword::gainDryType, &Header::gainDryType },
    { keyword::funsExtension, &Header::funsExtension, int16 },
    { keyword::syncInitBegin, &Header::syncInitBegin },
    { keyword::syncInitEnd, &Header::syncInitEnd },
    { keyword::disable, &Header::disable },
    { keyword::noEdit, &Header::noEdit },
    { keyword::forceMemory, &Header::forceMemory },
    { keyword::forceNoMemory, &Header::forceNoMemory },
    { keyword::forceGuiRefresh, &Header::forceGuiRefresh },
    { keyword::forceDisableRateConversion, &Header::forceDisableRateConversion },
    { keyword::feedbackPingPong, &Header::feedbackPingPong },
    { keyword::feedbackBipolar, &Header::feedbackBipolar },
    { keyword::gainDryCompensation, &Header::gainDryCompensation },
    { keyword::enableSideChainFilter, &Header::enableSideChainFilter },
    { keyword::blenderBeforeMeters, &Header::blenderBeforeMeters },
    { keyword::blenderAsFirst, &Header::blenderAsFirst },
};
} // namespace

std::span<const HeaderKey> headerKeys()
{
    return kHeaderKeys;
}
} // namespace vorlan
