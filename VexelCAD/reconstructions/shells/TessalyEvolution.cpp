/*
 * Shapes healing abutments after the crowns of a waxup. The table is a renumbered abutment
 * workflow in which the wax is parted into crowns, either by itself or by the user in a
 * segmentation guest. Both ways then move the margins to where the crowns meet the gum. Next the
 * crowns are cut by a plane to become abutments, and last the gum is opened around them with an
 * offset that the user sets. The designs begin as those of the waxup egg shells, so a case needs a
 * waxup.
 */
#include "VexelCAD/reconstructions/shells/TessalyEvolution.h"

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/waxups/PartWaxup.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using AbutmentWorkflow::Restoration;
using WaxupWorkflow::Waxup;

namespace {

// Parts the waxup among the chosen teeth and keeps the pieces of those with a plan. It reads the
// last ring of each profile, so the profiles must be made before.
Status PartWax(AbutmentDesign& design, Job& job) {
    constexpr float Reach = 5;  // the wax may end above the gum
    std::vector<int> row;
    for (const auto& [tooth, kind] : design.teeth) row.push_back(tooth);
    // The teeth come out of the design by number, but parting needs them in the order in which
    // they stand.
    std::ranges::sort(row, {}, teeth::OrderOf);
    ml::vec3f up;
    for (const auto& [tooth, plan] : design.plans) up += plan.direction;
    std::vector<waxups::Site> sites;
    for (const int tooth : row) {
        // Without a plan a tooth has no margin and takes the mean direction of the implants. It
        // still gets a site, so that its wax doesn't fall to its neighbours.
        waxups::Site& site = sites.emplace_back(waxups::Site{tooth, {}, ml::normalized(up), Reach});
        const auto plan = design.plans.find(tooth);
        if (plan == design.plans.end()) continue;
        site.margin = abutments::Sample(plan->second.profile.controls.back());
        site.direction = plan->second.direction;
    }
    auto parts = waxups::PartWaxup(design.Mesh(Waxup), sites, job);
    if (!parts) return tl::unexpected(parts.error());
    // The parts match the sites by index. With plans for 13 and 11 and a pontic at 12, three parts
    // come back, and the middle one isn't kept.
    for (std::size_t i = 0; i < sites.size(); ++i)
        if (design.plans.count(sites[i].tooth)) design.Set(Restoration, sites[i].tooth, std::move((*parts)[i]));
    return {};
}

/// Its teeth, and those of the patient that it shows beside them, are told apart by the user.
std::unique_ptr<xReconstruction> OpenWax(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs jaws;
    for (const auto& host : hosts) {
        // A copy, so putting the waxup in the place of the scan changes what the segmentation sees
        // and not the host.
        const auto jaw = std::make_shared<Design>(*host);
        jaw->meshes[{Roles::Model, 0}] = host->Shared(Waxup);
        jaws.push_back(jaw);
    }
    return SegmentationWorkflow::Open(jaws);
}

// Each tooth with a plan must have been segmented. The first that wasn't ends it with its number,
// though crowns taken before that stay in the design.
Status TakeSegmentedWax(AbutmentDesign& design, Job&) {
    const SegmentationDesign own =
        dynamic_cast<const Reconstruction<SegmentationDesign>&>(*design.guest).TakeJaw(design.jaw);
    for (const auto& [tooth, plan] : design.plans) {
        const MeshPtr crown = own.Shared(SegmentationWorkflow::Crown, tooth);
        if (!crown) return OfTooth(tooth, {Failure::Kind::BadInput, QT_TR_NOOP("It wasn't segmented. Click on it.")});
        design.meshes[{Restoration, tooth}] = crown;
    }
    return {};
}

// Adds the distances between neighbouring points: (0, 0), (3, 0) and (3, 4) give 7. The last point
// isn't joined to the first, and fewer than two points give 0.
double LengthOf(const abutments::Ring& line) {
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i) length += ml::distance(line[i - 1], line[i]);
    return length;
}

