#pragma once

#include <vtkSmartPointer.h>

#include <QColor>
#include <map>
#include <memory>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/scene/ObjectTypes.h"
#include "VexelView/views/viewTypes.h"

class vtkActor;
class vtkPolyData;
class vtkPolyDataMapper;
class vtkRenderer;
class vtkTubeFilter;
class xViewWidgetBase;

/// How a panoramic curve looks: a tube in the 3-D view, or a line over the slices.
class TCurveVTK {
public:
    /// Type 0 has no place in the 3-D view; then the renderer may be null.
    TCurveVTK(vtkRenderer* renderer, TObjectType type);
    ~TCurveVTK();
    TCurveVTK(const TCurveVTK&) = delete;
    TCurveVTK& operator=(const TCurveVTK&) = delete;

    // What is drawn. All lengths are volume units.
    void Create3DSpline(const std::vector<VolumePoint>& points, double radius);
    /// A smooth line, moved sideways by `offset`, in dashes of `dash` samples with gaps as long; up to 2: no gaps.
    void CreateCPRCurveRepresentation(const std::vector<VolumePoint>& points, double sampleDistance,
                                      const VolumeVector& up, double offset, int dash);

    void SetCurveColor(const QColor& color, bool visible);
    vtkActor* GetCurveActor() const;

    /// Panoramic curves (type 9) show their line on slices.
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event);

private:
    class Line;

    vtkSmartPointer<vtkRenderer> m_renderer;
    TObjectType m_type;
    bool m_visible = true;
    QColor m_color = Qt::magenta;
    vtkSmartPointer<vtkPolyData> m_curve;
    vtkSmartPointer<vtkTubeFilter> m_tube;
    vtkSmartPointer<vtkPolyDataMapper> m_mapper;
    vtkSmartPointer<vtkActor> m_actor;
    std::map<xViewWidgetBase*, std::unique_ptr<Line>> m_lines;
};
