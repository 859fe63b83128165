// The prediction model: from a feature image to the values of a program's parameters.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace vorlan
{
// Its item holds little-endian floats: for each output a bias, then a weight for each feature.
class LinearModel
{
public:
    explicit LinearModel (std::string_view item);

    // From -1 to 1. Nothing when the model was made for other counts, or when a sum is not finite.
    std::optional<std::vector<float>> predict (std::span<const float> features,
                                               std::size_t outputCount) const;

private:
    std::size_t itemBytes;
    std::vector<float> coefficients;
};
} // namespace vorlan
