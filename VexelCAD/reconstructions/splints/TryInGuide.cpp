/*
 * Builds a guide for each jaw: a base over the blocked-out jaw, a wall that rises from it to a
 * plane between the jaws, and landmarks and strips in the finished body. Ridge and plane aren't
 * stored but worked out when needed, from the landmarks, `planeShift` and `turnedPlane`; the acts
 * that reshape the wall empty or replace `wallCurves` and then call MakeWall. StandOnWall unites
 * wall and plate, so later steps need it done. Landmarks are joined before strips are cut, and
 * LayBack comes last, since it undoes the moves gathered in `placed`.
 */
#include "VexelCAD/reconstructions/splints/TryInGuide.h"

#include <vtkLandmarkTransform.h>

#include <numbers>

#include "VexelCAD/catalogues/GeometricPrimitive.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/dentures/ReferenceWall.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/milling/MillingCut.h"
#include "VexelCAD/library/teeth/ArchShape.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/dentures/DentureFiles.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"

using namespace TryInGuide;
using DentureWorkflow::Base, DentureWorkflow::Plate;
using ml::vec3d;
using SetupWorkflow::Body, SetupWorkflow::Gum, SetupWorkflow::OtherJaw;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

/// A plane between the jaws.
struct Plane {
    vec3d place, up;
};

/// Half way between the ridges, as they lie in the bite. Gum behind them, which may nearly meet, doesn't count.
Plane FindPlane(const TryInDesign& design) {
    // A plane that has been set is kept as two points, its place and one a step along its normal.
    // `planeShift` isn't in them but added here, so the height can still be changed afterwards;
    // TurnWalls and MoveJaw take it off before they store.
    if (const auto& turned = design.turnedPlane; turned.size() == 2) {
        const vec3d place(turned[0]), up = normalized(vec3d(turned[1]) - place);
        return {place + up * design.planeShift, up};
    }
    const vec3d own = normalized(design.up);
    // From here on both jaws have to be in the design.
    xPolyData &jaw = *design.Mesh(Roles::Model), &other = *design.Mesh(OtherJaw);
    // The jaws face each other, so taking one direction off the other gives the mean of both. The
    // sign is turned for the upper jaw, so that both designs get an `up` from the lower jaw to the
    // upper one, and the same `planeShift` moves both planes the same way.
    const vec3d across = normalized(FindBiteDirection(&jaw, own) - FindBiteDirection(&other, -own)),
                up = design.jaw == xDocument::Maxilla ? -across : across;
    const auto middleOf = [&up](xPolyData& one, const vec3d& out) {
        std::vector<vec3d> ridge = FindArch(&one, out);
        if (ridge.empty()) return vec3d(one.GetPointsCenter());
        // The median by height, which a few stray points don't pull away. Of heights 1, 2, 3, 4
        // and 9 it takes 3, where the mean would be 3.8. With an even number it is the upper one
        // of the middle two.
        const auto half = ridge.begin() + static_cast<long>(ridge.size() / 2);
        std::ranges::nth_element(ridge, half, {}, [&up](const vec3d& p) { return dot(p, up); });
        return *half;
    };
    const vec3d middle = (middleOf(jaw, own) + middleOf(other, -own)) / 2.;
    return {middle + up * design.planeShift, up};
}

/// From the patient's right to his left.
std::vector<int> LandmarksOf(int jaw) {
    // The order matters: CheckLandmarks takes the first and the last as the ends of the row and
    // the third as its front.
    return jaw == xDocument::Maxilla ? std::vector{17, 13, 11, 23, 27} : std::vector{47, 43, 41, 33, 37};
}

