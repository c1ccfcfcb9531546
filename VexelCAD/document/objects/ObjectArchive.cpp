/*
 * Stores and reads arrays that belong to the points of a mesh, and pictures with their
 * coordinates. The writer leaves out what a mesh doesn't have. The reader goes through Block,
 * which does nothing unless its element has the asked name. So both sides have to agree on names
 * and on array types.
 */
#include "VexelCAD/document/objects/ObjectArchive.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/project/Tuples.h"

template <class Array>
void ArchiveWriter::PointArray(const char* name, xPolyData* mesh, const char* array) {
    // The cast gives null for a missing array and for one of another type; neither leaves an
    // element.
    if (auto* const values = Array::SafeDownCast(mesh->GetPointData()->GetArray(array)))
        xSerializeLibrary::WriteTuples(m_document, m_parent, name, values, *m_project);
}

void ArchiveWriter::PointBytes(const char* name, xPolyData* mesh, const char* array) {
    PointArray<vtkUnsignedCharArray>(name, mesh, array);
}

void ArchiveWriter::Texture(xPolyData* mesh, const vtkSmartPointer<vtkImageData>& image) {
    // Without a picture its coordinates aren't stored either.
    if (!image) return;
    Volume("TextureImage", image);
    PointArray<vtkFloatArray>("TextureCoordinates", mesh, xArrayNames::Texture2DCoordinates);
}

template <class Array>
void ArchiveReader::PointArray(const char* name, xPolyData* mesh, const char* array) {
    // The position only tells that something was stored: ReadTuples takes the element itself.
    Block(name, [&](long long) {
        vtkNew<Array> values;
        if (!xSerializeLibrary::ReadTuples(m_element, values, *m_project)) return false;
        values->SetName(array);
        // Replaces an array of that name; an empty one leaves the mesh as it was.
        if (values->GetNumberOfTuples() > 0) mesh->GetPointData()->AddArray(values);
        return true;
    });
}

void ArchiveReader::PointBytes(const char* name, xPolyData* mesh, const char* array) {
    PointArray<vtkUnsignedCharArray>(name, mesh, array);
}

void ArchiveReader::Texture(xPolyData* mesh, vtkSmartPointer<vtkImageData>& image) {
    // The names differ, so at most one of both calls reads anything from the element.
    Volume("TextureImage", image);
    PointArray<vtkFloatArray>("TextureCoordinates", mesh, xArrayNames::Texture2DCoordinates);
}
