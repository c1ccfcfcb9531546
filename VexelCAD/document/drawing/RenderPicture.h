#pragma once

#include <vtkActor.h>
#include <vtkSmartPointer.h>

#include <QImage>
#include <vector>

#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/library/ml/vec3.h"

/// A picture of actors that no window shows. The camera's direction counts; its distance fits them all. `places`: in
/// the world; they become places in the picture, in pixels from its upper left corner.
QImage RenderPicture(const std::vector<vtkSmartPointer<vtkActor>>& actors, const TCameraParams& camera, int width,
                     int height, const QColor& background, double zoom = 1, std::vector<ml::vec3d>* places = nullptr);
