/*
 * Refines where a photograph lies by comparing its brightness between the lips with the surface.
 * FitByEdges puts a temporary copy of the picture at its rough place, MakeGrid samples that copy
 * into square cells over the lips' bounding box, and Brightness averages the pixels under each
 * cell. The fitter then looks for a move of the surface, which is inverted because the caller
 * moves the picture. `move` stays as it came in when the input is too poor, the job doesn't finish
 * or nothing is found.
 */
#include "VexelCAD/tools/registration/FitByEdges.h"

#include <vtkMatrix4x4.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/matching/PhotoFit.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/tools/registration/PicturePlane.h"
#include "foundation/jobs/RunWithProgress.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Blue tells teeth from gum and lips best. `wide` and `high`: how many pixels of the picture make one.
float Brightness(vtkImageData& image, double x, double y, int wide, int high) {
    const int* const size = image.GetDimensions();
    // A picture with fewer than three channels is read from its last one, so a grey one from
    // channel 0.
    const int channel = std::min(2, image.GetNumberOfScalarComponents() - 1);
    // `x` and `y` are fractions of the picture's size. With 4000 columns, x = 0.5 and wide = 5,
    // left is 2000 - 2 = 1998, and columns 1998 to 2002 are summed.
    const int left = static_cast<int>(x * size[0]) - wide / 2, low = static_cast<int>(y * size[1]) - high / 2;
    double sum = 0;
    for (int row = low; row < low + high; ++row)
        for (int column = left; column < left + wide; ++column)
            sum += image.GetScalarComponentAsDouble(std::clamp(column, 0, size[0] - 1), std::clamp(row, 0, size[1] - 1),
                                                    0, channel);
    // Columns and rows beyond the border were clamped to it, so the sum has wide * high terms
    // there too.
    return static_cast<float>(sum / (wide * high));
}

/// The edge of the lips itself doesn't count: scans have none.
ml::matching::PhotoGrid MakeGrid(const xMeshLabel& picture, const std::vector<vec3f>& lips) {
    constexpr int Columns = 200;
    constexpr double Beside = 1;  // mm
    const PicturePlane plane(picture);
    // The lips and the cells are both measured in mm from this corner, along the plane's right and
    // up.
    const vec3d corner = plane.middle - plane.right * (plane.width / 2) - plane.up * (plane.height / 2);
    std::vector<vec3d> line;
    ml::box3d room;
    for (const vec3f& p : lips) {
        const vec3d own(p);
        vec3d there;
        picture.GetTransform()->TransformPoint(own.data(), there.data());
        line.emplace_back(dot(there - corner, plane.right), dot(there - corner, plane.up), 0);
        room.add(line.back());
    }
    const vec3d size = room.max - room.min;
    ml::matching::PhotoGrid grid;
    // Cells are square. Lips 50 mm wide and 30 mm high give cells of 0.25 mm and 30 / 0.25 + 1 =
    // 121 rows.
    grid.pixel = size.x / Columns;
    grid.columns = Columns;
    grid.rows = static_cast<int>(size.y / grid.pixel) + 1;
    grid.corner = corner + plane.right * room.min.x + plane.up * room.min.y;
    grid.right = plane.right;
    grid.up = plane.up;
    vtkImageData& image = *picture.GetTextureImage();
    // How many pixels of the picture one cell spans, at least one. With 4000 pixels across 200 mm
    // and cells of 0.25 mm that is 4000 * 0.25 / 200 = 5.
    const auto count = [&](int pixels, double length) {
        return std::max(1, static_cast<int>(std::lround(pixels * grid.pixel / length)));
    };
    const int wide = count(image.GetDimensions()[0], plane.width), high = count(image.GetDimensions()[1], plane.height);
    for (int row = 0; row < grid.rows; ++row)
        for (int column = 0; column < Columns; ++column) {
            const vec3d at = room.min + vec3d(column, row, 0) * grid.pixel;
            grid.brightness.push_back(Brightness(image, at.x / plane.width, at.y / plane.height, wide, high));
            // Pushed in step with the brightness, so row * Columns + column finds a cell in both
            // lists.
            grid.counts.push_back(ml::geom::room_inside(line, at) > Beside);
        }
    return grid;
}

}  // namespace

void FitByEdges(const xMeshLabel& picture, const std::vector<vec3f>& lips, const xMeshLabel& surface,
                vtkMatrix4x4* move) {
    // Fewer than three points enclose nothing, and MakeGrid reads the texture without asking
    // whether there is one.
    if (lips.size() < 3 || !picture.GetTextureImage()) return;
    // The rough move goes onto a copy, so the caller's picture isn't touched.
    xMeshLabel placed(&picture, -1, true, RenderInView);
    placed.AppendMatrix(move, TMatrixAppendMode::After);
    const xPolyDataPtr mesh = MakePolyData();
    surface.GetTransformedMesh(mesh.get());
    const auto grid = MakeGrid(placed, lips);
    std::optional<std::array<double, 16>> found;
    // Who cancels it keeps what the marks have told.
    const Status done = RunWithProgress(QObject::tr("Automatic Refinement"), [&](Job& job) -> Status {
        found = ml::matching::FitToPhoto(grid, mesh->Points(), mesh->Triangles(), job);
        return {};
    });
    if (!done || !found) return;
    // The surface stays, and the picture goes the other way.
    vtkNew<vtkMatrix4x4> back, whole;
    back->DeepCopy(found->data());
    back->Invert();
    // `move` acts first and the correction after it. If the fit shifts the surface 2 mm to the
    // right, the picture goes 2 mm to the left.
    vtkMatrix4x4::Multiply4x4(back, move, whole);
    move->DeepCopy(whole);
}
