#pragma once

#include <vtkSmartPointer.h>

#include <vector>

class TImplant;
class vtkProp;
class vtkRenderer;

/// The measures of an implant's sleeve in millimetres, drawn before it as on a technical drawing. They face a camera
/// that looks along x at an implant standing upright at the origin.
class xSleeveAnnotation {
public:
    /// An implant without a sleeve gets none. `unitsPerMm`: what one millimetre measures in the view.
    xSleeveAnnotation(const TImplant& implant, double unitsPerMm, vtkRenderer& renderer);
    ~xSleeveAnnotation();
    xSleeveAnnotation(const xSleeveAnnotation&) = delete;

private:
    vtkSmartPointer<vtkRenderer> m_renderer;
    std::vector<vtkSmartPointer<vtkProp>> m_props;
};
