/*
 * Cuts crowns back for a layer and closes them into bodies. BeginShrinking makes a finely divided
 * base of each merged crown, ShrinkCrowns cuts it back to the Shrunk outside, and
 * FinishShrunkCrowns joins that with the bottom. KeepProtections adds the wall around a screw
 * channel to the body again. Painted areas hold one value for each point of the base, so whatever
 * makes a new base has to carry them over or drop them.
 */
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"

using namespace CrownWorkflow;
using Roles::Model;

namespace {

// Without a tooth, value_or gives each number back to itself and all teeth with the mesh pass.
// With 14 it is 14 or nothing.
std::vector<int> With(const CrownDesign& design, const Role& role, std::optional<int> tooth = {}) {
    std::vector<int> teeth;
    for (const auto& [number, known] : design.teeth)
        if (design.Mesh(role, number) && tooth.value_or(number) == number) teeth.push_back(number);
    return teeth;
}

float ThicknessOf(const CrownDesign& design, int tooth) {
    return design.BottomOf(tooth).MinimalThickness;
}

Result<crowns::FinishedCrown> Close(const CrownDesign& design, int tooth, xPolyData* outside, float thickness,
                                    Job& job) {
    // A tooth without a bottom is taken for a pontic, whose outside has no opening to close. It is
    // copied, as the caller owns the result, and its thinnest wall of 0 means not measured.
    if (xPolyData* const bottom = design.Mesh(Bottom, tooth))
        return crowns::FinishCrown(outside, bottom, design.DirectionOf(tooth), thickness, job,
                                   design.OutsideSeatOf(tooth));
    crowns::FinishedCrown pontic{MakePolyData(), 0};  // closed already
    xMeshLibrary::CopyMesh(outside, pontic.body.get(), false, false);
    return pontic;
}

// Divides a copy, so the merged crown keeps its points. The border is marked first and handed on
// as protected.
Status MakeBases(CrownDesign& design, const std::vector<int>& teeth) {
    return MakeForEach(teeth, design, ShrinkBase, [&](int tooth) -> Result<xPolyDataPtr> {
        xPolyDataPtr fine = MakePolyData();
        xMeshLibrary::CopyMesh(design.Mesh(Merged, tooth), fine.get(), false, false);
        std::vector<unsigned char> border;
        xMeshLibrary::FillBorderProtection(fine.get(), border);
        xMeshLibrary::Subdivide(fine.get(), border, nullptr, 0.25f, 5);
        return fine;
    });
}

}  // namespace

Status CrownWorkflow::BeginShrinking(CrownDesign& design, Job& job) {
    if (Status merged = NeedMerged(design, job); !merged) return merged;
    if (Status made = MakeBases(design, With(design, Merged)); !made) return made;
    // Comes from the channel and the thickness of its tube, so it is made anew with the bases.
    for (const int tooth : With(design, ScrewAccess))
        design.Set(Protection, tooth,
                   MakeProtection(design.Mesh(ScrewAccess, tooth), design.ShrinkOf(tooth).TubeThickness));
    // What was painted on crowns that have changed since is lost.
    std::erase_if(design.shrinkAreas, [&](const auto& painted) {
        // The bases are new by now, so the count of points tells whether the paint still belongs:
        // 5000 values on 5000 points stay, on 5012 they go. An empty area fits all crowns. Both
        // areas of a tooth go together.
        xPolyData* const crown = design.Mesh(ShrinkBase, painted.first);
        const auto fits = [&](const std::vector<float>& area) {
            return area.empty() || static_cast<vtkIdType>(area.size()) == crown->GetNumberOfPoints();
        };
        return !crown || !fits(painted.second.keep) || !fits(painted.second.custom);
    });
    return {};
}

namespace {

/// The wall around the channel, down to the place where the user lets it end below the crown's surface.
Result<xPolyDataPtr> MakeWall(const CrownDesign& design, int tooth, Job& job) {
    const TCrownShrinkParams cut = design.ShrinkOf(tooth);
    std::vector<xPolyDataPtr> parts;
    // A channel may consist of several bodies that overlap once they are wider, so they are taken
    // apart and united into one solid before the cuts.
    xMeshLibrary::ExtractMeshes(MakeProtection(design.Mesh(ScrewAccess, tooth), cut.TubeThickness).get(), parts, false);
    std::vector<xPolyData*> bodies;
    for (const xPolyDataPtr& part : parts) bodies.push_back(part.get());
    auto wall = UniteAll(bodies, job);
    const auto whole = CloseWhole(design, tooth, 0, job);
    if (!whole) return tl::unexpected(whole.error());
    if (!wall) return wall;
    // The first pass, with the crown in place, keeps the wall from standing out below its bottom.
    // The second lowers the crown and so cuts the top of the wall. With a Shrink of 0.8, a
    // TubeTopOffset of 0.3 lowers it by 0.3, but one of 1.2 by 0.8, so the wall never ends deeper
    // than the cut.
    for (const float below : {0.f, std::min(cut.Shrink, cut.TubeTopOffset)}) {
        for (ml::vec3f& p : (*whole)->Points()) p -= design.DirectionOf(tooth) * below;
        (*whole)->PointsModified();
        if (const Status done = xMeshLibrary::Combine(wall->get(), whole->get(), BooleanIntersection, job); !done)
            return tl::unexpected(done.error());
        // Nothing to lower, so the second cut would repeat the first.
        if (cut.TubeTopOffset <= 0) break;
    }
    return wall;
}

}  // namespace

