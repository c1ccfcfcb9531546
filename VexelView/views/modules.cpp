// VTK makes its OpenGL classes through factories that have to be registered once. The build doesn't do it for
// each target, because that would give every target its own definitions and keep them from sharing headers.
#include <vtkAutoInit.h>

VTK_MODULE_INIT(vtkRenderingOpenGL2);
VTK_MODULE_INIT(vtkInteractionStyle);
VTK_MODULE_INIT(vtkRenderingFreeType);
VTK_MODULE_INIT(vtkRenderingVolumeOpenGL2);
