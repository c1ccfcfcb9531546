/*
 * Draws the region for a guide's shell and creates or deletes the shell. The wizard step fixes at
 * construction which surface is drawn on and which shell is made. The region lives in the drawing
 * tool: Propose can fill it, the user can change it, and Create reads it together with the
 * thicknesses. The limits at the back are edited by a second tool on a layer of its own, beside
 * the region.
 */
#include "VexelView/cad/stackedguides/ShellPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/reconstructions/stackedguides/GuideLimits.h"
#include "VexelCAD/reconstructions/stackedguides/Reduction.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginGuideCuttingLimitsWidget.h"
#include "VexelView/cad/guides/RegionDrawing.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

using namespace StackedGuideWorkflow;
using LimitsTool = xVadoraPluginGuideCuttingLimitsWidget;

namespace {

// Apart from the region's tool, so that ending the limits leaves the drawing alone.
constexpr TToolLayer LimitsLayer = TToolLayer::Third;

/// The region goes down the outer side of the jaw, all along the arch, as far as the base does.
void ReachDownToBase(OutlineNeeds& needs, const stacked::GuideLevels& levels) {
    // Adds discs like those of pins along the arch, for the region to take in. Arch has to hold at
    // least one place. Outside is how far out each disc stands, Apart the least distance between
    // two used places.
    constexpr double Outside = 25, Apart = 5;
    const ml::vec3d& up = levels.Reduction.z;
    ml::vec3d middle;
    for (const ml::vec3d& place : needs.Arch) middle += place / static_cast<double>(needs.Arch.size());
    ml::vec3d last = needs.Arch.front();
    // Both ends are left out, as the direction along the arch is taken from the neighbours on
    // either side.
    for (std::size_t i = 1; i + 1 < needs.Arch.size(); ++i) {
        const ml::vec3d& place = needs.Arch[i];
        // Measured from the last place used, not from the one before. With places 2 apart in a
        // straight line, those at 2 and 4 are skipped and the one at 6 is used.
        if (distance(place, last) < Apart) continue;
        last = place;
        ml::vec3d out = normalized(cross(needs.Arch[i + 1] - needs.Arch[i - 1], up));
        // The cross product points inward or outward depending on which way the arch runs. Away
        // from the middle of the arch is outward.
        if (dot(out, place - middle) < 0) out = -out;
        // Moves the place to half the depth of the base, whatever its own height. With Base at -4
        // and a place 3 above the plane this is -2 - 3 = -5, so the centre ends at -2. The disc is
        // 4 across and so reaches from the plane down to the base.
        const double height = levels.Base / 2 - dot(place - levels.Reduction.origin, up);
        needs.Pins.push_back({place + up * height + out * Outside, -out, -levels.Base});
    }
}

}  // namespace

ShellPanel::ShellPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent),
      m_kind(workflow.GetWizardStep() == CreateFixationGuide ? FixationShell : ShellKind()) {
    // Lite sets start with 6 mm at the perimeter, not the usual 4.
    if (Design().kind == StackedGuideDesign::Kind::Lite) m_params.SetPerimeterThicknessEmit(6, false);
    m_params.SplineMode.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Spline); };
    m_params.BrushMode.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Brush); };
    m_params.LassoMode.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Lasso); };
    m_params.ToolSizeSlider.ChangedCallback = [this](float, float) { FollowTool(); };
    m_params.ResetRegion.InvokeCallback = [this] {
        if (Tool()) Tool()->GetArea().ClearSelection();
    };
    m_params.AssistedRegionGeneration.InvokeCallback = [this] { dispatch([this] { Propose(); }); };
    m_params.CreateGuide.InvokeCallback = [this] { dispatch([this] { Create(); }); };
    m_params.DeleteGuide.InvokeCallback = [this] {
        dispatch([this] {
            // The role is copied, so the act doesn't need the panel.
            const Act<StackedGuideDesign> remove = [shell = m_kind.shell](StackedGuideDesign& design, Job&) -> Status {
                design.meshes.erase({shell, 0});
                return {};
            };
            Change(tr("Delete Guide"), {remove});
            Follow();
        });
    };
    StartStepTool<xDrawSurgicalGuideWidget>(Find(m_kind.surface));
    FollowTool();
    AddControls(m_params);
    if (!Design().middle.empty()) AddLimits();
    if (Design().isFromProsthesis) AddAppliance();
    m_items->addStretch();
    Follow();
}

ShellPanel::~ShellPanel() {
    if (const auto& input = xDocument::GetInputMode()) {
        // The registered function holds the limits button, which is deleted below, so it must not
        // be called after this.
        input->UnregisterLambda(this);
        // Only if the limits tool is what runs there; another tool on that layer is left alone.
        if (input->GetTool(LimitsLayer) == LimitsTool::Kind) input->ResetTool(LimitsLayer);
    }
    // Cleared first, so that ending the tool can't call back into a panel that is going away.
    if (Tool()) Tool()->SelectionModeChanged = {};
    EndStepTool<xDrawSurgicalGuideWidget>();
    for (QWidget* const controls : m_controls) delete controls;
}

