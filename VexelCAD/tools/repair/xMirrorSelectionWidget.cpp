/*
 * Reflects a mesh across a movable disc and shows the result as a half-transparent image. Moving
 * the handles, or an undo, calls UpdatePreview, which rebuilds one shared transform from the
 * positions of object and disc. The image is drawn through that transform, and Apply bakes the
 * same one into the points, so that preview and result agree.
 */
#include "VexelCAD/tools/repair/xMirrorSelectionWidget.h"

#include <vtkRegularPolygonSource.h>

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/mesh/CopyMesh.h"

using ml::vec3d;

namespace {

const xColor planeColor(1, 1, 0);
constexpr double planeRadius = 10, planeOpacity = 0.75;

xPolyDataPtr MakeDisc() {
    vtkNew<vtkRegularPolygonSource> circle;
    circle->SetRadius(planeRadius);
    circle->SetNumberOfSides(100);
    circle->Update();
    xPolyDataPtr disc = MakePolyData();
    (void)disc->Adopt(circle->GetOutput());
    return disc;
}

}  // namespace

xMirrorSelectionWidget::xMirrorSelectionWidget(xMeshLabel* object)
    : xMeshEditWidget(object),
      m_plane(QObject::tr("Mirror plane"), TCADObjectType::Model, -1, MakeDisc().get(), false, RenderInView),
      m_handles(&m_plane) {
    m_plane.SetColor(planeColor, false);
    m_plane.SetOpacity(planeOpacity, false);
    vec3d center;
    object->GetCenter(center.data(), false);
    vtkNew<vtkTransform> place;
    place->Translate(center.data());
    // The rotation acts before the translation, so the disc's z axis turns to world x: the first
    // proposal swaps the two sides along x.
    place->RotateY(90);
    m_plane.SetTransform(place);

    const xColor& own = object->GetColor();
    xMeshLibrary::CopyMesh(object->GetMesh(), m_image.get(), false, true);
    m_image->ReversePolys();
    m_preview.Add(m_image.get(), xColor(own.red, own.green, own.blue, 0.5f))->SetUserTransform(m_mirrored);
    m_parts.Add(m_preview, m_plane, m_handles);
    m_handles.OnTransformChanged = [this](vtkTransform*) { UpdatePreview(); };
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { UpdatePreview(); });
    Bind(m_params.Apply, [this] { Mirror(); });
    SetHint(QObject::tr("Place the yellow plane with its handles, then press Apply."));
    UpdatePreview();
}

xMirrorSelectionWidget::~xMirrorSelectionWidget() {
    xDocument::GetUndoManager()->UnregisterLambda(this);
    // The plane is a member, so its undo steps must go before it does.
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(&m_plane), false);
    m_plane.UndoRender();
}

void xMirrorSelectionWidget::ShowImageOf(xPolyData& surface) {
    xMeshLibrary::CopyMesh(&surface, m_image.get(), false, true);
    // The shared transform starts from the object's frame, so a surface given in world coordinates
    // is brought there first.
    m_image->TransformPoints(m_object->GetInverseTransform(), false);
    m_image->ReversePolys();
}

void xMirrorSelectionWidget::UpdatePreview() {
    if (!IsObjectAlive()) return;
    vec3d origin, normal(0, 0, 1);
    m_plane.GetTransform()->TransformPoint(origin.data(), origin.data());
    m_plane.GetTransform()->TransformNormal(normal.data(), normal.data());
    double reflection[16]{};
    // For a unit normal n and a plane point o, this maps p to p - 2(p·n)n + 2(o·n)n. With n = (1,
    // 0, 0) and o = (5, 0, 0), x = 7 goes to -7 + 10 = 3.
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column)
            reflection[4 * row + column] = (row == column) - 2 * normal[row] * normal[column];
        reflection[4 * row + 3] = 2 * dot(origin, normal) * normal[row];
    }
    reflection[15] = 1;
    // With post-multiplication the reflection comes after the object's own transform, as the plane
    // is given in the world.
    m_mirrored->PostMultiply();
    m_mirrored->SetMatrix(m_object->GetTransform()->GetMatrix());
    m_mirrored->Concatenate(reflection);
}

void xMirrorSelectionWidget::Mirror() {
    UpdatePreview();
    const bool mirrored = Edit([&](xPolyData& mesh, Job&) -> Status {
        mesh.TransformPoints(m_mirrored, false);
        // The object keeps its transform, so the mirrored world points go back into its frame. A
        // reflection also turns the faces inside out, which reversing them makes good.
        mesh.TransformPoints(m_object->GetInverseTransform(), false);
        mesh.ReversePolys();
        return {};
    });
    if (mirrored) Finish();
}
