/*
 * Finds what is left of natural teeth around their cavities and fits crowns to it.
 * FindNaturalTeeth marks the teeth and their surroundings on the scan, separates them by these
 * marks and keeps each surface without its cavity, together with the border at its neck. FillTooth
 * then moves a crown onto such a surface and either continues the tooth's shape or, where a cusp
 * is lost, reaches for the bite. Margins and Prepared meshes have to exist before, as they are
 * read without a check.
 */
#include "VexelCAD/reconstructions/crowns/NaturalTooth.h"

#include <vtkTransform.h>

#include "VexelCAD/library/bottoms/ContinueTooth.h"
#include "VexelCAD/library/curves/registration/xIterativeClosestPointTransform.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/segmentation/ToothBorders.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/PlaceCrowns.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"

namespace {

using ml::vec3d;
using ml::vec3f;

/// The surface of the tooth that the cavity doesn't take.
MeshPtr WithoutCavity(xPolyData& scan, const ToothLabels& labels, int tooth, xPolyData& cavity) {
    constexpr float Beside = 0.05f;  // mm
    const auto points = scan.Points();
    const auto hollow = cavity.polygon_tree();
    std::vector<unsigned char> kept(points.size());
    // The search takes the squared distance, so 0.05 mm is passed as 0.0025. Points this close to
    // the cavity belong to it, although the scan labels them as tooth.
    for (std::size_t i = 0; i < points.size(); ++i)
        kept[i] = labels[i] == tooth && !hollow->closest(points[i], Beside * Beside);
    std::vector<unsigned char> triangles;
    // One dropped corner drops the triangle, as it would otherwise point to a vertex that the
    // subset doesn't have.
    for (const auto& [a, b, c] : scan.Triangles()) triangles.push_back(kept[a] && kept[b] && kept[c]);
    xPolyDataPtr crown = MakePolyData();
    ml::vtk::poly::subset_polys(&scan, crown.get(), ml::alg_r::mapping_from_mask(triangles),
                                ml::alg_r::mapping_from_mask(kept), false);
    return MeshPtr(std::move(crown));
}

/// Where none of the teeth is: beside them, deep below, and where the scan ends. Without these marks a tooth runs out
/// over gum and neighbours, which nobody has marked.
std::vector<ToothMark> MarkAround(const CrownDesign& design, float stroke) {
    constexpr float Beside = 9.5f, Deepest = 11, Far = 14;  // mm
    xPolyData& scan = *design.Mesh(Roles::Model);
    std::vector<unsigned char> ends(scan.Points().size());
    std::vector<std::pair<int, int>> rim;
    xMeshLibrary::BoundaryEdges(&scan, rim);
    for (const auto& [a, b] : rim) ends[a] = 1;
    struct Place {
        vec3f middle, up;
    };
    std::vector<Place> teeth;
    for (const int tooth : design.Crowned())
        teeth.push_back({vec3f(vec3d(design.Mesh(CrownWorkflow::Prepared, tooth)->GetPointsCenter())),
                         normalized(design.DirectionOf(tooth))});
    std::vector<ToothMark> marks;
    for (std::size_t i = 0; i < ends.size(); ++i) {
        const vec3f& p = scan.Points()[i];
        const auto isAway = [&](const Place& tooth) {
            // The distance is split along the tooth's axis. A point 12 mm below the middle is
            // away, and so is one 10 mm beside the axis, but one 5 mm beside and 3 mm below isn't.
            const float height = dot(p - tooth.middle, tooth.up);
            return height < -Deepest || length(p - tooth.middle - tooth.up * height) > Beside;
        };
        const auto isNear = [&](const Place& tooth) { return distance(p, tooth.middle) < Far; };
        // Points on the scan's rim are marked even close to a tooth. Others have to be away from
        // all teeth, or the marks of one tooth would cover its neighbour. Beyond 14 mm from every
        // tooth no marks are set. Label 0 stands for no tooth.
        if (std::ranges::any_of(teeth, isNear) && (ends[i] || std::ranges::all_of(teeth, isAway)))
            marks.push_back({0, p, stroke});
    }
    return marks;
}

/// Whether a cusp of a crown that lies on its tooth stands where nothing is left.
bool ReplacesCusp(xPolyData& crown, const NaturalTooth& natural, const vec3d& up) {
    constexpr float Near = 1.5f;  // mm
    const auto [middle, x, y, z] = ml::frame::upright(vec3d(crown.GetPointsCenter()), ml::normalized(up));
    const teeth::ToothPose pose{x, y, z, middle};
    // Landmarks are looked for in the tooth's own upright frame, so the pose is undone first, and
    // each cusp is put back through it before it is compared with the natural surface.
    const xPolyDataPtr upright = teeth::PlacedTooth(&crown, pose.Inverse());
    const auto tree = natural.crown->polygon_tree();
    return std::ranges::any_of(teeth::FindToothLandmarks(upright.get(), natural.tooth).cusps,
                               [&](const vec3d& cusp) { return !tree->closest(vec3f(pose(cusp)), Near * Near); });
}

}  // namespace

