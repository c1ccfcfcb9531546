#include "VexelCAD/document/objects/ObjectArchive.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"

template <class Array>
void ArchiveWriter::PointArray(const char* name, xPolyData* mesh, const char* array) {
    auto* const values = Array::SafeDownCast(mesh->GetPointData()->GetArray(array));
    if (!values) return;
    QDomElement element =
        Block(name, m_project->AddArray(values->GetPointer(0), static_cast<int>(values->GetNumberOfValues())));
    element.setAttribute("NumberOfComponents", values->GetNumberOfComponents());
    element.setAttribute("NumberOfTuples", static_cast<qlonglong>(values->GetNumberOfTuples()));
}

void ArchiveWriter::PointBytes(const char* name, xPolyData* mesh, const char* array) {
    PointArray<vtkUnsignedCharArray>(name, mesh, array);
}

void ArchiveWriter::Texture(xPolyData* mesh, const vtkSmartPointer<vtkImageData>& image) {
    if (!image) return;
    Volume("TextureImage", image);
    PointArray<vtkFloatArray>("TextureCoordinates", mesh, xArrayNames::Texture2DCoordinates);
}

template <class Array>
void ArchiveReader::PointArray(const char* name, xPolyData* mesh, const char* array) {
    using Value = typename Array::ValueType;
    Block(name, [&](long long position) {
        const int components = m_element.attribute("NumberOfComponents", "3").toInt();
        const long long tuples = m_element.attribute("NumberOfTuples").toLongLong();
        if (tuples == 0) return true;
        const auto stored = m_project->LoadArray(position);
        if (!stored || components < 1 || components > 4 || tuples < 0 || tuples > std::numeric_limits<int>::max() ||
            stored->size() != static_cast<std::size_t>(components * tuples) * sizeof(Value))
            return false;
        vtkNew<Array> values;
        values->SetName(array);
        values->SetNumberOfComponents(components);
        values->SetNumberOfTuples(tuples);
        std::memcpy(values->GetPointer(0), stored->data(), stored->size());
        mesh->GetPointData()->AddArray(values);
        return true;
    });
}

void ArchiveReader::PointBytes(const char* name, xPolyData* mesh, const char* array) {
    PointArray<vtkUnsignedCharArray>(name, mesh, array);
}

void ArchiveReader::Texture(xPolyData* mesh, vtkSmartPointer<vtkImageData>& image) {
    Volume("TextureImage", image);
    PointArray<vtkFloatArray>("TextureCoordinates", mesh, xArrayNames::Texture2DCoordinates);
}
