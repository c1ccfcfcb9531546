/*
 * Picks a colour for a tooth number and paints labelled teeth over a scan as a separate surface.
 * The constructor copies the scan's triangles and lifts its points once; Show then exchanges just
 * the triangles and their colours when labels change. OnViewWidgetEvent puts the actor into 3D
 * views and takes it out when they close, and the destructor removes it from the scene.
 */
#include "VexelCAD/tools/segmentation/ToothColors.h"

#include <vtkCellArray.h>
#include <vtkCellData.h>
#include <vtkPointData.h>
#include <vtkPoints.h>
#include <vtkPolyDataMapper.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/poly_copy.h"

namespace {

/// From the patient's right to the left.
constexpr std::array<std::array<unsigned char, 3>, 16> pale{{{255, 153, 153},
                                                             {249, 255, 179},
                                                             {169, 184, 239},
                                                             {213, 184, 255},
                                                             {186, 237, 181},
                                                             {250, 189, 158},
                                                             {223, 168, 240},
                                                             {185, 232, 248},
                                                             {226, 250, 194},
                                                             {248, 160, 241},
                                                             {176, 232, 226},
                                                             {255, 243, 163},
                                                             {255, 153, 204},
                                                             {177, 246, 195},
                                                             {244, 208, 164},
                                                             {153, 153, 255}}};
// In the same order as pale, so that one index picks the matching light and dark tone.
constexpr std::array<std::array<unsigned char, 3>, 16> deep{{{128, 0, 0},
                                                             {153, 153, 0},
                                                             {54, 89, 217},
                                                             {201, 115, 255},
                                                             {41, 166, 57},
                                                             {245, 130, 49},
                                                             {145, 30, 180},
                                                             {23, 193, 230},
                                                             {191, 239, 69},
                                                             {240, 50, 230},
                                                             {42, 140, 130},
                                                             {255, 224, 13},
                                                             {190, 0, 95},
                                                             {46, 230, 100},
                                                             {153, 90, 18},
                                                             {0, 0, 128}}};

constexpr float lift = 0.02f;  // so that it doesn't fight with the scan for the same pixels

}  // namespace

// The tens give the quadrant and the units the place, held within 1 to 8 so that the index stays
// within 0 to 15. Quadrants 1 and 4 count down towards the middle, the others up from it: 18 gives
// 0, 11 gives 7, 21 gives 8 and 28 gives 15. Tooth 48 gives 0 as well, so opposing teeth share a
// colour.
xColor GetToothColor(int tooth, bool strong) {
    if (tooth < 11) return strong ? xColor(0.78f, 0.1f, 0.16f) : xColor::Palette(TCADObjectType::Crown);
    const int quadrant = tooth / 10, place = std::clamp(tooth % 10, 1, 8);
    const bool right = quadrant == 1 || quadrant == 4;
    return {(strong ? deep : pale)[right ? 8 - place : 7 + place].data(), 1};
}

// With colours or texture coordinates on the scan, alpha is 153 of 255, or 60 %; otherwise the
// paint is opaque.
ToothColors::ToothColors(const xMeshLabel* scan)
    : m_triangles(scan->GetMesh()->Triangles().begin(), scan->GetMesh()->Triangles().end()),
      m_alpha(scan->GetMesh()->GetPointData()->HasArray(xArrayNames::Colors) ||
                      scan->GetMesh()->GetPointData()->GetTCoords()
                  ? 153
                  : 255) {
    const auto own = scan->GetMesh()->Points();
    std::vector<ml::vec3f> normals(own.size());
    for (const auto& [a, b, c] : m_triangles) {
        // Left at its full length, which is twice the triangle's area, so that large triangles
        // weigh more in the normals of their vertices.
        const ml::vec3f normal = cross(own[b] - own[a], own[c] - own[a]);
        for (const auto id : {a, b, c}) normals[id] += normal;
    }
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(static_cast<vtkIdType>(own.size()));
    for (std::size_t i = 0; i < own.size(); ++i)
        points->SetPoint(static_cast<vtkIdType>(i), (own[i] + normalized(normals[i]) * lift).data());
    // One point per scan vertex, in the scan's order: the copied triangle ids stay valid, and Show
    // can compare the number of labels with the number of points.
    m_surface->SetPoints(points);
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputData(m_surface);
    mapper->SetColorModeToDirectScalars();
    mapper->SetScalarModeToUseCellData();
    m_actor->SetMapper(mapper);
    // Otherwise the lifted paint would be picked in place of the scan beneath it.
    m_actor->PickableOff();
    m_actor->SetUserTransform(scan->GetTransform());
}

ToothColors::~ToothColors() {
    // The scene may be gone before this object is.
    if (xScene* const scene = xDocumentContext::Get().scene) scene->RemoveActor(m_actor);
}

void ToothColors::Show(const ToothLabels& labels) {
    std::vector<ml::triangle_ids> shown;
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetNumberOfComponents(4);
    if (static_cast<vtkIdType>(labels.size()) == m_surface->GetNumberOfPoints())
        for (const ml::triangle_ids& t : m_triangles) {
            // The label that at least two corners share, or the first corner's if all three
            // differ: (0, 12, 12) gives 12, (12, 0, 12) gives 12 and (11, 12, 13) gives 11. A
            // result of 0 means no tooth, so (0, 0, 12) stays unpainted.
            const int a = labels[t[0]], b = labels[t[1]], c = labels[t[2]], most = b == c ? b : a;
            if (most == 0) continue;
            shown.push_back(t);
            unsigned char color[4];
            GetToothColor(most).GetColorWithAlpha(color);
            color[3] = m_alpha;
            colors->InsertNextTypedTuple(color);
        }
    // Cell colours go by position, so triangles and colours are gathered in step and replaced
    // together. Labels of the wrong count leave both empty, which clears the earlier paint.
    m_surface->SetPolys(ml::vtk::memory::make_polys(shown));
    m_surface->GetCellData()->SetScalars(colors);
}

void ToothColors::OnViewWidgetEvent(xView* view, TViewEvent event) const {
    if (view->GetViewMode() != TViewMode::View3D) return;
    if (event == TViewEvent::Repaint)
        view->AddActor(m_actor, TRenderingLayer::Scene, TActorProperties::Unchanged, 1, true);
    if (event == TViewEvent::Closed) view->RemoveActor(m_actor);
}
