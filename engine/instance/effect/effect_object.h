// The effect object: one engine instance, as a host sees it.
#pragma once

#include "engine/instance/effect/open_instance.h"
#include "engine/instance/effect/speaker_rules.h"

namespace vorlan
{
// The Slave runs beside a plug-in and reports to its start record; a Master is served to clients.
//
// Before an open, after a failed one and after a close it is disabled: it leaves the audio alone, and answers
// 0, false or the empty text.
//
// The three process calls and `latency` are for the audio thread, and take no lock here; the rest is for any
// other. Opening and closing overlap no other call.
class CoreEfct final : public AudioEffectX, public CorePpwr
{
public:
    // What a test may put in place of the usual.
    struct Surroundings
    {
        EffectHost& host;
        ProcessorFactory factory;
    };

    struct MasterOptions
    {
        bool stopController = false;
        bool servedToRack = false;
        bool withoutThread = false; // the controller's ticks are left to the caller
    };

    enum class VendorCall
    {
        reopen = 0,      // pointer: the EngineStartRecord whose core is shared, or which gets this one
        startServer = 1, // pointer: the EngineStartRecord that says where from, and keeps the listeners
        reopenWithoutThread = 2, // as reopen
        applyFirstPreset = 3,
        skinDefault = 4, // of the parameter `index`; pointer: the int32 that gets it
        latency = 5,     // pointer: the int32 that gets it
        fixTempo = 6     // to `value`; 0 gives it back to the host
    };

    static Surroundings usualSurroundings() { return { EffectHost::none(), makeProcessor }; }

    // It boots once `attachBridge` has been called. The record outlives it.
    static std::unique_ptr<CoreEfct> constructSlave (EngineStartRecord& record,
                                                     Surroundings surroundings = usualSurroundings());
    static std::unique_ptr<CoreEfct> constructMaster (const CoreString& documentPath, MasterOptions options,
                                                      Surroundings surroundings = usualSurroundings());

    // Makes a closed effect object; the two functions above make open ones.
    CoreEfct (const CoreString& documentPath, Surroundings surroundings);
    ~CoreEfct() override;

    void open();
    void close();
    bool isDisabled() const { return instance == nullptr; }

    // Core, panel, controller and parameters. Null while disabled.
    OpenInstance* parts() const { return instance.get(); }

    // For a Slave: gives its start record the core and the controller, and lets the boot begin.
    void attachBridge();

    // Audio. There are as many input channels as are declared, and at least four.
    void processReplacing (float** inputs, float** outputs, int frames)
    {
        run (inputs, outputs, frames, true);
    }
    void processDoubleReplacing (double** inputs, double** outputs, int frames);
    void process (float** inputs, float** outputs, int frames) { run (inputs, outputs, frames, false); }
    int latency() const;
    int getTailSize() const;

    // May wait, for a program change.
    void processEvents (std::span<const MidiEvent> events);

    // Rate, blocks and channels.
    void setSampleRate (float rate) override;
    void setBlockSize (int frames) override;
    int getBlockSize() const override { return isDisabled() ? 0 : blockSize.load(); }
    void setBlockSizeAndSampleRate (int frames, float rate);
    void suspend();
    bool resume();
    bool setSpeakerArrangement (const SpeakerArrangement& input, const SpeakerArrangement& output);
    bool getSpeakerArrangement (SpeakerArrangement& input, SpeakerArrangement& output) const;

    // Parameters.
    void setParameter (int index, float value);
    float getParameter (int index) const;
    CoreString getParameterName (int index) const { return parameterText (&EffectParameters::name, index); }
    CoreString getParameterDisplay (int index) const
    {
        return parameterText (&EffectParameters::display, index);
    }
    CoreString getParameterLabel (int index) const { return parameterText (&EffectParameters::label, index); }

    // Programs: 0 is the state as it is, the others are the presets.
    void setProgram (int program);
    int getProgram() const { return currentProgram; }
    std::optional<CoreString> getProgramNameIndexed (int program) const;
    CoreString getProgramName() const { return getProgramNameIndexed (currentProgram).value_or (""); }

    // The state, with its terminator; valid until the next call. Neither throws.
    std::string_view getChunk();
    void setChunk (std::string_view chunk);

    // Identity.
    CoreString getEffectName() const;
    CoreString getProductString() const { return getEffectName(); }
    CoreString getVendorString() const;
    static constexpr int getVendorVersion() { return 1200; }
    static int canDo (std::string_view ability); // 1 or -1

    void vendorSpecific (VendorCall call, int index, void* pointer, float value);

    // The property port.
    PortResult getProperty (PortCode code, int flag, std::span<std::byte> data) override;
    PortResult setProperty (PortCode code, int flag, std::span<const std::byte> data) override;
    PortResult getPropertySize (PortCode code, int flag, std::int32_t& size) override;
    void reportParameter (int index, float value) override { host.parameterAutomated (index, value); }
    double currentSampleRate() const override { return sampleRate; }

private:
    // "DYNAMICRATECONVERSIONTYPE": up to 2 a new rate applies at once.
    static constexpr std::int32_t kReloadAtResume = 3, kReloadAtResumeAndOpen = 4;

    struct OpenOptions
    {
        EngineStartRecord* startRecord = nullptr;
        CoreString documentPath = texts::none;
        ControllerMode mode = ControllerMode::standAlone;
        bool isServed = false;
        bool startsController = true;
        bool mayConnect = false; // a Master never does, whatever its configuration says
    };

    void openInstance (const OpenOptions& options);
    void declare (OpenInstance& opened, const OpenOptions& options);
    void closeInstance();
    void reopenOn (EngineStartRecord* record, bool withThread);

    template <typename Sample>
    void run (Sample** inputs, Sample** outputs, int frames, bool replace);

    bool applyRequestedRate();
    int declareLatency (LongId id);
    void applyPreset (int preset);
    CoreString parameterText (CoreString (EffectParameters::*text) (int) const, int index) const;

    const CoreString masterDocumentPath;
    const ProcessorFactory factory;

    CoreLock stateLock; // for opening, closing and changes of the rate
    bool opened = false;
    EngineStartRecord* startRecord = nullptr;
    CoreString configurationName = "";
    bool flexibleChannels = false;
    std::int32_t reloadMode = 0, requestedRate = 0, rateInForce = 0;

    std::atomic<int> inputsInUse { 2 }, currentProgram { 0 }, midiBank { 0 };
    std::atomic<double> fixedTempo { 0 };

    std::unique_ptr<OpenInstance> instance;
};
} // namespace vorlan
