/*
 * Attaches a picture to the label's mesh, shows it and turns it into point colours.
 * InitializeTexture stores the image and its coordinates and removes the colour array;
 * UpdateTexture builds m_texture from the stored image and hands it to the actors.
 * ConvertTextureToColor goes the other way and leaves the label without an image.
 */
#include <vtkActor.h>
#include <vtkOpenGLTexture.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/document/drawing/xRenderer.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/ArrayNames.h"

bool xMeshLabel::HasTextureOrColors() const {
    return m_textureImage || m_mesh->GetPointData()->HasArray(xArrayNames::Colors);
}

void xMeshLabel::InitializeTexture(vtkDataArray* coordinates, vtkImageData* image) {
    // Bad input leaves the label as it was: the coordinates must be pairs, one for each point of
    // the mesh.
    if (!image || image->GetNumberOfPoints() == 0 || !coordinates || coordinates->GetNumberOfComponents() != 2 ||
        coordinates->GetNumberOfTuples() != m_mesh->GetNumberOfPoints())
        return;
    vtkPointData* const data = m_mesh->GetPointData();
    coordinates->SetName(xArrayNames::Texture2DCoordinates);
    data->SetTCoords(coordinates);
    data->RemoveArray(xArrayNames::Colors);
    // Set before ComputeNormals, which closes the seams in the light only when there is an image.
    m_textureImage = image;
    // Keeps MeshModifiedCallback from running while the normals are written.
    m_updating = true;
    ComputeNormals();
    m_updating = false;
    ClearScreenshotBuffer();
    UpdateLook();
}

void xMeshLabel::ConvertTextureToColor() {
    if (!m_textureImage) return;
    TextureColors::TakeFromTexture(*m_mesh, m_textureImage);
    m_textureImage = nullptr;
    ClearScreenshotBuffer();
    UpdateLook();
}

void xMeshLabel::UpdateTexture(bool shown) {
    // A texture made from another image is stale, as is one whose image is gone.
    if (m_texture && m_texture->GetInput() != m_textureImage) m_texture = nullptr;
    if (m_textureImage && !m_texture) {
        m_texture = vtkSmartPointer<vtkOpenGLTexture>::New();
        m_texture->SetInputData(m_textureImage);
        m_texture->InterpolateOn();
        m_texture->MipmapOn();
        // A picture that repeats would blend into its other side at the edges.
        vtkDataArray* const places = m_mesh->GetPointData()->GetTCoords();
        const auto isWithin = [&](int axis) {
            const double* const range = places->GetRange(axis);
            return range[0] >= 0 && range[1] <= 1;
        };
        // Coordinates from 0 to 1 on both axes clamp; a range of 0 to 1.5 on either one makes the
        // picture repeat.
        m_texture->SetWrap(places && isWithin(0) && isWithin(1) ? vtkTexture::ClampToEdge : vtkTexture::Repeat);
    }
    vtkTexture* const texture = shown ? m_texture.Get() : nullptr;
    m_actor->SetTexture(texture);
    for (const auto& [view, actor] : m_viewActors) actor->SetTexture(texture);
    // The object's own colour would tint the picture.
    xRenderer::SetActorColor(m_actor, texture ? xColor(1, 1, 1) : GetOverrideColor());
}
