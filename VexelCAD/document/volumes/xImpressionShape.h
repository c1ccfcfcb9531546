#pragma once

#include <vtkMatrix4x4.h>
#include <vtkNew.h>

#include "VexelCAD/io/project/xSerialize.h"
#include "VexelCAD/library/mesh/xPolyData.h"

/// A window that was stamped into a volume: a cylinder of radius 1 and height 1 around the origin, moved into the world
/// by a matrix. Surfaces that are made of the volume get it cut out exactly.
class xImpressionShape : public xSerialize {
public:
    xImpressionShape() = default;
    explicit xImpressionShape(vtkMatrix4x4* matrix) { m_matrix->DeepCopy(matrix); }

    vtkMatrix4x4* GetMatrix() const { return m_matrix; }
    xPolyDataPtr MakeMesh() const;

    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& child, xLoadProject* project) override;

private:
    vtkNew<vtkMatrix4x4> m_matrix;
};
