/*
 * Turns a scan with unprepared teeth into a row of placed crowns with directions. A segmentation
 * guest tells the teeth apart; from it come copies of their shapes, their necks and a proposal for
 * what replaces each. The user may change that proposal, and on the way on it decides which teeth
 * are restored, after which directions are sought and shapes placed. Segmented teeth keep their
 * own shape, library teeth are fitted over them, and gaps are filled with pontics. Most methods
 * get a CrownDesign and cast it to PreOpDesign, so they work for designs of that kind alone.
 */
#include "VexelCAD/reconstructions/shells/PreOpSteps.h"

#include <numbers>

#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/teeth/OwnTeeth.h"
#include "VexelCAD/library/teeth/PlaceCrowns.h"
#include "VexelCAD/library/teeth/ToothOrder.h"
#include "VexelCAD/library/teeth/placement/seats.h"
#include "VexelCAD/library/thimbles/Neck.h"
#include "VexelCAD/library/thimbles/Preparation.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/NaturalTooth.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

using namespace CrownWorkflow;
using PreOpSteps::Own;
using Roles::Model;

// Without a virtual preparation the neck is just covered. With one, the tooth is prepared inside
// the placed crown, or inside the natural tooth while there is no crown. The margin must exist, or
// the lookup throws.
Result<xPolyDataPtr> PreOpDesign::Prepare(int tooth, Job&) const {
    const xMarginLine& neck = margins.at(tooth);
    const auto plan = preparations.find(tooth);
    if (plan == preparations.end()) return thimbles::CoverNeck(neck.points, neck.direction);
    xPolyData* crown = Mesh(Crown, tooth);
    return thimbles::PrepareTooth(crown ? crown : Mesh(Natural, tooth), neck.points, neck.direction,
                                  plan->second.params);
}

