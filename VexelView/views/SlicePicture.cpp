/*
 * Keeps the sampled values of one slice and colours them for either of two targets, the texture of
 * a VTK frame or a QImage. Update comes first and cuts anew only when the frame has changed. A new
 * window merely drops m_pixels, which Draw fills again when it needs them.
 */
#include "VexelView/views/SlicePicture.h"

#include <vtkOpenGLFramebufferObject.h>
#include <vtkOpenGLRenderWindow.h>
#include <vtkTextureObject.h>

#include <QImage>
#include <QOpenGLContext>
#include <QOpenGLFunctions>

void SlicePicture::Update(const VoxelGrid& grid, const SliceFrame& frame, const GreyWindow& window) {
    const bool moved = frame != m_frame;
    if (!moved && window == m_window) return;
    if (moved) SampleSlice(grid, frame, m_values);
    m_frame = frame;
    m_window = window;
    m_pixels.clear();
}

bool SlicePicture::Paint(QImage& frame) const {
    // PaintScreen writes one 32-bit pixel for each value with no check of its own, so the sizes
    // must agree.
    if (m_values.empty() || frame.width() != m_frame.Width || frame.height() != m_frame.Height) return false;
    PaintScreen(m_values, m_window, m_frame.Width, reinterpret_cast<std::uint32_t*>(frame.bits()));
    return true;
}

void SlicePicture::Draw(vtkRenderWindow* window) {
    if (m_pixels.empty()) PaintGrey(m_values, m_window, m_pixels);
    // Straight into the frame's texture: where graphics run on the processor, a textured area costs as much as
    // everything else in the view.
    auto* const frame = static_cast<vtkOpenGLRenderWindow*>(window)->GetRenderFramebuffer();
    vtkTextureObject* const texture = frame->GetColorAttachmentAsTextureObject(0);
    // The upload covers exactly m_frame's size; a texture of another size is left as it is.
    if (!texture || int(texture->GetWidth()) != m_frame.Width || int(texture->GetHeight()) != m_frame.Height) return;
    QOpenGLFunctions* const gl = QOpenGLContext::currentContext()->functions();
    texture->Activate();
    gl->glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, m_frame.Width, m_frame.Height, GL_RGBA, GL_UNSIGNED_BYTE,
                        m_pixels.data());
    texture->Deactivate();
}
