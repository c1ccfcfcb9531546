#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

using namespace xSerializeLibrary;

QDomElement xMeshLabel::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    QDomElement element = document.createElement("MeshLabel");
    parent.appendChild(element);
    xVisualObject::WriteData(document, element, project);
    WriteArray(document, element, "SplitMesh", &m_splitMesh, 1);
    WriteArray(document, element, "CurvatureRendering", &m_curvatureRendering, 1);
    WriteArray(document, element, "StaticMode", &m_static, 1);
    WriteArray(document, element, "EnableTextureColor", &m_textureColor, 1);
    if (auto* colors = vtkUnsignedCharArray::SafeDownCast(m_mesh->GetPointData()->GetArray(xArrayNames::Colors))) {
        const long long block = project->AddArray(colors->GetPointer(0), static_cast<int>(colors->GetNumberOfValues()));
        QDomElement child = WriteArray(document, element, "Colors", &block, 1);
        child.setAttribute("NumberOfComponents", colors->GetNumberOfComponents());
        child.setAttribute("NumberOfTuples", static_cast<qlonglong>(colors->GetNumberOfTuples()));
    }
    if (!m_protectionMask.empty()) {
        const int size = static_cast<int>(m_protectionMask.size());
        const long long block = project->AddArray(m_protectionMask.data(), size);
        WriteArray(document, element, "ProtectionMask", &block, 1);
    }
    if (m_customActorProperties) WriteArray(document, element, "CustomActorProperties", &*m_customActorProperties, 1);
    return element;
}

bool xMeshLabel::ReadOnElement(QDomElement& child, xLoadProject* project) {
    const QString tag = child.tagName();
    const auto flag = [&](bool& value) {
        unsigned char byte = value;
        ReadArray(child, &byte);
        value = byte != 0;
        return true;
    };
    const auto block = [&] {
        long long position = -1;
        ReadArray(child, &position);
        return project ? project->LoadArray(position) : std::nullopt;
    };
    if (tag == "SplitMesh") return flag(m_splitMesh);
    if (tag == "StaticMode") return flag(m_static);
    if (tag == "EnableTextureColor") return flag(m_textureColor);
    if (tag == "CurvatureRendering") return ReadArray(child, &m_curvatureRendering);
    if (tag == "CustomActorProperties") return ReadArray(child, &m_customActorProperties.emplace());
    if (tag == "ProtectionMask") {
        if (const auto bytes = block()) m_protectionMask.assign(bytes->begin(), bytes->end());
        return true;
    }
    if (tag == "Colors") {
        const int components = child.attribute("NumberOfComponents", "3").toInt();
        const long long tuples = child.attribute("NumberOfTuples").toLongLong();
        if (tuples == 0) return true;
        const auto bytes = block();
        if (!bytes || components < 1 || components > 4 || static_cast<long long>(bytes->size()) != components * tuples)
            return false;
        vtkNew<vtkUnsignedCharArray> colors;
        colors->SetName(xArrayNames::Colors);
        colors->SetNumberOfComponents(components);
        colors->SetNumberOfTuples(tuples);
        std::copy(bytes->begin(), bytes->end(), colors->GetPointer(0));
        m_mesh->GetPointData()->AddArray(colors);
        return true;
    }
    return xVisualObject::ReadOnElement(child, project);
}

void xMeshLabel::OnReadFinished(xLoadProject* project) {
    xVisualObject::OnReadFinished(project);
    // Elements come in any order, and a damaged project may hold data for another mesh.
    const vtkIdType points = m_mesh->GetNumberOfPoints();
    if (!m_protectionMask.empty()) m_protectionMask.resize(static_cast<size_t>(points));
    vtkDataArray* colors = m_mesh->GetPointData()->GetArray(xArrayNames::Colors);
    if (colors && colors->GetNumberOfTuples() != points) m_mesh->GetPointData()->RemoveArray(xArrayNames::Colors);
    Observe();
    UpdateLook();
    m_mesh->Modified();
}
