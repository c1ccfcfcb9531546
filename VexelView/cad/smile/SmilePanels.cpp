/*
 * Registers the panels of the mock-up steps, from landmarks to the finished body, and what happens
 * on export and at the end. The landmark and placement panels extend general teeth panels and hold
 * the user back until there is a result. The later steps share RegisterPanelWith, which stacks
 * notes and switches above a tool page that is opened by name. The lock above the modelling tools
 * and the page below it share the flag editsTeeth, which decides whether gum or joined teeth are
 * worked on.
 */
#include "VexelView/cad/smile/SmilePanels.h"

#include <QFileInfo>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelView/cad/smile/ContactsBar.h"
#include "VexelView/cad/smile/OcclusalCut.h"
#include "VexelView/cad/smile/SmileDesignPanels.h"
#include "VexelView/cad/teeth/SetupPanels.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/files/WriteFile.h"
#include "foundation/widgets/xError.h"

using namespace MockupWorkflow;

namespace {

class LandmarksPanel : public TSetTeethMarkersPanel, public AsksBeforeNext {
public:
    LandmarksPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent)
        : TSetTeethMarkersPanel(workflow, form, parent) {
        auto* const help = new QVBoxLayout;
        m_items->insertLayout(0, help);
        page::Text(
            help, "lblHelpText",
            QObject::tr("Position the required Tooth Number Landmarks in their correspondent places on the Model"))
            ->setWordWrap(true);
    }

private:
    bool MayGoOn() override {
        // Landmarks may be missing when the work is already past them: placed teeth or a mesh with
        // one of the two roles count as well. The key of a mesh is a pair that begins with its
        // role. One jaw that fulfils any of this is enough.
        for (const SetupDesign& design : m_workflow.Take())
            if (!design.markers.empty() || !design.teeth.empty() ||
                std::ranges::any_of(design.meshes, [](const auto& own) {
                    return own.first.first == SetupWorkflow::Planned || own.first.first == SetUp;
                }))
                return true;
        xError::ShowError(QObject::tr("Teeth landmarks have to be placed first."), QObject::tr("Error"));
        return false;
    }
};

class PlacementPanel : public TTeethSetupPanel, public AsksBeforeNext {
public:
    PlacementPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent)
        : TTeethSetupPanel(workflow, form, parent) {
        auto* const contacts = new ContactsBar(workflow, SetupWorkflow::Body, this);
        // Each insertion pushes the earlier ones down. The contacts go to 0, the cut to 1, and the
        // remarks, inserted last, to 0 again, so the user sees remarks, contacts, cut.
        m_items->insertWidget(0, contacts);
        AddCuts(form);
        // Others shape them later, when they are one body.
        constexpr int Denture = 14, TryInGuide = 58;
        if (const int type = workflow.GetType(); type == Denture || type == TryInGuide) AddSculpting();
        // front() needs at least one design. Only the remarks of the first one are shown here.
        if (const QString remarks = workflow.Take().front().remarks; !remarks.isEmpty()) {
            auto* const told = new QVBoxLayout;
            m_items->insertLayout(0, told);
            page::Text(told, "lblRemarks", remarks)->setWordWrap(true);
        }
        // The clicks are queued so that the panel's own answer to them, the change of jaw, is done
        // before the contacts follow. A button that this workflow doesn't have is passed over.
        for (const char* const jaw : {"btnMandible", "btnMaxilla"})
            if (const auto* const button = findChild<QToolButton*>(jaw))
                connect(
                    button, &QToolButton::clicked, contacts, [contacts] { contacts->Follow(); }, Qt::QueuedConnection);
    }

private:
    /// Dentures are cut here: they have no later step for it.
    void AddCuts(TMainForm& form) {
        constexpr int Denture = 14;
        // With both jaws in the workflow no cut is offered here.
        if (m_workflow.GetType() != Denture || m_workflow.Take().size() > 1) return;
        const auto cut = [](float offset, float roundness, std::shared_ptr<int> count) {
            // The teeth are cut at the surface of the opposite scan, which is fetched for each
            // design only when the cut is made.
            return SetupWorkflow::CutAtSurface(
                SetupWorkflow::Body, [](const SetupDesign& design) { return design.Shared(SetupWorkflow::OtherJaw); },
                offset, roundness, std::move(count));
        };
        m_items->insertWidget(1, new OcclusalCut(m_workflow, form, cut, this));
    }
    bool MayGoOn() override {
        // Teeth in one jaw are enough, even if the workflow has two.
        for (const SetupDesign& design : m_workflow.Take())
            if (!design.teeth.empty()) return true;
        xError::ShowError(QObject::tr("Teeth have to be placed first."), QObject::tr("Error"));
        return false;
    }
};

