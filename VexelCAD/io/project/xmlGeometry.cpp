/*
 * Writes points, triangles, meshes and transforms as Base64 text inside the XML, and reads them
 * and volumes back. Points and faces carry a count beside their values, and their readers compare
 * the two before they touch the target. Meshes are put together from the point and face elements,
 * and ReadMesh tries the result on a separate mesh before it changes the caller's. For points,
 * faces and transforms, an element without data counts as success and changes nothing.
 */
#include <vtkTransform.h>

#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"

/// Geometry written into the XML itself.
namespace xSerializeLibrary {
namespace {

/// The values of the child "Data", if there are exactly as many as expected.
template <class T>
bool ReadExactly(const QDomElement& element, long long count, std::vector<T>& values) {
    // Without the child there are no values, which fits only a count of 0.
    ReadArray(element.firstChildElement("Data"), values);
    return static_cast<long long>(values.size()) == count;
}

}  // namespace

QDomElement WritePoints(QDomDocument& document, QDomElement& parent, const QString& name, vtkPoints* points) {
    const int count = points ? static_cast<int>(points->GetNumberOfPoints()) : 0;
    if (count == 0) return parent;
    std::vector<float> values(3 * static_cast<std::size_t>(count));
    // GetPoint returns doubles in storage that the next call may reuse, so each point is copied,
    // and narrowed to float, at once.
    for (int i = 0; i < count; ++i) std::copy_n(points->GetPoint(i), 3, values.begin() + 3 * i);
    QDomElement element = detail::Append(document, parent, name);
    element.setAttribute("NumberOfPoints", count);
    // The element's own Size counts numbers, not points: 4 points give a Size of 12.
    WriteArray(document, element, "Data", values.data(), 3 * count);
    return element;
}

bool ReadPoints(const QDomElement& element, vtkPoints* points) {
    // The writer leaves the element out when there are no points, so its absence is no error.
    if (element.firstChildElement("Data").isNull()) return true;
    const long long count = element.attribute("NumberOfPoints").toInt();
    std::vector<float> values;
    // A count of 4 needs exactly 12 floats. As `count` is a long long, the product can't overflow.
    if (count < 0 || !ReadExactly(element, 3 * count, values)) return false;
    points->SetNumberOfPoints(count);
    for (long long i = 0; i < count; ++i) points->SetPoint(i, values.data() + 3 * i);
    // SetPoint doesn't mark the points as changed, so without this call filters that use them
    // could keep old results.
    points->Modified();
    return true;
}

QDomElement WriteFaces(QDomDocument& document, QDomElement& parent, const QString& name, vtkCellArray* faces) {
    const auto triangles = ml::vtk::range::triangles(faces);
    if (triangles.empty()) return parent;
    std::vector<long long> values;
    // Each triangle takes four numbers, its corner count and then the ids: (0, 1, 2) and (0, 2, 3)
    // become 3, 0, 1, 2, 3, 0, 2, 3.
    for (const ml::triangle_ids& triangle : triangles)
        values.insert(values.end(), {3, triangle[0], triangle[1], triangle[2]});
    QDomElement element = detail::Append(document, parent, name);
    element.setAttribute("NumberOfFaces", static_cast<int>(triangles.size()));
    WriteArray(document, element, "Data", values.data(), static_cast<int>(values.size()));
    return element;
}

bool ReadFaces(const QDomElement& element, vtkCellArray* faces) {
    if (element.firstChildElement("Data").isNull()) return true;
    const long long count = element.attribute("NumberOfFaces").toInt();
    std::vector<long long> values;
    if (count < 0 || !ReadExactly(element, 4 * count, values)) return false;
    std::vector<ml::triangle_ids> triangles;
    for (std::size_t i = 0; i < values.size(); i += 4) {
        // Anything but three corners, or a negative id, rejects the whole list while `faces` is
        // still untouched. Whether the ids fit the points can't be told here, as the points aren't
        // known. The exact length checked above keeps i + 3 in range.
        if (values[i] != 3 || std::min({values[i + 1], values[i + 2], values[i + 3]}) < 0) return false;
        triangles.push_back({values[i + 1], values[i + 2], values[i + 3]});
    }
    faces->ShallowCopy(ml::vtk::memory::make_polys(triangles));
    return true;
}

QDomElement WriteMesh(QDomDocument& document, QDomElement& parent, const QString& name, xPolyData* mesh) {
    if (!mesh->HasPoints() && mesh->GetNumberOfCells() == 0) return parent;
    QDomElement element = detail::Append(document, parent, name);
    // With no points or no faces, that part adds no element, and ReadMesh accepts the gap.
    WritePoints(document, element, "Points", mesh->GetPoints());
    WriteFaces(document, element, "Faces", mesh->GetPolys());
    return element;
}

bool ReadMesh(const QDomElement& element, xPolyData* mesh) {
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> faces;
    if (!ReadPoints(element.firstChildElement("Points"), points) ||
        !ReadFaces(element.firstChildElement("Faces"), faces))
        return false;
    const xPolyDataPtr read = MakePolyData();
    // An element may hold faces alone; their ids then refer to the points the mesh already has.
    read->SetPoints(points->GetNumberOfPoints() > 0 ? points.GetPointer() : mesh->GetPoints());
    vtkNew<vtkPolyData> outside;
    outside->SetPoints(read->GetPoints());
    outside->SetPolys(faces);
    // Points and faces are tried together here, and the caller's mesh is still unchanged if they
    // are refused.
    if (!read->Adopt(outside)) return false;
    // Only the parts that were read are replaced, so a mesh keeps its points when just faces came
    // in.
    if (points->GetNumberOfPoints() > 0) mesh->SetPoints(points);
    if (faces->GetNumberOfCells() > 0) mesh->SetPolys(faces);
    mesh->Modified();
    return true;
}

QDomElement WriteTransform(QDomDocument& document, QDomElement& parent, const QString& name, vtkTransform* transform) {
    QDomElement element = detail::Append(document, parent, name);
    // The 16 doubles of the matrix, row by row, which is also the order Concatenate expects when
    // they are read.
    WriteArray(document, element, "Data", transform->GetMatrix()->GetData(), 16);
    return element;
}

bool ReadTransform(const QDomElement& element, vtkTransform* transform) {
    const QDomElement data = element.firstChildElement("Data");
    if (data.isNull()) return true;
    std::array<double, 16> matrix{};
    ReadArray(data, matrix.data(), 16);
    // Concatenate multiplies onto the present matrix, so that has to be cleared first.
    transform->Identity();
    transform->Concatenate(matrix.data());
    return true;
}

bool ReadVolume(const QDomElement& element, vtkImageData* volume) {
    std::array<double, 3> spacing{1, 1, 1}, origin{};
    std::array<int, 3> size{};
    int type = 0;
    ReadArray(element.firstChildElement("Spacing"), spacing.data(), 3);
    ReadArray(element.firstChildElement("Origin"), origin.data(), 3);
    ReadArray(element.firstChildElement("Dimensions"), size.data(), 3);
    ReadArray(element.firstChildElement("ScalarType"), &type);
    const QByteArray voxels = detail::ReadBytes(element.firstChildElement("Data"));
    // Text can't hold more than 2 GB, so larger volumes are damaged ones.
    long long bytes = type >= VTK_CHAR && type <= VTK_DOUBLE ? vtkDataArray::GetDataTypeSize(type) : 0;
    // Multiplies up the expected size: 2-byte voxels in 10 x 10 x 5 go 2, 20, 200, 1000, and the
    // data must have 1000 bytes. Comparing before each step keeps the product far from overflow,
    // however large the dimensions are. An unknown type counts as 0 bytes and so passes only
    // without voxels.
    for (const int n : size) bytes = n >= 0 && bytes <= voxels.size() ? bytes * n : -1;
    if (bytes < 0 || bytes != voxels.size()) return false;
    volume->SetSpacing(spacing.data());
    volume->SetOrigin(origin.data());
    volume->SetDimensions(size.data());
    if (bytes == 0) return true;
    // Takes its size from the dimensions, so it must follow SetDimensions. With one component per
    // voxel, it makes room for exactly `bytes`.
    volume->AllocateScalars(type, 1);
    std::memcpy(volume->GetScalarPointer(), voxels.constData(), static_cast<std::size_t>(bytes));
    volume->Modified();
    return true;
}

}  // namespace xSerializeLibrary
