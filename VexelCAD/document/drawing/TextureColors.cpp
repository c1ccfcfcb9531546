/*
 * Colours the points of a mesh in bytes, either by looking them up in a texture or by blending
 * colours that another mesh already has. Texture checks once that picture and coordinates fit
 * together and tests as false if they don't. FromTexture reads one pixel for each point and then
 * repaints the open boundary; Transfer finds the nearest place on the source surface and blends
 * the values at that triangle's corners. The loops over points run in parallel, each turn writing
 * only its own tuple, so ReplaceBoundary has to wait until the loop is done.
 */
#include "VexelCAD/document/drawing/TextureColors.h"

#include <vtkImageData.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace {

using Color = std::array<double, 4>;

vtkSmartPointer<vtkUnsignedCharArray> MakeColors(int components, vtkIdType points) {
    auto colors = vtkSmartPointer<vtkUnsignedCharArray>::New();
    colors->SetName(xArrayNames::Colors);
    colors->SetNumberOfComponents(components);
    colors->SetNumberOfTuples(points);
    return colors;
}

/// A texture, or nothing when picture and coordinates don't make one.
class Texture {
public:
    Texture(xPolyData& mesh, vtkImageData* image) {
        vtkDataArray* const places = mesh.GetPointData()->GetArray(xArrayNames::Texture2DCoordinates);
        if (!image || !places || places->GetNumberOfComponents() != 2 ||
            places->GetNumberOfTuples() != mesh.GetNumberOfPoints() || image->GetNumberOfPoints() == 0 ||
            image->GetScalarType() != VTK_UNSIGNED_CHAR || image->GetNumberOfScalarComponents() < 3)
            return;
        m_places = places;
        m_components = image->GetNumberOfScalarComponents();
        image->GetDimensions(m_size.data());
        m_pixels = static_cast<const unsigned char*>(image->GetScalarPointer());
    }
    // The places are set only after all checks have passed, so they stand for the other fields
    // too. PlaceOf and At need this to be true, since the pointers are null otherwise.
    explicit operator bool() const { return m_places; }

    std::array<double, 2> PlaceOf(long long point) const {
        return {m_places->GetComponent(point, 0), m_places->GetComponent(point, 1)};
    }
    Color At(const std::array<double, 2>& place) const {
        // Rows follow each other from the place 0 upwards. In a picture of 4 by 3 pixels with
        // three components, the place (1, 0.5) is column 3 of row 1, so pixel 7, which begins at
        // byte 21.
        const unsigned char* const pixel =
            m_pixels + m_components * (Nearest(place[0], m_size[0]) + m_size[0] * Nearest(place[1], m_size[1]));
        return {double(pixel[0]), double(pixel[1]), double(pixel[2]), 255};
    }

private:
    /// Pictures repeat beyond their edges, as they do on the screen.
    static long long Nearest(double place, int count) {
        // Rounding a value that isn't finite gives no usable index.
        if (!std::isfinite(place)) return 0;
        // 1.25 becomes 0.25 and -0.25 becomes 0.75. Exactly 1 is left alone, so it means the last
        // pixel and not the first one again.
        if (place < 0 || place > 1) place -= std::floor(place);
        return std::lround(place * (count - 1));
    }

    vtkDataArray* m_places = nullptr;
    const unsigned char* m_pixels = nullptr;
    std::array<int, 3> m_size{};
    int m_components = 0;
};

/// How much of each corner a point inside of a triangle has.
std::array<double, 3> Shares(const ml::vec3f& p, const ml::vec3f& a, const ml::vec3f& b, const ml::vec3f& c) {
    const ml::vec3d ab(b - a), ac(c - a), ap(p - a);
    const double d00 = ml::dot(ab, ab), d01 = ml::dot(ab, ac), d11 = ml::dot(ac, ac);
    const double area = d00 * d11 - d01 * d01;
    // The squared area of a triangle without extent is 0 and can't be divided by; its first corner
    // then counts alone.
    if (area <= 0) return {1, 0, 0};
    const double v = std::clamp((d11 * ml::dot(ap, ab) - d01 * ml::dot(ap, ac)) / area, 0., 1.);
    // The limit of 1 - v keeps the first share from going below 0 when the point lies slightly
    // outside through rounding. For corners (0, 0), (2, 0), (0, 2) and the point (1, 0.5) the
    // shares are 0.25, 0.5 and 0.25.
    const double w = std::clamp((d00 * ml::dot(ap, ac) - d01 * ml::dot(ap, ab)) / area, 0., 1. - v);
    return {1 - v - w, v, w};
}

