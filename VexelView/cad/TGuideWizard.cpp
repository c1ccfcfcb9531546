/*
 * Keeps the working state of guide design in the CAD document, as objects told apart by type
 * number, and looks them up by type whenever they are needed. Start checks the plan and switches
 * the layout. Open then matches the document to the plan, and Show builds the panel and tool for
 * the current stage. CreateGuide stores a description of the plan next to the guide, and Outdated
 * compares it with the plan as it is now. GoOn moves between the stages and, at the end, refuses
 * an outdated guide or passes a finished mesh to HandOver.
 */
#include "VexelView/cad/TGuideWizard.h"

#include <vtkPoints.h>

#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/GuideRecord.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/GuidePlan.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/xError.h"

namespace {

// Doubles as a key in the plan: FindScan skips objects of this name and HandOver replaces them.
// The plan object therefore gets the untranslated text, while labels and messages use tr().
constexpr auto guideName = "Surgical Guide";
/// Numbers of objects that only this page makes.
constexpr TCADObjectType implantType{22}, undercutType{25}, pinType{33}, sleeveType{35};
/// A hole in the region that the brush left by chance.
constexpr double smallestOpening = 3;

// The cast is unchecked, so the form's collection has to be a TItem3DCollection.
const TItem3DCollection& Plan(const TMainForm& form) {
    return static_cast<const TItem3DCollection&>(*form.Item3DCollection);
}

/// The scan that guides are made on: the one named after the anatomy, or else the largest.
TImplant* FindScan(const TMainForm& form) {
    // Guides from earlier runs are skipped, so a guide is not built on a guide. Without an
    // "Anatomy", a later object wins only with strictly more triangles: of 5000, 8000 and 8000 the
    // second is taken. The result is null when nothing but guides is left.
    TImplant* found = nullptr;
    for (TImplant* const object : planmesh::All(form)) {
        if (object->GetName() == guideName) continue;
        if (object->GetName() == "Anatomy") return object;
        if (!found || object->GetPolyObjectVTK()->Mesh().Triangles().size() >
                          found->GetPolyObjectVTK()->Mesh().Triangles().size())
            found = object;
    }
    return found;
}

// Copies the points in order and adds none to close the loop.
vtkSmartPointer<vtkPoints> Loop(const std::vector<ml::vec3f>& line) {
    auto points = vtkSmartPointer<vtkPoints>::New();
    for (const ml::vec3f& p : line) points->InsertNextPoint(p.data());
    return points;
}

/// Up or down: where the sleeves of implants stand, or else the side that the scan shows.
ml::vec3d OutOfJaw(const TMainForm& form, const TImplant& scan, const std::vector<PlannedSleeve>& sleeves) {
    // Pins do not count. Two implant sleeves pointing to z -0.9 and -0.95 add up to z 1.85, which
    // becomes (0, 0, 1). Only the sign of z survives, so callers get a unit vector along z.
    ml::vec3d out;
    for (const PlannedSleeve& planned : sleeves)
        if (!planned.IsPin) out -= planned.Support.Sleeve.Direction;
    // Without implant sleeves, or when their directions nearly cancel out in z, the sum says
    // nothing about the side, so the scan decides.
    if (std::abs(out.z) < 0.3) out = planmesh::Facing(scan.GetPolyObjectVTK()->Mesh());
    // A scan that faces neither side clearly leaves the choice to the jaw: down for the maxilla,
    // up otherwise. Replacing z alone is enough, as x and y are dropped below.
    if (std::abs(out.z) < 0.1) out.z = form.IsMaxillaOrientation() ? -1 : 1;
    return {0, 0, out.z < 0 ? -1. : 1.};
}

// Adds up the segments between neighbours; the one from the last point back to the first is not
// counted. A line of one point or none has length 0.
double Length(const std::vector<ml::vec3f>& line) {
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i) length += ml::length(line[i] - line[i - 1]);
    return length;
}

// Someone who cancelled knows why nothing came of it, so only other failures are shown.
void Explain(const Failure& failure) {
    if (failure.kind != Failure::Kind::Cancelled)
        xError::ShowError(QString::fromStdString(failure.text), QObject::tr("Surgical Guide"));
}

}  // namespace