/// With one missing or astray the wall would stand on one side only.
Status CheckLandmarks(const TryInDesign& design) {
    std::vector<vec3d> row;
    QStringList missing;
    const std::vector<int> wanted = LandmarksOf(design.jaw);
    for (const int tooth : wanted) {
        const auto marker = std::ranges::find(design.markers, tooth, &ToothMarker::tooth);
        if (marker == design.markers.end())
            missing << ToothText(tooth);
        else
            row.emplace_back(marker->place);
    }
    // All missing teeth are named at once. Past this point `row` has its five places, so row[2]
    // and both ends can be read.
    if (!missing.isEmpty())
        return Fail(
            Failure::Kind::BadInput,
            QObject::tr("Teeth landmarks have to be placed first. Missing: %1.").arg(missing.join(", ")).toStdString());
    const vec3d across = row.back() - row.front(), front = row[2] - (row.front() + row.back()) / 2.;
    // Right to left crossed with back to front points down in the head. So does the upper jaw's
    // `up`, which makes the product positive there and negative for the lower jaw. The other sign
    // means that left and right are swapped.
    const bool mirrored = (dot(cross(across, front), design.up) < 0) == (design.jaw == xDocument::Maxilla);
    // Each landmark has to lie further across than the one before. If the steps are 12, 8, -3 and
    // 15 in the upper jaw, the third one fails and teeth 11 and 23 are named. A mirrored row fails
    // at once and names its two ends.
    for (std::size_t i = 1; i < row.size(); ++i)
        if (mirrored || dot(row[i] - row[i - 1], across) <= 0)
            return Fail(
                Failure::Kind::BadInput,
                QObject::tr("The landmarks of teeth %1 and %2 lie the wrong way round.")
                    .arg(ToothText(wanted[mirrored ? 0 : i - 1]), ToothText(wanted[mirrored ? wanted.size() - 1 : i]))
                    .toStdString());
    return {};
}

constexpr int Quarter = 15;  // of a disc, in points of its rim

/// Begins with its middle.
xPolyDataPtr MakeDisc(const Plane& plane) {
    constexpr double Radius = 30;
    // Which way x points within the plane doesn't matter. The second world axis steps in where
    // `up` lies nearly along the first, as their cross product would almost vanish.
    const vec3d x = normalized(cross(std::abs(plane.up.x) < .9 ? vec3d(1, 0, 0) : vec3d(0, 1, 0), plane.up)),
                y = cross(plane.up, x);
    vtkNew<vtkPoints> points;
    points->InsertNextPoint(plane.place.data());
    std::vector<ml::triangle_ids> fan;
    for (int i = 0; i < 4 * Quarter; ++i) {
        // Fifteen steps make a right angle, so each is 6 degrees and the rim has 60 points. Point
        // 1 lies along x and point 16 along y; TurnWalls reads the normal from these two and the
        // middle.
        const double turn = std::numbers::pi / 2 * i / Quarter;
        points->InsertNextPoint((plane.place + (x * std::cos(turn) + y * std::sin(turn)) * Radius).data());
        // Point 0 is the middle, so the rim starts at 1. The last triangle closes the disc: for i
        // = 59 it is 0, 60, 1.
        fan.push_back({0, i + 1, (i + 1) % (4 * Quarter) + 1});
    }
    xPolyDataPtr disc = MakePolyData();
    disc->SetPoints(points);
    disc->SetPolys(ml::vtk::memory::make_polys(fan));
    disc->ComputeNormals(false);
    return disc;
}

/// From the second molar to the other one.
std::vector<vec3d> RidgeOf(const TryInDesign& design) {
    std::vector<teeth::ToothPlace> known;
    for (const ToothMarker& marker : design.markers) known.push_back({marker.tooth, vec3d(marker.place)});
    std::vector<vec3d> ridge = teeth::FitArch(known, design.up);
    // One point goes at each end. StandMolars reads the third point from either end, so at least
    // three have to be left.
    ridge.pop_back();
    ridge.erase(ridge.begin());
    return ridge;
}

/// Along the top of the jaw's wall.
std::vector<vec3d> TopOf(const TryInDesign& design) {
    std::vector<vec3d> top = RidgeOf(design);
    const Plane plane = FindPlane(design);
    const vec3d axis = AxisOf(design);
    // Slides each point along the wall's axis, not straight up, until it lies on the plane. If it
    // is 6 below and the axis leans 60 degrees from the normal, it goes 6 / 0.5 = 12. For the
    // upper jaw both products are negative, and the way is still positive. An axis within the
    // plane would never reach it.
    for (vec3d& p : top) p = p + axis * (dot(plane.place - p, plane.up) / dot(axis, plane.up));
    return top;
}

