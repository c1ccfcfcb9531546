/*
 * Changes the voxels of volume labels so that it can be undone, and picks the volumes that tools
 * work on. Both ways of changing them first compute all results behind the progress window, and
 * only when every volume has succeeded do the new voxels go to the labels through undo records.
 * The functions that pick volumes filter the document's labels by lock, visibility and selection.
 */
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/AddMeshes.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/document/xDocument.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

bool ApplyToVolumes(const std::vector<xVolumeLabel*>& labels, const QString& step,
                    const std::function<Status(vtkImageData& volume, Job& job)>& edit) {
    std::vector<vtkSmartPointer<vtkImageData>> volumes;
    for (const xVolumeLabel* const label : labels)
        volumes.emplace_back(vtkSmartPointer<vtkImageData>::New())->ShallowCopy(label->GetVolume());
    const Status done = RunWithProgress(step, [&](Job& job) -> Status {
        for (const auto& volume : volumes) {
            // The shallow copies share their voxels with the labels, so edit gets a deep copy. Its
            // result replaces only the shallow copy, which leaves the labels as they were if a
            // later volume fails.
            vtkNew<vtkImageData> copy;
            copy->DeepCopy(volume);
            if (const Status edited = edit(*copy, job); !edited) return edited;
            // Also drops the result of an edit that returned normally although the user had
            // cancelled.
            if (job.IsCancelled()) return Cancelled();
            volume->ShallowCopy(copy);
        }
        return {};
    });
    if (!Succeeded(done, step)) return false;
    const auto& history = xDocument::GetUndoManager();
    {
        // The scope closes the step before the scene is refreshed.
        const xUndoStep open(history.get(), step, TUndoEvent::Refresh);
        for (std::size_t i = 0; i < labels.size(); ++i)
            history->Add(labels[i], std::make_unique<xVolumeLabelModifyUndo>(labels[i], volumes[i]));
    }
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool MergeIntoVolumes(const std::vector<xVolumeLabel*>& labels, const std::vector<xMeshLabel*>& meshes,
                      const QString& title) {
    std::vector<LabelVoxels> joined;
    const Status done = RunWithProgress(title, [&](Job& job) -> Status {
        for (const xVolumeLabel* const label : labels) {
            std::vector<xPolyDataPtr> own;
            std::vector<xPolyData*> all;
            for (const xMeshLabel* const mesh : meshes) {
                // Each volume has a frame of its own, so the meshes go to the world and from there
                // into that of the label. The list own keeps them alive while all points to them.
                mesh->GetTransformedMesh(own.emplace_back(MakePolyData()).get());
                own.back()->TransformPoints(label->GetInverseTransform(), false);
                all.push_back(own.back().get());
            }
            auto voxels = AddMeshes(*label, all, job);
            if (!voxels) return tl::unexpected(voxels.error());
            joined.push_back(std::move(*voxels));
        }
        return {};
    });
    if (!Succeeded(done, title)) return false;
    // Opens no step and doesn't refresh the scene; both are up to the caller.
    for (std::size_t i = 0; i < labels.size(); ++i)
        xDocument::GetUndoManager()->Add(
            labels[i], std::make_unique<xVolumeLabelModifyUndo>(labels[i], joined[i].volume, joined[i].mask));
    return true;
}

std::vector<xVolumeLabel*> GetSelectedVolumes(std::optional<TCADObjectType> type) {
    std::vector<xVolumeLabel*> labels = GetVolumeLabels(type);
    const xSelection& selection = xDocument::GetInstance()->GetSelection();
    std::erase_if(labels, [&](const xVolumeLabel* label) { return label->GetLocked() || !selection.Contains(label); });
    return labels;
}

std::vector<xVolumeLabel*> RequireSelectedVolumes() {
    std::vector<xVolumeLabel*> labels = GetSelectedVolumes();
    if (labels.empty())
        xError::ShowError(QObject::tr("To use this tool, please select an object first."), QObject::tr("Warning"));
    return labels;
}

std::vector<xVolumeLabel*> GetVolumesToDraw(int only) {
    std::vector<xVolumeLabel*> volumes = GetVolumeLabels();
    const xSelection& selection = xDocument::GetInstance()->GetSelection();
    std::erase_if(volumes, [&](const xVolumeLabel* label) {
        // With a number the selection doesn't count: volume 7 is taken even if unselected, but not
        // while locked or hidden.
        return label->GetLocked() || !label->GetVisibility() ||
               (only >= 0 ? label->GetId() != only : !selection.Contains(label));
    });
    return volumes;
}

xVolumeLabel* FindVolumeAt(const std::vector<xVolumeLabel*>& volumes, const ml::vec3d& place) {
    xVolumeLabel* found = nullptr;
    double deepest = 0;
    // The test of found lets values below 0 win, although deepest begins at 0: of -3 and -1 it
    // takes -1. Between equal values the first volume stays.
    for (xVolumeLabel* const label : volumes)
        if (const auto value = label->GetValue(place); value && (!found || *value > deepest)) {
            found = label;
            deepest = *value;
        }
    return found;
}
