#pragma once

#include "VexelCAD/document/volumes/VoxelBackup.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"

/// Gives a label other voxels, whose size and type may differ too, and with them another mask.
class xVolumeLabelModifyUndo : public xUndoData {
public:
    xVolumeLabelModifyUndo(xVolumeLabel* label, vtkImageData* voxels)
        : xVolumeLabelModifyUndo(label, voxels, label->GetVolumeMask()) {}
    xVolumeLabelModifyUndo(xVolumeLabel* label, vtkImageData* voxels, vtkImageData* mask);
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_held->GetActualMemorySize(); }

private:
    xVolumeLabel* m_label;
    vtkNew<vtkImageData> m_held;
    vtkSmartPointer<vtkImageData> m_mask;
};

/// A part of the voxels: make the record, Keep each box before it changes, and call Finish after the last change. It
/// holds no more than what differs then.
class xVolumeLabelPartModifyUndo : public xUndoData {
public:
    explicit xVolumeLabelPartModifyUndo(xVolumeLabel* label) : m_label(label), m_backup(label->GetVolume()) {}
    void Keep(const VoxelExtent& extent) { m_backup.Keep(extent); }
    /// False when nothing has changed.
    bool Finish();
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_backup.GetBytes() / 1000; }

private:
    xVolumeLabel* m_label;
    VoxelBackup m_backup;
};

/// Making the record adds the window to the label's list; its voxels are another record's.
class xVolumeLabelAddImpressionUndo : public xUndoData {
public:
    xVolumeLabelAddImpressionUndo(xVolumeLabel* label, std::shared_ptr<xImpressionShape> shape);
    void OnUndo() override { std::erase(m_label->GetImpressionShapes(), m_shape); }
    void OnRedo() override;

private:
    xVolumeLabel* m_label;
    std::shared_ptr<xImpressionShape> m_shape;
    std::size_t m_place;
};
