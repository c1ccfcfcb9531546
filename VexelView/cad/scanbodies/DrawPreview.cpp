/*
 * Draws the chosen implant with its scan body as a small picture for the panel. The parts that the
 * library has become coloured actors, which are rendered off a fixed camera; without an implant
 * that can be loaded the picture is empty.
 */
#include <vtkPlane.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include "VexelCAD/document/drawing/RenderPicture.h"
#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"

QImage ScanBodiesPanel::DrawPreview(int width, int height) {
    const auto implant = m_implant ? Load(*m_implant) : nullptr;
    if (!implant || !*implant) return {};
    std::vector<vtkSmartPointer<vtkActor>> actors;
    const auto add = [&](ImplantPart part, double r, double g, double b) {
        xPolyData* const mesh = (*implant)->Mesh(part).get();
        if (!mesh) return;
        vtkNew<vtkPolyDataMapper> mapper;
        mapper->SetInputData(mesh);
        // Shows only the part of the scan body that the search uses. VTK keeps the side to which
        // the normal points, so with a top at z = 10 and a search height of 40 % the plane lies at
        // 10 * (1 - 0.4) = 6, and what is above it is drawn.
        if (part == ImplantPart::Marker) {
            const double top = mesh->GetBounds()[5];
            vtkNew<vtkPlane> lowest;
            lowest->SetNormal(0, 0, 1);
            lowest->SetOrigin(0, 0, top * (1 - m_params.SearchHeight.Value / 100));
            mapper->AddClippingPlane(lowest);
        }
        const auto actor = actors.emplace_back(vtkSmartPointer<vtkActor>::New());
        actor->SetMapper(mapper);
        actor->GetProperty()->SetColor(r, g, b);
        actor->GetProperty()->SetSpecular(0.3);
    };
    add(ImplantPart::Marker, 0.3, 0.65, 0.6);
    add(ImplantPart::Implant, 0.6, 0.62, 0.66);
    // Lying, with the flat above.
    const TCameraParams camera{.direction = {-0.5, -0.85, -0.1}, .viewUp = {1, -0.4, 0}};
    return RenderPicture(actors, camera, width, height, QColor(0x11, 0x16, 0x20), 2.2);
}