/// Of what is put over the patient's teeth; one that falls apart can't be put on in one go.
int CountPieces(const xReconstruction& workflow) {
    // The worst jaw counts: bodies of 1 and 3 regions give 3. Outside the anatomy step, or before
    // there is a body, the answer is 0. The caller shows its note only above 1, so a body in one
    // piece goes unmentioned.
    int most = 0;
    if (workflow.Panel() == "MockupAnatomy")
        for (const auto& design : workflow.Take())
            if (xPolyData* const body = design->Mesh(Overlay))
                most = std::max(most, static_cast<int>(body->GetNumberOfRegions()));
    return most;
}

/// Beside gum that was made for them the joined teeth stay as they are until the user unlocks them.
OfStudy<bool> editsTeeth;

// Gum comes first as long as the teeth are locked. Without gum the flag has no effect, and the
// joined teeth are what is modelled.
xVisualObject* FindModelled(const xReconstruction& workflow, int jaw) {
    xVisualObject* const gum = workflow.Find({DentureBase, 0}, jaw);
    return gum && !*editsTeeth ? gum : workflow.Find({Merged, 0}, jaw);
}

void RegisterModelationTools(const char* tools) {
    // Once the teeth are unlocked the gum is no longer the object itself, so it is named as the
    // other one. The list has one entry even when that is null, because the teeth are locked or
    // the jaw has no gum.
    const auto gum = [](const xReconstruction& workflow, int jaw) -> std::vector<xVisualObject*> {
        return {*editsTeeth ? workflow.Find({DentureBase, 0}, jaw) : nullptr};
    };
    RegisterToolPage(tools, {.object = FindModelled,
                             .nothing = QObject::tr("Teeth have to be placed first."),
                             .panel = MakeEditPanel,
                             .pieces = &Merged,
                             .others = gum});
}

/// Where there is gum, a lock for the teeth above the tools.
void AddTools(const char* tools, xReconstruction& workflow, TMainForm& form, QWidget* panel, QVBoxLayout* column) {
    // The flag lasts beyond this panel, so the lock is set from it and not the other way round.
    // Checked means locked, which is the opposite of editsTeeth.
    if (workflow.Panel() == "MockupModelation" && workflow.Find({DentureBase, 0})) {
        QToolButton* const lock =
            page::Button(column, "btnLockedTeethEditing", QObject::tr("Locked Teeth Editing"), true);
        lock->setChecked(!*editsTeeth);
        // Queued, because the answer deletes widgets and opens others, which shouldn't happen
        // within the click. The panel as context ends the connection with it.
        QObject::connect(
            lock, &QToolButton::clicked, panel,
            [=, &workflow, &form](bool locked) {
                *editsTeeth = !locked;
                // Takes the last widget for the tool page. Whatever is added to the column has to
                // come before AddTools, or this would delete the wrong one. The page is opened
                // anew since its object depends on the flag just changed.
                delete column->takeAt(column->count() - 1)->widget();
                column->addWidget(WorkflowPanels::Open(tools, workflow, form, panel), 1);
            },
            Qt::QueuedConnection);
    }
    column->addWidget(WorkflowPanels::Open(tools, workflow, form, panel), 1);
}

