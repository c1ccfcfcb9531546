/*
 * Draws actors into a window that stays off the screen and hands its pixels back as a QImage. The
 * camera has to be aimed, fitted and zoomed before the window renders, and the places go through
 * that same camera, so they match the picture.
 */
#include "VexelCAD/document/drawing/RenderPicture.h"

#include <vtkCamera.h>
#include <vtkRenderWindow.h>
#include <vtkRenderer.h>
#include <vtkUnsignedCharArray.h>

#include <QColor>

QImage RenderPicture(const std::vector<vtkSmartPointer<vtkActor>>& actors, const TCameraParams& view, int width,
                     int height, const QColor& background, double zoom, std::vector<ml::vec3d>* places) {
    vtkNew<vtkRenderer> renderer;
    for (const auto& actor : actors) renderer->AddActor(actor);
    renderer->SetBackground(background.redF(), background.greenF(), background.blueF());
    vtkNew<vtkRenderWindow> window;
    window->SetOffScreenRendering(1);
    window->SetMultiSamples(4);
    window->SetSize(width, height);
    window->AddRenderer(renderer);
    vtkCamera* camera = renderer->GetActiveCamera();
    camera->ParallelProjectionOn();
    camera->SetFocalPoint(view.direction);
    // With the eye at the origin the focal point is just a direction; ResetCamera then moves the
    // eye along it.
    camera->SetPosition(0, 0, 0);
    camera->SetViewUp(view.viewUp);
    renderer->ResetCamera();
    camera->Zoom(zoom);
    window->Render();
    if (places)
        for (ml::vec3d& place : *places) {
            renderer->SetWorldPoint(place.x, place.y, place.z, 1);
            renderer->WorldToDisplay();
            const double* const shown = renderer->GetDisplayPoint();
            // VTK counts rows from the bottom: 30 in a picture 100 high becomes 70.
            place = {shown[0], height - shown[1], 0};
        }
    vtkNew<vtkUnsignedCharArray> pixels;
    // Rows of three bytes a pixel would be padded, and run over the end of the array, once a texture was drawn.
    window->GetRGBACharPixelData(0, 0, width - 1, height - 1, 0, pixels);
    // The first QImage only borrows the array's memory; the conversion gives the result pixels of
    // its own.
    return QImage(pixels->GetPointer(0), width, height, 4 * width, QImage::Format_RGBX8888)
        .mirrored()
        .convertToFormat(QImage::Format_RGB888);
}
