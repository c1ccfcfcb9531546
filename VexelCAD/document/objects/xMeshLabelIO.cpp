/*
 * Writes and reads a mesh label through one list of fields, Values, which runs with a writer or a
 * reader so that names match both ways. OnReadFinished then fits the arrays read to the mesh's
 * points and only afterwards starts observing.
 */
#include <vtkPointData.h>

#include "VexelCAD/document/objects/ObjectArchive.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/ArrayNames.h"

template <class Archive>
void xMeshLabel::Values(Archive& a) {
    a.Value("SplitMesh", m_splitMesh);
    a.Value("CurvatureRendering", m_curvatureRendering);
    a.Value("StaticMode", m_static);
    a.Value("EnableTextureColor", m_textureColor);
    a.PointBytes("Colors", m_mesh, xArrayNames::Colors);
    a.Texture(m_mesh, m_textureImage);
    a.List("ProtectionMask", m_protectionMask);
    a.Value("CustomActorProperties", m_customActorProperties);
}

QDomElement xMeshLabel::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    QDomElement element = document.createElement("MeshLabel");
    parent.appendChild(element);
    xVisualObject::WriteData(document, element, project);
    ArchiveWriter writer(document, element, project);
    Values(writer);
    return element;
}

bool xMeshLabel::ReadOnElement(QDomElement& child, xLoadProject* project) {
    ArchiveReader reader(child, project);
    Values(reader);
    // A child that no entry in Values recognises is left to the base class.
    return reader.IsKnown() ? reader.IsGood() : xVisualObject::ReadOnElement(child, project);
}

void xMeshLabel::OnReadFinished(xLoadProject* project) {
    xVisualObject::OnReadFinished(project);
    // Elements come in any order, and a damaged project may hold data for another mesh.
    const vtkIdType points = m_mesh->GetNumberOfPoints();
    // Missing bytes become 0, meaning unprotected: 900 bytes for 1000 points gain 100 zeros. An
    // empty mask stays empty.
    if (!m_protectionMask.empty()) m_protectionMask.resize(static_cast<size_t>(points));
    vtkDataArray* colors = m_mesh->GetPointData()->GetArray(xArrayNames::Colors);
    if (colors && colors->GetNumberOfTuples() != points) m_mesh->GetPointData()->RemoveArray(xArrayNames::Colors);
    vtkDataArray* const places = m_mesh->GetPointData()->GetArray(xArrayNames::Texture2DCoordinates);
    // The member is emptied so that the check below can tell whether InitializeTexture accepted
    // the picture; if not, the coordinates go too.
    const vtkSmartPointer<vtkImageData> texture = std::exchange(m_textureImage, nullptr);
    InitializeTexture(places, texture);
    if (!m_textureImage) m_mesh->GetPointData()->RemoveArray(xArrayNames::Texture2DCoordinates);
    Observe();
    // Comes after Observe, so that the callback hears of it.
    m_mesh->Modified();
    UpdateCurvature();
}
