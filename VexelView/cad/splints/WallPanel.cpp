#include "VexelView/cad/splints/WallPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelCAD/tools/abutments/RingHandles.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelView/cad/splints/LandmarksPanel.h"
#include "VexelView/cad/splints/ScansPanel.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace TryInGuide;
using DentureWorkflow::Finished;

namespace {

/// Turns and moves the plane in which the walls end, and shapes the walls by their curves.
class xReferenceWallWidget : public xWidget {
public:
    static constexpr TTool Kind{190};

    explicit xReferenceWallWidget(xMeshLabel* plane) : xWidget(false), m_handles(plane) {
        m_handles.SetScaleOptions(0);
        m_handles.OnTransformEnd = [this] {
            if (Moved) Moved();
        };
        m_parts.Add(m_handles);
        SetHint(
            QObject::tr("Rings turn the plane in which the walls end, and cones move it. Drag the curves of a wall to "
                        "shape it."));
    }
    std::function<void()> Moved;
    /// The first curve stays.
    void AddCurves(const abutments::Rings& curves, const ml::vec3f& up,
                   std::function<void(const abutments::Rings&)> shaped) {
        auto* const handles = m_parts.Own(std::make_unique<RingHandles>());
        handles->FollowLine();
        handles->SetRings(curves, up, 1, curves.size() - 1);
        handles->Released = std::move(shaped);
    }

    QString GetLabel() const override { return QObject::tr("Reference Wall"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its panel follows whatever is undone

private:
    xMeshLabelTransformWidget m_handles;
};

}  // namespace

WallPanel::WallPanel(Reconstruction<SetupDesign>& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_controls(new TActiveToolWidget(&m_params, this)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_controls);
    auto* const tool = new TActiveToolWidget(this);
    tool->SetEnabledFor({xReferenceWallWidget::Kind});
    column->addWidget(tool);
    m_heights = page::Text(column, "lblHeights", {});
    column->addStretch();
    const auto design = std::static_pointer_cast<const TryInDesign>(workflow.xReconstruction::Take().front());
    m_params.SetPlaneEmit(design->planeShift, false);
    m_params.SetBottomOffsetEmit(design->bottomOffset, false);
    for (params::Number<float>* const value : {&m_params.Plane, &m_params.BottomOffset}) {
        // One step of undo for each drag.
        value->ChangedCallback = [this, value](float, float) {
            if (!value->Pressed) dispatch([this] { Shape(); });
        };
        value->ReleasedCallback = [this] { dispatch([this] { Shape(); }); };
    }
    LookFromFront(20);
    xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
    OfferHandles();
}

WallPanel::~WallPanel() {
    EndStepTool<xReferenceWallWidget>();
    delete m_controls;  // they read the parameters as long as they live
}

void WallPanel::Shape() {
    Change(ShapeWalls(m_params.BottomOffset.Value, m_params.Plane.Value));
}

void WallPanel::Change(const Act<TryInDesign>& shape) {
    const QString what = tr("Reference Wall");
    const auto act = Workflow<TryInDesign>::Any(shape);
    EndStepTool<xReferenceWallWidget>();  // it holds the plane as it was
    (void)Succeeded(m_workflow.xReconstruction::Change(what, {act}), what);
    OfferHandles();
}

void WallPanel::ShowHeights() {
    QStringList heights;
    for (const auto& design : m_workflow.xReconstruction::Take())
        if (const auto height = WallHeight(static_cast<const TryInDesign&>(*design)))
            heights << xDocument::GetBoneType(design->jaw) + ": " + QString::number(*height, 'f', 2) + " mm";
    m_heights->setText(heights.join('\n'));
}

void WallPanel::OfferHandles() {
    ShowHeights();
    xMeshLabel* const plane = m_workflow.Find({WallPlane, 0}, xDocument::Maxilla);
    if (plane) plane->InitializeOrigin();  // it turns about its middle
    if (auto* const tool = StartStepTool<xReferenceWallWidget>(plane))
        tool->Moved = [this] { dispatch([this] { TakePlane(); }); };
    for (const auto& one : m_workflow.xReconstruction::Take()) {
        const auto& design = static_cast<const TryInDesign&>(*one);
        auto* const tool = FindStepTool<xReferenceWallWidget>();
        if (const auto curves = FindWallCurves(design); tool && curves)
            tool->AddCurves(*curves, ml::vec3f(design.up), [this, jaw = design.jaw](const abutments::Rings& moved) {
                dispatch([=, this] { Change(MoveWallCurves(jaw, moved)); });
            });
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

/// The plane's move and what becomes of the walls are one step of undo.
void WallPanel::TakePlane() {
    EndStepTool<xReferenceWallWidget>();
    const QString what = tr("Reference Wall");
    MeshPtr plane;
    for (const auto& design : m_workflow.xReconstruction::Take())
        if (const MeshPtr own = design->Shared(WallPlane)) plane = own;
    const auto& history = xDocument::GetUndoManager();
    const bool merged = plane && history->Merge(what, TUndoEvent::Repaint, false);
    const bool done =
        plane &&
        Succeeded(m_workflow.xReconstruction::Change(what, {Workflow<TryInDesign>::Any(TurnWalls(plane))}), what);
    if (merged) history->Pop();
    if (merged && !done) history->Undo();
    OfferHandles();
}

static void WriteGuides(xReconstruction& workflow, TMainForm& form) {
    std::vector<ExportPart> parts;
    for (const auto& design : workflow.Take())
        for (const auto& [role, name] : {std::pair(Finished, "TIRx GUIDE "), {GuideModel, "TIRx GUIDE Model "}})
            if (const MeshPtr body = design->Shared(role))
                parts.push_back(
                    ExportPart::Stl(name + QString(design->jaw == xDocument::Maxilla ? "Upper" : "Lower"), body));
    ExportParts(workflow, parts, form);
}

void RegisterTryInPanels() {
    WorkflowPanels::Register("ReferenceWall", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new WallPanel(dynamic_cast<Reconstruction<SetupDesign>&>(workflow), parent);
    });
    RegisterMeshTool<xReferenceWallWidget>();
    RegisterScansPanel();
    RegisterLandmarksPanel();
    WorkflowPanels::RegisterExport(Table.element, Finished, WriteGuides);
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Finished, "TIRx GUIDE"}, {GuideModel, GuideModel.name}},
               QObject::tr("The guides are in the plan. Their files are written on the export page."), true);
    });
}
