/*
 * Cuts the box of the volume with slice planes and hands the cuts to a 3-D view as VTK actors,
 * either as closed lines or as textured polygons with a line around them. Show drops the old
 * actors, gets the corners of each cut from Outline and builds new actors on them. A filled cut is
 * sampled with SampleSlice, coloured with PaintGrey and laid on its polygon as a texture. m_actors
 * keeps the actors alive, while m_pictures only points at the textured ones among them, so the two
 * lists are cleared together.
 */
#include "VexelView/views/ScoutPlanes.h"

#include <vtkActor.h>
#include <vtkFloatArray.h>
#include <vtkImageData.h>
#include <vtkPointData.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkShaderProperty.h>
#include <vtkTexture.h>

#include <algorithm>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/SliceSampler.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

/// Corners of the cut of a plane through the box from 0 to `extent`, in order around it.
static std::vector<VolumePoint> Outline(const ViewPlane& plane, const std::array<double, 3>& extent) {
    // Tries the twelve edges of the box, four along each axis; the two bits of `side` choose the
    // near or far end on the other two axes. A plane through a corner of the box can give that
    // point more than once.
    std::vector<VolumePoint> corners;
    for (int axis = 0; axis < 3; ++axis) {
        for (int side = 0; side < 4; ++side) {
            VolumePoint a, b;
            a.v[(axis + 1) % 3] = b.v[(axis + 1) % 3] = side & 1 ? extent[(axis + 1) % 3] : 0;
            a.v[(axis + 2) % 3] = b.v[(axis + 2) % 3] = side & 2 ? extent[(axis + 2) % 3] : 0;
            b.v[axis] = extent[axis];
            const double from = Dot(a - plane.Origin, plane.Normal), to = Dot(b - plane.Origin, plane.Normal);
            // Distances of equal sign mean that the edge stays on one side. Equal distances mean
            // an edge parallel to the plane, which would divide by zero below; if it lies in the
            // plane, its ends come from other edges that meet there.
            if (from * to > 0 || from == to) continue;
            // With distances 2 and -6 the cut lies 2 / (2 + 6) = 0.25 of the way from a to b.
            corners.push_back(a + (b - a) * (from / (from - to)));
        }
    }
    // The angle about the plane's origin puts the corners in ring order, provided that the origin
    // lies within the cut.
    const auto angle = [&](const VolumePoint& p) {
        return std::atan2(Dot(p - plane.Origin, plane.ViewUp), Dot(p - plane.Origin, plane.Tangent));
    };
    std::sort(corners.begin(), corners.end(), [&](const auto& a, const auto& b) { return angle(a) < angle(b); });
    return corners;
}

/// Air is left out of the slices: they would hide more than they show.
static constexpr short LeastTissue = -300;

void ScoutPlanes::Clear() {
    for (const auto& actor : m_actors) m_place(actor, false);
    m_actors.clear();
    m_pictures.clear();
}

void ScoutPlanes::SeenAlong(const VolumeVector& direction) {
    // For unit vectors this hides a picture once the line of sight comes within about 1.7 degrees
    // of its plane. Its outline is not in m_pictures and stays.
    for (const auto& [actor, normal] : m_pictures) actor->SetVisibility(std::abs(Dot(normal, direction)) > 0.03);
}

void ScoutPlanes::Show(const std::vector<Slice>& slices, bool filled) {
    Clear();
    for (const Slice& slice : slices) {
        const auto corners = Outline(slice.Plane, m_volume.Get3DDims());
        // A plane that misses the box has no corners. Actor also relies on this test, since it
        // reads the first corner to close a line.
        if (corners.size() < 3) continue;
        filled ? AddPicture(corners, slice) : AddOutline(corners, slice.Color);
    }
    for (const auto& actor : m_actors) {
        actor->PickableOff();
        actor->GetProperty()->LightingOff();
        m_place(actor, true);
    }
}

static vtkSmartPointer<vtkActor> Actor(const std::vector<VolumePoint>& corners, bool face, vtkDataArray* places) {
    vtkNew<vtkPoints> points;
    std::vector<vtkIdType> ring;
    for (const VolumePoint& corner : corners) ring.push_back(points->InsertNextPoint(corner.v));
    // A line has to come back to its first point, while a polygon closes by itself.
    if (!face) ring.push_back(ring.front());
    vtkNew<vtkCellArray> cells;
    cells->InsertNextCell(vtkIdType(ring.size()), ring.data());
    vtkNew<vtkPolyData> shape;
    shape->SetPoints(points);
    face ? shape->SetPolys(cells) : shape->SetLines(cells);
    shape->GetPointData()->SetTCoords(places);
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputData(shape);
    auto actor = vtkSmartPointer<vtkActor>::New();
    actor->SetMapper(mapper);
    return actor;
}

