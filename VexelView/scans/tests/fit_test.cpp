/*
 * Checks the fits that bring a scanned surface into the frame of a CT, on computed heads whose
 * teeth lie at known places. FitPoints turns pairs of places into a rough move, FitSurface starts
 * from that move and refines it on the volume, and FindSurface gets no start at all. A scan is
 * mostly moved away by a known motion first, so that a right fit is the inverse of it. Refusals
 * are tested as much as successes: too few points, a mirrored set, a jaw of another size, a head
 * without teeth, another patient. The last test fits a prosthesis by its markers, in volumes
 * filled voxel by voxel.
 */
#include <gtest/gtest.h>

#include <random>

#include "VexelCAD/library/curves/registration/move.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/ItemMesh.h"
#include "VexelView/scans/DoubleScan.h"
#include "VexelView/scans/SurfaceSteps.h"
#include "VexelView/window/tests/openwindow.h"

using ml::vec3d;
using ml::vec3f;
using namespace scanfit;

namespace {

// The matrix is stored row by row, with the shift at the end of each of the first three rows, so a
// point is turned first and shifted afterwards.
Matrix Motion(const vec3d& axis, double degrees, const vec3d& shift) {
    Matrix move = Turn(axis, degrees);
    move[3] = shift.x, move[7] = shift.y, move[11] = shift.z;
    return move;
}
// The point goes through single precision on its way, so the limits in the tests can't be as tight
// as doubles would allow.
vec3d Moved(const Matrix& m, const vec3d& p) {
    return vec3d(ml::registration::MovePoint(m, vec3f(p)));
}

// Built on the first call and then shared, so all tests that use it speak of the same teeth.
const phantom::Head& Patient() {
    static const phantom::Head head;
    return head;
}

/// Tips of teeth all along the lower arch.
std::vector<vec3d> Tips() {
    std::vector<vec3d> tips;
    // The order of these numbers is the order of the tips, and a tooth that the head lacks is left
    // out without a word.
    for (const int fdi : {37, 34, 31, 43, 47})
        for (const auto& tooth : Patient().Truth().teeth)
            if (tooth.fdi == fdi) tips.emplace_back(tooth.tip.data());
    return tips;
}

}  // namespace

TEST(ScanFit, RefusesPointsThatCantTellThePlace) {
    // The four points don't lie in one plane. That matters for the mirror image below: points of
    // one plane could be brought onto their mirror image by a turn, and the refusal would be
    // wrong.
    const std::vector<vec3d> arch{{-20, 30, 0}, {20, 30, 1}, {0, 0, 3}, {10, 8, 15}};
    const Matrix move = Motion({1, 2, 3}, 130, {40, -7, 12});
    // Makes the first `count` true pairs and lets `change` spoil each one; the index tells it
    // which pair it has.
    const auto pairs = [&](std::size_t count, auto change) {
        std::vector<Pair> made;
        for (std::size_t i = 0; i < count; ++i) made.push_back(change(i, Pair{arch[i], Moved(move, arch[i])}));
        return made;
    };
    const auto same = [](std::size_t, const Pair& pair) { return pair; };
    const auto fit = FitPoints(pairs(4, same));
    ASSERT_TRUE(fit);
    EXPECT_LT(fit->Residual, 1e-4);
    // A place that is not among the pairs shows that the whole motion is right, not just its
    // effect on the marked points.
    EXPECT_LT(distance(Moved(fit->Move, {5, 5, 5}), Moved(move, {5, 5, 5})), 1e-3);

    // Two pairs leave the turn about the line through them open.
    EXPECT_FALSE(FitPoints(pairs(2, same)));
    // Both sides are evenly spaced by 10 on a straight line, so a motion fits them exactly, yet
    // the turn about that line stays unknown. A small residual alone is therefore no reason to
    // accept.
    EXPECT_FALSE(FitPoints(pairs(4, [](std::size_t i, const Pair&) {
        return Pair{{double(10 * i), 0, 0}, {0, double(10 * i), 0}};
    }))) << "on a line";
    EXPECT_FALSE(FitPoints(pairs(4, [](std::size_t, const Pair& pair) {
        return Pair{pair.Scan, {-pair.Ct.x, pair.Ct.y, pair.Ct.z}};
    }))) << "a mirror image";
    // Only index 1 is off, by 12 along y. The message counts from one, as users do, and has to
    // name it as point 2.
    const auto wrong = FitPoints(pairs(4, [](std::size_t i, const Pair& pair) {
        return Pair{pair.Scan, pair.Ct + vec3d(0, i == 1 ? 12 : 0, 0)};
    }));
    ASSERT_FALSE(wrong);
    EXPECT_NE(wrong.error().text.find("point 2"), std::string::npos) << wrong.error().text;
}

