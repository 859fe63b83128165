// One program: what a document and its audio files become. docs/programs.md describes the document.
#pragma once

#include "engine/program/elements/impulse_elements.h"
#include "engine/program/elements/raw_elements.h"
#include "engine/program/kernel_timer.h"
#include "engine/program/program_components.h"
#include "engine/program/trims.h"

#include <optional>

namespace vorlan
{
class CoreFsys;
class CoreNode;
class CoreXml_;
class MessageLines;
class Section;

struct LoadOptions
{
    bool applyForcedRate = false; // the document's FORCERATE is the program's rate
    // Host parameters that stay active keep their values, unless the document has FORCEMEMORY.
    bool keepParameters = false;
};

// What the processor adds to a save.
struct SaveOptions
{
    // PROGRAMRATE as it was loaded or set. Without a value the key is removed.
    std::optional<int> programRate = {};

    // PEXORAELEMENT, PEXORAELEMENTNAME and PEXORAGROUP. An index of -1 or an empty text leaves its own key as
    // it is; an index below -1 leaves all three.
    int elementIndex = -1;
    CoreString elementName = {}, elementGroup = {};
};

// The tick, the trims and the feeding of followers are for the block step: they never allocate, wait or log.
// Loads, edits and the setters never run beside them or beside each other. A save may run beside the block
// step.
class ProgramChain
{
public:
    // The bank may be empty. A new program is empty, runs at 44,100 Hz and can be ticked.
    ProgramChain (CoreRef<CorePool>, CoreRef<CoreFsys>, CoreRef<SyncBusBank>, const ProgramSettings&);
    ~ProgramChain();

    void setFileSystem (CoreRef<CoreFsys> fileSystem) { files = std::move (fileSystem); }
    void setMessageLines (CoreRef<MessageLines> lines) { messageLines = std::move (lines); }

    // In Hz. A rate that is not positive is ignored.
    void setProgramRate (int rate);
    int programRate() const { return sampleRate; }

    // Loads the PROGRAM below the root of a document that was read from text. Without a PROGRAM the result is
    // false, and nothing changes. A malformed element or too little memory gives false, a file that can't be
    // read throws CoreAnsx; every failure is logged and leaves the program empty. Afterwards the processor
    // prepares the EXTERNAL stages and calls the clippers' applySampledSource.
    bool load (const CoreNode& root, LoadOptions = {});

    // Refreshes the keys that can be edited, in the document that the program was loaded from.
    void saveTo (CoreXml_& document, const SaveOptions& = {}) const;

    // With forceNodes every element is updated and handed to the players, whatever its root's rate dividers
    // and the kernel timer say. With keepDirty, changed kernels are handed over even if the kernel timer
    // isn't due. Only with waitForStretch it waits, for the time stretch.
    void tickModulators (bool mixVectors, double elapsedSamples, double lastOutput, double tempo,
                         bool forceNodes, bool keepDirty, bool waitForStretch = false);

    // After values were set from outside: stretches the kernels for them at once, where the program does
    // that.
    void updateStretch (double tempo);

    // Both feed one frame. With sideChainPass, the followers that have SIDECHAIN are left to
    // feedSideChainFollowers.
    void feedEnvelopeFollowers (double inputLeft, double inputRight, double outputLeft, double outputRight,
                                bool sideChainPass);
    void feedSideChainFollowers (double sideLeft, double sideRight, double outputLeft, double outputRight);
    bool anyFollower() const; // else there is no need to feed
    bool anySideChainFollower() const;

    double inputTrimGain() { return trimGains.inputGain(); }
    double outputTrimGain() { return trimGains.outputGain(); }
    double inputTrimSideGain (int side) { return trimGains.inputSideGain (side); }
    double outputTrimSideGain (int side) { return trimGains.outputSideGain (side); }
    const Trims& trims() const { return trimGains; }

    // The components live as long as the program. The accessors that end in "Ref" belong to the engine's
    // services for others, so some have no caller here. For an index out of range they give an empty handle.
    const ProgramComponents& components() const { return parts; }
    const ComponentsInUse& inUse() const { return parts.inUse; }
    ModulationNameTable& signals() const { return *parts.signals; }

