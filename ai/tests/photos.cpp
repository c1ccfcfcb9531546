#include <gtest/gtest.h>

#include <fstream>

#include "ai/photos/SmallNet.h"

namespace {

constexpr char kList[] = R"([{"paths": ["small.bin"], "weights": [
    {"name": "a/filters", "shape": [3, 3, 1, 2], "quantization": {"scale": 0.5, "min": -1}},
    {"name": "a/bias", "shape": [2], "quantization": {"scale": 1, "min": 0}}]}])";

TEST(SmallNet, ConvolvesWithTheWeightsOfItsFiles) {
    const std::filesystem::path folder = testing::TempDir();
    std::ofstream(folder / "small.json") << kList;
    std::string bytes(20, 2);  // all filters are 0
    bytes[2 * 4] = 6;          // but the first one doubles the middle pixel,
    bytes[2 * 5 + 1] = 4;      // the second one takes the pixel at the right
    bytes[19] = 7;
    std::ofstream(folder / "small.bin", std::ios::binary) << bytes;
    const auto net = ai::SmallNet::Load(folder / "small.json");
    ASSERT_TRUE(net) << net.error().text;
    const ai::Layer in{3, 2, (Eigen::MatrixXf(6, 1) << 1, 2, 3, 4, 5, 6).finished()};
    const ai::Layer out = net->Convolve(in, "a", {1, 1});
    EXPECT_EQ(out.values, (Eigen::MatrixXf(6, 2) << 4, 9, 6, 10, 8, 7, 10, 12, 12, 13, 14, 7).finished());

    std::ofstream(folder / "small.bin", std::ios::binary) << bytes.substr(1);
    const auto cut = ai::SmallNet::Load(folder / "small.json");
    ASSERT_FALSE(cut);
    EXPECT_EQ(cut.error().kind, Failure::Kind::BadFile);
}

}  // namespace
