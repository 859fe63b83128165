// The variables that a server answers itself, instead of asking an engine.
#include "engine/remote/client/special_codes.h"

#include "engine/variables/variable_ids.h"

namespace vorlan
{
namespace
{
struct SpecialCode
{
    template <typename Id>
    constexpr SpecialCode (RequestCode typedCall, Id variable, RequestCode sent)
        : call (typedCall), id (std::int32_t (variable)), code (sent)
    {
    }

    RequestCode call;
    std::int32_t id;
    RequestCode code;
};

using enum RequestCode;

constexpr SpecialCode kSpecialCodes[] = {
    { getbb, BoolId::raiseSessionPriority, raisePriority },
    { getbb, BoolId::memberSolo, memberSolo },
    { getbb, BoolId::memberBypassed, memberBypassed },
    { getbb, BoolId::memberSoloOn, soloOn },
    { getbb, BoolId::memberSoloOff, soloOff },
    { getbb, BoolId::memberMuteOn, muteOn },
    { getbb, BoolId::memberMuteOff, muteOff },
    { getbb, BoolId::sessionAttached, isAttached },
    { getbb, BoolId::memberLoadFinished, memberLoadFinished },
    { getbb, BoolId::memberFilesLoadedOrIdle, memberFilesLoadedOrIdle },
    { getbb, BoolId::memberSwitch, memberSwitch },
    { getbb, BoolId::memberSwitchOn, switchOn },
    { getbb, BoolId::memberSwitchOff, switchOff },
    { getbb, BoolId::storeInfo, setInfoA1 },
    { getbb, BoolId::recordFlag, recordFlag },
    { getbb, BoolId::hubCommand, hubCommand },
    { getbb, BoolId::pairFlag, pairFlag },
    { getbb, BoolId::probeNextServer, probeNextServer },
    { getbb, BoolId::memberAttached, memberAttached },
    { getbb, BoolId::testInfo, testInfo },
    { getbb, BoolId::entryFlag, entryFlag },

    { setbb, BoolId::pairFlag, setPairFlag },
    { setbb, BoolId::entryFlag, setEntryFlag },

    { getbd, DoubleId::memberLevel, memberLevel },
    { getbd, DoubleId::recordLevel, recordLevel },
    { getbd, DoubleId::infoX1, infoX1 },
    { getbd, DoubleId::infoX2, infoX2 },

    { setbd, DoubleId::recordLevel, setRecordLevel },
    { setbd, DoubleId::infoX1, setInfoX1 },
    { setbd, DoubleId::infoX2, setInfoX2 },

    { getbi, IntId::serverInstanceCount, instanceCount },
    { getbi, IntId::serverLoad, serverLoad },
    { getbi, IntId::serverSecondLoad, serverSecondLoad },
    { getbi, IntId::serverPoolBytes, poolBytes },
    { getbi, IntId::memberCount, positionCount },
    { getbi, IntId::memberInstance, memberInstance },
    { getbi, IntId::memberKind, memberKind },
    { getbi, IntId::hubChangeCount, changeCount },
    { getbi, IntId::memberSerial, memberSerial },
    { getbi, IntId::serverProcessId, processId },
    { getbi, IntId::instancePosition, instancePosition },
    { getbi, IntId::currentNumber, currentNumber },
    { getbi, IntId::infoA1, infoA1 },
    { getbi, IntId::infoA2, infoA2 },
    { getbi, IntId::infoB1, infoB1 },
    { getbi, IntId::checkInfo, checkInfo },
    { getbi, IntId::recordOfInfos, recordOfInfos },
    { getbi, IntId::recordValueA, recordValueA },
    { getbi, IntId::recordValueB, recordValueB },
    { getbi, IntId::recordValueCOrD, recordValueCOrD },
    { getbi, IntId::mappedNumber, mappedNumber },
    { getbi, IntId::infoC1Low, infoC1Low },
    { getbi, IntId::infoC1High, infoC1High },
    { getbi, IntId::infoNumber, infoNumber },
    { getbi, IntId::entryOfInfo, entryOfInfo },
    { getbi, IntId::entryOfValues, entryOfValues },
    { getbi, IntId::infoOfEntry, infoOfEntry },
    { getbi, IntId::pairValue, pairValue },
    { getbi, IntId::infoOfB2, infoOfB2 },
    { getbi, IntId::infoA3, infoA3 },
    { getbi, IntId::nextServerPort, nextServerPort },

    { setbi, IntId::moveInstance, moveInstance },
    { setbi, IntId::infoA2, setInfoA2 },
    { setbi, IntId::infoB1, setInfoB1 },
    { setbi, IntId::linkInfos, linkInfos },
    { setbi, IntId::unlinkInfos, unlinkInfos },
    { setbi, IntId::recordValueA, setRecordValueA },
    { setbi, IntId::recordValueB, setRecordValueB },
    { setbi, IntId::recordValueCOrD, setRecordValuesCAndD },
    { setbi, IntId::infoC1Low, setInfoC1Low },
    { setbi, IntId::infoC1High, setInfoC1High },
    { setbi, IntId::infoNumber, setInfoNumber },
    { setbi, IntId::storeEntryRecord, storeEntryRecord },
    { setbi, IntId::pairValue, setPairValue },
    { setbi, IntId::infoA3, setInfoA3 },
    { setbi, IntId::nextServerPort, setNextServerPort },

    { getbs, TextId::serverVersion, version },
    { getbs, TextId::memberName, memberName },
    { getbs, TextId::instanceEffect, instanceEffect },
    { getbs, TextId::instanceLabel, instanceLabel },
    { getbs, TextId::instanceGroup, instanceGroup },
    { getbs, TextId::textForNumber, textForNumber },
    { getbs, TextId::infoText1, infoText1 },
    { getbs, TextId::hubList, hubList },
    { getbs, TextId::infoText2, infoText2 },
    { getbs, TextId::infoText3, infoText3 },
    { getbs, TextId::otherTextForNumber, otherTextForNumber },
    { getbs, TextId::serverRing, describeRing },
    { getbs, TextId::nextServerAddress, nextServerAddress },
    { getbs, TextId::hubListOf, hubListOf },

    { setbs, TextId::instanceLabel, setInstanceLabel },
    { setbs, TextId::instanceGroup, setInstanceGroup },
    { setbs, TextId::infoText1, setInfoText1 },
    { setbs, TextId::hubList, setHubList },
    { setbs, TextId::infoText2, setInfoText2 },
    { setbs, TextId::infoText3, setInfoText3 },
    { setbs, TextId::serverRing, mergeRing },
    { setbs, TextId::nextServerAddress, setNextServerAddress },
    { setbs, TextId::hubListOf, setHubListOf },
};
} // namespace

RequestCode requestCodeFor (RequestCode call, std::int32_t id)
{
    for (const auto& special : kSpecialCodes)
        if (special.id == id && special.call == call)
            return special.code;
    return call;
}
} // namespace vorlan
