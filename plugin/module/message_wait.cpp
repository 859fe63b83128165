// Lets JUCE's message thread on Linux, which works while no window is open, sleep until there is an event:
// JUCE itself polls every millisecond. The linker puts `dispatchOrWait` in the place of JUCE's polling
// function (--wrap in CMakeLists.txt). The host's own thread calls it too, and must never sleep there.
#include <juce_events/juce_events.h>
#include <juce_events/native/juce_linux_EventLoopInternal.h>

#include <poll.h>

namespace orvanthelium
{
namespace
{
constexpr int kLongestWaitMilliseconds = 20; // a descriptor that is registered meanwhile waits that long

void waitForEvent()
{
    std::vector<pollfd> descriptors;
    for (const auto descriptor : juce::LinuxEventLoopInternal::getRegisteredFds())
        descriptors.push_back ({ descriptor, POLLIN, 0 });
    poll (descriptors.data(), descriptors.size(), kLongestWaitMilliseconds);
}
} // namespace

bool dispatch (bool returnIfNonePending) asm("__real__ZN4juce32dispatchNextMessageOnSystemQueueEb");
bool dispatchOrWait (bool returnIfNonePending) asm("__wrap__ZN4juce32dispatchNextMessageOnSystemQueueEb");

bool dispatchOrWait (bool returnIfNonePending)
{
    if (dispatch (returnIfNonePending))
        return true;

    const auto* thread = juce::Thread::getCurrentThread();
    if (thread == nullptr || thread->getThreadName() != "JUCE Plugin Message Thread")
        return false;

    waitForEvent();
    return dispatch (returnIfNonePending);
}
} // namespace orvanthelium
