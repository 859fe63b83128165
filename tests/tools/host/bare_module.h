// The built module behind the bare VST3 interfaces, for hosts that behave as JUCE's own never does.
#pragma once

#include "tests/tools/host/played_module.h"

#include <pluginterfaces/vst/ivstaudioprocessor.h>
#include <pluginterfaces/vst/ivstcomponent.h>
#include <pluginterfaces/vst/ivsteditcontroller.h>
#include <pluginterfaces/vst/ivstmessage.h>
#include <pluginterfaces/vst/ivstparameterchanges.h>
#include <public.sdk/source/common/memorystream.h>
#include <public.sdk/source/vst/hosting/hostclasses.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>

#if JUCE_WINDOWS
#include <windows.h>
#else
#include <dlfcn.h>
#endif

namespace test
{
// An object of the host's. It outlives the module's use of it, so nobody counts references.
template <typename Interface>
struct HostObject : Interface
{
    Steinberg::tresult PLUGIN_API queryInterface (const Steinberg::TUID id, void** object) override
    {
        const bool isKnown = Steinberg::FUnknownPrivate::iidEqual (id, Interface::iid)
                             || Steinberg::FUnknownPrivate::iidEqual (id, Steinberg::FUnknown::iid);
        *object = isKnown ? static_cast<Interface*> (this) : nullptr;
        return isKnown ? Steinberg::kResultOk : Steinberg::kNoInterface;
    }

    Steinberg::uint32 PLUGIN_API addRef() override { return 1; }
    Steinberg::uint32 PLUGIN_API release() override { return 1; }
};

// One block of noise, as a host hands it over.
struct Block : Steinberg::Vst::ProcessData
{
    explicit Block (int length) : input (noise (length)), output (2, length)
    {
        numSamples = length;
        numInputs = numOutputs = 1;
        inputs = &inputBus;
        outputs = &outputBus;
    }

    static Steinberg::Vst::AudioBusBuffers busOf (Sound& sound)
    {
        Steinberg::Vst::AudioBusBuffers bus;
        bus.numChannels = sound.getNumChannels();
        bus.channelBuffers32 = const_cast<float**> (sound.getArrayOfWritePointers());
        return bus;
    }

    Sound input, output;
    Steinberg::Vst::AudioBusBuffers inputBus = busOf (input), outputBus = busOf (output);
};

// A parameter's value from the start of a block on.
struct Automation : HostObject<Steinberg::Vst::IParameterChanges>
{
    Automation (Steinberg::Vst::ParamID id, Steinberg::Vst::ParamValue value)
    {
        queue.id = id;
        queue.constant = value;
    }

    struct : HostObject<Steinberg::Vst::IParamValueQueue>
    {
        Steinberg::Vst::ParamID PLUGIN_API getParameterId() override { return id; }
        Steinberg::int32 PLUGIN_API getPointCount() override { return 1; }
        Steinberg::tresult PLUGIN_API getPoint (Steinberg::int32, Steinberg::int32& offset,
                                                Steinberg::Vst::ParamValue& value) override
        {
            offset = 0;
            value = constant;
            return Steinberg::kResultOk;
        }
        Steinberg::tresult PLUGIN_API addPoint (Steinberg::int32, Steinberg::Vst::ParamValue,
                                                Steinberg::int32&) override
        {
            return Steinberg::kResultFalse;
        }
        Steinberg::Vst::ParamID id = 0;
        Steinberg::Vst::ParamValue constant = 0;
    } queue;

    Steinberg::int32 PLUGIN_API getParameterCount() override { return 1; }
    Steinberg::Vst::IParamValueQueue* PLUGIN_API getParameterData (Steinberg::int32) override
    {
        return &queue;
    }
    Steinberg::Vst::IParamValueQueue* PLUGIN_API addParameterData (const Steinberg::Vst::ParamID&,
                                                                   Steinberg::int32&) override
    {
        return nullptr;
    }
};

// What the module tells its host, which may answer within the call.
struct Listener : HostObject<Steinberg::Vst::IComponentHandler>
{
    Steinberg::tresult PLUGIN_API beginEdit (Steinberg::Vst::ParamID id) override
    {
        onBeginEdit (id);
        return Steinberg::kResultOk;
    }

    Steinberg::tresult PLUGIN_API performEdit (Steinberg::Vst::ParamID, Steinberg::Vst::ParamValue) override
    {
        ++numEdits;
        return Steinberg::kResultOk;
    }

    Steinberg::tresult PLUGIN_API endEdit (Steinberg::Vst::ParamID id) override
    {
        onEndEdit (id);
        return Steinberg::kResultOk;
    }

    Steinberg::tresult PLUGIN_API restartComponent (Steinberg::int32 flags) override
    {
        ++numRestarts;
        onRestart (flags);
        return Steinberg::kResultOk;
    }

    std::atomic<int> numEdits = 0, numRestarts = 0;
    std::function<void (Steinberg::Vst::ParamID)> onBeginEdit = [] (auto) {}, onEndEdit = onBeginEdit;
    std::function<void (Steinberg::int32)> onRestart = [] (auto) {};
};

class BareModule
{
    struct Application : Steinberg::Vst::HostApplication
    {
        explicit Application (const char* hostName) : name (hostName) {}