/// Stands for the molars at the end of a wall, from `end` on towards `ahead`: a block that ends a little below the
/// wall's top, so that there is room for a bite. With the line at which the gum ends on it.
std::pair<xPolyDataPtr, std::vector<ml::vec3f>> MakeMolars(const vec3d& end, const vec3d& ahead, const vec3d& up,
                                                           const Plane& top) {
    constexpr float Length = 10, Width = 9, Height = 6, Below = 2;
    // The plane's normal points into the upper jaw, so it is turned to the jaw's own way out. What
    // `way` has along it is taken off, so the block lies level with the plane even where the ridge
    // climbs.
    const vec3d out = dot(top.up, up) < 0 ? -top.up : top.up, way = ahead - end,
                along = normalized(way - out * dot(way, out)), across = cross(along, out);
    const vec3d from = end + up * (dot(top.place - end, top.up) / dot(up, top.up));
    // The block begins at the wall's end, hence half its length. Its middle is 2 + 6 / 2 = 5 below
    // the plane, so it reaches from 2 to 8 below.
    const vec3d middle = from + along * (Length / 2.) - out * (Below + Height / 2.);
    xPolyDataPtr block =
        GeometricPrimitive{TGeometricPrimitiveType::Box, {{"Size_X", Width}, {"Size_Y", Length}, {"Size_Z", Height}}}
            .MakeMesh();
    // Takes the box's own x, y and z to across, along and out. The neck line goes through the same
    // map, so it stays on the block.
    const auto lay = [&](const ml::vec3f& p) { return ml::vec3f(middle + across * p.x + along * p.y + out * p.z); };
    for (ml::vec3f& p : block->Points()) p = lay(p);
    block->PointsModified();
    block->ClearNormals();
    constexpr float Edge = 0.01f;
    // The first corner comes again at the end, so that the fourth side has a corner to run to.
    const ml::vec3f corners[]{{1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}, {1, 1, 0}};
    std::vector<ml::vec3f> line;
    for (int side = 0; side < 4; ++side)
        for (int i = 0; i < 8; ++i) {
            const ml::vec3f p = corners[side] + (corners[side + 1] - corners[side]) * (static_cast<float>(i) / 8);
            // Each side leaves out its end, where the next begins, so the 32 points are all
            // different. The height is 0.01 - 3 = -2.99, just above the bottom edge and therefore
            // on the side faces.
            line.push_back(lay({p.x * Width / 2, p.y * Length / 2, Edge - Height / 2}));
        }
    return {std::move(block), std::move(line)};
}

dentures::WallPlan PlanWall(const TryInDesign& design, const std::vector<vec3d>& ridge, const Plane& plane) {
    return {design.Mesh(Plate), ridge, AxisOf(design), plane.place, plane.up, design.bottomOffset};
}

/// They lie one after the other in the design.
dentures::WallCurves TakeCurves(const TryInDesign& design) {
    // The three curves have the same number of points: 30 stored points are 0 to 9, 10 to 19 and
    // 20 to 29. An empty list means that none were set.
    const auto each = static_cast<std::ptrdiff_t>(design.wallCurves.size() / 3);
    const auto first = design.wallCurves.begin();
    if (each == 0) return {};
    return {{first, first + each}, {first + each, first + 2 * each}, {first + 2 * each, first + 3 * each}};
}

Status MakeWall(TryInDesign& design, Job&) {
    // Comes first, because ridge and plane below are of use only with all landmarks in their
    // places.
    if (Status placed = CheckLandmarks(design); !placed) return placed;
    const std::vector<vec3d> ridge = RidgeOf(design);
    const Plane plane = FindPlane(design);
    auto wall = dentures::MakeReferenceWall(PlanWall(design, ridge, plane), TakeCurves(design));
    if (!wall) return tl::unexpected(wall.error());
    // Wall and disc are replaced together and only after success, so a failure leaves both meshes
    // as they were.
    design.Set(Wall, 0, std::move(*wall));
    design.Set(WallPlane, 0, MakeDisc(plane));
    return {};
}

/// The blocks can be moved like teeth.
Status StandMolars(TryInDesign& design, Job& job) {
    const std::vector<vec3d> ridge = RidgeOf(design);
    const Plane plane = FindPlane(design);
    const vec3d up = AxisOf(design);
    const bool upper = design.jaw == xDocument::Maxilla;
    std::map<int, std::vector<ml::vec3f>> necks;
    // The ridge starts on the patient's left, at 26 or 36, and ends on his right. Each block is
    // aimed at the third point from its end, so it follows the arch and not just its last short
    // step.
    for (const auto& [tooth, end, ahead] :
         {std::tuple(upper ? 26 : 36, ridge[0], ridge[2]), {upper ? 16 : 46, ridge.back(), ridge[ridge.size() - 3]}}) {
        auto [block, neck] = MakeMolars(end, ahead, up, plane);
        design.Set(Body, tooth, std::move(block));
        // Makes an entry if there is none, so that the block counts as a tooth of the design.
        design.teeth[tooth];
        necks[tooth] = std::move(neck);
    }
    return SetupWorkflow::SetNeckLines(design.jaw, std::move(necks))(design, job);
}