TGuideWizard::TGuideWizard(TMainForm& form, xVexelCADPlanner& cad) : m_form(form), m_cad(cad) {
    setObjectName("guidewizard");
    QVBoxLayout* const column = page::Column(this, tr("Undercut Generation"));
    // page::Column does not return the title label, so it is looked up as the first label among
    // the children. This has to happen before the notice adds another one.
    m_title = findChild<QLabel*>();
    m_notice = page::Text(column, "lblOutdated", {});
    m_notice->setWordWrap(true);
    m_notice->hide();
    // Panels come and go in this inner layout, while the title and the notice above it stay. The
    // stretch below keeps them at the top.
    m_items = new QVBoxLayout;
    column->addLayout(m_items);
    column->addStretch();
    // The callbacks hold a pointer to this page, so they may run only while it exists. Closing the
    // step does the same as hiding the page; onHide can run twice in a row because it leaves null
    // pointers behind.
    m_cad.AddStep(_WIZARD_CAD_GUIDE_DESIGN,
                  {TMode::CAD_SURGICAL_GUIDE, TViewLayout(xViewLayouts::Large3D), [this] { Open(); },
                   [this] { onHide(); }, [this](int direction) { return GoOn(direction); }});
}

TGuideWizard::~TGuideWizard() = default;

void TGuideWizard::Start() {
    // Both conditions are checked before the layout changes, because Open uses the scan without
    // testing it. The supports themselves are dropped here, as only their success matters; Open
    // reads them again.
    const Status ready =
        FindScan(m_form)
            ? GuideSupports(m_form).map([](const auto&) {})
            : Status(Fail(Failure::Kind::NotFound,
                          tr("A surgical guide is made on a scan of the jaw. Import one first.").toStdString()));
    if (ready) return m_form.LayoutManager->SetLayoutType(_WIZARD_CAD_GUIDE_DESIGN);
    Explain(ready.error());
    // The layout has not changed, so the tab buttons are set back to the one still open.
    m_form.MainTabWidget->updateCurrentTabButton(m_form.GetLayoutType());
}

// Returns the first object of the type, or null if there is none or it is not a mesh label. The
// pointer is good only while the document holds the object, so look it up again after a deletion.
xMeshLabel* TGuideWizard::Find(TCADObjectType type) const {
    for (const auto& object : m_cad.GetDocument().GetVisualObjects())
        if (object->GetType() == type) return dynamic_cast<xMeshLabel*>(object.get());
    return nullptr;
}

// The document keeps the label alive after this returns; the caller gets a plain pointer for
// further settings and must not delete it.
xMeshLabel* TGuideWizard::Add(const QString& name, TCADObjectType type, xPolyData& mesh, const xColor& color) {
    xDocument& document = m_cad.GetDocument();
    auto label = std::make_shared<xMeshLabel>(name, type, document.GetFirstAvailableObjectId(), &mesh);
    label->SetColor(color, false);
    document.AddVisualObject(label, false);
    return label.get();
}

// Several objects can share a type, as each sleeve is one of its own, so this repeats until Find
// comes back empty.
void TGuideWizard::Delete(TCADObjectType type) {
    while (xMeshLabel* const label = Find(type)) m_cad.GetDocument().DeleteVisualObject(label, false);
}