TEST(ScanFit, FindsTheTeethInTheCt) {
    // 300 voxels of 0.3 mm make 90 mm across, and 200 make 60 mm in height.
    const auto volume = TRawData::Create(SourceOf(Patient().Volume({300, 300, 200}, 0.3)));
    ASSERT_TRUE(volume);
    phantom::ScanOptions options;
    options.triangles = 60'000;
    const phantom::Mesh scan = Patient().Scan(options);
    const Matrix away = Motion({1, -2, 0.5}, 75, {30, -60, 15});
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : scan.points) points.emplace_back(Moved(away, vec3d(p.data())));
    // The second pass swaps two corners of each triangle, which turns its normal round. A fit that
    // starts from marked points must work with either winding; the search without a start is only
    // asked for the first.
    for (const bool insideOut : {false, true}) {
        triangles.clear();
        for (const auto& [a, b, c] : scan.triangles)
            triangles.push_back(insideOut ? ml::triangle_ids{a, c, b} : ml::triangle_ids{a, b, c});
        const ItemMesh mesh(points, triangles);
        if (!insideOut) {
            const auto found = FindSurface(mesh, **volume);
            ASSERT_TRUE(found) << found.error().text;
            EXPECT_LT(distance(Moved(found->Move, vec3d(points[0])), vec3d(scan.points[0].data())), 0.2);
        }
        // Seeded anew in each pass, so both windings get the same sequence of random offsets and a
        // failure can be repeated.
        std::mt19937 random(3);
        std::uniform_real_distribution<double> off(-0.57, 0.57);  // a millimetre from corner to corner
        for (int attempt = 0; attempt < 5; ++attempt) {
            std::vector<Pair> pairs;
            std::vector<vec3d> centres;
            for (const vec3d& tip : Tips()) {
                // The scan side is exact and only the CT side is off, by up to 0.57 on each axis
                // and so at most 0.57 * sqrt(3), about 0.99 mm, from the tip.
                pairs.push_back({Moved(away, tip), tip + vec3d(off(random), off(random), off(random))});
                centres.push_back(pairs.back().Scan);
            }
            const auto rough = FitPoints(pairs);
            ASSERT_TRUE(rough) << rough.error().text;
            const auto fine = FitSurface(mesh, centres, 5, **volume, rough->Move);
            ASSERT_TRUE(fine) << fine.error().text;
            double worst = 0;
            for (std::size_t i = 0; i < points.size(); ++i) {
                const vec3d truth(scan.points[i].data());
                worst = std::max(worst, distance(Moved(fine->Move, vec3d(points[i])), truth));
            }
            EXPECT_LT(fine->Residual, 0.2);
        }
    }
    // Far from the teeth there is nothing to fit to.
    const ItemMesh mesh(points, triangles);
    // The start has no turn and a shift of 500 mm, far beyond a volume of 90 mm, so there is an
    // error to return instead of a move.
    EXPECT_FALSE(FitSurface(mesh, {Moved(away, Tips()[0])}, 5, **volume, Motion({1, 0, 0}, 0, {500, 0, 0})));
}

TEST(ScanFit, FindsTeethBesideMetalAndNothingWithoutTeeth) {
    phantom::HeadOptions metal, toothless;
    metal.metalCrowns = {16, 15, 26, 44, 45, 35};
    toothless.edentulous = true;
    const auto volumeOf = [](const phantom::HeadOptions& options) {
        return std::move(*TRawData::Create(SourceOf(phantom::Head(options).Volume({220, 220, 150}, 0.4))));
    };
    phantom::ScanOptions options;
    options.triangles = 60'000;
    const phantom::Mesh scan = phantom::Head(metal).Scan(options);
    const Matrix away = Motion({1, -2, 0.5}, 75, {30, -60, 15});
    // Scales about the zero point before the motion. With 1.03 a width of 60 mm becomes 61.8 mm,
    // which no turn and shift can undo.
    const auto moved = [&](double size) {
        std::vector<vec3f> points;
        std::vector<ml::triangle_ids> triangles;
        for (const auto& p : scan.points) points.emplace_back(Moved(away, vec3d(p.data()) * size));
        for (const auto& [a, b, c] : scan.triangles) triangles.push_back({a, b, c});
        return ItemMesh(points, triangles);
    };
    const ItemMesh mesh = moved(1);
    const auto ct = volumeOf(metal);
    const auto found = FindSurface(mesh, *ct);
    ASSERT_TRUE(found) << found.error().text;
    // Each hundredth vertex is enough for a rigid move, and the assertion ends the test at the
    // first bad one instead of reporting hundreds.
    for (std::size_t i = 0; i < scan.points.size(); i += 100)
        ASSERT_LT(distance(Moved(found->Move, vec3d(mesh.Points()[i])), vec3d(scan.points[i].data())), 0.15);
    EXPECT_FALSE(FindSurface(moved(1.03), *ct)) << "a larger jaw";
    EXPECT_FALSE(FindSurface(mesh, *volumeOf(toothless)));
}

