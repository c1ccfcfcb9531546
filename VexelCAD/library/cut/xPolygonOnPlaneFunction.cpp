/*
 * Measures places against a closed polygon in the plane's own frame, where the corners are
 * flattened to z = 0. SetPolygon fills the corners, the box, the tree of sides and the matrix,
 * which the distance queries, the sampled image and the prism then read, so it comes first; an
 * image made before it isn't renewed. Queries in world coordinates go through ToPlane, whereas the
 * image samples places that are in the frame already.
 */
#include "VexelCAD/library/cut/xPolygonOnPlaneFunction.h"

#include <vtkImageData.h>
#include <vtkMatrix4x4.h>
#include <vtkObjectFactory.h>
#include <vtkTransform.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/curves/shape/CurveOffset.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

vtkStandardNewMacro(xPolygonOnPlaneFunction);

xPolygonOnPlaneFunction::xPolygonOnPlaneFunction()
    : m_polygon(vtkSmartPointer<vtkPoints>::New()),
      m_transform(vtkSmartPointer<vtkTransform>::New()),
      m_scalarType(VTK_FLOAT) {
    vtkMatrix4x4::Identity(m_matrix);
}
xPolygonOnPlaneFunction::~xPolygonOnPlaneFunction() = default;

vtkAbstractTransform* xPolygonOnPlaneFunction::GetTransform() const {
    return m_transform;
}

template <class T>
void xPolygonOnPlaneFunction::SetPolygon(vtkPoints* points, T* origin, T* normal, bool keepHeights, T offset) {
    m_polygon->Reset();
    xMeshLibrary::CopyPoints(points, m_polygon);
    // Without an origin and a normal the transform stays the identity, so the steps below work the
    // same for points that are in the plane already.
    m_transform->Identity();
    if (origin && normal) {
        // With PostMultiply each further step acts after those before it: first the origin moves
        // to 0, then the normal is turned onto z. The other way round the origin wouldn't end up
        // at 0.
        m_transform->PostMultiply();
        m_transform->Translate(-origin[0], -origin[1], -origin[2]);
        const T up[] = {0, 0, 1};
        xMathLibrary::Vector2VectorTransformation(normal, up, m_transform.Get());
        xMeshLibrary::TransformPoints(m_polygon, m_transform, false);
        xMeshLibrary::RemoveLastPointIfDuplicated(m_polygon);
        xMeshLibrary::CheckPointsOrientationAndShift({m_polygon}, nullptr, nullptr, nullptr, false, true, true, true);
    }
    // A negative offset runs through here too. The offset may leave no points at all, hence the
    // check before the orientation is set again.
    if (std::abs(offset) > std::numeric_limits<T>::epsilon()) {
        constexpr float Scale = 10000, Clean = 0.001f;
        xMeshLibrary::CurveOffset(m_polygon, nullptr, static_cast<float>(offset), Scale, Clean);
        if (m_polygon->GetNumberOfPoints() > 0)
            xMeshLibrary::CheckPointsOrientationAndShift({m_polygon}, nullptr, nullptr, nullptr, false, true, true,
                                                         true);
    }
    // ToPlane multiplies by this plain copy. GetMatrix of the transform runs its Update, which
    // threads that ask at the same time mustn't share.
    vtkMatrix4x4::DeepCopy(m_matrix, m_transform->GetMatrix());

    const auto corners = ml::vtk::range::points(m_polygon);
    m_heights.clear();
    // The corners are references into the memory of m_polygon, so this flattens the polygon
    // itself. The height has to be saved before z is cleared. Without `keepHeights` the list stays
    // empty, and that is how GeneratePolygonSDF knows to sample distances.
    for (ml::vec3f& p : corners) {
        if (keepHeights) m_heights.push_back(p.z);
        p.z = 0;
    }
    // The coordinates were written past VTK's setters, so the change has to be announced by hand.
    m_polygon->Modified();
    m_corners.assign(corners.begin(), corners.end());
    m_box = {};
    std::vector<std::array<int, 2>> sides;
    const int count = static_cast<int>(m_corners.size());
    for (int i = 0; i < count; ++i) {
        // Side i starts at corner i, and the last one leads back to the first: of four corners
        // side 3 is {3, 0}. Height relies on this numbering to find the two corners of a side.
        sides.push_back({i, (i + 1) % count});
        m_box.add(m_corners[i]);
    }
    m_tree = ml::rtree::segments(m_corners, sides);
    Modified();
}
template void xPolygonOnPlaneFunction::SetPolygon(vtkPoints*, float*, float*, bool, float);
template void xPolygonOnPlaneFunction::SetPolygon(vtkPoints*, double*, double*, bool, double);

