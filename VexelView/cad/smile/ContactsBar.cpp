/*
 * Finds the new teeth in view and what they can touch, and has SurfaceColors colour the contacts.
 * Follow does this from scratch on each change of the workflow and each press of a button. The
 * shapes being touched are held here while the colours use them, which is why the destructor hides
 * the colours.
 */
#include "VexelView/cad/smile/ContactsBar.h"

#include <QHBoxLayout>
#include <QToolButton>

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelView/pages/PageForm.h"

/// The objects themselves, or copies of them that nobody sees, moved.
static SurfaceColors::Shapes Shapes(const auto& objects, const teeth::ToothPose& by) {
    // Going through the document yields shared pointers for the plain ones given. The order is
    // that of the document, and objects it doesn't have are left out.
    SurfaceColors::Shapes shapes;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) {
        const auto found = std::ranges::find(objects, object.get());
        if (found == objects.end()) continue;
        shapes.push_back(object);
        if (by == teeth::ToothPose()) continue;
        // The original is already in the list, so copies are numbered -1, -2 and so on, never 0.
        const auto moved = std::make_shared<xMeshLabel>(*found, -static_cast<int>(shapes.size()));
        vtkNew<vtkMatrix4x4> way;
        way->DeepCopy(by.Matrix().data());
        moved->AppendMatrix(way, TMatrixAppendMode::After);
        shapes.back() = moved;
    }
    return shapes;
}

ContactsBar::ContactsBar(xReconstruction& workflow, const Role& teeth, QWidget* parent, Bite bite)
    : QWidget(parent), m_workflow(workflow), m_teeth(teeth), m_bite(std::move(bite)) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    btnContacts = page::Button(row, "btnContacts", tr("Contacts"), true);
    btnContacts->setChecked(true);
    btnAdjacentContacts = page::Button(row, "btnAdjacentContacts", tr("Adjacent Contacts"), true);
    for (const QToolButton* const button : {btnContacts, btnAdjacentContacts})
        connect(button, &QToolButton::toggled, this, [this] { Follow(); });
    // Registered under this object, so the destructor must take it out again, or the workflow
    // would call a bar that is gone.
    m_workflow.RegisterLambda(this, [this] { dispatch([this] { Follow(); }); });
    dispatch([this] { Follow(); });
}

ContactsBar::~ContactsBar() {
    m_workflow.UnregisterLambda(this);
    if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
}

// A jaw with no visible tooth of this role counts as the opposite one, and its hidden teeth are
// what the others may touch. With the lower teeth shown and all upper ones hidden, the upper ones
// go to `others`. A jaw in view brings its scan of the other jaw instead, if it has one.
void ContactsBar::Follow() {
    if (!SurfaceColors::Get()) return;
    std::vector<xMeshLabel*> shown;
    teeth::ToothPose moved;
    std::vector<const xMeshLabel*> others, adjacent;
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
        if (m_bite && shown.size() > before) moved = m_bite(m_workflow, design->jaw);
        const xMeshLabel* const own = m_workflow.Find({Roles::Model, 0}, design->jaw);
        if (own && shown.size() > before) adjacent.push_back(own);
    }
    // Decided before the button's state clears the list; otherwise switching it off would make it
    // vanish.
    btnContacts->setVisible(!others.empty());
    if (!btnContacts->isChecked()) others.clear();
    m_moved = Shapes(others, moved);
    if (btnAdjacentContacts->isChecked()) {
        if (!m_bite) adjacent.insert(adjacent.end(), shown.begin(), shown.end());  // a splint has no neighbours
        // Neighbours and the own jaw are already in place, so the bite doesn't move them.
        const SurfaceColors::Shapes beside = Shapes(adjacent, {});
        m_moved.insert(m_moved.end(), beside.begin(), beside.end());
    }
    if (!shown.empty() && !m_moved.empty())
        SurfaceColors::Get()->ShowLoose(Shapes(shown, {}), SurfaceColors::By::Contacts, m_moved);
    else
        SurfaceColors::Get()->Hide();
}
