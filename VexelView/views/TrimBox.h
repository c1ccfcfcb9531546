#pragma once

#include <vtkSmartPointer.h>

#include <functional>

#include "VexelView/core/Coordinates.h"

class vtkBoxRepresentation;
class vtkBoxWidget2;
class vtkRenderWindowInteractor;

/// The box whose faces the user drags to crop the volume. It can't leave the scan.
class TrimBox {
public:
    using Changed = std::function<void(const VolumePoint& low, const VolumePoint& high)>;

    /// `extent`: far corner of the scan.
    TrimBox(vtkRenderWindowInteractor* interactor, const VolumePoint& extent, Changed changed);
    ~TrimBox();

    void Show(bool on);
    void Place();  ///< around the whole scan again

private:
    void OnInteraction();

    vtkSmartPointer<vtkBoxWidget2> m_widget;
    vtkSmartPointer<vtkBoxRepresentation> m_box;
    VolumePoint m_extent;
    Changed m_changed;
};
