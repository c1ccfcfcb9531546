#pragma once

#include <vtkActor.h>
#include <vtkSmartPointer.h>

#include <QImage>
#include <vector>

#include "VexelCAD/document/drawing/xCameraInterface.h"

/// A picture of actors that no window shows. The camera's direction counts; its distance fits them all.
QImage RenderPicture(const std::vector<vtkSmartPointer<vtkActor>>& actors, const TCameraParams& camera, int width,
                     int height, const QColor& background, double zoom = 1);
