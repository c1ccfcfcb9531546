/*
 * Builds a full set of teeth from one side of a patient's mouth. Leaving the segmentation runs
 * TakeOneSide, which picks the side, stores a mirror plane in the design and keeps that side's
 * teeth. SetMirror can still move the plane during placement. Both ways out of placement run
 * MirrorSide, which fills the other side with bodies, gum and neck lines; one of them skips the
 * chain step. Insert directions are kept per tooth and fall back to the jaw's up vector.
 */
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

using namespace TeethLibraryWorkflow;
using ml::vec3d;
using SetupWorkflow::Body;
using SetupWorkflow::Gum;

namespace {

/// The plane between the sides, where the teeth of the one begin; its normal leads away from them. Teeth of one side
/// alone don't tell how the arch lies: then it is the patient's.
teeth::Midline FindPlane(const std::vector<SegmentationDesign>& jaws, const SetupDesign& design, bool right) {
    std::vector<teeth::PlacedMesh> crowns;
    std::array<bool, 2> sides{};
    for (const SegmentationDesign& jaw : jaws)
        for (const auto& [part, mesh] : jaw.meshes)
            if (part.first == SegmentationWorkflow::Crown) {
                // `up` belongs to the design's own jaw; crowns of the opposite jaw point the other
                // way, hence the minus.
                crowns.push_back({part.second, mesh.get(), jaw.jaw == design.jaw ? design.up : -design.up});
                sides[teeth::IsRight(part.second)] = true;
            }
    const auto both = teeth::FindMidline(teeth::RowOf(crowns));
    // A midline counts only if both sides have crowns. Otherwise the normal is the x axis, which
    // is turned round below when the left side is kept.
    teeth::Midline plane = both && sides[0] && sides[1] ? *both : teeth::Midline{{}, {1, 0, 0}};
    if (!right) plane.normal = -plane.normal;
    double farthest = -1e9;
    vec3d middle;
    for (const teeth::PlacedMesh& crown : crowns) {
        if (teeth::IsRight(crown.number) != right) continue;
        for (const ml::vec3f& p : crown.mesh->Points()) farthest = std::max(farthest, dot(vec3d(p), plane.normal));
        middle = vec3d(crown.mesh->GetPointsCenter());
    }
    // Slides the plane along its normal until it touches the outermost point of the kept side.
    // With normal (1, 0, 0), middle (-20, 5, 0) and farthest -2, the shift is 18 and the place
    // (-2, 5, 0). Any crown's middle serves, as its own distance cancels out, but the normal must
    // have length 1.
    plane.place = middle + plane.normal * (farthest - dot(middle, plane.normal));
    return plane;
}

Status TakeOneSide(SetupDesign& design, Job& job) {
    const auto jaws = dynamic_cast<const Reconstruction<SegmentationDesign>&>(*design.guest).Take();
    std::vector<int> found;
    // Counts crowns of both jaws, not just the design's own, so that upper and lower settle on the
    // same side.
    for (const SegmentationDesign& jaw : jaws)
        for (const auto& [part, mesh] : jaw.meshes)
            if (part.first == SegmentationWorkflow::Crown) found.push_back(part.second);
    const auto right = SetupWorkflow::FindFullerSide(found);
    if (!right) return tl::unexpected(right.error());
    const teeth::Midline plane = FindPlane(jaws, design, *right);
    design.mirrorPlace = plane.place;
    design.mirrorNormal = plane.normal;
    if (const Status taken = SetupWorkflow::TakeOwnTeeth(design, job); !taken) return taken;
    // Numbers are collected before anything is deleted, so the map isn't changed while it is being
    // walked.
    std::vector<int> others;
    for (const auto& [tooth, kind] : design.teeth)
        if (teeth::IsRight(tooth) != *right) others.push_back(tooth);
    return SetupWorkflow::DeleteTeeth(others)(design, job);
}

/// With copies of the teeth that are there: on the way back these are as they were.
Status MirrorSide(SetupDesign& design, Job& job) {
    const teeth::Midline plane{design.mirrorPlace, design.mirrorNormal};
    std::map<int, std::vector<ml::vec3f>> lines;
    // Neck lines are read while only the original teeth stand, and are set at the very end, when
    // the mirrored bodies and the gum are in place.
    for (const SetupWorkflow::NeckLine& neck : SetupWorkflow::FindNeckLines(design)) {
        lines[neck.tooth] = neck.points;
        for (const ml::vec3f& p : neck.points)
            lines[teeth::MirroredNumber(neck.tooth)].emplace_back(plane.Mirrored(vec3d(p)));
    }
    vec3d place;
    // Walks a copy of the map: bodies added here would otherwise be visited and mirrored in turn.
    for (const auto& [part, mesh] : std::map(design.meshes)) {
        if (!(part.first == Body)) continue;
        // Ends up as the middle of the last body visited, a tooth of the side that was kept. The
        // gum is mirrored with it below, and stays as it is if that yields nothing.
        place = vec3d(mesh->GetPointsCenter());
        xPolyDataPtr copy = MakePolyData();
        copy->DeepCopy(mesh.get());
        design.Set(Body, part.second, std::move(copy));
        const int other = teeth::MirroredNumber(part.second);
        design.Set(Body, other, teeth::MirroredBody(mesh.get(), plane));
        design.teeth[other];
    }
    // The scan still has the teeth of the other side, which nobody separated.
    if (xPolyData* const gum = design.Mesh(Gum))
        if (xPolyDataPtr both = teeth::MirroredJaw(gum, plane, place)) design.Set(Gum, 0, std::move(both));
    return SetupWorkflow::SetNeckLines(design.jaw, lines)(design, job);
}

Result<std::vector<SetupDesign>> Begin(const WorkflowCase& material) {
    if (!material.lowerJaw || !material.upperJaw)
        return Fail(Failure::Kind::BadInput, QObject::tr("Upper and lower jaws have to be selected.").toStdString());
    // Passes on only the name and the two scans from the case.
    WorkflowCase scans{material.name, {}, material.lowerJaw, material.upperJaw};
    return SetupWorkflow::Begin(scans).map([](std::vector<SetupDesign> designs) {
        // Separation has the value 5 although it comes first, so the starting step has to be set
        // explicitly.
        for (SetupDesign& design : designs) design.step = Separation;
        return designs;
    });
}

}  // namespace

