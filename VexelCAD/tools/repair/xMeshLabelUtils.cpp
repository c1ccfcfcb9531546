/*
 * Changes, splits and merges mesh objects of the document. Remeshing, simplifying and
 * reconstruction each build a short-lived Command and hand its Edit a function that works in place
 * on the mesh and returns a Status. Splitting and merging leave their sources alone: they collect
 * new meshes first and then add them as parts inside one undo step, so that a failure on the way
 * adds nothing. Flipping normals takes neither way and goes straight to the undo manager.
 */
#include "VexelCAD/tools/repair/xMeshLabelUtils.h"

#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include <algorithm>
#include <array>

#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FixMeshFaceOrientations.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/remesh/IsotropicRemesher.h"
#include "VexelCAD/library/volume/PoissonReconstruct.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "foundation/widgets/xError.h"

namespace {

/// A tool for the time of one edit.
class Command : public xMeshEditWidget {
public:
    Command(xMeshLabel* label, QString name) : xMeshEditWidget(label, false), m_name(std::move(name)) {}
    QString GetLabel() const override { return m_name; }
    using xMeshEditWidget::Compute;
    using xMeshEditWidget::Edit;

private:
    const QString m_name;
};

/// What an object looks like, as a colour for each point.
vtkSmartPointer<vtkUnsignedCharArray> ColorsOf(const xMeshLabel& label) {
    // The look is chosen in order: the texture image sampled at the points, then the colour array
    // stored with the points, then the object's plain colour. A missing array, or one that isn't
    // of unsigned chars, ends as a null pointer and so falls back to the plain colour too.
    xPolyData& mesh = *label.GetMesh();
    vtkSmartPointer<vtkUnsignedCharArray> own;
    if (label.GetEnableTextureColor() && label.GetTextureImage())
        own = TextureColors::FromTexture(mesh, label.GetTextureImage());
    else if (label.GetEnableTextureColor())
        own = vtkUnsignedCharArray::SafeDownCast(mesh.GetPointData()->GetArray(xArrayNames::Colors));
    const QColor plain = label.GetColor().GetQColor();
    const std::array<int, 3> all{plain.red(), plain.green(), plain.blue()};
    // The result is a fresh array with a fixed name and three components, whatever the source was.
    // A fourth component such as alpha is dropped, so that objects with different sources still
    // bring matching arrays to a merge.
    auto colors = vtkSmartPointer<vtkUnsignedCharArray>::New();
    colors->SetName(xArrayNames::Colors);
    colors->SetNumberOfComponents(3);
    colors->SetNumberOfTuples(mesh.GetNumberOfPoints());
    for (vtkIdType point = 0; point < colors->GetNumberOfTuples(); ++point)
        for (int i = 0; i < 3; ++i) colors->SetComponent(point, i, own ? own->GetComponent(point, i) : all[i]);
    return colors;
}

}  // namespace

