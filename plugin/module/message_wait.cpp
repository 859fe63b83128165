// Lets JUCE's message thread on Linux, which works while no window is open, sleep until there is an event. On
// its own it asks for one every millisecond, and so does each other plug-in's. The linker puts
// `dispatchOrWait` in the place of the function with which JUCE asks (--wrap in CMakeLists.txt); the host's
// own thread, which must not be held up, calls that one too.
#include <juce_events/juce_events.h>
#include <juce_events/native/juce_linux_EventLoopInternal.h>

#include <poll.h>

namespace orvanthelium
{
namespace
{
constexpr int kLongestWaitMilliseconds = 20; // for descriptors that come while it lasts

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
