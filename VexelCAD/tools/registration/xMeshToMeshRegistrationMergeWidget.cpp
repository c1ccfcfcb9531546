#include "VexelCAD/tools/registration/xMeshToMeshRegistrationMergeWidget.h"

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/registration/MergeScans.h"

xMeshToMeshRegistrationMergeWidget::xMeshToMeshRegistrationMergeWidget(xMeshLabel* object)
    : xMeshEditWidget(object), m_overlap(object) {
    auto [ids, names] = FindOtherObjects(object);
    m_params.SetToItems(std::move(ids), std::move(names));
    m_params.To.ChangedCallback = [this](int, int) { dispatch([this] { Measure(); }); };
    m_params.MergeDistance.ChangedCallback = [this](float, float) { ShowOverlap(); };
    m_remembered.Keep(m_params.MergeDistance, "Merge_Distance");
    m_remembered.Keep(m_params.SimplifyMesh, "Simplify");
    m_remembered.Keep(m_params.SmoothDistance, "Smooth_Distance");
    m_remembered.Keep(m_params.SmoothStrength, "Smooth_Strength");
    m_params.SetMergeEnable(false);
    m_parts.Add(m_overlap);
    Bind(m_params.Merge, [this] { Merge(); });
}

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

void xMeshToMeshRegistrationMergeWidget::ShowOverlap() {
    std::vector<float> values(m_distances);
    bool any = false;
    for (float& value : values) any |= (value -= m_params.MergeDistance.Value) < 0;
    m_overlap.Show(values.empty() ? std::vector<float>(m_object->GetMesh()->Points().size(), 1) : values);
    SetHint(values.empty() ? QObject::tr("There is no other object to merge with.")
            : any          ? QObject::tr("Where this object is tinted, the other one takes its place. Press Merge.")
                           : QObject::tr("The objects don't lie on each other. Match them first."));
    m_params.SetMergeEnable(any);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshToMeshRegistrationMergeWidget::Merge() {
    xMeshLabel* const other = GetOther();
    if (!other || !IsObjectAlive()) return;
    const xPolyDataPtr theirs = MakePolyData(), result = MakePolyData();
    other->GetTransformedMesh(theirs.get());
    const bool merged = Compute([&](xPolyData& mesh, Job& job) -> Status {
        mesh.TransformPoints(m_object->GetTransform(), false);
        auto made = mergescans::Merge(mesh, *theirs, m_distances, m_params.MergeDistance.Value,
                                      m_params.SimplifyMesh.Value, job);
        if (!made) return tl::unexpected(made.error());
        mergescans::SmoothSeam(*made->Mesh, made->Original, m_params.SmoothDistance.Value,
                               m_params.SmoothStrength.Value);
        made->Mesh->TransformPoints(m_object->GetTransform(), true);
        result->ShallowCopy(made->Mesh.get());
        return {};
    });
    if (!merged) return;
    xUndoManager& history = *xDocument::GetUndoManager();
    {
        const xUndoStep step(&history, GetLabel());
        xMeshLabel* const made = AddPart(m_object, result.get(), QObject::tr("Merged"));
        made->AppendParentId(m_object->GetId());
        made->AppendParentId(other->GetId());
        for (xMeshLabel* const source : {m_object, other})
            history.Add(source, std::make_unique<xVisualObjectVisibleUndo>(source, false, nullptr));
    }
    xDocument::GetDocumentState()->SceneRepaint();
    Finish();
}
