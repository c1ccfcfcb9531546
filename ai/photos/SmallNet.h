#pragma once

#include <Eigen/Core>
#include <filesystem>
#include <map>
#include <string>

#include "foundation/Result.h"

namespace ai {

/// A picture or what a layer makes of one: a row for each pixel, a column for each channel.
struct Layer {
    int width = 0, height = 0;
    Eigen::MatrixXf values;
};

/// The weights of a network that is too small to need a runtime, and the layers that such ones are made of.
class SmallNet {
public:
    /// A list of weights, whose values are bytes in the file beside it. NotFound, or BadFile if either isn't whole.
    static Result<SmallNet> Load(const std::filesystem::path& manifest);

    /// `padding`: rows and columns of zeros on the left and above, and on the right and below.
    Layer Convolve(const Layer& in, const std::string& name, std::array<int, 2> padding, int step = 1) const;
    /// Of all that is left of the picture.
    Eigen::RowVectorXf Join(const Eigen::RowVectorXf& in, const std::string& name) const;

private:
    /// One row for each channel that goes in, at each of the filter's places in turn.
    const Eigen::MatrixXf& Get(const std::string& name) const { return m_weights.at(name); }
    std::map<std::string, Eigen::MatrixXf> m_weights;
};

/// The largest of each two by two pixels.
Layer Halve(const Layer& in, int step = 2);

}  // namespace ai
