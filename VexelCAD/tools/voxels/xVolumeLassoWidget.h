#pragma once

#include <vtkActor.h>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/PolygonPrism.h"

class x2DViewWidget;

class xVolumeLassoParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Add, QObject::tr("Add"), 0)
    PARAM_BUTTON(Remove, QObject::tr("Remove"), 0)
    PARAM_LABEL(Info, QObject::tr("Info: Hold CTRL to temporarly switch between add and remove modes."), 1)
    PARAM_LABEL(DeleteContours, QObject::tr("Delete all contours"), 2)
    PARAM_BUTTON(DeleteSagittal, QObject::tr("Sagittal"), 3)
    PARAM_BUTTON(DeleteCoronal, QObject::tr("Coronal"), 3)
    PARAM_BUTTON(DeleteAxial, QObject::tr("Axial"), 3)
};

/// Adds to a volume what the user draws a line around in a slice, or takes it out. Each outline is one step. What a
/// view shows of the volume can be taken out as a whole, to draw the slice anew or to fill it from its neighbours.
class xVolumeLassoWidget : public xWidget {
public:
    static constexpr TTool Kind{183};

    /// For the given volume, or else the selected ones.
    explicit xVolumeLassoWidget(const xVolumeLabel* label);
    ~xVolumeLassoWidget() override;

    bool IgnoreUndoWidget() const override { return true; }
    QString GetLabel() const override { return QObject::tr("Lasso"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    /// `turned`: Control is held.
    void SetMode(bool adds, bool turned);
    bool Adds() const { return m_adds != m_turned; }
    void SetOutline(std::vector<ml::vec3d> outline);
    void Accept();
    void DeleteContours(TViewMode mode);
    /// Changes the slice that a view shows, within the outline.
    static void Draw(PolygonPrism::Edit edit, const std::vector<ml::vec3d>& outline, const x2DViewWidget& slice,
                     xVolumeLabel& label, const QString& step);

    const int m_fixed;
    xVolumeLassoParams m_params;
    bool m_adds, m_turned = false;
    int m_target = -1;
    x2DViewWidget* m_view = nullptr;  ///< where the outline is drawn
    std::vector<ml::vec3d> m_outline;
    vtkNew<vtkPolyData> m_line;
    vtkNew<vtkActor> m_actor;
};
