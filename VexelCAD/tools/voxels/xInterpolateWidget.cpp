/*
 * Fills the slices between painted ones in the selected volumes when Apply is pressed, with one
 * undo step around all of them.
 */
#include "VexelCAD/tools/voxels/xInterpolateWidget.h"

#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/volume/SliceInterpolation.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"

xInterpolateWidget::xInterpolateWidget() {
    SetHint(QObject::tr("Paint the body in some slices of one view. Apply fills those between."));
    Bind(m_params.Apply, [this] { Interpolate(); });
}

void xInterpolateWidget::Interpolate() {
    const std::vector<xVolumeLabel*> labels = RequireSelectedVolumes();
    const xUndoStep step(xDocument::GetUndoManager().get(), GetLabel(), TUndoEvent::Refresh);
    // One call per volume, as each has its own values per mm. The first that fails ends the loop
    // and leaves the rest alone.
    for (xVolumeLabel* const label : labels)
        if (!ApplyToVolumes({label}, GetLabel(), [&](vtkImageData& volume, Job& job) {
                return xVolumeLibrary::InterpolateBetweenSlices(&volume, label->GetValuesPerMm(), job);
            }))
            return;
}
