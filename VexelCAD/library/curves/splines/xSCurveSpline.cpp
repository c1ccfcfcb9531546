/*
 * Supplies the factory method that creates the flat-knotted S spline.
 */
#include "VexelCAD/library/curves/splines/xSCurveSpline.h"

#include <vtkObjectFactory.h>

vtkStandardNewMacro(xSCurveSpline);
