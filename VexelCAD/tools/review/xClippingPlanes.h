#pragma once

#include <vtkAbstractMapper.h>
#include <vtkActor.h>
#include <vtkPlane.h>
#include <vtkPolyData.h>
#include <vtkSmartPointer.h>

#include <QTimer>
#include <memory>
#include <vector>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/library/ml/vec3.h"

class xViewWidget;

/// Cuts away what lies behind it. It runs through the box around all that the view shows, along its normal.
class xClippingPlane {
public:
    const xColor& GetColor() const { return m_color; }
    bool GetActivated() const { return m_activated; }
    /// Whether it turns with the camera.
    bool GetRotate() const { return m_rotate; }
    /// 0 where its way enters the box, 1 where it leaves that.
    double GetPosition() const { return m_position; }

private:
    friend class xClippingPlanes;
    vtkNew<vtkPlane> m_plane;
    xColor m_color;
    bool m_activated = true, m_rotate = false, m_inverted = false;
    double m_position = 0.5, m_length = 0;
    ml::vec3d m_start, m_normal;
    vtkNew<vtkPolyData> m_cut;
    vtkSmartPointer<vtkActor> m_line;
};

/// Up to six planes that cut the document's objects and the CT open in the space view, with lines in the objects'
/// colours where they cut. Whoever adds a volume to the view or takes it out notifies the view's callbacks
/// void(vtkVolume*).
class xClippingPlanes : private IxMeshLabelEvent, private IxObjectsChangeEvent {
public:
    /// The view outlives this.
    explicit xClippingPlanes(xViewWidget& space);
    ~xClippingPlanes() override;

    const std::vector<std::unique_ptr<xClippingPlane>>& GetPlanes() const { return m_planes; }
    bool CanAddClippingPlane() const { return !m_free.empty(); }
    /// Through the middle, facing the viewer.
    void AddClippingPlane();
    void RemoveClippingPlane(const xClippingPlane& plane);

    void SetActivated(xClippingPlane& plane, bool activated);
    void SetRotate(xClippingPlane& plane, bool rotate);
    void SetPosition(xClippingPlane& plane, double position);
    /// It keeps its place and cuts the other side away.
    void Invert(xClippingPlane& plane);
    /// Between left and right.
    void MiddlePlane(xClippingPlane& plane);

    std::function<void()> Changed;  ///< planes came, went or moved without the user's hand

private:
    enum class Place { Kept, Middle };
    void Update(xClippingPlane& plane, const ml::vec3d& normal, Place place);
    void Move(xClippingPlane& plane);
    ml::vec3d Looking() const;
    void FollowCamera();
    void Apply();
    void Unfollow();
    void Cut(xClippingPlane& plane) const;
    void OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel*) override { Later(); }
    void OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel*) override { Later(); }
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override { Later(); }
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty what) override {
        if (what == TVisualObjectProperty::Visibility || what == TVisualObjectProperty::Color) Later();
    }
    void Later() {
        if (!m_planes.empty()) m_later.start();
    }

    xViewWidget& m_space;
    std::vector<std::unique_ptr<xClippingPlane>> m_planes;
    std::vector<xColor> m_free;
    std::vector<vtkSmartPointer<vtkAbstractMapper>> m_clipped;
    std::vector<std::weak_ptr<xVisualObject>> m_followed;  ///< bodies of voxels, which tell by themselves
    QTimer m_later;
};