/// Base and wall become one, and new front teeth stand in the upper one, a little beyond the plane.
Status StandOnWall(TryInDesign& design, Job& job) {
    auto whole = UniteAll({design.Mesh(Plate), design.Mesh(Wall)}, job);
    if (!whole) return tl::unexpected(whole.error());
    xPolyData* const jaw = design.Mesh(Roles::BlockoutSurface);
    // Where the wall reaches into the blocked-out jaw, that part is cut away. The cut can leave
    // loose pieces, of which only the largest stays, so the plate is one body.
    if (Meet(whole->get(), jaw)) {
        whole = SolidChain(std::move(*whole), 2, job)
                    .Subtract(Tr("Subtract Blockout"), jaw)
                    .KeepLargest(Tr("Subtract Blockout"))
                    .Take();
        if (!whole) return tl::unexpected(whole.error());
    }
    design.Set(Plate, 0, std::move(*whole));
    // The same mesh under two roles, not a copy: the teeth get the guide as their gum.
    design.meshes[{Gum, 0}] = design.Shared(Plate);
    if (design.jaw != xDocument::Maxilla) return StandMolars(design, job);
    constexpr double Lift = 2;
    const Plane plane = FindPlane(design);
    SetupWorkflow::LibraryTeeth front;
    for (const int tooth : {13, 12, 11, 21, 22, 23}) {
        const auto found = teeth::FindLibraryTooth(tooth);
        if (!found) return tl::unexpected(found.error());
        front[tooth] = *found;
    }
    SetupDesign stand = design;  // nothing but the plane tells how high they stand
    // The copy starts without meshes, so all it has afterwards was made by PlaceTeeth and can be
    // taken over without touching the design's other parts.
    stand.meshes.clear();
    const vec3d axis = AxisOf(design);
    for (ToothMarker& marker : stand.markers) {
        const vec3d place(marker.place);
        // The same slide as in TopOf, and Lift on top. With an upright axis a landmark 8 short of
        // the plane moves 10 and ends 2 beyond it.
        marker.place = ml::vec3f(place + axis * (dot(plane.place - place, plane.up) / dot(axis, plane.up) + Lift));
    }
    if (const Status stood = SetupWorkflow::PlaceTeeth(front)(stand, job); !stood) return stood;
    for (const auto& [part, mesh] : stand.meshes) design.meshes[part] = mesh;
    // Has to come before StandMolars, which adds its molars to `teeth`; afterwards it would wipe
    // them out.
    design.teeth = stand.teeth;
    return StandMolars(design, job);
}

/// The jaw may have been moved since it was scanned.
Status LayBack(TryInDesign& design, Job&) {
    // Only these two bodies go back, and `placed` keeps its value, so a second run on the same
    // bodies would move them twice. One that isn't there is passed over.
    for (const Role& role : {DentureWorkflow::Finished, GuideModel})
        if (const MeshPtr body = design.Shared(role))
            design.meshes[{role, 0}] = studyframe::Moved(body, design.placed.Inverse().Matrix());
    return {};
}

Result<WorkflowTable::Designs> Start(const WorkflowCase& material) {
    if (!material.lowerJaw || !material.upperJaw)
        return Fail(Failure::Kind::BadInput, Tr("Upper and lower jaws have to be selected."));
    // Teeth and landmarks of the case are left out, as the landmarks are placed within this
    // workflow.
    WorkflowCase bare = material;
    bare.teeth.clear();
    bare.markers.clear();
    return SetupWorkflow::Begin(bare).map([](const std::vector<SetupDesign>& setups) {
        WorkflowTable::Designs designs;
        for (const SetupDesign& setup : setups) {
            const auto own = std::make_shared<TryInDesign>();
            // Fills the part that comes from SetupDesign; what TryInDesign adds keeps its
            // defaults.
            static_cast<SetupDesign&>(*own) = setup;
            own->blockout = {.CustomOffset = 0, .Retention = 0, .ApplyTool = false, .FillIters = 0};
            own->step = BeginsWithPlacement() ? ObjectPlacement : TryInGuide::Blockout;
            own->waiting = LandmarksOf(own->jaw);
            designs.push_back(own);
        }
        return designs;
    });
}

