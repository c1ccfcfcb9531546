/*
 * Prepares the surfaces against which implants are tested: the bone around one crown, and the scan
 * beside it where that is meaningful. BuildColliders picks the bone, has it cropped to a
 * BoneRegion and thinned out, then adds the scan unless it still shows the tooth to be replaced.
 * The region is laid out with the site's closest point and axes, so the site's frame has to be
 * complete before this runs.
 */
#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/cut/CutWithPlane.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/Decimater.h"
#include "VexelCAD/library/remesh/remesh.h"
#include "VexelView/positioning/PositioningLog.h"
#include "VexelView/positioning/Site.h"

namespace positioning {
namespace {

/// The bone that an implant under the crown can meet: a ball, cut off above the crown's middle and towards the teeth
/// beside it, and wider towards cheek and tongue.
class BoneRegion {
public:
    explicit BoneRegion(const Site& site) : m_site(site) {
        // The cross product may point either way; it is turned against the tooth's Z axis, or
        // against the way out of the bone where that axis lies across it.
        m_down = ml::normalized(ml::cross(site.toothPlaneNormal, site.lateralAxis));
        double up = ml::dot(m_down, site.toothAxisZ);
        if (std::abs(up) <= 1e-6) up = ml::dot(m_down, site.dirPlaneOriginToClosestPoint);
        if (up > 0) m_down = -m_down;
        const double lean = AngleBetween(site.dentalPrincipalDirPtZ, site.dirPlaneOriginToClosestPoint);
        // Leaning widens the region, but by no more than at 45 degrees. A radius of 4 without lean
        // or offset gives 5.2 + 3 = 8.2, and at most about 10.35 with lean.
        m_halfWidth = site.crownAverageRadius * 1.3 / std::max(std::abs(std::cos(lean)), M_SQRT1_2) +
                      std::abs(ml::dot(site.crownCenter - site.closestPoint, site.lateralAxis)) + 3;
        m_halfLength = site.crownAverageRadius + 2.5;
    }

    /// Negative inside, never 0.
    double At(const Vec& point) const {
        const Vec to = point - m_site.closestPoint;
        double value = ml::length(to) - Radius;
        // Outside the ball the other limits can't change the verdict. Inside it the largest value
        // wins, so a point must satisfy all of them; millimetres and degrees mix here because the
        // sign decides.
        if (value < 0 && ml::length2(m_down) > 0) {
            const double above = -ml::dot(point - m_site.crownCenter, m_down);
            const double beside = std::abs(ml::dot(to, m_site.lateralAxis)) - m_halfWidth;
            value = std::max({value, above, beside, BesideCone(Across(to, m_down))});
        }
        // A point exactly on the border would belong to neither side of the cut.
        return value == 0 ? sectionNudge : value;
    }

private:
    static constexpr double Radius = 20, ConeAngle = 20;

    double BesideCone(Vec flat) const {
        const double along = ml::dot(flat, m_site.toothPlaneNormal);
        // What exceeds the half length along the plane's normal, with its sign. Within the strip
        // nothing is left of it, so the point passes whatever its sideways distance.
        const double rest = std::copysign(std::max(std::abs(along) - m_halfLength, 0.0), along);
        flat += m_site.toothPlaneNormal * (rest - along);
        if (ml::length(flat) <= 1e-6) return -1;
        // Beyond the strip, up to 20 degrees from the lateral axis are allowed either way. With a
        // half length of 6.5, a point 8 along and 5 aside has 1.5 over 5, about 17 degrees, and is
        // inside; 3 aside makes 27, outside.
        const double angle = AngleBetween(flat, m_site.lateralAxis) / Degree;
        return std::min(angle, 180 - angle) - ConeAngle;
    }

