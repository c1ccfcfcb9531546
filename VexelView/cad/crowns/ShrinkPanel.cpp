/*
 * Lets the user cut crowns back and mark where the cut leaves them as they are or differs.
 * Parameters are read from the chosen tooth's design, edited in the controls or filled from a
 * pre-set, and go back through Change when a shrink button is pressed. Painted or segmented areas
 * are stored per tooth by the same way, before a new shrink, tool or tooth takes over. Follow then
 * redraws both bodies and the result text from the design, so it runs after each of these steps
 * and whenever the workflow reports to the panel.
 */
#include "VexelView/cad/crowns/ShrinkPanel.h"

#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationOneClickWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/panels/TCollapsibleWidget.h"

using CrownWorkflow::ShrinkBase;
using CrownWorkflow::Shrunk;

namespace {

constexpr float Noticed = 0.05f;  // mm that a cut-back lacks

// Null while the painting tool is not the one in use, so callers test the result.
xCrownBridgeShrinkAreaWidget2* Tool() {
    return FindStepTool<xCrownBridgeShrinkAreaWidget2>();
}

}  // namespace

// Skipping disables the values and areas that a skipped cut has no use for. The box itself appears
// only when the setting is 1; it is read once, here, and defaults to hidden.
xCrownBridgeShrinkingParams::xCrownBridgeShrinkingParams() {
    SetSkipShrinkVisible(ReadIntegerSetting("Custom", "CROWN_SHRINK_SKIP_ON", 0) == 1);
    SkipShrink.ChangedCallback = [this](bool skip, bool) {
        SetShrinkValueEnable(!skip);
        SetCustomShrinkValueEnable(!skip);
        SetNoShrinkAreaEnable(!skip);
        SetCustomShrinkAreaEnable(!skip);
        SetPartialShrinkEnable(!skip);
    };
}

// A stored skip counts only while its box is visible; otherwise the user would have no control to
// turn it off. Numbers are clamped to the range of their controls, so what is shown can differ
// from what the design holds.
void xCrownBridgeShrinkingParams::Show(const TCrownShrinkParams& values) {
    SetSkipShrinkEmit(values.SkipShrink && SkipShrink.Visible, true);
    SetShrinkValueEmit(ShrinkValue.Clamped(values.Shrink), true);
    SetCustomShrinkValueEmit(CustomShrinkValue.Clamped(values.CustomShrink), true);
    SetTubeThicknessEmit(TubeThickness.Clamped(values.TubeThickness), true);
    SetTubeTopOffsetEmit(TubeTopOffset.Clamped(values.TubeTopOffset), true);
}

ShrinkPanel::ShrinkPanel(CrownReconstruction& workflow, QWidget* parent)
    : ShapePanel(workflow, Shrunk, parent),
      m_preSets(
          "CrownShrinkPreSetDatabase",
          [this] {
              const TCrownShrinkParams now = m_params.Get();
              return TCrownShrinkPreSetParams{{}, now.Shrink, now.CustomShrink, now.TubeThickness, now.TubeTopOffset};
          },
          [this](const TCrownShrinkPreSetParams& chosen) {
              // Pre-sets carry no skip flag, so the current one is passed on unchanged.
              m_params.Show({m_params.SkipShrink.Value, chosen.Shrink, chosen.CustomShrink, chosen.TubeThickness,
                             chosen.TubeTopOffset});
          },
          "CrownShrinkPreSetDatabase") {
    // The callback holds its own copy of `act`, because the reference ends with this call while
    // the button lives on.
    const auto button = [this](params::Button& one, const std::function<void()>& act) {
        one.InvokeCallback = [this, act] { dispatch(act); };
    };
    button(m_params.NoShrinkArea, [this] { Paint(&ShrinkAreas::keep); });
    button(m_params.CustomShrinkArea, [this] { Paint(&ShrinkAreas::custom); });
    button(m_params.PartialShrink, [this] { Paint(&ShrinkAreas::keep, true); });
    button(m_params.SegmentationArea, [this] { Segment(); });
    m_params.SetSegmentationAreaVisible(workflow.GetTable().waxup);
    // Without a base body for the chosen tooth, no tooth is named, which makes this the same call
    // as for all crowns.
    button(m_params.ShrinkSelected, [this] {
        Shrink(Find(ShrinkBase) ? std::optional(Tooth()) : std::nullopt);  // a whole provisional is one body
    });
    button(m_params.ShrinkAll, [this] { Shrink({}); });
    // Counted over all designs of the workflow: one base mesh hides the button for all crowns, two
    // show it. A single protection anywhere is enough to show the tube values.
    int crowns = 0;
    bool screwed = false;
    for (const CrownDesign& design : workflow.Take())
        for (const auto& [tooth, kind] : design.teeth) {
            crowns += design.Mesh(ShrinkBase, tooth) != nullptr;
            screwed |= design.Mesh(CrownWorkflow::Protection, tooth) != nullptr;
        }
    m_params.SetShrinkAllVisible(crowns > 1);
    m_params.SetTubeThicknessVisible(screwed);
    m_params.TubeThickness.ChangedCallback = [this](float, float) { dispatch([this] { ShowProtections(); }); };
    m_params.SetTubeTopOffsetVisible(screwed);
    m_params.Show(Design().ShrinkOf(SettingsTooth()));
    m_preSets.Show();
    AddControls(m_params);
    auto* const preSets = Named(new TCollapsibleWidget, "preSets");
    preSets->setHeaderText(tr("Pre-Set Library"));
    preSets->addToolWidget(AddControls(m_preSets.Params));
    m_items->addWidget(preSets);
    auto* const painting = new TActiveToolWidget(this);
    painting->SetEnabledFor({xCrownBridgeShrinkAreaWidget2::Kind, xCrownSegmentationOneClickWidget::Kind});
    m_items->addWidget(painting);
    // Has to exist before the first Follow below, which writes into it.
    m_result = page::Text(m_items, "lblShrink", {});
    const auto hasBottom = [](const CrownDesign& design) {
        return std::ranges::any_of(design.Crowned(),
                                   [&](int tooth) { return design.Mesh(CrownWorkflow::Bottom, tooth); });
    };
    // EndPainting alone does not suffice here: it returns early when a tool other than painting is
    // on, so the tools are reset as well.
    if (std::ranges::any_of(workflow.Take(), hasBottom))
        AddBottoms([this] {
            EndPainting();
            xDocument::GetInputMode()->ResetTools();
        });
    AddTools();
    Follow();
    m_workflow.RegisterLambda(this, [this] { dispatch([this] { Follow(); }); });
}

