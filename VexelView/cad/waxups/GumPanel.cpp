/*
 * Leads each crown through the gum, either by rings the user moves or by a line clicked on the
 * gum. Follow() is the centre: it decides from the trace button and the stored profile which of
 * the two tools runs and which controls show. Edits become acts from GumSteps, go to the workflow
 * through Change(), and Follow() then reads the profile back, so the workflow and not the panel
 * holds the truth. ShowLimits() colours the profiles by their limits.
 */
#include "VexelView/cad/waxups/GumPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/waxups/GumProfile.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/waxups/WaxupLimits.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelView/cad/abutments/AbutmentRings.h"
#include "VexelView/cad/abutments/GumLines.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

GumPanel::GumPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    m_trace = page::Button(m_items, "btnDetectEmergenceProfile", tr("Detect Emergence Profile"), true);
    m_ends = page::Text(m_items, "lblEnds",
                        tr("The edge of the inside stands clear of the gum, and the crown ends there. Detect the "
                           "emergence profile to lead it to the gum."));
    m_ends->setWordWrap(true);
    m_shape = AddControls(m_params);
    m_lines = new GumLines(tr("Click points on the gum around the tooth, where its crown is to end."));
    m_lines->ToothChosen = [this](int tooth) { Choose(tooth); };
    m_lines->Drawn = [this](const xMarginLine& line, const QString& step) {
        // A line with fewer than four clicks changes nothing in the workflow, even when it is
        // already defined.
        constexpr std::size_t Around = 4;
        const xMeshLabel* const gum = FindGingiva(Jaw());
        if (line.IsDefined() && line.seeds.size() >= Around)
            Change(step, {GumSteps::Trace(line.tooth, line.points, gum ? PatientMesh(*gum) : nullptr)});
    };
    m_lines->Skipped = [this](int tooth, const QString& step) {
        Change(step, {GumSteps::Skip(tooth)});
        Follow();
    };
    m_items->addWidget(m_lines);
    m_lines->hide();
    m_items->addStretch();

    // Queued, so the tools are switched from the event loop after the button has finished handling
    // its click, not in the middle of it.
    connect(
        m_trace, &QToolButton::clicked, this,
        [this](bool on) {
            m_lines->setVisible(on);
            Follow();
        },
        Qt::QueuedConnection);
    // The values handed to the callback are ignored: SetShape() reads both shapes from m_params
    // when it runs, so a change of one sends the other along.
    for (auto* const shape : {&m_params.TopShape, &m_params.BottomShape})
        shape->ChangedCallback = [this](float, float) { dispatch([this] { SetShape({Tooth()}); }); };
    m_params.ApplyToAll.InvokeCallback = [this] { dispatch([this] { SetShape(Design().Crowned()); }); };
    ShowTeeth();
    Follow();
}

GumPanel::~GumPanel() {
    // Both callbacks capture this panel and must not be called once it is gone.
    if (auto* const rings = FindStepTool<xEditEmergencyProfilesWidget>()) rings->Follow = {}, rings->Keep = {};
}

void GumPanel::SetShape(const std::vector<int>& teeth) {
    const TEmergencyProfileParams shape{m_params.TopShape.Value, m_params.BottomShape.Value};
    std::vector<Act<CrownDesign>> acts;
    // Teeth without a profile, or with this very shape, are passed over. With three crowns of
    // which one already has the shape, two acts are made, and they go into a single Change().
    for (const int tooth : teeth)
        if (auto profile = GumSteps::Find(m_workflow, tooth); profile && !(profile->shape == shape)) {
            profile->shape = shape;
            acts.push_back(GumSteps::Set(tooth, *profile));
        }
    // Without this an unchanged shape would still be sent on as a step.
    if (acts.empty()) return;
    Change(tr("Shape"), acts);
    Follow();
    ShowLimits(true);
}

// There are three outcomes: tracing is on and Trace() takes over; the tooth has no profile and
// only the hint stays; or its profile is loaded into the controls and the ring tool. It is called
// again after each change of the profile, since the tool's callbacks keep a copy of the shape they
// were made with.
void GumPanel::Follow() {
    const bool isLed = GumSteps::Find(m_workflow, Tooth()).has_value();
    m_ends->setVisible(!isLed);
    m_shape->setVisible(isLed && !m_trace->isChecked());
    if (m_trace->isChecked()) return Trace();
    m_lines->End();
    const auto profile = GumSteps::Find(m_workflow, Tooth());
    if (!profile) return;
    ShowLimits(false);
    m_params.SetTopShapeEmit(profile->shape.TopShape, false);
    m_params.SetBottomShapeEmit(profile->shape.BottomShape, false);
    auto* const tool = StartStepTool<xEditEmergencyProfilesWidget>(Find(GumSteps::Profile));
    if (!tool) return;
    const CrownDesign design = Design();
    const ml::vec3f direction = design.DirectionOf(Tooth());
    tool->SetRings(profile->controls, direction, 0, profile->controls.size());
    // Gives the surface to show while rings are being moved, without touching the workflow. It
    // holds its own copies of shape, direction and inside mesh, as the local design is gone by the
    // time it runs. The lookup has no fallback: a tooth with a profile needs its Bottom mesh.
    tool->Follow = [=, shape = profile->shape,
                    inside = design.meshes.at({CrownWorkflow::Bottom, Tooth()})](const abutments::Rings& moved) {
        return abutments::MakeSurface(waxups::SampleGumProfile({moved, shape}, inside.get(), direction), nullptr,
                                      nullptr);
    };
    // The tooth is captured, so the moved rings go to the one they were started for, whichever is
    // chosen by then.
    tool->Keep = [this, tooth = Tooth(), shape = profile->shape](const abutments::Rings& moved) {
        Change(tr("Points Modified"), {GumSteps::Set(tooth, {moved, shape})});
        Follow();
        ShowLimits(true);
    };
}

void GumPanel::ShowLimits(bool tell) {
    const auto design = WaxupBridge::DesignOf(m_workflow, Tooth());
    // All profiles of the design are coloured, but the numbers in the panel and the message belong
    // to the chosen tooth. `tell` is set only after an edit, so that merely choosing a tooth
    // brings up no message.
    for (const auto& [tooth, plan] : design->profiles) {
        const auto limits = WaxupLimits::OfProfile(*design, tooth);
        if (xMeshLabel* const profile = m_workflow.Find({GumSteps::Profile, tooth}))
            AbutmentRings::ColorByLimits(*profile, limits);
        if (tooth != Tooth()) continue;
        m_params.ShowLimits(limits);
        if (tell) AbutmentRings::TellLimits(tooth, limits);
    }
}

void GumPanel::Trace() {
    const std::vector<int> teeth = Design().Crowned();
    std::vector<xMeshLabel*> covering;
    for (const int tooth : teeth) covering.push_back(m_workflow.Find({GumSteps::Profile, tooth}));
    // The line is drawn on the gum if there is one, and the jaw then joins the covering objects;
    // otherwise it is drawn on the jaw itself, which must not cover itself.
    xMeshLabel *const gum = FindGingiva(Jaw()), *const jaw = m_workflow.Find({Roles::Model, 0}, Jaw());
    if (gum) covering.push_back(jaw);
    m_lines->Draw(gum ? gum : jaw, teeth, Tooth(), covering);
}