TEST(ScanFit, TellsAnotherPatientAlsoInACoarseCt) {
    phantom::HeadOptions other;
    other.seed = 3;
    other.varied = true;
    const phantom::Head heads[] = {phantom::Head(), phantom::Head(other)};
    phantom::ScanOptions options;
    options.triangles = 60'000;
    const phantom::Mesh scan = heads[0].Scan(options);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : scan.points) points.emplace_back(vec3d(p.data()));
    for (const auto& [a, b, c] : scan.triangles) triangles.push_back({a, b, c});
    // Only for teeth that the head has, since the result of the search is read straight away.
    const auto placeOf = [](const phantom::Head& head, int fdi) {
        const auto& teeth = head.Truth().teeth;
        return vec3d(std::ranges::find_if(teeth, [&](const auto& one) { return one.fdi == fdi; })->tip.data());
    };
    // The same 90 x 90 x 60 mm are covered at both sizes: 300 x 300 x 200 voxels at 0.3 and 120 x
    // 120 x 80 at 0.75.
    for (const double voxel : {0.3, 0.75})
        for (const phantom::Head& head : heads) {
            const int across = int(90 / voxel), high = int(60 / voxel);
            const auto volume = TRawData::Create(SourceOf(head.Volume({across, across, high}, voxel)));
            ASSERT_TRUE(volume);
            std::vector<Pair> pairs;
            // Pairs the same tooth of the scanned head and of the head in the CT. For the other
            // patient the tips differ, but the rough fit still has to succeed, so that it's the
            // surface that tells them apart.
            for (const int fdi : {37, 34, 31, 43, 47}) pairs.push_back({placeOf(heads[0], fdi), placeOf(head, fdi)});
            const auto rough = FitPoints(pairs);
            ASSERT_TRUE(rough) << rough.error().text;
            const auto fit = FitSurface(ItemMesh(points, triangles), {}, 0, **volume, rough->Move);
            // Compares addresses, so the loop must go over the heads by reference; a copy would
            // never count as the same.
            const bool same = &head == &heads[0];
            EXPECT_TRUE(fit || !same);
            // For the same patient a fit within the limit is required. For the other one it may
            // fail or come out too misshapen, and either will do. The limit is asked of the
            // volume, as it may differ with the voxels.
            EXPECT_EQ(fit && fit->Misshape <= AlikeWithin(**volume), same) << voxel;
        }
}

TEST(DoubleScan, BringsAProsthesisToWhereItsMarkersAre) {
    const std::vector<vec3d> markers{{-16, -5, 1}, {-4, 4, -1}, {6, -3, 2}, {17, 5, 0}};
    const vec3d worn(7, 12, -9);
    // Alone, the prosthesis is a plate with markers in air; worn, only the markers stand out from
    // a background of 0, shifted by `worn`. The marker at (6, -3, 2) is then found at (13, 9, -7).
    const auto scan = [&](bool alone) {
        phantom::Volume volume;
        volume.grid = {{120, 80, 70}, {0.5, 0.5, 0.5}, {0, 0, 0}};
        // The voxels are appended with i running fastest, then j, then k, so the loops can't
        // change places.
        for (int k = 0; k < 70; ++k) {
            for (int j = 0; j < 80; ++j) {
                for (int i = 0; i < 120; ++i) {
                    const vec3d p = vec3d(volume.grid.At(i, j, k).data()) - (alone ? vec3d() : worn);
                    double value = alone ? -1000 : 0;
                    // A plate of 40 x 16 x 8 mm, which can't be told from flesh.
                    if (alone && std::abs(p.x) < 20 && std::abs(p.y) < 8 && std::abs(p.z) < 4) value = 100;
                    // Comes after the plate, so that a marker replaces its value. With a radius of
                    // 1.2 all four stay inside the plate, and the bounds checked below are those
                    // of the plate alone.
                    for (const vec3d& marker : markers)
                        if (distance(p, marker) < 1.2) value = 3000;
                    volume.voxels.push_back(std::int16_t(value));
                }
            }
        }
        return std::move(*TRawData::Create(SourceOf(volume)));
    };
    const auto prosthesis = doublescan::Read(*scan(true), Job::Silent());
    ASSERT_TRUE(prosthesis) << prosthesis.error().text;
    EXPECT_EQ(prosthesis->Markers.size(), 4u);
    const ml::box3f& box = prosthesis->Surface.Mesh->Bounds();
    EXPECT_LT(distance(vec3d(box.max - box.min), vec3d(40, 16, 8)), 0.6);

    const auto patient = scan(false);
    const auto fit = doublescan::FitMarkers(prosthesis->Markers, *patient);
    ASSERT_TRUE(fit) << fit.error().text;
    EXPECT_EQ(fit->Markers, 4);
    // The fitted move starts from the surface's middle as zero point, so that point has to land at
    // the middle plus the shift.
    EXPECT_LT(distance(Moved(fit->Move, {}), vec3d(prosthesis->Surface.Middle.v) + worn), 0.1);
    EXPECT_FALSE(doublescan::FitMarkers({prosthesis->Markers[0], prosthesis->Markers[1]}, *patient));
}
