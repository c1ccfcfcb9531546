/*
 * Places the object in the world, remembers earlier places, measures it there, and sizes handles
 * and aims cameras by the result. SetTransform, AppendMatrix and RestoreTransform only work out a
 * matrix and leave the change to SetMatrix. Measurements start from the mesh in its own frame and
 * go through m_transform, while lengths given in the world come back through m_inverse, so the two
 * must stay each other's inverse. The camera methods all end in the overload that takes two
 * directions.
 */
#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/document/drawing/xRendererInterface.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/ml/parallel.h"

namespace {

// The target needs room for all values: three for a centre, six for a box. Float targets lose
// precision here and not earlier.
void Write(const xVisualObject::Out3& out, std::span<const double> values) {
    std::visit([&](auto* target) { std::copy(values.begin(), values.end(), target); }, out);
}

// A snapshot of the matrix alone, so later changes of the source don't reach it. The source must
// not be null.
vtkSmartPointer<vtkTransform> Copy(vtkTransform* source) {
    auto copy = vtkSmartPointer<vtkTransform>::New();
    source->Update();
    copy->SetMatrix(source->GetMatrix());
    return copy;
}

}  // namespace

void xVisualObject::SetTransform(vtkTransform* transform) {
    transform->Update();
    SetMatrix(transform->GetMatrix());
}

// The right-hand matrix acts on a point first. For an object turned by 90 degrees about z, a step
// of (1, 0, 0) moves it by (0, 1, 0) in the world with Before, as the step is turned too, and by
// (1, 0, 0) with After.
void xVisualObject::AppendMatrix(vtkMatrix4x4* matrix, TMatrixAppendMode mode) {
    vtkNew<vtkMatrix4x4> result;
    m_transform->Update();
    if (mode == TMatrixAppendMode::Replace)
        result->DeepCopy(matrix);
    else if (mode == TMatrixAppendMode::Before)
        vtkMatrix4x4::Multiply4x4(m_transform->GetMatrix(), matrix, result);
    else
        vtkMatrix4x4::Multiply4x4(matrix, m_transform->GetMatrix(), result);
    SetMatrix(result);
}

// `out` isn't reset: what it holds acts first, then the turn, then the move to the pivot.
// PostMultiply ensures this order, without which the move would be turned as well; `out` stays in
// that mode afterwards.
void xVisualObject::DecomposePureTransform(vtkTransform* out) const {
    out->PostMultiply();
    xMathLibrary::PureTransform(m_transform, out);
    double pivot[3];
    m_transform->TransformPoint(m.origin.data(), pivot);
    out->Translate(pivot);
}

void xVisualObject::StoreTransform(bool stack) {
    stack ? m_storedTransforms.push_back(Copy(m_transform)) : void(m_storedTransform = Copy(m_transform));
}

// Each stored place can be used once. With nothing stored the object stays where it is, and the
// single place and the stack don't affect each other.
void xVisualObject::RestoreTransform(bool stack) {
    const auto stored = !stack ? m_storedTransform : m_storedTransforms.empty() ? nullptr : m_storedTransforms.back();
    if (!stored) return;
    SetMatrix(stored->GetMatrix());
    stack ? m_storedTransforms.pop_back() : ClearStoredTransform();
}

void xVisualObject::RemoveLastStoredTransform() {
    if (!m_storedTransforms.empty()) m_storedTransforms.pop_back();
}

// Null is ignored and leaves an earlier transform in force.
void xVisualObject::SetExportTransform(vtkTransform* transform) {
    if (transform) m_exportTransform = Copy(transform);
}

void xVisualObject::SetImportTransform(vtkTransform* transform) {
    if (transform) m_importTransform = Copy(transform);
}

// A mesh without a surface gets the zero point of its own frame as pivot.
void xVisualObject::InitializeOrigin() {
    m.origin = {};
    if (m_mesh->HasPointsPolys()) m_mesh->GetCenter(m.origin.data());
}

void xVisualObject::GetCenter(const Out3& center, bool ofPoints) const {
    double middle[3];
    ofPoints ? void(std::copy_n(m_mesh->GetPointsCenter(), 3, middle)) : m_mesh->GetCenter(middle);
    m_transform->TransformPoint(middle, middle);
    Write(center, middle);
}

void xVisualObject::GetBounds(const Out3& bounds) const {
    double box[6];
    m_mesh->GetBounds(box);
    xMathLibrary::TransformBounds(box, m_transform);
    Write(bounds, box);
}

