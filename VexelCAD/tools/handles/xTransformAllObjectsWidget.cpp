/*
 * Moves several objects as one. A box built from their joint bounds carries the handles, and
 * LetFollow passes each change of it on to the objects through MoveBy, which works on their
 * matrices in world space. TurnTogether does without handles: it turns the objects around their
 * common middle and records them itself.
 */
#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"

#include <vtkBoundingBox.h>
#include <vtkCubeSource.h>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/math/Transforms.h"

using ml::vec3d;

void MoveBy(xVisualObject& object, vtkTransform* delta) {
    vtkNew<vtkTransform> placed;
    // The delta has to act after the object's own matrix. For an object turned 90 degrees about z
    // at (5,0,0), a shift by (1,0,0) gives (6,0,0); applied first, it would run along the object's
    // own x and give (5,1,0).
    placed->PostMultiply();
    placed->SetMatrix(object.GetTransform()->GetMatrix());
    placed->Concatenate(delta);
    object.SetMatrix(placed->GetMatrix());
}

void LetFollow(xMeshLabelTransformWidget& handles, std::function<std::vector<xVisualObject*>()> objects) {
    // Into the step that the handles have just made.
    handles.OnTransformStart = [objects] {
        xUndoManager& history = *xDocument::GetUndoManager();
        if (!history.Merge()) return;
        // Recorded at the start and not with the deltas, so an object gets one record however many
        // deltas follow.
        for (xVisualObject* const object : objects())
            history.Add(object, std::make_unique<xVisualObjectTransformUndo>(object));
        history.Pop();
    };
    handles.OnTransformChanged = [objects](vtkTransform* delta) {
        for (xVisualObject* const object : objects()) MoveBy(*object, delta);
    };
}

void TurnTogether(const std::vector<xMeshLabel*>& objects, const vec3d& from, const vec3d& to) {
    vec3d middle;
    for (const xMeshLabel* const object : objects) {
        vec3d center;
        object->GetCenter(center.data(), true);
        // The centres count equally, whatever the size of the objects. With no objects neither
        // loop runs, so nothing is divided by zero.
        middle += center / static_cast<double>(objects.size());
    }
    for (xMeshLabel* const object : objects) {
        vtkNew<vtkTransform> placed;
        placed->PostMultiply();
        placed->SetMatrix(object->GetTransform()->GetMatrix());
        // Turning about the middle: for centres (0,0,0) and (10,0,0) it is (5,0,0), and a turn
        // from x to y takes them to (5,-5,0) and (5,5,0).
        placed->Translate((-middle).data());
        xMathLibrary::Vector2VectorTransformation(from.data(), to.data(), placed);
        placed->Translate(middle.data());
        // Recorded while the object still has its old matrix.
        xDocument::GetUndoManager()->Add(object, std::make_unique<xVisualObjectTransformUndo>(object));
        object->SetMatrix(placed->GetMatrix());
    }
}

static xPolyDataPtr MakeBoxAround(const std::vector<xVisualObject*>& objects) {
    vtkBoundingBox all;
    for (const xVisualObject* const object : objects) {
        double bounds[6];
        object->GetBounds(bounds);
        all.AddBounds(bounds);
    }
    double bounds[6];
    all.GetBounds(bounds);
    vtkNew<vtkCubeSource> cube;
    cube->SetBounds(bounds);
    cube->Update();
    xPolyDataPtr box = MakePolyData();
    (void)box->Adopt(cube->GetOutput());
    return box;
}

BoxAroundObjects::BoxAroundObjects(const std::vector<xVisualObject*>& objects)
    : m_box(QString(), TCADObjectType::Model, -1, MakeBoxAround(objects).get(), false, RenderInView) {
    m_box.SetPickable(false, false);
}

xTransformAllObjectsWidget::xTransformAllObjectsWidget(const std::vector<xVisualObject*>& objects, bool undo)
    : BoxAroundObjects(objects), xTransformSelectionWidget(&m_box, objects, undo) {
    m_handles.SetScaleOptions(0);
    m_params.SetResetRotationVisible(false);
    std::vector<vtkActor*> actors;
    for (xVisualObject* const object : m_objects) actors.push_back(object->GetActor());
    // The box is not shown, so the handles are given the actors of the real objects.
    m_handles.SetExternalMeshPickingProps(std::move(actors));
    SetHint(QObject::tr("Rings turn and cones move the objects. Click a handle to enter a value."));
    // Reads m_objects at each call, so once the base class has emptied it, no removed object is
    // touched.
    LetFollow(m_handles, [this] { return m_objects; });
}

xTransformAllObjectsWidget::~xTransformAllObjectsWidget() {
    // Done while m_box still exists: this body runs before the bases, and the box with them, are
    // destroyed.
    if (const auto& history = xDocument::GetUndoManager()) history->Remove(static_cast<xUndo*>(&m_box), false);
}
