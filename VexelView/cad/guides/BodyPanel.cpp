/*
 * Lets the user mark a region on the undercut, turns it and the plan's sleeves into the body of a
 * surgical guide, and offers tools for the finished body. Controls and drawing tool call back into
 * the panel, which alters the design through Change and then shows it again from what the design
 * holds. A design with a prosthesis needs no drawn region. The sleeve list, the names in the view
 * and m_sleeves all depend on the design's leftOut and are refreshed together. A finished guide
 * locks the choice of sleeves until it is deleted.
 */
#include "VexelView/cad/guides/BodyPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelView/cad/guides/RegionDrawing.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using GuideWorkflow::Guide, GuideWorkflow::Undercut;

BodyPanel::BodyPanel(Reconstruction<GuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : GuidePanel(workflow, form, parent),
      m_tools(workflow, m_sleeves,
              [this](const QString& step, const Act<GuideDesign>& act) { return Change(step, {act}); }) {
    // The list's visibility buttons stand for taking part in the guide: a click goes to LeaveOut,
    // which changes the design.
    m_params.Sleeves.RowVisibilityControls = true;
    m_params.Sleeves.VisibleIconPath = "visibility_a";
    m_params.Sleeves.HiddenIconPath = "visibility_b";
    m_params.Sleeves.VisibilityToggleCallback = [this](int row) { dispatch([this, row] { LeaveOut(row); }); };
    ShowSleeves();
    m_params.SplineMode.InvokeCallback = [this] { StartTool(TAreaSelectionMode::Spline); };
    m_params.BrushMode.InvokeCallback = [this] { StartTool(TAreaSelectionMode::Brush); };
    m_params.LassoMode.InvokeCallback = [this] { StartTool(TAreaSelectionMode::Lasso); };
    // The parameters' own callback writes the size to the settings. It is wrapped, not replaced,
    // or the size would be forgotten between guides.
    const auto keep = m_params.ToolSizeSlider.ChangedCallback;
    m_params.ToolSizeSlider.ChangedCallback = [this, keep](float now, float before) {
        keep(now, before);
        FollowTool();
    };
    m_params.ResetRegion.InvokeCallback = [this] {
        if (Tool()) Tool()->GetArea().ClearSelection();
    };
    m_params.AssistedRegionGeneration.InvokeCallback = [this] { dispatch([this] { DrawRegion(); }); };
    // The guide is made only if a region could be proposed. Otherwise CreateGuide would go on with
    // whatever was drawn before.
    m_params.AssistedGuideGeneration.InvokeCallback = [this] {
        dispatch([this] {
            if (DrawRegion()) CreateGuide();
        });
    };
    m_params.CreateGuide.InvokeCallback = [this] { dispatch([this] { CreateGuide(); }); };
    m_params.DeleteGuide.InvokeCallback = [this] {
        dispatch([this] {
            const Act<GuideDesign> remove = [](GuideDesign& design, Job&) -> Status {
                GuideWorkflow::RemoveGuide(design);
                return {};
            };
            Change(tr("Delete Guide"), {remove});
            ShowGuide();
        });
    };
    if (Design().prosthesis) ShowProsthesis();
    // A tool that is already active is kept. Without an undercut there is nothing to draw on yet,
    // and FollowTool then returns at once.
    if (!Tool() && Find(Undercut))
        xDocument::GetInputMode()->SetTool(xDrawSurgicalGuideWidget::Kind, ToolFor(Find(Undercut)));
    FollowTool();
    AddControls(m_params);
    // These controls have to be added last, because ShowGuide takes m_controls.back() for those of
    // the finished body. For the same reason ShowGuide can't run before them.
    AddControls(m_tools.Params());
    m_items->addStretch();
    ShowGuide();
}

// The tool belongs to the input mode and can outlive the panel, so callbacks that hold this are
// taken off it. The controls are deleted by hand because they read m_params, which is gone by the
// time the QWidget base would delete its children.
BodyPanel::~BodyPanel() {
    if (Tool()) {
        Tool()->SelectionModeChanged = {};
        Tool()->GetTeeth().Clicked = {};
    }
    for (QWidget* const controls : m_controls) delete controls;
}

// Null as long as another tool, or none, is active, so it is looked up anew at each use instead of
// being stored.
xDrawSurgicalGuideWidget* BodyPanel::Tool() const {
    return FindStepTool<xDrawSurgicalGuideWidget>();
}

/// What shapes a shell on the scan has no part in it.
void BodyPanel::ShowProsthesis() {
    // Hiding changes nothing in Recipe, which reads the offset, the thicknesses and the smoothness
    // for either kind of body.
    m_params.SetSplineModeVisible(false);
    m_params.SetBrushModeVisible(false);
    m_params.SetLassoModeVisible(false);
    m_params.SetToolSizeSliderVisible(false);
    m_params.SetAssistedRegionGenerationVisible(false);
    m_params.SetResetRegionVisible(false);
    m_params.SetBiteSplintOffsetVisible(false);
    m_params.SetBiteSplintOcclThickVisible(false);
    m_params.SetBiteSplintPeriThickVisible(false);
    m_params.SetBorderSmoothnessVisible(false);
    m_params.SetOptimizeGuideForPrintingVisible(false);
    m_params.SetAssistedGuideGenerationVisible(false);
}

/// All that the guide can be for, and the supports that they need.
void BodyPanel::ShowSleeves() {
    // Sites that are left out are listed too, or they couldn't be taken in again. With sites A, B
    // and C and B left out, the rows are 0, 1, 2 and the flags true, false, true. The row is the
    // index that LeaveOut gets back.
    std::vector<int> rows;
    std::vector<QString> names;
    std::vector<bool> used;
    const QStringList leftOut = LeftOut();
    for (const QString& name : GuideSites(m_form, IsUpper())) {
        rows.push_back(static_cast<int>(rows.size()));
        names.push_back(name);
        used.push_back(!leftOut.contains(name));
    }
    m_params.SetSleevesVisible(!rows.empty());
    m_params.SetSleevesItems(std::move(rows), std::move(names));
    m_params.Sleeves.ItemVisibility = std::move(used);
    emit m_params.NotifySleevesAllChanged();

    // The widest sleeve of each sort decides how small its support may get: a minimum of 4 with
    // sleeves that need 4.5 and 5 becomes 5. Pins and implants are kept apart.
    for (const PlannedSleeve& planned : m_sleeves) {
        float& least = planned.IsPin ? m_params.PinSupportDiameter.Min : m_params.ImplantSupportDiameter.Min;
        least = std::max(least, static_cast<float>(planned.LeastDiameter));
    }
    m_params.SetImplantCustomSupportOffsetVisible(std::ranges::any_of(
        m_sleeves, [](const PlannedSleeve& planned) { return planned.Support.Outline != nullptr; }));
    // Both values are set again only now, since the minimums may have moved past them.
    m_params.SetImplantSupportDiameterEmit(m_params.ImplantSupportDiameter.Value, true);
    m_params.SetPinSupportDiameterEmit(m_params.PinSupportDiameter.Value, true);
}

void BodyPanel::ShowNames() {
    if (!Tool()) return;
    // With a finished guide the list stays empty, which takes the names out of the view, as the
    // choice is locked then.
    std::vector<xTeethSelectionWidget::Tooth> sleeves;
    const QStringList leftOut = LeftOut();
    if (!Find(Guide))
        for (const auto& [name, place] : GuidePlaces(m_form, IsUpper()))
            sleeves.push_back({name, place, !leftOut.contains(name)});
    Tool()->GetTeeth().SetTeeth(std::move(sleeves));
    // The row is looked up at the click and not stored, because ShowSleeves can rebuild the list
    // in between. A name that isn't listed does nothing.
    Tool()->GetTeeth().Clicked = [this](const QString& name) {
        dispatch([this, name] {
            const auto& names = m_params.Sleeves.ItemLabels;
            const auto row = std::ranges::find(names, name);
            if (row != names.end()) LeaveOut(static_cast<int>(row - names.begin()));
        });
    };
}

/// Or takes it in again.
void BodyPanel::LeaveOut(int sleeve) {
    if (Find(Guide)) return;  // it was made for them
    QStringList leftOut = LeftOut();
    const QString& name = m_params.Sleeves.ItemLabels.at(sleeve);
    // removeOne tells whether the name was there, so one call does for both directions: from A and
    // B, a click on A leaves B, and a click on C gives A, B and C. The label is read before
    // ShowSleeves replaces the list it refers to.
    if (!leftOut.removeOne(name)) leftOut << name;
    const Act<GuideDesign> take = [names = leftOut.join('\n')](GuideDesign& design, Job&) -> Status {
        design.leftOut = names;
        return {};
    };
    Change(tr("Sleeves"), {take});
    // ShowPlan goes first: it refills m_sleeves, from which ShowSleeves takes the minimums, and
    // m_problem, which ShowOutdated tells. All of them read the design, so they also show the
    // right state if the change failed.
    ShowPlan();
    ShowSleeves();
    ShowNames();
    ShowOutdated();
}

void BodyPanel::StartTool(TAreaSelectionMode mode) {
    // An active tool is kept and only changes its mode. Setting it again would replace the tool
    // that holds the drawing.
    if (!Tool()) xDocument::GetInputMode()->SetTool(xDrawSurgicalGuideWidget::Kind, ToolFor(Find(Undercut)));
    if (Tool()) Tool()->GetArea().SetMode(mode);
    FollowTool();
}

// Has to follow whenever a tool may have been set, since a new one has no click handler until
// ShowNames gives it one.
void BodyPanel::FollowTool() {
    if (!Tool()) return;
    FollowDrawing(*Tool(), m_params);
    ShowNames();
}

/// Draws the region around the teeth along the panoramic curve, or as the scan shows them, and around all sleeves.
bool BodyPanel::DrawRegion() {
    const GuideDesign design = Design();
    // The plan may have changed since the panel was opened, so the sleeves are read again before
    // the outline is laid around them. On failure the user has been told already.
    if (!UpdateSleeves()) return false;
    OutlineNeeds needs;
    needs.Up = design.direction;
    for (const PlannedSleeve& planned : m_sleeves) {
        const GuideSleeve& sleeve = planned.Support.Sleeve;
        (planned.IsPin ? needs.Pins : needs.Implants).push_back({sleeve.Origin, sleeve.Direction, sleeve.Diameter});
    }
    const auto outline = ProposeRegion(m_form, design.Mesh(Roles::Model), design.Mesh(Undercut), needs);
    if (!outline) return false;
    // The curve belongs to the tool, so the tool has to be there, in spline mode, before it gets
    // the proposed points.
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
    recipe.EvenTriangles = m_params.OptimizeGuideForPrinting.Value;
    // The angles are entered in degrees and used in radians, so 30 becomes about 0.524. They are
    // written into m_sleeves, which UpdateSleeves replaces as a whole, so this has to come after
    // it and before SupportsOf.
    for (PlannedSleeve& planned : m_sleeves)
        planned.Support.Angle =
            (planned.IsPin ? m_params.PinSupportAngle.Value : m_params.ImplantSupportAngle.Value) * radians;
    recipe.Supports = SupportsOf(m_sleeves);
    return recipe;
}

void BodyPanel::CreateGuide() {
    // A copy from before the change, as m_tools needs the earlier state once the new body has
    // taken its place.
    const GuideDesign before = Design();
    std::vector<GuideWorkflow::Area> areas;
    if (!before.prosthesis) {
        auto marked = TakeMarkedAreas(Tool());
        if (!marked) return;
        areas = std::move(*marked);
    }
    // A missing base is ruled out first, because FindChangedBase returns null for a missing one
    // just as for an unchanged one.
    if (const QString missing = FindMissingBase(); !missing.isEmpty())
        return (void)xError::ShowError(missing, tr("Surgical Guide"));
    if (FindChangedBase())
        return (void)xError::ShowError(
            before.prosthesis ? tr("The prosthesis isn't any more where it was. Begin a new guide with it.")
                              : tr("The scan isn't any more where it was. Go back and start with it as it is."),
            tr("Surgical Guide"));
    if (!UpdateSleeves()) return;
    const auto& plan = static_cast<const TItem3DCollection&>(*m_form.Item3DCollection);
    // Notes what in the plan the guide is made from. The same text goes into the design and, once
    // the guide is made, into the plan link.
    const QString of = sources::OfGuide(plan, {FindGuideBase(before, m_form)}, IsUpper()).ToText();
    const bool made = Change(tr("Surgical Guide"), {GuideWorkflow::MakeGuide(areas, Recipe(), of)});
    if (made) PlanLink::Of(m_workflow).sources = of;
    // Only a guide that replaces another one has earlier work to restore.
    if (made && before.Mesh(Guide)) m_tools.Restore(before);
    ShowGuide();
}

/// What is for a finished body comes with it.
void BodyPanel::ShowGuide() {
    xMeshLabel* const guide = Find(Guide);
    if (guide) guide->SetPickable(false, false);
    // The guide takes the prosthesis's place in the view, and deleting the guide brings it back.
    if (xMeshLabel* const prosthesis = Find(GuideWorkflow::Prosthesis)) prosthesis->SetVisibility(!guide, false);
    m_tools.Follow();
    m_params.SetDeleteGuideEnable(guide != nullptr);
    // Matches the early return in LeaveOut, which also covers clicks on the names in the view.
    m_params.SetSleevesEnable(!guide);
    m_controls.back()->setVisible(guide != nullptr);
    ShowNames();
    ShowOutdated();
}