namespace {

// A deep copy, so that parting or shaping it leaves the source as it was. The normals are made
// anew for the copy.
MeshPtr Copy(xPolyData& mesh) {
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(&mesh);
    copy->ClearNormals();
    copy->ComputeNormals(false);
    return copy;
}

/// Out of the gum. The border of a cast with a base tells little about that; its teeth look that way as a whole.
ml::vec3d UpOf(const PreOpDesign& design) {
    xPolyData* const scan = design.Mesh(Model);
    const ml::vec3d up = ml::normalized(SetupWorkflow::FindUp(design));
    const auto points = scan->Points();
    // Labels belong to the points of the scan by index. If the counts differ, they can't be those
    // of this mesh, and the direction from FindUp is taken as it is.
    if (design.labels.size() != points.size()) return up;
    ml::vec3d facing;
    // Adds up the normals of triangles whose three corners are on teeth, larger ones counting
    // more. Corners labelled 11, 11 and 0 are left out. Without any such triangle the sum is zero,
    // and up is kept.
    for (const auto& [a, b, c] : scan->Triangles())
        if (design.labels[a] && design.labels[b] && design.labels[c])
            facing += ml::vec3d(cross(points[b] - points[a], points[c] - points[a]));
    return dot(facing, up) < 0 ? teeth::FindBiteDirection(scan, ml::normalized(facing)) : up;
}

/// Teeth that the scan lacks can only become pontics.
Status TakeSegmentedCrowns(CrownDesign& crowns, Job& job) {
    // Fills labels, kinds, natural teeth and margins from the guest. Going through it again starts
    // from new kinds and margins, so the user's earlier choices are replaced by the proposal.
    PreOpDesign& design = Own(crowns);
    // The step's guest must be a segmentation; the cast to a reference throws otherwise.
    const SegmentationDesign own =
        dynamic_cast<const Reconstruction<SegmentationDesign>&>(*design.guest).TakeJaw(design.jaw);
    design.labels = own.Labels();
    design.kinds.clear();
    design.margins.clear();
    // UpOf reads the labels, so they have to be set before this.
    const ml::vec3d up = UpOf(design);
    std::vector<teeth::PlacedMesh> found;
    for (const auto& [tooth, chosen] : design.teeth) {
        const MeshPtr crown = own.Shared(SegmentationWorkflow::Crown, tooth);
        const bool pontic = chosen.type == Tooth::Type::Pontic;
        // A crown chosen for a tooth that wasn't segmented becomes Skip, a pontic there
        // LibraryPontic. Segmented teeth propose their own shape in either case.
        design.kinds[tooth] = static_cast<int>(crown ? pontic ? ShellTooth::SegmentedPontic : ShellTooth::SegmentedCrown
                                               : pontic ? ShellTooth::LibraryPontic
                                                        : ShellTooth::Skip);
        if (!crown) continue;
        // PartTeeth works on this mesh through its pointer, so it gets a copy and the segmentation
        // keeps its own.
        const MeshPtr natural = design.meshes[{Natural, tooth}] = Copy(*crown);
        found.push_back({tooth, natural.get(), up});
    }
    if (found.empty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("None of the chosen teeth was segmented. Click on them.").toStdString());
    std::vector<teeth::PlacedMesh> row = found;
    std::vector<MeshPtr> others;  // they limit those beside them, and change no more
    // Segmented teeth that weren't chosen join the row too, so that chosen ones are parted from
    // them as well. The row holds bare pointers, and the list of others keeps these copies alive
    // meanwhile.
    for (const auto& [part, mesh] : own.meshes)
        if (part.first == SegmentationWorkflow::Crown && !design.Mesh(Natural, part.second))
            row.push_back({part.second, others.emplace_back(Copy(*mesh)).get(), up});
    teeth::PartTeeth(row);
    // Necks are sought after the parting, on the meshes it has changed, and for the chosen teeth
    // alone.
    for (const teeth::PlacedMesh& tooth : found) {
        auto neck = thimbles::FindNeck(design.Mesh(Model), design.labels, tooth.number, *tooth.mesh, up, job);
        if (!neck) return OfTooth(tooth.number, neck.error());
        // Sets no direction yet; that is left to the search on the way out of the next step.
        design.margins[tooth.number] = {.tooth = tooth.number, .points = std::move(*neck)};
    }
    return {};
}

// Carries the kinds over into the teeth of the design. Skip takes a tooth out, but its kind stays
// in the list, so choosing LibraryPontic later puts it back. CheckTeeth then judges the teeth that
// remain.
Status TakeKinds(CrownDesign& crowns, Job&) {
    const PreOpDesign& design = Own(crowns);
    for (const auto& [tooth, kind] : design.kinds)
        if (design.KindOf(tooth) == ShellTooth::Skip)
            crowns.teeth.erase(tooth);
        else
            crowns.teeth[tooth].type = IsPonticKind(design.KindOf(tooth)) ? Tooth::Type::Pontic : Tooth::Type::Crown;
    return CheckTeeth(design);
}

/// What of the teeth isn't in the gum shows in which direction crowns come off them.
Status ShowTeeth(CrownDesign& design, Job&) {
    const ml::vec3f up(UpOf(Own(design)));
    for (const int tooth : design.Crowned())
        design.Set(Prepared, tooth,
                   thimbles::AboveNeck(design.Mesh(Natural, tooth), design.margins.at(tooth).points, up));
    return {};
}

/// The necks of short crowns lean more than their teeth do.
DirectionSearch AlongTeeth(const PreOpDesign& design) {
    // Taken by value, since the returned search may run after this function has ended. It starts
    // halfway between the neck's direction and up if both have length 1: a neck that leans by 40
    // degrees starts at 20.
    const ml::vec3f up(UpOf(design));
    return [up](xPolyData* teeth, const ml::vec3f& start, Job& job) {
        return thimbles::FindDirection(teeth, normalized(start + up), job);
    };
}
Status FindTeethDirections(CrownDesign& design, Job& job) {
    return FindDirectionsBy(AlongTeeth(Own(design)))(design, job);
}

/// Its box becomes that of the tooth that stands there, and then its surface as well as it can.
Status LayOver(PreOpDesign& design, int tooth) {
    // Needs the margin with its direction and the natural tooth, so it runs after the directions
    // are found and not for gaps.
    const auto library = teeth::FindLibraryTooth(tooth);
    if (!library) return tl::unexpected(library.error());
    const xMarginLine& neck = design.margins.at(tooth);
    const MeshPtr natural = thimbles::AboveNeck(design.Mesh(Natural, tooth), neck.points, neck.direction);
    const ml::vec3d up(neck.direction), middle = ml::crest::middle_of(neck.points),
                                        inwards = ml::vec3d(design.Mesh(Model)->GetPointsCenter()) - middle;
    // The frame of the tooth: z is its direction, x points towards the middle of the scan at a
    // right angle to it, and y completes them. Its origin is the middle of the neck.
    teeth::ToothPose pose{ml::normalized(inwards - up * dot(inwards, up)), {}, up, middle};
    pose.y = cross(pose.z, pose.x);
    const xPolyDataPtr own = teeth::PlacedTooth(natural.get(), pose.Inverse());
    // Both boxes are lower and upper bounds in turn for x, y and z. The tooth's is measured in its
    // own frame, as the library's is.
    const double *const to = own->GetBounds(), *const from = (*library)->crown->GetBounds();
    teeth::ToothPose fill;
    for (int axis = 0; axis < 3; ++axis) {
        // Maps one box onto the other, axis by axis. A library tooth from -4 to 4 and a natural
        // one from 1 to 7 give the scale 6 / 8 = 0.75 and the origin 1 + 3 = 4, so -4 goes to 1
        // and 4 to 7.
        const double scale = (to[2 * axis + 1] - to[2 * axis]) / (from[2 * axis + 1] - from[2 * axis]);
        (axis == 0 ? fill.x : axis == 1 ? fill.y : fill.z)[axis] = scale;
        fill.origin[axis] = to[2 * axis] - scale * from[2 * axis];
    }
    const bool pontic = design.KindOf(tooth) == ShellTooth::LibraryPontic;
    // Read from the right: first into the box of the tooth, then from its frame back into the jaw.
    // A pontic uses the scale found for the library crown.
    xPolyDataPtr placed = teeth::PlacedTooth((pontic ? (*library)->pontic : (*library)->crown).get(), pose * fill);
    FitToTooth(*placed, {tooth, {}, natural});
    design.Set(Crown, tooth, std::move(placed));
    return {};
}

/// Between the teeth that stand beside their gaps.
Status FillGaps(PreOpDesign& design, const std::vector<int>& missing, Job& job) {
    std::vector<teeth::CrownSite> row;
    // Teeth with necks go in as well, for they bound the gaps. Those without one start empty.
    for (const int tooth : design.Restored()) {
        const auto neck = design.margins.find(tooth);
        neck == design.margins.end() ? row.push_back({tooth, {}, {}})
                                     : row.push_back({tooth, neck->second.points, neck->second.direction});
    }
    if (Status found = teeth::FindRoomForPontics(row, design.Mesh(Model)); !found) return found;
    // Must wait until the room is found, because that needs the neighbours. From here on the row
    // has just the missing teeth, and the poses match it by index.
    std::erase_if(row, [&](const teeth::CrownSite& site) { return !std::ranges::count(missing, site.tooth); });
    const auto poses = teeth::PlaceCrowns(row, design.Mesh(Model), design.Mesh(Antagonist), job);
    if (!poses) return tl::unexpected(poses.error());
    for (std::size_t i = 0; i < row.size(); ++i) {
        const auto library = teeth::FindLibraryTooth(row[i].tooth);
        if (!library) return tl::unexpected(library.error());
        // These are pontics in every case, since SetKind refuses crowns for teeth that the scan
        // lacks.
        design.Set(Crown, row[i].tooth,
                   teeth::PlacedCrown(row[i], (*library)->pontic.get(), (*poses)[i], design.Mesh(Antagonist)));
    }
    return {};
}

Status PlaceTeeth(CrownDesign& crowns, Job& job) {
    PreOpDesign& design = Own(crowns);
    std::vector<int> missing;
    // Segmented teeth get a copy, so shaping the crown leaves the natural tooth alone. Other teeth
    // found in the scan are laid over at once, while missing ones are gathered and placed
    // together.
    for (const int tooth : design.Restored())
        if (IsSegmented(design.KindOf(tooth)))
            design.meshes[{Crown, tooth}] = Copy(*design.Mesh(Natural, tooth));
        else if (!design.Mesh(Natural, tooth))
            missing.push_back(tooth);
        else if (Status placed = LayOver(design, tooth); !placed)
            return placed;
    return missing.empty() ? Status() : FillGaps(design, missing, job);
}

}  // namespace

