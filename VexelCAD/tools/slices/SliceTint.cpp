/*
 * Lays a coloured image over each 2D slice, with a pixel tinted where a function accepts its
 * place. The first Repaint of a view makes its picture and registers a callback that paints anew
 * for the view's plane; Show replaces the function, box and pixel size that all pictures share,
 * and repaints them. Views hold actors and callbacks of this object, so both are taken back when a
 * view closes or the object goes.
 */
#include "VexelCAD/tools/slices/SliceTint.h"

#include <vtkImageProperty.h>
#include <vtkImageSliceMapper.h>
#include <vtkPlane.h>
#include <vtkTransform.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/tools/voxels/DrawInSlice.h"
#include "VexelCAD/tools/voxels/SliceLines.h"

using ml::vec3d;

SliceTint::~SliceTint() {
    for (const auto& [view, picture] : m_pictures) {
        view->UnregisterLambda(this);
        view->RemoveActor(picture.actor);
    }
}

void SliceTint::Show(Takes takes, const vec3d& low, const vec3d& high, double square) {
    m_takes = std::move(takes);
    m_low = low;
    m_high = high;
    m_square = square;
    for (const auto& [view, picture] : m_pictures) {
        Paint(*view, picture);
        xDocument::GetDocumentState()->SceneRefresh(view);
    }
}

void SliceTint::Paint(const xView& view, const Picture& picture) const {
    const ml::frame plane = GetSlicePlane(view);
    const ml::box3d box = GetBoxAlong(plane, m_low, m_high);
    const vec3d &low = box.min, &high = box.max;
    // In the coordinates of the plane the slice lies at z = 0, so the box meets it only if its z
    // range includes 0.
    const bool crosses = m_takes && low.z <= 0 && high.z >= 0;
    picture.actor->SetVisibility(crosses);
    if (!crosses) return;
    // One more than the steps that fit, for a pixel at either end: from -5 to 5 in squares of 0.5
    // there are 20 steps and 21 pixels.
    const int width = static_cast<int>((high.x - low.x) / m_square) + 1,
              height = static_cast<int>((high.y - low.y) / m_square) + 1;
    picture.pixels->SetDimensions(width, height, 1);
    picture.pixels->SetSpacing(m_square, m_square, 1);
    picture.pixels->SetOrigin(low.x, low.y, 0);
    picture.pixels->AllocateScalars(VTK_UNSIGNED_CHAR, 4);
    using Pixel = std::array<unsigned char, 4>;
    Pixel tint;
    m_color.GetColorWithAlpha(tint.data());
    auto* const pixels = static_cast<Pixel*>(picture.pixels->GetScalarPointer());
    // Each row is written by one call only, so the threads need no lock for the pixels; the
    // function itself is asked by several at once.
    ml::alg::parallel_for(
        height,
        [&](long y) {
            for (long x = 0; x < width; ++x) {
                const vec3d at(low.x + static_cast<double>(x) * m_square, low.y + static_cast<double>(y) * m_square, 0);
                pixels[x + y * width] = m_takes(vec3d(plane.Out(at))) ? tint : Pixel{};
            }
        },
        8);
    // VTK does not notice writing through the raw pointer; without this the old picture could stay
    // on screen.
    picture.pixels->Modified();
    const vec3d at = plane.origin + SliceFront(view);
    // Row by row, with the axes of the plane as columns and its shifted origin last: this takes
    // the flat image into the world.
    const double matrix[]{plane.x.x, plane.y.x, plane.z.x, at.x, plane.x.y, plane.y.y, plane.z.y, at.y,
                          plane.x.z, plane.y.z, plane.z.z, at.z, 0,         0,         0,         1};
    vtkNew<vtkTransform> place;
    place->SetMatrix(matrix);
    picture.actor->SetUserTransform(place);
}

void SliceTint::OnViewWidgetEvent(xView* view, TViewEvent event) {
    if (view->IsViewMode3D() || !view->GetPlane()) return;
    if (event == TViewEvent::Closed) {
        view->UnregisterLambda(this);
        if (const auto own = m_pictures.find(view); own != m_pictures.end()) view->RemoveActor(own->second.actor);
        m_pictures.erase(view);
    }
    if (event != TViewEvent::Repaint) return;
    const auto [own, added] = m_pictures.try_emplace(view);
    const Picture& picture = own->second;
    if (added) {
        vtkNew<vtkImageSliceMapper> mapper;
        mapper->SetInputData(picture.pixels);
        mapper->SetOrientationToZ();
        picture.actor->SetMapper(mapper);
        picture.actor->PickableOff();
        picture.actor->GetProperty()->SetInterpolationTypeToNearest();
        // Looks the picture up by its view at each call, so it must be unregistered before the
        // entry is erased, or it would make an empty one.
        view->RegisterLambda(this, [this, view](vtkPlane*) { Paint(*view, m_pictures[view]); });
        Paint(*view, picture);
    }
    view->AddActor(picture.actor, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, false);
}
