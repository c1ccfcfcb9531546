#include "VexelView/cad/xVexelCADPlanner.h"

#include <QEvent>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelCAD/tools/base/ToolPanelInput.h"
#include "VexelCAD/tools/repair/RepairTools.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/paths/Paths.h"

namespace {

/// Lies over its parent, whatever size that has.
class Cover : public QWidget {
public:
    explicit Cover(QWidget* parent) : QWidget(parent) {
        setObjectName("cadViews");
        setAutoFillBackground(true);
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        parent->installEventFilter(this);
        setGeometry(parent->rect());
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::Resize) setGeometry(static_cast<QWidget*>(watched)->rect());
        return QWidget::eventFilter(watched, event);
    }
};

/// The planner's voxels, without a copy, where they lie in the patient.
vtkSmartPointer<vtkImageData> InMillimetres(const TRawData& volume) {
    auto image = vtkSmartPointer<vtkImageData>::New();
    image->ShallowCopy(volume.Image());
    image->SetSpacing(volume.GetRawSpacing().data());
    image->SetOrigin(volume.Origin().data());
    return image;
}

}  // namespace

xVexelCADPlanner::xVexelCADPlanner(TMainForm& form)
    : m_form(form), m_document(std::make_unique<xDocument>(HOMEDIR, HOMEDIR, HOMEDIR)) {}

xVexelCADPlanner::~xVexelCADPlanner() {
    Unload();
}

xVexelCADPlanner* xVexelCADPlanner::Of(TMainForm& form) {
    return dynamic_cast<xVexelCADPlanner*>(form.Cad.get());
}

void xVexelCADPlanner::EnterStep(TLayoutType layout) {
    const auto step = m_steps.find(layout);
    const Step* const wanted = step == m_steps.end() ? nullptr : &step->second;
    if (wanted == m_open) return;
    Unload();
    if (wanted) Load(*wanted);
}

bool xVexelCADPlanner::GoOn(int direction) {
    return m_open && m_open->goOn && m_open->goOn(direction);
}

void xVexelCADPlanner::Load(const Step& step) {
    TRawData* const volume = m_form.Volume();
    m_document->SetMode(step.mode);
    m_document->SetActiveJaw(m_form.IsMaxillaOrientation() ? xDocument::Maxilla : xDocument::Mandible);
    m_cover = new Cover(m_form.ViewArea());
    if (volume) m_dataset = std::make_unique<xDataset>(InMillimetres(*volume));
    m_document->Create([&] {
        auto views = std::make_unique<xViewLayout>(m_cover, m_dataset.get());
        m_views = views.get();
        return views;
    });
    m_cover->layout()->addWidget(m_views->GetWidget());
    m_views->SetViewLayout(step.layout);
    m_panels = std::make_unique<ToolPanelInput>(*xDocument::GetInputMode());
    static_cast<xUndoManagerEventSource&>(*xDocument::GetInputMode()).Register(this);
    m_open = &step;
    m_cover->show();
    m_cover->raise();
    if (step.opened) step.opened();
    xDocument::GetDocumentState()->SceneRepaint(true);
    ShowUndo();
}

void xVexelCADPlanner::Unload() {
    if (!m_views) return;
    xDocument::GetInputMode()->ResetTools(false);
    if (m_open->closed) m_open->closed();
    m_open = nullptr;
    static_cast<xUndoManagerEventSource&>(*xDocument::GetInputMode()).Unregister(this);
    m_panels.reset();
    m_document->Destroy();
    m_views = nullptr;
    m_dataset.reset();
    delete m_cover;
    m_form.ShowUndo();
}

void xVexelCADPlanner::Undo() {
    xDocument::GetUndoManager()->Undo();
}
void xVexelCADPlanner::Redo() {
    xDocument::GetUndoManager()->Redo();
}

void xVexelCADPlanner::ShowUndo() {
    const xUndoManager& history = *xDocument::GetUndoManager();
    m_form.UpperToolbar->ShowUndo(history.CanUndo() ? history.GetUndoDescription() : QString(),
                                  history.CanRedo() ? history.GetRedoDescription() : QString());
}

void RegisterCadModule() {
    RegisterAreaTools();
    RegisterRepairTools();
    RegisterPlannerPart("cad", 5, [](TMainForm& form) { form.Cad = std::make_unique<xVexelCADPlanner>(form); });
}