/// The gum opens where the crown goes into it. Where the wax ends above it the margin stays as it was proposed.
Status FollowWax(AbutmentDesign& design, Job& job) {
    // Goes through a copy of the plans, because TraceMargin works on the design itself.
    for (const auto& [tooth, plan] : AbutmentPlans(design.plans)) {
        const auto meetings = abutments::FindMeetings(design.Mesh(Restoration, tooth), design.Mesh(Roles::Model));
        // A crown can meet the gum in several lines; the longest is taken as the one around it.
        const auto longest = std::ranges::max_element(meetings, {}, LengthOf);
        // The check for no line at all must come first, since the second part reads the line.
        // Either way the proposed margin stays, and this is no failure.
        if (longest == meetings.end() || !abutments::TakeMargin(*longest, plan.seat)) continue;
        if (Status traced = AbutmentWorkflow::TraceMargin(tooth, *longest)(design, job); !traced) return traced;
    }
    return {};
}

/// Under the top of what is scanned later, so that this stays free; in the middle of the crown at most.
abutments::FlatTop PlaneOf(const AbutmentDesign& design, int tooth) {
    constexpr float Under = 1;
    const abutments::Seat& seat = design.plans.at(tooth).seat;
    abutments::FlatTop plane =
        AbutmentWorkflow::StartFlatTop(design.plans.at(tooth), design.Mesh(AbutmentWorkflow::Restoration, tooth));
    // Without a marker to keep free, the plane stays where StartFlatTop put it.
    const MeshPtr marker = ScanBodies::Placed(design.implants.at(tooth), ImplantPart::Marker);
    if (!marker) return plane;
    // Height above the platform, measured along the axis of the implant.
    const auto height = [&](const ml::vec3f& p) { return dot(p - seat.platform, seat.axis); };
    float top = 0;
    for (const ml::vec3f& p : marker->Points()) top = std::max(top, height(p));
    // Moves the plane down or not at all. With the marker's top at 7 the limit is 6, so a plane at
    // 9 goes down by 3, while one at 5 stays.
    plane.origin = plane.origin - seat.axis * std::max(0.f, height(plane.origin) - (top - Under));
    return plane;
}

Status CutCrowns(AbutmentDesign& design, Job& job) {
    // No shrinking and no angle, so that the abutment keeps the shape of the crown below the
    // plane.
    constexpr TAbutmentParams Whole{
        .Kind = TAbutmentKind::Anatomical, .ShrinkValue = 0, .Angle = 0, .BottomRadius = 0, .TopRadius = 0.1f};
    // Replaces whatever planes the plan had with a single one, before the posts are shaped.
    for (auto& [tooth, plan] : design.plans) plan.flatTops = {PlaneOf(design, tooth)};
    return AbutmentWorkflow::ShapePosts(Whole, std::nullopt)(design, job);
}

// Holds for designs of this workflow alone, whose kind is EvolutionDesign.
EvolutionDesign& Own(AbutmentDesign& design) {
    return static_cast<EvolutionDesign&>(design);
}

/// The gum lies against the abutments until they are made, and then as far beside them as the user wants.
Status FreeAbutments(AbutmentDesign& design, Job& job) {
    // The rings are widened in a copy, so the margins of the design stay and running this again
    // doesn't add the offset twice.
    AbutmentDesign wider = design;
    for (auto& [tooth, plan] : wider.plans)
        for (ml::vec3f& p : plan.profile.controls.back()) {
            const ml::vec3f way = p - plan.seat.platform;
            // Moves each point straight away from the axis and keeps its height. With the axis
            // along z through the origin and an offset of 0.2, (3, 0, 2) becomes (3.2, 0, 2). The
            // offset is read from the original design, because the copy is a plain AbutmentDesign
            // without that field.
            p += normalized(way - plan.seat.axis * dot(way, plan.seat.axis)) * Own(design).subtractionOffset;
        }
    if (Status open = AbutmentWorkflow::OpenGum(wider, job); !open) return open;
    // The gum is all that is taken from the copy, and only if it could be opened.
    design.meshes[{AbutmentWorkflow::Gingiva, 0}] = wider.Shared(AbutmentWorkflow::Gingiva);
    return {};
}

}  // namespace

// Reads the first design alone, so there must be at least one.
float TessalyEvolution::GetSubtractionOffset(const xReconstruction& workflow) {
    return static_cast<const EvolutionDesign&>(*workflow.Take().front()).subtractionOffset;
}

Act<AbutmentDesign> TessalyEvolution::SetSubtractionOffset(float offset) {
    return [offset](AbutmentDesign& design, Job&) -> Status {
        // Just stores the value. The gum follows when FreeAbutments runs on the way out of the
        // planes step.
        Own(design).subtractionOffset = offset;
        return {};
    };
}

