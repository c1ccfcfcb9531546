#include "VexelCAD/library/math/Transforms.h"

#include <vtkMath.h>
#include <vtkTransform.h>

#include <Eigen/LU>
#include <Eigen/SVD>

#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/ml/vec3.h"

namespace xMathLibrary {

decltype(OnVector2VectorMatrix) OnVector2VectorMatrix;
decltype(OnVectors2VectorsMatrix) OnVectors2VectorsMatrix;

namespace {

template <class T>
using vec = ml::vec3<T>;
template <class T>
constexpr T Opposite = static_cast<T>(3.141592653589793 - 1e-5);

template <class T>
void Turn(vtkTransform* transform, T radians, const vec<T>& axis) {
    transform->RotateWXYZ(vtkMath::DegreesFromRadians(radians), axis.x, axis.y, axis.z);
}

/// A direction at a right angle to `s`.
template <class T>
vec<T> AnyNormal(const vec<T>& s) {
    vec<T> other = s;
    if (s.x == 0)
        other.x = T(0.5);
    else if (s.y == 0)
        other.y = T(0.5);
    else if (s.z == 0)
        other.z = T(0.5);
    else
        other.x -= T(0.5);
    return normalized(cross(s, normalized(other)));
}

template <class U, class Change>
void ChangeMatrix(U* matrix, Change&& change) {
    vtkNew<vtkMatrix4x4> before;
    SetMatrix(matrix, before);
    vtkNew<vtkTransform> transform;
    transform->SetMatrix(before);
    transform->PostMultiply();
    change(transform);
    GetMatrix(transform->GetMatrix(), matrix);
}

}  // namespace

template <class T>
void GetMatrix(vtkMatrix4x4* matrix, T* array) {
    std::copy_n(matrix->GetData(), 16, array);
}

template <class T>
void SetMatrix(const T* array, vtkMatrix4x4* matrix) {
    std::copy_n(array, 16, matrix->GetData());
    matrix->Modified();
}

bool IsIdentity(vtkMatrix4x4* matrix) {
    return IsIdentity(matrix, std::numeric_limits<double>::epsilon());
}

bool IsIdentity(vtkMatrix4x4* matrix, double tolerance) {
    vtkNew<vtkMatrix4x4> identity;
    return AreMatricesEqual(matrix, identity, tolerance);
}

bool AreMatricesEqual(vtkMatrix4x4* a, vtkMatrix4x4* b, double tolerance) {
    return std::equal(a->GetData(), a->GetData() + 16, b->GetData(),
                      [&](double x, double y) { return !(std::abs(x - y) > tolerance); });
}

void DecomposeAffineMatrix(vtkMatrix4x4* matrix, vtkMatrix4x4* scale, vtkMatrix4x4* rotation,
                           vtkMatrix4x4* translation) {
    using block = Eigen::Matrix<double, 3, 3, Eigen::RowMajor>;
    block a;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) a(row, column) = matrix->GetElement(row, column);
    const Eigen::Vector3d shift(matrix->GetElement(0, 3), matrix->GetElement(1, 3), matrix->GetElement(2, 3));
    const Eigen::JacobiSVD<block> svd(a, Eigen::ComputeFullU | Eigen::ComputeFullV);
    block u = svd.matrixU();
    // A reflection becomes a rotation by turning round the direction that is scaled most.
    if ((u * svd.matrixV().transpose()).determinant() < 0) u.col(0) *= -1;
    const block turned = u * svd.matrixV().transpose();
    for (vtkMatrix4x4* output : {scale, rotation, translation}) output->Identity();
    for (int i = 0; i < 3; ++i) {
        scale->SetElement(i, i, a.col(i).norm());
        translation->SetElement(i, 3, shift[i]);
        for (int column = 0; column < 3; ++column) rotation->SetElement(i, column, turned(i, column));
    }
}

template <class T>
vtkQuaternion<T> GetQuaternionFromMatrix4x4(vtkMatrix4x4* matrix) {
    T a[3][3], n[4][4], vectors[4][4], values[4];
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) a[row][column] = static_cast<T>(matrix->GetElement(row, column));
    n[0][0] = a[0][0] + a[1][1] + a[2][2];
    n[1][1] = a[0][0] - a[1][1] - a[2][2];
    n[2][2] = -a[0][0] + a[1][1] - a[2][2];
    n[3][3] = -a[0][0] - a[1][1] + a[2][2];
    n[0][1] = n[1][0] = a[2][1] - a[1][2];
    n[0][2] = n[2][0] = a[0][2] - a[2][0];
    n[0][3] = n[3][0] = a[1][0] - a[0][1];
    n[1][2] = n[2][1] = a[1][0] + a[0][1];
    n[1][3] = n[3][1] = a[0][2] + a[2][0];
    n[2][3] = n[3][2] = a[2][1] + a[1][2];
    T* rows[4] = {n[0], n[1], n[2], n[3]};
    T* columns[4] = {vectors[0], vectors[1], vectors[2], vectors[3]};
    vtkMath::JacobiN(rows, 4, values, columns);
    return {vectors[0][0], vectors[1][0], vectors[2][0], vectors[3][0]};
}

