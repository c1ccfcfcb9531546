/*
 * Lets the user add, remove and turn occlusor plates that join the lower and upper model. Adding
 * runs from the part catalogue through a placing tool to Put, which hands the moved meshes to the
 * workflow. Plates are numbered from 1 without gaps, and the scene itself is the only record of
 * how many there are. After a change Follow reads that record again, sets the buttons and puts the
 * handles on the last plate. Tools are ended before the parts they hold are changed or removed.
 */
#include <vtkTransform.h>

#include <QToolButton>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/dies/SupportPin.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/tools/models/xAddOcclusorWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/libraries/PartCatalogue.h"
#include "VexelView/cad/models/BuilderPanels.h"
#include "VexelView/cad/models/ValuesPanel.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;

namespace {

using namespace ModelBuilderWorkflow;

// Works on a deep copy, because the body it is given still belongs to the loaded catalogue part. A
// point at (1, 0, 2) moved by (10, 5, 0) ends at (11, 5, 2).
MeshPtr Moved(const xPolyData& mesh, const vec3d& way) {
    MeshPtr moved(MakePolyData());
    moved->DeepCopy(const_cast<xPolyData*>(&mesh));
    for (ml::vec3f& p : moved->Points()) p += ml::vec3f(way);
    // The coordinates were written in place, so the mesh has to be told of it.
    moved->PointsModified();
    return moved;
}

/// Places plates from the library that join both models. Each moves as a whole by its handles.
class OcclusorPanel : public QWidget, private IxUndoManagerEvent, public qv::enable_dispatch_t {
public:
    OcclusorPanel(ModelBuilder& workflow, QWidget* parent) : QWidget(parent), m_workflow(workflow) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        const auto button = [&](const char* name, const QString& text, const std::function<void()>& act) {
            QToolButton* const made = page::Button(column, name, text);
            connect(made, &QToolButton::clicked, this, [this, act] { dispatch(act); });
            return made;
        };
        button("btnAddOcclusor", QObject::tr("Add Occlusor"), [this] { Add(); });
        // Follow enables these three only while there is at least one plate.
        m_forSome = {button("btnRemoveLast", QObject::tr("Remove Last Occlusor"), [this] { Remove(true); }),
                     button("btnRemoveAll", QObject::tr("Remove All Occlusors"), [this] { Remove(false); }),
                     button("btnFromView", QObject::tr("From View"), [this] { TurnToView(); })};
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xOcclusorWidget::Kind});
        column->addWidget(controls);
        column->addStretch();
        xDocument::GetInputMode()->xUndoManagerEventSource::Register(this);
        dispatch([this] { Follow(); });
    }
    ~OcclusorPanel() override {
        // The input mode may already be gone when the panel is closed, hence the test.
        if (const auto& input = xDocument::GetInputMode()) input->xUndoManagerEventSource::Unregister(this);
        // The placing tool's callback holds this panel, so the tool must not outlive it.
        EndTools();
    }

