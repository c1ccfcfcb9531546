/*
 * Sweeps one jaw along the recorded places of the lower jaw over the other one, then keeps the
 * surfaces that come of it or cuts along them. Sweep does the geometry for one jaw. Its callers
 * run it in a job with progress that works on meshes and not on the design; the design is changed
 * afterwards through acts, so a failed job leaves it as it was. A diagnosis that is to be cut goes
 * through CutJaws, with copies of the scans. Where both jaws give way, the lower one goes first,
 * since the upper one is measured against what is left of it.
 */
#include "VexelView/cad/articulator/CutByMovements.h"

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/articulator/SweptSurface.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/reconstructions/crowns/CutSteps.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/splints/SplintWorkflow.h"
#include "VexelCAD/tools/articulator/xArticulatorExclusionAreasWidget.h"
#include "VexelView/cad/articulator/KeepPlace.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

namespace {

constexpr float Roundness = 0.1f;  // mm

// Ids without a mesh in the document are left out, so the result can be shorter than the list, or
// empty.
std::vector<MeshPtr> Meshes(const std::vector<int>& objects) {
    std::vector<MeshPtr> meshes;
    for (const int id : objects)
        if (const xMeshLabel* const object = xDocument::GetInstance()->GetMeshLabelById(id))
            meshes.push_back(PatientMesh(*object));
    return meshes;
}

// A deep copy can be pressed or cut without a change to the mesh it was made from.
MeshPtr Copy(xPolyData& mesh) {
    MeshPtr copy = MakePolyData();
    copy->DeepCopy(&mesh);
    return copy;
}

/// Out of the lower jaw.
ml::vec3d UpOf(const ArticulatedJaws& jaws) {
    // The z axis of the articulator goes first; without an articulator the direction comes from
    // the bite.
    return jaws.articulator ? jaws.articulator->place.z : FindBite(jaws).up;
}

/// Where the other jaw comes to over the bodies, with these restorations; null when it doesn't.
Result<MeshPtr> Sweep(const ArticulatedJaws& jaws, bool upper, const std::vector<MeshPtr>& bodies,
                      const std::vector<teeth::ToothPose>& places, std::vector<MeshPtr> standing, Job& job) {
    // The jaw that moves is the opposite one: over upper bodies it is the lower scan.
    const ArticulatedJaws::Jaw& other = upper ? jaws.lower : jaws.upper;
    // The excluded areas go by the jaw that moves: 0 with the lower scan, 1 with the upper one.
    // Without an articulator the whole scan counts.
    for (const MeshPtr& scan : Meshes({other.scan}))
        standing.push_back(jaws.articulator ? xArticulatorExclusionAreasWidget::WhatCounts(
                                                  scan, jaws.articulator->excluded[upper ? 0 : 1])
                                            : scan);
    std::vector<vtkPolyData*> all;
    for (const MeshPtr& mesh : standing) all.push_back(mesh.get());
    const xPolyDataPtr moving = MakePolyData();
    ml::vtk::poly::concat(all, moving.get(), false);
    std::vector<xPolyData*> below;
    for (const MeshPtr& mesh : bodies) below.push_back(mesh.get());
    // The places are those of the lower jaw. Seen from a lower body it is the upper jaw that
    // moves, by the inverse: when the lower jaw goes down 2 mm, the upper one goes up 2 mm.
    std::vector<teeth::ToothPose> ways;
    for (const teeth::ToothPose& place : places) ways.push_back(upper ? place : place.Inverse());
    const ml::vec3d up = UpOf(jaws);
    auto swept = articulator::SweptSurface(*moving, ways, below, upper ? -up : up, job);
    if (!swept) return tl::unexpected(swept.error());
    // An empty surface is no error: null tells the caller that the jaw didn't come over these
    // bodies.
    return (*swept)->HasPointsPolys() ? MeshPtr(std::move(*swept)) : MeshPtr();
}

template <class D>
Act<D> Keep(const std::map<int, MeshPtr>& swept) {
    // The map is captured by value, so the act doesn't depend on the life of the caller's. A
    // design whose jaw isn't in it passes unchanged and still succeeds.
    return [swept](D& design, Job&) -> Status {
        if (const auto found = swept.find(design.jaw); found != swept.end())
            design.meshes[{xReconstruction::SweptSurface, 0}] = found->second;
        return {};
    };
}

/// Gives what the lower restorations will be like below the surface when the upper ones give way to them, too.
/// `natural`: the surface that the patient's own teeth have there.
std::vector<MeshPtr> Share(MeshPtr& surface, const std::vector<MeshPtr>& lower, const ml::vec3d& up,
                           const MeshPtr& natural) {
    // The caller's pointer is turned to a copy, and the caller goes on with the shared surface.
    surface = Copy(*surface);
    std::vector<MeshPtr> left;
    std::vector<xPolyData*> bodies;
    // The raw pointers lead to the meshes, not to the elements of the vector, so they stay valid
    // when it grows.
    for (const MeshPtr& body : lower) bodies.push_back(left.emplace_back(Copy(*body)).get());
    articulator::ShareWay(*surface, bodies, up, natural.get());
    return left;
}

/// A diagnosis has nothing but the jaws. The lower one gives way by half, the upper one by what is left then.
Result<QString> CutJaws(xReconstruction& workflow, const ArticulatedJaws& jaws,
                        const std::vector<teeth::ToothPose>& places, const QString& title) {
    const ml::vec3d up = FindBite(jaws).up;
    // Both scans must be in the document, since front() needs a list that isn't empty.
    const MeshPtr lower = Copy(*Meshes({jaws.lower.scan}).front()), upper = Copy(*Meshes({jaws.upper.scan}).front());
    std::size_t moved = 0;
    const Status done = RunWithProgress(QObject::tr("Create Swept Surface"), [&](Job& job) -> Status {
        const auto above = Sweep(jaws, false, {lower}, places, {}, job);
        if (!above) return tl::unexpected(above.error());
        // If the upper jaw reaches 0.4 mm into the lower one, the factor 0.5 takes 0.2 mm off here
        // and leaves the rest to the upper jaw.
        if (*above) moved += articulator::PressBelow(*lower, **above, up, 0.5);
        // What moves now is the lower copy that was just pressed. Sweep would take the uncut scan
        // from the document, and the upper jaw would give way by the full depth.
        const auto below = articulator::SweptSurface(*lower, places, std::array{upper.get()}, -up, job);
        if (!below) return tl::unexpected(below.error());
        moved += articulator::PressBelow(*upper, **below, -up);
        return {};
    });
    if (!done) return tl::unexpected(done.error());
    if (!moved) return QObject::tr("The other jaw doesn't reach into anything.");
    const Act<SetupDesign> keep = [=](SetupDesign& design, Job&) -> Status {
        design.meshes[{Roles::Model, 0}] = lower;
        design.used.erase({SetupWorkflow::OtherJaw, 0});  // the user's own scan stays as it is
        design.meshes[{SetupWorkflow::OtherJaw, 0}] = upper;
        return {};
    };
    // The cast to a reference throws when the workflow has no setup design. Success carries no
    // text.
    return dynamic_cast<Reconstruction<SetupDesign>&>(workflow).Change(title, {keep}).map([] { return QString(); });
}

}  // namespace

