/*
 * Shows the cut of a volume with the view's plane as a coloured area. The constructor ties a
 * reslicing mapper to the volume, the plane and the transform; SetColors supplies the lookup
 * table, and each Repaint event hands the slice to the view. The view is used again in the
 * destructor, so it has to outlive this object.
 */
#include "VexelCAD/document/volumes/VolumeFill.h"

#include <vtkImageData.h>
#include <vtkImageProperty.h>
#include <vtkImageResliceMapper.h>
#include <vtkImageSlice.h>
#include <vtkLookupTable.h>
#include <vtkPlane.h>
#include <vtkTransform.h>

VolumeFill::VolumeFill(xView* view, vtkImageData* volume, vtkTransform* place)
    : m_view(view), m_volume(volume), m_slice(vtkSmartPointer<vtkImageSlice>::New()) {
    vtkNew<vtkImageResliceMapper> mapper;
    mapper->SetInputData(volume);
    mapper->SetSlicePlane(view->GetPlane());
    mapper->SeparateWindowLevelOperationOff();
    m_slice->SetMapper(mapper);
    m_slice->SetUserTransform(place);
    m_slice->PickableOff();
    // Without this, the property's own window and level would apply and the table ranges set in
    // SetColors would have no effect.
    m_slice->GetProperty()->UseLookupTableScalarRangeOn();
    m_slice->GetProperty()->SetInterpolationTypeToLinear();
}

VolumeFill::~VolumeFill() {
    m_view->RemoveActor(m_slice);
}

void VolumeFill::SetColors(const xColor& color, double opacity, bool flipped, const VolumeColors& colors) {
    vtkNew<vtkLookupTable> table;
    if (const std::size_t count = colors.values.size(); count > 0) {
        constexpr int Steps = 1024;
        // The lower limit keeps the range from being empty when there is just one value or all are
        // equal.
        const double first = colors.values.front(), range = std::max(colors.values.back() - first, 1e-6);
        table->SetNumberOfTableValues(Steps);
        table->SetTableRange(first, first + range);
        for (int i = 0; i < Steps; ++i) {
            const double value = first + (i + 0.5) / Steps * range;
            // Picks the last value that isn't above the sample, so the values have to ascend, with
            // four colour numbers for each. For 0, 10, 20, step 511 samples 9.99 and takes the
            // first colour, step 512 samples 10.01 and takes the second.
            const auto next = std::upper_bound(colors.values.begin(), colors.values.end(), value);
            const auto* const rgba = &colors.colors[4 * (std::max<long>(next - colors.values.begin(), 1) - 1)];
            table->SetTableValue(i, rgba[0] / 255., rgba[1] / 255., rgba[2] / 255., rgba[3] / 255.);
        }
    } else {
        table->SetNumberOfTableValues(2);
        table->SetTableRange(-1, 1);  // the values beyond look like the ends
        // Entry 0 covers values below 0 and entry 1 the rest. Flipping colours the outside and
        // leaves the body clear.
        table->SetTableValue(flipped, 0, 0, 0, 0);
        table->SetTableValue(!flipped, color.red, color.green, color.blue, opacity);
    }
    m_slice->GetProperty()->SetLookupTable(table);
}

void VolumeFill::SetVisibility(bool visible) {
    m_slice->SetVisibility(visible);
}

void VolumeFill::OnViewWidgetEvent(TViewEvent event) const {
    // Over the CT, which lies in the same plane.
    if (event == TViewEvent::Repaint && m_volume->GetNumberOfPoints() > 0)
        m_view->AddActor(m_slice, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, false);
}