/// What the step tells, above the tools.
void RegisterPanelWith(const char* name, const char* tools) {
    // Only the pointer to the name is kept, so it has to outlive the registration; string literals
    // do.
    WorkflowPanels::Register(name, [tools](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        auto* const panel = new QWidget(parent);
        auto* const column = new QVBoxLayout(panel);
        column->setContentsMargins(0, 0, 0, 0);
        if (workflow.Panel() == "MockupModelation") {
            // Throws for a workflow of another kind. The name of the panel is tested first, so
            // that other steps don't need the cast.
            auto& own = dynamic_cast<SetupReconstruction&>(workflow);
            column->addWidget(new ContactsBar(workflow, Merged, panel));
            column->addWidget(new OcclusalCut(own, form, CutOcclusal, panel));
            for (const SetupDesign& design : own.Take())
                if (!design.remarks.isEmpty()) page::Text(column, "lblRemarks", design.remarks)->setWordWrap(true);
        }
        if (const int pieces = CountPieces(workflow); pieces > 1)
            page::Text(column, "lblPieces",
                       QObject::tr("The mock-up has %1 pieces: between them the new teeth don't reach over those of "
                                   "the scan.")
                           .arg(pieces))
                ->setWordWrap(true);
        // Has to stay the last thing added, as the lock replaces the last widget of the column.
        AddTools(tools, workflow, form, panel, column);
        return panel;
    });
}

/// All tools for one body of a jaw.
void RegisterEditPanel(const char* name, const char* tools, const Role& role) {
    // The role is captured by copy, because the page asks for its object long after this call has
    // returned.
    RegisterToolPage(tools, {.object =
                                 [role](const xReconstruction& workflow, int jaw) {
                                     return workflow.Find({role, 0}, jaw);
                                 },
                             .nothing = QObject::tr("Teeth have to be placed first."),
                             .panel = MakeEditPanel});
    RegisterPanelWith(name, tools);
}

/// Each jaw's mock-up, and beside it what a milling partner has to know.
void ExportMockups(xReconstruction& workflow, TMainForm& form) {
    QStringList missing;
    std::vector<ExportPart> parts;
    for (const SetupDesign& design : dynamic_cast<SetupReconstruction&>(workflow).Take()) {
        const std::vector<int> teeth = TeethOf(design);
        // A jaw without teeth is left out silently. One that has teeth but no body is named to the
        // user instead.
        if (teeth.empty()) continue;
        const QString name = TeethName(teeth);
        const MeshPtr body = design.Shared(Overlay);
        if (!body) {
            missing << name;  // its object was deleted
            continue;
        }
        parts.push_back(ExportPart::Stl(name, body));
        // The design is captured by copy, as the text is made only when the file is written. It
        // names the mesh after the file itself: case_11.xml speaks of case_11.stl. Only the last
        // ending is cut off, so dots within a name survive.
        parts.push_back({'_' + name + ".xml", [design](const QString& path) {
                             return WriteFile(path, MakeInfo(design, QFileInfo(path).completeBaseName() + ".stl"));
                         }});
    }
    ExportParts(workflow, parts, form,
                missing.isEmpty() ? QString() : QObject::tr("Without a mock-up: %1").arg(missing.join(", ")));
}

}  // namespace

void RegisterSmilePanels() {
    RegisterSmileDesignPanels();
    RegisterBlockoutPanel<SetupDesign>("MockupBlockout");
    RegisterSetupPanel<LandmarksPanel>("MockupLandmarks");
    RegisterSetupPanel<PlacementPanel>("MockupPlacement");
    RegisterModelationTools("MockupModelationTools");
    // Only the name of the tool page is handed over; it is looked up each time the panel is
    // opened.
    RegisterPanelWith("MockupModelation", "MockupModelationTools");
    RegisterEditPanel("MockupAnatomy", "MockupAnatomyTools", Overlay);
    RegisterEditPanel("MockupModel", "MockupModelTools", PrintedModel);
    // The casts give the list one common type, which tables of different classes wouldn't do by
    // themselves.
    for (const WorkflowTable* const table : {static_cast<const WorkflowTable*>(&MockupWorkflow::Table),
                                             static_cast<const WorkflowTable*>(&DigitalWaxup::Table), &OfStanding()}) {
        WorkflowPanels::RegisterExport(table->element, Overlay, ExportMockups);
        // One ending serves all steps, so it looks at the panel that is open: in the model step
        // the printed model goes to the plan, in any other the body over the teeth.
        WorkflowPanels::RegisterEnd(table->element, [](xReconstruction& workflow, TMainForm& form) {
            if (workflow.Panel() == "MockupModel")
                ToPlan(workflow, form, {{PrintedModel, "Mock-up Model"}},
                       QObject::tr("The model is in the plan. Its file is written on the export page."));
            else
                ToPlan(workflow, form, {{Overlay, "Mock-up"}},
                       QObject::tr("The mock-up is in the plan. Its file is written on the export page."));
        });
    }
}
