// Two services that a server's clients can reach through its hub. Nothing here provides them: as they stand
// they know nothing and keep nothing, and a client that asks gets a proper answer that says so.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
// What the records' fields mean is agreed between a registry and its clients.
struct InstanceInfo
{
    std::int32_t id = -1;
    std::int32_t a1 = 0, a2 = 0, a3 = 0;
    std::int32_t b1 = -1, b2 = -1;
    std::int32_t c1Low = 0, c1High = 0;
    double x1 = -1, x2 = -1;
    CoreString text1 = "", text2 = "", text3 = "";
};

struct InstanceSubRecord
{
    CoreString name = "";
    bool flag = false;
    std::int32_t valueA = 0, valueB = -1, valueC = -1, valueD = -1;
    double scale = 1;
};

struct InstanceRecord
{
    CoreString name = "";
    std::int32_t id = -1;
    InstanceSubRecord current {}; // what fetchRecord found
    InstanceSubRecord entry {};   // what storeRecord shall keep
    InstanceInfo first {}, second {};
    double level = -1;
};

struct EntryRecord
{
    CoreString name = "";
    std::int32_t first = -1, second = -1, third = 0;
    CoreString value = "";
};

struct InfoPair
{
    std::int32_t key = -1, value = -1;
    bool flag = false;
};

// Records about instances. Any session's thread may call it.
class CoreOriv
{
public:
    virtual ~CoreOriv() = default;

    virtual bool testInfo (const InstanceInfo&) { return false; }
    virtual bool storeInfo (const InstanceInfo&) { return false; }
    virtual bool fetchInfo (InstanceInfo&) { return false; }
    virtual bool checkInfo (InstanceInfo&, std::int32_t) { return false; }
    virtual bool fetchNumber (InstanceInfo&) { return false; }
    virtual bool linkInfos (const InstanceInfo&, const InstanceInfo&, bool, std::int32_t) { return false; }
    virtual bool infoEvent (const InstanceInfo&, bool) { return false; }
    virtual CoreString describeInfo (const InstanceInfo&, std::int32_t) { return ""; }
    virtual bool setInfoText (const InstanceInfo&, std::int32_t, const CoreString&) { return false; }
    virtual std::int32_t infoNumber (const InstanceInfo&, std::int32_t) { return -1; }
    virtual bool setInfoPair (const InstanceInfo&, std::int32_t, std::int32_t) { return false; }
    virtual bool storePair (const InstanceInfo&, const InfoPair&) { return false; }
    virtual bool fetchPair (const InstanceInfo&, InfoPair&) { return false; }

    virtual bool storeRecord (const InstanceRecord&) { return false; }
    virtual bool fetchRecord (InstanceRecord&) { return false; }

    virtual bool testEntry (const EntryRecord&) { return false; }
    virtual bool storeEntry (const EntryRecord&, bool) { return false; }
    virtual bool storeEntryRecord (const EntryRecord&) { return false; }
    virtual bool findEntry (InstanceInfo&, const EntryRecord&, std::int32_t) { return false; }
    virtual bool fetchEntry (const InstanceInfo&, EntryRecord&) { return false; }

    virtual CoreString currentText() { return ""; }
    virtual CoreString textForNumber (std::int32_t) { return ""; }
    virtual CoreString listText (bool, std::int32_t, std::int32_t) { return ""; }
    virtual bool storeText (const CoreString&, std::int32_t) { return false; }
    virtual std::int32_t mapNumber (std::int32_t) { return -1; }
    virtual std::int32_t queryValue (std::int32_t, std::int32_t) { return -1; }
    virtual bool selectMode (std::int32_t, std::int32_t) { return false; }
    virtual bool genericCommand (std::int32_t, std::int32_t) { return false; }
};

// Commands and look-ups. Any session's thread may call it.
class CoreOrav
{
public:
    virtual ~CoreOrav() = default;

    virtual bool attachRegistry (CoreOriv&, std::int32_t) { return false; }
    virtual bool pairValues (std::int32_t, std::int32_t) { return false; }
    virtual bool commandA (std::int32_t, std::int32_t) { return false; }
    virtual bool commandB (std::int32_t, std::int32_t) { return false; }
    virtual CoreString textForNumber (std::int32_t) { return ""; }
    virtual std::int32_t numberFor (std::int32_t, std::int32_t) { return -1; }
};
} // namespace vorlan