// Callers that may meet an empty mesh have to fill the output beforehand. The matrix is copied
// into a plain array first, so the parallel part only reads numbers.
void xVisualObject::GetTransformedBounds(const Out3& bounds) const {
    const auto points = m_mesh->Points();
    if (points.empty()) return;
    m_transform->Update();
    double matrix[16];
    xMathLibrary::GetMatrix(m_transform->GetMatrix(), matrix);
    constexpr double Most = std::numeric_limits<double>::max();
    using Box = std::array<double, 6>;
    // Each part starts from a box turned inside out, so its first point sets both limits and
    // merging an untouched box changes nothing. Even entries are minima, odd ones maxima.
    const Box box = ml::alg::parallel_reduce(
        static_cast<long>(points.size()), Box{Most, -Most, Most, -Most, Most, -Most},
        [&](long begin, long end, Box b) {
            for (long i = begin; i < end; ++i)
                for (int axis = 0; axis < 3; ++axis) {
                    // The matrix lies row by row: for y, the row starts at entry 4 and its shift
                    // is entry 7.
                    const double* row = matrix + 4 * axis;
                    const double v = row[0] * points[i].x + row[1] * points[i].y + row[2] * points[i].z + row[3];
                    b[2 * axis] = std::min(b[2 * axis], v);
                    b[2 * axis + 1] = std::max(b[2 * axis + 1], v);
                }
            return b;
        },
        [](Box a, const Box& b) {
            for (int i = 0; i < 6; ++i) a[i] = i % 2 ? std::max(a[i], b[i]) : std::min(a[i], b[i]);
            return a;
        });
    Write(bounds, box);
}

double xVisualObject::GetRadius() const {
    if (m.fixedWidgetRadius) return *m.fixedWidgetRadius;
    double box[6], radius = 0;
    m_mesh->GetBounds(box);
    // Each side is moved as a vector, so scale counts but place and turn don't. Sides of 10, 8 and
    // 6 at a scale of 2 become 20, 16 and 12, which gives a radius of 10.
    for (int axis = 0; axis < 3; ++axis) {
        ml::vec3d side;
        side[axis] = box[2 * axis + 1] - box[2 * axis];
        m_transform->TransformVector(side.data(), side.data());
        radius = std::max(radius, ml::length(side) / 2);
    }
    return radius;
}

/// Fitted so that handles stand clear of small parts and don't dwarf large ones.
void xVisualObject::WidgetRadiusScale(double& radius, double& scale) const {
    // Both must be fixed to skip the fit. A fixed radius alone still enters it through GetRadius.
    if (m.fixedWidgetRadius && m.fixedWidgetScale) {
        radius = *m.fixedWidgetRadius;
        scale = *m.fixedWidgetScale;
        return;
    }
    // Anything smaller counts as 5, so a part with a radius of 2 gets a scale of about 2.79 and a
    // handle radius of about 8.32. With 10 they are about 4.84 and 14.62. The handle radius never
    // falls below r.
    const double r = std::max(GetRadius(), 5.);
    scale = r < 7 ? std::max(4.52 - 23.95 * std::log(1.096 + r) / (r * r), 1.)
                  : 0.25 * std::abs(r - 6) + 5.1007 - 33.1444 * std::log(r) / (r * r) - 0.5;
    radius = std::max(r + 5.0269 - 69.5411 * std::log(r) / std::pow(r, 2.6), r);
}

double xVisualObject::WidgetCurveRadius(double length, bool own) const {
    double radius, scale;
    WidgetRadiusScale(radius, scale);
    length *= scale;
    if (!own) return length;
    // A vector with equal parts along the world's axes stands for the length, so that no single
    // axis decides when the object is scaled unevenly. Its length is never negative, hence the
    // sign is put back at the end.
    const double part = length / std::sqrt(3.);
    ml::vec3d diagonal(part, part, part);
    m_inverse->TransformVector(diagonal.data(), diagonal.data());
    return std::copysign(ml::length(diagonal), length);
}

std::array<double, 6> xVisualObject::BoundsOffset(double radius, double depth) const {
    constexpr double Most = std::numeric_limits<double>::max();
    std::array<double, 6> box{Most, -Most, Most, -Most, Most, -Most};
    for (ml::vec3d reach : {ml::vec3d(radius, 0, 0), ml::vec3d(-radius, 0, 0), ml::vec3d(0, -radius, 0),
                            ml::vec3d(0, 0, m.maxilla ? -depth : depth)}) {
        // As vectors, the reaches are turned and scaled but not shifted, so the box is relative to
        // the object's zero point. At a scale of 2, a radius of 3 in the world is 1.5 in the
        // object's frame.
        m_inverse->TransformVector(reach.data(), reach.data());
        for (int axis = 0; axis < 3; ++axis) {
            box[2 * axis] = std::min(box[2 * axis], reach[axis]);
            box[2 * axis + 1] = std::max(box[2 * axis + 1], reach[axis]);
        }
    }
    return box;
}

