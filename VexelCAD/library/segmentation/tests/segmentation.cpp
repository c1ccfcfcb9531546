/*
 * Tests separation, painting and border strokes on made-up surfaces whose right answer is known.
 * The jaws come from a phantom head, with one click per crown and true labels taken from the whole
 * teeth; the strokes are drawn on a flat plate with a round tooth. The results are compared as
 * shares of points, at single places, and by the crowns cut out with them.
 */
#include <gtest/gtest.h>

#include <vtkTransform.h>

#include <map>

#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/segmentation/ExtractCrown.h"
#include "VexelCAD/library/segmentation/ToothBorders.h"

using ml::vec3f;

namespace {

struct Jaw {
    xPolyDataPtr scan;
    std::vector<ToothMark> clicks;  ///< one on the middle of each crown
    ToothLabels truth;
};

Jaw MakeJaw(phantom::Jaw side, const phantom::ScanOptions& options) {
    const phantom::Head head;
    Jaw jaw{ToMesh(head.Scan(options)), {}, {}};
    const auto points = jaw.scan->Points();
    // Shrinks with each tooth that comes closer, so a point ends up with the nearest tooth within
    // 0.08 of it, whatever their order. The others keep 0, the gingiva.
    std::vector<float> nearest(points.size(), 0.08f);
    jaw.truth.resize(points.size());
    for (const phantom::ToothTruth& tooth : head.Truth().teeth) {
        if ((tooth.fdi < 30) != (side == phantom::Jaw::Upper)) continue;
        const vec3f top = vec3f(tooth.cervix.data()) + vec3f(tooth.axis.data()) * static_cast<float>(tooth.crownHeight);
        jaw.clicks.push_back({tooth.fdi, jaw.scan->polygon_tree()->closest(top).point, 0});
        const xPolyDataPtr whole = ToMesh(head.Tooth(tooth.fdi));
        for (std::size_t i = 0; i < points.size(); ++i)
            if (const auto on = whole->polygon_tree()->closest(points[i], nearest[i] * nearest[i]))
                nearest[i] = std::sqrt(on.distance2), jaw.truth[i] = static_cast<unsigned char>(tooth.fdi);
    }
    return jaw;
}

/// For each tooth how well two sets of points agree, from 0 to 1.
std::map<int, double> Agreement(const ToothLabels& a, const ToothLabels& b) {
    // First the points of the label in both sets together, then twice those they share. With 100
    // and 80 points, 72 of them shared, the agreement is 144 / 180 = 0.8. An entry exists only
    // once a point was counted, so the division is never by 0.
    std::map<int, std::array<double, 2>> counts;
    for (std::size_t i = 0; i < a.size(); ++i) {
        ++counts[a[i]][0], ++counts[b[i]][0];
        if (a[i] == b[i]) counts[a[i]][1] += 2;
    }
    std::map<int, double> agreement;
    for (const auto& [tooth, count] : counts) agreement[tooth] = count[1] / count[0];
    return agreement;
}

}  // namespace

