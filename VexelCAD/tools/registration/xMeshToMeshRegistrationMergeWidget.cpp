/*
 * Joins a mesh with another one that overlaps it, then smooths the seam between them, both as
 * steps that can be undone. Choosing the other object runs Measure, whose distances feed the tint
 * of the overlap and later the merge itself. Merge adds the result as a new object, hides the two
 * sources and keeps in m_original what Smooth needs to find the seam again. ShowState derives the
 * panel and the tints from two facts, whether the merged object exists and whether it was
 * smoothed. It therefore also runs when the undo manager reports a change.
 */
#include "VexelCAD/tools/registration/xMeshToMeshRegistrationMergeWidget.h"

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/base/ToolLock.h"
#include "VexelCAD/tools/registration/MergeScans.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

/// Goes with the mesh that it smoothed.
class xMeshToMeshRegistrationMergeWidget::SmoothedUndo : public xWidgetUndo {
public:
    explicit SmoothedUndo(xMeshToMeshRegistrationMergeWidget* tool) : m_tool(tool) {}
    // m_smoothed is written nowhere else, so undoing the smoothing lets the next ShowState offer
    // it again, and redoing takes the offer away.
    void OnInitialize() override { m_tool->m_smoothed = true; }
    void OnUndo() override { m_tool->m_smoothed = false; }
    void OnRedo() override { m_tool->m_smoothed = true; }

private:
    xMeshToMeshRegistrationMergeWidget* m_tool;
};

xMeshToMeshRegistrationMergeWidget::xMeshToMeshRegistrationMergeWidget(xMeshLabel* object)
    : xMeshEditWidget(object), m_overlap(object) {
    auto [ids, names] = FindOtherObjects(object);
    m_params.SetToItems(std::move(ids), std::move(names));
    // Another object needs new distances, so Measure is handed to dispatch. The merge distance
    // below calls ShowOverlap directly, which just subtracts from the distances already measured.
    m_params.To.ChangedCallback = [this](int, int) { dispatch([this] { Measure(); }); };
    m_params.MergeDistance.ChangedCallback = [this](float, float) { ShowOverlap(); };
    m_params.SmoothDistance.ChangedCallback = [this](float, float) { ShowState(); };
    m_remembered.Keep(m_params.MergeDistance, "Merge_Distance");
    m_remembered.Keep(m_params.SimplifyMesh, "Simplify");
    m_remembered.Keep(m_params.SmoothDistance, "Smooth_Distance");
    m_remembered.Keep(m_params.SmoothStrength, "Smooth_Strength");
    m_parts.Add(m_overlap);
    Bind(m_params.Merge, [this] { Merge(); });
    Bind(m_params.Smooth, [this] { Smooth(); });
    Bind(m_params.Finalize, [this] { Finish(); });
    // The lambda holds this, so the destructor has to unregister it.
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { dispatch([this] { ShowState(); }); });
    ShowState();
}

xMeshToMeshRegistrationMergeWidget::~xMeshToMeshRegistrationMergeWidget() {
    xDocument::GetUndoManager()->UnregisterLambda(this);
}

// Measures in the world, with both meshes transformed. The distances are cleared first, so they
// stay empty without another object or when the computation gives nothing, and ShowOverlap takes
// empty as nothing to merge.
void xMeshToMeshRegistrationMergeWidget::Measure() {
    const xMeshLabel* const other = GetOther();
    m_distances.clear();
    if (other && IsObjectAlive()) {
        const xPolyDataPtr theirs = MakePolyData();
        other->GetTransformedMesh(theirs.get());
        Compute([&](xPolyData& mesh, Job&) -> Status {
            mesh.TransformPoints(m_object->GetTransform(), false);
            m_distances = mergescans::WeightedDistances(mesh, *theirs);
            return {};
        });
    }
    m_params.SetMergeEnable(!m_distances.empty());
    ShowOverlap();
}

