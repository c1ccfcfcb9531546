#pragma once

#include <vtkImageData.h>
#include <vtkPointData.h>

#include <type_traits>
#include <utility>

/// Runs a function that is written once for any element type on the voxels of a volume. Volumes of other types, null
/// ones and those without voxels are passed over in silence. A volume that has a size but no scalars gives a null
/// pointer of type double.
namespace xUtil {

template <class... Types>
struct TypeList {};

/// What volumes of the program hold.
using VoxelTypes = TypeList<char, unsigned char, short, unsigned short, unsigned int, float, double>;
using AllVoxelTypes = TypeList<char, unsigned char, short, unsigned short, int, unsigned int, long, unsigned long,
                               float, double, signed char>;

namespace detail {

template <class T>
constexpr int TypeId() {
    if constexpr (std::is_same_v<T, char>) return VTK_CHAR;
    if constexpr (std::is_same_v<T, signed char>) return VTK_SIGNED_CHAR;
    if constexpr (std::is_same_v<T, unsigned char>) return VTK_UNSIGNED_CHAR;
    if constexpr (std::is_same_v<T, short>) return VTK_SHORT;
    if constexpr (std::is_same_v<T, unsigned short>) return VTK_UNSIGNED_SHORT;
    if constexpr (std::is_same_v<T, int>) return VTK_INT;
    if constexpr (std::is_same_v<T, unsigned int>) return VTK_UNSIGNED_INT;
    if constexpr (std::is_same_v<T, long>) return VTK_LONG;
    if constexpr (std::is_same_v<T, unsigned long>) return VTK_UNSIGNED_LONG;
    if constexpr (std::is_same_v<T, float>) return VTK_FLOAT;
    if constexpr (std::is_same_v<T, double>) return VTK_DOUBLE;
}

/// The first element; null where the array is missing or shorter than the volume's size asks for.
inline void* Scalars(vtkImageData* image) {
    vtkDataArray* array = image->GetPointData()->GetScalars();
    if (!array || array->GetNumberOfComponents() < 1 || array->GetNumberOfTuples() < image->GetNumberOfPoints())
        return nullptr;
    return array->GetVoidPointer(0);
}

template <class... Types, class F>
void Dispatch(TypeList<Types...>, vtkImageData* image, F&& f) {
    if (!image || image->GetNumberOfPoints() <= 0) return;
    const int type = image->GetScalarType();
    void* data = Scalars(image);
    (void)((type == TypeId<Types>() && (f(static_cast<Types*>(data)), true)) || ...);
}

}  // namespace detail

/// The first value; null where there is none. The caller answers for the type.
template <class T>
T* CastScalarPointer(vtkImageData* image) {
    return image && image->GetNumberOfPoints() > 0 ? static_cast<T*>(detail::Scalars(image)) : nullptr;
}

/// f(voxels, arguments...), for all eleven number types.
template <class F, class... Args>
void ExecuteOnCastScalarPointer(const F& f, vtkImageData* image, Args&&... args) {
    detail::Dispatch(AllVoxelTypes{}, image, [&](auto* data) { f(data, std::forward<Args>(args)...); });
}
/// The same for the types that the program's volumes have.
template <class F, class... Args>
void ExecuteOnCastScalarPointerWithArgs(const F& f, vtkImageData* image, Args&&... args) {
    detail::Dispatch(VoxelTypes{}, image, [&](auto* data) { f(data, std::forward<Args>(args)...); });
}
/// f(voxels of a, voxels of b), each of its own type.
template <class F>
void ExecuteOnCastScalarPointers(const F& f, vtkImageData* a, vtkImageData* b) {
    detail::Dispatch(VoxelTypes{}, a,
                     [&](auto* first) { detail::Dispatch(VoxelTypes{}, b, [&](auto* second) { f(first, second); }); });
}
template <class F>
void ExecuteOnCastScalarPointers(const F& f, vtkImageData* a, vtkImageData* b, vtkImageData* c) {
    detail::Dispatch(VoxelTypes{}, a, [&](auto* first) {
        ExecuteOnCastScalarPointers([&](auto* second, auto* third) { f(first, second, third); }, b, c);
    });
}

}  // namespace xUtil
