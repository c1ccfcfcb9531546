#include "VexelView/cad/guides/BodyPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/GuidePlan.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/xError.h"

using GuideWorkflow::Guide, GuideWorkflow::Undercut;

namespace {

/// A hole in the region that the brush left by chance.
constexpr double smallestOpening = 3;

double Length(const std::vector<ml::vec3f>& line) {
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i) length += ml::length(line[i] - line[i - 1]);
    return length;
}

}  // namespace

BodyPanel::BodyPanel(Reconstruction<GuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : GuidePanel(workflow, form, parent),
      m_tools(
          m_sleeves, [this] { return Find(Guide); },
          [this](const QString& step, const Act<GuideDesign>& act) { Change(step, {act}); }) {
    m_params.SplineMode.InvokeCallback = [this] { StartTool(TAreaSelectionMode::Spline); };
    m_params.BrushMode.InvokeCallback = [this] { StartTool(TAreaSelectionMode::Brush); };
    m_params.LassoMode.InvokeCallback = [this] { StartTool(TAreaSelectionMode::Lasso); };
    m_params.ToolSizeSlider.FinishedCallback = [this] { FollowTool(); };
    m_params.ResetRegion.InvokeCallback = [this] {
        if (Tool()) Tool()->GetArea().ClearSelection();
    };
    m_params.AssistedRegionGeneration.InvokeCallback = [this] { dispatch([this] { ProposeRegion(); }); };
    m_params.AssistedGuideGeneration.InvokeCallback = [this] {
        dispatch([this] {
            if (ProposeRegion()) CreateGuide();
        });
    };
    m_params.CreateGuide.InvokeCallback = [this] { dispatch([this] { CreateGuide(); }); };
    m_params.DeleteGuide.InvokeCallback = [this] {
        dispatch([this] {
            const Act<GuideDesign> remove = [](GuideDesign& design, Job&) -> Status {
                design.meshes.erase({Guide, 0});
                design.plan.clear();
                return {};
            };
            Change(tr("Delete Guide"), {remove});
            ShowGuide();
        });
    };
    if (!Tool() && Find(Undercut))
        xDocument::GetInputMode()->SetTool(xDrawSurgicalGuideWidget::Kind, ToolFor(Find(Undercut)));
    FollowTool();
    AddControls(m_params);
    AddControls(m_tools.Params());
    m_items->addStretch();
    ShowGuide();
}

BodyPanel::~BodyPanel() {
    if (Tool()) Tool()->SelectionModeChanged = {};
    for (QWidget* const controls : m_controls) delete controls;
}

xDrawSurgicalGuideWidget* BodyPanel::Tool() const {
    return dynamic_cast<xDrawSurgicalGuideWidget*>(xDocument::GetInputMode()->GetToolWidget());
}

void BodyPanel::StartTool(TAreaSelectionMode mode) {
    if (!Tool()) xDocument::GetInputMode()->SetTool(xDrawSurgicalGuideWidget::Kind, ToolFor(Find(Undercut)));
    if (Tool()) Tool()->GetArea().SetMode(mode);
    FollowTool();
}

void BodyPanel::FollowTool() {
    if (!Tool()) return;
    Tool()->GetArea().SetToolSize(m_params.ToolSizeSlider.Value);
    const auto show = [this](TAreaSelectionMode mode) {
        m_params.SetSplineModeState(mode == TAreaSelectionMode::Spline);
        m_params.SetBrushModeState(mode == TAreaSelectionMode::Brush);
        m_params.SetLassoModeState(mode == TAreaSelectionMode::Lasso);
    };
    Tool()->SelectionModeChanged = show;
    show(Tool()->GetArea().GetMode());
}

/// Draws the region around the teeth along the panoramic curve, and around all sleeves.
bool BodyPanel::ProposeRegion() {
    const TCPRCurve* const curve = FindCurrentCPR(*m_form.Item3DCollection);
    if (!curve || curve->InputSpline().Count() < 2) {
        xError::ShowError(tr("The region follows the panoramic curve. Draw that one first."), tr("Warning"));
        return false;
    }
    const GuideDesign design = Design();
    OutlineNeeds needs;
    needs.Up = design.direction;
    for (const VolumePoint& p : curve->InputSpline().Points())
        needs.Arch.emplace_back(m_form.Volume()->Convert3D_mm(p).data());
    for (const PlannedSleeve& planned : m_sleeves) {
        const GuideSleeve& sleeve = planned.Support.Sleeve;
        (planned.IsPin ? needs.Pins : needs.Implants).push_back({sleeve.Origin, sleeve.Direction, sleeve.Diameter});
    }
    const auto border = MakePolyData();
    xMeshLibrary::BoundaryEdges(design.Mesh(Roles::Model), border.get());
    if (border->HasPointsLines()) xMeshLibrary::ExtractLongestCurve(border.get(), false);
    for (const ml::vec3f& p : border->Points()) needs.Rim.emplace_back(p);
    const auto outline = RunWithProgress(tr("Assisted Region Generation"),
                                         [&](Job& job) { return ProposeOutline(design.Mesh(Undercut), needs, job); });
    if (!outline) {
        if (outline.error().kind != Failure::Kind::Cancelled)
            xError::ShowError(QString::fromStdString(outline.error().text), tr("Warning"));
        return false;
    }
    StartTool(TAreaSelectionMode::Spline);
    Tool()->GetArea().GetCurve().SetControlPoints(*outline, true);
    return true;
}

GuideRecipe BodyPanel::Recipe() {
    constexpr double radians = M_PI / 180;
    GuideRecipe recipe;
    recipe.Shape.Offset = m_params.BiteSplintOffset.Value;
    recipe.Shape.MaxThickness = m_params.BiteSplintOcclThick.Value;
    recipe.Shape.PerimeterThickness = m_params.BiteSplintPeriThick.Value;
    recipe.Shape.BorderSmoothness = m_params.BorderSmoothness.Value;
    recipe.AccessAngle = m_params.ExtrusionAngle.Value * radians;
    recipe.ProtectTops = m_params.ApplySupportTopProtection.Value;
    for (PlannedSleeve& planned : m_sleeves)
        planned.Support.Angle =
            (planned.IsPin ? m_params.PinSupportAngle.Value : m_params.ImplantSupportAngle.Value) * radians;
    recipe.Supports = SupportsOf(m_sleeves);
    return recipe;
}

void BodyPanel::CreateGuide() {
    const bool spline = !Tool() || Tool()->GetArea().GetMode() == TAreaSelectionMode::Spline;
    const auto borders = Tool() && Tool()->GetArea().IsSelectionValid() ? Tool()->GetArea().GetBorders()
                                                                        : std::vector<std::vector<ml::vec3f>>();
    if (borders.empty())
        return (void)xError::ShowError(
            spline ? tr("At least 3 contour points have to be defined!") : tr("Select a region first!"), tr("Warning"));
    if (FindChangedScan())
        return (void)xError::ShowError(tr("The scan isn't any more where it was. Go back and start with it as it is."),
                                       tr("Surgical Guide"));
    if (!UpdateSleeves()) return;
    GuideWorkflow::Region region{borders.front(), {}};
    for (std::size_t i = 1; i < borders.size(); ++i)
        if (Length(borders[i]) > smallestOpening) region.Openings.push_back(borders[i]);
    const auto& plan = static_cast<const TItem3DCollection&>(*m_form.Item3DCollection);
    Change(tr("Surgical Guide"),
           {GuideWorkflow::MakeGuide(region, Recipe(), guideplan::Describe(plan, FindGuideScan(m_form)))});
    ShowGuide();
}

/// What is for a finished body comes with it.
void BodyPanel::ShowGuide() {
    xMeshLabel* const guide = Find(Guide);
    if (guide) guide->SetPickable(false, false);
    m_params.SetDeleteGuideEnable(guide != nullptr);
    m_controls.back()->setVisible(guide != nullptr);
    ShowOutdated();
}
