#pragma once

#include <vtkSmartPointer.h>
#include <vtkTransform.h>

#include <QString>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// How a scan was moved since it was read from a file of the folder: what lies beside it there goes the same way. Fails
/// when no file of the folder holds the scan, point by point.
Result<vtkSmartPointer<vtkTransform>> FindScanMove(const QString& folder, xPolyData* scan, Job& job);
