// What a program library is built with, and the options and results of its larger operations.
#pragma once

#include "engine/documents/keyword_document.h"
#include "engine/runtime/containers/counted_handle.h"
#include "engine/runtime/memory/memory_pool.h"
#include "engine/storage/file_system.h"

namespace vorlan
{
// Paths are joined as they are, so every folder ends with its separator.
struct LibrarySettings
{
    CoreRef<CorePool> pool = {};

    CoreString dataPath = "";
    std::vector<CoreString> alternativeDataPaths = {}; // searched after it, for programs only

    // Below a data folder.
    CoreString setupSubPath = "";       // lists
    CoreString programSubPath = "";     // programs
    CoreString vectorSubPath = "";      // their vectors
    CoreString cacheSubPath = "";       // cache files, the index and its journal
    CoreString virelSubPath = "";       // ".V2S" setup containers
    CoreString virelPluginSubPath = ""; // the documents of plug-in programs

    CoreString virelPluginPath = texts::none; // a whole path: one more folder of such documents

    // When set, lists and programs are its items, and there is neither a scan nor a cache.
    CoreRef<CoreFsys> fileSystem = {};

    // When set, it is asked first for every ".V2P" whose own file or container is there.
    CoreRef<CoreFsys> programContainer = {};

    bool noCategoryTruncation = false; // else a category is its first three bytes

    bool useCache = false;         // one cache file for each program; the cache folder is made
    bool secondLevelCache = false; // all of them once more in a single file
    bool cacheCsv = false;         // as lines and a journal, in place of documents
    int compactionThreshold = 0;   // a journal with more repeated keys than this is rewritten
};

struct ListOptions
{
    bool clearBank = false;
    bool isBootList = false;      // its entry flagged LOAD becomes the selected location
    int rateKhz = 0;              // when above 0, it takes the place of "$RATEKHZ" in file names
    bool keepRateName = false;    // the name as listed is not remembered, so no other rate's file is sought
    bool deferred = false;        // programs are read at their first use, but for location 0
    bool bracketCategory = false; // the setup document "Hall [Reverbs]" gets the category "Reverbs"
};

struct ProgramFile
{
    CoreString name = texts::none;
    bool hasRateVariants = false;
};

struct RateFile
{
    CoreString name = "";          // bare
    CoreString path = texts::none; // with the program folder in front
};

struct ImportOptions
{
    bool keepSequence = false; // else a program goes to the location that has its name, if there is one
    int forcedIndex = -1;      // when not negative, every PROGRAM goes there
    bool resolveLazy = false;  // a PROGRAMLAZY document selects the location that has its file
    bool stopAtPatch = false;  // a document with a PATCH fills nothing
};

struct ImportResult
{
    int location = -1; // the one to select
    bool lazyFound = false;
    bool ignored = false;         // the document carries CHUNKIGNORE, and nothing was done
    CoreRef<CoreXml_> patch = {}; // set when it carries a PATCH; the root holds SETUP
};
} // namespace vorlan