void ScoutPlanes::AddOutline(const std::vector<VolumePoint>& corners, const QColor& color) {
    const auto actor = Actor(corners, false, nullptr);
    actor->GetProperty()->SetColor(color.redF(), color.greenF(), color.blueF());
    actor->GetProperty()->SetLineWidth(float(1.5 * xViewWidgetParams::sPixelRatio));
    m_actors.push_back(actor);
}

void ScoutPlanes::AddPicture(const std::vector<VolumePoint>& corners, const Slice& slice) {
    const ViewPlane& plane = slice.Plane;
    double low[2] = {1e99, 1e99}, high[2] = {-1e99, -1e99};
    const auto across = [&](const VolumePoint& p, int axis) {
        return Dot(p - plane.Origin, axis == 0 ? plane.Tangent : plane.ViewUp);
    };
    for (const VolumePoint& corner : corners) {
        for (int a = 0; a < 2; ++a) {
            low[a] = std::min(low[a], across(corner, a));
            high[a] = std::max(high[a], across(corner, a));
        }
    }
    // One pixel a volume unit, but no more than the eye resolves among everything else.
    const double pixel = std::max({1.0, (high[0] - low[0]) / 512, (high[1] - low[1]) / 512});
    SliceFrame frame;
    // A cut of 800 by 300 units gets pixels of 800 / 512 = 1.5625 units, thus 512 by 192 of them.
    frame.Width = std::max(2, int((high[0] - low[0]) / pixel));
    frame.Height = std::max(2, int((high[1] - low[1]) / pixel));
    const auto voxel = [&](double x, double y) {
        const VoxelPoint at = m_volume.Convert3D_Raw(plane.Origin + plane.Tangent * x + plane.ViewUp * y);
        return std::array{at.v[0], at.v[1], at.v[2]};
    };
    // Samples lie at pixel centres, half a pixel in from the bounds, which is where the texture
    // has its texel centres too.
    frame.Corner = voxel(low[0] + pixel / 2, low[1] + pixel / 2);
    const auto right = voxel(low[0] + pixel * 1.5, low[1] + pixel / 2);
    const auto up = voxel(low[0] + pixel / 2, low[1] + pixel * 1.5);
    for (int a = 0; a < 3; ++a) {
        // The way to the next pixel in voxels is the difference between two converted neighbours,
        // so it takes in the voxel size of each axis.
        frame.Right[a] = right[a] - frame.Corner[a];
        frame.Up[a] = up[a] - frame.Corner[a];
    }
    std::vector<short> values;
    SampleSlice({m_volume.GetMainImageArray().data(), m_volume.GetRawDims()}, frame, values);
    std::vector<std::uint32_t> pixels;
    PaintGrey(values, {slice.Window, slice.Level, false, 0}, pixels);

    vtkNew<vtkImageData> image;
    image->SetDimensions(frame.Width, frame.Height, 1);
    image->AllocateScalars(VTK_UNSIGNED_CHAR, 4);
    auto* const rgba = static_cast<std::uint32_t*>(image->GetScalarPointer());
    // Zero clears the alpha as well, and the shader below drops such pixels.
    for (std::size_t i = 0; i < pixels.size(); ++i) rgba[i] = values[i] < LeastTissue ? 0 : pixels[i];
    vtkNew<vtkTexture> texture;
    texture->SetInputData(image);
    texture->InterpolateOn();
    texture->MipmapOff();
    // The size in whole pixels is rounded down, so a corner can get a coordinate slightly above 1.
    // Repeating would bring in the opposite edge there.
    texture->RepeatOff();
    texture->SetColorModeToDirectScalars();

    vtkNew<vtkFloatArray> places;
    places->SetNumberOfComponents(2);
    for (const VolumePoint& corner : corners) {
        places->InsertNextTuple2((across(corner, 0) - low[0]) / (pixel * frame.Width),
                                 (across(corner, 1) - low[1]) / (pixel * frame.Height));
    }
    const auto actor = Actor(corners, true, places);
    actor->SetTexture(texture);
    // Solid or nothing: then the slice and the bone hide one another where they should.
    actor->ForceOpaqueOn();
    // The tag is written back in front of the added line, so that VTK still puts its own texture
    // code there and the test sees the textured colour. Interpolated alpha falls from 1 to 0
    // between tissue and air, and 0.5 sets the edge halfway.
    actor->GetShaderProperty()->AddFragmentShaderReplacement(
        "//VTK::TCoord::Impl", true, "//VTK::TCoord::Impl\n  if (gl_FragData[0].a < 0.5) discard;\n", false);
    m_actors.push_back(actor);
    m_pictures.emplace_back(actor, plane.Normal);
    AddOutline(corners, slice.Color);
}
