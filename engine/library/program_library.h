// The catalogue of programs: numbered locations in banks of 100, filled from lists, folders and documents.
#pragma once

#include "engine/documents/section_dictionary.h"
#include "engine/library/library_settings.h"
#include "engine/library/program_entry.h"

#include <memory>
#include <span>

namespace vorlan
{
// Naming a location makes it exist, with all below it. An index that is negative or not below
// kMostLocations names none: it reads like an unused location, and writes nothing.
//
// Any thread but the audio thread may call it. Every operation takes the library's lock for its whole run.
// Only a copy between libraries takes their two locks in turn, location by location.
class ProgramLibrary
{
public:
    static constexpr int kBankSize = ProgramEntryList::kBankSize;
    static constexpr int kMostLocations = ProgramEntryList::kMostLocations;

    explicit ProgramLibrary (LibrarySettings settings);
    ~ProgramLibrary();

    // A snapshot of the source's locations, to be copied from with copyLocationFrom. It knows no data
    // folders. With skipTree it holds no documents either, and what is copied from it is read at its first
    // use.
    static CoreRef<ProgramLibrary> constructCopy (ProgramLibrary& source, bool skipTree = false);

    // ---- Lists and the scan

    // To be called once, before the first list is loaded.
    void replayCsvJournal();

    // Fills locations from the text, else from the named file of the setup folder, else from the default list
    // text. In a text SEQUENCE is the location. Otherwise it only orders the entries, which fill the free
    // locations from the bank's first on. False without a readable list; clearBank empties the bank even
    // then. A program that can't be read is only logged.
    bool loadListFile (std::string_view name, int bank, const ListOptions& options,
                       std::string_view text = texts::none);

    // Reads the text as a list. True when the location has another program afterwards.
    bool applyListText (std::string_view text, int index, int rateKhz, bool keepRateName, bool deferred);

    // False when nothing was written, as when the name leaves the setup folder, or is that of a file which is
    // no list.
    bool writeListFile (std::string_view name, int bank);

    // Loads the second-level cache. The full form also lists the programs whose base names no location has
    // yet: as the default list text, and in "~scanboot.xml".
    void scanFolders (bool full);

    CoreString defaultListText() const;

    // One of the engine's services for others: the engine itself takes this text from the scan alone.
    void setDefaultListText (std::string_view text);

    // The location of the boot list's last entry flagged LOAD, or -1. It follows a move.
    int selectedLocation() const;

    // Deletes the cache files, the index and the journal, and no other file of the cache folder.
    void clearCacheFiles();

    // ---- Programs

    // The program's document as text, read now if it was deferred; "0" without one.
    CoreString loadLocation (int index);

    // Reads a used location's file again.
    void reloadLocation (int index, bool useSetup = true);

    // To be called when a used location's program was saved: all locations with that file read it again.
    void reloadSavedFile (int index);

    // What the location holds, without the document. With `restoreLocation` a deleted one gets it back.
    ProgramEntry describeLocation (int index);
    void restoreLocation (int index, ProgramEntry description);

    // Makes the text the location's document, and the location used. A broken text changes nothing.
    void storeProgramTree (int index, std::string_view text);

    // The location as a self-contained document, as a host stores it. With ownSetup, a location that holds a
    // setup document gives that alone.
    CoreString locationToProgramTree (int index, bool ownSetup = false, const CoreRef<CoreXml_>& patch = {});
    ImportResult locationFromProgramTree (std::string_view text, const ImportOptions& options);

    // ---- A location's fields. For an unused one the texts are "0" and the flags false.

    bool isLocationUsed (int index);
    bool isLocationPacked (int index);
    bool isPluginProgram (int index);

    // Whether the program lives in a ".V2S", or is a plug-in's. To know, a deferred one may have to be read.
    bool hasContainerPath (int index);

    CoreString locationName (int index);
    CoreString locationCategory (int index, int level);
    CoreString locationDescription (int index);
    CoreString locationVendor (int index);
    CoreString locationSetup (int index);      // the sub-folder that it was listed with
    CoreString locationSourceText (int index); // its list entry's PATCH, as a document's text
    CoreString locationExtraText (int index);  // the path of the file that was read; "0" for a new name

