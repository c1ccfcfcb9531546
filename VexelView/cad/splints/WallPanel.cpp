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
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/tools/base/ArrowShape.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelView/cad/splints/LandmarksPanel.h"
#include "VexelView/cad/splints/ScansPanel.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace TryInGuide;
using DentureWorkflow::Finished;

namespace {

/// Turns and moves the plane in which walls end, or a jaw, and shapes the walls by their curves.
class xReferenceWallWidget : public xWidget {
public:
    static constexpr TTool Kind{190};

    explicit xReferenceWallWidget(xMeshLabel* object) : xWidget(false), m_handles(object) {
        m_handles.SetScaleOptions(0);
        m_handles.OnTransformChanged = [this](vtkTransform* by) {
            m_way = teeth::ToothPose::FromMatrix(by->GetMatrix()->GetData());
        };
        m_handles.OnTransformEnd = [this] {
            if (Moved) Moved(m_way);
        };
        m_parts.Add(m_handles, m_lines, m_texts);
        SetHint(object->GetType() == WallPlane.type
                    ? QObject::tr("Rings turn the plane in which the walls end, and cones move it. Drag the "
                                  "curves of a wall to shape it, and the arrow to let it rise another way.")
                    : QObject::tr("Rings turn the jaw with its wall, and cones move it."));
    }
    std::function<void(const teeth::ToothPose& way)> Moved;
    /// An arrow on what the wall stands on.
    void AddAxis(xMeshLabel* base, const ml::vec3d& axis, std::function<void(const ml::vec3d& axis)> turned) {
        auto* const arrow = m_parts.Own(std::make_unique<xVolumeUndercutWidget>(base));
        arrow->SetDirection(axis);
        arrow->Dragged = [arrow, turned = std::move(turned)] { turned(arrow->GetDirection()); };
    }
    void ShowHeights(const std::vector<std::array<ml::vec3d, 2>>& heights) {
        std::vector<ToolLabels::Label> texts;
        for (const auto& [from, to] : heights) {
            const ml::vec3d middle = (from + to) / 2.;
            for (const ml::vec3d& end : {from, to})
                shapes::SetArrow(m_arrows.emplace_back(vtkSmartPointer<vtkPolyData>::New()), middle, end,
                                 {.start = shapes::TStartEndShape::Nothing, .unit = 0.15});
            texts.push_back({QString::number(distance(from, to), 'f', 2) + " mm", middle});
        }
        for (const auto& arrow : m_arrows) m_lines.Add(arrow, xGlobalSettings::AnnotationColor);
        m_texts.Show(texts);
    }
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
    teeth::ToothPose m_way;  ///< of the last drag
    std::vector<vtkSmartPointer<vtkPolyData>> m_arrows;
    ToolActors m_lines{TRenderingLayer::Overlay};
    ToolLabels m_texts;
};

/// The mandible first.
std::vector<TryInDesign> JawsOf(const xReconstruction& workflow) {
    std::vector<TryInDesign> jaws;
    for (const auto& design : workflow.Take()) jaws.push_back(static_cast<const TryInDesign&>(*design));
    std::ranges::sort(jaws, {}, &TryInDesign::jaw);
    return jaws;
}

}  // namespace

WallPanel::WallPanel(Reconstruction<SetupDesign>& workflow, QWidget* parent)
    : QWidget(parent),
      m_workflow(workflow),
      m_controls(new TActiveToolWidget(&m_params, this)),
      m_jaw(xDocument::Maxilla) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    const auto choose = [this](int jaw) {
        m_jaw = jaw;
        dispatch([this] { OfferHandles(); });
    };
    column->addWidget(m_jaws = new JawButtons({xDocument::Mandible, xDocument::Maxilla}, choose, this));
    column->addWidget(m_controls);
    m_params.Move.InvokeCallback = [this] { dispatch([this] { SetMode(true); }); };
    m_params.Edit.InvokeCallback = [this] { dispatch([this] { SetMode(false); }); };
    m_params.AutoAlignment.InvokeCallback = [this] { dispatch([this] { Align(); }); };
    m_params.SetEditState(true);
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

void WallPanel::Change(const Act<TryInDesign>& shape, const QString& what) {
    const auto act = Workflow<TryInDesign>::Any(shape);
    EndStepTool<xReferenceWallWidget>();  // it holds the plane as it was
    (void)Succeeded(m_workflow.xReconstruction::Change(what, {act}), what);
    OfferHandles();
}

