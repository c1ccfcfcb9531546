/*
 * Lays a tinted copy of an object's surface just above it, to mark areas or to show values. Each
 * point's value becomes a place in a texture one dot high, so colours and values can be changed
 * apart from each other: SetColors and UseBands replace the texture, Show the places. The points
 * are a lifted copy made once in the constructor, so an overlay doesn't follow later changes of
 * the object's points.
 */
#include "VexelCAD/tools/area/AreaOverlay.h"

#include <vtkFloatArray.h>
#include <vtkImageData.h>
#include <vtkPointData.h>
#include <vtkPoints.h>
#include <vtkPolyDataMapper.h>
#include <vtkTexture.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"

namespace {
constexpr float lift = 0.02f;
}

AreaOverlay::AreaOverlay(const xMeshLabel* object, const std::optional<xColor>& color) : m_mode(object->GetViewMode()) {
    // A hair above the object, so that the two don't fight for the same pixels.
    const auto own = object->GetMesh()->Points();
    std::vector<ml::vec3f> normals(own.size());
    for (const ml::triangle_ids& t : object->GetMesh()->Triangles()) {
        // Not normalized: its length is twice the triangle's area, so large triangles count for
        // more in a point's normal.
        const ml::vec3f normal = cross(own[t[1]] - own[t[0]], own[t[2]] - own[t[0]]);
        for (const auto id : t) normals[id] += normal;
    }
    vtkNew<vtkPoints> points;
    // A point without triangles has a zero normal. The lower bound avoids a division by zero, and
    // the point stays where it is.
    for (std::size_t i = 0; i < own.size(); ++i)
        points->InsertNextPoint((own[i] + normals[i] * (lift / std::max(length(normals[i]), 1e-12f))).data());
    m_surface->SetPoints(points);
    m_surface->SetPolys(object->GetMesh()->GetPolys());
    // 1 is the right end of the texture, so without a colour of its own nothing is tinted until
    // Show gets other values.
    Show(std::vector<float>(own.size(), 1));

    // Two dots: the tint left of the middle, nothing to the right.
    const unsigned char shade = object->GetLuminosity() > 0.33 ? 0 : 255, alpha = shade ? 80 : 110;
    // A bright object gets black with an opacity of 110, a dark one white with 80.
    std::vector<unsigned char> dots{shade, shade, shade, alpha, shade, shade, shade, 0};
    if (color)
        for (unsigned char* const dot : {dots.data(), dots.data() + 4}) color->GetColor(dot);
    SetColors(dots);

    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputData(m_surface);
    mapper->ScalarVisibilityOff();
    m_actor->SetMapper(mapper);
    // The opacity stands in the texture, so the actor is told outright to be drawn as translucent.
    m_actor->ForceTranslucentOn();
    // A pick has to reach the object, and not the copy above it.
    m_actor->PickableOff();
    m_actor->SetUserTransform(object->GetTransform());
}

AreaOverlay::~AreaOverlay() {
    if (xScene* const scene = xDocumentContext::Get().scene) scene->RemoveActor(m_actor);
}

void AreaOverlay::SetColors(const std::vector<unsigned char>& dots) {
    vtkNew<vtkImageData> picture;
    // Four bytes make a dot: 8 bytes give two dots, the 1024 of UseBands 256.
    picture->SetDimensions(static_cast<int>(dots.size() / 4), 1, 1);
    picture->AllocateScalars(VTK_UNSIGNED_CHAR, 4);
    std::ranges::copy(dots, static_cast<unsigned char*>(picture->GetScalarPointer()));
    vtkNew<vtkTexture> texture;
    texture->SetInputData(picture);
    // Two dots thus meet at a sharp edge. Without repeating, a place at the very end keeps the
    // last dot and doesn't wrap to the first.
    texture->InterpolateOff();
    texture->RepeatOff();
    m_actor->SetTexture(texture);
}

void AreaOverlay::UseBands() {
    constexpr int Dots = 256;
    // Red, green, blue and opacity; between them all is even.
    constexpr std::pair<float, std::array<float, 4>> Stops[] = {{0.f, {1, 0, 0, 1}},  {0.25f, {1, 1, 0, 1}},
                                                                {0.5f, {0, 1, 0, 1}}, {0.75f, {0, 1, 1, 1}},
                                                                {0.9f, {0, 0, 1, 1}}, {1.f, {0, 0, 1, 0}}};
    std::vector<unsigned char> dots;
    // `stop` only moves on, as `at` grows. The last `at` is 1, which isn't above the last stop, so
    // `stop + 1` stays within the table.
    for (int i = 0, stop = 0; i < Dots; ++i) {
        const float at = static_cast<float>(i) / (Dots - 1);
        while (at > Stops[stop + 1].first) ++stop;
        // Dot 51 lies at 0.2, which is 0.8 of the way from red to yellow: 255, 204, 0, 255.
        const auto& [low, from] = Stops[stop];
        const auto& [high, to] = Stops[stop + 1];
        for (int k = 0; k < 4; ++k)
            dots.push_back(static_cast<unsigned char>(255 * std::lerp(from[k], to[k], (at - low) / (high - low))));
    }
    SetColors(dots);
}

void AreaOverlay::Show(const std::vector<float>& values) {
    // A new array: the mapper overlooks changes within one.
    vtkNew<vtkFloatArray> places;
    places->SetNumberOfComponents(2);
    places->SetNumberOfTuples(static_cast<vtkIdType>(values.size()));
    auto* place = places->GetPointer(0);
    // One value for each point, in the mesh's order: -1 goes to 0, 0 to 0.5, 1 to 1, and what lies
    // beyond is cut off. Places are interpolated within triangles, so with two dots the edge runs
    // where the value crosses 0, also through the middle of a triangle.
    for (const float value : values) {
        *place++ = 0.5f + std::clamp(value, -1.f, 1.f) / 2;
        *place++ = 0.5f;
    }
    m_surface->GetPointData()->SetTCoords(places);
}

void AreaOverlay::OnViewWidgetEvent(xView* view, TViewEvent event) const {
    // Views in another mode than the object had at construction never get the actor.
    if (view->GetViewMode() != m_mode) return;
    if (event == TViewEvent::Repaint)
        view->AddActor(m_actor, TRenderingLayer::Scene, TActorProperties::Unchanged, 1, false);
    if (event == TViewEvent::Closed) view->RemoveActor(m_actor);
}