/// Brings the document in line with the plan.
void TGuideWizard::Open() {
    // Used without a check: Start switches to this step only after a scan was found.
    TImplant* const scan = FindScan(m_form);
    const xPolyDataPtr surface = planmesh::InPatient(*scan, *m_form.Volume());
    // Cleared first, so that a failure to read the supports leaves an empty list and not the
    // sleeves of an earlier visit.
    m_sleeves.clear();
    if (auto sleeves = GuideSupports(m_form)) m_sleeves = std::move(*sleeves);
    const ml::vec3d out = OutOfJaw(m_form, *scan, m_sleeves);
    const xMeshLabel* const model = Find(TCADObjectType::Model);
    // The same surface as last time keeps the undercut, the guide and the stage, so the user can
    // leave and come back to the work. Another surface makes them void: they were shaped on the
    // old scan, and the page starts over with the undercut stage.
    if (!model || model->GetMesh()->GetHash(0) != surface->GetHash(0)) {
        DeleteGuide();
        for (const auto type : {TCADObjectType::Model, undercutType}) Delete(type);
        // The direction is stored with the model, where GenerateUndercut and ProposeRegion read
        // it. It is set here only for a new model; one that was kept retains its own.
        Add(scan->GetDisplayText(), TCADObjectType::Model, *surface, xColor(scan->GetColor()))
            ->SetUndercutDirection(out.data());
        m_stage = Stage::Undercut;
    }
    // These are rebuilt at each opening, even when the scan is the same, because the plan may have
    // moved, added or removed them meanwhile.
    for (const auto type : {implantType, pinType, sleeveType}) Delete(type);
    for (const PlannedSleeve& planned : m_sleeves) {
        const QString name = QString::fromStdString(planned.Support.Name);
        // Body and sleeve mesh are both optional, so one entry gives up to two objects, with the
        // same name but different types.
        if (planned.Body)
            Add(name, planned.IsPin ? pinType : implantType, *planned.Body, xColor(0.62f, 0.71f, 0.78f))
                ->SetPickable(false, false);
        if (planned.Sleeve)
            Add(name, sleeveType, *planned.Sleeve, xColor(0.85f, 0.7f, 0.25f))->SetPickable(false, false);
    }
    // Looks at the side on which the guide will sit: from the top if the jaw opens upwards.
    m_cad.GetViews()
        ->GetViewWidget(TViewMode::View3D)
        ->SetViewOrientation(out.z > 0 ? TViewOrientation::Top : TViewOrientation::Bottom);
    // Setting up the document is not a step of the user, so undo must not reach back into it.
    xDocument::GetUndoManager()->Reset();
}

// Without a guide nothing can be outdated and the list is empty. GoOn relies on an empty list to
// let the guide pass.
QStringList TGuideWizard::Outdated() const {
    return Find(TCADObjectType::Guide) ? guideplan::Changes(guiderecord::Get(*xDocument::GetInputMode()), Plan(m_form))
                                       : QStringList();
}

void TGuideWizard::onShow() {
    // Show needs the model that Open puts into the document, so the page stays bare until the
    // module is loaded.
    if (m_cad.IsLoaded()) Show(m_stage);
}

void TGuideWizard::onHide() {
    // The panel was built on the parameters and goes before them; in the other order it would be
    // left with a dangling pointer. The same holds for the tools and their panel below.
    delete m_panel;
    m_panel = nullptr;
    m_undercut.reset();
    m_guide.reset();
    delete m_toolsPanel;
    m_toolsPanel = nullptr;
    m_tools.reset();
}

/// They come with the guide and go with it.
void TGuideWizard::ShowTools() {
    // Also called by CreateGuide while the page is up, so the previous tools go first, and the
    // panel before the tools it shows.
    delete m_toolsPanel;
    m_toolsPanel = nullptr;
    m_tools.reset();
    if (m_stage != Stage::Guide || !Find(TCADObjectType::Guide)) return;
    // The tools get a function and not a pointer, because CreateGuide replaces the guide object.
    // Asking anew gives the current one, or null once it is deleted.
    m_tools = std::make_unique<GuideTools>(m_sleeves, [this] { return Find(TCADObjectType::Guide); });
    m_toolsPanel = new TActiveToolWidget(m_tools->Params(), this);
    m_items->addWidget(m_toolsPanel);
}