void WallPanel::ShowHeights() {
    QStringList heights;
    const auto jaws = JawsOf(m_workflow);
    for (const TryInDesign& design : jaws)
        if (const auto height = WallHeight(design))
            heights << xDocument::GetBoneType(design.jaw) + ": " +
                           QString::number(distance(height->front(), height->back()), 'f', 2) + " mm";
    constexpr float Seen = 0.1f;
    if (const float gap = jaws.size() == 2 ? FindGap(jaws[0], jaws[1]) : 0; gap > Seen)
        heights << tr("The walls don't meet: they are up to %1 mm apart. \"%2\" brings the lower jaw to the upper one.")
                       .arg(gap, 0, 'f', 1)
                       .arg(m_params.AutoAlignment.Label);
    m_heights->setText(heights.join('\n'));
}

void WallPanel::SetMode(bool moves) {
    m_params.SetMoveState(moves);
    m_params.SetEditState(!moves);
    OfferHandles();
}

void WallPanel::OfferHandles() {
    ShowHeights();
    m_jaws->Check(m_jaw);
    EndStepTool<xReferenceWallWidget>();
    for (const int jaw : {xDocument::Mandible, xDocument::Maxilla})  // those of both may lie in each other
        if (xMeshLabel* const plane = m_workflow.Find({WallPlane, 0}, jaw)) plane->SetVisibility(jaw == m_jaw, false);
    const bool moves = m_params.Move.State;
    xMeshLabel* const object = m_workflow.Find({moves ? Roles::Model : WallPlane, 0}, m_jaw);
    if (object) object->InitializeOrigin();  // it turns about its middle
    if (auto* const tool = StartStepTool<xReferenceWallWidget>(object))
        tool->Moved = [this, moves](const teeth::ToothPose& way) {
            dispatch([this, moves, way] { moves ? TakeMove(way) : TakePlane(); });
        };
    std::vector<std::array<ml::vec3d, 2>> heights;
    for (const TryInDesign& design : JawsOf(m_workflow))
        if (const auto height = WallHeight(design)) heights.push_back(*height);
    if (auto* const tool = FindStepTool<xReferenceWallWidget>()) tool->ShowHeights(heights);
    if (moves) return;
    for (const TryInDesign& design : JawsOf(m_workflow)) {
        auto* const tool = FindStepTool<xReferenceWallWidget>();
        xMeshLabel* const base = m_workflow.Find({DentureWorkflow::Plate, 0}, design.jaw);
        if (tool && base && design.jaw == m_jaw)
            tool->AddAxis(base, AxisOf(design), [this, jaw = m_jaw](const ml::vec3d& axis) {
                dispatch([=, this] { Change(TurnAxis(jaw, axis)); });
            });
        if (const auto curves = FindWallCurves(design); tool && curves)
            tool->AddCurves(*curves, ml::vec3f(AxisOf(design)),
                            [this, jaw = design.jaw](const abutments::Rings& moved) {
                                dispatch([=, this] { Change(MoveWallCurves(jaw, moved)); });
                            });
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

void WallPanel::TakeMove(const teeth::ToothPose& way) {
    EndStepTool<xReferenceWallWidget>();
    xDocument::GetUndoManager()->Undo();  // the scan goes with all that stands on it
    Change(MoveJaw(m_jaw, way), m_params.Move.Label);
}

void WallPanel::Align() {
    const auto jaws = JawsOf(m_workflow);
    if (jaws.size() == 2) Change(MoveJaw(xDocument::Mandible, FindAlignment(jaws[0], jaws[1])), tr("Wall Align"));
}

/// The plane's move and what becomes of the walls are one step of undo.
void WallPanel::TakePlane() {
    EndStepTool<xReferenceWallWidget>();
    const QString what = tr("Reference Wall");
    MeshPtr plane;
    for (const auto& design : m_workflow.xReconstruction::Take())
        if (const MeshPtr own = design->Shared(WallPlane); own && design->jaw == m_jaw) plane = own;
    const auto turn = TurnWalls(plane, m_params.BothPlanes.Value ? -1 : m_jaw);
    const auto& history = xDocument::GetUndoManager();
    const bool merged = plane && history->Merge(what, TUndoEvent::Repaint, false);
    const bool done =
        plane && Succeeded(m_workflow.xReconstruction::Change(what, {Workflow<TryInDesign>::Any(turn)}), what);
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
