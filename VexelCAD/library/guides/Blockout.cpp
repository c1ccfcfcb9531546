#include "VexelCAD/library/guides/Blockout.h"

#include <vtkImageData.h>
#include <vtkNew.h>
#include <vtkTransform.h>

#include <algorithm>

#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/SmoothVolume.h"
#include "VexelCAD/library/volume/UndercutDirection.h"
#include "VexelCAD/library/volume/VolumeMerge.h"
#include "VexelCAD/library/volume/VolumeValues.h"

Result<xPolyDataPtr> BlockOutUndercuts(xPolyData* scan, const ml::vec3d& direction, const BlockoutShape& shape,
                                       Job& job) {
    if (!scan || !scan->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan has no surface.");
    constexpr float Margin = 2;
    // The volume ends with the scan where the guide comes from below.
    const float margins[6]{Margin, 0, Margin, Margin, Margin, Margin};
    xVolumeLibrary::UndercutOffset how;
    how.offset = shape.Offset;
    how.margins = margins;
    vtkNew<vtkImageData> volume;
    vtkNew<vtkTransform> place;
    const auto laid =
        xVolumeLibrary::MeshVolumeOffsetUndercutDir(scan, volume, place, &direction.x, how, shape.Spacing, {}, job);
    if (!laid) return tl::unexpected(laid.error());
    vtkNew<vtkImageData> distances;
    xVolumeLibrary::CopyVolume(volume, distances, false);
    xVolumeLibrary::Undercut(volume, shape.Retention, false);
    if (const int passes = static_cast<int>(std::lround(shape.SmoothDiameter / shape.Spacing)); passes > 0) {
        xVolumeLibrary::SmoothVolume(volume, passes);
        // It fills what is hollow, but takes nothing off the teeth.
        xVolumeLibrary::VolumeMerge(volume, distances, false);
    }
    if (shape.Tool) {
        xMillingTool tool = *shape.Tool;
        tool.Axis = -direction;
        if (const Status room = tool.MakeRoom(volume, place, scan, shape.Offset, job); !room)
            return tl::unexpected(room.error());
    }
    double range[2];
    volume->GetScalarRange(range);
    xVolumeLibrary::CloseUndercutVolume(volume, range[1], true, true);
    xPolyDataPtr surface = MakePolyData();
    if (const Status made = xVolumeLibrary::MeshVolumeReconstruct(surface.get(), volume, shape.Offset, false, nullptr,
                                                                  false, xVolumeLibrary::Inside::Below, job);
        !made)
        return tl::unexpected(made.error());
    surface->TransformPoints(place, false);
    return surface;
}
