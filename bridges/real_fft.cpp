// The Fourier transform of real samples, in double precision: FFTW, and the plans that it needs.
#include "bridges/real_fft.h"

#include <fftw3.h>

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <new>
#include <type_traits>

namespace bridges
{
namespace
{
using Plan = std::unique_ptr<std::remove_pointer_t<fftw_plan>, decltype (&fftw_destroy_plan)>;
using Array = std::unique_ptr<double, decltype (&fftw_free)>;

// Measured plans would stall the first load for a second and gain little. A plan with buffers would allocate
// them at every transform.
constexpr unsigned kPlannerFlags = FFTW_ESTIMATE | FFTW_NO_BUFFERING;

fftw_complex* asBins (double* spectrum)
{
    return reinterpret_cast<fftw_complex*> (spectrum);
}
} // namespace

struct RealFft::Plans
{
    explicit Plans (int transformSize) : size (transformSize)
    {
        // The planner looks only at how these two are aligned.
        const Array samples (fftw_alloc_real (size), fftw_free),
            spectrum (fftw_alloc_real (size + 2), fftw_free);
        if (samples == nullptr || spectrum == nullptr)
            throw std::bad_alloc();

        forward.reset (fftw_plan_dft_r2c_1d (size, samples.get(), asBins (spectrum.get()), kPlannerFlags));
        inverse.reset (fftw_plan_dft_c2r_1d (size, asBins (spectrum.get()), samples.get(), kPlannerFlags));
    }

    int size;
    Plan forward { nullptr, fftw_destroy_plan }, inverse { nullptr, fftw_destroy_plan };
};

std::shared_ptr<const RealFft::Plans> RealFft::plansFor (int size)
{
    struct Table
    {
        std::mutex plannerMutex;
        std::map<int, std::shared_ptr<const Plans>> bySize;
    };

    // Never destroyed, since a host may quit while an instance still loads a program.
    static auto& table = *new Table;

    // When the module is unloaded, the plans go, and the memory that FFTW keeps for itself. A process that
    // ends frees them anyway, so nothing is waited for: on Windows the lock's owner may be gone.
    static const struct Cleanup
    {
        ~Cleanup()
        {
            const std::unique_lock lock (table.plannerMutex, std::try_to_lock);
            const auto isUsed = [] (const auto& entry) { return entry.second.use_count() > 1; };
            if (! lock || std::ranges::any_of (table.bySize, isUsed))
                return;

            table.bySize.clear();
            fftw_cleanup();
        }
    } cleanup;

    const std::scoped_lock lock (table.plannerMutex);
    auto& plans = table.bySize[size];
    if (plans == nullptr)
        plans = std::make_shared<const Plans> (size);
    return plans;
}

RealFft::RealFft (int size) : plans (plansFor (size)) {}

int RealFft::size() const
{
    return plans->size;
}

void RealFft::forward (const double* samples, double* spectrum) const
{
    // Out of place, FFTW leaves the samples as they are.
    fftw_execute_dft_r2c (plans->forward.get(), const_cast<double*> (samples), asBins (spectrum));
}

void RealFft::inverse (double* spectrum, double* samples) const
{
    fftw_execute_dft_c2r (plans->inverse.get(), asBins (spectrum), samples);
}
} // namespace bridges