Result<QString> SweepRestorations(xReconstruction& workflow, const std::vector<teeth::ToothPose>& places, bool cut) {
    const QString title = cut ? QObject::tr("Cut Reconstructions") : QObject::tr("Swept Surface");
    const ArticulatedJaws jaws = FindArticulatedJaws(workflow);
    if (cut && IsJointDiagnosis(workflow)) return CutJaws(workflow, jaws, places, title);
    std::map<int, MeshPtr> swept;
    const Status done = RunWithProgress(QObject::tr("Create Swept Surface"), [&](Job& job) -> Status {
        const std::vector<MeshPtr> above = Meshes(FindSpared(workflow, jaws.upper));
        const std::vector<MeshPtr> below = Meshes(FindSpared(workflow, jaws.lower));
        // What stands on the lower jaw when the upper bodies are swept: the restorations as they
        // are, unless Share replaces them in the lower round.
        std::vector<MeshPtr> standing = Meshes(jaws.lower.restorations);
        // The lower jaw must come first, because its round can change what stands in the upper
        // one.
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
            const bool upper = jaw == xDocument::Maxilla;
            const std::vector<MeshPtr>& bodies = upper ? above : below;
            if (bodies.empty()) continue;
            auto made = Sweep(jaws, upper, bodies, places, upper ? standing : Meshes(jaws.upper.restorations), job);
            if (!made) return tl::unexpected(made.error());
            if (!*made) continue;
            // Both jaws have bodies that can give way, so they share the overlap. The second sweep
            // leaves out the upper restorations, to find where the upper scan alone passes.
            if (cut && !upper && !above.empty()) {
                const auto natural = Sweep(jaws, false, below, places, {}, job);
                if (!natural) return tl::unexpected(natural.error());
                standing = Share(*made, below, UpOf(jaws), *natural);
            }
            swept[jaw] = *made;
        }
        return {};
    });
    if (!done) return tl::unexpected(done.error());
    if (swept.empty())
        return Fail(Failure::Kind::NoResult,
                    QObject::tr("The other jaw never is over the restorations.").toStdString());

    xReconstruction& current = workflow.GetCurrent();
    if (!cut) return current.Change(title, {Workflow<Design>::Any(Keep<Design>(swept))}).map([] { return QString(); });
    QStringList told;
    if (auto* const crowns = dynamic_cast<Reconstruction<CrownDesign>*>(&current)) {
        using namespace CrownWorkflow;
        // The acts fill the report while Change runs them, so they share it, and it is read after
        // that.
        const auto report = std::make_shared<CutReport>();
        std::vector<Act<CrownDesign>> acts{Keep<CrownDesign>(swept)};
        for (const auto& [jaw, surface] : swept) {
            CutParams params;
            params.roundness = Roundness;
            params.surface = surface;
            acts.push_back(CutIntersections(jaw, TCutIntersections::Occlusal, params, report));
        }
        if (const Status made = crowns->Change(title, acts); !made) return tl::unexpected(made.error());
        if (!report->cut.isEmpty()) told << QObject::tr("Cut: %1").arg(report->cut.join(", "));
        told << report->refused;
    } else if (auto* const setup = dynamic_cast<Reconstruction<SetupDesign>*>(&current)) {
        const auto count = std::make_shared<int>(0);
        // Designs are asked for their own jaw; null means that no surface was made for it.
        const auto surface = [swept](const SetupDesign& design) {
            const auto found = swept.find(design.jaw);
            return found == swept.end() ? MeshPtr() : found->second;
        };
        std::vector<Act<SetupDesign>> acts{Keep<SetupDesign>(swept)};
        for (const Role& bodies : {SetupWorkflow::Body, DigitalWaxup::Merged})
            acts.push_back(SetupWorkflow::CutAtSurface(bodies, surface, 0, Roundness, count));
        acts.push_back(SplintWorkflow::CutAtSurface(surface, 0, Roundness, count));
        if (const Status made = setup->Change(title, acts); !made) return tl::unexpected(made.error());
        if (*count) told << QObject::tr("Cut: %1").arg(*count);
    } else {
        return Fail(Failure::Kind::BadInput, QObject::tr("The parts of this step can't be cut.").toStdString());
    }
    // Surfaces were made, but no part was cut or refused.
    return told.isEmpty() ? QObject::tr("The other jaw doesn't reach into anything.") : told.join('\n');
}

JawSimulationWidget::Covered SweepJaws(const xReconstruction& diagnosis, const std::vector<teeth::ToothPose>& places) {
    const ArticulatedJaws jaws = FindArticulatedJaws(diagnosis);
    const QString title = QObject::tr("Create Swept Surface");
    JawSimulationWidget::Covered covered;
    const Status done = RunWithProgress(title, [&](Job& job) -> Status {
        // False is the lower jaw, so covered[0] lies over the lower scan. If the second round
        // fails, the first surface is still returned.
        for (const bool upper : {false, true}) {
            auto made = Sweep(jaws, upper, Meshes({(upper ? jaws.upper : jaws.lower).scan}), places, {}, job);
            if (!made) return tl::unexpected(made.error());
            covered[upper] = std::move(*made);
        }
        return {};
    });
    (void)Succeeded(done, title);
    return covered;
}
