/*
 * Builds bite splints and orthotic bites step by step: a blocked-out jaw, a plate over it, and a
 * splint made of the plate that is then cut free of the other jaw and of neighbouring surfaces.
 * Start makes the designs, the tables name the acts between the steps, and the Cut functions
 * return acts for the finished splint. Meshes are shared, so a change goes into a copy that
 * replaces the old mesh, and a different pointer afterwards tells that something was cut.
 */
#include "VexelCAD/reconstructions/splints/SplintWorkflow.h"

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/dentures/RemainingWall.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"

using namespace SplintWorkflow;
using DentureWorkflow::Plate;
using SetupWorkflow::Body, SetupWorkflow::Gum, SetupWorkflow::OtherJaw;

namespace {

constexpr float LeastWall = 0.3f;  ///< as thin as splints may be made
/// The same to all who work on splints.
constexpr Role OrthoticBite{Splint.element, TCADObjectType{244}, "Orthotic Bite"};

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

/// Those of the orthotic bite that the user has raised; the others are where they are in the jaw, beneath the plate.
std::vector<dentures::Tooth> RaisedTeeth(const DentureDesign& design) {
    // The plate must exist, which MakeSplint checks before it calls this, and each tooth's mesh
    // needs at least one point for its highest place to be found.
    std::vector<dentures::Tooth> teeth;
    xPolyData* const plate = design.Mesh(Plate);
    for (const auto& [part, mesh] : design.meshes) {
        if (!(part.first == Body)) continue;
        const ml::vec3d top(
            std::ranges::max(mesh->Points(), {}, [&](const ml::vec3f& p) { return ml::dot(ml::vec3d(p), design.up); }));
        // A tooth counts as raised if it cuts through the plate, or if a ray from its highest
        // point against `up` hits the plate, which means that it stands above it. A tooth beneath
        // the plate does neither.
        if (Meet(mesh.get(), plate) || plate->polygon_tree()->first_hit({top, -design.up}))
            teeth.push_back({part.second, mesh.get(), {}, TeethLibraryWorkflow::DirectionOf(design, part.second)});
    }
    return teeth;
}

/// `body`: names it.
Act<DentureDesign> MakeSplint(const Role& body) {
    return [body](DentureDesign& design, Job& job) -> Status {
        if (!design.Mesh(Plate)) return Fail(Failure::Kind::BadInput, Tr("Gingiva base has to be created first."));
        const auto teeth = RaisedTeeth(design);
        if (teeth.empty()) {
            // The splint gets a mesh of its own, so that work on it leaves the plate as it was for
            // a return to the base step.
            xPolyDataPtr plain = MakePolyData();
            plain->DeepCopy(design.Mesh(Plate));
            return design.Set(body, 0, std::move(plain)), Status();
        }
        constexpr float Room = 0.05f;
        // Copies just the parameters out of the design, so the changes below hold for this one
        // call and the user's own settings stay.
        TDentureParams shape = design;
        shape.ToothReductionCoping = false;
        shape.MinDentureThickness = Room;
        return dentures::Finish(design.Mesh(Plate), design.Mesh(Roles::BlockoutSurface), teeth, shape, {}, job)
            .map([&](dentures::Finished&& whole) { design.Set(body, 0, std::move(whole.base)); });
    };
}

using Places = std::shared_ptr<std::vector<ml::vec3f>>;

// Compares the splint before and after a cut and refuses walls under LeastWall. With 0.18 mm left
// the user reads "be only 0.18 mm thick there", with 0 or less "have a hole there". `thinnest` may
// be null; otherwise it receives the place, and only on failure.
Status NeedWall(const SetupDesign& design, xPolyData* before, const Places& thinnest) {
    // Valid only because the designs of these workflows are created as DentureDesign, though they
    // are passed around as SetupDesign. One that is a mere SetupDesign must not get here.
    const float gap = static_cast<const DentureDesign&>(design).Offset;
    const auto left = dentures::RemainingWall(before, design.Mesh(Splint), design.Mesh(Roles::BlockoutSurface), gap);
    if (!left || left->thickness >= LeastWall) return {};
    if (thinnest) *thinnest = {left->place};
    return Fail(Failure::Kind::BadInput,
                QObject::tr("The other jaw comes so near to the teeth that the splint would %1. Open the bite in the "
                            "articulator first.")
                    .arg(left->thickness > 0 ? QObject::tr("be only %1 mm thick there").arg(left->thickness, 0, 'f', 2)
                                             : QObject::tr("have a hole there"))
                    .toStdString());
}

std::unique_ptr<xReconstruction> OpenSegmentation(const std::vector<DentureDesign>& hosts) {
    return SetupWorkflow::OpenSegmentation({hosts.begin(), hosts.end()});
}

/// Panels of setups know the workflow as one of theirs.
std::unique_ptr<xReconstruction> Make(const WorkflowTable& table) {
    return std::make_unique<Reconstruction<SetupDesign>>(table);
}

// The pointers are made for DentureDesign and not for its base. The workflow handles them as
// SetupDesign, yet the denture's parameters stay within reach of NeedWall.
Result<WorkflowTable::Designs> Start(const WorkflowCase& material) {
    return SplintWorkflow::Begin(material).map([](const std::vector<DentureDesign>& own) {
        WorkflowTable::Designs designs;
        for (const DentureDesign& design : own) designs.push_back(std::make_shared<DentureDesign>(design));
        return designs;
    });
}

/// The other jaw's surface where the bite is open.
MeshPtr Opened(const MeshPtr& mesh, const teeth::ToothPose& by) {
    // With the bite closed the shared mesh itself is returned, without a copy. Callers must
    // therefore not change the result.
    if (!mesh || by == teeth::ToothPose()) return mesh;
    xPolyDataPtr moved = MakePolyData();
    moved->DeepCopy(mesh.get());
    for (ml::vec3f& p : moved->Points()) p = ml::vec3f(by(ml::vec3d(p)));
    // The points were written in place, so the mesh has to be told, and normals from before the
    // turn no longer fit.
    moved->PointsModified();
    moved->ClearNormals();
    return MeshPtr(std::move(moved));
}

constexpr const char* Jaws = "BSOpposingReconstructionsMap";

}  // namespace