private:
    static void EndTools() {
        EndStepTool<xOcclusorWidget>();
        EndStepTool<xAddOcclusorWidget>();
    }
    void OnUndoManagerChange(IxUndoManagerEvent*, TUndoManager kind) override {
        // Any other kind of event may have added or taken away plates, so buttons and handles are
        // worked out anew.
        if (kind != TUndoManager::Changed) dispatch([this] { Follow(); });
    }
    void OnUndoManagerPop(IxUndoManagerEvent*) override {}
    /// All that belongs to the plate of that number.
    std::vector<xMeshLabel*> Find(int number) const {
        // The order is fixed: Occlusor before OcclusorPart, and the lower jaw before the upper
        // within each. TurnToView takes its direction from the first one found.
        std::vector<xMeshLabel*> found;
        for (const Role& role : {Occlusor, OcclusorPart})
            for (const int jaw : {xDocument::Mandible, xDocument::Maxilla})
                if (xMeshLabel* const part = m_workflow.Find({role, number}, jaw)) found.push_back(part);
        return found;
    }
    int Last() const {
        // Counts up until a number has no parts. With plates 1 and 2 the search for 3 comes back
        // empty and the result is 2; without plates it is 0. A gap in the numbers would end the
        // count early.
        int last = 0;
        while (!Find(last + 1).empty()) ++last;
        return last;
    }
    /// Puts handles around the last one.
    void Follow() {
        const int last = Last();
        for (QToolButton* const one : m_forSome) one->setEnabled(last > 0);
        EndTools();
        if (last == 0) return;
        xDocument::GetInputMode()->SetTool(xOcclusorWidget::Kind, xOcclusorWidget::For(Find(last)), TToolLayer::Default,
                                           true, nullptr, true);
    }

    void Add() {
        if (FindStepTool<xAddOcclusorWidget>()) return Follow();  // pressed again: rather not
        const QString what = QObject::tr("Add Occlusor");
        const auto chosen = ChoosePart(parts::Occlusors, {}, {}, window());
        if (!chosen) return;
        // Cancelling or a failed load returns before EndTools, so the handles of the last plate
        // stay as they were.
        const auto bodies = parts::Load(*chosen);
        if (!Succeeded(bodies, what)) return;
        std::vector<xMeshLabel*> models;
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla})
            if (xMeshLabel* const model = m_workflow.Find({Roles::Model, 0}, jaw)) models.push_back(model);
        std::vector<MeshPtr> shown;
        for (const parts::Body& body : *bodies) shown.push_back(body.mesh);
        EndTools();
        xDocument::GetInputMode()->SetTool(xAddOcclusorWidget::Kind, xAddOcclusorWidget::Parameters(),
                                           TToolLayer::Default, true, nullptr, true);
        // Looked up again after SetTool, since the tool is needed by its own type to be given
        // models and callback.
        if (auto* const tool = FindStepTool<xAddOcclusorWidget>()) {
            tool->Begin(std::move(models), shown);
            // The bodies are copied into the callback because the local result ends with this
            // method, long before the user picks a place.
            tool->Placed = [this, loaded = *bodies](const vec3d& place) {
                // Put ends the very tool that is calling here, so it goes through dispatch and is
                // not run inside the callback.
                dispatch([this, loaded, place] { Put(loaded, place); });
            };
        }
    }
    /// Catalogues have them around their middle, with the hinge behind.
    void Put(const std::vector<parts::Body>& bodies, const vec3d& middle) {
        EndTools();
        // Bodies are sorted by the name of their role. With one Mandible, one Maxilla and two
        // further bodies, lower and upper get one mesh each and the two others are merged into
        // one. A jaw without a body keeps its empty pointer.
        OcclusorBodies placed;
        std::vector<MeshPtr> others;
        for (const parts::Body& body : bodies) {
            const MeshPtr mesh = Moved(*body.mesh, middle);
            if (std::strcmp(body.role->name, "Mandible") == 0)
                placed.lower = mesh;
            else if (std::strcmp(body.role->name, "Maxilla") == 0)
                placed.upper = mesh;
            else
                others.push_back(mesh);
        }
        if (!others.empty()) {
            std::vector<xPolyData*> all;
            for (const MeshPtr& one : others) all.push_back(one.get());
            placed.others = MeshPtr(MakePolyData());
            xMeshLibrary::MergePolys(all, placed.others.get(), false, false);
        }
        const QString what = QObject::tr("Add Occlusor");
        Succeeded(m_workflow.Change(what, {AddOcclusor(placed)}), what);
        // Runs whether or not the change succeeded, as the tools were ended above and the handles
        // must come back.
        Follow();
    }
    void Remove(bool onlyLast) {
        // The handles sit on parts that are about to go, so they are let go first. Follow then
        // gives them to the plate that is now last.
        EndTools();
        (void)m_workflow.Change(onlyLast ? QObject::tr("Remove Last Occlusor") : QObject::tr("Remove All Occlusors"),
                                {RemoveOcclusors(onlyLast)});  // can't fail
        Follow();
    }

    /// Each turns about its middle until its own z leads to whoever looks at it.
    void TurnToView() {
        const vec3d to(TowardsViewer());
        xUndoManager& history = *xDocument::GetUndoManager();
        // One step spans the whole loop, so all plates turn back together on undo.
        const xUndoStep step(&history, QObject::tr("From View"));
        for (int number = 1; number <= Last(); ++number) {
            // Last counts only numbers that have parts, so the list has a first element.
            const std::vector<xMeshLabel*> parts = Find(number);
            const double upright[3]{0, 0, 1};
            vec3d now;
            // TransformVector leaves out the shift and gives just where the plate's z axis points
            // now. An unturned plate gives (0, 0, 1).
            parts.front()->GetTransform()->TransformVector(upright, now.data());
            TurnTogether(parts, now, to);
        }
        xDocument::GetDocumentState()->SceneRefresh();
        dispatch([this] { Follow(); });
    }

    ModelBuilder& m_workflow;
    std::vector<QToolButton*> m_forSome;  ///< that need an occlusor
};

}  // namespace

QWidget* MakeOcclusorPanel(ModelBuilder& workflow, QWidget* parent) {
    return new OcclusorPanel(workflow, parent);
}
