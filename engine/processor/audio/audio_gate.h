// How other threads get at a processor's program without ever making the audio thread wait.
//
// The audio thread only tries processingLock. When that is busy the call is dry, so there are three steps of
// interference, and a caller takes the mildest that serves:
//
//   ProgramHold   reads the program, or edits what the block step doesn't read   the audio goes on
//   Pause         edits what the block step reads                                a call meanwhile is dry
//   DryPause      loads, sets units up, changes the rate or clears the buffers   it fades to dry first
//
// The lock order is programLock, processingLock, workerDone. None is re-entrant, so these three don't nest.
#pragma once

#include "engine/runtime/threads/locks.h"

namespace vorlan
{
class AudioGate
{
public:
    // Nobody waits longer than this for a fade: the host may have stopped calling.
    explicit AudioGate (int longestFadeWaitMilliseconds);

    class [[nodiscard]] ProgramHold
    {
    public:
        explicit ProgramHold (AudioGate& gate) : program (gate.programLock) {}

    private:
        CoreLock::Hold program;
    };

    class [[nodiscard]] Pause
    {
    public:
        explicit Pause (AudioGate& gate)
            : program (gate), processing (gate.processingLock), worker (gate.workerDone)
        {
        }

    private:
        ProgramHold program;
        CoreLock::Hold processing, worker;
    };

    // Fades to dry and keeps the route there, without any lock: for work of several pauses.
    class [[nodiscard]] DryHold
    {
    public:
        explicit DryHold (AudioGate&);
        ~DryHold() { --gate.holds; }
        DryHold (const DryHold&) = delete;
        DryHold& operator= (const DryHold&) = delete;

    private:
        AudioGate& gate;
    };

    class [[nodiscard]] DryPause
    {
    public:
        explicit DryPause (AudioGate& gate) : hold (gate), pause (gate) { gate.markDry(); }

    private:
        DryHold hold;
        Pause pause;
    };

    bool isStandby() const { return standby; }
    bool isStandbyReported() const { return standbyReported; }

    // These only store. While the program has SOFTWAREBYPASS, false counts as true.
    void setStandbyFlag (bool value) { standby = value || softwareBypass; }
    void setStandbyReported (bool value) { standbyReported = value || softwareBypass; }

    // The program's SOFTWAREBYPASS, for those who hold no lock.
    std::atomic<bool> softwareBypass { false };

    // True from the adoption of a program to the next load. While it is false, the output is dry.
    std::atomic<bool> programAdopted { false };

    // Returns once the output is dry, or the time is up. Either way the program is then heard again only
    // after a new pre-roll and fade.
    void waitUntilDry();

    // For the audio thread.
    bool wantsDry() const { return standby || holds > 0 || ! programAdopted; }
    bool takeDryMark() { return dryMark.load (std::memory_order_relaxed) && dryMark.exchange (false); }
    void beginCall() { fadeDone.reset(); }
    void endCall (bool isDry) { isDry ? fadeDone.signal() : fadeDone.reset(); }

    CoreLock programLock, processingLock;
    CoreLock workerDone; // held while a block step runs in a processor that has a worker

private:
    void markDry();

    const int longestWait;
    std::atomic<bool> standby { true }, standbyReported { true }, dryMark { false };
    std::atomic<int> holds { 0 };
    SharedEvent fadeDone; // signalled while the output is dry and no call is running
};
} // namespace vorlan
