/*
 * Checks that automatic positioning places an implant for tooth 46 within the space of that tooth
 * and clear of its neighbours, also when two of the given teeth are fused into one surface. The
 * fixture builds bone and teeth from a phantom, and the test may weld a pair before it asks for
 * the position. The result is then measured against the phantom's own tooth shapes, not against
 * the meshes that the positioning was given.
 */
#include <gtest/gtest.h>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelView/positioning/Geometry.h"
#include "VexelView/positioning/tests/patient.h"
#include "testing/phantom/anatomy.h"

using namespace positioning;

namespace {

/// A jaw with the tooth that is to be replaced and its neighbours; the bone has no sockets, as networks show it.
struct FullJaw : Patient {
    explicit FullJaw(int tooth) : Patient({tooth}) {
        const std::vector<int> around{tooth - 1, tooth, tooth + 1};
        input.bone = ToSurface(phantom::Head(Missing(around)).Bone(phantom::Jaw::Lower, 60'000));
        for (const int id : around) {
            const Surface part = ToSurface(whole.Tooth(id, 6'000));
            // Triangles of a part count its points from 0, so they are shifted by the points
            // gathered before: after 3000 points, (0, 1, 2) becomes (3000, 3001, 3002).
            const auto first = static_cast<long long>(input.teeth.points.size());
            input.teeth.points.insert(input.teeth.points.end(), part.points.begin(), part.points.end());
            for (const auto& [a, b, c] : part.triangles)
                input.teeth.triangles.push_back({a + first, b + first, c + first});
        }
    }

    /// Joins two teeth below the rim of the bone.
    void Join(int a, int b) {
        // Halfway between both necks, then 6 against the axis of `a`; the axis of `b` plays no
        // part.
        const Vec middle =
            (Vec(ToPoint(Truth(a).cervix)) + Vec(ToPoint(Truth(b).cervix))) / 2 - Vec(ToPoint(Truth(a).axis)) * 6;
        const xPolyDataPtr teeth = ToMesh(input.teeth), joint = MakeBall(20, 3.5f, ml::vec3f(middle));
        const auto [made, why] = xMeshLibrary::Boolean(teeth.get(), joint.get(), teeth.get(), nullptr, BooleanUnion,
                                                       false, {}, false, true, nullptr, true, 1);
        ASSERT_TRUE(made) << why.toStdString();
        input.teeth = FromPolyData(teeth.get());
    }
};

/// How near the implant comes to a tooth.
double DistanceTo(const phantom::ToothShape& tooth, const xImplantPosition& implant) {
    const Vec axis(implant.implantAxis);
    double least = 1e9;
    // Takes 51 places along the centre line and subtracts the radius from each distance, so a
    // negative result means overlap: 1 from the tooth at a width of 4 gives 1 - 2 = -1.
    for (int i = 0; i <= 50; ++i) {
        const Vec p = Vec(implant.apexPoint) + axis * (implant.implantHeight * i / 50);
        least = std::min(least, tooth.Distance(phantom::Vec(p.x, p.y, p.z)) - implant.implantWidth / 2);
    }
    return least;
}

TEST(Roots, AnImplantStandsInTheSocketOfItsToothAndNotInOthers) {
    // With 0 the teeth stay apart; with 45 that tooth is first welded to 46.
    for (const int joined : {0, 45}) {
        FullJaw patient(46);
        if (joined != 0) patient.Join(46, joined);
        const auto found = AutomaticPositioning(patient.input);
        ASSERT_TRUE(found) << found.error().text;
        const xImplantPosition& implant = found->front();
        ASSERT_TRUE(implant.IsPlaced()) << joined << implant.reason;
        EXPECT_GE(implant.implantWidth, 4) << joined;
        const phantom::Anatomy anatomy(Patient::Missing({}));
        for (const int neighbour : {45, 47}) EXPECT_GE(DistanceTo(*anatomy.Find(neighbour), implant), 0.5) << joined;
        EXPECT_LT(DistanceTo(*anatomy.Find(46), implant), 0);
    }
}

}  // namespace