Result<xPolyDataPtr> PreOpSteps::MakeGum(const CrownDesign& design, Job& job) {
    // Pontics in gaps have no natural tooth, so there is nothing to take off for them.
    std::set<int> gone;
    for (const int tooth : design.Restored())
        if (design.Mesh(Natural, tooth)) gone.insert(tooth);
    return thimbles::TakeTeethOff(design.Mesh(Model), static_cast<const PreOpDesign&>(design).labels, gone, job);
}

Act<CrownDesign> PreOpSteps::SetKind(int tooth, ShellTooth kind) {
    return [=](CrownDesign& crowns, Job&) -> Status {
        PreOpDesign& design = Own(crowns);
        // A tooth that isn't among the kinds is passed over without a failure. The choice takes
        // effect in the design's teeth when TakeKinds runs.
        if (!design.kinds.count(tooth)) return {};
        if (!design.Mesh(Natural, tooth) && kind != ShellTooth::LibraryPontic && kind != ShellTooth::Skip)
            return OfTooth(tooth, {Failure::Kind::BadInput,
                                   QT_TR_NOOP("The scan doesn't have it, so it can only become a pontic.")});
        design.kinds[tooth] = static_cast<int>(kind);
        return {};
    };
}

Act<CrownDesign> PreOpSteps::FindBestDirection(const std::vector<int>& teeth) {
    // The act keeps its own copy of the teeth, and makes the search from the design that it is run
    // on.
    return
        [=](CrownDesign& design, Job& job) { return FindBestDirectionBy(AlongTeeth(Own(design)), teeth)(design, job); };
}