/// Each jaw knows the other one where it was laid.
Status TakePlacement(TryInDesign& design, Job&) {
    // MoveJaw may have moved the other jaw, so its present mesh is taken, shared with its own
    // design. `up` is found again for the same reason.
    if (design.opposite)
        if (const MeshPtr other = design.opposite->Shared(Roles::Model)) design.meshes[{OtherJaw, 0}] = other;
    design.up = SetupWorkflow::FindUp(design);
    return {};
}

Status TakeModel(TryInDesign& design, Job&) {
    // The guest has to be a model builder, as the cast throws for anything else. LayBack has to
    // follow, because this model lies where the jaws were moved to.
    const MeshPtr model =
        dynamic_cast<const Reconstruction<ModelBuilderDesign>&>(*design.guest).TakeJaw(design.jaw).Shared(Roles::Model);
    if (model) design.meshes[{GuideModel, 0}] = model;
    return {};
}

/// The jaws that the guides lie on.
std::unique_ptr<xReconstruction> SetUpModel(const std::vector<TryInDesign>& hosts) {
    WorkflowTable::Designs jaws;
    for (const TryInDesign& host : hosts) jaws.push_back(std::make_shared<TryInDesign>(host));
    return ModelBuilderWorkflow::SetUp(jaws, [](const Design&, ModelBuilderDesign&) {});
}

std::unique_ptr<xReconstruction> Make(const WorkflowTable& table) {
    return std::make_unique<Reconstruction<SetupDesign>>(table);
}

}  // namespace

// clang-format off
const Workflow<TryInDesign> TryInGuide::Table =
    Workflow<TryInDesign>(58, "TryInRxGuideReconstruction", QT_TR_NOOP("Try-in/Rx GUIDE"))
        .use({OtherJaw})
        .step(ObjectPlacement, QT_TR_NOOP("Object Placement"), "TryInPlacement").shows({{Roles::Model, 1}})
            .next(0, TryInGuide::Blockout, QT_TR_NOOP("Next Step"), {TakePlacement})
        .step(TryInGuide::Blockout, QT_TR_NOOP("Blockout"), "MockupBlockout").makes({Roles::BlockoutSurface})
            .shows({{Roles::Model, 1}, {Roles::BlockoutSurface, 0.6}})
            .next(0, GuideBase, QT_TR_NOOP("Next Step"), {::Blockout::Need<TryInDesign>, DentureWorkflow::ProposeContour})
        .step(GuideBase, QT_TR_NOOP("Guide Base"), "SplintBase").makes({Plate})
            .shows({{Roles::BlockoutSurface, 1}, {Plate, 1}})
            .next(0, TeethLandmark, QT_TR_NOOP("Next Step"), {DentureWorkflow::NeedBase})
        .step(TeethLandmark, QT_TR_NOOP("Teeth Landmark"), "MockupLandmarks").shows({{Roles::Model, 1}})
            .next(0, TryInGuide::ReferenceWall, QT_TR_NOOP("Next Step"), {MakeWall})
        .step(TryInGuide::ReferenceWall, QT_TR_NOOP("Reference Wall"), "ReferenceWall").makes({Wall, WallPlane})
            .shows({{Roles::Model, 1}, {Plate, 1}, {Wall, 1}, {WallPlane, 0.3}})
            .next(0, TeethPlacement, QT_TR_NOOP("Next Step"), {StandOnWall})
        .step(TeethPlacement, QT_TR_NOOP("Teeth Placement"), "MockupPlacement")
            .makes({Body, Gum, SetupWorkflow::ReferencePlane, SetupWorkflow::ReferenceLine})
            .shows({{Roles::Model, 1}, {Gum, 0.5}, {Body, 1}, {SetupWorkflow::ReferencePlane, 0.75}, {SetupWorkflow::ReferenceLine, 1}})
            .next(0, GingivalAttachment, QT_TR_NOOP("Next Step"))
        .step(GingivalAttachment, QT_TR_NOOP("Gingival Attachment"), "TeethLibraryGingivalAttachments").shows({{Plate, 1}, {Body, 1}})
            .next(0, Modelation, QT_TR_NOOP("Next Step"), {DentureWorkflow::AttachGingiva})
        .step(Modelation, QT_TR_NOOP("Modelation"), "TryInModelation").makes({Base, Landmark, Strip})
            .shows({{Base, 1}, {Body, 1}, {Landmark, 1}, {Strip, 1}})
            .next(0, Finalized, QT_TR_NOOP("Finalize"), {DentureWorkflow::FinalizeDenture, JoinLandmarks, SubtractStrips, LayBack})
            .next(1, ModelSetup, QT_TR_NOOP("Model Setup"), {DentureWorkflow::FinalizeDenture, JoinLandmarks, SubtractStrips})
        .step(ModelSetup, QT_TR_NOOP("Model Setup"), "").makes({DentureWorkflow::Finished})
            .shows({{DentureWorkflow::Finished, 1}}).guest(SetUpModel)
            .next(0, ExportGuides, QT_TR_NOOP("Export Guides"), {TakeModel, LayBack})
        .step(ExportGuides, QT_TR_NOOP("Export Guides"), "DentureFinalizedTools").makes({GuideModel})
            .shows({{DentureWorkflow::Finished, 1}, {GuideModel, 0}})
        .step(Finalized, QT_TR_NOOP("Export Guides"), "DentureFinalizedTools").makes({DentureWorkflow::Finished})
            .shows({{DentureWorkflow::Finished, 1}});
