/*
 * Makes and checks the room for a veneering layer between a framework and the finished crown. Both
 * functions ask three surfaces, the whole crown, what is left of it and the framework or the body,
 * how far places lie before them, and take the amount of the cut from the whole one.
 * MakeRoomForLayer moves points of a copy of the body outwards where the layer is too thin, and
 * FindThinnestLayer measures from the framework's points how thin it is. Both pass over places
 * near areas that were kept.
 */
#include "VexelCAD/library/cutback/Layer.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/bottoms/facing.h"
#include "VexelCAD/library/bottoms/outside.h"
#include "VexelCAD/library/bottoms/thicken.h"
#include "VexelCAD/library/cutback/amounts.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

using ml::vec3f;

namespace {

/// A surface that tells how far places lie before it.
class side {
public:
    explicit side(xPolyData* mesh)
        : m_sheet(mesh), m_tree(m_sheet.points, m_sheet.triangles), m_facing(m_sheet.points, m_sheet.triangles) {}
    side(const side&) = delete;

    struct place {
        float before;  ///< negative behind it
        vec3f looks, foot;
        int triangle;
    };
    // The nearest point gives the distance, and the direction in which the surface faces there
    // gives the sign. A place right on the surface gets 0.
    place At(const vec3f& p) const {
        const auto near = m_tree.closest(p);
        const vec3f looks = normalized(m_facing.At(near.id, near.where));
        const float distance = std::sqrt(near.distance2);
        return {dot(p - near.point, looks) < 0 ? -distance : distance, looks, near.point, near.id};
    }
    const sheet& Sheet() const { return m_sheet; }

private:
    // Stays ahead of the tree and the facing, which are built from its points: members are made in
    // the order of their declaration.
    const sheet m_sheet;
    const ml::rtree::triangles m_tree;
    const facing m_facing;
};

/// Neighbours and connectors look elsewhere.
constexpr float Alike = 0.3f;
/// Farther from what is left of a crown its framework's surface belongs to another one, or fills an undercut.
constexpr float Own = 0.35f;
// A framework point that stands out of the finished body by this much or more isn't taken for a
// thin layer.
constexpr float Beside = 0.3f;
constexpr float Wholly = 0.9f;  ///< of the amount that was to be cut
constexpr float Nearly = 0.7f;  ///< where the crown grows already, so that it does so enough where all was to be cut

/// The places around areas that the user kept. The framework reaches the surface there, and needs room for the tool
/// beside them: the layer ends there and has no hole.
class ends {
public:
    ends(const sheet& whole, const CutCrown& crown) : m_tree(Kept(whole, crown)) {}
    // With nothing kept no place is near. Otherwise any kept point within `around` is enough.
    bool AreNear(const vec3f& p, float around = 0.8f) const {
        return !m_tree.empty() && m_tree.closest(p, around * around);
    }

private:
    static constexpr float Slope = 0.35f;
    static std::vector<vec3f> Kept(const sheet& whole, const CutCrown& crown) {
        const auto& keep = crown.areas.keep;
        std::vector<vec3f> kept;
        // Without painted areas the list is empty and the loop doesn't run.
        for (std::size_t i = 0; i < std::min(keep.size(), whole.points.size()); ++i)
            if (keep[i] < Slope) kept.push_back(whole.points[i]);
        if (crown.screw && crown.screw->HasPointsPolys()) {
            const side channel(crown.screw);
            // Places within the channel have a negative distance, so they are kept as well as the
            // wall around it.
            for (const vec3f& p : whole.points)
                if (channel.At(p).before < crown.params.TubeThickness) kept.push_back(p);
        }
        return kept;
    }
    const ml::rtree::points m_tree;
};

}  // namespace