Result<std::vector<NaturalTooth>> FindNaturalTeeth(const CrownDesign& design, Job& job) {
    xPolyData* const scan = design.Mesh(Roles::Model);
    const auto separation = ToothSeparation::Make(scan, job);
    if (!separation) return tl::unexpected(separation.error());
    constexpr float Stroke = 0.5f;  // mm, around the margin and over the cavity, whose corners look like grooves
    std::vector<ToothMark> marks = MarkAround(design, Stroke);
    for (const int tooth : design.Crowned()) {
        const std::vector<vec3f>& margin = design.margins.at(tooth).points;
        for (std::size_t i = 0; i < margin.size(); i += 4) marks.push_back({tooth, margin[i], Stroke});
        const auto cavity = design.Mesh(CrownWorkflow::Prepared, tooth)->Points();
        // About 200 points of each cavity are enough: 1000 points give steps of 5. With 150 the
        // division gives 0, and without the lower limit of 1 the loop would never end.
        const std::size_t step = std::max<std::size_t>(1, cavity.size() / 200);
        for (std::size_t i = 0; i < cavity.size(); i += step) marks.push_back({tooth, cavity[i], Stroke});
    }
    const auto labels = separation->Separate(marks, job);
    if (!labels) return tl::unexpected(labels.error());
    std::vector<NaturalTooth> teeth;
    for (const int tooth : design.Crowned()) {
        xPolyData& cavity = *design.Mesh(CrownWorkflow::Prepared, tooth);
        NaturalTooth found{tooth, {}, WithoutCavity(*scan, *labels, tooth, cavity)};
        if (design.posts.count(tooth)) {
            // If more surface is left than the cavity has, the crown still stands and a post core
            // would replace it. Otherwise the tooth is passed over, so the result can hold fewer
            // teeth than are crowned.
            if (found.crown->HasPointsPolys() && found.crown->ComputeArea() > cavity.ComputeArea())
                return OfTooth(tooth,
                               {Failure::Kind::BadInput,
                                QT_TR_NOOP("A post core takes the place of the tooth's crown, which still stands "
                                           "around the cavity. Switch \"Post Core\" off.")});
            continue;
        }
        const std::vector<ToothBorder> borders = FindToothBorders(scan, *labels, tooth);
        // An open border means that the tooth isn't shown all round, and then there is no closed
        // neck to store.
        if (borders.empty() || !borders.front().closed || !found.crown->HasPointsPolys())
            return OfTooth(tooth, {Failure::Kind::BadInput,
                                   QT_TR_NOOP("The scan has to show the whole tooth around the cavity.")});
        found.neck = borders.front().points;
        teeth.push_back(std::move(found));
    }
    return teeth;
}

bool FitToTooth(xPolyData& crown, const NaturalTooth& natural) {
    constexpr double Farthest = 6, MostTurned = 60;  // mm, degrees
    vtkNew<xIterativeClosestPointTransform> fit;
    // The remaining surface is fitted to the crown, not the crown to it, because a part finds its
    // counterpart on the whole but not the other way round. The inverse of the result therefore
    // moves the crown.
    fit->SetSource(natural.crown.get());
    fit->SetTarget(&crown);
    fit->SetMeanDistanceMode(1);
    fit->SetWeightComputationMode(3);
    fit->SetDistanceLimit(5);
    fit->SetMaximumNumberOfIterations(150);
    fit->SetPercentageOfOutliers(0.3f);
    fit->SetCheckMeanDistance(1);
    fit->SetMaximumMeanDistance(0.005f);
    fit->Update();
    if (!fit->GetStatus()) return false;
    vtkNew<vtkTransform> move;
    move->SetMatrix(fit->GetMatrix());
    move->Inverse();
    const vec3d middle(crown.GetPointsCenter());
    // The shift is measured at the crown's middle. The matrix's own translation would also contain
    // the effect of turning about a distant origin.
    vec3d there;
    move->TransformPoint(middle.data(), there.data());
    double turn[4];
    move->GetOrientationWXYZ(turn);
    // A turn of 350 degrees is one of 10 the other way, so the smaller angle counts. A fit that
    // goes too far is given up before the crown is touched.
    if (distance(middle, there) > Farthest || std::min(turn[0], 360 - turn[0]) > MostTurned) return false;
    crown.TransformPoints(move, false);
    crown.ComputeNormals(false);
    return true;
}

void FillTooth(xPolyData& crown, const NaturalTooth& natural, const vec3d& up, xPolyData* bite) {
    // Without a fit the crown stays as it was, and nothing is reported. ReplacesCusp compares
    // positions, so it makes sense only after the crown has been moved.
    if (!FitToTooth(crown, natural)) return;
    // What is left doesn't tell how high lost cusps were. The other jaw does.
    if (ReplacesCusp(crown, natural, up))
        teeth::ReachBite(crown, up, bite);
    else
        crowns::ContinueTooth(crown, *natural.crown);
}