template <class T>
void Vector2VectorTransformation(const T* source, const T* target, vtkTransform* transform) {
    const T angle = AngleBetweenVectors(source, target);
    const vec<T> s(source);
    if (angle > Opposite<T>)
        Turn(transform, angle, AnyNormal(s));
    else if (angle > std::numeric_limits<T>::epsilon())
        Turn(transform, angle, normalized(cross(s, vec<T>(target))));
}

template <class T>
void Vector2VectorTransformation(const T* source, const T* target, const T* fallbackAxis, vtkTransform* transform) {
    if (AngleBetweenVectors(source, target) > Opposite<T>)
        transform->RotateWXYZ(180, fallbackAxis[0], fallbackAxis[1], fallbackAxis[2]);
    else
        Vector2VectorTransformation(source, target, transform);
}

template <class T, class U>
void Vector2VectorMatrix(const T* source, const T* target, U* matrix) {
    if (OnVector2VectorMatrix)
        OnVector2VectorMatrix(Vector2VectorArguments<T, U>{source, target, matrix});
    else
        Vector2VectorMatrixImpl(source, target, matrix);
}

template <class T, class U>
void Vector2VectorMatrixImpl(const T* source, const T* target, U* matrix) {
    ChangeMatrix(matrix, [&](vtkTransform* t) { Vector2VectorTransformation(source, target, t); });
}

template <class T>
void Vectors2VectorsTransformation(const T* sourcePrimary, const T* sourceSecondary, const T* targetPrimary,
                                   const T* targetSecondary, vtkTransform* transform) {
    transform->PostMultiply();
    Vector2VectorTransformation(sourcePrimary, targetPrimary, transform);
    vec<T> secondary;
    transform->TransformVector(sourceSecondary, secondary.data());
    Vector2VectorTransformation(secondary.data(), targetSecondary, targetPrimary, transform);
}

template <class T>
vtkQuaternion<T> Vectors2VectorsTransformation(const T* sourcePrimary, const T* sourceSecondary, const T* targetPrimary,
                                               const T* targetSecondary) {
    vtkNew<vtkTransform> transform;
    Vectors2VectorsTransformation(sourcePrimary, sourceSecondary, targetPrimary, targetSecondary,
                                  transform.GetPointer());
    return GetQuaternionFromMatrix4x4<T>(transform->GetMatrix());
}

template <class T, class U>
void Vectors2VectorsMatrix(const T* sourcePrimary, const T* sourceSecondary, const T* targetPrimary,
                           const T* targetSecondary, U* matrix) {
    if (OnVectors2VectorsMatrix)
        OnVectors2VectorsMatrix(
            Vectors2VectorsArguments<T, U>{sourcePrimary, sourceSecondary, targetPrimary, targetSecondary, matrix});
    else
        Vectors2VectorsMatrixImpl(sourcePrimary, sourceSecondary, targetPrimary, targetSecondary, matrix);
}

template <class T, class U>
void Vectors2VectorsMatrixImpl(const T* sourcePrimary, const T* sourceSecondary, const T* targetPrimary,
                               const T* targetSecondary, U* matrix) {
    ChangeMatrix(matrix, [&](vtkTransform* t) {
        Vectors2VectorsTransformation(sourcePrimary, sourceSecondary, targetPrimary, targetSecondary, t);
    });
}

void AlingZXAxes(vtkTransform* transform, const double* zTarget, const double* xTarget) {
    const double z[] = {0, 0, 1}, x[] = {1, 0, 0};
    transform->PostMultiply();
    Vector2VectorTransformation(z, zTarget, transform);
    double turned[3];
    transform->TransformNormal(x, turned);
    Vector2VectorTransformation(turned, xTarget, zTarget, transform);
}

template <class T>
void PointAxis2ZeroZTransformation(const T* point, const T* axis, vtkTransform* transform) {
    const T z[] = {0, 0, 1};
    transform->PostMultiply();
    Vector2VectorTransformation(axis, z, transform);
    transform->PreMultiply();
    transform->Translate(-point[0], -point[1], -point[2]);
}

void PureTransform(vtkTransform* source, vtkTransform* output) {
    const double z[] = {0, 0, 1}, x[] = {1, 0, 0};
    double zTarget[3], xTarget[3];
    source->TransformNormal(z, zTarget);
    source->TransformNormal(x, xTarget);
    AlingZXAxes(output, zTarget, xTarget);
}