/// The way to another step ends all tools.
ShrinkPanel::~ShrinkPanel() {
    // Goes first, since EndPainting may still change the design, and that must not call Follow on
    // a panel that is being destroyed.
    m_workflow.UnregisterLambda(this);
    EndPainting();
}

// Painting ends before the new values are shown. The strokes still go to the tooth they were
// painted on, as EndPainting asks the tool for it and not the panel. Edited values that were not
// used for a shrink are replaced by those of the new tooth.
void ShrinkPanel::OnToothChosen() {
    EndPainting();
    m_params.Show(Design().ShrinkOf(Tooth()));
    m_preSets.Show();
    ShapePanel::OnToothChosen();
    Follow();
}

// No tooth means all crowns. Strokes are stored first, so that the cut already respects them.
void ShrinkPanel::Shrink(std::optional<int> tooth) {
    EndPainting();
    xDocument::GetInputMode()->ResetTools();
    Change(tr("Crown Shrink"), {CrownWorkflow::ShrinkCrowns(m_params.Get(), tooth)});
    Follow();
}

void ShrinkPanel::Paint(Area area, bool boundary) {
    const auto* const now = Tool();
    // Read before EndPainting removes the tool. The same button again only ends painting; with the
    // boundary mode on, the free mode of the same area differs in `boundary` and so starts anew.
    const bool ends = now && now->GetArea() == area && now->DrawsBoundary() == boundary;
    EndPainting();
    xMeshLabel* const crown = Find(ShrinkBase);
    if (ends || !crown) return;
    xDocument::GetInputMode()->SetTool(xCrownBridgeShrinkAreaWidget2::Kind, ToolFor(crown));
    // The areas are fetched only now, so they include strokes that EndPainting has just stored.
    if (auto* const tool = Tool()) tool->Begin(area, Tooth(), Design().AreasOf(Tooth()), boundary);
    Follow();
}

