/*
 * Works in two modes, which IsPlacing tells apart by whether there are bodies to pick. While
 * placing, a mouse move picks a point on them, lets Fit adjust the frame and puts the preview
 * there, until a click ends the mode and hands the frame to Placed. Otherwise the mouse goes to
 * the base class, and standing parts are moved by the handles that SetStanding builds. Place
 * removes those handles, and only another SetStanding with the parts brings them back.
 */
#include "VexelCAD/tools/barparts/PlacingTool.h"

#include <vtkAppendPolyData.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"
#include "VexelCAD/views/xViewWidget.h"

PlacingTool::PlacingTool(TCADObjectType look, const QString& hint) : xWidget(false) {
    m_actors.Add(m_shape, xColor::Palette(look));
    m_actors.SetVisibility(false);
    m_parts.Add(m_actors);
    SetHint(hint);
}

void PlacingTool::Follow(params::Switch& option) {
    option.ChangedCallback = [this](bool, bool) {
        SetOptions();
        xDocument::GetDocumentState()->SceneRefresh();
    };
}

void PlacingTool::SetStanding(const std::vector<Parts>& standing) {
    for (const auto& held : m_held) m_parts.Remove(held->handles);
    m_held.clear();
    // Each group needs a first element, whose visibility decides whether the group gets handles.
    // Held sits behind a pointer because the callbacks made in Hold keep a reference to it, and
    // m_held may move its elements as it grows.
    for (const Parts& parts : standing)
        if (parts.front()->GetVisibility() && parts.front()->GetRender())
            Hold(*m_held.emplace_back(std::make_unique<Held>()), parts);
    SetOptions();
    xDocument::GetDocumentState()->SceneRepaint();
}

void PlacingTool::Hold(Held& held, const Parts& parts) {
    held.handles = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(parts.front()));
    for (const xMeshLabel* const part : parts) held.objects.push_back(part->GetId());
    // The first object is left out, as the handles were made for it. A chosen group of 3 beside
    // another chosen group of 2 gives 2 + 2 = 4 followers; if this one is not chosen, just its own
    // 2.
    LetFollow(*held.handles, [this, &held] {
        std::vector<xVisualObject*> all = Find(held);
        all.erase(all.begin());
        for (const auto& other : m_held)
            if (held.look && other->look && other.get() != &held)
                for (xVisualObject* const object : Find(*other)) all.push_back(object);
        return all;
    });
    held.handles->OnTransformChanged = [this, &held](vtkTransform* delta) {
        for (xVisualObject* const object : Find(held))
            if (object->GetId() != held.objects.front()) MoveBy(*object, delta);
        if (held.look) TurnOthers(held, delta);
    };
    held.handles->OnClicked = [this, &held] { Choose(held); };
}

// Looks the ids up anew on each call, so no pointer is kept to an object that has left the
// document.
std::vector<xVisualObject*> PlacingTool::Find(const Held& held) const {
    std::vector<xVisualObject*> found;
    for (const int id : held.objects)
        if (xMeshLabel* const part = m_document->GetMeshLabelById(id)) found.push_back(part);
    return found;
}

void PlacingTool::Choose(Held& held) {
    const xColor lighter{0.3f, 0.3f, 0.3f, 0};
    // A look that is set also marks the group as chosen, so a second click takes the choice back.
    if (held.look)
        held.look.reset();
    else
        held.look = std::make_unique<BorrowedLook>(Find(held).front(), [lighter](xVisualObject& object) {
            object.SetColor(object.GetColor() + lighter, false);
        });
    xDocument::GetDocumentState()->SceneRefresh();
}

/// Each about its own middle: they stay where they are.
void PlacingTool::TurnOthers(const Held& held, vtkTransform* delta) const {
    vtkNew<vtkMatrix4x4> turn;
    turn->DeepCopy(delta->GetMatrix());
    // Without its translation a mere move becomes the identity and leaves the others alone; turn
    // and scale remain.
    for (int row = 0; row < 3; ++row) turn->SetElement(row, 3, 0);
    if (turn->IsIdentity()) return;
    for (const auto& other : m_held) {
        if (!other->look || other.get() == &held) continue;
        const std::vector<xVisualObject*> objects = Find(*other);
        ml::vec3d middle;
        objects.front()->GetTransform()->TransformPoint(objects.front()->GetOrigin().data(), middle.data());
        vtkNew<vtkTransform> own;
        // PostMultiply applies the steps in the order written. With the middle at (10, 0, 0) and a
        // quarter turn about z, the point (11, 0, 0) goes to (1, 0, 0), then (0, 1, 0), then (10,
        // 1, 0), while the middle stays.
        own->PostMultiply();
        own->Translate((-middle).data());
        own->Concatenate(turn);
        own->Translate(middle.data());
        for (xVisualObject* const object : objects) MoveBy(*object, own);
    }
}

void PlacingTool::SetOptions() const {
    constexpr int All = 15, OnlyAxis = 4;
    for (const auto& held : m_held) {
        held->handles->SetScaleOptions(MayScale() ? All : 0);
        held->handles->SetRotationOptions(IsAxisLocked() ? OnlyAxis : All);
    }
}

void PlacingTool::Place(const std::vector<std::shared_ptr<xPolyData>>& meshes, std::vector<vtkActor*> bodies,
                        const ml::vec3d& axis) {
    SetStanding({});  // their handles would take the click
    vtkNew<vtkAppendPolyData> all;
    for (const auto& mesh : meshes) all->AddInputData(mesh.get());
    shapes::Join(m_shape, all);
    m_bodies = std::move(bodies);
    m_place = ml::frame::upright({}, normalized(axis));
}

void PlacingTool::EndPlacing() {
    m_bodies.clear();
    m_actors.SetVisibility(false);
}

bool PlacingTool::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!IsPlacing()) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    if (!view->IsViewMode3D() || !view->Pick(x, y, m_bodies, m_place.origin)) return false;
    if (Fit) m_place = Fit(m_place.origin);
    vtkNew<vtkMatrix4x4> there;
    for (int row = 0; row < 3; ++row) {
        const ml::vec3d* const columns[]{&m_place.x, &m_place.y, &m_place.z, &m_place.origin};
        for (int column = 0; column < 4; ++column) there->SetElement(row, column, (*columns[column])[row]);
    }
    m_actors.Get(0)->SetUserMatrix(there);
    m_actors.SetVisibility(true);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool PlacingTool::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!IsPlacing()) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    if (!OnMouseMove(x, y, x, y, keys, view)) return false;
    // Ends first, so that Placed may call Place again without losing the new bodies; m_place is
    // still valid afterwards.
    EndPlacing();
    if (Placed) Placed(m_place);
    return true;
}
