/*
 * Checks FindGumLine on a phantom patient, with whole and worn teeth and with the scan turned in
 * space. Each case scans one jaw, separates its teeth from one click per tooth and asks for the
 * line of each tooth that isn't skipped. The lines are turned back before FindError compares them
 * with the unturned scan in the tooth's own frame.
 */
#include <gtest/gtest.h>

#include <vtkTransform.h>

#include <map>

#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/thimbles/Neck.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// Built once on first use, as both the scans and the true teeth come from it. In FDI numbers the
// missing ones are the third molars.
const phantom::Head& Patient() {
    static const phantom::Head head([] {
        phantom::HeadOptions options;
        options.missing = {18, 28, 38, 48};
        return options;
    }());
    return head;
}

// Puts the origin at the cervix and z along the axis, so z is the height above the neck wherever
// this frame is used.
ml::frame FrameOf(const phantom::ToothTruth& tooth) {
    return ml::frame::upright(vec3d(tooth.cervix.data()), vec3d(tooth.axis.data()));
}

/// A patient who has ground his teeth down to half of their height.
void Wear(xPolyData& scan, const std::vector<phantom::ToothTruth>& teeth) {
    constexpr double Left = 4;
    for (vec3f& p : scan.Points())
        for (const phantom::ToothTruth& tooth : teeth) {
            const vec3d own = FrameOf(tooth).In(p);
            // Heights above the limit shrink to a tenth, so 9 mm becomes 4.5, and the mesh keeps
            // its triangles.
            if (own.z > Left && std::hypot(own.x, own.y) < tooth.width)
                p = FrameOf(tooth).Out({own.x, own.y, Left + 0.1 * (own.z - Left)});
        }
    scan.PointsModified();
}

/// How far the line is above or below where the gum is seen to begin, on the mean.
double FindError(xPolyData& scan, const phantom::ToothTruth& tooth, const std::vector<vec3f>& line) {
    constexpr int Bins = 24;
    constexpr double Open = 1.5;  // above the neck: there a neighbour hides it
    constexpr float On = 0.03f;
    const xPolyDataPtr whole = ToMesh(Patient().Tooth(tooth.fdi));
    const ml::frame frame = FrameOf(tooth);
    // Bins are 15 degrees wide. The added turn keeps the value positive, because the cast cuts
    // towards zero and would merge the bins on both sides of angle 0.
    const auto bin = [&](const vec3d& p) { return int((std::atan2(p.y, p.x) / (2 * M_PI) + 1) * Bins) % Bins; };
    std::map<int, double> gum;
    // The lowest scan point that lies on the true tooth marks the gum in its bin.
    for (const vec3f& p : scan.Points())
        if (whole->polygon_tree()->closest(p, On * On)) {
            const vec3d own = frame.In(p);
            double& low = gum.try_emplace(bin(own), own.z).first->second;
            low = std::min(low, own.z);
        }
    double error = 0, count = 0;
    for (const vec3f& p : line) {
        const vec3d own = frame.In(p);
        if (const auto seen = gum.find(bin(own)); seen != gum.end() && seen->second < Open)
            error += std::abs(own.z - seen->second), ++count;
    }
    // Without anything to compare, the value is far above the limit, so an empty line can't pass.
    return count > 0 ? error / count : 99;
}

}  // namespace

TEST(Necks, AreFoundOnAllTeethHoweverThePatientLies) {
    for (const auto& [side, isWorn, turn] : {std::tuple(phantom::Jaw::Lower, false, 0.),
                                             {phantom::Jaw::Upper, false, 0.},
                                             {phantom::Jaw::Lower, true, 50.}}) {
        std::vector<phantom::ToothTruth> teeth = Patient().Truth().teeth;
        std::erase_if(teeth, [&](const auto& tooth) { return (tooth.fdi < 30) != (side == phantom::Jaw::Upper); });
        const xPolyDataPtr scan = ToMesh(Patient().Scan({.jaw = side, .triangles = 100'000})), turned = MakePolyData();
        // Has to come before the copy, so that both meshes differ only by the turn.
        if (isWorn) Wear(*scan, teeth);
        turned->DeepCopy(scan.get());
        const vtkNew<vtkTransform> there;
        there->RotateWXYZ(turn, 1, 2, 0.5);
        turned->TransformPoints(there, false);
        std::vector<ToothMark> clicks;
        for (const phantom::ToothTruth& tooth : teeth) {
            const double high = isWorn ? 4 : tooth.crownHeight;
            // Looked up on the unturned scan, where the tooth's frame holds, and turned
            // afterwards.
            vec3f top = scan->polygon_tree()->closest(FrameOf(tooth).Out({0, 0, high})).point;
            there->TransformPoint(top.data(), top.data());
            clicks.push_back({tooth.fdi, top, 0});
        }
        const auto labels = ToothSeparation::Make(turned.get())->Separate(clicks);
        ASSERT_TRUE(labels);
        vec3d up(0, 0, side == phantom::Jaw::Lower ? 1 : -1);
        there->TransformVector(up.data(), up.data());
        for (const phantom::ToothTruth& tooth : teeth) {
            if (isWorn && tooth.fdi % 10 < 3) continue;  // hardly anything is left of them between their neighbours
            SCOPED_TRACE(std::to_string(tooth.fdi) + (isWorn ? " worn" : ""));
            auto line = thimbles::FindGumLine(turned.get(), *labels, tooth.fdi, up);
            // Doesn't end the test, so the remaining teeth are still checked.
            if (!line) ADD_FAILURE() << line.error().text;
            if (!line) continue;
            for (vec3f& p : *line) there->GetLinearInverse()->TransformPoint(p.data(), p.data());
            EXPECT_LT(FindError(*scan, tooth, *line), 0.7);
        }
    }
}
