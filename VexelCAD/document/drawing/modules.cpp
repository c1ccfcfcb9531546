#include <vtkAutoInit.h>

// Actors, mappers and windows made here are those for OpenGL.
VTK_MODULE_INIT(vtkRenderingOpenGL2);
