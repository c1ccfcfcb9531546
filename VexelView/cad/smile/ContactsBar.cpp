#include "VexelView/cad/smile/ContactsBar.h"

#include <QHBoxLayout>
#include <QToolButton>

#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelView/pages/PageForm.h"

ContactsBar::ContactsBar(xReconstruction& workflow, const Role& teeth, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_teeth(teeth) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    btnContacts = page::Button(row, "btnContacts", tr("Contacts"), true);
    btnContacts->setChecked(true);
    connect(btnContacts, &QToolButton::toggled, this, [this] { Follow(); });
    m_workflow.RegisterLambda(this, [this] { dispatch([this] { Follow(); }); });
    dispatch([this] { Follow(); });
}

ContactsBar::~ContactsBar() {
    m_workflow.UnregisterLambda(this);
    if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
}

void ContactsBar::Follow() {
    if (!SurfaceColors::Get()) return;
    std::vector<xMeshLabel*> shown;
    std::vector<const xMeshLabel*> others;
    for (const auto& design : m_workflow.Take()) {
        const std::size_t before = shown.size();
        std::vector<const xMeshLabel*> hidden;
        for (const auto& [part, mesh] : design->meshes)
            if (xMeshLabel* const tooth = part.first == m_teeth ? m_workflow.Find(part, design->jaw) : nullptr)
                tooth->GetVisibility() ? shown.push_back(tooth) : hidden.push_back(tooth);
        // The jaw that isn't looked at; a tooth that is hidden alone touches only its neighbours.
        if (shown.size() == before)
            others.insert(others.end(), hidden.begin(), hidden.end());
        else if (const xMeshLabel* const bite = m_workflow.Find({SetupWorkflow::OtherJaw, 0}, design->jaw))
            others.push_back(bite);
    }
    setVisible(!others.empty());
    if (btnContacts->isChecked() && !shown.empty() && !others.empty())
        SurfaceColors::Get()->Show(shown, SurfaceColors::By::Contacts, others);
    else
        SurfaceColors::Get()->Hide();
}
