#pragma once

#include "VexelCAD/io/implants/xMarkerRegistration.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"

/// Asks where the scan bodies are in a jaw's scan. A click marks one; on demand its library's body can be put there by
/// handles.
class xMarkerRegistrationWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{301};

    explicit xMarkerRegistrationWidget(xMeshLabel* scan);
    ~xMarkerRegistrationWidget() override;

    int GetScanId() const { return m_object->GetId(); }
    /// What is known of the jaw's implants. Who keeps it calls this again after a change.
    void Show(const ToothImplants& implants, int active);
    /// A body with handles, standing there; null takes it away.
    void SetBody(xPolyData* body, const teeth::ToothPose& pose = {});
    bool HasBody() const { return m_body != nullptr; }
    teeth::ToothPose GetBodyPose() const;

    /// A place was marked on the scan.
    std::function<void(const ml::vec3d& point)> OnRegistrationPointsComplete;

    QString GetLabel() const override { return QObject::tr("Marker Registration"); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    bool Pick(int x, int y, const xViewWidget* view);
    void ShowPoints();

    ToothImplants m_implants;
    int m_active = 0;
    std::optional<ml::vec3d> m_marked;  ///< by the press that goes on
    vtkNew<vtkPolyData> m_points, m_axes[3];
    ToolActors m_actors;
    ToolLabels m_numbers;
    std::unique_ptr<xMeshLabel> m_body;
    xMeshLabelTransformWidget* m_handles = nullptr;
};
