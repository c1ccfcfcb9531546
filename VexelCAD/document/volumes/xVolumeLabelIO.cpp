/*
 * Saves a body of voxels to a project and reads it back. Values names each stored member once for
 * both the writer and the reader, so the two can't drift apart. Reading takes one child element at
 * a time, and OnReadFinished then makes the surface anew.
 */
#include "VexelCAD/document/objects/ObjectArchive.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"

template <class Archive>
void xVolumeLabel::Values(Archive& a) {
    // These names are the keys in saved projects. Keep their spelling, odd or not, or older values
    // won't be found.
    a.Value("FlipIntesities", m_flipped);
    a.Value("EnableVolumeMask", m_enableMask);
    a.Value("ObtainedByThreshold", m_byThreshold);
    a.Value("ObtainedWithAI", m_withAI);
    a.Value("ConversionMapExist", m_conversionMap);
    a.Value("MaxRange", m_thicknessRange);
    a.Volume("Volume", m_volume);
    a.Volume("VolumeMask", m_mask);
    a.Value("CapValue", m_capValue);
    a.Value("FillType", m_fillType);
    a.Parts("ImpressionShapes", "ImpressionShape", m_impressions);
}

QDomElement xVolumeLabel::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    // Has to come before the base class writes its part, or a surface from before the last brush
    // touches could be saved.
    if (m_lags) Reconstruct();
    QDomElement element = document.createElement("VolumeLabel");
    parent.appendChild(element);
    xVisualObject::WriteData(document, element, project);
    ArchiveWriter writer(document, element, project);
    Values(writer);
    return element;
}

bool xVolumeLabel::ReadOnElement(QDomElement& child, xLoadProject* project) {
    ArchiveReader reader(child, project);
    Values(reader);
    // Names that Values doesn't know belong to the base class; a known one that reads badly
    // returns false.
    return reader.IsKnown() ? reader.IsGood() : xVisualObject::ReadOnElement(child, project);
}

void xVolumeLabel::OnReadFinished(xLoadProject* project) {
    // An empty image means no mask, which the rest of the class expresses as null.
    if (m_mask && m_mask->GetNumberOfPoints() == 0) m_mask = nullptr;
    xVisualObject::OnReadFinished(project);
    // The stored surface may have been made of other voxels.
    if (m_volume->GetNumberOfPoints() > 0) MakeSurface(m_volume, m_flipped, m_mesh);
    UpdateLook();
}