void PureTransform(vtkTransform* first, vtkTransform* second, vtkTransform* output) {
    const float x[] = {1, 0, 0}, z[] = {0, 0, 1};
    vtkNew<vtkTransform> a, b;
    PureTransform(first, a.GetPointer());
    PureTransform(second, b.GetPointer());
    float ax[3], az[3], bx[3], bz[3], turned[3];
    a->TransformNormal(x, ax);
    a->TransformNormal(z, az);
    b->TransformNormal(x, bx);
    b->TransformNormal(z, bz);
    output->PostMultiply();
    Vector2VectorTransformation(ax, bx, output);
    output->TransformNormal(az, turned);
    Vector2VectorTransformation(turned, bz, bx, output);
}

void World2ZeroWorldTransform(vtkTransform* source, vtkTransform* output) {
    vtkNew<vtkMatrix4x4> inverse;
    for (int axis = 0; axis < 3; ++axis) {
        double direction[3]{}, turned[3];
        direction[axis] = 1;
        source->TransformNormal(direction, turned);
        for (int i = 0; i < 3; ++i) inverse->SetElement(axis, i, turned[i]);
    }
    const auto q = GetQuaternionFromMatrix4x4<double>(inverse);
    const ml::vec3d v(q.GetX(), q.GetY(), q.GetZ());
    if (length(v) > 0) Turn(output, 2 * std::atan2(length(v), q.GetW()), normalized(v));
}

void MirrorTransform(vtkTransform* planeFrame, vtkTransform* output) {
    const float z[] = {0, 0, 1}, zero[] = {0, 0, 0};
    float n[3], p[3];
    planeFrame->TransformNormal(z, n);
    planeFrame->TransformPoint(zero, p);
    vtkNew<vtkMatrix4x4> reflection;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            reflection->SetElement(row, column, (row == column ? 1.f : 0.f) - 2 * n[row] * n[column]);
    vtkNew<vtkTransform> mirror;
    mirror->PostMultiply();
    mirror->Translate(-p[0], -p[1], -p[2]);
    mirror->Concatenate(reflection);
    mirror->Translate(p[0], p[1], p[2]);
    output->SetMatrix(mirror->GetMatrix());
}

void SwapTransform(vtkTransform* a, vtkTransform* b) {
    vtkNew<vtkMatrix4x4> first;
    first->DeepCopy(a->GetMatrix());
    a->SetMatrix(b->GetMatrix());
    b->SetMatrix(first);
}

void TransformBounds(const std::variant<double*, float*>& bounds, vtkTransform* transform) {
    std::visit(
        [&](auto* b) {
            using T = std::remove_pointer_t<decltype(b)>;
            const T low[] = {b[0], b[2], b[4]}, high[] = {b[1], b[3], b[5]};
            T p[3], q[3];
            transform->TransformPoint(low, p);
            transform->TransformPoint(high, q);
            for (int axis = 0; axis < 3; ++axis) {
                b[2 * axis] = std::min(p[axis], q[axis]);
                b[2 * axis + 1] = std::max(p[axis], q[axis]);
            }
        },
        bounds);
}

#define INSTANTIATE(T)                                                                                  \
    template void GetMatrix(vtkMatrix4x4*, T*);                                                         \
    template void SetMatrix(const T*, vtkMatrix4x4*);                                                   \
    template vtkQuaternion<T> GetQuaternionFromMatrix4x4(vtkMatrix4x4*);                                \
    template void Vector2VectorTransformation(const T*, const T*, vtkTransform*);                       \
    template void Vector2VectorTransformation(const T*, const T*, const T*, vtkTransform*);             \
    template void Vectors2VectorsTransformation(const T*, const T*, const T*, const T*, vtkTransform*); \
    template vtkQuaternion<T> Vectors2VectorsTransformation(const T*, const T*, const T*, const T*);    \
    template void PointAxis2ZeroZTransformation(const T*, const T*, vtkTransform*)
#define INSTANTIATE_PAIR(T, U)                                                       \
    template void Vector2VectorMatrix(const T*, const T*, U*);                       \
    template void Vector2VectorMatrixImpl(const T*, const T*, U*);                   \
    template void Vectors2VectorsMatrix(const T*, const T*, const T*, const T*, U*); \
    template void Vectors2VectorsMatrixImpl(const T*, const T*, const T*, const T*, U*)
INSTANTIATE(float);
INSTANTIATE(double);
INSTANTIATE_PAIR(float, float);
INSTANTIATE_PAIR(float, double);
INSTANTIATE_PAIR(double, float);
INSTANTIATE_PAIR(double, double);
#undef INSTANTIATE
#undef INSTANTIATE_PAIR

}  // namespace xMathLibrary