void ShellPanel::AddLimits() {
    page::Section(m_items, "lblLimitsTitle", tr("Guide Cutting Limits"));
    QToolButton* const edit = page::Button(m_items, "btnGuideCuttingLimits", tr("Edit Limits"), true);
    connect(edit, &QToolButton::clicked, this, [this] { dispatch([this] { EditLimits(); }); });
    // The button follows the tool and not the click, so it is also right when the tool is ended
    // from elsewhere or doesn't start.
    xDocument::GetInputMode()->RegisterLambda(this,
                                              [edit](TTool now, TTool, TToolLayer layer, xInputMode::TToolEndChange) {
                                                  if (layer == LimitsLayer) edit->setChecked(now == LimitsTool::Kind);
                                              });
}

void ShellPanel::AddAppliance() {
    page::Section(m_items, "lblAppliance", tr("Dual Scan Appliance"));
    m_items->addWidget(ChooseProsthesis(
        "cmbAppliance", tr("Import Dual Scan Appliance"), Design().Shared(Appliance),
        [this](const MeshPtr& chosen) { return Change(tr("Dual Scan Appliance"), {SetAppliance(chosen)}); }));
}

/// Pressed again it ends. The region stays drawn.
void ShellPanel::EditLimits() {
    xInputMode& input = *xDocument::GetInputMode();
    if (input.GetTool(LimitsLayer) == LimitsTool::Kind) return (void)input.ResetTool(LimitsLayer);
    input.SetTool(LimitsTool::Kind, ToolFor(Find(m_kind.surface)), LimitsLayer);
    auto* const tool = dynamic_cast<LimitsTool*>(input.GetToolWidget(LimitsLayer));
    if (!tool) return;
    const StackedGuideDesign design = Design();
    tool->SetLine(MiddleOf(design), LevelsOf(design).Reduction.z);
    tool->LookThrough({Find(m_kind.surface), Find(m_kind.shell)});
    // The line goes into the design each time the tool hands one over, without ending the tool.
    tool->Keep = [this](const std::vector<ml::vec3d>& line) {
        dispatch([this, line] { Change(tr("Guide Cutting Limits"), {SetLimits(line)}); });
    };
}

xDrawSurgicalGuideWidget* ShellPanel::Tool() const {
    return FindStepTool<xDrawSurgicalGuideWidget>();
}

void ShellPanel::SetMode(TAreaSelectionMode mode) {
    // The tool may have been ended meanwhile, so picking a mode starts it again on the same
    // surface.
    if (!Tool()) StartStepTool<xDrawSurgicalGuideWidget>(Find(m_kind.surface));
    if (Tool()) Tool()->GetArea().SetMode(mode);
    FollowTool();
}

void ShellPanel::FollowTool() {
    if (!Tool()) return;
    FollowDrawing(*Tool(), m_params);
}

void ShellPanel::Propose() {
    const StackedGuideDesign design = Design();
    OutlineNeeds needs;
    needs.Up = design.up;
    // Pins and implants are kept apart, but each is described alike by origin, direction and
    // diameter. ReachDownToBase adds its discs in the same form.
    for (const auto& [number, site] : design.sites)
        (site.isPin ? needs.Pins : needs.Implants)
            .push_back({site.sleeve.Origin, site.sleeve.Direction, site.sleeve.Diameter});
    const auto outline =
        ProposeRegion(m_form, design.Mesh(Roles::Model), design.Mesh(m_kind.surface), std::move(needs),
                      [levels = LevelsOf(design)](OutlineNeeds& all) { ReachDownToBase(all, levels); });
    // Without a proposal the region drawn so far stays.
    if (!outline) return;
    // The proposal is laid as control points of the curve, so the spline has to be the mode before
    // they are set.
    SetMode(TAreaSelectionMode::Spline);
    if (Tool()) Tool()->GetArea().GetCurve().SetControlPoints(*outline, true);
}

void ShellPanel::Create() {
    const auto areas = TakeMarkedAreas(Tool());
    if (!areas) return;
    // The sizes are read only now. Changing them later leaves an existing shell as it is until
    // Create is pressed again.
    GuideShape shape;
    shape.Offset = m_params.Offset.Value;
    shape.MaxThickness = m_params.MaxThickness.Value;
    shape.PerimeterThickness = m_params.PerimeterThickness.Value;
    Change(tr("Create Guide"), {MakeShell(*areas, shape, m_kind)});
    Follow();
}

void ShellPanel::Follow() {
    m_params.SetDeleteGuideEnable(Find(m_kind.shell) != nullptr);
    // The shell lies over the surface that is drawn on, and would otherwise catch the clicks meant
    // for it.
    if (xMeshLabel* const shell = Find(m_kind.shell)) shell->SetPickable(false, false);
}
