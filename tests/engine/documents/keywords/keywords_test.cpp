// Constants in which a typing error would go unnoticed.
#include "engine/documents/keywords/constant_numbers.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/documents/keywords/keywords.h"

#include <gtest/gtest.h>

#include <cmath>

namespace vorlan
{
// Compile-time constants can be used by any static object, whatever the order of initialisation.
static_assert (keyword::protectionDb == "PROTECTIONDB");

TEST (ConstantTexts, keepTheirEscapesAndTrailingBlanks)
{
    EXPECT_EQ (texts::pipePrefix.size(), 9u);
    EXPECT_EQ (texts::xmlDeclaration.size(), 43u);
    EXPECT_EQ (texts::generatorLine.size(), 33u);
    EXPECT_TRUE (texts::generatorLine.starts_with ("\r\n"));

    for (const auto signature : texts::containerSignatures)
        EXPECT_TRUE (signature.size() == 8 && signature.ends_with (' ')) << signature;
    for (const auto line : { texts::bootMasterOk, texts::bootMasterFailed, texts::bootSse2Missing })
        EXPECT_TRUE (line.ends_with (' ')) << line;
}

TEST (ConstantNumbers, agreeWithTheirFormulas)
{
    EXPECT_DOUBLE_EQ (constants::timeFactor10To90Percent, 1 / std::log (9.0));
    EXPECT_DOUBLE_EQ (constants::timeFactorTo37Percent, -1 / std::log (0.368));
    EXPECT_DOUBLE_EQ (constants::timeFactorTo1Percent, -1 / std::log (0.01));
    EXPECT_DOUBLE_EQ (constants::halfPiOverSqrt1Point2, std::numbers::pi / 2 / std::sqrt (1.2));
}
} // namespace vorlan
