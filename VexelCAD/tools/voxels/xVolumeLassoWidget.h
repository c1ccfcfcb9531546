#pragma once

#include <vtkActor.h>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class x2DViewWidget;

class xVolumeLassoParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Add, QObject::tr("Add"), 0)
    PARAM_BUTTON(Remove, QObject::tr("Remove"), 0)
    PARAM_LABEL(Info, QObject::tr("Info: Hold CTRL to temporarly switch between add and remove modes."), 1)
};

/// Adds to a volume what the user draws a line around in a slice, or takes it out. Each outline is one step.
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

    const int m_fixed;
    xVolumeLassoParams m_params;
    bool m_adds, m_turned = false;
    int m_target = -1;
    x2DViewWidget* m_view = nullptr;  ///< where the outline is drawn
    std::vector<ml::vec3d> m_outline;
    vtkNew<vtkPolyData> m_line;
    vtkNew<vtkActor> m_actor;
};