void xVisualObject::UpdateCameraToMeshCenter(xView* view, const double* direction, const double* viewUp,
                                             bool animate) const {
    xRendererInterface* renderer = view ? view->GetRenderer(TRenderingLayer::Scene) : nullptr;
    if (!renderer || !renderer->GetActiveCamera()) return;
    // The two directions may have any length but zero, and must not be parallel, or their cross
    // product would give no sideways axis.
    const ml::vec3d towards = ml::normalized(ml::vec3d(direction)), up = ml::normalized(ml::vec3d(viewUp));
    const ml::vec3d right = ml::normalized(ml::cross(up, towards));
    // The zeros matter for a mesh without points, for which GetTransformedBounds writes nothing.
    double box[6] = {};
    GetTransformedBounds(box);
    // The width of the box's shadow on an axis. A box of 10 by 20 by 30 measures 10 along x and
    // 0.6 * 10 + 0.8 * 20 = 22 along (0.6, 0.8, 0). The axis may point either way.
    const auto extent = [&](const ml::vec3d& axis) {
        return std::abs(axis.x) * (box[1] - box[0]) + std::abs(axis.y) * (box[3] - box[2]) +
               std::abs(axis.z) * (box[5] - box[4]);
    };
    const double half = renderer->GetActiveCamera()->GetViewAngle() / 2 * M_PI / 180;
    const double* aspect = renderer->GetAspect();
    const double depth = extent(towards) / 2 * std::tan(half);
    // The tighter side of the window decides. With half extents of 10 across and 8 up, a smaller
    // depth and an aspect of (2, 1), this is the larger of 5 and 8.
    const double scale =
        std::max(std::max(depth, extent(right) / 2) / aspect[0], std::max(depth, extent(up) / 2) / aspect[1]);
    constexpr double Margin = 1.1;
    TCameraParams camera;
    // At this distance a ball with the radius `scale` just touches the cone of view: 8 at a half
    // angle of 15 degrees gives about 30.9. The margin goes to the parallel scale only.
    camera.distance = scale / std::sin(half);
    camera.parallelScale = scale * Margin;
    for (int i = 0; i < 3; ++i) {
        // Steps back from the middle of the box against the line of sight.
        camera.position[i] = (box[2 * i] + box[2 * i + 1]) / 2 - camera.distance * towards[i];
        camera.direction[i] = towards[i];
        camera.viewUp[i] = up[i];
    }
    view->UpdateCamera(camera, animate, true);
}

namespace {

struct Side {
    double direction[3], viewUp[3];
};

// The orientation's value is the index, so the table must keep the order of the enum. Directions
// are those in which the camera looks: Front looks along +y. Top and Bottom look along z and
// therefore take y as upward.
const Side& GetSide(TViewOrientation orientation) {
    static constexpr Side Sides[] = {{{0, 1, 0}, {0, 0, 1}}, {{0, -1, 0}, {0, 0, 1}}, {{-1, 0, 0}, {0, 0, 1}},
                                     {{1, 0, 0}, {0, 0, 1}}, {{0, 0, -1}, {0, 1, 0}}, {{0, 0, 1}, {0, 1, 0}}};
    return Sides[static_cast<int>(orientation)];
}

}  // namespace

void xVisualObject::UpdateCameraToMeshCenter(xView* view, TViewOrientation orientation, bool animate) const {
    const Side& side = GetSide(orientation);
    UpdateCameraToMeshCenter(view, side.direction, side.viewUp, animate);
}

// The side is chosen in the picture's own frame and then turned with it, so the camera faces the
// picture however it stands. Types without a side of their own are seen from the front.
void xVisualObject::UpdateCameraToImageCenter(xView* view, bool animate) const {
    const Side& side = GetSide(m.type == TCADObjectType::TopPicture     ? TViewOrientation::Top
                               : m.type == TCADObjectType::LeftPicture  ? TViewOrientation::Left
                               : m.type == TCADObjectType::RightPicture ? TViewOrientation::Right
                                                                        : TViewOrientation::Front);
    double direction[3], viewUp[3];
    m_transform->TransformNormal(side.direction, direction);
    m_transform->TransformNormal(side.viewUp, viewUp);
    UpdateCameraToMeshCenter(view, direction, viewUp, animate);
}

// The new direction is stored before observers are told, so they can read it from the object. Its
// length is kept as given; null changes nothing and tells nobody.
void xVisualObject::SetUndercutDirection(const double* direction) {
    if (!direction) return;
    std::copy_n(direction, 3, m.undercutDirection.begin());
    Notify<std::function<void(TUndercutDirectionChangeEvent)>>(TUndercutDirectionChangeEvent::Changed);
}

// Takes the object's own z axis as it points in the world, with unit length. For an object turned
// by 90 degrees about x this is (0, -1, 0).
void xVisualObject::InitializeUndercutDirection() {
    const double z[3] = {0, 0, 1};
    m_transform->TransformNormal(z, m.undercutDirection.data());
}

// Goes back to the direction stored last and drops it from the stack; with an empty stack the
// present one stays.
void xVisualObject::RestoreUndercutDirection() {
    if (m_storedUndercutDirections.empty()) return;
    m.undercutDirection = m_storedUndercutDirections.back();
    m_storedUndercutDirections.pop_back();
}

// Null leaves the origin as it was, whether set or not.
void xVisualObject::SetUndercutOrigin(const double* origin) {
    if (origin) std::copy_n(origin, 3, m.undercutOrigin.emplace().begin());
}
