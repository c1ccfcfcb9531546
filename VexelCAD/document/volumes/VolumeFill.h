#pragma once

#include <vtkSmartPointer.h>

#include <vector>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/drawing/xView.h"

class vtkImageData;
class vtkImageSlice;
class vtkLookupTable;
class vtkTransform;

/// Colours of a volume's values, which fall between them to the one before.
struct VolumeColors {
    std::vector<double> values;
    std::vector<unsigned char> colors;  ///< red, green, blue and opacity for each
};

/// The inside of a volume, drawn over a slice view. It follows the slice and the voxels by itself.
class VolumeFill {
public:
    VolumeFill(xView* view, vtkImageData* volume, vtkTransform* place);
    ~VolumeFill();
    VolumeFill(const VolumeFill&) = delete;
    VolumeFill& operator=(const VolumeFill&) = delete;

    /// `flipped`: values below 0 are inside. The colours of values, when there are any, take the place of the one.
    void SetColors(const xColor& color, double opacity, bool flipped, const VolumeColors& colors);
    void SetVisibility(bool visible);
    void OnViewWidgetEvent(TViewEvent event) const;

private:
    xView* m_view;
    vtkImageData* m_volume;
    vtkSmartPointer<vtkImageSlice> m_slice;
};
