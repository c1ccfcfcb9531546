/*
 * Records for undoing changes of a volume label. The two for voxels swap what they hold with what
 * the label has, so one step serves undo and redo alike.
 */
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"

xVolumeLabelModifyUndo::xVolumeLabelModifyUndo(xVolumeLabel* label, vtkImageData* voxels, vtkImageData* mask)
    : m_label(label), m_mask(mask) {
    m_held->ShallowCopy(voxels);
    // The first swap makes the change itself: afterwards the label has the new voxels and m_held
    // the old ones.
    OnUndo();
}

void xVolumeLabelModifyUndo::OnUndo() {
    vtkNew<vtkImageData> now;
    now->ShallowCopy(m_label->GetVolume());
    // Shares the arrays instead of copying voxels, and keeps the label's image object, so pointers
    // to it stay valid.
    m_label->GetVolume()->ShallowCopy(m_held);
    m_held->ShallowCopy(now);
    // Holds the old mask while the label lets go of it.
    const vtkSmartPointer<vtkImageData> mask = m_label->GetVolumeMask();
    m_label->SetVolumeMask(m_mask);
    m_mask = mask;
    m_label->Reconstruct();
}

bool xVolumeLabelPartModifyUndo::Finish() {
    m_backup.DropUnchanged();
    return !m_backup.IsEmpty();
}

void xVolumeLabelPartModifyUndo::OnUndo() {
    m_backup.Swap();
    m_label->Reconstruct();
}

xVolumeLabelAddImpressionUndo::xVolumeLabelAddImpressionUndo(xVolumeLabel* label,
                                                             std::shared_ptr<xImpressionShape> shape)
    : m_label(label), m_shape(std::move(shape)), m_place(label->GetImpressionShapes().size()) {
    OnRedo();
}

void xVolumeLabelAddImpressionUndo::OnRedo() {
    auto& shapes = m_label->GetImpressionShapes();
    // The list may be shorter than it was; place 3 in a list of 2 becomes the end.
    shapes.insert(shapes.begin() + static_cast<long>(std::min(m_place, shapes.size())), m_shape);
}
