// The two registries that can be installed in a hub, and their records.
//
// Clients reach them with the request codes from 5000 on. The engine has no registry of its own, so a server
// answers with the defaults below. Any session's thread may call them, several at once.
#pragma once

#include "engine/runtime/text/engine_string.h"

namespace vorlan
{
struct InstanceInfo
{
    std::int32_t id = -1;
    std::int32_t a1 = 0, a2 = 0, a3 = 0;
    CoreString text1 = "";
    std::int32_t b1 = -1;
    double x1 = -1, x2 = -1;
    std::int32_t c1Low = 0, c1High = 0; // the halves of one number
    std::int32_t b2 = -1;
    CoreString text2 = "", text3 = "";
};

struct InstanceSubRecord
{
    CoreString name = "";
    std::int32_t valueA = 0;
    std::uint8_t flag = 0;
    std::int32_t valueB = -1, valueC = -1, valueD = -1;
    double scale = 1;
};

struct InstanceRecord
{
    CoreString name = "";
    std::int32_t id = -1;
    InstanceSubRecord current {}; // means something only after a successful fetchRecord
    InstanceSubRecord entry {};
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

// A registry of information about instances. A record that is not const is filled in place.
class CoreOriv
{
public:
    virtual ~CoreOriv() = default;

    virtual CoreString describeInfo (const InstanceInfo&, std::int32_t) { return ""; }
    virtual std::int32_t mapNumber (std::int32_t) { return -1; }
    virtual std::int32_t firstEntry() { return 0; }
    virtual std::int32_t nextEntry() { return 0; }
    virtual void refresh() {}
    virtual CoreString textForNumber (std::int32_t) { return ""; }
    virtual CoreString currentText() { return ""; }
    virtual bool testInfo (const InstanceInfo&) { return false; }
    virtual bool storeInfo (const InstanceInfo&) { return false; }
    virtual bool fetchInfo (InstanceInfo&) { return false; }
    virtual bool linkInfos (const InstanceInfo&, const InstanceInfo&, bool, std::int32_t) { return false; }
    virtual bool storeEntry (const EntryRecord&, bool) { return false; }
    virtual bool storeEntryRecord (const EntryRecord&) { return false; }
    virtual bool selectMode (std::int32_t /*mode*/, std::int32_t) { return false; }
    virtual bool checkInfo (InstanceInfo&, std::int32_t) { return false; }
    virtual bool fetchRecord (InstanceRecord&) { return false; }
    virtual bool storeRecord (const InstanceRecord&) { return false; }
    virtual CoreString listText (bool, std::int32_t, std::int32_t) { return ""; }
    virtual bool storeText (std::string_view, std::int32_t) { return false; }
    virtual bool reserveSlot() { return false; }
    virtual bool setInfoPair (const InstanceInfo&, std::int32_t, std::int32_t) { return false; }
    virtual std::int32_t queryValue (std::int32_t, std::int32_t) { return -1; }
    virtual std::int32_t infoNumber (const InstanceInfo&, std::int32_t) { return -1; }
    virtual bool setInfoText (const InstanceInfo&, std::int32_t, std::string_view) { return false; }
    virtual bool testEntry (const EntryRecord&) { return false; }
    virtual bool findEntry (InstanceInfo&, const EntryRecord&, std::int32_t) { return false; }
    virtual bool fetchEntry (const InstanceInfo&, EntryRecord&) { return false; }
    virtual bool infoEvent (const InstanceInfo&, bool) { return false; }
    virtual bool genericCommand (std::int32_t, std::int32_t) { return false; }
    virtual bool storePair (const InstanceInfo&, const InfoPair&) { return false; }
    virtual bool fetchPair (const InstanceInfo&, InfoPair&) { return false; }
    virtual bool fetchNumber (InstanceInfo&) { return false; }
};

// Commands and look-ups beside it.
class CoreOrav
{
public:
    virtual ~CoreOrav() = default;

    virtual bool attachRegistry (CoreOriv&, std::int32_t) { return false; }
    virtual bool pairValues (std::int32_t, std::int32_t) { return false; }
    virtual bool commandB (std::int32_t, std::int32_t) { return false; }
    virtual bool commandA (std::int32_t, std::int32_t) { return false; }
    virtual CoreString textForNumber (std::int32_t) { return ""; }
    virtual std::int32_t numberFor (std::int32_t, std::int32_t) { return -1; }
};

// The type says which operation of which registry is meant.
bool runRegistryCommand (CoreOriv& registry, CoreOrav& commands, std::int32_t value, std::int32_t type);
} // namespace vorlan