void TGuideWizard::Show(Stage stage) {
    // Everything of the stage before goes first, including the parameters whose callbacks can lead
    // here.
    onHide();
    m_stage = stage;
    const bool guide = stage == Stage::Guide;
    m_title->setText(guide ? tr("Guide Generation") : tr("Undercut Generation"));
    QObject* params;
    xMeshLabel* const model = Find(TCADObjectType::Model);
    xMeshLabel* const undercut = Find(undercutType);
    if (guide) {
        m_guide = std::make_unique<TGuideWidgetParams>();
        params = m_guide.get();
        // Makes the callback for a mode button: mode(TAreaSelectionMode::Brush) gives a function
        // that calls StartRegionTool with Brush.
        const auto mode = [this](TAreaSelectionMode wanted) { return [this, wanted] { StartRegionTool(wanted); }; };
        m_guide->SplineMode.InvokeCallback = mode(TAreaSelectionMode::Spline);
        m_guide->BrushMode.InvokeCallback = mode(TAreaSelectionMode::Brush);
        m_guide->LassoMode.InvokeCallback = mode(TAreaSelectionMode::Lasso);
        // The tool may be missing or of another kind at that time; FollowRegionTool then does
        // nothing.
        m_guide->ToolSizeSlider.FinishedCallback = [this] { FollowRegionTool(RegionTool()); };
        m_guide->ResetRegion.InvokeCallback = [this] {
            if (RegionTool()) RegionTool()->GetArea().ClearSelection();
        };
        // This and the other longer actions go through dispatch and are not run by the callback
        // itself. Deleting the guide, for one, ends in Show, which destroys the parameters that
        // own the callback.
        m_guide->AssistedRegionGeneration.InvokeCallback = [this] { dispatch([this] { ProposeRegion(); }); };
        m_guide->AssistedGuideGeneration.InvokeCallback = [this] {
            dispatch([this] {
                // ProposeRegion has already told the user what went wrong, so a failure just ends
                // here.
                if (ProposeRegion()) CreateGuide();
            });
        };
        m_guide->CreateGuide.InvokeCallback = [this] { dispatch([this] { CreateGuide(); }); };
        m_guide->DeleteGuide.InvokeCallback = [this] {
            dispatch([this] {
                DeleteGuide();
                Show(Stage::Guide);
            });
        };
        m_guide->SetDeleteGuideEnable(Find(TCADObjectType::Guide) != nullptr);
        // The region is drawn on the filled body, not on the raw scan. GoOn enters this stage only
        // when that body exists.
        xDocument::GetInputMode()->SetTool(xDrawSurgicalGuideWidget::Kind, ToolFor(undercut));
        FollowRegionTool(RegionTool());
    } else {
        m_undercut = std::make_unique<TGuideUndercutWidgetParams>();
        params = m_undercut.get();
        m_undercut->InsertDirectionFromView.InvokeCallback = [this] {
            if (UndercutTool()) UndercutTool()->SetInsertDirectionFromView();
        };
        m_undercut->GenerateUndercut.InvokeCallback = [this] { dispatch([this] { GenerateUndercut(); }); };
        m_undercut->DeleteUndercut.InvokeCallback = [this] {
            dispatch([this] {
                Delete(undercutType);
                Show(Stage::Undercut);
            });
        };
        // There is one undercut at a time: while it exists it can only be deleted, and only after
        // that generated again.
        m_undercut->SetDeleteUndercutEnable(undercut != nullptr);
        m_undercut->SetGenerateUndercutEnable(undercut == nullptr);
        // The insertion direction matters only until the undercut is generated, so its tool works
        // on the model and is put away afterwards.
        if (!undercut)
            xDocument::GetInputMode()->SetTool(xVolumeUndercutWidget::Kind, ToolFor(model));
        else
            xDocument::GetInputMode()->ResetTools();
    }
    // The filled body takes the place of the scan in the views, so just one of the two is visible.
    model->SetVisibility(!undercut, false);
    if (undercut) undercut->SetVisibility(true, false);
    m_panel = new TActiveToolWidget(params, this);
    m_items->addWidget(m_panel);
    // Appended after the stage's panel, so the tools for the guide appear below it.
    ShowTools();
    ShowOutdated();
    m_form.MainTabWidget->updateNextButtonText(guide ? tr("Finish") : tr("Next"));
    m_form.MainTabWidget->updatePrevButtonText(tr("Back"));
    xDocument::GetDocumentState()->SceneRepaint();
}

// Asked of the input mode each time, since the active tool can change or end without this page.
// Null means no tool or one of another kind.
xDrawSurgicalGuideWidget* TGuideWizard::RegionTool() const {
    return dynamic_cast<xDrawSurgicalGuideWidget*>(xDocument::GetInputMode()->GetToolWidget());
}
xVolumeUndercutWidget* TGuideWizard::UndercutTool() const {
    return dynamic_cast<xVolumeUndercutWidget*>(xDocument::GetInputMode()->GetToolWidget());
}

