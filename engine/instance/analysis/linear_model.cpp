// The prediction model: from a feature image to the values of a program's parameters.
#include "engine/instance/analysis/linear_model.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace vorlan
{
static_assert (std::endian::native == std::endian::little);

LinearModel::LinearModel (std::string_view item)
    : itemBytes (item.size()), coefficients (item.size() / sizeof (float))
{
    item.copy (reinterpret_cast<char*> (coefficients.data()), coefficients.size() * sizeof (float));
}

std::optional<std::vector<float>> LinearModel::predict (std::span<const float> features,
                                                        std::size_t outputCount) const
{
    if (itemBytes != outputCount * (1 + features.size()) * sizeof (float))
        return {};

    std::vector<float> outputs (outputCount);
    auto coefficient = coefficients.begin();
    for (auto& output : outputs)
    {
        double sum = *coefficient++;
        for (const double feature : features)
            sum += feature * *coefficient++;

        if (! std::isfinite (sum))
            return {};
        output = float (std::clamp (sum, -1.0, 1.0));
    }
    return outputs;
}
} // namespace vorlan
