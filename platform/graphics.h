#pragma once

namespace platform {

/// Qt's windows and VTK's views share one kind of OpenGL context. Call it before the application object is made.
void PrepareGraphics();

}  // namespace platform