void TGuideWizard::FollowRegionTool(xDrawSurgicalGuideWidget* tool) {
    // Ties tool and panel together in both directions: the size goes from the slider to the tool,
    // the mode from the tool to the buttons. It has to be called again for each new tool.
    if (!tool || !m_guide) return;
    tool->GetArea().SetToolSize(m_guide->ToolSizeSlider.Value);
    const auto show = [this](TAreaSelectionMode mode) {
        // The tool keeps this function and may call it after onHide has removed the parameters.
        if (!m_guide) return;
        m_guide->SetSplineModeState(mode == TAreaSelectionMode::Spline);
        m_guide->SetBrushModeState(mode == TAreaSelectionMode::Brush);
        m_guide->SetLassoModeState(mode == TAreaSelectionMode::Lasso);
    };
    tool->SelectionModeChanged = show;
    // Called once by hand, so that the buttons also match the mode the tool is in already.
    show(tool->GetArea().GetMode());
}

void TGuideWizard::GenerateUndercut() {
    xMeshLabel* const model = Find(TCADObjectType::Model);
    const BlockoutShape shape{.Offset = m_undercut->BottomSideOffset.Value,
                              .Retention = m_undercut->BottomSideUppercuts.Value,
                              .SmoothDiameter = m_undercut->BiteSplintBottomSmoothing.Value};
    const ml::vec3d direction(model->GetUndercutDirection());
    // Works on a copy with the object's transformation applied, so the scan in the document stays
    // as it is.
    const auto scan = MakePolyData();
    model->GetTransformedMesh(scan.get());
    const auto blocked =
        RunWithProgress(tr("Undercut"), [&](Job& job) { return BlockOutUndercuts(scan.get(), direction, shape, job); });
    // Failed or cancelled, the document has not been touched yet.
    if (!blocked) return Explain(blocked.error());
    Add(tr("Undercut"), undercutType, **blocked, xColor(0.93f, 0.83f, 0.62f));
    // Shows the same stage again, now with an undercut: the model is hidden, its tool ends and the
    // buttons swap.
    Show(Stage::Undercut);
}

/// Draws the region around the teeth along the panoramic curve, and around all sleeves.
bool TGuideWizard::ProposeRegion() {
    // A single point gives no course to follow, so the curve needs at least two.
    const TCPRCurve* const curve = FindCurrentCPR(*m_form.Item3DCollection);
    if (!curve || curve->InputSpline().Count() < 2) {
        xError::ShowError(tr("The region follows the panoramic curve. Draw that one first."), tr("Warning"));
        return false;
    }
    OutlineNeeds needs;
    xMeshLabel& model = *Find(TCADObjectType::Model);
    needs.Up = ml::vec3d(model.GetUndercutDirection());
    // The curve is stored in volume coordinates, while the outline is sought in millimetres.
    for (const VolumePoint& p : curve->InputSpline().Points())
        needs.Arch.emplace_back(m_form.Volume()->Convert3D_mm(p).data());
    for (const PlannedSleeve& planned : m_sleeves) {
        const GuideSleeve& sleeve = planned.Support.Sleeve;
        (planned.IsPin ? needs.Pins : needs.Implants).push_back({sleeve.Origin, sleeve.Direction, sleeve.Diameter});
    }
    // The rim is the longest open edge of the scan, so edges of small holes do not count. A closed
    // scan has no open edge and leaves the rim empty.
    const auto border = MakePolyData();
    xMeshLibrary::BoundaryEdges(model.GetMesh(), border.get());
    if (border->HasPointsLines()) xMeshLibrary::ExtractLongestCurve(border.get(), false);
    for (const ml::vec3f& p : border->Points()) needs.Rim.emplace_back(p);
    const auto outline = RunWithProgress(tr("Assisted Region Generation"), [&](Job& job) {
        return ProposeOutline(Find(undercutType)->GetMesh(), needs, job);
    });
    if (!outline) return Explain(outline.error()), false;
    // The tool changes only after the proposal succeeded, so a cancelled one leaves the user's own
    // region alone. It has to be in place before the control points, which go into its curve.
    StartRegionTool(TAreaSelectionMode::Spline);
    RegionTool()->GetArea().GetCurve().SetControlPoints(*outline, true);
    return true;
}