std::map<int, int> PreOpSteps::FindLeaning(const CrownDesign& design) {
    constexpr double Back = 20, Front = 35;  // degrees
    const ml::vec3d up = UpOf(static_cast<const PreOpDesign&>(design));
    std::map<int, int> leaning;
    for (const int tooth : design.Crowned()) {
        const ml::vec3d way(design.DirectionOf(tooth));
        // The angle from sine and cosine together, from 0 to 180 degrees. The length of either
        // vector cancels out.
        const double angle = std::atan2(length(cross(way, up)), dot(way, up)) * 180 / std::numbers::pi;
        // The last digit is the place from the midline, so 4 and above are back teeth. At 25
        // degrees tooth 14 is listed and tooth 11 isn't. A tooth without a direction is skipped,
        // and 20.4 is listed as 20.
        if (length(way) > 0 && angle > (tooth % 10 > 3 ? Back : Front)) leaning[tooth] = static_cast<int>(angle + 0.5);
    }
    return leaning;
}

void PreOpSteps::Add(WorkflowTable& table) {
    const auto any = &Workflow<CrownDesign>::Any;
    auto& segmentation = table.steps[CrownSegmentation];
    segmentation.title = QT_TR_NOOP("Crown Segmentation");
    segmentation.shows = {{Model, 1}, {Antagonist, 0}};
    segmentation.guest = SegmentationWorkflow::Open;
    segmentation.ways = {{0, ToothTypeSelection, QT_TR_NOOP("Next Step"), {any(TakeSegmentedCrowns)}, {}}};
    auto& types = table.steps[ToothTypeSelection];
    types.title = QT_TR_NOOP("Tooth Type Selection");
    types.panel = "PreOpToothTypes";
    types.makes = {Natural};
    types.shows = {{Model, 0.5}, {Natural, 1}};
    // TakeKinds settles which teeth count before the others go through them. PlaceTeeth comes
    // last, since LayOver needs the directions.
    types.ways = {{0,
                   TeethPlacement,
                   QT_TR_NOOP("Next Step"),
                   {any(TakeKinds), any(ShowTeeth), any(FindTeethDirections), any(PlaceTeeth)},
                   {}}};
    auto& placement = table.steps[TeethPlacement];
    placement.title = QT_TR_NOOP("Teeth Placement");
    placement.panel = "CrownPlacement";
    placement.makes = {Prepared, Crown};
    placement.shows = {{Model, 0.5}, {Antagonist, 1}, {Crown, 1}};
    placement.ways = {{0, InsertDirections, QT_TR_NOOP("Next Step"), {}, {}}};
    // Gets no ways here; a caller that sets none leaves the workflow at this step.
    auto& directions = table.steps[InsertDirections];
    directions.title = QT_TR_NOOP("Insert Directions");
    directions.panel = "PreOpDirections";
    directions.shows = {{Model, 0.5}, {Prepared, 1}};
    table.pontics = table.byTooth = true;
}
