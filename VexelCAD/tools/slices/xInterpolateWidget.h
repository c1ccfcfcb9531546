#pragma once

#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/slices/xBoxRegionWidget.h"

class xInterpolateWidgetParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 0)
};

/// Fills the slices of a volume that lie between those in which the user drew, in a box or everywhere. What comes out
/// is shown in grey before.
class xInterpolateWidget : public xBoxRegionWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{141};

    explicit xInterpolateWidget(const xVolumeLabel* label);
    ~xInterpolateWidget() override;

    QString GetLabel() const override { return QObject::tr("Interpolate"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    void OnStarted() override { Update(); }
    void Accept() override;
    void Update();
    void ShowResult(vtkImageData* voxels, xPolyData* surface);
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override {
        dispatch([this] { Update(); });
    }
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    xInterpolateWidgetParams m_params;
    std::unique_ptr<xVolumeLabel> m_shown;
    Preview m_preview;
};
