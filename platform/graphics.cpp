#include "platform/graphics.h"

#include <QSurfaceFormat>

void platform::PrepareGraphics() {
    QSurfaceFormat format;
    format.setRenderableType(QSurfaceFormat::OpenGL);
    format.setVersion(3, 2);
    format.setProfile(QSurfaceFormat::CoreProfile);
    format.setDepthBufferSize(24);
    format.setStencilBufferSize(8);
    // No alpha: Qt would give every window a transparent ground and clear it before each repaint.
    QSurfaceFormat::setDefaultFormat(format);
}