    const Site& m_site;
    Vec m_down;
    double m_halfWidth, m_halfLength;
};

/// A scan that goes on inside the crown shows the tooth that the implant replaces: it says nothing about the room.
bool ShowsTooth(const Run& run, const Site& site) {
    const double half = ml::dot(site.crownTopPoint - site.crownCenter, site.principalDir) / 2;
    // Halfway from the crown's middle to the height of its top, where a remaining tooth would
    // surround the rays.
    const Vec origin = site.crownCenter + site.principalDir * half;
    const double aside = 1.5 * site.crownAverageRadius;
    const auto meets = [&](const Vec& way, double most) {
        return bool(run.scanTree->first_hit({origin, way}, 0.01, most));
    };
    return meets(site.principalDir, 10) || meets(site.toothAxisX, aside) || meets(-site.toothAxisX, aside);
}

/// Makes a dense crop coarser, which leaves its border ragged: that goes too.
void Simplify(xPolyData* crop) {
    using enum ml::csg::remesh_operation_t;
    const auto steps = {split_long_edges, collapse_short_edges, flip_edges, relax_area_weighted};
    std::vector<unsigned char> mask;
    if (!ml::vtk::poly::remesh(crop, crop, mask, steps, {3, 0.2f, 10, 0.2f, 7})) return;
    std::vector<xPolyDataPtr> loops;
    xMeshLibrary::BoundaryEdges(crop, loops);
    const auto length = [](const xPolyDataPtr& loop) { return xMeshLibrary::LoopLength(loop->GetPoints(), true); };
    const auto longest = std::ranges::max_element(loops, {}, length);
    // A closed surface has no border to remove.
    if (longest == loops.end()) return;
    xMeshLibrary::RemoveToPointConnectedFaces(crop, (*longest)->GetPoints(), nullptr);
    xMeshLibrary::CleanPolys(crop, crop, false);
}

xPolyDataPtr CropScan(const Run& run, const Site& site) {
    constexpr double Half = 7.5, Behind = 0.5, Before = 15;
    const Vec& c = site.closestPoint;
    // A box along the axes of the volume, 15 mm wide, that reaches far towards the other jaw and
    // hardly behind the closest point. For a lower jaw with z = 20 it goes from 19.5 to 35.
    double bounds[]{c.x - Half,
                    c.x + Half,
                    c.y - Half,
                    c.y + Half,
                    c.z - (run.IsUpper() ? Before : Behind),
                    c.z + (run.IsUpper() ? Behind : Before)};
    xPolyDataPtr crop = MakePolyData();
    if (!xMeshLibrary::CutWithBounds(run.scanMesh.get(), crop.get(), bounds, true)) return crop;
    constexpr long long Dense = 16'666;
    if (crop->GetNumberOfPoints() > Dense) Simplify(crop.get());
    return crop;
}

}  // namespace

// A bone made for this site comes first, then one without teeth, then the whole. The pointer is
// borrowed: run and site remain the owners.
xPolyData* BoneFor(const Run& run, const Site& site) {
    if (site.anatomyWithPiece) return site.anatomyWithPiece.get();
    return (run.boneWithoutTeeth ? run.boneWithoutTeeth : run.boneMesh).get();
}

xPolyDataPtr CropBone(xPolyData* bone, const Site& site) {
    const BoneRegion region(site);
    const auto points = bone->Points();
    // One value for each point, in the points' order; each thread writes its own elements, so no
    // lock is needed.
    std::vector<float> values(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()),
                          [&](long i) { values[i] = static_cast<float>(region.At(Vec(points[i]))); });
    xPolyDataPtr crop = MakePolyData();
    ml::vtk::poly::scalar_cutter cutter;
    if (!cutter.build<float>(bone, values, 0) || cutter.empty(ml::csg::classification::below)) return crop;
    if (!crop->Adopt(cutter.take(ml::csg::classification::below, false).mesh)) return crop;
    xMeshLibrary::CleanPolys(crop.get(), crop.get(), false);

    // Every search looks at all points, thousands of times. The final check takes the whole bone.
    constexpr double Dense = 7'500, Enough = 5'000;
    // The share to remove: 20,000 points give 1 - 0.25 = 0.75. Crops between the two limits stay
    // as they are, since thinning them would gain little.
    if (const auto count = static_cast<double>(crop->GetNumberOfPoints()); count > Dense)
        static_cast<void>(xOpenMeshLibrary::Decimater(crop.get(), 1 - Enough / count, crop.get()));
    return crop;
}

bool BuildColliders(const Run& run, Site& site) {
    site.bone = xImplantPositioningCollider(CropBone(BoneFor(run, site), site).get());
    if (run.scanMesh) {
        const bool skipAnatomyCollisionCheck = ShowsTooth(run, site);
        Log({"skipAnatomyCollisionCheck"}, skipAnatomyCollisionCheck);
        // Otherwise the site's `anatomy` stays as it was.
        if (!skipAnatomyCollisionCheck) site.anatomy = xImplantPositioningCollider(CropScan(run, site).get());
    }
    // Without bone there is nothing to search in, whereas a scan is optional.
    return !site.bone.IsEmpty();
}

}  // namespace positioning