// clang-format off
const Workflow<DentureDesign> SplintWorkflow::Table =
    Workflow<DentureDesign>(37, "BiteSplintReconstruction", QT_TR_NOOP("Bite Splint"), Jaws)
        .use({OtherJaw})
        .step(SplintWorkflow::Blockout, QT_TR_NOOP("Blockout"), "MockupBlockout").makes({Roles::BlockoutSurface})
            .shows({{Roles::Model, 1}, {Roles::BlockoutSurface, 0.6}})
            .next(0, SplintWorkflow::Base, QT_TR_NOOP("Next Step"), {::Blockout::Need<DentureDesign>, DentureWorkflow::ProposeOnTeeth})
        .step(SplintWorkflow::Base, QT_TR_NOOP("Splint Base"), "SplintBase").makes({Plate})
            .shows({{Roles::BlockoutSurface, 1}, {Plate, 1}})
            .next(0, Modelation, QT_TR_NOOP("Next Step"), {MakeSplint(Splint)})
        .step(Modelation, QT_TR_NOOP("Modelation"), "SplintModelation").makes({Splint})
            .shows({{Roles::Model, 1}, {OtherJaw, 0.5}, {Splint, 1}});

// Differs from the plain splint by segmentation and placement between blockout and base. The plate
// is therefore proposed only after the teeth have been placed, and MakeSplint can find raised ones
// among them.
const Workflow<DentureDesign> SplintWorkflow::OrthoticTable =
    Workflow<DentureDesign>(60, "OrthoticBiteReconstruction", QT_TR_NOOP("Orthotic Bite"), Jaws)
        .use({OtherJaw})
        .step(SplintWorkflow::Blockout, QT_TR_NOOP("Blockout"), "MockupBlockout").makes({Roles::BlockoutSurface})
            .shows({{Roles::Model, 1}, {Roles::BlockoutSurface, 0.6}})
            .next(0, SplintWorkflow::Segmentation, QT_TR_NOOP("Next Step"), {::Blockout::Need<DentureDesign>})
        .step(SplintWorkflow::Segmentation, QT_TR_NOOP("Crown Segmentation"), "").shows({{Roles::Model, 1}}).guest(OpenSegmentation)
            .next(0, Placement, QT_TR_NOOP("Next Step"), {SetupWorkflow::TakeOwnTeeth, SetupWorkflow::KeepScan})
        .step(Placement, QT_TR_NOOP("Teeth Placement"), "MockupPlacement")
            .makes({Body, Gum, SetupWorkflow::ReferencePlane, SetupWorkflow::ReferenceLine})
            .shows({{Gum, 0.5}, {Body, 1}, {SetupWorkflow::ReferencePlane, 0.75}, {SetupWorkflow::ReferenceLine, 1}})
            .next(0, SplintWorkflow::Base, QT_TR_NOOP("Next Step"), {DentureWorkflow::ProposeOnTeeth})
        .step(SplintWorkflow::Base, QT_TR_NOOP("Orthotic Base"), "SplintBase").makes({Plate})
            .shows({{Roles::BlockoutSurface, 1}, {Plate, 1}, {Body, 0.5}})
            .next(0, Modelation, QT_TR_NOOP("Next Step"), {MakeSplint(OrthoticBite)})
        .step(Modelation, QT_TR_NOOP("Modelation"), "SplintModelation").makes({Splint})
            .shows({{Roles::Model, 1}, {OtherJaw, 0.5}, {Splint, 1}});