TEST(Segmentation, SeparatesAllTeethByOneClickEach) {
    for (const phantom::ScanOptions& options :
         {phantom::ScanOptions{.triangles = 100'000},
          {.jaw = phantom::Jaw::Upper, .triangles = 60'000, .holes = 3, .loosePieces = 2, .noise = 0.02}}) {
        Jaw jaw = MakeJaw(options.jaw, options);
        const vtkNew<vtkTransform> turned;
        // Turned askew, so that the separation can't rely on the jaw lying along the axes. The
        // clicks have to turn along to stay on their crowns.
        turned->RotateWXYZ(50, 1, 2, 0.5);
        jaw.scan->TransformPoints(turned, false);
        for (ToothMark& click : jaw.clicks) turned->TransformPoint(click.place.data(), click.place.data());
        const auto separation = ToothSeparation::Make(jaw.scan.get());
        ASSERT_TRUE(separation);
        const auto labels = separation->Separate(jaw.clicks);
        ASSERT_TRUE(labels);
        // Between narrow incisors the gingiva reaches up, and it isn't theirs.
        for (const auto& [tooth, agreement] : Agreement(*labels, jaw.truth))
            EXPECT_GT(agreement, tooth && tooth % 10 < 3 && options.noise == 0 ? 0.91 : 0.75) << tooth;
        for (const ToothMark& click : jaw.clicks) {
            const auto crown = ExtractCrown(jaw.scan.get(), *labels, click.tooth);
            ASSERT_TRUE(crown) << click.tooth << ": " << crown.error().text;
            // Asked before the volume, which means something only for a closed surface.
            EXPECT_TRUE(ml::topology::is_closed((*crown)->Triangles(), *(*crown)->point_poly_connectivity()));
            EXPECT_GT((*crown)->ComputeVolume(), 40) << click.tooth;
            EXPECT_LT((*crown)->ComputeVolume(), 900) << click.tooth;
        }
        EXPECT_TRUE(ExtractGingiva(jaw.scan.get(), *labels));
    }
}

TEST(Segmentation, TakesWhatIsPainted) {
    Jaw jaw = MakeJaw(phantom::Jaw::Lower, {.triangles = 60'000});
    const auto separation = ToothSeparation::Make(jaw.scan.get());
    ASSERT_TRUE(separation);
    const std::size_t at = jaw.scan->point_tree()->closest(jaw.clicks[4].place).id;  // on the crown of 35
    const int tooth = jaw.clicks[4].tooth;
    EXPECT_EQ(separation->Separate(jaw.clicks)->at(at), tooth);
    // Gingiva painted with a radius of 1 on the very place of the click. It comes later in the
    // list, so it overrules the click there.
    jaw.clicks.push_back({0, jaw.clicks[4].place, 1});
    EXPECT_EQ(separation->Separate(jaw.clicks)->at(at), 0);
    EXPECT_EQ(*separation->Separate({}), ToothLabels(jaw.truth.size()));
    EXPECT_FALSE(ToothSeparation::Make(MakePolyData().get()));
}

TEST(Segmentation, LeadsABorderAlongAStroke) {
    // A plate whose middle is the tooth.
    constexpr int side = 81;
    constexpr float step = 0.25f;
    phantom::Mesh plate;
    for (unsigned y = 0; y < side; ++y)
        for (unsigned x = 0; x < side; ++x) {
            // 80 steps of 0.25 span 20 mm, from -10 to 10, with a point in the very middle. The
            // first row and column only add points; every other point closes the square before it
            // with two triangles.
            plate.points.push_back({x * step - 10, y * step - 10, 0});
            if (x == 0 || y == 0) continue;
            const unsigned i = y * side + x;
            plate.triangles.push_back({i - side - 1, i - side, i});
            plate.triangles.push_back({i - side - 1, i, i - 1});
        }
    const xPolyDataPtr scan = ToMesh(plate);
    ToothLabels labels;
    for (const vec3f& p : scan->Points()) labels.push_back(length(p) < 4 ? 11 : 0);
    const auto label = [&](float x, float y) { return labels[scan->point_tree()->closest({x, y, 0}).id]; };
    const auto stroke = [&](float x) {
        std::vector<vec3f> line;
        for (float y = -2; y <= 2; y += 0.1f) line.push_back({x, y, 0});
        // Both ends lie on the old border, a circle of radius 4: at y = -2 the distance from the
        // middle is the root of 3.46² + 2², about 4. The line between them bulges out to x.
        line.front().x = line.back().x = 3.46f;
        return line;
    };
    ASSERT_TRUE(RedrawToothBorder(scan.get(), labels, 11, stroke(6)));
    EXPECT_EQ(label(5.5f, 0), 11);
    EXPECT_EQ(label(6.5f, 0), 0);
    EXPECT_EQ(label(-3.5f, 0), 11);
    // About 2 mm outside the border, so Pull takes along at least 2 mm of it to both sides. That
    // makes a wedge with its tip at -6, which holds -5 but leaves the surface at (0, 5) alone.
    ASSERT_TRUE(RedrawToothBorder(scan.get(), labels, 11, std::vector<vec3f>{{-6, 0, 0}}));  // a click
    EXPECT_EQ(label(-5, 0), 11);
    EXPECT_EQ(label(0, 5), 0);
    EXPECT_FALSE(RedrawToothBorder(scan.get(), labels, 12, stroke(2)));
    // 100 labels for 81 * 81 = 6561 points: FindToothInside returns nothing, so no border is found
    // and the stroke fails before a label is touched.
    labels.resize(100, 11);  // as when the scan was edited since
    EXPECT_FALSE(RedrawToothBorder(scan.get(), labels, 11, stroke(2)));
    EXPECT_FALSE(ExtractCrown(scan.get(), labels, 11));
    EXPECT_FALSE(ExtractGingiva(scan.get(), labels));
}