    CoreRef<HostParameter> hostParameterRef (int index) const { return at (parts.hostParameters, index); }
    CoreRef<LfoModulator> lfoRef (int index) const { return at (parts.lfos, index); }
    CoreRef<FunModulator> funRef (int index) const { return at (parts.funs, index); }
    CoreRef<PrmModulator> prmRef (int index) const { return at (parts.prms, index); }
    CoreRef<EvfModulator> evfRef (int index) const { return at (parts.evfs, index); }
    CoreRef<DnmModulator> dnmRef (int index) const { return at (parts.dnms, index); }
    CoreRef<EnvModulator> envRef (int index) const { return at (parts.envs, index); }
    CoreRef<ExternalModulator> externalRef (int index) const { return at (parts.externals, index); }
    CoreRef<Control> auxRef (int index) const { return at (parts.auxControls, index); }
    CoreRef<Clipper> clipperRef (int index) const
    {
        return at (std::array { parts.clipper, parts.inputClipper }, index);
    }
    CoreRef<Blender> blenderRef (int index, bool input) const
    {
        return at (input ? parts.inputBlenders : parts.blenders, index);
    }
    CoreRef<DelayerModulator> delayerRef() const { return parts.delayer; }

    // Replaces a PRM until the next load; an empty handle changes nothing. Two calls swap two PRMs.
    void setPrm (int index, CoreRef<PrmModulator>);

    // Each stores the text in the header, and assigns it to its Control.
    void setFeedbackSource (const CoreString&);
    void setGainDrySource (const CoreString&);
    void setLookaheadSource (const CoreString&);

    // LOOKAHEAD in samples, limited to what the pre-delay leaves of the configured look-ahead.
    int lookaheadSamples() const;

    int lastElement() const { return elements.lastElement(); }
    int elementCount() const { return elements.count(); } // of the last loaded Hn; there may be gaps
    int latency() const { return elements.latency; }      // the pre-delay, in samples

    // The rate of the first kernel file, and the rate that the kernels were converted to.
    int firstVectorRate() const { return elements.firstVectorRate; }
    int secondVectorRate() const { return elements.secondVectorRate; }

    // For an index out of range: an element that isn't loaded.
    const Element& element (int index) const;

    // Makes the element play length set 0 or 1, and mixes its kernels in full. A hybrid's head always plays
    // set 0 and its tail set 1.
    void selectElementVariant (int index, int variant);

    // Requests a length for one length set, and returns whether it has changed. If so, the element's player
    // needs the kernels again and a reinitAlgorithm; for a hybrid's head, so does the tail's player.
    bool reloadElement (int index, int variant, SampledTime length);

    // Sets the fade-out of the second length set, from 1 sample to what fits. Returns whether it has changed.
    bool setElementFadeOut (int index, SampledTime time);

    void setElementForceOt2 (int index, bool);

    // Whether H1 plays as a head and a tail. FORCEHYBRID is ignored while the time stretch (TMS1) works on
    // H1, since only the head would be stretched.
    bool isHybrid() const { return header.forceHybrid && canBeHybrid(); }

    // To be called before FORCEHYBRID is switched: gives H1 the lengths that it needs after the next save and
    // load.
    void resetForHybridSwitch();

    // The processor's edits go straight into these.
    ProgramHeader header;
    bool nameChanged = false; // cleared by every load
    int rateConversion = 0;   // RATECONVERSION; files are converted whatever it says

private:
    template <typename Component, std::size_t count>
    static CoreRef<Component> at (const std::array<CoreRef<Component>, count>& several, int index)
    {
        return index >= 0 && index < int (count) ? several[std::size_t (index)] : CoreRef<Component>();
    }

    bool canBeHybrid() const;
    void clear();
    void read (const Section& program, LoadOptions);
    void readHeader (const Section& program, LoadOptions);
    void bindHeaderSources();
    ImpulseElements& elementsToEdit();
    void addMessageLine (std::string_view) const;

    void tickSources (double elapsedSamples, double lastOutput, double tempo);
    void tickStages (double tempo, bool waitForStretch);
    void tickGainPad();

    const ProgramSettings settings;
    CoreRef<CorePool> pool;
    CoreRef<CoreFsys> files;
    CoreRef<SyncBusBank> syncBank;
    CoreRef<MessageLines> messageLines;
    int givenRate = 44100, sampleRate = givenRate;

    ProgramComponents parts;
    Trims trimGains;
    RawElements rawElements;
    ImpulseElements elements;
    KernelTimer kernelTimer;
};
} // namespace vorlan