// clang-format on

Result<std::vector<DentureDesign>> SplintWorkflow::Begin(const WorkflowCase& material) {
    if (material.teeth.empty()) return Fail(Failure::Kind::BadInput, Tr("At least one tooth has to be selected."));
    return SetupWorkflow::Begin(material).map([](const std::vector<SetupDesign>& setups) {
        std::vector<DentureDesign> designs;
        for (const SetupDesign& setup : setups) {
            // A jaw without selected teeth gets no design, so a case with two scans may well begin
            // with one.
            if (setup.teeth.empty()) continue;
            DentureDesign& own = designs.emplace_back();
            const TBlockoutParams blockout;
            // Replaces the whole setup part of the new design. The blockout defaults and the step
            // have to be set after it, or they would be overwritten.
            static_cast<SetupDesign&>(own) = setup;
            own.blockout = blockout;
            own.step = SplintWorkflow::Blockout;
            own.Thickness = TDentureParams().Thickness;
        }
        return designs;
    });
}

// Tells how to move the other jaw's mesh so that it lies as in the opened bite, in the frame of
// the given jaw's scan. Without an articulator or an opening nothing moves.
teeth::ToothPose SplintWorkflow::OtherJawInBite(const xArticulatorLibrary* articulator, int jaw) {
    if (!articulator || articulator->Get(TArticulatorMovement::OpeningOfBite) == 0) return {};
    // Read from right to left: into the articulator's frame, open there, and back into that of the
    // scans.
    const teeth::ToothPose lower = articulator->place * articulator->GetOpened() * articulator->place.Inverse();
    // Seen from the upper jaw, the lower one moves; seen from the lower jaw, the upper one moves
    // the opposite way. If the opening were a plain shift by 2 mm down, a lower splint would meet
    // the upper jaw 2 mm higher.
    return jaw == xDocument::Maxilla ? lower : lower.Inverse();
}

Act<SetupDesign> SplintWorkflow::CutAtSurface(std::function<MeshPtr(const SetupDesign&)> surface, float offset,
                                              float roundness, std::shared_ptr<int> cut, Places thinnest) {
    const Act<SetupDesign> take = SetupWorkflow::CutAtSurface(Splint, std::move(surface), offset, roundness, cut);
    return [take, thinnest](SetupDesign& design, Job& job) -> Status {
        const MeshPtr before = design.Shared(Splint);
        const Status done = take(design, job);
        // The wall is measured only if the cut replaced the mesh. A failed cut, a missing splint
        // or one that nothing touched returns the result of the cut itself.
        return done && before && design.Shared(Splint) != before ? NeedWall(design, before.get(), thinnest) : done;
    };
}