// clang-format on

bool& TryInGuide::BeginsWithPlacement() {
    // One value for the whole program. Start reads it for new designs, so those already begun keep
    // their step.
    static bool begins = false;
    return begins;
}

vec3d TryInGuide::AxisOf(const TryInDesign& design) {
    // A `wallAxis` of length 0 means that nobody has turned it, and the jaw's own direction is
    // used.
    return normalized(length(design.wallAxis) > 0 ? design.wallAxis : design.up);
}

Act<TryInDesign> TryInGuide::TurnAxis(int jaw, const vec3d& axis) {
    return [=](TryInDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        constexpr double Steepest = 0.7;  // 45 degrees from the way out of the gum
        // Both have length 1, so the product is the cosine of the angle between them: 45 degrees
        // gives 0.707 and passes, 46 gives 0.695 and fails.
        if (dot(normalized(axis), normalized(design.up)) < Steepest)
            return Fail(Failure::Kind::BadInput, Tr("The wall would lie down. Turn its axis less."));
        design.wallAxis = normalized(axis);
        // The curves were laid along the old axis, so the wall is shaped afresh.
        design.wallCurves.clear();
        return MakeWall(design, job);
    };
}

std::optional<std::array<vec3d, 2>> TryInGuide::WallHeight(const TryInDesign& design) {
    // FindPlane may need the other jaw, so there is no height without it, nor before there is a
    // wall.
    if (!design.Mesh(Wall) || !design.Mesh(OtherJaw)) return {};
    const std::vector<vec3d> ridge = RidgeOf(design);
    const Plane plane = FindPlane(design);
    const vec3d& front = ridge[ridge.size() / 2];
    // Straight to the plane along its normal, even if the wall leans, so the distance between the
    // two points is the height.
    return std::array{front, front + plane.up * dot(plane.place - front, plane.up)};
}

Act<TryInDesign> TryInGuide::ShapeWalls(float bottomOffset, float planeShift) {
    return [=](TryInDesign& design, Job& job) -> Status {
        design.bottomOffset = bottomOffset;
        design.planeShift = planeShift;
        design.wallCurves.clear();
        return MakeWall(design, job);
    };
}

Act<TryInDesign> TryInGuide::TurnWalls(MeshPtr plane, int jaw) {
    return [plane, jaw](TryInDesign& design, Job& job) -> Status {
        // A negative `jaw` stands for whichever design this runs on.
        if (jaw >= 0 && design.jaw != jaw) return {};
        const Plane before = FindPlane(design);
        // The middle and two rim points a quarter turn apart give the normal wherever the disc was
        // dragged. It is flipped if it points against the plane before, so `up` still leads from
        // the lower jaw to the upper one. The shift comes off because FindPlane adds it again: a
        // disc at height 5 with a shift of 1 is stored at 4.
        const auto disc = plane->Points();
        const vec3d normal(normalized(cross(disc[1] - disc[0], disc[1 + Quarter] - disc[0]))),
            up = dot(normal, before.up) < 0 ? -normal : normal, place = vec3d(disc[0]) - up * design.planeShift;
        design.turnedPlane = {ml::vec3f(place), ml::vec3f(place + up)};
        design.wallCurves.clear();
        return MakeWall(design, job);
    };
}

