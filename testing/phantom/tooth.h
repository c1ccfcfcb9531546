#pragma once

#include <memory>

#include "testing/phantom/vec.h"

namespace phantom {

/// Measures of one kind of tooth, in mm. The crown's outlines are fractions of the half widths at
/// six heights from the cervix to the top.
struct ToothKind {
    struct Cusp {
        double x, y;           ///< place, as fractions of the half widths; distal and outward
        double drop;           ///< below the highest cusp
        double along, across;  ///< slopes of its mesiodistal and of its other ridges
    };
    struct Root {
        double x, y;          ///< where it leaves the crown, as fractions of the cervical half widths
        double toX, toY;      ///< the apex, in the same fractions
        double width, depth;  ///< half widths at its beginning
        double length;        ///< as a fraction of the root length
    };
    using Outline = std::array<double, 6>;

    double width, depth, height, root;  ///< crown mesiodistal, crown inside to outside, crown, root
    double neckWidth, neckDepth;        ///< at the cervix
    Outline mesial, distal, outer, inner;
    double square;            ///< 0 oval section, 1 square one
    double skew;              ///< shifts the outer side mesially
    double scallop;           ///< rise of the cervical line between the teeth
    double hollow;            ///< depth of the inner fossa of front teeth
    std::vector<Cusp> cusps;  ///< none for incisors
    std::vector<Root> roots;  ///< none when there is a single one

    static const ToothKind& Of(int fdi);
};

/// One tooth as a signed distance. Its own frame has x to the distal, y outward and z to the crown,
/// with the cervix at 0.
class ToothShape {
public:
    struct Place {
        Vec origin, distal, outward, axis;
    };
    /// Distances to the tooth's parts; negative inside.
    struct Layers {
        double tooth = 1e3, dentine = 1e3, pulp = 1e3;
        double height = 0;  ///< over the cervical line
    };

    ToothShape(int fdi, const Place& place, double scale);

    int Fdi() const { return m_fdi; }
    bool IsUpper() const { return m_fdi / 10 <= 2; }
    bool IsFront() const { return m_fdi % 10 <= 3; }
    const Place& Where() const { return m_place; }
    Vec ToLocal(Vec p) const {
        const Vec q = p - m_place.origin;
        return {Dot(q, m_place.distal), Dot(q, m_place.outward), Dot(q, m_place.axis)};
    }
    Vec ToWorld(Vec q) const {
        return m_place.origin + m_place.distal * q.x + m_place.outward * q.y + m_place.axis * q.z;
    }

    /// Whether a tooth stands beside it; the gingiva rises only towards neighbours.
    void SetNeighbours(bool mesial, bool distal) { m_papilla = {mesial, distal}; }
    /// Ground down for a crown, with a shoulder at `MarginHeight`.
    void Prepare() {
        m_prepared = true;
        m_papilla = {false, false};
    }
    enum class Cavity { None, Closed, Box, Onlay };
    /// Hollowed out for an inlay, with walls that lean outwards by 6 degrees.
    void Hollow(Cavity kind) { m_cavity = kind; }
    /// Ground off a little beside a preparation that reaches the contact: a dentist parts the two teeth there.
    void PartFrom(const ToothShape& prepared) { m_parted = std::make_shared<const ToothShape>(prepared); }
    bool IsPrepared() const { return m_prepared || m_cavity != Cavity::None; }
    double MarginHeight(double x) const { return CervicalLine(x) + 1.6; }
    Line MarginLine() const;

    double Distance(Vec world) const { return Surface(ToLocal(world)); }
    /// The gingiva's cuff around the neck.
    double Cuff(Vec world) const;
    double Surface(Vec local) const;
    double Natural(Vec local) const;  ///< before any preparation
    Layers At(Vec world) const;
    /// The farthest point of the surface in a direction, climbing from `start`; in the tooth's frame.
    Vec Extreme(Vec direction, Vec start) const;
    double FromMidline() const;  ///< of the crown's nearest point
    Vec Tip() const;             ///< highest point of the crown, in the tooth's frame
    /// A lower bound of the distance, cheap.
    double Far(Vec world) const { return Capsule(world, m_low, m_high, m_radius, m_radius); }

    double Width() const { return m_width * 2; }
    double Depth() const { return m_depth * 2; }
    double Height() const { return m_height; }
    double RootLength() const { return m_root; }
    double NeckWidth() const { return m_neckWidth * 2; }
    double NeckDepth() const { return m_neckDepth * 2; }
    /// Height of the cervical line over the cervix at this place of the section.
    double CervicalLine(double x) const;
    std::vector<Vec> Apices() const;  ///< in the tooth's frame

private:
    struct Section {
        double x, y, halfX, halfY;  ///< middle and half widths
    };
    Section CrownAt(double t) const;
    Section TrunkAt(double t) const;
    Section RootAt(const ToothKind::Root& root, double t) const;
    double Body(Vec q, double shrink) const;
    double Root(const ToothKind::Root& root, Vec q, double shrink) const;
    double Top(double x, double y, double* fissure) const;
    double Pulp(Vec q) const;
    double Hollowed(Vec q) const;  ///< distance to what was taken away; negative in it
    Line OpenMargin() const;
    double CavityFloor() const { return m_height * .4; }
    /// From the axis to the cavity's walls at this height, along both sides of the tooth.
    std::array<double, 2> CavityAt(double z) const {
        const double lean = .105 * (z - CavityFloor());
        return {m_width * .55 + lean, m_depth * .42 + lean};
    }

    int m_fdi;
    const ToothKind* m_kind;
    Place m_place;
    double m_width, m_depth, m_height, m_root, m_neckWidth, m_neckDepth;  // half widths, heights
    double m_trunk;                                                       // length of the undivided root
    Vec m_low, m_high;
    double m_radius;
    std::array<bool, 2> m_papilla{true, true};
    bool m_prepared = false;
    Cavity m_cavity = Cavity::None;
    std::shared_ptr<const ToothShape> m_parted;
};

/// The point of the surface next to `p`, which lies near it.
Vec Project(const ToothShape& tooth, Vec p);
/// Shortest way between two crowns that don't overlap.
double Apart(const ToothShape& a, const ToothShape& b);

}  // namespace phantom