void TGuideWizard::StartRegionTool(TAreaSelectionMode mode) {
    // A region tool already at work is kept and just changes its mode; a new one is set only if
    // none or another is active.
    if (!RegionTool()) xDocument::GetInputMode()->SetTool(xDrawSurgicalGuideWidget::Kind, ToolFor(Find(undercutType)));
    RegionTool()->GetArea().SetMode(mode);
    FollowRegionTool(RegionTool());
}

void TGuideWizard::CreateGuide() {
    xDrawSurgicalGuideWidget* const tool = RegionTool();
    // Without a region tool the message is the one for contour points, as if the spline were
    // active.
    if (!tool || !tool->GetArea().IsSelectionValid()) {
        const bool spline = !tool || tool->GetArea().GetMode() == TAreaSelectionMode::Spline;
        xError::ShowError(spline ? tr("At least 3 contour points have to be defined!") : tr("Select a region first!"),
                          tr("Warning"));
        return;
    }
    // Read afresh, as the plan decides and not what Open saw. They stay local until the guide is
    // made, so m_sleeves is untouched if anything below fails.
    auto sleeves = GuideSupports(m_form);
    if (!sleeves) return Explain(sleeves.error());

    const auto borders = tool->GetArea().GetBorders();
    if (borders.empty()) return (void)xError::ShowError(tr("Select a region first!"), tr("Warning"));
    // The first border is the outline of the guide, the others are openings in it.
    const auto outline = Loop(borders[0]);
    // The openings are passed as plain pointers; this list owns the points and has to outlive the
    // call below.
    std::vector<vtkSmartPointer<vtkPoints>> kept;
    std::vector<vtkPoints*> openings;
    // An opening of length 2.5 or exactly 3 is closed over, one of 12 stays open.
    for (std::size_t i = 1; i < borders.size(); ++i)
        if (Length(borders[i]) > smallestOpening) openings.push_back(kept.emplace_back(Loop(borders[i])));

    // The panel gives angles in degrees and the design takes radians: 15 becomes about 0.262.
    constexpr double radians = M_PI / 180;
    GuideDesign design;
    design.Shape.Offset = m_guide->BiteSplintOffset.Value;
    design.Shape.MaxThickness = m_guide->BiteSplintOcclThick.Value;
    design.Shape.PerimeterThickness = m_guide->BiteSplintPeriThick.Value;
    design.Shape.BorderSmoothness = m_guide->BorderSmoothness.Value;
    design.AccessAngle = m_guide->ExtrusionAngle.Value * radians;
    design.ProtectTops = m_guide->ApplySupportTopProtection.Value;
    for (PlannedSleeve& planned : *sleeves) {
        planned.Support.Angle =
            (planned.IsPin ? m_guide->PinSupportAngle.Value : m_guide->ImplantSupportAngle.Value) * radians;
        design.Supports.push_back(planned.Support);
    }
    const auto surface = MakePolyData();
    tool->GetSurface()->GetTransformedMesh(surface.get());
    const auto guide = RunWithProgress(tr("Surgical Guide"), [&](Job& job) {
        return MakeSurgicalGuide(surface.get(), outline, openings, design, job);
    });
    if (!guide) return Explain(guide.error());
    // The old guide goes only now that the new one exists. DeleteGuide also empties the record, so
    // it has to come before the record is written below.
    DeleteGuide();
    Add(tr(guideName), TCADObjectType::Guide, **guide, xColor::Palette(TCADObjectType::Guide))
        ->SetPickable(false, false);
    guiderecord::Set(*xDocument::GetInputMode(), guideplan::Describe(Plan(m_form), FindScan(m_form)));
    // From here on the sleeves are those the new guide was built with; ShowTools hands them to the
    // tools and GoOn to the finishing.
    m_sleeves = std::move(*sleeves);
    ShowOutdated();
    ShowTools();
    m_guide->SetDeleteGuideEnable(true);
    xDocument::GetDocumentState()->SceneRepaint();
}

