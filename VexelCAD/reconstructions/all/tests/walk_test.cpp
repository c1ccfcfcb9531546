/*
 * Walks through workflows step by step on phantom heads, to prove that their ways lead there and
 * back whatever goes wrong. Own or Plain gives the cases; Walk begins one, lets Hands do what a
 * user would do on a panel, saves and loads the project, and tries the ways from there. The acts
 * of the table are wrapped by Fragile, which keeps their results for the next time and fails or
 * cancels when Trouble says so. Trouble is global: Walk sets it and the wrapped acts count in it,
 * so two walks can't run at the same time.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/library/grafts/tests/areas.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/stackedguides/NaturalGuides.h"
#include "VexelCAD/library/stackedguides/tests/planned.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/abutments/DravikAbutment.h"
#include "VexelCAD/reconstructions/all/AllWorkflows.h"
#include "VexelCAD/reconstructions/bars/BarOnCustomAbutments.h"
#include "VexelCAD/reconstructions/bars/BarOnScanAbutments.h"
#include "VexelCAD/reconstructions/bars/BarParts.h"
#include "VexelCAD/reconstructions/copies/CompareWorkflow.h"
#include "VexelCAD/reconstructions/copies/CopyScans.h"
#include "VexelCAD/reconstructions/copies/CopyWorkflow.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/grafts/BoneSegmentation.h"
#include "VexelCAD/reconstructions/grafts/GraftWorkflow.h"
#include "VexelCAD/reconstructions/hybrids/Formaxa.h"
#include "VexelCAD/reconstructions/hybrids/Hybrid.h"
#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"
#include "VexelCAD/reconstructions/inlays/InlayWorkflow.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/provisionals/ProvisionalWorkflow.h"
#include "VexelCAD/reconstructions/provisionals/tests/planned.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/sandbox/ConnectorsWorkflow.h"
#include "VexelCAD/reconstructions/sandbox/SandboxWorkflow.h"
#include "VexelCAD/reconstructions/sandbox/SplittingWorkflow.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/segmentation/ToothSegmentation.h"
#include "VexelCAD/reconstructions/shells/EggShell.h"
#include "VexelCAD/reconstructions/shells/EggShellPreOp.h"
#include "VexelCAD/reconstructions/shells/TessalyEvolution.h"
#include "VexelCAD/reconstructions/shells/ThimblePreOp.h"
#include "VexelCAD/reconstructions/slotguides/SlotGuideWorkflow.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/splints/SplintWorkflow.h"
#include "VexelCAD/reconstructions/splints/TMJDiagnosis.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelCAD/reconstructions/stackedguides/Reduction.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

namespace {

using Cases = std::vector<WorkflowCase>;

/// Which act is to go wrong, counted from the beginning of a way, and how.
struct {
    // Acts count from 0 over all jaws of a way, so -1 matches none and lets all of them succeed.
    int act = -1, acts = 0;
    // Cancels the job instead of returning a failure.
    bool cancelled = false;
} Trouble;

/// An act whose result is computed once for each jaw, and which can be made to go wrong after its work is done.
WorkflowTable::AnyAct Fragile(const WorkflowTable::AnyAct& act, const DesignKind& kind) {
    // The meshes before the act and the whole design after it, which is enough to tell later what
    // the act has changed.
    struct Result {
        std::map<Part, MeshPtr> given;
        std::shared_ptr<Design> made;
    };
    // The results are behind a shared pointer because a std::function can be copied, and all
    // copies of an act have to find the same ones. The kind is held by reference and must outlive
    // the act.
    return [&kind, act, results = std::make_shared<std::map<int, Result>>()](Design& design, Job& job) -> Status {
        // Found by the jaw alone, not by the input: the walk has to bring a jaw to this act in the
        // same state each time, or it gets a result that belongs to another state.
        if (const auto known = results->find(design.jaw); known == results->end()) {
            const auto given = design.meshes;
            // A real failure isn't kept, so the act is tried again the next time.
            if (Status done = act(design, job); !done) return done;
            (*results)[design.jaw] = {given, kind.make(&design)};
        } else {
            // A fresh one for each replay, so that the fields are exchanged with it and the kept
            // result stays whole for the next time.
            const auto made = kind.make(known->second.made.get());
            for (const auto& field : kind.fields) field.exchange(design, *made);
            // What the act took away goes here too.
            std::erase_if(design.meshes, [&](const auto& mesh) { return !made->meshes.count(mesh.first); });
            // A mesh that the act left alone is the same pointer before and after. It is passed
            // over, so that the design keeps the one it has now, which after loading is another
            // object.
            for (const auto& [part, mesh] : made->meshes)
                if (const auto old = known->second.given.find(part);
                    old == known->second.given.end() || old->second != mesh)
                    design.meshes[part] = mesh;
        }
        // Comes after the work is done, so the design has already changed when the trouble starts,
        // and the workflow has to undo that.
        if (Trouble.acts++ != Trouble.act) return {};
        if (!Trouble.cancelled) return Fail(Failure::Kind::NoResult, "trouble");
        // The act itself reports success here, so whoever runs it has to notice that the job was
        // cancelled.
        job.Cancel();
        return {};
    };
}

// Works on a copy, so the registered table stays as it is. Only the acts are replaced; conditions,
// choices and labels are kept.
WorkflowTable Fragile(WorkflowTable table) {
    for (auto& [number, step] : table.steps)
        for (auto& way : step.ways)
            for (auto& act : way.acts) act = Fragile(act, *table.kind);
    return table;
}

/// Two teeth that are prepared for crowns, and a gap between them.
const phantom::Head& Prepared() {
    // Made once and shared by all cases of a run.
    static const phantom::Head head = MakePrepared({35, 37});
    return head;
}

/// Two for inlays.
const phantom::Head& Hollowed() {
    static const phantom::Head head([] {
        phantom::HeadOptions options;
        options.cavities = {45, 26};
        options.boxes = {47};
        return options;
    }());
    return head;
}

MeshPtr WaxupOf(const phantom::Head& head, const std::vector<int>& teeth, int triangles = 40'000) {
    return ToMesh(head.Waxup({.teeth = teeth, .triangles = triangles}));
}

/// And one with an implant.
const phantom::Head& Implanted() {
    static const phantom::Head head([] {
        phantom::HeadOptions options;
        options.implants = {46};
        options.stumps = {35};
        return options;
    }());
    return head;
}

/// With a base for crowns.
std::shared_ptr<const xImplantLibraryEntry> GenericImplant() {
    static const auto known = [] {
        const xImplantsDatabase all({"Resources/cad_implant_libraries"});
        // The first leaf of the first library, copied so that the meshes are loaded into an entry
        // of its own. The path is relative, so the test has to be started where Resources lies.
        auto own = std::make_shared<xImplantLibraryEntry>(*all.GetImplantLibraries().at(0).Leaves().front());
        EXPECT_TRUE(own->LoadMeshes());
        return own;
    }();
    return known;
}

/// Without teeth, for a bar.
const phantom::Head& Toothless() {
    static const phantom::Head head([] {
        phantom::HeadOptions options;
        options.edentulous = true;
        options.implants = {34, 36};
        return options;
    }());
    return head;
}

Status PlaceImplants(xReconstruction& workflow) {
    const QString element = workflow.GetElementName();
    // Workflows with these names get an entry with a base and its meshes; for the others an empty
    // entry will do.
    const bool onBases =
        element.startsWith("ScanAbutment") || element.startsWith("Hybrid") || element.startsWith("Quenra");
    const Act<Design> place = [onBases](Design& design, Job&) -> Status {
        // The implants of both heads, 46 from one and 34 and 36 from the other. The numbers don't
        // overlap, so a design finds its own by its teeth.
        std::vector<phantom::ImplantTruth> implants = Implanted().Truth().implants;
        for (const phantom::ImplantTruth& truth : Toothless().Truth().implants) implants.push_back(truth);
        for (const phantom::ImplantTruth& truth : implants) {
            if (!design.teeth.count(truth.fdi)) continue;
            xMarkerRegistration& found = design.implants[truth.fdi];
            found.implant = onBases ? GenericImplant() : std::make_shared<xImplantLibraryEntry>();
            const ml::vec3d axis(truth.axis.data()), side(truth.flat.data());
            // Three axes and an origin: the flat side, the direction across both, the implant's
            // axis, and the platform.
            found.transform = {side, ml::cross(axis, side), axis, ml::vec3d(truth.platform.data())};
            // Gets the finished registration, so the transform has to be set before.
            ScanBodies::Remember(found, *design.Mesh(Roles::Model));
        }
        return {};
    };
    return workflow.Change("Scan Bodies", {Workflow<Design>::Any(place)});
}

// Traces the margins that the phantoms know, for the teeth that a jaw has, and hands each to the
// workflow through `set`, which makes an act from it. Crowns and models need the same work and
// differ just in that function and their design. The first line that can't be traced ends it all.
template <class D>
Status TraceMargins(xReconstruction& workflow, Act<D> (*set)(const xMarginLine&)) {
    std::vector<phantom::MarginTruth> margins = Prepared().Truth().margins;
    for (const phantom::MarginTruth& truth : Hollowed().Truth().margins) margins.push_back(truth);
    for (const auto& jaw : workflow.Take()) {
        // Made once for a jaw and used for all its teeth.
        const auto detection = xMarginLineDetection::Make(jaw->Mesh(Roles::Model));
        if (!detection) return tl::unexpected(detection.error());
        for (const phantom::MarginTruth& truth : margins) {
            if (!jaw->teeth.count(truth.fdi)) continue;
            xMarginLine line;
            line.tooth = truth.fdi;
            // Four seeds at the quarters of the known line: of 200 points, those at 0, 50, 100 and
            // 150. What lies between them is left to the tracing.
            for (std::size_t i = 0; i < 4; ++i) line.seeds.emplace_back(truth.line[truth.line.size() * i / 4].data());
            auto points = detection->Trace(line.seeds);
            if (!points) return tl::unexpected(points.error());
            line.points = std::move(*points);
            // A change of its own for each tooth, as a user would make them one by one.
            if (Status kept = workflow.Change("Margin Line", {Workflow<D>::Any(set(line))}); !kept) return kept;
        }
    }
    return {};
}

Status ClickTeeth(xReconstruction& workflow) {
    // The cast is to a reference, so a workflow of another kind throws here instead of giving
    // null.
    auto& segmentation = dynamic_cast<Reconstruction<SegmentationDesign>&>(workflow);
    // The segmentation may be the guest of another workflow; the first one in the document tells
    // whose.
    const QString host = xDocument::GetInstance()->GetReconstructions().at(0)->GetElementName();
    const bool oneSide = host == TeethLibraryWorkflow::Table.element;
    for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
        std::vector<ToothMark> marks;
        // Upper teeth have numbers below 30. For the teeth library one side is marked: quadrants 1
        // and 4 leave 1 when divided by 3, so 16 and 46 pass while 26 and 36 don't. For others it
        // is the fifth tooth of each quadrant: 15, 25, 35 and 45.
        for (const phantom::ToothTruth& tooth : phantom::Head().Truth().teeth)
            if ((tooth.fdi < 30) == (jaw == xDocument::Maxilla) &&
                (oneSide ? tooth.fdi / 10 % 3 == 1 : tooth.fdi % 10 == 5))
                marks.push_back({tooth.fdi, ml::vec3f(tooth.tip.data()), 0});
        if (Status set = segmentation.Change("Point Added", {SegmentationWorkflow::SetMarks(jaw, marks)}); !set)
            return set;
    }
    if (host == TessalyEvolution::Table().element) return {};  // wax has none
    const Act<SegmentationDesign> withGingiva = [](SegmentationDesign& design, Job&) -> Status {
        // Both flags are set first, then the comma gives back an empty Status, which means
        // success.
        return design.gingiva = design.keepCrowns = true, Status();
    };
    return segmentation.Change("Extract Gingiva Segmentation", {withGingiva});
}

Status MarkTeeth(xReconstruction& workflow) {
    std::vector<ToothMarker> markers;
    // Under a hybrid 45 stays out, and the implant is marked instead.
    const bool onImplant =
        xDocument::GetInstance()->GetReconstructions().at(0)->GetElementName() == Hybrid::Table().element;
    for (const phantom::ToothTruth& tooth : phantom::Head().Truth().teeth)
        if (tooth.fdi == 35 || (tooth.fdi == 45 && !onImplant))
            markers.push_back({tooth.fdi, ml::vec3f(tooth.tip.data())});
    // An implant has no tip to click, so its marker floats 9 above the platform, along the axis.
    for (const phantom::ImplantTruth& implant : Implanted().Truth().implants)
        if (onImplant)
            markers.push_back(
                {implant.fdi, ml::vec3f(ml::vec3d(implant.platform.data()) + ml::vec3d(implant.axis.data()) * 9.)});
    return dynamic_cast<Reconstruction<SetupDesign>&>(workflow).Change(
        "Place Marker", {SetupWorkflow::SetMarkers(xDocument::Mandible, {.markers = markers})});
}

/// Along the ridges of jaws without teeth.
Status MarkRidge(xReconstruction& workflow) {
    auto& setup = dynamic_cast<Reconstruction<SetupDesign>&>(workflow);
    for (const SetupDesign& design : setup.Take()) {
        std::vector<ToothMarker> markers;
        const auto ridge = FindArch(design.Mesh(Roles::Model), design.up);
        const bool isUpper = design.jaw == xDocument::Maxilla;
        const bool fromRight = ridge.front().x < ridge.back().x;
        // Listed from one end of the arch to the other; a ridge that runs the other way takes them
        // in reverse.
        const std::vector<int> teeth = isUpper ? std::vector{17, 13, 11, 23, 27} : std::vector{47, 43, 41, 33, 37};
        for (std::size_t i = 0; i < teeth.size(); ++i) {
            // Spreads the five markers over the ridge and stays two points off both ends: of 45
            // points it takes 2, 12, 22, 32 and 42. The ridge needs at least 5 points, as the
            // sizes are unsigned.
            const std::size_t at = 2 + (ridge.size() - 5) * i / (teeth.size() - 1);
            markers.push_back({teeth[fromRight ? i : teeth.size() - 1 - i], ml::vec3f(ridge[at])});
        }
        if (Status set = setup.Change("Place Marker", {SetupWorkflow::SetMarkers(design.jaw, {.markers = markers})});
            !set)
            return set;
    }
    return {};
}

/// As it was proposed.
Status DrawBase(xReconstruction& workflow) {
    for (const DentureDesign& design : DentureWorkflow::Take(workflow))
        if (Status made =
                DentureWorkflow::Change(workflow, "Generate Base",
                                        DentureWorkflow::MakeBase(design.jaw, design, design.contour, design.contour));
            !made)
            return made;
    return {};
}

/// Gum in the gap of 36.
Status DrawGingiva(xReconstruction& workflow) {
    const auto& gaps = phantom::Head().Truth().gaps;
    const auto gap = std::ranges::find(gaps, 36, &phantom::GapTruth::fdi);
    auto& setup = dynamic_cast<Reconstruction<SetupDesign>&>(workflow);
    const auto jaw = setup.TakeJaw(xDocument::Mandible).Mesh(Roles::BlockoutSurface)->polygon_tree();
    TGingivaParams params;
    auto& contour = params.BaseContours.emplace_back();
    // A square with sides of 8 around the crest, lifted by 2 and then moved to the nearest points
    // of the surface, so that the contour lies on it.
    for (const auto& [x, y] : {std::pair(-4, -4), {4, -4}, {4, 4}, {-4, 4}})
        contour.push_back(jaw->closest(vec3f(ml::vec3d(gap->crest.data()) + ml::vec3d(x, y, 2))).point);
    return setup.Change("Contours", {DigitalWaxup::SetGingiva(xDocument::Mandible, params)});
}

/// Onto the middle of the bar, and in the middle of it a line around the locator.
Status PutLocator(xReconstruction& workflow) {
    const Act<BarDesign> put = [](BarDesign& bar, Job& job) -> Status {
        // One is enough: another visit to this step mustn't add a second.
        if (!BarParts::Standing(bar).empty()) return {};
        xPolyData* const body = bar.Mesh(BarRoles::Merged, bar.Restored().front());
        const ml::vec3d up(bar.up), top = ml::vec3d(body->GetPointsCenter()) + up * 20.;
        // Looks down from 20 above the centre of the bar to 20 below it. A hit after 17 puts the
        // locator 3 above the centre; without a hit it stands at the centre itself.
        const auto hit = body->polygon_tree()->first_hit({top, up * -1.}, 0, 40);
        const ml::frame upright = ml::frame::upright({}, {0, 0, 1});
        // Made at the origin, since Add gets the place as a frame of its own.
        const MeshPtr locator(bars::MakeSpacer({.BottomExtRadii = 1.9f, .BottomIntRadii = 1.9f, .Height = 2}, upright));
        const ml::frame place = ml::frame::upright(top - up * (hit ? hit.t : 20.), up);
        return BarParts::Add({BarPart::Kind::Locator, "Collar", {{BarParts::Locator, locator}}}, place)(bar, job);
    };
    return workflow.Change("Add Locator", {Workflow<BarDesign>::Any(put)});
}

Status LineLocators(xReconstruction& workflow) {
    // The second point of a locator's own mesh stands for the user's click, so that it surely lies
    // on the body.
    const Act<BarDesign> line = [](BarDesign& bar, Job& job) -> Status {
        for (const int number : BarParts::Standing(bar, BarPart::Kind::Locator))
            if (Status set = BarParts::SetMargin(number, bar.Mesh(BarParts::Locator, number)->Points()[1])(bar, job);
                !set)
                return set;
        return {};
    };
    return workflow.Change("Margin Line", {Workflow<BarDesign>::Any(line)});
}

/// Away from the flat base.
Status DrawInside(xReconstruction& workflow) {
    const auto design = workflow.Take().front();
    xPolyData* const denture = design->Mesh(WaxupWorkflow::Waxup);
    std::vector<float> sides;
    // One value for each point, in the order of the points: positive up to 3 above the lowest one,
    // negative higher up. With the lowest at -5, a point at -4 gets 2 and one at 0 gets -2.
    for (const vec3f& p : denture->Points()) sides.push_back(static_cast<float>(denture->GetBounds()[4]) + 3 - p.z);
    return workflow.Change("Denture Margin Line",
                           {Workflow<CopyDesign>::Any(CopyScans::SetInside(design->jaw, sides))});
}

/// They are cut many times here.
Status KeepEdges(xReconstruction& workflow) {
    const Act<BarDesign> sharp = [](BarDesign& bar, Job&) -> Status { return bar.slotRoundness = 0, Status(); };
    return workflow.Change("Cut Roundness", {Workflow<BarDesign>::Any(sharp)});
}

// The cube's coordinates serve as shares of the way between the two corners: from 6 to 10, a share
// of 0.5 gives 8.
MeshPtr Block(const vec3f& from, const vec3f& to) {
    xPolyDataPtr block = MakeCube();
    for (vec3f& p : block->Points())
        for (int i = 0; i < 3; ++i) p[i] = from[i] + (to[i] - from[i]) * p[i];
    return block;
}

/// Two plates, 2 mm apart.
Status BringObjects(xReconstruction& workflow) {
    xDocument& document = *xDocument::GetInstance();
    std::vector<int> chosen;
    for (const float low : {0.f, 6.f}) {
        const MeshPtr plate = Block({0, 0, low}, {20, 10, low + 4});
        // Asked for in each round, after the plate before is in the document, so that the two get
        // different numbers.
        const int id = chosen.emplace_back(document.GetFirstAvailableObjectId());
        document.AddVisualObject(std::make_shared<xMeshLabel>("Plate", TCADObjectType::Generic, id, plate.get()),
                                 false);
    }
    return workflow.Change("Plates", {Workflow<SandboxDesign>::Any(SandboxWorkflow::Choose(chosen))});
}

vec3f Gap() {
    const auto& gaps = phantom::Head().Truth().gaps;
    return vec3f(std::ranges::find(gaps, 36, &phantom::GapTruth::fdi)->crest.data());
}

/// Over a gap of the lower jaw.
Status MakeGraft(xReconstruction& workflow) {
    const MeshPtr jaw = MakeArch({.triangles = 15'000});
    // Not added to the document. It lives until Change returns, which is as long as the acts run.
    const xMeshLabel bone("Bone", TCADObjectType::Generic, -2, jaw.get());
    const vec3f middle = Gap();
    // One hand serves both tables, so the workflow's name tells what is to be made.
    const bool isVolume = workflow.GetElementName() == GraftWorkflow::VolumeTable().element;
    const auto make = GraftWorkflow::Make(isVolume ? GraftWorkflow::Volume : GraftWorkflow::Graft,
                                          {AreaAround(jaw.get(), middle, 5)}, {});
    // Both in one change and in this order: the base has to be known before anything is made on
    // it.
    return workflow.Change(
        "Bone Graft", {Workflow<GraftDesign>::Any(GraftWorkflow::SetBase(bone)), Workflow<GraftDesign>::Any(make)});
}

Status MergeForGrid(xReconstruction& workflow) {
    const MeshPtr jaw = MakeArch({.triangles = 15'000});
    const xMeshLabel bone("Bone", TCADObjectType::Generic, -2, jaw.get());
    // Gets the address of a local label, which stays valid while the change runs.
    return workflow.Change("Merge Objects", {Workflow<GraftDesign>::Any(GraftWorkflow::Merge({&bone}))});
}

/// In a CT that is all bone.
Status FindBone(xReconstruction& workflow) {
    const auto ct = vtkSmartPointer<vtkImageData>::New();
    ct->SetDimensions(10, 10, 10);
    ct->AllocateScalars(VTK_SHORT, 1);
    // VTK doesn't initialise new scalars, so all 1000 voxels get their value here.
    std::fill_n(static_cast<short*>(ct->GetScalarPointer()), ct->GetNumberOfPoints(), static_cast<short>(1000));
    return workflow.Change("Segment Bone", {Workflow<BoneDesign>::Any(BoneSegmentation::Segment(ct, {}, {}))});
}

Status FindTooth(xReconstruction& workflow) {
    const auto take = ToothSegmentation::TakeJaw(true, {{11, MeshPtr(Block({0, 0, 0}, {8, 7, 20}))}});
    return workflow.Change("Automatic Segmentation", {Workflow<ToothDesign>::Any(take)});
}

Status PutConnector(xReconstruction& workflow) {
    // Two blocks that meet at z = 0 of the connector's own frame, one below and one above.
    const ConnectorsWorkflow::NewConnector one{Block({-1, -1, -2}, {1, 1, 0}), Block({-1, -1, 0}, {1, 1, 2})};
    // The middle of the gap between the plates from BringObjects: they measure 20 by 10 and leave
    // z from 4 to 6 free.
    ml::frame place = ml::frame::upright({10, 5, 5}, {0, 0, 1});
    if (xDocument::GetInstance()->GetReconstructions().at(0)->GetElementName().startsWith("Denture")) {
        // Where the splint and the base come nearest.
        const auto bodies = workflow.Take().front();
        const auto base = bodies->Mesh(ConnectorsWorkflow::Body, 2)->polygon_tree();
        // A squared distance, so bodies more than about 31 apart find no place here and keep the
        // one above.
        float nearest = 1000;
        for (const vec3f& p : bodies->Mesh(ConnectorsWorkflow::Body, 1)->Points())
            if (const auto found = base->closest(p); found.distance2 < nearest) {
                nearest = found.distance2;
                // Halfway between the two points, with the axis along the line that joins them, so
                // that the connector bridges the gap the shortest way.
                place = ml::frame::upright(ml::vec3d(p + found.point) / 2., normalized(ml::vec3d(p - found.point)));
            }
    }
    const auto put = ConnectorsWorkflow::Add(one, place);
    return workflow.Change("Add Connector", {Workflow<ConnectorsDesign>::Any(put)});
}

Status DrawSlot(xReconstruction& workflow) {
    // Other workflows show the same panel; they go on without a slot.
    if (workflow.GetElementName() != SplittingWorkflow::Table().element) return {};
    xMarginLine line;
    // A circle of radius 3 below the middle of the lower plate, in 63 points. The last one, at
    // 6.2, is short of a full turn, so the first isn't repeated.
    for (double turn = 0; turn < 2 * M_PI; turn += 0.1)
        line.points.emplace_back(ml::vec3d(10 + 3 * std::cos(turn), 5 + 3 * std::sin(turn), 0));  // from below
    line.seeds = {line.points.front()};
    const auto set = ModelBuilderWorkflow::SetGingivaSlots(xDocument::Mandible, {line}, {2}, {{}});
    return workflow.Change("Add Slot", {Workflow<ModelBuilderDesign>::Any(set)});
}

Status SubtractSlot(xReconstruction& workflow) {
    return workflow.Change("Subtract", {Workflow<ModelBuilderDesign>::Any(SplittingWorkflow::Subtract({1}))});
}

/// Over the gap, so high that it also leads through the guide.
Status SawOut(xReconstruction& workflow) {
    std::vector<ml::vec3d> outline;
    // A square with sides of 4 around the crest of the gap.
    for (const auto& [x, y] : {std::pair(-2, -2), {2, -2}, {2, 2}, {-2, 2}})
        outline.push_back(ml::vec3d(Gap()) + ml::vec3d(x, y, 0));
    auto slot = SlotPrism::Over(outline, {0, 0, 1}, 4);
    if (!slot) return tl::unexpected(slot.error());
    const Act<SlotGuideDesign> raise = [](SlotGuideDesign& design, Job& job) -> Status {
        // The slot is read back from its mesh, raised from 4 to 15 and put in place again under
        // the same number.
        auto high = SlotPrism::Of(*design.Mesh(SlotGuideWorkflow::Slot, 1));
        EXPECT_TRUE(high && high->SetHeight(15));
        return SlotGuideWorkflow::Reshape(1, *high)(design, job);
    };
    // Raising looks for slot 1, so Add has to come first within the change.
    return workflow.Change(
        "Slot", {Workflow<SlotGuideDesign>::Any(SlotGuideWorkflow::Add(*slot)), Workflow<SlotGuideDesign>::Any(raise)});
}

Status SubtractSawn(xReconstruction& workflow) {
    return workflow.Change("Subtract", {Workflow<SlotGuideDesign>::Any(SlotGuideWorkflow::Subtract({1}, {0}))});
}

// Made once, since cases and hands both take their places from it and have to agree.
const PlannedJaw& Pinned() {
    static const PlannedJaw jaw;
    return jaw;
}

/// With pins and implants.
Cases StackedGuide() {
    auto plan = std::make_shared<StackedPlan>();
    // Enters a sleeve or pin as a site of the plan. The support knows its bore by a plain pointer
    // while the plan needs a shared one, so the bores are searched for the same address.
    const auto add = [&](int number, const stacked::Support& support, bool isPin) {
        StackedSite& site = plan->sites[number];
        site.name = QString::fromStdString(support.Held.Name);
        site.isPin = isPin;
        site.sleeve = support.Held.Sleeve;
        for (const auto& bore : Pinned().bores)
            if (bore.get() == support.Held.Bores.front()) plan->bodies[{StackedGuideWorkflow::Bore, number}] = bore;
    };
    for (const stacked::Support& sleeve : Pinned().sleeves) add(std::stoi(sleeve.Held.Name), sleeve, false);
    // Pins count from 101, which keeps them clear of the sleeves, whose names are read as tooth
    // numbers.
    for (int number = 101; const stacked::Support& pin : Pinned().pins) add(number++, pin, true);
    const MeshPtr jaw = MakePolyData();
    // An object of its own that shares the arrays, so that the static jaw itself isn't handed out.
    jaw->ShallowCopy(Pinned().jaw.get());
    WorkflowCase material{"pinned", {}, jaw, nullptr};
    for (const stacked::Support& sleeve : Pinned().sleeves) {
        const auto& [origin, direction, across, diameter, height] = sleeve.Held.Sleeve;
        xMarkerRegistration& implant = plan->implants[std::stoi(sleeve.Held.Name)];
        implant.implant = std::make_shared<xImplantLibraryEntry>();
        // The implant sits 9 further along the sleeve's direction, with its axis turned back
        // towards the sleeve.
        const ml::frame frame = ml::frame::upright(origin + direction * 9., -direction);
        implant.transform = teeth::ToothPose{frame.x, frame.y, frame.z, frame.origin};
    }
    material.stackedPlan = plan;
    static const phantom::Head toothed;
    material.prosthesis =
        ToMesh(toothed.Waxup({.teeth = {46, 45, 44, 43, 42, 41, 31, 32, 33, 34, 35, 36}, .open = true}));
    return {material};
}

/// What is chosen for the printed bone, and stands on the base.
const MeshPtr& BoneTeeth() {
    static const MeshPtr teeth =
        ToMesh(phantom::Head().Waxup({.teeth = {46, 45, 44, 43, 42, 41, 31, 32, 33, 34, 35, 36}}));
    return teeth;
}

/// Also a set whose prosthesis stands on the base.
Cases StackedGuides() {
    Cases cases = StackedGuide();
    cases.push_back(cases.front());
    cases.back().name = "natural";
    cases.back().prosthesis = BoneTeeth();
    // Cases share their plan by pointer, so it is copied before its kind changes; otherwise the
    // first case would change with it.
    auto plan = std::make_shared<StackedPlan>(*cases.back().stackedPlan);
    plan->kind = 1;
    cases.back().stackedPlan = plan;
    return cases;
}

Status ChangeStacked(xReconstruction& workflow, const Act<StackedGuideDesign>& act) {
    return workflow.Change("Guide", {Workflow<StackedGuideDesign>::Any(act)});
}

/// Within the prosthesis, open towards the tongue.
std::vector<vec3f> AroundScrews(const xReconstruction& workflow) {
    constexpr double Beyond = 10, Outer = 3.2, Inner = 12;
    const auto design = workflow.Take().front();
    std::vector<ml::vec3d> places;
    // Throws if one of these teeth has no channel, so the case has to bring implants for all four.
    for (const int tooth : {46, 43, 33, 36})
        places.emplace_back(static_cast<const StackedGuideDesign&>(*design).channels.at(tooth).seat.platform);
    std::vector<vec3f> outer, inner;
    const auto line = stacked::LeadThrough(places, Beyond);
    for (const ml::vec3d& place : xMeshLibrary::SampleSpline(line, 40, false, SplineCardinal, true)) {
        // Away from the point 0, 30 at the same height, so that the band is widened sideways and
        // not up or down.
        const ml::vec3d out = normalized(place - ml::vec3d(0, 30, place.z));
        outer.emplace_back(place + out * Outer);
        inner.emplace_back(place - out * Inner);
    }
    // The inner side goes in backwards, so that both join into one loop around the band instead of
    // jumping back to its beginning.
    outer.insert(outer.end(), inner.rbegin(), inner.rend());
    return outer;
}

/// What the user does in a step before it can go on, by the name of its panel.
const std::map<QString, std::function<Status(xReconstruction&)>> Hands{
    {"CrownMargins", [](xReconstruction& workflow) { return TraceMargins(workflow, CrownWorkflow::SetMargin); }},
    {"StumpSlots", [](xReconstruction& workflow) { return TraceMargins(workflow, ModelBuilderWorkflow::SetMargin); }},
    {"ScanBodies", PlaceImplants},
    {"TeethAssignment",
     [](xReconstruction& workflow) {
         return workflow.Change("Set Type",
                                {Workflow<CrownDesign>::Any(HybridTeeth::Set({46}, ToothKind::ScanBodyScrew))});
     }},
    {"ProvisionalBlockout",
     [](xReconstruction& workflow) {
         return workflow.Change("Blockout",
                                {Workflow<CrownDesign>::Any(ProvisionalWorkflow::MakeBlockout({.ApplyTool = false}))});
     }},
    {"ProvisionalVolume",
     [](xReconstruction& workflow) {
         return workflow.Change("Volume", {Workflow<CrownDesign>::Any(ProvisionalWorkflow::MakeVolume(0.2f))});
     }},
    {"StackedBlockout",
     [](xReconstruction& workflow) { return ChangeStacked(workflow, Blockout::Make<StackedGuideDesign>); }},
    {"StackedPlanes",
     [](xReconstruction& workflow) {
         // A square with sides of 40 around the origin of the planned level.
         const ml::vec3d& at = Pinned().level.origin;
         return ChangeStacked(
             workflow, StackedGuideWorkflow::SetPlane({at + ml::vec3d(20, 20, 0), at + ml::vec3d(-20, 20, 0),
                                                       at + ml::vec3d(-20, -20, 0), at + ml::vec3d(20, -20, 0)}));
     }},
    {"StackedShell",
     [](xReconstruction& workflow) {
         return ChangeStacked(workflow, [](StackedGuideDesign& design, Job&) {
             using namespace StackedGuideWorkflow;
             // The step decides which shell is made: the one for fixation, or else the default
             // kind.
             const bool isFixation = design.step == CreateFixationGuide;
             const ShellKind kind = isFixation ? FixationShell : ShellKind();
             if (design.isReduction && !isFixation) design.meshes[{BoneProsthesis, 0}] = BoneTeeth();
             // A failure passes through map as it is; the shell enters the design only when there
             // is one.
             return Pinned().MakeShell(-5, design.Mesh(kind.surface)).map([&](xPolyDataPtr&& shell) {
                 design.Set(kind.shell, 0, std::move(shell));
             });
         });
     }},
    {"StackedPins",
     [](xReconstruction& workflow) {
         // Two connectors, beside the first and the fourth sleeve. The first that fails ends it.
         for (const std::size_t sleeve : {0, 3})
             if (Status put =
                     ChangeStacked(workflow, StackedGuideWorkflow::PutConnector(
                                                 {0, TBRGPluginConnectorParams::Medium, Pinned().Beside(sleeve)}));
                 !put)
                 return put;
         return Status();
     }},
    {"StackedOutline",
     [](xReconstruction& workflow) {
         // The panel belongs to more than one step: the reinforcement gets an outline around the
         // screws, the others a circle.
         if (workflow.GetWizardStep() == StackedGuideWorkflow::ReinforcementOutline)
             return ChangeStacked(workflow, StackedGuideWorkflow::SetOutline(AroundScrews(workflow), 0.1f));
         std::vector<vec3f> around;
         // 60 steps of 0.1047 make 6.282, just short of a full turn, so the end doesn't fall on
         // the beginning.
         for (int i = 0; i < 60; ++i)
             around.push_back(vec3f(Pinned().level.origin) +
                              vec3f(45 * std::cos(i * 0.1047f), 45 * std::sin(i * 0.1047f), 0));
         return ChangeStacked(workflow, StackedGuideWorkflow::SetOutline(around, 1.5f));
     }},
    {"StackedEdit",
     [](xReconstruction& workflow) {
         using namespace StackedGuideWorkflow;
         // Half the side of a small cube around a point of the base, so that the text surely meets
         // the body it is added to.
         const ml::vec3d at(workflow.Take().front()->Mesh(Base)->Points().front()), half(0.3, 0.3, 0.3);
         const MeshPtr letters = MakeBoxes({{at - half, at + half}}, {ml::vec3d(1, 0, 0), {0, 1, 0}, {0, 0, 1}});
         return ChangeStacked(workflow, AddText(Base, letters, true));
     }},
    {"DentureMarginLine", DrawInside},
    {"BarLocators", PutLocator},
    {"BarLocatorMarginLines", LineLocators},
    {"BarSlots", KeepEdges},
    {"ToothMarks", ClickTeeth},
    {"TeethMarkers", MarkTeeth},
    {"MockupLandmarks",
     [](xReconstruction& workflow) {
         // Jaws without teeth have no tips to click, so the ridge is marked there.
         return workflow.GetElementName().startsWith("TryIn") ? MarkRidge(workflow) : MarkTeeth(workflow);
     }},
    {"DentureBase", DrawBase},
    {"SplintBase", DrawBase},
    {"GingivaBase", DrawGingiva},
    {"Sandbox", BringObjects},
    {"BoneGraft", MakeGraft},
    {"GridObjects", MergeForGrid},
    {"BoneSegmentation", FindBone},
    {"ToothSegmentation", FindTooth},
    {"Connectors", PutConnector},
    {"GingivaSlots", DrawSlot},
    {"SubtractSlots", SubtractSlot},
    {"RidoDidAddSlots", SawOut},
    {"RidoDidSubtractSlots", SubtractSawn},
    {"ModelShape", [](xReconstruction& workflow) {
         const Act<ModelDesign> solid = [](ModelDesign& design, Job&) -> Status {
             return design.shell = false, Status();
         };
         return workflow.Change("Shell", {Workflow<ModelDesign>::Any(solid)});
     }}};

/// Goes everywhere that a table leads, there and back. A new workflow is tried as soon as it is registered.
class Walk {
public:
    // The whole walk happens in here. GoogleTest notes what goes wrong, so the caller just asks
    // whether the case could begin.
    Walk(const WorkflowEntry& known, const WorkflowCase& material)
        : m_offered(known), m_table(Fragile(*known.table)), m_entry(known) {
        m_document.Create({});
        m_entry.table = &m_table;
        // Loading makes a reconstruction by the name of its element, so the maker has to be
        // replaced too. Otherwise the walk would go on after the first load with acts that can't
        // be made to fail.
        DocumentClasses::RegisterReconstruction(m_table.element, [this] { return m_entry.make(m_table); });
        const auto begun = Workflows::Add(m_entry, material);
        if (!begun) {
            // A case needn't suit the workflow. Refusing it is fine, but there has to be a reason
            // for the user.
            EXPECT_NE(begun.error().text, "");
            return;
        }
        m_work = *begun;
        Explore();
        std::set<int> open;
        // The set is sorted, so its first entry has the lowest number, which is taken for the step
        // where the workflow begins.
        ListOpen(m_seen.begin()->first, open);
        // A step in the table that can be reached without conditions but wasn't visited means that
        // some way leads elsewhere than the table says.
        for (const int number : open)
            EXPECT_TRUE(std::ranges::any_of(m_seen, [&](const auto& seen) { return seen.first == number; }))
                << "no way leads to step " << number << ", " << m_table.steps.at(number).title;
    }

    /// Others may have it as their guest.
    ~Walk() {
        // Gives the name its real maker back. The capture refers to the registered entry itself
        // and not to this object, which is about to go.
        DocumentClasses::RegisterReconstruction(m_table.element,
                                                [&known = m_offered] { return known.make(*known.table); });
    }

    /// False when it needs something else than this case has.
    bool HasBegun() const { return m_work; }

private:
    void Explore() {
        // The guest's step counts too: a host can stay at one step of its own while its guest goes
        // through several.
        const int step = m_work->GetWizardStep(), guestStep = m_work->GetCurrent().GetWizardStep();
        // Been here before, so the walk turns round; without this, a table with a loop would keep
        // it going for ever.
        if (!m_seen.emplace(step, guestStep).second) return;
        SCOPED_TRACE("step " + std::to_string(step) + ", " + std::to_string(guestStep));
        EXPECT_FALSE(m_work->Title().isEmpty());
        EXPECT_FALSE(m_work->Panel().isEmpty());
        // Done before saving, so that what the hand has made is saved and loaded as well. It works
        // on the guest where there is one.
        if (const auto hand = Hands.find(m_work->Panel()); hand != Hands.end()) {
            const Status done = hand->second(m_work->GetCurrent());
            EXPECT_TRUE(done) << done.error().text;
        }
        // Sets m_work anew, so no reference to the workflow may be kept across this line.
        SaveAndLoad();
        if (IsKnown(step)) return;
        // It has a walk of its own, and nothing follows it here.
        if (HasGuest() && IsOffered(m_work->GetCurrent()) && (m_table.steps.at(step).ways.empty() || LeadsToHub(step)))
            return;
        if (!HasGuest() && LeadsToHub(step)) return;  // as Back does
        // Taken after the hand's work and the loading, to compare with when the walk comes back
        // from further on.
        const auto objects = Objects();
        // Known from the start in some steps; in others it shows only when a way is tried and none
        // of this table's acts has run.
        bool isGuest = HasGuest();
        for (const auto& [choice, label] : m_work->Ways()) {
            const auto here = Look();  // with the values that the hand left on the way before
            // One act after another goes wrong, first by failing and then by cancelling, and each
            // time the workflow has to stand as it did before. Three acts on two jaws make twelve
            // tries.
            for (const bool cancelled : {false, true})
                for (Trouble = {0, 0, cancelled}; !isGuest && Trouble.act < CountActs(step, choice); ++Trouble.act) {
                    // The wrapped acts count this up, so it starts over for each try.
                    Trouble.acts = 0;
                    const Status went = m_work->WizardNext(choice);
                    if (went && Trouble.acts == 0) {  // a guest has led on whose own guest was at its end
                        // Undone at once, so that the rounds below begin from this step again.
                        EXPECT_TRUE(m_work->WizardBack());
                        isGuest = true;
                        break;
                    }
                    ASSERT_FALSE(went);
                    ASSERT_EQ(went.error().kind, cancelled ? Failure::Kind::Cancelled : Failure::Kind::NoResult)
                        << went.error().text;
                    EXPECT_EQ(Look(), here) << "after trouble in act " << Trouble.act;
                }
            // Back to -1, so that the acts of the next rounds succeed.
            Trouble = {};
            // The first round goes there and straight back, and must leave everything as it was.
            // The second walks on from the next step before it returns.
            for (const bool again : {false, true}) {
                if (isGuest && !again) continue;  // its own table goes there and back
                const Status went = m_work->WizardNext(choice);
                ASSERT_TRUE(went) << label.toStdString() << ": " << went.error().text;
                // Each call takes back the steps it has made, so the workflow is again at the step
                // where this one began, and a single step back is enough.
                if (again) Explore();
                EXPECT_TRUE(m_work->WizardBack());
                // Values that the user's hand changed there stay.
                EXPECT_EQ(again ? Objects() : Look(), again ? objects : here)
                    << "after " << label.toStdString() << " and back";
            }
        }
    }
    /// What becomes of crowns is written once for all rows. Each leads there and back, but one is enough to go on.
    bool IsKnown(int step) {
        static const std::set<std::string> shared{"CrownConnectors",       "CrownFinish",  "CrownMilling",
                                                  "CrownMillingDirection", "CrownShrink",  "WaxupAbutmentFinish",
                                                  "WaxupAbutments",        "WaxupNotches", "WaxupThimbles"};
        // Lasts for the whole run, over all walks: the first row that gets here walks the step,
        // and later ones pass it. A row that is run alone walks it itself.
        static std::set<std::string> walked;
        const auto& own = m_table.steps.at(step);
        // Nothing is skipped for tables without parts of their own, nor on panels that aren't
        // listed above.
        if (m_table.ownParts.empty() || !shared.count(own.panel)) return false;
        // Steps count as the same when title, panel, use of a waxup and the labels of their ways
        // agree. A row with one more way is walked again.
        std::string what = std::string(own.title) + own.panel + (m_table.waxup ? " of a waxup" : "");
        for (const auto& way : own.ways) what += std::string(" > ") + way.label;
        if (walked.insert(what).second) return false;
        // ListOpen stops at these, since what lies behind them isn't visited in this walk.
        m_known.insert(step);
        return true;
    }
    /// What is reached whatever the user designs.
    void ListOpen(int step, std::set<int>& open) const {
        // Follows the ways that have no condition, as a case may not meet the condition of the
        // others. A step that is already in the set ends the recursion.
        if (!open.insert(step).second || m_known.count(step)) return;
        for (const auto& way : m_table.steps.at(step).ways)
            if (!way.when) ListOpen(way.to, open);
    }
    bool LeadsToHub(int step) const {
        // Looks one way ahead and no further.
        return std::ranges::any_of(m_table.steps.at(step).ways,
                                   [this](const auto& way) { return m_table.steps.at(way.to).hub; });
    }
    /// One that has steps left, so that the ways are its own.
    bool HasGuest() const { return &m_work->GetCurrent() != m_work && !m_work->GetCurrent().Ways().empty(); }
    static bool IsOffered(const xReconstruction& workflow) {
        // Either match is enough, so a guest counts too if it shares just its type with a
        // registered table.
        return std::ranges::any_of(Workflows::GetAll(), [&](const WorkflowEntry& entry) {
            return entry.table->element == workflow.GetElementName() || entry.table->type == workflow.GetTable().type;
        });
    }
    /// For all jaws together.
    int CountActs(int step, int choice) const {
        // A guest brings its own table, whose acts aren't wrapped here, so there is none to make
        // trouble in.
        if (HasGuest()) return 0;
        for (const auto& way : m_table.steps.at(step).ways)
            if (way.choice == choice) return static_cast<int>(way.acts.size() * m_work->Take().size());
        return 0;
    }
    void SaveAndLoad() {
        // What the workflow shows and remembers has to be the same after a round through the
        // folder. Without that check a value that isn't written would be lost unnoticed.
        const auto before = Look();
        ASSERT_TRUE(m_document.SaveProject(m_folder.path(), "walk", false));
        ASSERT_TRUE(m_document.LoadProject(m_folder.path(), "walk", false));
        // Loading has replaced the reconstructions of the document, so the old pointer mustn't be
        // used again.
        m_work = dynamic_cast<xReconstruction*>(m_document.GetReconstructions().at(0).get());
        ASSERT_TRUE(m_work);
        EXPECT_EQ(Look(), before) << "after loading";
    }
    std::string Objects() const {
        std::map<int, std::string> objects;
        // Kept by number, so the order in the document doesn't count. Visibility times opacity is
        // 0 for a hidden object, whatever its opacity.
        for (const auto& object : m_document.GetVisualObjects())
            objects[object->GetId()] = object->GetName().toStdString() + ' ' +
                                       std::to_string(object->ComputeMeshHash(true)) + ' ' +
                                       std::to_string(object->GetVisibility() * object->GetOpacity()) + '\n';
        std::string all;
        for (const auto& [id, object] : objects) all += std::to_string(id) + ' ' + object;
        return all;
    }
    /// All that can be seen, and all that the workflow remembers.
    std::string Look() const {
        QDomDocument text;
        QDomElement root = text.createElement("Values");
        text.appendChild(root);
        // Writes the workflow's values as a project would hold them, so that two states can be
        // compared as plain strings.
        m_work->WriteData(text, root, nullptr);
        return text.toString().toStdString() + Objects();
    }

    xDocument m_document{"", "", ""};
    // Removed with its contents when the walk ends.
    const QTemporaryDir m_folder;
    // The entry as it was registered, needed to put its maker back.
    const WorkflowEntry& m_offered;
    // The wrapped copy. The entry below points to it and the maker hands it on by reference, so it
    // has to stay in place for the whole walk.
    const WorkflowTable m_table;
    WorkflowEntry m_entry;
    // Owned by the document and set anew by each load. Null if the case didn't let the workflow
    // begin.
    xReconstruction* m_work = nullptr;
    std::set<std::pair<int, int>> m_seen;  ///< with the step of a guest
    std::set<int> m_known;                 ///< from another row
};

// The lower jaw carries the work and is fine; the upper is just the opposite side, and coarse. 36
// is a pontic, as nothing is prepared in the gap.
WorkflowCase WaxedBridge(int triangles = 100'000, int waxed = 15'000) {
    return {"waxup",
            {{35, {}}, {36, {Tooth::Type::Pontic}}, {37, {}}},
            MakeArch(Prepared(), {.triangles = triangles}),
            MakeArch({.jaw = phantom::Jaw::Upper, .triangles = 3000}),
            WaxupOf(Prepared(), {35, 36, 37}, waxed)};
}

Cases WaxedCrown() {
    return {{"waxed crown",
             {{35, {}}},
             MakeArch(Prepared(), {.triangles = 100'000}),
             nullptr,
             WaxupOf(Prepared(), {35}, 15'000)}};
}

Cases WaxedOnImplant() {
    return {{"waxed implant crown",
             {{46, {}}},
             MakeArch(Implanted(), {.triangles = 100'000}),
             nullptr,
             WaxupOf(Implanted(), {46})}};
}

// Both arches come from the same head, so teeth of either jaw can be asked for.
WorkflowCase BothJaws(std::map<int, Tooth> teeth, const phantom::Head& head, int triangles) {
    return {"both", std::move(teeth), MakeArch(head, {.triangles = triangles}),
            MakeArch(head, {.jaw = phantom::Jaw::Upper, .triangles = triangles})};
}

/// For those that any scan and tooth will do.
Cases Plain() {
    const MeshPtr lower = MakeArch({.triangles = 3000}),
                  upper = MakeArch({.jaw = phantom::Jaw::Upper, .triangles = 3000});
    // One case with a single jaw and one with two, as a workflow may need the opposing one. It is
    // enough if either lets it begin.
    return {{"lower", {{36, {}}}, lower, nullptr}, {"both", {{16, {}}, {36, {}}}, lower, upper}};
}

/// One tooth that isn't prepared.
Cases Whole() {
    return {{"whole", {{35, {}}}, MakeArch({.triangles = 60'000}), nullptr}};
}

/// Over two implants.
WorkflowCase OldBridge() {
    // 35 is part of the bridge but not among the teeth, as there is no implant under it.
    return {"old bridge",
            {{34, {}}, {36, {}}},
            MakeArch(Toothless(), {.triangles = 60'000}),
            nullptr,
            WaxupOf(Toothless(), {34, 35, 36})};
}

/// Its side on the gum is what the gum itself shows, from the other side.
WorkflowCase OldDenture() {
    WorkflowCase old = OldBridge();
    const MeshPtr denture = MakeArch(Toothless(), {.triangles = 60'000, .closed = true});
    // Turns the faces round, so that the copied surface looks towards the gum instead of away from
    // it.
    denture->ReversePolys();
    old.prosthesis = denture;
    return old;
}

Cases StumpAndImplant() {
    return {{"mixed", {{35, {}}, {46, {}}}, MakeArch(Implanted(), {.triangles = 40'000}), nullptr}};
}

/// What the others begin with, by their elements.
const std::map<QString, std::function<Cases()>> Own{
    {Restorations::Table(Restorations::Crowns).element,
     [] {
         WorkflowCase prepared = WaxedBridge();
         // The same bridge without its wax, so the crowns have to come from the workflow itself.
         prepared.prosthesis = nullptr;
         return Cases{prepared};
     }},
    {InlayWorkflow::Table().element,
     [] {
         // Teeth in both jaws, so that the acts run on two designs.
         return Cases{BothJaws({{45, {}}, {47, {}}, {26, {}}}, Hollowed(), 50'000)};
     }},
    {Restorations::Table(Restorations::Waxed).element, [] { return Cases{WaxedBridge()}; }},
    {Restorations::Table(Restorations::WaxedOnBases).element, WaxedCrown},
    {Restorations::Table(Restorations::WaxedShells).element, WaxedCrown},
    {Restorations::Table(Restorations::Shells).element, [] { return Cases{WaxedBridge(150'000, 40'000)}; }},
    {Restorations::Table(Restorations::WaxedOnSpacers).element, WaxedOnImplant},
    {Restorations::Table(Restorations::OnImplants).element,
     [] {
         return Cases{BothJaws({{46, {}}}, Implanted(), 100'000)};
     }},
    {Restorations::Table(Restorations::WaxedOnImplants).element, WaxedOnImplant},
    {Restorations::Table(Restorations::LocatorOverdenture).element, WaxedOnImplant},
    {EggShellPreOp::Table().element, Whole},
    {ThimblePreOp::Table().element, Whole},
    {EggShell::FromLibrary().element,
     [] {
         return Cases{PlanImplants({{35, {}}})};
     }},
    {EggShell::FromWaxup().element,
     [] {
         return Cases{PlanImplants({{35, {}}})};
     }},
    {TessalyEvolution::Table().element,
     [] {
         return Cases{PlanImplants({{35, {}}})};
     }},
    {ProvisionalWorkflow::Table().element,
     [] {
         return Cases{PlanImplants({{35, {}}, {36, {Tooth::Type::Pontic}}, {37, {}}})};
     }},
    {Hybrid::Table().element, StumpAndImplant},
    {Formaxa::Table().element, StumpAndImplant},
    {HybridWaxup::Table().element,
     [] {
         return Cases{{"mixed",
                       {{35, {}}, {46, {}}},
                       MakeArch(Implanted(), {.triangles = 40'000}),
                       nullptr,
                       ToMesh(Implanted().Waxup({.teeth = {35, 46}, .triangles = 15'000}))}};
     }},
    {AbutmentWorkflow::Table.element,
     [] {
         return Cases{BothJaws({{46, {}}}, Implanted(), 50'000)};
     }},
    {DravikAbutment::Table().element,
     [] {
         return Cases{BothJaws({{46, {}}}, Implanted(), 50'000)};
     }},
    {BarOnCustomAbutments::Table().element,
     [] {
         WorkflowCase prepared = WaxedBridge();
         // Leaves out 36, a gap with nothing prepared in it that could carry the bar.
         prepared.teeth = {{35, {}}, {37, {}}};
         return Cases{prepared};
     }},
    {BarOnScanAbutments::Table().element,
     [] {
         return Cases{{"bar", {{34, {}}, {36, {}}}, MakeArch(Toothless(), {.triangles = 60'000}), nullptr}};
     }},
    {CopyWorkflow::FromBridge().element,
     [] {
         WorkflowCase old = OldBridge();
         // The same mesh also serves as the scan with markers, so the two fit from the beginning.
         old.lowerMarkers = old.prosthesis;
         return Cases{old};
     }},
    {CopyWorkflow::Direct().element, [] { return Cases{OldBridge()}; }},
    {CopyWorkflow::FromDenture().element, [] { return Cases{OldDenture()}; }},
    {CompareWorkflow::Table().element, [] { return Cases{OldBridge()}; }},
    {ModelBuilderWorkflow::Table.element,
     [] {
         return Cases{BothJaws({{35, {}}, {46, {}}}, Implanted(), 40'000)};
     }},
    {SetupWorkflow::Table.element,
     [] {
         return Cases{{"lower", {{36, {}}}, MakeArch({.triangles = 15'000}), nullptr}};
     }},
    {MockupWorkflow::Table.element,
     [] {
         return Cases{{"lower", {{36, {}}}, MakeArch({.triangles = 15'000}), nullptr}};
     }},
    {DentureWorkflow::Table.element,
     [] {
         return Cases{BothJaws({{36, {}}}, Toothless(), 15'000)};
     }},
    {SplintWorkflow::Table.element,
     [] {
         return Cases{BothJaws({{36, {}}}, phantom::Head(), 15'000)};
     }},
    {SplintWorkflow::OrthoticTable.element,
     [] {
         return Cases{BothJaws({{36, {}}}, phantom::Head(), 40'000)};
     }},
    {TryInGuide::Table.element,
     [] {
         // Has no implants either, unlike Toothless.
         static const phantom::Head head([] {
             phantom::HeadOptions options;
             options.edentulous = true;
             return options;
         }());
         return Cases{BothJaws({}, head, 15'000)};
     }},
    {TMJDiagnosis::Table.element,
     [] {
         return Cases{BothJaws({{36, {}}}, phantom::Head(), 15'000)};
     }},
    {DigitalWaxup::Table.element,
     [] {
         return Cases{{"lower", {{36, {}}}, MakeArch({.triangles = 15'000}), nullptr}};
     }},
    {DentureWorkflow::CopyTable.element,
     [] {
         return Cases{{"worn", {{35, {}}}, MakeArch({.triangles = 40'000, .closed = true}), nullptr}};
     }},
    {DentureWorkflow::ImportTable.element,
     [] {
         // Neither teeth nor scans are given, just the prosthesis and one body that stands at its
         // highest point.
         WorkflowCase foreign;
         foreign.name = "of another program";
         foreign.prosthesis = MakeArch(Toothless(), {.triangles = 15'000, .closed = true});
         foreign.standing[36] = MakeBall(40, 4, std::ranges::max(foreign.prosthesis->Points(), {}, &vec3f::z));
         return Cases{foreign};
     }},
    {SlotGuideWorkflow::Table.element,
     [] {
         return Cases{{"bone", {}, MakeArch({.triangles = 15'000, .closed = true}), nullptr}};
     }},
    {StackedGuideWorkflow::Table().element, StackedGuides},
    {StackedGuideWorkflow::ReductionTable().element, StackedGuide},
    {TeethLibraryWorkflow::Table.element, [] { return Cases{BothJaws({}, phantom::Head(), 40'000)}; }},
    {SegmentationWorkflow::Table.element, [] { return Cases{BothJaws({}, phantom::Head(), 40'000)}; }}};

std::vector<std::string> Elements() {
    // GoogleTest asks for the parameters before it runs a test, so the list has to be filled here
    // and not in a fixture.
    RegisterWorkflows();
    std::vector<std::string> elements;
    for (const WorkflowEntry& entry : Workflows::GetAll())
        // The steps of these are walked under their other names.
        if (entry.table != &HybridWaxup::StructureTable() &&
            entry.table != &Restorations::Table(Restorations::WaxedProvisional))
            elements.emplace_back(entry.table->element);
    return elements;
}

class EveryWorkflow : public testing::TestWithParam<std::string> {};

}  // namespace

TEST_P(EveryWorkflow, LeadsThereAndBackWhateverHappens) {
    const QString element = QString::fromStdString(GetParam());
    // Surely found, as the parameter was taken from this same list.
    const WorkflowEntry& entry = *std::ranges::find_if(
        Workflows::GetAll(), [&](const WorkflowEntry& known) { return known.table->element == element; });
    bool begun = false;
    // A workflow without a case of its own is tried with the plain ones, so a new one is walked
    // without a change here.
    for (const WorkflowCase& material : Own.count(element) ? Own.at(element)() : Plain()) {
        SCOPED_TRACE(material.name.toStdString());
        // The walk runs in the constructor, and the destructor puts the maker back at the end of
        // this line, before the next case. With |= the later cases are walked too, even when one
        // has begun.
        begun |= Walk(entry, material).HasBegun();
    }
    EXPECT_TRUE(begun) << "needs a case of its own";
}

// The element becomes part of the test's name, so it has to be unique and made of letters, digits
// and underscores.
INSTANTIATE_TEST_SUITE_P(All, EveryWorkflow, testing::ValuesIn(Elements()),
                         [](const auto& workflow) { return workflow.param; });