// Dropping z after the transform makes the distance independent of the height above the plane. The
// fourth coordinate isn't needed, as moving and turning leave it at 1.
ml::vec3d xPolygonOnPlaneFunction::ToPlane(const double* point) const {
    const double in[] = {point[0], point[1], point[2], 1};
    double out[4];
    vtkMatrix4x4::MultiplyPoint(m_matrix, in, out);
    return {out[0], out[1], 0};
}

// Counts how often the polygon winds round the place, so either orientation works and a part that
// is wound twice is still inside. For the square (0,0), (2,0), (2,2), (0,2) and the place (1,1),
// the side going up at x = 2 gives 1 and the one going down at x = 0 gives nothing, so the sum is
// 1.
bool xPolygonOnPlaneFunction::IsInside(const ml::vec3d& place) const {
    if (place.x < m_box.min.x || place.x > m_box.max.x || place.y < m_box.min.y || place.y > m_box.max.y) return false;
    int turns = 0;
    const std::size_t count = m_corners.size();
    for (std::size_t i = 0, last = count - 1; i < count; last = i++) {
        const ml::vec3f &a = m_corners[last], &b = m_corners[i];
        // A corner level with the place counts as below it. So a line through a corner isn't
        // counted twice, and level sides drop out.
        if ((a.y <= place.y) == (b.y <= place.y)) continue;
        const double side = (double(b.x) - a.x) * (place.y - a.y) - (place.x - a.x) * (double(b.y) - a.y);
        if (b.y > a.y && side > 0) ++turns;
        if (b.y < a.y && side < 0) --turns;
    }
    return turns != 0;
}

// The tree yields the squared distance to the nearest side, without a sign; that comes from the
// winding. There must be at least one side, so callers check for corners first.
double xPolygonOnPlaneFunction::Distance(const ml::vec3d& place) const {
    const double distance = std::sqrt(m_tree.closest(ml::vec3f(place)).distance2);
    return IsInside(place) ? -distance : distance;
}

// Takes the height from the nearest spot of the outline, in proportion between the two corners of
// its side: with heights 1 and 3, a quarter of the way along gives 1.5. Needs one stored height
// for each corner.
double xPolygonOnPlaneFunction::Height(const ml::vec3d& place) const {
    const auto nearest = m_tree.closest(ml::vec3f(place));
    const std::size_t a = std::max(nearest.id, 0), b = (a + 1) % m_corners.size();
    const float length = distance(m_corners[a], m_corners[b]);
    // Two equal corners in a row make a side without length, which must not be divided by.
    const float t = length > 0 ? distance(m_corners[a], nearest.point) / length : 0;
    return m_heights[a] + (m_heights[b] - m_heights[a]) * t;
}

double xPolygonOnPlaneFunction::EvaluateFunction(double point[3]) {
    return m_corners.empty() ? 0 : Distance(ToPlane(point));
}

void xPolygonOnPlaneFunction::EvaluateGradient(double*, double*) {}

bool xPolygonOnPlaneFunction::IsPointInside(const double* point) const {
    return !m_corners.empty() && IsInside(ToPlane(point));
}