Result<std::vector<std::vector<ml::vec3f>>> TryInGuide::FindWallCurves(const TryInDesign& design) {
    if (!design.wallCurves.empty()) return TakeCurves(design);
    const std::vector<vec3d> ridge = RidgeOf(design);
    return dentures::StartWallCurves(PlanWall(design, ridge, FindPlane(design)));
}

Act<TryInDesign> TryInGuide::MoveWallCurves(int jaw, const std::vector<std::vector<ml::vec3f>>& curves) {
    return [=](TryInDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        design.wallCurves.clear();
        // Copied because KeepOnPlate changes the curves in place and those captured are const.
        dentures::WallCurves kept = curves;
        dentures::KeepOnPlate(kept, AxisOf(design));
        // Laid end to end without their lengths, so TakeCurves can part them again only if all
        // three have the same number of points.
        for (const auto& curve : kept) design.wallCurves.insert(design.wallCurves.end(), curve.begin(), curve.end());
        return MakeWall(design, job);
    };
}

Act<TryInDesign> TryInGuide::MoveJaw(int jaw, const teeth::ToothPose& way) {
    return [=](TryInDesign& design, Job&) -> Status {
        // Half way between the jaws it would move, too.
        if (design.turnedPlane.empty()) {
            // Pins the plane down before anything moves. It then goes along with the design of the
            // moved jaw and stays put in that of the other.
            const Plane plane = FindPlane(design);
            const vec3d place = plane.place - plane.up * design.planeShift;
            design.turnedPlane = {ml::vec3f(place), ml::vec3f(place + plane.up)};
        }
        if (design.jaw != jaw) {
            // For the other design only its picture of this jaw moves. If it has none, the new
            // entry stays empty.
            if (MeshPtr& other = design.meshes[{OtherJaw, 0}]) other = studyframe::Moved(other, way.Matrix());
            return {};
        }
        // Moves the denture's share of the design; the plane, the curves and the axis are moved
        // below and have to be kept in step with it.
        static_cast<DentureDesign&>(design) = DentureFiles::Moved(design, way);
        for (auto* const places : {&design.turnedPlane, &design.wallCurves})
            for (ml::vec3f& p : *places) p = ml::vec3f(way(vec3d(p)));
        // A direction is turned but not shifted. One of length 0 stays so, and still means not
        // set.
        design.wallAxis = way.Turn(design.wallAxis);
        // The newest move stands on the left, so the inverse in LayBack undoes all of them at
        // once.
        design.placed = way * design.placed;
        return {};
    };
}

teeth::ToothPose TryInGuide::FindAlignment(const TryInDesign& lower, const TryInDesign& upper) {
    vtkNew<vtkPoints> from, to;
    for (const auto& [design, points] : {std::pair(&lower, from.Get()), {&upper, to.Get()}}) {
        points->SetDataTypeToDouble();
        // The fit pairs points by their index, so both jaws have to give the same number, in the
        // same order along the arch.
        for (const vec3d& p : TopOf(*design)) points->InsertNextPoint(p.data());
    }
    vtkNew<vtkLandmarkTransform> fit;
    // Turning and shifting only. Left alone, the transform would also scale the jaw to fit.
    fit->SetModeToRigidBody();
    fit->SetSourceLandmarks(from);
    fit->SetTargetLandmarks(to);
    fit->Update();
    return teeth::ToothPose::FromMatrix(fit->GetMatrix()->GetData());
}

float TryInGuide::FindGap(const TryInDesign& lower, const TryInDesign& upper) {
    const Plane plane = FindPlane(upper);
    double most = 0;
    // The largest distance counts, to either side: 0.2, -0.5 and 0.1 give 0.5. Without points it
    // is 0.
    for (const vec3d& p : TopOf(lower)) most = std::max(most, std::abs(dot(p - plane.place, plane.up)));
    return static_cast<float>(most);
}

