/*
 * Draws the parts that belong to the implants found. Each row of the table shares its index with
 * one mesh, which the constructor hands to an actor once; Show refills those meshes and asks the
 * 3D view to repaint.
 */
#include "VexelView/cad/scanbodies/ImplantParts.h"

#include <vtkAppendPolyData.h>

#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/tools/base/Tubes.h"

namespace {

struct Part {
    ImplantPart part;
    TCADObjectType type;
    float opacity;
};
// The row count has to match the size of m_shapes, since both loops use one index for the two.
constexpr std::array<Part, 4> parts{{{ImplantPart::Support, TCADObjectType{65}, 0.9f},
                                     {ImplantPart::Abutment, TCADObjectType{16}, 0.9f},
                                     {ImplantPart::Screw, TCADObjectType{18}, 0.9f},
                                     {ImplantPart::Interface, TCADObjectType{99}, 0.25f}}};

}  // namespace

ImplantParts::ImplantParts() {
    for (std::size_t i = 0; i < parts.size(); ++i)
        m_actors.Add(m_shapes[i], xColor::Palette(parts[i].type, parts[i].opacity));
}

void ImplantParts::Show(const ToothImplants& implants, int held) {
    for (std::size_t i = 0; i < parts.size(); ++i) {
        vtkNew<vtkAppendPolyData> all;
        for (const auto& [tooth, registration] : implants)
            if (const MeshPtr placed = tooth == held ? nullptr : ScanBodies::Placed(registration, parts[i].part))
                all->AddInputData(placed.get());
        // Also runs when no tooth contributed to this part, with an empty input.
        shapes::Join(m_shapes[i], all);
    }
    if (xScene* const views = xDocument::GetViewLayout().get())
        if (xView* const space = views->GetView(TViewMode::View3D))
            m_actors.OnViewWidgetEvent(space, TViewEvent::Repaint);
}
