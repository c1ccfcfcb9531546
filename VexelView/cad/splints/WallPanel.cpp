#include "VexelView/cad/splints/WallPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/splints/TryInGuide.h"
#include "VexelView/cad/splints/LandmarksPanel.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/widgets/Succeeded.h"

using namespace TryInGuide;
using DentureWorkflow::Finished;

WallPanel::WallPanel(Reconstruction<SetupDesign>& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_controls(new TActiveToolWidget(&m_params, this)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_controls);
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
}

WallPanel::~WallPanel() {
    delete m_controls;  // they read the parameters as long as they live
}

void WallPanel::Shape() {
    const QString what = tr("Reference Wall");
    const auto act = Workflow<TryInDesign>::Any(ShapeWalls(m_params.BottomOffset.Value, m_params.Plane.Value));
    (void)Succeeded(m_workflow.xReconstruction::Change(what, {act}), what);
}

static void ExportGuides(xReconstruction& workflow, TMainForm& form) {
    std::vector<ExportPart> parts;
    for (const auto& design : workflow.Take())
        if (const MeshPtr guide = design->Shared(Finished))
            parts.push_back(
                ExportPart::Stl(design->jaw == xDocument::Maxilla ? "TIRx GUIDE Upper" : "TIRx GUIDE Lower", guide));
    ExportParts(workflow, parts, form);
}

void RegisterTryInPanels() {
    WorkflowPanels::Register("ReferenceWall", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new WallPanel(dynamic_cast<Reconstruction<SetupDesign>&>(workflow), parent);
    });
    RegisterLandmarksPanel();
    WorkflowPanels::RegisterExport(Table.element, Finished, ExportGuides);
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Finished, "TIRx GUIDE"}},
               QObject::tr("The guides are in the plan. Their files are written on the export page."), true);
    });
}