// Expects three components for each point. Colours are read from inner points and written to
// boundary points only, so the order of the points doesn't matter.
void ReplaceBoundary(xPolyData& mesh, vtkUnsignedCharArray& colors) {
    const auto around = mesh.point_poly_connectivity();
    std::vector<unsigned char> onBoundary(static_cast<std::size_t>(mesh.GetNumberOfPoints()));
    for (const auto& [a, b] : ml::topology::compute_boundary_edges(mesh.Triangles(), *around))
        onBoundary[a] = onBoundary[b] = 1;
    if (std::ranges::count(onBoundary, 1) == 0) return;
    const auto neighbours = mesh.point_point_connectivity();
    const auto inside = [&](int point) -> std::optional<int> {
        for (const int next : (*neighbours)[point])
            if (!onBoundary[next]) return next;
        return {};
    };
    for (int point = 0; point < neighbours->size(); ++point) {
        if (!onBoundary[point]) continue;
        // An inner neighbour is preferred, then an inner neighbour of a neighbour, as at a corner
        // whose neighbours all lie on the boundary. A point with neither keeps its colour.
        std::optional<int> from = inside(point);
        for (const int next : (*neighbours)[point])
            if (!from) from = inside(next);
        if (from) std::copy_n(colors.GetPointer(3 * *from), 3, colors.GetPointer(3 * point));
    }
}

}  // namespace

vtkSmartPointer<vtkUnsignedCharArray> TextureColors::FromTexture(xPolyData& mesh, vtkImageData* image) {
    const Texture texture(mesh, image);
    if (!texture) return nullptr;
    auto colors = MakeColors(3, mesh.GetNumberOfPoints());
    ml::alg::parallel_for(static_cast<long>(mesh.GetNumberOfPoints()), [&](long i) {
        const Color color = texture.At(texture.PlaceOf(i));
        for (int k = 0; k < 3; ++k) colors->GetPointer(3 * i)[k] = static_cast<unsigned char>(color[k]);
    });
    ReplaceBoundary(mesh, *colors);
    return colors;
}

void TextureColors::TakeFromTexture(xPolyData& mesh, vtkImageData* texture) {
    vtkPointData* const data = mesh.GetPointData();
    // Without a usable texture an existing colour array stays as it is, but the coordinates go
    // either way. They must go last, because FromTexture reads them.
    if (const auto colors = FromTexture(mesh, texture)) data->AddArray(colors);
    data->RemoveArray(xArrayNames::Texture2DCoordinates);
}

vtkSmartPointer<vtkUnsignedCharArray> TextureColors::Transfer(xPolyData& from, vtkImageData* image, xPolyData& to) {
    const Texture texture(from, image);
    auto* const own = vtkUnsignedCharArray::SafeDownCast(from.GetPointData()->GetArray(xArrayNames::Colors));
    const bool hasOwn = own && own->GetNumberOfTuples() == from.GetNumberOfPoints() && own->GetNumberOfComponents() > 2;
    if ((!texture && !hasOwn) || !from.HasPointsPolys()) return nullptr;
    // A texture takes precedence over the mesh's own colours and gives no alpha; own colours keep
    // a fourth component if they have one.
    const int components = texture ? 3 : std::min(own->GetNumberOfComponents(), 4);
    auto colors = MakeColors(components, to.GetNumberOfPoints());
    const auto tree = from.polygon_tree();
    const auto points = from.Points(), targets = to.Points();
    const auto triangles = from.Triangles();
    ml::alg::parallel_for(static_cast<long>(targets.size()), [&](long i) {
        const ml::rtree::closest_point nearest = tree->closest(targets[i]);
        // A negative id would index before the first triangle.
        const auto& corners = triangles[std::max(nearest.id, 0)];
        const auto shares = Shares(nearest.point, points[corners[0]], points[corners[1]], points[corners[2]]);
        Color color{};
        std::array<double, 2> place{};
        for (std::size_t corner = 0; corner < 3; ++corner) {
            if (texture)
                for (std::size_t k = 0; k < 2; ++k) place[k] += shares[corner] * texture.PlaceOf(corners[corner])[k];
            else
                for (int k = 0; k < components; ++k) color[k] += shares[corner] * own->GetComponent(corners[corner], k);
        }
        if (texture) color = texture.At(place);
        // Blends are fractions and need rounding: halves of 100 and 101 make 100.5, stored as 101.
        for (int k = 0; k < components; ++k)
            colors->GetPointer(components * i)[k] = static_cast<unsigned char>(std::lround(color[k]));
    });
    return colors;
}