namespace {

// Converting a double that doesn't fit an integer type is undefined, so it is clamped first: as
// unsigned char -3.2 becomes 0 and 300.7 becomes 255. Fractions are cut off.
template <class T, class Sample>
void Fill(T* values, long count, Sample&& sample) {
    ml::alg::parallel_for(
        count,
        [&](long i) {
            const double value = sample(i);
            if constexpr (std::is_integral_v<T>)
                values[i] = static_cast<T>(std::clamp(value, static_cast<double>(std::numeric_limits<T>::lowest()),
                                                      static_cast<double>(std::numeric_limits<T>::max())));
            else
                values[i] = static_cast<T>(value);
        },
        64);
}

}  // namespace

void xPolygonOnPlaneFunction::GeneratePolygonSDF(double margin, double spacing) {
    // Made before the checks, so that after a call with no polygon or no valid spacing the image
    // is empty rather than null or the former one.
    m_image = vtkSmartPointer<vtkImageData>::New();
    if (m_corners.empty() || !(spacing > 0)) return;
    const double border = 3 * spacing + margin;
    const ml::vec3d low = ml::vec3d(m_box.min) - ml::vec3d(border, border, 0), size(m_box.max - m_box.min);
    // For a polygon 10 wide, a margin of 1 and a spacing of 0.5 the border is 2.5, which makes (10
    // + 5) / 0.5 = 30 samples in a row.
    const long width = std::lround(std::ceil((size.x + 2 * border) / spacing)),
               height = std::lround(std::ceil((size.y + 2 * border) / spacing));
    m_image->SetOrigin(low.x, low.y, 0);
    m_image->SetSpacing(spacing, spacing, spacing);
    m_image->SetDimensions(static_cast<int>(width), static_cast<int>(height), 1);
    m_image->AllocateScalars(m_scalarType, 1);
    // x runs fastest, as in VTK's images: with a width of 30, sample 32 is column 2 of row 1.
    const auto sample = [&](long i) {
        const ml::vec3d place = low + spacing * ml::vec3d(double(i % width), double(i / width), 0);
        return m_heights.empty() ? Distance(place) : Height(place);
    };
    switch (m_scalarType) {
        vtkTemplateMacro(Fill(static_cast<VTK_TT*>(m_image->GetScalarPointer()), width * height, sample));
    }
}

void xPolygonOnPlaneFunction::GetCutMesh(xPolyData* result, const float* center, float height, bool capped) const {
    const long long count = static_cast<long long>(m_corners.size());
    if (count < 3) return;
    const double from[] = {center[0], center[1], center[2], 1};
    double place[4];
    // Only the height of the centre is used; across the plane the prism stays where the polygon
    // is.
    vtkMatrix4x4::MultiplyPoint(m_matrix, from, place);

    vtkNew<vtkPoints> points;
    ml::vec3d middle;
    for (const float z : {-height / 2, height / 2})
        for (const ml::vec3f& p : m_corners) points->InsertNextPoint(p.x, p.y, place[2] + z);
    for (const ml::vec3f& p : m_corners) middle += ml::vec3d(p) / double(count);
    std::vector<ml::triangle_ids> triangles;
    // Points 0 to count - 1 are the lower ring, the next count the upper one, and then come the
    // two middles: 8 and 9 for four corners. A side runs from i to j where the cap runs from j to
    // i, so all triangles face the same way.
    for (long long i = 0, j = count - 1; i < count; j = i++) {
        triangles.push_back({count + i, i, j});
        triangles.push_back({count + j, count + i, j});
        if (!capped) continue;
        triangles.push_back({2 * count, j, i});
        triangles.push_back({2 * count + 1, count + i, count + j});
    }
    if (capped)
        for (const float z : {-height / 2, height / 2}) points->InsertNextPoint(middle.x, middle.y, place[2] + z);
    // Built in the frame of the plane, the prism goes back to the world: the flag is true here and
    // false in SetPolygon.
    xMeshLibrary::TransformPoints(points, m_transform, true);
    result->InitializeMesh();
    result->SetPoints(points);
    result->SetPolys(ml::vtk::memory::make_polys(triangles));
}
