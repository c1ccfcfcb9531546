/*
 * Turns transforms, data arrays and images into flat blocks and back. A transform is just its 128
 * bytes of matrix; an array has a header of 16 bytes and an image one of 76, followed by the raw
 * values in the machine's byte order. The writers fill the buffer front to back in the order in
 * which the readers take it, so size, writer and reader have to change together. Readers go
 * through a ReadCursor and touch the target only after header and length have been checked.
 */
#include <vtkDataArray.h>
#include <vtkImageData.h>
#include <vtkTransform.h>

#include "VexelCAD/io/blocks/StreamData.h"
#include "VexelCAD/io/blocks/cursor.h"

namespace xFileUtils {
namespace {

constexpr long long kMost = std::numeric_limits<int>::max();
constexpr std::size_t kArrayHeader = 4 * sizeof(int);
constexpr std::size_t kImageHeader = 6 * sizeof(double) + 7 * sizeof(int);

/// The width of a scalar type; 0 for types that arrays of numbers don't have.
int WidthOf(int type) {
    // Bit and string types end up at 0, which never equals the width of a block with voxels, so
    // the image reader turns them down.
    switch (type) {
        case VTK_CHAR:
        case VTK_SIGNED_CHAR:
        case VTK_UNSIGNED_CHAR:
        case VTK_SHORT:
        case VTK_UNSIGNED_SHORT:
        case VTK_INT:
        case VTK_UNSIGNED_INT:
        case VTK_LONG:
        case VTK_UNSIGNED_LONG:
        case VTK_LONG_LONG:
        case VTK_UNSIGNED_LONG_LONG:
        case VTK_ID_TYPE:
        case VTK_FLOAT:
        case VTK_DOUBLE:
            return vtkDataArray::GetDataTypeSize(type);
        default:
            return 0;
    }
}

long long VoxelBytes(vtkImageData* image) {
    return image->GetNumberOfPoints() * image->GetNumberOfScalarComponents() * image->GetScalarSize();
}

}  // namespace

long long LoadTransformToStreamData(ml::buffer<char>& block, vtkTransform* transform) {
    block.resize(16 * sizeof(double));
    std::memcpy(block.data(), transform->GetMatrix()->GetData(), block.size());
    return static_cast<long long>(block.size());
}

bool LoadTransformFromStreamData(Bytes block, vtkTransform* transform, std::size_t* used) {
    ReadCursor in(block);
    const auto matrix = in.Get<std::array<double, 16>>();
    if (in.Good()) {
        // Concatenate multiplies onto what is there, so the old matrix has to go first.
        transform->Identity();
        transform->Concatenate(matrix.data());
    }
    return in.Finish(used);
}

long long LoadDataArrayToStreamDataSize(vtkDataArray* array) {
    const long long tuples = array->GetNumberOfTuples();
    // Only the tuples are limited, since their number is stored as an int. 1000 tuples of 3 floats
    // give 16 + 12000 = 12016 bytes.
    if (tuples > kMost) return -1;
    return static_cast<long long>(kArrayHeader) + tuples * array->GetNumberOfComponents() * array->GetDataTypeSize();
}

long long LoadDataArrayToStreamData(ml::buffer<char>& block, vtkDataArray* array) {
    const long long size = LoadDataArrayToStreamDataSize(array);
    if (size < 0) return size;
    block.resize(static_cast<std::size_t>(size));
    WriteCursor out(block.data());
    out.Put<int>(array->GetDataType());
    out.Put<int>(array->GetDataTypeSize());
    out.Put<int>(static_cast<int>(array->GetNumberOfTuples()));
    out.Put<int>(array->GetNumberOfComponents());
    if (block.size() > kArrayHeader) out.Put(array->GetVoidPointer(0), block.size() - kArrayHeader);
    return size;
}

bool LoadDataArrayFromStreamData(Bytes block, vtkDataArray* array, std::size_t* used) {
    ReadCursor in(block);
    // The declarations run from left to right, so this is the order in the block.
    const int type = in.Get<int>(), width = in.Get<int>(), tuples = in.Get<int>(), components = in.Get<int>();
    if (!in.Good() || type < 0 || width < 0 || tuples < 0 || components < 0) return false;
    // Both factors are below 2^31, so the product fits in a long long.
    const Bytes values = in.Take(static_cast<long long>(tuples) * components, static_cast<std::size_t>(width));
    if (!in.Good()) return false;
    if (!values.empty()) {
        // The width is compared as well, because a type such as VTK_LONG has 4 bytes on one
        // platform and 8 on another. A block without values skips this test and leaves the array
        // alone, whatever its type.
        if (type != array->GetDataType() || width != array->GetDataTypeSize()) return false;
        array->SetNumberOfComponents(components);
        array->SetNumberOfTuples(tuples);
        CopyBytes(values.data(), values.size(), array->GetVoidPointer(0));
        // Writing through the raw pointer doesn't tell VTK of the change.
        array->Modified();
    }
    return in.Finish(used);
}

long long LoadImageDataToStreamDataSize(vtkImageData* image) {
    if (!image) return 0;
    if (image->GetNumberOfPoints() > kMost) return -1;
    return static_cast<long long>(kImageHeader) + (image->GetScalarPointer() ? VoxelBytes(image) : 0);
}

long long LoadImageDataToStreamData(ml::buffer<char>& block, vtkImageData* image) {
    const long long size = LoadImageDataToStreamDataSize(image);
    if (size <= 0) return size;
    block.resize(static_cast<std::size_t>(size));
    const void* const voxels = image->GetScalarPointer();
    WriteCursor out(block.data());
    out.Put(image->GetOrigin(), 3 * sizeof(double));
    out.Put(image->GetSpacing(), 3 * sizeof(double));
    out.Put(image->GetDimensions(), 3 * sizeof(int));
    out.Put<int>(image->GetScalarType());
    out.Put<int>(image->GetScalarSize());
    // Zero components tell the reader that no voxels follow, though the number of points is still
    // stored.
    out.Put<int>(voxels ? image->GetNumberOfScalarComponents() : 0);
    out.Put<int>(static_cast<int>(image->GetNumberOfPoints()));
    if (voxels) out.Put(voxels, block.size() - kImageHeader);
    return size;
}

bool LoadImageDataFromStreamData(Bytes block, vtkImageData* image, std::size_t* used) {
    ReadCursor in(block);
    const auto origin = in.Get<std::array<double, 3>>(), spacing = in.Get<std::array<double, 3>>();
    const auto size = in.Get<std::array<int, 3>>();
    const int type = in.Get<int>(), width = in.Get<int>(), components = in.Get<int>(), count = in.Get<int>();
    if (!in.Good() || type < 0 || width < 0 || components < 0 || count < 0) return false;
    const Bytes voxels = in.Take(static_cast<long long>(count) * components, static_cast<std::size_t>(width));
    if (!in.Good() || std::any_of(size.begin(), size.end(), [](int n) { return n < 0; })) return false;
    if (!voxels.empty()) {
        // The product of two stays below 2^62.
        const long long slice = static_cast<long long>(size[0]) * size[1];
        // The count has to match the dimensions. It is checked by division, as a product of three
        // could overflow: for 4 x 5 x 6 the slice is 20 and the count 120, so 120 % 20 is 0 and
        // 120 / 20 is 6. The test for 0 has to come before the division.
        if (WidthOf(type) != width || slice == 0 || count % slice != 0 || count / slice != size[2]) return false;
    }
    image->SetDimensions(size.data());
    image->SetSpacing(spacing.data());
    image->SetOrigin(origin.data());
    if (!voxels.empty()) {
        // Takes its size from the dimensions, so those are set first. Thanks to the checks above
        // it is exactly as long as the voxels.
        image->AllocateScalars(type, components);
        CopyBytes(voxels.data(), voxels.size(), image->GetScalarPointer());
        image->Modified();
    }
    return in.Finish(used);
}

}  // namespace xFileUtils
