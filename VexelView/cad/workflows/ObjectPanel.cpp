#include "VexelView/cad/workflows/ObjectPanel.h"

#include <QComboBox>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/models/EditWorkflow.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"

namespace {

class ObjectPanel : public QWidget {
public:
    ObjectPanel(const xReconstruction& workflow, QWidget* parent)
        : QWidget(parent), m_column(new QVBoxLayout(this)), m_jaws(Named(new QComboBox, "cmbJaw")) {
        m_column->setContentsMargins(0, 0, 0, 0);
        m_column->addWidget(m_jaws);
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla})
            if (const xMeshLabel* const scan = workflow.Find({Roles::Model, 0}, jaw))
                m_jaws->addItem(xDocument::GetBoneType(jaw), scan->GetId());
        m_jaws->setVisible(m_jaws->count() > 1);
        m_column->addWidget(new TFreeformToolsPalette(new TActiveToolWidget(nullptr), this));
        connect(m_jaws, QOverload<int>::of(&QComboBox::currentIndexChanged), this, [this] { Open(); });
        Open();
    }

private:
    void Open() {
        delete std::exchange(m_tools, nullptr);
        xMeshLabel* const scan = xDocument::GetInstance()->GetMeshLabelById(m_jaws->currentData().toInt());
        if (scan) m_column->addWidget(m_tools = new TModelEditPanel(scan, {}, this), 1);
    }

    QVBoxLayout* m_column;
    QComboBox* m_jaws;
    TModelEditPanel* m_tools = nullptr;
};

}  // namespace

void RegisterObjectPanel() {
    WorkflowPanels::Register("ObjectEdit", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new ObjectPanel(workflow, parent);
    });
    WorkflowPanels::RegisterEnd(EditWorkflow::Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, workflow.GetName(), QObject::tr("The edited surface is in the plan."));
    });
}