Result<GrownCrown> MakeRoomForLayer(const CutCrown& crown, xPolyData* framework, xPolyData* body, float thickness,
                                    Job& job) {
    if (!body || !body->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no crown.");
    if (!framework || !framework->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no framework.");
    GrownCrown grown{MakePolyData(), 0};
    // The early returns below hand out this unchanged copy. It has the points of the body in the
    // same order, which the copying by index further down needs.
    xMeshLibrary::CopyMesh(body, grown.body.get(), false, false);
    if (crown.params.SkipShrink) return grown;

    const side whole(crown.whole), left(crown.left), core(framework);
    const amounts cut(crown.whole, LongestBorder(whole.Sheet()), crown.params, crown.areas);
    const ends kept(whole.Sheet(), crown);
    sheet surface(body);
    const std::vector<vec3f> out = NormalsOf(surface);
    std::vector<float> wanted(surface.points.size()), share(wanted.size());
    // Where the whole amount was to be cut, the share below comes to about 1. If nothing is cut
    // anywhere this is 0, and the function returns before dividing by it.
    const float full = std::min(crown.params.Shrink, cut.Most());
    if (!(full > 0)) return grown;
    ml::alg::parallel_for(
        static_cast<long>(wanted.size()),
        [&](long i) {
            const side::place on = whole.At(surface.points[i]);
            constexpr float Behind = 0.3f;
            // Returning here leaves both the share and the wanted thickness at 0, so the point
            // isn't pushed.
            if (on.before < -Behind || dot(on.looks, out[i]) < Alike) return;  // it is on the inside
            // Thin edges belong to a layer: it fades out towards the margin and areas that stay.
            share[i] = cut.At(whole.Sheet(), whole.Sheet().triangles[on.triangle], on.foot) / full;
            // Half of the cut is the most that is asked for: a thickness of 0.5 with a cut of 0.8
            // gives 0.4.
            if (share[i] >= Nearly && !kept.AreNear(on.foot, 0.5f)) wanted[i] = std::min(thickness, full / 2);
        },
        64);
    const auto push = [&](long i, vec3f& p) {
        if (wanted[i] == 0) return false;
        const side::place under = core.At(p);
        // A point stays if it has its thickness already, if the framework below it faces another
        // way, or if that part of the framework is too far from what is left of this crown.
        if (under.before >= wanted[i] - 1e-3f || dot(under.looks, out[i]) < Alike ||
            std::abs(left.At(under.foot).before) > Own)
            return false;
        // The new place is measured from the framework, not from the old one: with 0.4 wanted, the
        // point ends 0.4 before its foot, however thin the layer was.
        p = under.foot + under.looks * wanted[i];
        return true;
    };
    Thicken(surface, push, [&](long i, const vec3f&) { return share[i] > 0.1f; });
    // Until here only `surface` has moved, so a cancelled run stops before the copy is written to.
    if (job.IsCancelled()) return Cancelled();
    const auto before = body->Points(), after = grown.body->Points();
    for (std::size_t i = 0; i < before.size(); ++i) {
        grown.most = std::max(grown.most, distance(surface.points[i], before[i]));
        after[i] = surface.points[i];
    }
    grown.body->PointsModified();
    // Narrow fissures close from their ground.
    if (grown.most > 0 && !xMeshLibrary::SmoothFolds(grown.body.get(), job))
        if (const Status united = UniteOverlaps(grown.body.get(), job); !united)
            return Fail(united.error().kind, "There is no room for a layer over the framework.");
    if (job.IsCancelled()) return Cancelled();
    return grown;
}

ThinWall FindThinnestLayer(const CutCrown& crown, xPolyData* framework, xPolyData* body) {
    // Stays at Anywhere when no point of the framework qualifies, so callers can tell that nothing
    // was measured.
    ThinWall thinnest{ml::rtree::Anywhere, {}};
    if (crown.params.SkipShrink) return thinnest;
    const side whole(crown.whole), left(crown.left), finished(body);
    const amounts cut(crown.whole, LongestBorder(whole.Sheet()), crown.params, crown.areas);
    const ends kept(whole.Sheet(), crown);
    const sheet core(framework);
    const std::vector<vec3f> out = NormalsOf(core);
    std::vector<float> deep(core.points.size(), ml::rtree::Anywhere);
    ml::alg::parallel_for(
        static_cast<long>(deep.size()),
        [&](long i) {
            const vec3f& p = core.points[i];
            if (std::abs(left.At(p).before) > Own) return;
            const side::place over = whole.At(p);
            const float wanted = cut.At(whole.Sheet(), whole.Sheet().triangles[over.triangle], over.foot);
            // Only places with nearly the full amount count: for 0.8 the limit is 0.72, so the
            // fading edge of the layer doesn't pass for its thinnest spot.
            if (wanted < Wholly * std::min(crown.params.Shrink, cut.Most()) || dot(over.looks, out[i]) < Alike ||
                kept.AreNear(over.foot))
                return;
            const float outside = finished.At(p).before;
            // The framework lies behind the body's surface, so -0.25 means a layer of 0.25. Where
            // it sticks out by 0.1 the result is -0.1, which is thinner than any real layer.
            if (outside < Beside) deep[i] = -outside;
        },
        64);
    // The threads write only to their own entries, and the least is looked for once they are done.
    if (const auto least = std::ranges::min_element(deep); least != deep.end())
        thinnest = {*least, core.points[least - deep.begin()]};
    return thinnest;
}

}  // namespace crowns
