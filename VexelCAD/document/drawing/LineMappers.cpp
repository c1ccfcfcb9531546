/*
 * Gives VTK's two OpenGL line mappers their own answer to whether lines are wide. VTK's answer
 * also depends on the width that OpenGL claims to support; here only the actor's width counts.
 * Callers see just the base types and own the result through a smart pointer.
 */
#include "VexelCAD/document/drawing/LineMappers.h"

#include <vtkActor.h>
#include <vtkActor2D.h>
#include <vtkObjectFactory.h>
#include <vtkOpenGLPolyDataMapper.h>
#include <vtkOpenGLPolyDataMapper2D.h>
#include <vtkProperty.h>
#include <vtkProperty2D.h>

namespace {

class LineMapper2D : public vtkOpenGLPolyDataMapper2D {
public:
    static LineMapper2D* New();
    vtkTypeMacro(LineMapper2D, vtkOpenGLPolyDataMapper2D);

protected:
    // True makes VTK build the width in its shaders; at 1 or below a plain line is enough.
    bool HaveWideLines(vtkViewport*, vtkActor2D* actor) override { return actor->GetProperty()->GetLineWidth() > 1; }
};
vtkStandardNewMacro(LineMapper2D);

class LineMapper3D : public vtkOpenGLPolyDataMapper {
public:
    static LineMapper3D* New();
    vtkTypeMacro(LineMapper3D, vtkOpenGLPolyDataMapper);

protected:
    // The same rule for lines in space.
    bool HaveWideLines(vtkRenderer*, vtkActor* actor) override { return actor->GetProperty()->GetLineWidth() > 1; }
};
vtkStandardNewMacro(LineMapper3D);

}  // namespace

vtkSmartPointer<vtkPolyDataMapper2D> MakeLineMapper2D() {
    return vtkSmartPointer<LineMapper2D>::New();
}

vtkSmartPointer<vtkPolyDataMapper> MakeLineMapper3D() {
    return vtkSmartPointer<LineMapper3D>::New();
}
