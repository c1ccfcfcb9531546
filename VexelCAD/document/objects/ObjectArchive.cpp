#include "VexelCAD/document/objects/ObjectArchive.h"

#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

void ArchiveWriter::PointBytes(const char* name, xPolyData* mesh, const char* array) {
    auto* const bytes = vtkUnsignedCharArray::SafeDownCast(mesh->GetPointData()->GetArray(array));
    if (!bytes) return;
    QDomElement element =
        Block(name, m_project->AddArray(bytes->GetPointer(0), static_cast<int>(bytes->GetNumberOfValues())));
    element.setAttribute("NumberOfComponents", bytes->GetNumberOfComponents());
    element.setAttribute("NumberOfTuples", static_cast<qlonglong>(bytes->GetNumberOfTuples()));
}

void ArchiveReader::PointBytes(const char* name, xPolyData* mesh, const char* array) {
    Block(name, [&](long long position) {
        const int components = m_element.attribute("NumberOfComponents", "3").toInt();
        const long long tuples = m_element.attribute("NumberOfTuples").toLongLong();
        if (tuples == 0) return true;
        const auto stored = m_project->LoadArray(position);
        if (!stored || components < 1 || components > 4 ||
            static_cast<long long>(stored->size()) != components * tuples)
            return false;
        vtkNew<vtkUnsignedCharArray> bytes;
        bytes->SetName(array);
        bytes->SetNumberOfComponents(components);
        bytes->SetNumberOfTuples(tuples);
        std::copy(stored->begin(), stored->end(), bytes->GetPointer(0));
        mesh->GetPointData()->AddArray(bytes);
        return true;
    });
}
