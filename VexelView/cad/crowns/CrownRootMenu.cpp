/*
 * Joins the mesh of a crown with that of the root under it into one new object, and takes such an
 * object apart again. Candidates are told by their size, by open edges of the surface and by how
 * far their bounding boxes overlap. Merge computes all results first and only then changes the
 * document, adding the new objects and hiding their sources. A merged object keeps the ids of its
 * crown and root as parents, and TakeFromRoot depends on these to show them again.
 */
#include "VexelView/cad/crowns/CrownRootMenu.h"

#include <QApplication>
#include <QMenu>

#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/crowns/xCrownRootDeformation.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

namespace {

// Show gives this type to its results. FindSingleCrowns and FindRoots skip it, so that a merged
// tooth isn't taken there as material for another merge.
constexpr TCADObjectType ToothMerged{109};

/// Whole jaws are neither crowns nor roots.
bool IsOfOneTooth(xPolyData& mesh) {
    // Compared with the longest side of the box along the axes. A mesh reaching from -5 to 6, 0 to
    // 9 and 10 to 32 has sides of 11, 9 and 22 and passes; one that is 60 wide doesn't, nor does
    // one of exactly 40.
    constexpr double Longest = 40;  // mm
    double box[6];
    mesh.GetBounds(box);
    // A mesh without points or polygons is refused here whatever its bounds say.
    return mesh.HasPointsPolys() && std::max({box[1] - box[0], box[3] - box[2], box[5] - box[4]}) < Longest;
}

using Pair = std::pair<xMeshLabel*, xMeshLabel*>;  ///< a crown and its root

void Show(const xMeshLabel& crown, const xMeshLabel& root, const MeshPtr& merged) {
    xDocument& document = *xDocument::GetInstance();
    const QString name = QObject::tr("ToothMerged") + ' ' + crown.GetDisplayText();
    // The name comes from the crown alone, so merging the same crown again, even with another
    // root, replaces the earlier result instead of adding a second one.
    if (auto* const old = document.GetVisualObjectByNameObjectType(name, ToothMerged, true))
        document.DeleteVisualObject(old, true);
    const auto tooth =
        std::make_shared<xMeshLabel>(name, ToothMerged, document.GetFirstAvailableObjectId(), merged.get());
    SetJaw(*tooth, crown.GetMaxilla());
    tooth->SetColor(crown.GetColor(), false);
    // TakeFromRoot reads these ids to find what it has to show again.
    tooth->SetParentIds({crown.GetId(), root.GetId()});
    document.AddVisualObject(tooth, true);
}

/// A single one that can't be merged is told about. Of several the others go on.
void Merge(const std::vector<Pair>& pairs) {
    struct Tooth {
        MeshPtr crown, root, merged;
        // Empty means that the merge succeeded. The check after the job and the loop that shows
        // the results both go by this.
        QString problem;
    };
    std::vector<Tooth> teeth;
    // The meshes are fetched before the job starts, so the job itself looks up nothing in the
    // document. The order is that of the pairs: below, one index serves both lists.
    for (const auto& [crown, root] : pairs)
        teeth.push_back({PatientMesh(*crown), PatientMesh(*root), MeshPtr(MakePolyData()), {}});
    const bool single = teeth.size() == 1;
    const Status done = RunWithProgress(
        single ? QObject::tr("Merging Crown To Root") : QObject::tr("Merging Crowns To Roots"), [&](Job&) -> Status {
            // Each run writes only to its own element, and the vector doesn't grow any more, so no
            // lock is needed.
            ml::alg::parallel_for(
                static_cast<long>(teeth.size()),
                [&](long i) {
                    Tooth& one = teeth[i];
                    one.problem = xCrownRootDeformation(one.crown.get(), one.root.get()).Deformation(one.merged.get());
                },
                1);
            // One success is enough. If one of three teeth has a problem, the job still succeeds
            // and the other two are shown. An empty list has no success either and ends with the
            // message that nothing was found.
            if (std::ranges::any_of(teeth, [](const Tooth& one) { return one.problem.isEmpty(); })) return {};
            return Fail(Failure::Kind::NoResult, single ? teeth.front().problem.toStdString()
                                                        : QObject::tr("No objects to merge found.").toStdString());
        });
    // Up to here the document is unchanged, so a failed job leaves nothing to take back.
    if (!Succeeded(done, QObject::tr("Crown To Root Merging"))) return;
    {
        auto& history = *xDocument::GetUndoManager();
        // Lives until the end of the block, so that all teeth of one call belong to a single step
        // in the history.
        const xUndoStep step(&history, QObject::tr("Crown Root Merge"));
        for (std::size_t i = 0; i < teeth.size(); ++i) {
            if (!teeth[i].problem.isEmpty()) continue;
            Show(*pairs[i].first, *pairs[i].second, teeth[i].merged);
            // The sources are only hidden. They have to stay in the document, since TakeFromRoot
            // shows them again by their ids.
            for (xMeshLabel* const source : {pairs[i].first, pairs[i].second})
                history.Add(source, std::make_unique<xVisualObjectVisibleUndo>(source, false, nullptr));
        }
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

// A crown taken from a scan is open where it met the gum, so its surface has boundary edges. A
// closed body of the same size doesn't count as a crown.
bool IsCrown(const xMeshLabel& object) {
    return IsOfOneTooth(*object.GetMesh()) && xMeshLibrary::HasBoundaryEdges(object.GetMesh());
}

/// The largest overlap first.
std::vector<xMeshLabel*> FindRoots(const xMeshLabel& crown) {
    constexpr double Least = 0.01;
    const MeshPtr own = PatientMesh(crown);
    std::vector<std::pair<double, xMeshLabel*>> found;
    for (const auto& one : xDocument::GetInstance()->GetVisualObjects()) {
        auto* const root = dynamic_cast<xMeshLabel*>(one.get());
        if (!root || root == &crown || root->GetType() == ToothMerged || !IsOfOneTooth(*root->GetMesh())) continue;
        // Only the boxes are compared, not the surfaces. This is quick, but a neighbour whose box
        // reaches into that of the crown can be among the results too.
        const double over = BoundingBoxIntersectionRatio(own.get(), PatientMesh(*root).get());
        // Negated so that the ascending sort puts the largest overlap first: 0.6 and 0.2 become
        // -0.6 and -0.2.
        if (over > Least) found.emplace_back(-over, root);
    }
    std::ranges::sort(found);
    std::vector<xMeshLabel*> roots;
    for (const auto& [over, root] : found) roots.push_back(root);
    return roots;
}

/// Every crown of the project with the whole tooth that it lies over most.
std::vector<Pair> FindAll() {
    std::vector<Pair> pairs;
    for (xMeshLabel* const crown : FindSingleCrowns()) {
        std::vector<xMeshLabel*> roots = FindRoots(*crown);
        // Nobody chooses the root here, so open meshes, such as other crowns, are left out and
        // only closed ones remain. The menu for a single crown offers both. A crown without a
        // closed candidate gets no pair.
        std::erase_if(roots, [](const xMeshLabel* root) { return xMeshLibrary::HasBoundaryEdges(root->GetMesh()); });
        if (!roots.empty()) pairs.emplace_back(crown, roots.front());
    }
    return pairs;
}

}  // namespace

std::vector<xMeshLabel*> FindSingleCrowns() {
    std::vector<xMeshLabel*> crowns;
    for (const auto& one : xDocument::GetInstance()->GetVisualObjects())
        if (auto* const crown = dynamic_cast<xMeshLabel*>(one.get());
            crown && crown->GetType() != ToothMerged && IsCrown(*crown))
            crowns.push_back(crown);
    return crowns;
}

std::vector<xMeshLabel*> FindRootsOf(const xMeshLabel& crown) {
    return FindRoots(crown);
}

void MergeCrownWithRoot(xMeshLabel& crown, xMeshLabel& root) {
    Merge({{&crown, &root}});
}

void TakeFromRoot(xMeshLabel& merged) {
    xDocument& document = *xDocument::GetInstance();
    auto& history = *xDocument::GetUndoManager();
    {
        const xUndoStep step(&history, QObject::tr("Crown Root Merge Remove"));
        // The ids have to be read before the merged object is deleted. A source that was deleted
        // meanwhile is passed over.
        for (const int id : merged.GetParentIds())
            if (xMeshLabel* const source = document.GetMeshLabelById(id))
                history.Add(source, std::make_unique<xVisualObjectVisibleUndo>(source, true, nullptr));
        // The reference must not be used after this.
        document.DeleteVisualObject(&merged, true);
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

void MergeCrownsWithRoots() {
    Merge(FindAll());
}

void AddRootEntries(QMenu& menu, const xVisualObject& object) {
    const auto* const crown = dynamic_cast<const xMeshLabel*>(&object);
    if (!crown || !IsCrown(*crown)) return;
    const std::vector<xMeshLabel*> roots = FindRoots(*crown);
    if (roots.empty()) return;
    QMenu* const merge = menu.addMenu(QObject::tr("Crown Root Merge"));
    const auto entry = [merge](const QString& text, const std::function<void()>& act) {
        // Queued, so that the merge, which shows progress and changes the document, starts from
        // the event loop and not from within the handling of the menu.
        QObject::connect(merge->addAction(text), &QAction::triggered, qApp, act, Qt::QueuedConnection);
    };
    // The entries hold ids instead of pointers, since the objects may be gone by the time the
    // queued call runs. If either is missing, nothing happens.
    for (const xMeshLabel* const root : roots)
        entry(root->GetDisplayText(), [crownId = crown->GetId(), rootId = root->GetId()] {
            const xDocument& document = *xDocument::GetInstance();
            const Pair pair{document.GetMeshLabelById(crownId), document.GetMeshLabelById(rootId)};
            if (pair.first && pair.second) Merge({pair});
        });
    merge->addSeparator();
    // Takes all crowns of the project, not only the one that the menu was opened for.
    entry(QObject::tr("Auto-Merge"), MergeCrownsWithRoots);
}
