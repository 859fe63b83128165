// Tells whether some values differ from those that it saw last, so that costly sums run only then.
#pragma once

#include <array>
#include <limits>

namespace vorlan
{
template <int count = 1>
class ChangeWatch
{
public:
    ChangeWatch() { forget(); }

    // Remembers the values. The first ones count as changed, and so does NaN, every time.
    template <typename... Values>
    bool changed (Values... values)
    {
        static_assert (sizeof...(Values) == count);
        const std::array<double, count> present { double (values)... };
        const bool differs = present != last;
        last = present;
        return differs;
    }

    // The next values count as changed.
    void forget() { last.fill (std::numeric_limits<double>::quiet_NaN()); }

private:
    std::array<double, count> last;
};
} // namespace vorlan