// clang-format off
const Workflow<SetupDesign> TeethLibraryWorkflow::Table =
    Workflow<SetupDesign>(42, "TeethLibraryReconstruction", QT_TR_NOOP("Teeth Library"), "TeethLibraryJaws")
        .step(Separation, QT_TR_NOOP("Crown Segmentation"), "").shows({{Roles::Model, 1}})
            .guest(SetupWorkflow::OpenSegmentation)
            .next(0, Placement, QT_TR_NOOP("Teeth Placement"), {TakeOneSide})
        .step(Placement, QT_TR_NOOP("Teeth Placement"), "TeethLibraryPlacement").makes({Body, Gum}).shows({{Body, 1}})
            .next(0, Chain, QT_TR_NOOP("Teeth Chain"), {MirrorSide})
            .next(1, Directions, QT_TR_NOOP("Insert Direction"), {MirrorSide})
        .step(Chain, QT_TR_NOOP("Teeth Chain"), "TeethLibraryChain").shows({{Body, 1}})
            .next(0, Directions, QT_TR_NOOP("Next Step"))
        .step(Directions, QT_TR_NOOP("Teeth Insert Direction"), "TeethLibraryInsertDirections").shows({{Body, 1}})
            .next(0, Gingiva, QT_TR_NOOP("Next Step"))
        .step(Gingiva, QT_TR_NOOP("Gingival Attachment"), "TeethLibraryGingivalAttachments")
            .shows({{Body, 1}, {Gum, 1}});
// clang-format on

Act<SetupDesign> TeethLibraryWorkflow::SetMirror(teeth::Midline plane) {
    return [plane](SetupDesign& design, Job&) -> Status {
        design.mirrorPlace = plane.place;
        // Keeps the normal on the side it led to before, whichever way the new plane faces. With
        // (1, 0, 0) stored, a given (-0.8, 0.6, 0) has a dot product of -0.8 and is stored as
        // (0.8, -0.6, 0).
        design.mirrorNormal = dot(plane.normal, design.mirrorNormal) < 0 ? -plane.normal : plane.normal;
        return {};
    };
}

Act<SetupDesign> TeethLibraryWorkflow::SetDirection(int jaw, int tooth, vec3d direction) {
    return [=](SetupDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        // Removing the old entry first keeps at most one per tooth. A zero vector therefore just
        // clears the choice, and DirectionOf returns `up` again.
        std::erase_if(design.directions, [tooth](const ToothMarker& own) { return own.tooth == tooth; });
        if (length(direction) > 0) design.directions.push_back({tooth, ml::vec3f(direction)});
        return {};
    };
}

vec3d TeethLibraryWorkflow::DirectionOf(const SetupDesign& design, int tooth) {
    const auto own = std::ranges::find(design.directions, tooth, &ToothMarker::tooth);
    // The marker's `place` holds a direction here, not a position, with the length it was given.
    return own == design.directions.end() ? design.up : vec3d(own->place);
}

void TeethLibraryWorkflow::Register() {
    Workflows::Register<SetupDesign>(
        Table, "TeethLibrary",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL files of both jaws, with the teeth of one side</ul>"), Begin);
}
