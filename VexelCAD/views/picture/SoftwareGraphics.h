#pragma once

#include <QOpenGLContext>
#include <QOpenGLFunctions>

/// Whether the current context draws on the processor, where what graphics cards do in passing takes its time.
inline bool IsSoftwareGraphics() {
    constexpr unsigned int renderer = 0x1F01;
    const auto* const name = QOpenGLContext::currentContext()->functions()->glGetString(renderer);
    const QByteArray text = QByteArray(reinterpret_cast<const char*>(name)).toLower();
    return text.contains("llvmpipe") || text.contains("softpipe") || text.contains("swiftshader") ||
           text.contains("software");
}
