#pragma once

#include <span>
#include <vector>

namespace ml::optimise {

/// Lets a search without limits stay in a box: every point of space stands for one of the box, the same one in most of
/// it, and bent smoothly at the walls so that the best place may lie on them.
class box {
public:
    /// `lower[i] <= upper[i]`.
    box(std::span<const double> lower, std::span<const double> upper);

    int size() const { return static_cast<int>(m_sides.size()); }
    /// The point of the box that `free` stands for.
    void inside(std::span<const double> free, std::span<double> out) const;
    /// A free point that stands for `point`, which is in the box.
    std::vector<double> outside(std::span<const double> point) const;

private:
    struct side {
        double lower, upper;
        double low, high;  ///< how wide the bends are
    };
    std::vector<side> m_sides;
};

}  // namespace ml::optimise