xPolyDataPtr CrownWorkflow::MakeProtection(xPolyData* channel, float thickness) {
    xPolyDataPtr wider = MakePolyData();
    xMeshLibrary::CopyMesh(channel, wider.get(), false, false);
    // Each point moves so that all faces at it do so by the thickness, also at sharp edges.
    struct faces {
        ml::vec3d x, y, z, way;
    };
    // For each point the sum of n·nᵀ over its faces in x, y, z, and the sum of their normals in
    // way. The move d that solves (x, y, z)·d = way has a length of 1 along each normal, if there
    // is such a move. At the corner of a cube that is (1, 1, 1), so a thickness of 0.5 moves the
    // corner by 0.5 along each of the three axes.
    std::vector<faces> around(static_cast<std::size_t>(channel->GetNumberOfPoints()));
    const auto points = channel->Points();
    for (const auto& [a, b, c] : channel->Triangles()) {
        const ml::vec3d across = cross(ml::vec3d(points[b] - points[a]), ml::vec3d(points[c] - points[a]));
        // A triangle without area has no normal, and dividing by its length would spoil the sums
        // of its points.
        if (!(length(across) > 0)) continue;
        const ml::vec3d n = normalized(across);
        for (const auto id : {a, b, c}) {
            faces& own = around[id];
            own.x += n * n.x, own.y += n * n.y, own.z += n * n.z, own.way += n;
        }
    }
    const auto moved = wider->Points();
    for (std::size_t i = 0; i < around.size(); ++i) {
        constexpr double Steady = 1e-4;  // where all faces look the same way
        auto [x, y, z, way] = around[i];
        // On a flat place the sums have no part across the normal and couldn't be solved. With
        // this little on the diagonal, six faces that look along z give 6 / 6.0001, so the point
        // moves by nearly the full thickness and not sideways.
        x.x += Steady, y.y += Steady, z.z += Steady;
        const ml::vec3d yz = cross(y, z), zx = cross(z, x), xy = cross(x, y);
        // Cramer's rule: the matrix is symmetric, so the cross products of its rows are the
        // columns of its inverse, but for the determinant size. A point without faces has a way of
        // 0 and stays.
        if (const double size = dot(x, yz); size > 0)
            moved[i] += ml::vec3f((yz * way.x + zx * way.y + xy * way.z) * (thickness / size));
    }
    wider->PointsModified();
    return wider;
}

Status CrownWorkflow::KeepProtections(CrownDesign& design, Job& job) {
    for (const int tooth : With(design, Shrunk)) {
        const TCrownShrinkParams cut = design.ShrinkOf(tooth);
        // Needs a channel, a real cut and a wall with some thickness, or there is nothing to put
        // back.
        if (!design.Mesh(ScrewAccess, tooth) || cut.SkipShrink || cut.TubeThickness <= 0) continue;
        const auto wall = MakeWall(design, tooth, job);
        // Asked before the wall's own error, so that a cancelled job isn't told as a failure of
        // this tooth.
        if (job.IsCancelled()) return Cancelled();
        if (!wall) return OfTooth(tooth, wall.error());
        const Status kept = ReworkBody(design, tooth, 1, job, [&](SolidChain& chain) {
            chain.Unite(QObject::tr(Protection.name).toStdString(), wall->get());
        });
        if (!kept) return kept;
    }
    return {};
}