// The overlay tints negative values. With a merge distance of 1 mm, a point at 0.4 gets -0.6 and
// is tinted; one at 1.3 gets 0.3 and isn't.
void xMeshToMeshRegistrationMergeWidget::ShowOverlap() {
    std::vector<float> values(m_distances);
    bool any = false;
    // Shifts the value and tests it in one go. A short-circuiting || would leave the values after
    // the first hit unshifted.
    for (float& value : values) any |= (value -= m_params.MergeDistance.Value) < 0;
    // Without distances each point gets 1, which is positive, so nothing is tinted.
    m_overlap.Show(values.empty() ? std::vector<float>(m_object->GetMesh()->Points().size(), 1) : values);
    SetHint(values.empty() ? QObject::tr("There is no other object to merge with.")
            : any          ? QObject::tr("Where this object is tinted, the other one takes its place. Press Merge.")
                           : QObject::tr("The objects don't lie on each other. Match them first."));
    m_params.SetMergeEnable(any);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshToMeshRegistrationMergeWidget::ShowState() {
    // The seam overlay is made anew each time, because the merged mesh it lies on may have gone or
    // changed by an undo. The exchange clears the member, so it doesn't point to a removed part.
    m_parts.Remove(std::exchange(m_seam, nullptr));
    const xMeshLabel* const merged = GetMerged();
    const bool smooths = merged && !m_smoothed;
    m_params.SetToEnable(!merged);
    m_params.SetMergeDistanceEnable(!merged);
    m_params.SetSimplifyMeshEnable(!merged);
    m_params.SetSmoothDistanceEnable(smooths);
    m_params.SetSmoothStrengthEnable(smooths);
    m_params.SetSmoothEnable(smooths);
    m_params.SetFinalizeEnable(merged);
    m_overlap.SetVisibility(!merged);
    // ShowOverlap sets the Merge button, the hint and the refresh for this state itself.
    if (!merged) return ShowOverlap();
    m_params.SetMergeEnable(false);
    SetHint(smooths ? QObject::tr("The seam is tinted. Smooth it, or press Finalize.")
                    : QObject::tr("Press Finalize."));
    if (smooths) {
        const std::vector<unsigned char> held =
            mergescans::BesideSeam(*merged->GetMesh(), m_original, m_params.SmoothDistance.Value);
        std::vector<float> values(held.begin(), held.end());
        // Turns the marks into signed values for the overlay: 0 becomes -0.5 and is tinted, 1
        // becomes 0.5 and isn't.
        for (float& value : values) value -= 0.5f;
        m_seam = m_parts.Own(std::make_unique<AreaOverlay>(merged));
        m_seam->Show(values);
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshToMeshRegistrationMergeWidget::Merge() {
    xMeshLabel* const other = GetOther();
    if (!other || !IsObjectAlive()) return;
    const xPolyDataPtr theirs = MakePolyData(), result = MakePolyData();
    other->GetTransformedMesh(theirs.get());
    const bool merged = Compute([&](xPolyData& mesh, Job& job) -> Status {
        mesh.TransformPoints(m_object->GetTransform(), false);
        // m_distances go by the points of this mesh, so they must come from a Measure against the
        // same other object.
        auto made = mergescans::Merge(mesh, *theirs, m_distances, m_params.MergeDistance.Value,
                                      m_params.SimplifyMesh.Value, job);
        if (!made) return tl::unexpected(made.error());
        // The merge was made in the world; the inverse transform brings it back to the coordinates
        // of m_object, for which the part is added.
        made->Mesh->TransformPoints(m_object->GetTransform(), true);
        result->ShallowCopy(made->Mesh.get());
        // Not part of the undo history. It outlasts an undo of the merge, so that it fits again
        // when the merge is redone.
        m_original = std::move(made->Original);
        return {};
    });
    if (!merged) return;
    xUndoManager& history = *xDocument::GetUndoManager();
    {
        // The new part and the hiding of both sources share one step, so a single undo takes back
        // the whole merge. The braces end the step before ShowState reads the result.
        const xUndoStep step(&history, GetLabel());
        xMeshLabel* const made = AddPart(m_object, result.get(), QObject::tr("Merged"));
        made->AppendParentId(m_object->GetId());
        made->AppendParentId(other->GetId());
        for (xMeshLabel* const source : {m_object, other})
            history.Add(source, std::make_unique<xVisualObjectVisibleUndo>(source, false, nullptr));
        m_merged = made->GetId();
    }
    ShowState();
}

void xMeshToMeshRegistrationMergeWidget::Smooth() {
    xMeshLabel* const merged = GetMerged();
    if (!merged) return;
    const xPolyDataPtr mesh = MakePolyData();
    // Smooths a copy, so the object changes only through the undo entry below. The copy goes with
    // m_original point by point.
    xMeshLibrary::CopyMesh(merged->GetMesh(), mesh.get(), false, false);
    const auto smooth = [&](Job&) -> Status {
        mergescans::SmoothSeam(*mesh, m_original, m_params.SmoothDistance.Value, m_params.SmoothStrength.Value);
        return {};
    };
    const ToolLock lock(m_toolLayer);
    const Status done = RunWithProgress(QObject::tr("Smoothing Merge Boundary"), smooth, {.cancelable = false});
    if (!Succeeded(done, GetLabel())) return;
    {
        xUndoManager& history = *xDocument::GetUndoManager();
        const xUndoStep step(&history, QObject::tr("Smooth Merge Boundary"));
        history.Add(merged, std::make_unique<xMeshLabelUpdateUndo>(merged, mesh.get()));
        // In the same step as the mesh, so that flag and surface go back and forth together.
        history.Add(this, std::make_unique<SmoothedUndo>(this));
    }
    ShowState();
}
