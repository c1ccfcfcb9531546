/*
 * Hides the visible objects and shows copies in their place, so that a jaw is seen to move while
 * the matrices of the document's objects stay untouched. The constructor stores each object's
 * matrix as its rest, and Move starts from that rest again, so calls replace one another instead
 * of adding up.
 */
#include "VexelCAD/tools/articulator/MovingJaw.h"

#include "VexelCAD/document/xDocument.h"

MovingJaw::MovingJaw(const std::vector<xMeshLabel*>& objects) {
    for (xMeshLabel* const object : objects) {
        if (!object->GetVisibility()) continue;
        // A number of its own tells it apart where it is coloured.
        auto shape = std::make_shared<xMeshLabel>(object, xDocument::GetInstance()->GetFirstAvailableObjectId(), true);
        shape->SetPickable(false, false);
        auto rest = vtkSmartPointer<vtkMatrix4x4>::New();
        rest->DeepCopy(object->GetTransform()->GetMatrix());
        m_shapes.push_back(
            {object->GetId(), rest, std::move(shape), std::make_unique<BorrowedLook>(object, HideObject)});
    }
}

void MovingJaw::Move(const teeth::ToothPose& by) const {
    vtkNew<vtkMatrix4x4> way, place;
    way->DeepCopy(by.Matrix().data());
    for (const StandIn& one : m_shapes) {
        // The movement is the left factor, so it acts in world coordinates after the object's own
        // matrix.
        vtkMatrix4x4::Multiply4x4(way, one.rest, place);
        one.shape->SetMatrix(place);
    }
}

std::shared_ptr<xMeshLabel> MovingJaw::Find(int object) const {
    const auto found = std::ranges::find(m_shapes, object, &StandIn::object);
    return found == m_shapes.end() ? nullptr : found->shape;
}

void MovingJaw::OnViewWidgetEvent(xView* view, TViewEvent event) const {
    for (const StandIn& one : m_shapes) one.shape->OnViewWidgetEvent(view, event);
}