        Steinberg::tresult PLUGIN_API getName (Steinberg::Vst::String128 told) override
        {
            std::copy_n (name, std::strlen (name) + 1, told);
            return Steinberg::kResultOk;
        }

        const char* const name;
    };

    juce::DynamicLibrary library;
    Application application;

public:
    explicit BareModule (const char* hostName = "host") : application (hostName)
    {
        using namespace Steinberg;
        library.open (binary());
#if JUCE_WINDOWS
        reinterpret_cast<bool (*)()> (library.getFunction ("InitDll"))();
#else
        reinterpret_cast<bool (*) (void*)> (library.getFunction ("ModuleEntry")) (library.getNativeHandle());
#endif
        const auto getFactory =
            reinterpret_cast<IPluginFactory*(PLUGIN_API*)()> (library.getFunction ("GetPluginFactory"));
        const auto factory = owned (getFactory());

        for (int index = 0; index < factory->countClasses(); ++index)
        {
            PClassInfo info;
            factory->getClassInfo (index, &info);
            if (std::string_view (info.category) == kVstAudioEffectClass)
                create (*factory, info.cid, component);
        }
        component->initialize (&application);
        processor = FUnknownPtr<Vst::IAudioProcessor> (component);

        TUID controllerId;
        component->getControllerClassId (controllerId);
        create (*factory, controllerId, controller);
        controller->initialize (&application);
        connect (true);
        controller->setComponentHandler (&listener);
    }

    ~BareModule()
    {
        dropController();
        component->setActive (false);
        component->terminate();
        processor = nullptr;
        component = nullptr;
#if JUCE_WINDOWS
        reinterpret_cast<bool (*)()> (library.getFunction ("ExitDll"))();
#else
        reinterpret_cast<bool (*)()> (library.getFunction ("ModuleExit"))();
#endif
    }

    void activate (double sampleRate, int blockSize = 512)
    {
        using namespace Steinberg::Vst;
        ProcessSetup setup { kRealtime, kSample32, blockSize, sampleRate };
        component->setActive (false);
        processor->setupProcessing (setup);
        for (const auto direction : { kInput, kOutput })
            component->activateBus (kAudio, direction, 0, true);
        component->setActive (true);
    }

    void dropController()
    {
        if (controller == nullptr)
            return;
        connect (false);
        controller->setComponentHandler (nullptr);
        controller->terminate();
        controller = nullptr;
    }

    juce::MemoryBlock state() const
    {
        Steinberg::MemoryStream stream;
        component->getState (&stream);
        return { stream.getData(), std::size_t (stream.getSize()) };
    }

    void restore (juce::MemoryBlock state)
    {
        Steinberg::MemoryStream stream (state.getData(), Steinberg::TSize (state.getSize()));
        component->setState (&stream);
    }

    Steinberg::Vst::ParameterInfo parameter (std::string_view title) const
    {
        Steinberg::Vst::ParameterInfo found {};
        for (int index = 0; ! std::ranges::equal (title, std::basic_string_view (found.title)); ++index)
            if (controller->getParameterInfo (index, found) != Steinberg::kResultOk)
                throw std::invalid_argument (std::string (title));
        return found;
    }

    Steinberg::Vst::ParamID bypass() const
    {
        using Steinberg::Vst::ParameterInfo;
        ParameterInfo parameter {};
        for (int index = 0; (parameter.flags & ParameterInfo::kIsBypass) == 0; ++index)
            controller->getParameterInfo (index, parameter);
        return parameter.id;
    }

    // Whether the process still holds the module's code.
    static bool isLoaded()
    {
#if JUCE_WINDOWS
        return GetModuleHandleW (binary().toWideCharPointer()) != nullptr;
#else
        auto* const handle = dlopen (binary().toRawUTF8(), RTLD_LAZY | RTLD_NOLOAD);
        return handle != nullptr && dlclose (handle) == 0;
#endif
    }

    Listener listener;
    Steinberg::IPtr<Steinberg::Vst::IComponent> component;
    Steinberg::IPtr<Steinberg::Vst::IAudioProcessor> processor;
    Steinberg::IPtr<Steinberg::Vst::IEditController> controller;

private:
    static juce::String binary()
    {
#if JUCE_WINDOWS
        const auto path = "Contents/x86_64-win/ORVANTHELIUM.vst3";
#else
        const auto path = "Contents/x86_64-linux/ORVANTHELIUM.so";
#endif
        return builtModule().getChildFile (path).getFullPathName();
    }

    template <typename Interface>
    static void create (Steinberg::IPluginFactory& factory, const Steinberg::TUID id,
                        Steinberg::IPtr<Interface>& object)
    {
        void* created = nullptr;
        factory.createInstance (id, Interface::iid, &created);
        object = Steinberg::owned (static_cast<Interface*> (created));
    }

    void connect (bool connected)
    {
        using Steinberg::Vst::IConnectionPoint;
        const Steinberg::FUnknownPtr<IConnectionPoint> ends[] { component.get(), controller.get() };
        for (const int end : { 0, 1 })
            connected ? ends[end]->connect (ends[1 - end]) : ends[end]->disconnect (ends[1 - end]);
    }
};
} // namespace test
