/*
 * Builds a panel with a list of scans and a small picture for each design of the workflow, side by
 * side, and puts the panel registered as "ObjectEdit" under them. A choice in a list ends in Take,
 * which gets the mesh of that scan, hands it to the workflow as a change and, once that has
 * succeeded, draws the picture anew. The lists hold numbers, not meshes: m_scans turns a number
 * into a mesh when it is needed. RegisterModelSource makes the panel known by name, so that
 * WorkflowPanels can create it.
 */
#include "VexelView/cad/workflows/ModelSource.h"

#include <QComboBox>
#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/WithoutScraps.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelView/cad/workflows/SourceScans.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

namespace {

/// The scan of each jaw, which the user can still exchange, above the tools that edit it.
class ModelSource : public QWidget, public qv::enable_dispatch_t {
public:
    ModelSource(Reconstruction<ModelDesign>& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_scans(form, *xDocument::GetInstance()) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        auto* const jaws = new QHBoxLayout;
        column->addLayout(jaws);
        for (const ModelDesign& design : workflow.Take()) {
            auto* const jaw = new QVBoxLayout;
            jaws->addLayout(jaw, 1);
            AddJaw(*jaw, design);
        }
        column->addWidget(WorkflowPanels::Open("ObjectEdit", workflow, form, this), 1);
    }

private:
    static constexpr int AsItIs = -2;  ///< the scan was edited, or deleted

    void AddJaw(QVBoxLayout& column, const ModelDesign& design) {
        const int jaw = design.jaw;
        const bool isUpper = jaw == xDocument::Maxilla;
        auto* const list = Named(new QComboBox, isUpper ? "cmbUpperSource" : "cmbLowerSource");
        m_scans.Fill(*list, isUpper ? SourceScans::UpperJaw : SourceScans::LowerJaw);
        // The entry with the value -1 isn't offered here. If there is none, findData gives -1 and
        // removeItem ignores that index.
        list->removeItem(list->findData(-1));
        int source = -1;
        xPolyData* const model = design.Mesh(Roles::Model);
        // Looks for the entry whose scan holds the mesh of the design and stops at the first one,
        // since source is then no longer negative. With three entries and a match at index 1,
        // source becomes 1 and entry 2 isn't tested. A design without a mesh matches nothing.
        for (int i = 0; model && i < list->count() && source < 0; ++i)
            if (m_scans.IsIn(list->itemData(i).toInt(), *model)) source = i;
        const xMeshLabel* const shown = m_workflow.Find({Roles::Model, 0}, jaw);
        // Without a match the list gets an entry of its own at index 0, named after the object
        // that is shown, and source becomes 0 in the same call. The index set below is therefore
        // valid in both cases.
        if (source < 0) list->insertItem(source = 0, shown ? shown->GetDisplayText() : QString(), AsItIs);
        list->setCurrentIndex(source);
        list->setMinimumContentsLength(6);
        // Long names of scans don't widen the list, so two jaws fit side by side.
        list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        column.addWidget(list);
        auto* const picture = page::Text(&column, isUpper ? "lblUpperSource" : "lblLowerSource", {});
        picture->setAlignment(Qt::AlignCenter);
        dispatch([this, picture, jaw] { ShowPicture(*picture, jaw); });
        // `activated` comes only from the user, so the preselection above doesn't change the
        // workflow.
        connect(list, QOverload<int>::of(&QComboBox::activated), this,
                [=, this] { dispatch([=, this] { Take(*list, jaw, *picture); }); });
    }
    void ShowPicture(QLabel& picture, int jaw) {
        if (xMeshLabel* const model = m_workflow.Find({Roles::Model, 0}, jaw))
            picture.setPixmap(QPixmap::fromImage(
                model->GetScreenshot(adjustHeight(120), adjustHeight(70), palette().color(QPalette::Window))));
    }
    // The entry AsItIs has no mesh behind it: choosing it returns early and leaves the workflow
    // alone.
    void Take(QComboBox& list, int jaw, QLabel& picture) {
        const int scan = list.currentData().toInt();
        const MeshPtr mesh = scan == AsItIs ? nullptr : WithoutScraps(m_scans.GetMesh(scan));
        if (!mesh) return;
        const QString what = QObject::tr("Select Object");
        if (!Succeeded(m_workflow.Change(what, {ModelWorkflow::TakeScan(jaw, mesh)}), what)) return;
        list.removeItem(list.findData(AsItIs));  // undo brings it back
        ShowPicture(picture, jaw);
    }

    Reconstruction<ModelDesign>& m_workflow;
    SourceScans m_scans;
};

}  // namespace

void RegisterModelSource() {
    WorkflowPanels::Register(
        "ModelSource", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            // The cast throws std::bad_cast for a workflow of another design, so this name may
            // only be used with Reconstruction<ModelDesign>.
            return new ModelSource(dynamic_cast<Reconstruction<ModelDesign>&>(workflow), form, parent);
        });
}