void ShrinkPanel::Segment() {
    const auto& input = xDocument::GetInputMode();
    // Asked before the reset, so that a second press only switches the tool off.
    const bool ends = input->GetTool() == xCrownSegmentationOneClickWidget::Kind;
    EndPainting();
    input->ResetTools();
    xMeshLabel* const crown = Find(ShrinkBase);
    if (ends || !crown) return;
    input->SetTool(xCrownSegmentationOneClickWidget::Kind, ToolFor(crown));
    auto* const tool = FindStepTool<xCrownSegmentationOneClickWidget>();
    if (!tool) return;
    tool->NameTooth = ToothText;
    // The tooth is captured by value, so the result goes to the crown that was segmented even if
    // another is chosen meanwhile. `inside` is indexed like the points of that crown's mesh.
    tool->SeparateOne(Tooth(), [this, tooth = Tooth()](const std::vector<bool>& inside) {
        const MeshPtr crown = Design().meshes.at({ShrinkBase, tooth});
        const auto points = crown->Points();
        std::vector<ml::vec3f> around;
        for (std::size_t i = 0; i < points.size(); ++i)
            if (!inside[i]) around.push_back(points[i]);
        const ml::rtree::points tree(around);
        ShrinkAreas areas = Design().AreasOf(tooth);
        // Outside points get -1, inside ones their distance to the nearest outside point: a
        // squared distance of 0.09 gives 0.3. Where the tree finds no neighbour, the 1 set here
        // stays. If the selection covers every point, `keep` is left empty and the loop does
        // nothing.
        areas.keep.assign(around.empty() ? 0 : points.size(), 1);
        for (std::size_t i = 0; i < areas.keep.size(); ++i)
            if (const auto near = tree.closest(points[i], 1))
                areas.keep[i] = inside[i] ? std::sqrt(near.distance2) : -1;
        xDocument::GetInputMode()->ResetTools();
        Change(tr("Shrink Area"), {CrownWorkflow::SetShrinkAreas(areas, tooth)});
        Follow();
    });
    Follow();
}

// Does nothing when no painting is on, so it can be called before any step. Tooth and strokes are
// taken before the reset, after which the tool is not touched again. Without strokes the design
// stays unchanged.
void ShrinkPanel::EndPainting() {
    const auto* const tool = Tool();
    if (!tool) return;
    const int tooth = tool->GetTooth();
    const std::optional<ShrinkAreas> painted = tool->TakeChange();
    xDocument::GetInputMode()->ResetTools();
    if (painted) Change(tr("Shrink Area"), {CrownWorkflow::SetShrinkAreas(*painted, tooth)});
}

// A preview of the tube thickness in the control: new meshes go to the shown bodies only, without
// a Change of the design. Teeth lacking a shown protection or a screw channel are passed over.
void ShrinkPanel::ShowProtections() {
    for (const CrownDesign& design : m_workflow.Take())
        for (const auto& [tooth, kind] : design.teeth)
            if (xMeshLabel* const shown = m_workflow.Find({CrownWorkflow::Protection, tooth}))
                if (xPolyData* const channel = design.Mesh(CrownWorkflow::ScrewAccess, tooth))
                    shown->UpdateMesh(CrownWorkflow::MakeProtection(channel, m_params.TubeThickness.Value).get(), true);
    xDocument::GetDocumentState()->SceneRepaint();
}

void ShrinkPanel::Follow() {
    const auto* const painting = Tool();
    QStringList cuts;
    for (const CrownDesign& design : m_workflow.Take())
        for (const auto& [tooth, kind] : design.teeth) {
            xMeshLabel *const whole = m_workflow.Find({ShrinkBase, tooth}), *const cut =
                                                                                m_workflow.Find({Shrunk, tooth});
            if (!whole) continue;
            const bool painted = painting && painting->GetTooth() == tooth;
            // With a cut body the whole crown becomes a 0.3 veil over it. While its tooth is
            // painted, it is opaque and the cut is hidden, so the strokes have a solid surface.
            whole->SetOpacity(cut && !painted ? 0.3 : 1, false);
            if (!cut) continue;
            cut->SetVisibility(design.jaw == Jaw() && !painted, false);
            DrawInFront(*cut);
            auto& mask = cut->GetProtectionMask();
            // Emptied first, or marks from an earlier mesh would remain beside the new border.
            mask.clear();
            xMeshLibrary::FillBorderProtection(cut->GetMesh(), mask);
            const TCrownShrinkParams params = design.ShrinkOf(tooth);
            const auto least = design.leastCuts.find(tooth);
            if (params.SkipShrink || least == design.leastCuts.end()) continue;
            // With a shrink of 0.60 the limit is 0.55: a least cut of 0.56 reads as fully cut
            // back, while 0.40 is reported as the smaller depth. Crowns without a bottom get the
            // plain text whatever the least cut is.
            cuts << (least->second > params.Shrink - Noticed || !design.Mesh(CrownWorkflow::Bottom, tooth)
                         ? tr("Tooth %1: cut back by %2 mm").arg(ToothText(tooth)).arg(params.Shrink, 0, 'f', 2)
                         : tr("Tooth %1: cut back by %2 mm, in places only by %3 mm to keep the minimal thickness")
                               .arg(ToothText(tooth))
                               .arg(params.Shrink, 0, 'f', 2)
                               .arg(least->second, 0, 'f', 2));
        }
    m_result->setText(cuts.join('\n'));
    xDocument::GetDocumentState()->SceneRepaint();
}