bool TGuideWizard::GoOn(int direction) {
    // Each path returns true: the move is made here, or the user has been told why not.
    if (m_stage == Stage::Undercut) {
        if (direction < 0) return m_form.LayoutManager->SetLayoutType(_IMPLANT_LAYOUT), true;
        // Going on without an undercut generates it with the current settings. If that fails or is
        // cancelled, it is still missing and the page stays at this stage.
        if (!Find(undercutType)) GenerateUndercut();
        if (Find(undercutType)) Show(Stage::Guide);
        return true;
    }
    if (direction < 0) {
        xDocument::GetInputMode()->ResetTools(false);  // they hold what goes now
        // Going back discards the guide and the undercut, and resetting undo keeps them from being
        // brought back.
        DeleteGuide();
        Delete(undercutType);
        xDocument::GetUndoManager()->Reset();
        Show(Stage::Undercut);
        return true;
    }
    if (!Find(TCADObjectType::Guide)) {
        xError::ShowError(tr("Create the guide first."), tr(guideName));
        return true;
    }
    // A guide that no longer fits the plan is not handed over, even if the notice was overlooked.
    if (const QStringList changes = Outdated(); !changes.isEmpty()) {
        xError::ShowError(
            tr("The plan changed since the guide was created: %1. Create the guide anew.").arg(changes.join(", ")),
            tr(guideName));
        return true;
    }
    // Windows may have taken a sleeve's hold.
    const auto finished = RunWithProgress(tr(guideName), [&](Job& job) {
        return FinishGuide(Find(TCADObjectType::Guide)->GetMesh(), SupportsOf(m_sleeves), {}, {}, job);
    });
    // The guide in the document is still there, so the user can change it and try again.
    if (!finished) return Explain(finished.error()), true;
    HandOver(**finished);
    m_form.LayoutManager->SetLayoutType(_WIZARD_REPORTS_EXPORT);
    return true;
}

void TGuideWizard::DeleteGuide() {
    // Guide and record go together, so that Outdated does not compare the plan with a guide that
    // is gone.
    Delete(TCADObjectType::Guide);
    guiderecord::Set(*xDocument::GetInputMode(), {});
}

void TGuideWizard::ShowOutdated() {
    const QStringList changes = Outdated();
    m_notice->setVisible(!changes.isEmpty());
    m_notice->setText(tr("The guide is outdated. Changed since it was created: %1").arg(changes.join(", ")));
    // The red is not taken back here: a new guide is a new object and comes with the palette's
    // colour.
    if (xMeshLabel* const guide = Find(TCADObjectType::Guide); guide && !changes.isEmpty())
        guide->SetColor(xColor(0.8f, 0.2f, 0.2f), false);
}

/// The plan gets the finished guide in place of the one before.
void TGuideWizard::HandOver(xPolyData& mesh) {
    // Name and record both have to match, so an object that merely carries the name stays in the
    // plan.
    for (TImplant* const object : planmesh::All(m_form))
        if (object->GetName() == guideName && !object->GetGuidePlan().isEmpty())
            m_form.Item3DCollection->DeleteItem(object, true);
    // The record travels with the object, which is also how the next hand-over recognises it.
    // Adding may give null, and then there is nothing to mark.
    if (TImplant* const guide = planmesh::Add(m_form, mesh, guideName, Qt::white))
        guide->SetGuidePlan(guiderecord::Get(*xDocument::GetInputMode()));
    m_form.OnChangeItemCount();
}

void RegisterGuideDesign() {
    RegisterPlannerPart("guide", 60, [](TMainForm& form) {
        xVexelCADPlanner* const cad = xVexelCADPlanner::Of(form);
        // Windows without the CAD module get neither the page nor its tab button.
        if (!cad) return;
        TMainTabWidget& tabs = *form.MainTabWidget;
        auto* const page = new TGuideWizard(form, *cad);
        tabs.addTabButton(TGuideWizard::tr("Surgical Guide"), TabWidgetTab::GuideDesign, Icon("ik_guide"));
        tabs.addWizard(page, _WIZARD_CAD_GUIDE_DESIGN);
        tabs.showWizardOnTab(TabWidgetTab::GuideDesign, _WIZARD_CAD_GUIDE_DESIGN);
        // The tab runs Start instead of switching the layout directly, so the plan is checked
        // first.
        tabs.executeFunctionOnTab(TabWidgetTab::GuideDesign, [page] { page->Start(); });
    });
}
