#pragma once

#include <vtkSmartPointer.h>

#include <QString>

class vtkTransform;

/// Scanners leave files beside their scans that tell where each lies among the others.
struct SidePlace {
    vtkSmartPointer<vtkTransform> Transform;  ///< null without such a file
    QString File;                             ///< the name of the one that said so
};
SidePlace ReadSidePlace(const QString& scan);
