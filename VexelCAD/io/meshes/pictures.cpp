/*
 * Turns a picture into an image with a physical pixel size, or into a flat mesh that shows it.
 * Load2DImage picks the reader by the file's suffix and fails for what can't be read.
 * ReadPictureFile builds on it: it lays a grid of points over the rectangle in the XY plane, gives
 * each point its texture coordinate, turns the grid to the wanted side and attaches the image.
 * Grid and image share the pixel size, so both have the same scale.
 */
#include "VexelCAD/io/meshes/pictures.h"

#include <libheif/heif.h>
#include <vtkFloatArray.h>
#include <vtkTransform.h>

#include <QFile>
#include <QFileInfo>
#include <QImage>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/textures.h"
#include "VexelCAD/library/mesh/poly_copy.h"

namespace xFileUtils {
namespace {

// Millimetres for one pixel, about 0.353, as an inch has 25.4.
constexpr double kPixel = 25.4 / 72;

template <class T, void (*Free)(T*)>
struct Freed {
    void operator()(T* object) const { Free(object); }
};
// Releases a libheif object on every way out of a function, the early returns included.
template <class T, void (*Free)(T*)>
using Owned = std::unique_ptr<T, Freed<T, Free>>;
// The library's own release functions take pointers to const, which doesn't fit the signature that
// Freed expects.
void FreeHandle(heif_image_handle* handle) {
    heif_image_handle_release(handle);
}
void FreeImage(heif_image* image) {
    heif_image_release(image);
}

// The context reads from `bytes` without copying them, so they must live until this returns. A
// null image stands for any failure.
QImage ReadHeif(const QByteArray& bytes) {
    const auto failed = [](const heif_error& error) { return error.code != heif_error_Ok; };
    const Owned<heif_context, heif_context_free> context(heif_context_alloc());
    heif_image_handle* handle = nullptr;
    if (failed(heif_context_read_from_memory_without_copy(context.get(), bytes.constData(),
                                                          static_cast<std::size_t>(bytes.size()), nullptr)) ||
        failed(heif_context_get_primary_image_handle(context.get(), &handle)))
        return {};
    const Owned<heif_image_handle, FreeHandle> ownedHandle(handle);
    heif_image* image = nullptr;
    if (failed(heif_decode_image(handle, &image, heif_colorspace_RGB, heif_chroma_interleaved_RGB, nullptr))) return {};
    const Owned<heif_image, FreeImage> ownedImage(image);
    int stride = 0;
    const uchar* const pixels = heif_image_get_plane_readonly(image, heif_channel_interleaved, &stride);
    if (!pixels) return {};
    // This QImage only borrows the decoded pixels, which are released on return; the deep copy
    // outlives them. The stride is passed as rows may be padded.
    return QImage(pixels, heif_image_get_width(image, heif_channel_interleaved),
                  heif_image_get_height(image, heif_channel_interleaved), stride, QImage::Format_RGB888)
        .copy();
}

/// How many cells the rectangle has, at most 100 along its longer side.
std::pair<int, int> Resolution(int width, int height) {
    // A picture of 2000 x 1000 pixels gets 100 x 50 cells and one of 30 x 20 gets 30 x 20. One of
    // 5000 x 10 would round to 0 rows, so at least 1 is kept, by which the caller can divide.
    const int longer = std::max(width, height), most = std::min(longer, 100);
    const auto cells = [&](int side) {
        return std::max(1, static_cast<int>(std::lround(static_cast<double>(side) * most / longer)));
    };
    return {cells(width), cells(height)};
}

}  // namespace

Result<vtkSmartPointer<vtkImageData>> Load2DImage(const QString& path) {
    QImage picture;
    if (QFileInfo(path).suffix().toLower() == "heic") {
        QFile file(path);
        if (file.open(QFile::ReadOnly)) picture = ReadHeif(file.readAll());
    } else {
        picture = ReadPicture(path);
    }
    // A null picture has no width, so failed reads end here too.
    if (picture.width() < 2 || picture.height() < 2)
        return Fail(Failure::Kind::BadFile, QFileInfo(path).fileName().toStdString() + " can't be read as a picture.");
    vtkSmartPointer<vtkImageData> image = ToImageData(picture);
    image->SetSpacing(kPixel, kPixel, 1);
    return image;
}

void Compose2DImageXYPlaneTransformation(PictureSide side, vtkTransform* transform) {
    // Turns apply in the order of the calls, after what the transform already holds. For the
    // front, (x, y, 0) becomes (x, 0, y); the left then gives (0, x, y) and the right (0, -x, y).
    transform->PostMultiply();
    if (side != PictureSide::Top) transform->RotateX(90);
    if (side == PictureSide::Left) transform->RotateZ(90);
    if (side == PictureSide::Right) transform->RotateZ(-90);
}

Result<MeshFile> ReadPictureFile(const QString& path, PictureSide side) {
    const auto image = Load2DImage(path);
    if (!image) return tl::unexpected(image.error());
    const int* const size = (*image)->GetDimensions();
    const auto [columns, rows] = Resolution(size[0], size[1]);
    const auto count = static_cast<std::size_t>((columns + 1) * (rows + 1));
    const auto points = MakePoints(count);
    const auto texture = MakeArray<vtkFloatArray>(xArrayNames::Texture2DCoordinates, 2, count);
    std::vector<ml::triangle_ids> triangles;
    for (int row = 0, id = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column, ++id) {
            const double u = static_cast<double>(column) / columns, v = static_cast<double>(row) / rows;
            points->SetPoint(id, u * size[0] * kPixel, v * size[1] * kPixel, 0);
            texture->SetTuple2(id, u, v);
            // Points of the last row and column begin no cell.
            if (row == rows || column == columns) continue;
            // Ids run row by row. With 100 columns, the cell at point 0 has the triangles 0, 1,
            // 102 and 0, 102, 101.
            const long long above = id + columns + 1;
            triangles.push_back({id, id + 1, above + 1});
            triangles.push_back({id, above + 1, above});
        }
    MeshFile file;
    file.mesh = MakePolyData();
    file.mesh->SetPoints(points);
    file.mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    file.mesh->GetPointData()->SetTCoords(texture);
    vtkNew<vtkTransform> transform;
    Compose2DImageXYPlaneTransformation(side, transform);
    file.mesh->TransformPoints(transform, false);
    file.texture = *image;
    return file;
}

}  // namespace xFileUtils