QString TryInDesign::PlaceOf(const Part& part) const {
    return part.first == Landmark || part.first == Strip ? QString::number(part.second) : SetupDesign::PlaceOf(part);
}

MeshPtr TryInGuide::MakeLandmark(const vec3d& place, float diameter) {
    MeshPtr ball(GeometricPrimitive{TGeometricPrimitiveType::Sphere, {{"Radius", diameter / 2}}}.MakeMesh());
    // The ball is made around the origin and shifted to its place, which leaves its normals right.
    for (ml::vec3f& p : ball->Points()) p += ml::vec3f(place);
    ball->PointsModified();
    return ball;
}

Act<TryInDesign> TryInGuide::AddLandmark(int jaw, int number, const vec3d& place) {
    return [=](TryInDesign& design, Job&) -> Status {
        // A landmark that already has this number is replaced.
        if (design.jaw == jaw) design.meshes[{Landmark, number}] = MakeLandmark(place, design.Diameter);
        return {};
    };
}

Act<TryInDesign> TryInGuide::RemoveLandmarks(int from) {
    return [=](TryInDesign& design, Job&) -> Status {
        std::erase_if(design.meshes,
                      [from](const auto& one) { return one.first.first == Landmark && one.first.second >= from; });
        return {};
    };
}

Act<TryInDesign> TryInGuide::ShapeLandmarks(const TTryInLandmarks& shape) {
    return [=](TryInDesign& design, Job&) -> Status {
        static_cast<TTryInLandmarks&>(design) = shape;
        // A ball's place is stored nowhere but in its mesh, so the centre is read from the old
        // ball before the new one takes over.
        for (auto& [part, mesh] : design.meshes)
            if (part.first == Landmark) mesh = MakeLandmark(vec3d(mesh->GetCenter()), shape.Diameter);
        return {};
    };
}

Status TryInGuide::JoinLandmarks(TryInDesign& design, Job& job) {
    xPolyData* const jaw = design.Mesh(Roles::BlockoutSurface);
    // Goes through a copy, since Set changes `meshes` in the loop. Each ball is joined to the
    // result of the one before.
    for (const auto& [part, ball] : std::map(design.meshes)) {
        if (!(part.first == Landmark)) continue;
        // The search takes its limit squared: a diameter of 3 gives 1.5 and 2.25. A hit means that
        // the gum lies within the ball, so hollowing it out would open the guide there. The user
        // is asked, and a refusal ends the step.
        const float radius = design.Diameter / 2;
        if (design.Subtract && jaw &&
            jaw->polygon_tree()->closest(ml::vec3f(vec3d(ball->GetCenter())), radius * radius))
            if (Status agreed = design.Confirm(QObject::tr("Landmark %1 goes through the guide to the gum. Go on all "
                                                           "the same?")
                                                   .arg(part.second)
                                                   .toStdString());
                !agreed)
                return agreed;
        auto joined = milling::Attach(design.Mesh(DentureWorkflow::Finished), ball.get(), design.Subtract,
                                      design.Roundness, jaw, job);
        if (!joined) return tl::unexpected(joined.error());
        // No error but no body either means that the two don't touch, and finalizing stops.
        if (!*joined)
            return Fail(Failure::Kind::BadInput,
                        QObject::tr("Landmark %1 doesn't touch the guide. Remove it, or place it again.")
                            .arg(part.second)
                            .toStdString());
        xPolyDataPtr whole = std::move((*joined)->body);
        // An added ball may reach into the jaw's side of the guide, so the blocked-out jaw is cut
        // away again. A hollow adds nothing and needs no such cut.
        if (!design.Subtract && jaw && Meet(whole.get(), jaw)) {
            auto free = SolidChain(std::move(whole), 2, job)
                            .Subtract(Tr("Subtract Blockout"), jaw)
                            .KeepLargest(Tr("Subtract Blockout"))
                            .Take();
            if (!free) return tl::unexpected(free.error());
            whole = std::move(*free);
        }
        design.Set(DentureWorkflow::Finished, 0, std::move(whole));
    }
    return {};
}

void TryInGuide::Register() {
    Workflows::Register({&Table, Start, "TryInRxGuide", QT_TR_NOOP("<b>Try-in/Rx GUIDE</b>"), Make});
}
