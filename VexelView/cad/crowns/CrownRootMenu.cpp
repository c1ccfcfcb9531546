#include "VexelView/cad/crowns/CrownRootMenu.h"

#include <QApplication>
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/crowns/xCrownRootDeformation.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

namespace {

constexpr TCADObjectType ToothMerged{109};

/// Whole jaws are neither crowns nor roots.
bool IsOfOneTooth(xPolyData& mesh) {
    constexpr double Longest = 40;  // mm
    double box[6];
    mesh.GetBounds(box);
    return mesh.HasPointsPolys() && std::max({box[1] - box[0], box[3] - box[2], box[5] - box[4]}) < Longest;
}

void Merge(int crownId, int rootId) {
    xDocument& document = *xDocument::GetInstance();
    xMeshLabel *const crown = document.GetMeshLabelById(crownId), *const root = document.GetMeshLabelById(rootId);
    if (!crown || !root) return;
    const MeshPtr above = PatientMesh(*crown), below = PatientMesh(*root);
    const xPolyDataPtr merged = MakePolyData();
    const Status done = RunWithProgress(QObject::tr("Merging Crown To Root"), [&](Job&) -> Status {
        const QString problem = xCrownRootDeformation(above.get(), below.get()).Deformation(merged.get());
        return problem.isEmpty() ? Status() : Fail(Failure::Kind::NoResult, problem.toStdString());
    });
    if (!Succeeded(done, QObject::tr("Crown To Root Merging"))) return;
    const QString name = QObject::tr("ToothMerged") + ' ' + crown->GetDisplayText();
    const auto tooth =
        std::make_shared<xMeshLabel>(name, ToothMerged, document.GetFirstAvailableObjectId(), merged.get());
    tooth->SetMaxilla(crown->GetMaxilla());
    tooth->SetColor(crown->GetColor(), false);
    {
        auto& history = *xDocument::GetUndoManager();
        const xUndoStep step(&history, QObject::tr("Crown Root Merge"));
        if (auto* const old = document.GetVisualObjectByNameObjectType(name, ToothMerged, true))
            document.DeleteVisualObject(old, true);
        document.AddVisualObject(tooth, true);
        for (xMeshLabel* const source : {crown, root})
            history.Add(source, std::make_unique<xVisualObjectVisibleUndo>(source, false, nullptr));
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

}  // namespace

void AddRootEntries(QMenu& menu, const xVisualObject& object) {
    const auto* const crown = dynamic_cast<const xMeshLabel*>(&object);
    if (!crown || !IsOfOneTooth(*crown->GetMesh()) || !xMeshLibrary::HasBoundaryEdges(crown->GetMesh())) return;
    const MeshPtr own = PatientMesh(*crown);
    std::vector<const xMeshLabel*> roots;
    for (const auto& one : xDocument::GetInstance()->GetVisualObjects())
        if (const auto* const root = dynamic_cast<const xMeshLabel*>(one.get());
            root && root != crown && root->GetType() != ToothMerged && IsOfOneTooth(*root->GetMesh()))
            if (const MeshPtr other = PatientMesh(*root); BoundingBoxIntersectionRatio(own.get(), other.get()) > 0.01)
                roots.push_back(root);
    if (roots.empty()) return;
    QMenu* const merge = menu.addMenu(QObject::tr("Crown Root Merge"));
    for (const xMeshLabel* const root : roots)
        QObject::connect(
            merge->addAction(root->GetDisplayText()), &QAction::triggered, qApp,
            [crownId = crown->GetId(), rootId = root->GetId()] { Merge(crownId, rootId); }, Qt::QueuedConnection);
}
