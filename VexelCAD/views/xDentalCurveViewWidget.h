#pragma once

#include <vtkActor.h>
#include <vtkPolyData.h>

#include <QTimer>
#include <map>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "VexelCAD/views/xDentalCurve.h"

/// The panorama: the CT laid flat along the dental arch, with the outlines of the objects. Two lines mark where the
/// slices meet; the mouse moves them along the arch, where the coronal one then lies across it, and its wheel leads to
/// its sides. By the rings on its line the coronal one leans along the arch. Tools have no part in it. Made while the
/// CAD module is loaded.
class xDentalCurveViewWidget : public x2DViewWidget,
                               private IxMeshLabelEvent,
                               private IxObjectsChangeEvent,
                               private IxResliceChangeEvent {
    Q_OBJECT
public:
    /// `height` of the picture, in mm. The CT has to outlive the view.
    xDentalCurveViewWidget(const xDentalCurve& curve, double height, xDataset& ct, QWidget* parent);
    ~xDentalCurveViewWidget() override;

    void MoveOrigin(int x, int y) override;
    void DragHandle(QPoint from, QPoint to) override;
    bool ShowsWorld() const override { return false; }
    ml::vec3d FromWorld(const ml::vec3d& place) const override { return m_curve.ToDental(place); }
    ml::vec3d ToWorld(const ml::vec3d& shown) const override { return m_curve.ToWorld(shown); }

protected:
    void showEvent(QShowEvent* event) override;
    void UpdateLineIndicators() override;
    std::optional<ml::vec3d> FindOutline(const xVisualObject& object, const ml::vec3d& place) override;

private:
    struct Outline {
        vtkNew<vtkPolyData> lines;
        vtkNew<vtkActor> actor;
        bool stale = true;
        vtkMTimeType changed = 0;  ///< when the surface was cut
    };
    xDentalCurveViewWidget(const xDentalCurve& curve, std::unique_ptr<xDataset> flat, xDataset& ct, QWidget* parent);
    void Align(const ml::vec3d& dental);
    /// -1: all objects have changed.
    void Follow(int object);
    void Update();
    void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel* label) override;
    void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel* label) override;
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int id) override { Follow(id); }
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty) override;
    void OnMPRPlaneChange(IxResliceChangeEvent*, int) override {}
    void OnMPROriginChange(IxResliceChangeEvent*) override { Refresh(); }
    void OnDentalCurveChange(IxResliceChangeEvent*) override {}
    void OnDentalPlaneChange(IxResliceChangeEvent*, int) override {}
    void OnDentalOriginChange(IxResliceChangeEvent*) override {}
    void OnOriginChange(IxResliceChangeEvent*) override { Refresh(); }
    void OnEnableDisableRotations(IxResliceChangeEvent*, bool) override {}

    const xDentalCurve m_curve;
    const std::unique_ptr<xDataset> m_flat;
    xDataset& m_ct;
    std::map<int, Outline> m_outlines;  ///< by the numbers of their objects
    QTimer m_later;
};
