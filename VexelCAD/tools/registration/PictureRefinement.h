#pragma once

#include <vtkNew.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/base/ToolParts.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"

/// Lets the user correct where a picture lies. The surface stands before it with a red outline, and handles move it
/// until that fits. Both are copies that the document doesn't hold. A part for tools, in the space view.
class PictureRefinement : public ToolParts {
public:
    /// Begins with the picture moved like this.
    PictureRefinement(const xMeshLabel& picture, const xMeshLabel& surface, vtkMatrix4x4* move);
    ~PictureRefinement();

    /// While on, the handles move themselves.
    void SetReOrientate(bool on) { m_handles.SetReOrientate(on); }
    /// How the picture has to be moved so that it fits the surface in its own place.
    void GetMove(vtkMatrix4x4* move) const;
    xMeshLabel& GetSurface() { return m_surface; }

private:
    vtkNew<vtkMatrix4x4> m_found, m_back;  ///< the second leads from the surface's own place into its frame
    xMeshLabel m_picture, m_surface;
    xMeshLabelTransformWidget m_handles;
};
