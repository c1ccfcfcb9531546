#include "VexelCAD/tools/voxels/ApplyToVolumes.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/document/xDocument.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

bool ApplyToVolumes(const std::vector<xVolumeLabel*>& labels, const QString& step,
                    const std::function<Status(vtkImageData& volume, Job& job)>& edit) {
    std::vector<vtkSmartPointer<vtkImageData>> volumes;
    for (const xVolumeLabel* const label : labels)
        volumes.emplace_back(vtkSmartPointer<vtkImageData>::New())->ShallowCopy(label->GetVolume());
    const Status done = RunWithProgress(step, [&](Job& job) -> Status {
        for (const auto& volume : volumes) {
            vtkNew<vtkImageData> copy;
            copy->DeepCopy(volume);
            if (const Status edited = edit(*copy, job); !edited) return edited;
            if (job.IsCancelled()) return Cancelled();
            volume->ShallowCopy(copy);
        }
        return {};
    });
    if (!Succeeded(done, step)) return false;
    const auto& history = xDocument::GetUndoManager();
    {
        const xUndoStep open(history.get(), step, TUndoEvent::Refresh);
        for (std::size_t i = 0; i < labels.size(); ++i)
            history->Add(labels[i], std::make_unique<xVolumeLabelModifyUndo>(labels[i], volumes[i]));
    }
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

std::vector<xVolumeLabel*> GetSelectedVolumes(std::optional<TCADObjectType> type) {
    std::vector<xVolumeLabel*> labels = GetVolumeLabels(type);
    const xSelection& selection = xDocument::GetInstance()->GetSelection();
    std::erase_if(labels, [&](const xVolumeLabel* label) { return label->GetLocked() || !selection.Contains(label); });
    return labels;
}
