/*
 * Builds bone grafts on a computed block with sockets and on arch models, and measures them
 * instead of comparing them with stored meshes. The areas to cover are cut out with AreaAround,
 * and pattern holes are laid out on a flattened copy of the same area. Rays, volumes, counts of
 * points and triangles, and Meet against the bone then show whether a graft is smooth, closed,
 * clear of the bone and pierced as often as asked.
 */
#include <gtest/gtest.h>
#include <vtkImageData.h>
#include <vtkTransform.h>

#include "VexelCAD/library/grafts/BoneGraft.h"
#include "VexelCAD/library/grafts/tests/areas.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/tests/arch.h"

using ml::vec3d;

namespace {

// The head is built on the first call and kept for later ones. Its gaps must include 36, since the
// search result is dereferenced at once.
vec3f Crest() {
    static const phantom::Head head;
    return vec3f(std::ranges::find(head.Truth().gaps, 36, &phantom::GapTruth::fdi)->crest.data());
}

/// How many ways lead through a closed body.
long CountHoles(xPolyData* body) {
    // In a closed triangle mesh each edge belongs to two triangles, so points - edges + triangles
    // is points - triangles / 2, and that equals 2 * (regions - holes). A cube with 8 points and
    // 12 triangles gives 1 - (8 - 6) / 2 = 0. Open meshes or points that no triangle uses would
    // falsify the count.
    const long points = body->GetNumberOfPoints(), triangles = body->GetNumberOfPolys();
    return body->GetNumberOfRegions() - (points - triangles / 2) / 2;
}

/// With a flat top at 0 and two sockets in it that lean apart.
xPolyDataPtr MakeBoneWithSockets() {
    constexpr double Spacing = 0.4, Radius = 2, Depth = 7, Lean = 0.35;
    vtkNew<vtkImageData> field;
    field->SetDimensions(80, 80, 50);
    field->SetSpacing(Spacing, Spacing, Spacing);
    field->SetOrigin(-16, -16, -16);
    field->AllocateScalars(VTK_FLOAT, 1);
    auto* voxel = static_cast<float*>(field->GetScalarPointer());
    for (vtkIdType i = 0; i < field->GetNumberOfPoints(); ++i) {
        const vec3d p(field->GetPoint(i));
        // Negative inside the bone: a box 28 mm wide and 14 mm deep. The grid extends past it on
        // all sides, so its surface closes.
        double bone = std::max({std::abs(p.x) - 14, std::abs(p.y) - 14, p.z, -14 - p.z});
        for (const int side : {-1, 1}) {
            const vec3d mouth(2.8 * side, 0, 0), way = normalized(vec3d(Lean * side, 0, -1));
            // The axis starts 5 mm above the mouth, so the socket's rounded upper end lies outside
            // the bone. Below, it ends 7 mm along the way, which with the radius makes the socket
            // about 8.6 mm deep.
            const double along = std::clamp(dot(p - mouth, way), -5., Depth);
            // Taking the larger value cuts the socket out of the box, as Radius minus the distance
            // is positive within it.
            bone = std::max(bone, Radius - length(p - mouth - way * along));
        }
        *voxel++ = static_cast<float>(bone);
    }
    xPolyDataPtr bone = MakePolyData();
    xVolumeLibrary::MeshReconstruct(field, 0, bone.get(), xVolumeLibrary::Inside::Below);
    return bone;
}

}  // namespace

