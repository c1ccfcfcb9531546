#pragma once

#include <vtkQuaternion.h>

#include <functional>
#include <variant>

class vtkMatrix4x4;
class vtkTransform;

/// Rigid and affine transforms. Matrices as arrays hold 16 values row by row. Nothing here resets its target: steps
/// are added to what it holds, in its current order of multiplication unless said otherwise. For float and double.
namespace xMathLibrary {

template <class T>
void GetMatrix(vtkMatrix4x4* matrix, T* array);
template <class T>
void SetMatrix(const T* array, vtkMatrix4x4* matrix);

bool IsIdentity(vtkMatrix4x4* matrix);
bool IsIdentity(vtkMatrix4x4* matrix, double tolerance);
bool AreMatricesEqual(vtkMatrix4x4* a, vtkMatrix4x4* b, double tolerance);

/// translation * rotation * scale gives the matrix again when it neither shears nor mirrors.
void DecomposeAffineMatrix(vtkMatrix4x4* matrix, vtkMatrix4x4* scale, vtkMatrix4x4* rotation,
                           vtkMatrix4x4* translation);
/// The rotation of the upper left block: w, x, y, z.
template <class T>
vtkQuaternion<T> GetQuaternionFromMatrix4x4(vtkMatrix4x4* matrix);

/// Adds the rotation that turns `source` into the direction of `target`.
template <class T>
void Vector2VectorTransformation(const T* source, const T* target, vtkTransform* transform);
/// Opposite directions make a half turn about `fallbackAxis`.
template <class T>
void Vector2VectorTransformation(const T* source, const T* target, const T* fallbackAxis, vtkTransform* transform);
/// Replaces the matrix M by R * M.
template <class T, class U>
void Vector2VectorMatrix(const T* source, const T* target, U* matrix);
template <class T, class U>
void Vector2VectorMatrixImpl(const T* source, const T* target, U* matrix);

/// Turns the first direction onto its target, then the second as near to its own as the first allows. Switches the
/// transform to post-multiply.
template <class T>
void Vectors2VectorsTransformation(const T* sourcePrimary, const T* sourceSecondary, const T* targetPrimary,
                                   const T* targetSecondary, vtkTransform* transform);
template <class T>
vtkQuaternion<T> Vectors2VectorsTransformation(const T* sourcePrimary, const T* sourceSecondary, const T* targetPrimary,
                                               const T* targetSecondary);
template <class T, class U>
void Vectors2VectorsMatrix(const T* sourcePrimary, const T* sourceSecondary, const T* targetPrimary,
                           const T* targetSecondary, U* matrix);
template <class T, class U>
void Vectors2VectorsMatrixImpl(const T* sourcePrimary, const T* sourceSecondary, const T* targetPrimary,
                               const T* targetSecondary, U* matrix);

/// Turns +Z onto `zTarget`, then X onto `xTarget`. Switches the transform to post-multiply.
void AlingZXAxes(vtkTransform* transform, const double* zTarget, const double* xTarget);
/// Moves the point to the origin and turns the axis onto +Z. Leaves the transform in pre-multiply.
template <class T>
void PointAxis2ZeroZTransformation(const T* point, const T* axis, vtkTransform* transform);
/// Adds the rotation of `source` without its translation, scale and shear.
void PureTransform(vtkTransform* source, vtkTransform* output);
/// Adds the rotation that carries the first one's rotation onto the second's.
void PureTransform(vtkTransform* first, vtkTransform* second, vtkTransform* output);
/// Adds the inverse of the source's rotation.
void World2ZeroWorldTransform(vtkTransform* source, vtkTransform* output);
/// Sets the output to the reflection across the frame's XY plane.
void MirrorTransform(vtkTransform* planeFrame, vtkTransform* output);
void SwapTransform(vtkTransform* a, vtkTransform* b);
/// Moves the two extreme corners of the bounds. For a turning transform that isn't the box around all eight.
void TransformBounds(const std::variant<double*, float*>& bounds, vtkTransform* transform);

template <class T, class U>
struct Vector2VectorArguments {
    const T *source, *target;
    U* matrix;
};
template <class T, class U>
struct Vectors2VectorsArguments {
    const T *sourcePrimary, *sourceSecondary, *targetPrimary, *targetSecondary;
    U* matrix;
};
/// When set, these do the work of the two functions with the same names. Set them while nothing else runs.
extern std::function<void(
    const std::variant<Vector2VectorArguments<double, double>, Vector2VectorArguments<double, float>,
                       Vector2VectorArguments<float, float>, Vector2VectorArguments<float, double>>&)>
    OnVector2VectorMatrix;
extern std::function<void(
    const std::variant<Vectors2VectorsArguments<double, double>, Vectors2VectorsArguments<double, float>,
                       Vectors2VectorsArguments<float, double>, Vectors2VectorsArguments<float, float>>&)>
    OnVectors2VectorsMatrix;

}  // namespace xMathLibrary
