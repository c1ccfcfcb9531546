/*
 * Stores a VTK array as one raw block of the project and keeps in the XML only the block's
 * position and the array's shape, from which it is restored.
 */
#include "VexelCAD/io/project/Tuples.h"

#include <vtkDataArray.h>

#include <cstring>
#include <limits>

#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

void xSerializeLibrary::WriteTuples(QDomDocument& document, QDomElement& parent, const QString& name,
                                    vtkDataArray* values, xSaveProject& project) {
    const long long id = project.AddArray(static_cast<const char*>(values->GetVoidPointer(0)),
                                          static_cast<int>(values->GetNumberOfValues() * values->GetDataTypeSize()));
    QDomElement element = WriteArray(document, parent, name, &id, 1);
    element.setAttribute("NumberOfComponents", values->GetNumberOfComponents());
    element.setAttribute("NumberOfTuples", static_cast<qlonglong>(values->GetNumberOfTuples()));
}

bool xSerializeLibrary::ReadTuples(const QDomElement& element, vtkDataArray* values, xLoadProject& project) {
    const int components = element.attribute("NumberOfComponents", "3").toInt();
    const long long tuples = element.attribute("NumberOfTuples").toLongLong();
    // A missing count also reads as 0, so an element without one leaves the array alone and
    // succeeds.
    if (tuples == 0) return true;
    // Stays -1 if nothing is read into it, and LoadArray refuses a negative position.
    long long id = -1;
    ReadArray(element, &id);
    const auto stored = project.LoadArray(id);
    // The shape has to account for the stored bytes exactly before the array is resized, as memcpy
    // relies on it: 10 tuples of 3 floats need 120 bytes.
    if (!stored || components < 1 || components > 4 || tuples < 0 || tuples > std::numeric_limits<int>::max() ||
        stored->size() != static_cast<std::size_t>(components * tuples * values->GetDataTypeSize()))
        return false;
    values->SetNumberOfComponents(components);
    values->SetNumberOfTuples(tuples);
    std::memcpy(values->GetVoidPointer(0), stored->data(), stored->size());
    return true;
}
