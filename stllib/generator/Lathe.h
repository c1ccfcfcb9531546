#pragma once

#include <functional>
#include <vector>

#include "stllib/store/stl.h"

namespace generic {

/// Turns parts around the z axis, ring by ring. Going up on the outside and down on the inside gives a closed body
/// whose surface looks outwards. Lengths are millimetres.
class Lathe {
public:
    static constexpr int kSides = 48;  ///< so that hexagons have corners
    using Ring = std::vector<stllib::StlPoint>;
    using Radius = std::function<double(double angle)>;

    /// A thread between two heights, right-handed.
    struct Thread {
        double low, high, pitch;
        std::function<double(double z)> core, outer;
        /// What grooves leave of a radius; may be empty.
        std::function<double(double r, double angle, double z)> cut;
    };

    /// Closes the bottom with a flat fan when it is the first ring.
    void StartClosed(double radius, double z);
    void StartOpen(double radius, double z) { m_last = m_first = Circle(radius, z); }

    void To(double radius, double z) { Append(Circle(radius, z)); }
    void To(const Radius& radius, double z) { Append(MakeRing(radius, z)); }
    void Cut(const Thread& thread);

    void EndClosed(double z);
    /// Ends where it began, as tubes do.
    void EndJoined() { Append(m_first); }

    std::vector<stllib::StlTriangle> triangles;

private:
    static Ring MakeRing(const Radius& radius, double z);
    static Ring Circle(double radius, double z);
    void Append(Ring ring);
    void Add(const stllib::StlPoint& a, const stllib::StlPoint& b, const stllib::StlPoint& c);

    Ring m_first, m_last;
};

/// The rim of a hexagon whose flats lie `flat` from the axis.
Lathe::Radius Hexagon(double flat);

}  // namespace generic