void xMeshLabelUtils::FlipNormals(xMeshLabel* label) {
    if (!label) return;
    // The flip is carried by an undo object that is handed to the manager, so nothing is edited
    // here directly.
    xDocument::GetUndoManager()->PushPop(label, std::make_unique<xMeshLabelFlipNormalsUndo>(label),
                                         QObject::tr("Flip Normals"), TUndoEvent::Refresh);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshLabelUtils::IsotropicRemesh(xMeshLabel* label) {
    if (!label) return;
    Command(label, QObject::tr("Isotropic Remesh")).Edit([](xPolyData& mesh, Job& job) {
        // The target length is an argument and so is measured before the remesher starts to
        // overwrite the same mesh.
        return xMeshLibrary::IsotropicRemesher(&mesh, xMeshLibrary::MeanEdgeLength(&mesh, true), true, &mesh, job);
    });
}

void xMeshLabelUtils::Simplify(xMeshLabel* label, float reduction) {
    if (!label) return;
    Command(label, QObject::tr("Simplify Mesh")).Edit([&](xPolyData& mesh, Job& job) -> Status {
        // Input and output are the same mesh. Of the result just the error is passed on, as Edit
        // expects a plain Status.
        const auto done = xMeshLibrary::Decimate(&mesh, &mesh, reduction, 1, true, job);
        return done ? Status() : tl::unexpected(done.error());
    });
}

void xMeshLabelUtils::Repair(xMeshLabel* label, bool preserveBoundary) {
    if (!label) return;
    Command(label, QObject::tr("Reconstruct Mesh")).Edit([&](xPolyData& mesh, Job& job) -> Status {
        // The order matters. Poisson reconstruction tells inside from outside by the normals, so
        // the faces must be cleaned and turned the same way first. The biggest piece is taken
        // last, because the reconstruction can leave stray pieces of its own.
        xMeshLibrary::CleanMesh(&mesh, &mesh, false, false);
        xMeshLibrary::FixMeshFaceOrientations(&mesh, &mesh, false);
        if (const Status made = xMeshLibrary::PoissonReconstruct(&mesh, &mesh, {.clipBoundary = preserveBoundary}, job);
            !made)
            return made;
        xMeshLibrary::ExtractBiggestMesh(&mesh, &mesh, nullptr, false);
        return {};
    });
}

void xMeshLabelUtils::SplitIsolatedComponents(xMeshLabel* label) {
    if (!label) return;
    const QString name = QObject::tr("Split Isolated Components");
    std::vector<xPolyDataPtr> pieces;
    // Compute is used in place of Edit because the object keeps its mesh; the function just fills
    // the local list. If it fails, the command ends before a part is added.
    if (!Command(label, name).Compute([&](xPolyData& mesh, Job&) -> Status {
            xMeshLibrary::ExtractMeshes(&mesh, pieces, true);
            return {};
        }))
        return;
    if (pieces.size() < 2) {
        xError::ShowError(QObject::tr("The object has only one component; therefore, there is nothing to split."),
                          QObject::tr("Split Isolated Components Error"));
        return;
    }
    {
        // The step lives until the end of this block and so covers the whole loop: one undo takes
        // back all the pieces. The names count from 0.
        const xUndoStep step(xDocument::GetUndoManager().get(), name);
        for (std::size_t i = 0; i < pieces.size(); ++i)
            AddPart(label, pieces[i].get(), QObject::tr("Split") + QString("  %1").arg(i));
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshLabelUtils::MergeIsolatedComponents(const std::vector<xMeshLabel*>& labels) {
    const QString title = QObject::tr("Merge Isolated Components Error");
    if (labels.size() < 2) {
        xError::ShowError(QObject::tr("At least two objects must be selected to merge them."), title);
        return;
    }
    // Comparing with the first object is enough, as colours that all equal the first equal each
    // other. White, white and red need colour arrays; three plain white objects don't.
    const bool colorful = std::ranges::any_of(labels, [&](const xMeshLabel* label) {
        return label->HasTextureOrColors() || !(label->GetColor() == labels.front()->GetColor());
    });
    std::vector<xPolyDataPtr> placed;
    std::vector<vtkPolyData*> meshes;
    // The list of smart pointers owns the placed copies and must outlive the concatenation, which
    // gets raw pointers. The colours are read from the object's own mesh, so they fit only while
    // the transformed copy keeps its points in the same order.
    for (const xMeshLabel* const label : labels) {
        xPolyData* const mesh = placed.emplace_back(MakePolyData()).get();
        label->GetTransformedMesh(mesh);
        if (colorful) mesh->GetPointData()->AddArray(ColorsOf(*label));
        meshes.push_back(mesh);
    }
    const xPolyDataPtr merged = MakePolyData();
    ml::vtk::poly::concat(meshes, merged.get(), true);
    if (!merged->HasPointsPolys()) {
        xError::ShowError(QObject::tr("Merging failed!"), title);
        return;
    }
    // The meshes were joined in world coordinates, but the part is added on behalf of the first
    // object, whose frame its points must use. If that object is moved by 10 along x, a point at
    // world x = 12 is stored as 2.
    merged->TransformPoints(labels.front()->GetInverseTransform(), false);
    {
        const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Merge Isolated Components"));
        AddPart(labels.front(), merged.get(), QObject::tr("Merged"))->SetEnableTextureColor(true, false);
    }
    xDocument::GetDocumentState()->SceneRepaint();
}
