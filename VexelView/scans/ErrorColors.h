#pragma once

#include <vtkNew.h>

#include <QPointer>
#include <functional>

#include "VexelView/scans/ScanFit.h"

class TPolyObjectVTK;
class vtkActor;
class vtkColorTransferFunction;
class xScalarBar;
class xViewWidget3D;

/// Shows a scan in colours that tell how far it lies from the one that it was matched to, with a legend. What
/// that one doesn't show stays grey.
class ErrorColors {
public:
    /// `place` leads from the scan's millimetres to those of `other`.
    ErrorColors(xViewWidget3D& view, const TPolyObjectVTK& scan, const scanfit::Matrix& place, const ItemMesh& other,
                std::function<void()> closed);
    ~ErrorColors();
    ErrorColors(const ErrorColors&) = delete;

private:
    void Scale(double mm);

    xViewWidget3D& m_view;
    vtkNew<vtkActor> m_actor;
    vtkNew<vtkColorTransferFunction> m_colors;
    QPointer<xScalarBar> m_legend;
    QString m_title;
    double m_scale = 1;
};
