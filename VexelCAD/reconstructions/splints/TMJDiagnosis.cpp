/*
 * Takes the lower jaw through a diagnosis step, from which a splint, an orthotic splint or a
 * mock-up opens as a guest. Begin asks for both jaws but keeps only the mandible's design, which
 * holds the chosen teeth of both. MoveMandible writes each move into the jaw's mesh and adds it to
 * `mandible`, so that CaseOf, which reads the present meshes, starts the guests from the moved
 * bite. ChooseTeeth has to come before the ways to a guest, as NeedTeeth stops them while no tooth
 * is chosen.
 */
#include "VexelCAD/reconstructions/splints/TMJDiagnosis.h"

#include "VexelCAD/catalogues/xArticulatorLibrary.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/splints/SplintWorkflow.h"

using namespace TMJDiagnosis;
using SetupWorkflow::OtherJaw;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

Status NeedTeeth(SetupDesign& design, Job&) {
    return design.teeth.empty() ? Fail(Failure::Kind::BadInput, Tr("At least one tooth has to be selected."))
                                : Status();
}

/// As if both jaws had been chosen where they are now.
WorkflowCase CaseOf(const std::vector<SetupDesign>& hosts) {
    // There has to be a host. Its design also holds the upper jaw, as the part OtherJaw, so a
    // whole case can be made from it alone.
    const SetupDesign& lower = hosts.front();
    return {{}, lower.teeth, lower.Shared(Roles::Model), lower.Shared(OtherJaw)};
}

auto OpenSplint(const WorkflowTable& table) {
    // The table is held by reference in the function that is returned, so it has to live as long
    // as that does. Those given here are globals.
    return [&table](const std::vector<SetupDesign>& hosts) {
        WorkflowTable::Designs start;
        if (const auto begun = SplintWorkflow::Begin(CaseOf(hosts)))
            for (const DentureDesign& design : *begun) start.push_back(std::make_shared<DentureDesign>(design));
        return Guests::Open<SetupDesign>(table, start);
    };
}

std::unique_ptr<xReconstruction> OpenMockup(const std::vector<SetupDesign>& hosts) {
    WorkflowTable::Designs jaws;
    if (const auto begun = SetupWorkflow::Begin(CaseOf(hosts)))
        for (const SetupDesign& design : *begun)
            if (!design.teeth.empty()) jaws.push_back(std::make_shared<SetupDesign>(design));
    return DigitalWaxup::Open(jaws);
}

Result<std::vector<SetupDesign>> Begin(const WorkflowCase& material) {
    if (!material.lowerJaw || !material.upperJaw)
        return Fail(Failure::Kind::BadInput, Tr("Upper and lower jaws have to be selected."));
    return SetupWorkflow::Begin(material).map([&](std::vector<SetupDesign> designs) {
        // The check above has made sure of a lower jaw, and front() below relies on its design
        // being left.
        std::erase_if(designs, [](const SetupDesign& design) { return design.jaw != xDocument::Mandible; });
        designs.front().step = Diagnosis;
        // Upper teeth go in as well, since this one design speaks for both jaws when CaseOf hands
        // its teeth on.
        designs.front().teeth = material.teeth;
        return designs;
    });
}

}  // namespace

// clang-format off
const Workflow<SetupDesign> TMJDiagnosis::Table =
    Workflow<SetupDesign>(46, "TMJDiagnosisReconstruction", QT_TR_NOOP("TMJ Diagnosis"))
        .use({OtherJaw})
        .step(Diagnosis, QT_TR_NOOP("Modelation"), "TMJDiagnosis").shows({{Roles::Model, 1}, {OtherJaw, 1}})
            .next(WithBiteSplint, TMJDiagnosis::BiteSplint, QT_TR_NOOP("Bite Splint"), {NeedTeeth})
            .next(WithMockup, Mockup, QT_TR_NOOP("Mock-up/Snap-On/Digital Waxup"), {NeedTeeth})
            .next(WithSmileSetup, Diagnosis, QT_TR_NOOP("Smile Setup"))
            .next(SaveMandibleObjects, Diagnosis, QT_TR_NOOP("Save Mandible Objects"))
            .next(ExitWithoutSaving, Diagnosis, QT_TR_NOOP("Exit Without Any Saving"))
            .next(WithOrthoticBite, OrthoticBite, QT_TR_NOOP("Orthotic Bite"), {NeedTeeth})
        .step(TMJDiagnosis::BiteSplint, QT_TR_NOOP("Bite Splint"), "").shows({{Roles::Model, 1}})
            .guest(OpenSplint(SplintWorkflow::Table))
        .step(Mockup, QT_TR_NOOP("Mock-up"), "").shows({{Roles::Model, 1}}).guest(OpenMockup)
        .step(OrthoticBite, QT_TR_NOOP("Orthotic Bite"), "").shows({{Roles::Model, 1}})
            .guest(OpenSplint(SplintWorkflow::OrthoticTable));
// clang-format on

Act<SetupDesign> TMJDiagnosis::MoveMandible(const teeth::ToothPose& by) {
    return [by](SetupDesign& design, Job&) -> Status {
        xPolyDataPtr moved = MakePolyData();
        // A deep copy, because guests may share the old mesh and would otherwise see their jaw
        // move too.
        moved->DeepCopy(design.Mesh(Roles::Model));
        for (ml::vec3f& p : moved->Points()) p = ml::vec3f(by(ml::vec3d(p)));
        moved->PointsModified();
        // The old normals belong to the jaw before it was turned, so they are dropped and worked
        // out from the moved points.
        moved->ClearNormals();
        moved->ComputeNormals(false);
        design.Set(Roles::Model, 0, std::move(moved));
        // The new move stands on the left, so it acts after the earlier ones: a and then b gives b
        // * a.
        design.mandible = by * design.mandible;
        if (!design.articulation.library) return {};
        // The library is shared, so a copy is changed and put in its place.
        auto articulator = std::make_shared<xArticulatorLibrary>(*design.articulation.library);
        // The opening is now part of where the jaw lies, and would count twice if the setting kept
        // it. Other settings stay.
        for (xArticulatorLibrary::Setting& setting : articulator->settings)
            if (setting.movement == TArticulatorMovement::OpeningOfBite) setting.value = 0;
        design.articulation.library = std::move(articulator);
        return {};
    };
}

Act<SetupDesign> TMJDiagnosis::ChooseTeeth(const std::vector<int>& teeth) {
    return [teeth](SetupDesign& design, Job&) -> Status {
        design.teeth.clear();
        // Makes an entry with default values. What the teeth held before is gone, and a number
        // given twice makes one entry.
        for (const int tooth : teeth) design.teeth[tooth];
        return {};
    };
}

void TMJDiagnosis::Register() {
    Workflows::Register<SetupDesign>(Table, "TMJDiagnosis",
                                     QT_TR_NOOP("<b>SCAN BASED</b> workflow that includes:<ul><li>TMJ Diagnosis</ul>"),
                                     Begin);
}
