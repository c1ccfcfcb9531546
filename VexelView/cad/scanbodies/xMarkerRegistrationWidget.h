#pragma once

#include "VexelCAD/io/implants/xMarkerRegistration.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/registration/PointPairs.h"

/// How the hand helps to find a scan body that isn't found by itself.
enum class MarkerFit {
    None,
    Brush,   ///< paints what the scan shows of it
    Points,  ///< marks the same places on the library's body and in the scan
    Widget   ///< puts the library's body there by handles
};

/// Asks where the scan bodies are in a jaw's scan. A click marks one; on demand the hand does more.
class xMarkerRegistrationWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{301};

    explicit xMarkerRegistrationWidget(xMeshLabel* scan);
    ~xMarkerRegistrationWidget() override;

    xMeshLabel* GetScan() const { return m_object; }
    /// What is known of the jaw's implants. Who keeps it calls this again after a change.
    void Show(const ToothImplants& implants, int active);

    /// `body` stands at the pose: about where it belongs for the handles, beside it for the points.
    void StartFit(MarkerFit how, xPolyData* body, const teeth::ToothPose& pose);
    void EndFit();
    MarkerFit GetFit() const { return m_fit; }
    /// Null without one.
    teeth::ToothPose GetBodyPose() const;
    /// In the patient.
    std::vector<ScanBody::Pair> GetPairs() const;
    /// The scan's triangles that were painted, in the patient.
    xPolyDataPtr GetPainted() const;

    /// A place was marked on the scan.
    std::function<void(const ml::vec3d& point)> OnRegistrationPointsComplete;

    QString GetLabel() const override { return QObject::tr("Marker Registration"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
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

    MarkerFit m_fit = MarkerFit::None;
    std::unique_ptr<xMeshLabel> m_body;
    xMeshLabelTransformWidget* m_handles = nullptr;
    xAreaSelectionWidget* m_brush = nullptr;
    xUndo m_marks;  ///< under which the history keeps what was painted or marked
    PointPairs m_pairs;
};