    // These two are empty for an unused location.
    CoreString locationOriginalFileName (int index);
    CoreString locationResolvedPath (int index); // of the container or the plug-in document

    // Bare, or with the program folder or the vector folder in front.
    ProgramFile locationProgramFile (int index, bool bare = false);
    CoreString locationVectorFile (int index, bool bare = false);

    // The name as listed, with the rate for "$RATEKHZ". Without a rate above 0, or for an unused location, it
    // is the given name.
    RateFile locationFileForRate (int index, std::string_view fileName, int rateHz);

    // The name as listed, with "$RATEKHZ". The location FORGETS it: the next call gives "0".
    CoreString locationAlternativeFileName (int index);

    // These change a used location only.
    void setLocationName (int index, std::string_view text);
    void setLocationCategory (int index, int level, std::string_view text); // stored as its group key
    void setLocationDescription (int index, std::string_view text);
    void setLocationAlternativeFileName (int index, std::string_view name);
    void setLocationFile (int index, std::string_view bareName); // see renamedProgramFile

    // ---- Whole locations

    int locationCount() const; // used or not
    int countUsedLocations() const;
    int firstFreeLocation(); // -1 in a full library

    void clearLocation (int index);
    void clearBank (int bank);
    void clearAllLocations();

    // Onto itself it does nothing.
    void copyLocation (int from, int to, bool move = false);

    // With skipTree the location keeps the document that it has. Without one it is read at its first use.
    void copyLocationFrom (int index, int sourceIndex, ProgramLibrary& source, bool skipTree = false);

    // One line for each used location, for the log.
    CoreString listingText (std::string_view prefix = {}) const;

    // ---- Searches

    // Both give the lowest used location, or -1. Case and blanks count only for an exact name; the file's
    // name may have the program folder in front.
    int findLocationByName (std::string_view name, bool exact = false) const;
    int findLocationByFile (std::string_view name) const;

    // The first used location from the start on, in steps, whose first categories are the filter's texts,
    // which must be group keys. Without a filter the search wraps to location 0. It gives 0 when it finds
    // nothing.
    int findLocations (int start, int step, std::span<const CoreString> filter = {}) const;

    // The distinct categories of that level, sorted, among the programs that pass the filter above it.
    std::vector<CoreString> matchLocations (std::span<const CoreString> filter, int depth) const;

    // The form in which a category is stored.
    CoreString groupKey (std::string_view name) const;

    // ---- The category selection: a filter, its depth from 0 to 2, and the list of the last match

    // Sets that level's text, and makes the level the depth.
    void setCategoryFilter (int level, std::string_view text);

    // Saving sets the depth to 0. Restoring brings back the depth and the texts above it, but not the text at
    // the depth itself.
    void saveCategoryFilter();
    void restoreCategoryFilter();

    // findLocations with the filter, down to and including the depth.
    int findSelectedLocations (int start, int step) const;

    // These three fill the match list and return its length: at the depth, at the top level, and after moving
    // the depth by the step. When that finds nothing the depth goes back by one.
    int matchSelectedCategories();
    int matchTopCategories();
    int stepCategoryDepth (int step);

    // Empty when out of range.
    CoreString matchListEntry (int index) const;

    // ---- The category tree, built on demand and walked along a path of up to five child indexes

    void setCategoryTranslations (CoreRef<SectionDictionary> translations);

    // A leaf is "17 - Bright Plate", and with label mode 2 the name alone.
    void buildCategoryTree (bool keepCase, int labelMode);

    // The top level only, by translated names.
    void sortCategoryTree();

    // The first negative index ends the path.
    void setCategoryIndex (int level, int childIndex);

    int categoryChildCount() const;
    CoreString currentCategoryName();
    CoreString currentCategoryDisplayName();

    // Whether the node that one of those two named last has no children.
    bool categoryLeaf() const;

    // All programs by category, as a document of nested NODEs.
    CoreString setupsByCategoryXml() const;

private:
    struct Parts;

    // Nothing for a location that isn't used.
    std::optional<ProgramEntry> copyEntryOut (int index);

    const std::unique_ptr<Parts> parts;
    mutable CoreLock lock;
};
} // namespace vorlan
