#include "VexelCAD/document/volumes/VolumeSurface.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

using namespace xSerializeLibrary;

QDomElement xVolumeLabel::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    QDomElement element = document.createElement("VolumeLabel");
    parent.appendChild(element);
    xVisualObject::WriteData(document, element, project);
    const auto write = [&](const char* name, const auto& value) { WriteArray(document, element, name, &value, 1); };
    write("FlipIntesities", m_flipped);
    write("EnableVolumeMask", m_enableMask);
    write("ObtainedByThreshold", m_byThreshold);
    write("ObtainedWithAI", m_withAI);
    write("ConversionMapExist", m_conversionMap);
    write("MaxRange", m_thicknessRange);
    write("Volume", project->AddVolume(m_volume));
    write("VolumeMask", project->AddVolume(m_mask));
    write("CapValue", m_capValue);
    write("FillType", m_fillType);
    if (m_impressions.empty()) return element;
    QDomElement shapes =
        AppendParentNode(document, element, "ImpressionShapes", static_cast<int>(m_impressions.size()));
    for (const auto& shape : m_impressions) shape->WriteData(document, shapes, project);
    return element;
}

bool xVolumeLabel::ReadOnElement(QDomElement& child, xLoadProject* project) {
    const QString tag = child.tagName();
    const auto flag = [&](bool& value) {
        unsigned char byte = value;
        ReadArray(child, &byte);
        value = byte != 0;
        return true;
    };
    const auto volume = [&](vtkImageData* target) {
        long long position = -1;
        ReadArray(child, &position);
        // Nothing was stored at positions below zero.
        return position < 0 || (project && project->LoadVolume(position, target));
    };
    if (tag == "FlipIntesities") return flag(m_flipped);
    if (tag == "EnableVolumeMask") return flag(m_enableMask);
    if (tag == "ObtainedByThreshold") return flag(m_byThreshold);
    if (tag == "ObtainedWithAI") return flag(m_withAI);
    if (tag == "ConversionMapExist") return flag(m_conversionMap);
    if (tag == "MaxRange") return ReadArray(child, &m_thicknessRange);
    if (tag == "CapValue") return ReadArray(child, &m_capValue);
    if (tag == "FillType") return ReadArray(child, &m_fillType);
    if (tag == "Volume") return volume(m_volume);
    if (tag == "VolumeMask") {
        m_mask = vtkSmartPointer<vtkImageData>::New();
        return volume(m_mask);
    }
    if (tag == "ImpressionShapes")
        return xSerializeLibrary::ReadData(child, [&](QDomElement& shape) {
            if (shape.tagName() != "ImpressionShape") return true;
            return m_impressions.emplace_back(std::make_shared<xImpressionShape>())
                ->xSerialize::ReadData(shape, project, true);
        });
    return xVisualObject::ReadOnElement(child, project);
}

void xVolumeLabel::OnReadFinished(xLoadProject* project) {
    if (m_mask && m_mask->GetNumberOfPoints() == 0) m_mask = nullptr;
    xVisualObject::OnReadFinished(project);
    if (m_mesh->HasPointsPolys())
        xVolumeLibrary::SetNormalsOfValues(m_volume, m_flipped, m_mesh);
    else
        Reconstruct();
    UpdateLook();
}