TEST(BoneGraft, GoesOnOverSocketsAndIsSmoothOutside) {
    const auto bone = MakeBoneWithSockets();
    constexpr float Radius = 8;
    const auto graft = MakeBoneGraft(bone.get(), {AreaAround(bone.get(), {}, Radius)}, {}, {});
    ASSERT_TRUE(graft) << graft.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(graft->get()));
    const auto outside = (*graft)->polygon_tree();
    const auto height = [&](double x, double y) {
        // The ray starts at 20 and has unit length, so a hit after 16.9 mm means a height of 3.1.
        // A miss counts as 0.
        const auto hit = outside->first_hit({vec3d(x, y, 20), vec3d(0, 0, -1)});
        return hit ? 20 - hit.t : 0;
    };
    // From the rim to the middle, without a ridge where the sides meet, nor a dent over a socket.
    EXPECT_NEAR(height(0, 0), 3.1, 0.2);
    EXPECT_NEAR(height(0, Radius - 1), 2.2, 0.2);
    // The angles cover about half a turn, and the first and last run over the two sockets.
    for (const double angle : {0., 0.8, 1.6, 2.4, 3.2}) {
        double before = height(0, 0);
        for (double r = 0.5; r < Radius - 1; r += 0.5) {
            const double here = height(r * std::cos(angle), r * std::sin(angle));
            EXPECT_NEAR(here, before, 0.25) << r << " mm along " << angle;
            before = here;
        }
    }
    EXPECT_GT(height(2.8, 0), 2.2);
    // Compares the middle with the mean of its neighbours 0.7 mm away, which a ridge would exceed.
    EXPECT_LT(height(0, 0) - (height(0.7, 0) + height(-0.7, 0)) / 2, 0.04);
    vtkNew<vtkTransform> lift;
    for (const double step : {0., 0.3, 1., 3., 6.}) {
        // The steps add up in the transform, so the graft is tried at 0, 0.3, 1.3, 4.3 and 10.3
        // mm. It has to come straight up although the sockets lean apart.
        lift->Translate(0, 0, step);
        const xPolyDataPtr lifted = MakePolyData();
        lifted->DeepCopy(graft->get());
        lifted->TransformPoints(lift, false);
        EXPECT_FALSE(Meet(lifted.get(), bone.get())) << "after another " << step << " mm";
    }
}

TEST(BoneGraft, LiesOnTheBoneAndHasEveryHoleOfItsPattern) {
    const auto bone = MakeArch({.triangles = 60'000, .closed = true});
    const auto area = AreaAround(bone.get(), Crest(), 4.5f);
    const auto plain = MakeBoneGraft(bone.get(), {area}, {}, {});
    ASSERT_TRUE(plain) << plain.error().text;
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(plain->get()));
    EXPECT_EQ((*plain)->GetNumberOfRegions(), 1);
    EXPECT_EQ(CountHoles(plain->get()), 0);
    EXPECT_FALSE(Meet(plain->get(), bone.get()));

    // The patch takes its surface over, and the area is still needed for the grafts below.
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(area.get());
    const auto patch = FlatPatch::On(std::move(copy));
    ASSERT_TRUE(patch);
    for (const auto type : {xMeshPattern::PatternType::Circle, xMeshPattern::PatternType::Square}) {
        const auto holes = xMeshPattern(patch).GetHoles({.type = type, .shapeSize = 0.5f, .turn = 0.5f});
        // Keeps the checks below from passing on a pattern that is nearly empty.
        ASSERT_GT(holes.size(), 4u);
        const auto graft = MakeBoneGraft(bone.get(), {area}, {}, holes);
        ASSERT_TRUE(graft) << graft.error().text;
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(graft->get()));
        EXPECT_EQ(CountHoles(graft->get()), static_cast<long>(holes.size()));
        // Cross-section times a thickness of 2.8 mm: about 2.2 cubic mm for a circle of radius 0.5
        // and 2.8 for a square of side 1.
        const double hole = (type == xMeshPattern::PatternType::Circle ? M_PI : 4) * 0.5 * 0.5 * 2.8;
        const double taken = (*plain)->ComputeVolume() - (*graft)->ComputeVolume();
        EXPECT_NEAR(taken, hole * static_cast<double>(holes.size()), 0.2 * taken);
    }
}

TEST(BoneGraft, CoversTheLargerPartOfASurfaceToo) {
    const auto bone = MakeArch({.triangles = 60'000});
    // On a nearly flat surface the area is about (4 / 5)², or 64 %, of the piece.
    const auto piece = AreaAround(bone.get(), Crest(), 5), area = AreaAround(piece.get(), Crest(), 4);
    ASSERT_GT(area->ComputeArea(), piece->ComputeArea() / 2);
    const auto graft = MakeBoneGraft(piece.get(), {area}, {}, {});
    ASSERT_TRUE(graft) << graft.error().text;
    // Asks for a mean thickness above 1.5 mm, which a graft on the narrow remainder of the piece
    // would hardly reach.
    EXPECT_GT((*graft)->ComputeVolume(), area->ComputeArea() * 1.5);
    EXPECT_FALSE(MakeBoneGraft(piece.get(), {}, {}, {}));
}