Act<CrownDesign> CrownWorkflow::SetShrinkAreas(const ShrinkAreas& areas, int tooth) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (!design.Mesh(ShrinkBase, tooth)) return {};
        design.shrinkAreas[tooth] = areas;
        // The cut was made with the old areas. Without it, FinishShrunkCrowns cuts this tooth
        // again.
        design.meshes.erase({Shrunk, tooth});
        design.leastCuts.erase(tooth);
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::ShrinkCrowns(const TCrownShrinkParams& params, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        const std::vector<int> teeth = With(design, ShrinkBase, tooth);
        // Works on a copy with an entry for each tooth, which goes to the design when all cuts are
        // made. If one fails, the old values stay.
        PerTooth<float> least = design.leastCuts;
        for (const int one : teeth) least[one];
        const Status made = MakeForEach(teeth, design, Shrunk, [&](int one) {
            return crowns::CutBack(design.Mesh(ShrinkBase, one), design.Mesh(Bottom, one), design.DirectionOf(one),
                                   ThicknessOf(design, one), params, design.AreasOf(one), job)
                .map([&](crowns::CutBackCrown&& cut) {
                    least.at(one) = cut.least;
                    return std::move(cut.outside);
                });
        });
        if (!made) return made;
        design.leastCuts = std::move(least);
        // Entry 0 holds the usual values. Each tooth gets its own too, so that later steps find
        // those it was cut with.
        design.shrinks[0] = params;
        for (const int one : teeth) design.shrinks[one] = params;
        return {};
    };
}

Status CrownWorkflow::FollowBottoms(CrownDesign& design, std::vector<int> teeth, Job& job) {
    std::erase_if(teeth, [&](int tooth) { return !design.Mesh(ShrinkBase, tooth); });
    // Holds on to the old bases, which MakeBases is about to replace and whose points the painted
    // values belong to.
    const std::map<Part, MeshPtr> before = design.meshes;
    if (Status made = MakeBases(design, teeth); !made) return made;
    for (const int tooth : teeth) {
        const auto painted = design.shrinkAreas.find(tooth);
        if (painted == design.shrinkAreas.end()) continue;
        const auto places = before.at({ShrinkBase, tooth})->point_tree();
        const auto points = design.Mesh(ShrinkBase, tooth)->Points();
        for (std::vector<float>* const area : {&painted->second.keep, &painted->second.custom}) {
            if (area->empty()) continue;
            std::vector<float> carried;
            // Each new point takes the value of the nearest old one, without blending, so paint
            // keeps its edges. The old area needs a value for each old point, or at() throws.
            for (const ml::vec3f& p : points) carried.push_back(area->at(places->closest(p).id));
            area->swap(carried);
        }
    }
    // ShrinkCrowns writes the values of a single tooth to entry 0, so the usual ones are put back
    // after each cut. Teeth that weren't cut yet are left for later.
    const auto usual = design.shrinks.find(0);
    const TCrownShrinkParams kept = usual == design.shrinks.end() ? TCrownShrinkParams() : usual->second;
    for (const int tooth : teeth)
        if (design.Mesh(Shrunk, tooth)) {
            if (Status cut = ShrinkCrowns(design.ShrinkOf(tooth), tooth)(design, job); !cut) return cut;
            design.shrinks[0] = kept;
        }
    return {};
}

// Closes the base and not the cut-back outside, so it gives the crown as it was before the cut.
// The design stays as it is.
Result<xPolyDataPtr> CrownWorkflow::CloseWhole(const CrownDesign& design, int tooth, float thickness, Job& job) {
    xPolyData* const outside = design.Mesh(ShrinkBase, tooth);
    if (!outside) return Fail(Failure::Kind::NotFound, QObject::tr("The crown is missing.").toStdString());
    return Close(design, tooth, outside, thickness, job).map([](crowns::FinishedCrown&& made) {
        return std::move(made.body);
    });
}

Act<CrownDesign> CrownWorkflow::FinishShrunkCrowns(const Role& body) {
    return [=](CrownDesign& design, Job& job) -> Status {
        // Crowns that were never cut, or lost their cut when their areas changed, are cut now with
        // their own values.
        for (const int tooth : With(design, ShrinkBase))
            if (!design.Mesh(Shrunk, tooth))
                if (Status cut = ShrinkCrowns(design.ShrinkOf(tooth), tooth)(design, job); !cut) return cut;
        const std::vector<int> teeth = With(design, Shrunk);
        design.thinnest.clear();
        design.remarks.clear();
        // Teeth with a bottom alone get an entry, as Close measures no wall on a pontic. The
        // entries have to exist before the loop, which looks them up with at().
        for (const int tooth : teeth)
            if (design.Mesh(Bottom, tooth)) design.thinnest[tooth];
        return MakeForEach(teeth, design, body, [&](int tooth) -> Result<xPolyDataPtr> {
            return Close(design, tooth, design.Mesh(Shrunk, tooth), ThicknessOf(design, tooth), job)
                .map([&](crowns::FinishedCrown&& made) {
                    if (design.Mesh(Bottom, tooth)) design.thinnest.at(tooth) = made.thinnest;
                    return std::move(made.body);
                });
        });
    };
}