const WorkflowTable& TessalyEvolution::Table() {
    enum Step : int {
        RegisterScanAbutments = 2,
        EmergenceProfiles = 6,
        CrownSegmentation = 43,
        TessalyPlanes = 45,
        ExportOptions = 46
    };
    static const WorkflowTable table = [] {
        const auto any = &Workflow<AbutmentDesign>::Any;
        WorkflowTable own =
            AbutmentWorkflow::Table.Renumbered({{AbutmentWorkflow::ScanBodies, RegisterScanAbutments},
                                                {AbutmentWorkflow::EmergenceProfiles, EmergenceProfiles},
                                                {AbutmentWorkflow::Abutments, TessalyPlanes},
                                                {AbutmentWorkflow::Finished, ExportOptions}});
        own.type = 61;
        own.element = "TessalyEvolutionReconstruction";
        own.name = QT_TR_NOOP("Tessaly Evolution");
        own.jaws = "HWOpposingReconstructionsMap";
        own.kind = &DesignKind::Of<EvolutionDesign>();
        own.markers = false;  // the plan has the implants
        own.waxup = true;

        WorkflowTable::Step& registered = own.steps.at(RegisterScanAbutments);
        registered.title = QT_TR_NOOP("Register Scan Abutment");
        registered.shows[Waxup] = 0.3;
        std::vector<WorkflowTable::AnyAct>& found = registered.ways.front().acts;
        // Copied before the wax acts are added, so that the way through the segmentation doesn't
        // part the wax by itself.
        std::vector<WorkflowTable::AnyAct> checked = found;
        // The act that makes the profiles is held back on that way and runs after the guest. On
        // the direct way it stays, right before PartWax, which needs the profiles.
        const WorkflowTable::AnyAct makeProfiles = checked.back();
        checked.pop_back();
        for (const auto act : {PartWax, FollowWax}) found.push_back(any(act));
        // Adding a way may move the others in memory, so the reference to the first way's acts
        // must not be used after this.
        registered.ways.push_back({1, CrownSegmentation, QT_TR_NOOP("Crown Segmentation"), checked, {}});

        WorkflowTable::Step& segmentation = own.steps[CrownSegmentation];
        segmentation.title = QT_TR_NOOP("Crown Segmentation");
        segmentation.guest = OpenWax;
        // FollowWax comes last, as it needs both the profiles and the crowns.
        segmentation.ways.push_back({0,
                                     EmergenceProfiles,
                                     QT_TR_NOOP("Emergence Profile"),
                                     {makeProfiles, any(TakeSegmentedWax), any(FollowWax)},
                                     {}});

        WorkflowTable::Step& profiles = own.steps.at(EmergenceProfiles);
        profiles.makes.insert(Restoration);
        profiles.shows[Restoration] = 0.2;
        // Drops the other ways, so that the one left leads on through the cut.
        profiles.ways.resize(1);
        profiles.ways.front().label = QT_TR_NOOP("Next Step");
        // Takes the place of the last act, while the acts before it still run.
        profiles.ways.front().acts.back() = any(CutCrowns);

        WorkflowTable::Step& planes = own.steps.at(TessalyPlanes);
        planes.title = QT_TR_NOOP("Crown Planes"), planes.panel = "CrownPlanes";
        planes.ways.front().acts.push_back(any(FreeAbutments));
        // The crowns count as made by the profiles step now, and not by this one.
        planes.makes.erase(Restoration);
        return own;
    }();
    return table;
}

// Begins like the waxup egg shells and puts a design of this kind in the place of each. The offset
// keeps its default.
static Result<WorkflowTable::Designs> Begin(const WorkflowCase& material) {
    auto designs = EggShell::Begin(material, true);
    if (designs)
        for (auto& design : *designs) {
            const auto own = std::make_shared<EvolutionDesign>();
            static_cast<EggShellDesign&>(*own) = static_cast<const EggShellDesign&>(*design);
            // The copied step number belongs to another table, so it is set to the first step of
            // this one.
            own->step = TessalyEvolution::Table().steps.begin()->first;
            design = own;
        }
    return designs;
}

void TessalyEvolution::Register() {
    Workflows::Register({&Table(), Begin, "CrownBridge",
                         QT_TR_NOOP("<b>WAXUP BASED</b> workflow that includes:<ul><li>Healing abutments for the "
                                    "implants of the plan, in the shape of their crowns</ul>"),
                         [](const WorkflowTable& t) { return std::make_unique<Reconstruction<AbutmentDesign>>(t); }});
}