// Cuts first at the scan of the other jaw and then, for a lower splint, at the upper splint too.
// The upper splint and the articulator are fetched here, when the act is made, so an act that is
// kept goes on using that upper splint even if a newer one exists. `cut` must not be null, as it
// is counted up below.
Act<SetupDesign> SplintWorkflow::CutOcclusal(const std::vector<SetupDesign>& jaws, float offset, float roundness,
                                             std::shared_ptr<int> cut, Places thinnest) {
    MeshPtr upper;
    const auto articulator = jaws.empty() ? nullptr : jaws.front().articulation.library;
    for (const SetupDesign& design : jaws)
        if (design.jaw == xDocument::Maxilla) upper = design.Shared(Splint);
    const auto other = [articulator](const SetupDesign& design, const MeshPtr& mesh) {
        return Opened(mesh, OtherJawInBite(articulator.get(), design.jaw));
    };
    const Act<SetupDesign> atScan =
        CutAtSurface([other](const SetupDesign& design) { return other(design, design.Shared(OtherJaw)); }, offset,
                     roundness, cut, thinnest);
    return [=](SetupDesign& design, Job& job) -> Status {
        MeshPtr before = design.Shared(Splint);
        if (const Status done = atScan(design, job); !done) return done;
        constexpr float Least = 0.01f;
        // Even an offset of 0 keeps 0.01 mm between the surfaces in the finer steps that follow;
        // the first cut gets the offset as it is.
        const float gap = std::max(offset, Least);
        if (design.Shared(Splint) != before) {
            // The cut is only as exact as its steps.
            xPolyDataPtr exact = MakePolyData();
            exact->DeepCopy(design.Mesh(Splint));
            // The moved jaw is a temporary that lives until this call has returned, which is as
            // long as its bare pointer is needed.
            if (const Status off = KeepOff(exact.get(), other(design, design.Shared(OtherJaw)).get(), gap, job); !off)
                return off;
            exact->ClearNormals();
            design.Set(Splint, 0, std::move(exact));
        }
        // Taken again, since the cut at the scan may have replaced the splint. The wall is then
        // judged by what the second cut alone takes away.
        before = design.Shared(Splint);
        // Only the lower splint gives way to the upper one. If both did, the gap between them
        // would be made twice.
        if (!upper || !before || design.jaw == xDocument::Maxilla) return {};
        auto made = dentures::CutFree(before.get(), other(design, upper).get(), gap, job);
        if (!made) return tl::unexpected(made.error());
        // An empty result without an error means that there was nothing to cut: the mesh stays and
        // `cut` isn't counted up.
        if (!*made) return {};
        design.meshes[{Splint, 0}] = MeshPtr(std::move(**made));
        ++*cut;
        return NeedWall(design, before.get(), thinnest);
    };
}

// Keeps the splint at least `gap` away from the blocked-out surface of its own jaw, by a rough cut
// and a fine correction. The design is changed only after both have succeeded, so a failure leaves
// the old splint in place.
Act<SetupDesign> SplintWorkflow::CutApproximal(float gap, std::shared_ptr<int> cut) {
    return [=](SetupDesign& design, Job& job) -> Status {
        constexpr float Least = 0.01f, Step = 0.05f;
        const MeshPtr before = design.Shared(Splint), jaw = design.Shared(Roles::BlockoutSurface);
        if (!before || !jaw) return {};
        // The cut is only as exact as its steps.
        auto made = dentures::CutFree(before.get(), jaw.get(), std::max(gap - Step, Least), job);
        if (!made) return tl::unexpected(made.error());
        if (!*made) return {};
        xPolyDataPtr exact = std::move(**made);
        if (const Status off = KeepOff(exact.get(), jaw.get(), std::max(gap, Least), job); !off) return off;
        exact->ClearNormals();
        design.Set(Splint, 0, std::move(exact));
        ++*cut;
        return {};
    };
}

QByteArray SplintWorkflow::MakeInfo(const SetupDesign& design, const QString& meshFile) {
    ConstructionWriter writer;
    std::vector<int> row;
    for (const auto& [tooth, kind] : design.teeth) row.push_back(tooth);
    // Sorted by the rank that teeth::OrderOf gives, not by the bare numbers, since both the list
    // and the name below follow this row.
    std::ranges::sort(row, {}, teeth::OrderOf);
    QDomElement list = writer.Add(writer.root, "Teeth");
    for (const int tooth : row) {
        QDomElement own = writer.Add(list, "Tooth");
        writer.Text(own, "Number", QString::number(tooth));
        writer.Text(own, "ImplantType", "None");
        // Each tooth gets the direction of the whole jaw, because a splint has a single one for
        // all.
        writer.Point(own, "Axis", ml::vec3f(design.up));
    }
    const QString name = TeethName(row, [](int tooth) { return QString::number(tooth); });
    return writer.Finish(
        {meshFile, row, "BiteSplint", (row.size() > 1 ? "Teeth " : "Tooth ") + name + " - Bite splint", false});
}

// Fills the hooks of the denture guides and offers both workflows. The entries keep pointers to
// the tables, which are static and so outlast them. Start and Make serve both, and the table alone
// decides which steps the user sees.
void SplintWorkflow::Register() {
    ServeDentureGuides();
    Workflows::Register({&Table, Start, "BiteSplint", QT_TR_NOOP("<b>Bite Splint</b>"), Make});
    Workflows::Register({&OrthoticTable, Start, "BiteSplint", QT_TR_NOOP("<b>Orthotic Bite</b>"), Make});
}
