/*
 * Declares a tool that adds what the CT shows between two values to a volume, within a box the
 * user can drag. The base class brings the box and the target. This one adds the limits, the tint
 * that previews them and pickers that take over the mouse while switched on.
 */
#pragma once

#include "VexelCAD/tools/slices/SliceTint.h"
#include "VexelCAD/tools/slices/xBoxRegionWidget.h"

class xThresholdWidgetParams : public xBoxRegionParams {
    Q_OBJECT
    PARAM_NUMBER(float, UpperThreshold, QObject::tr("Upper Threshold"), "", 1024, -1e6f, 1e6f, 5, 0)
    PARAM_NUMBER(float, LowerThreshold, QObject::tr("Lower Threshold"), "", 0, -1e6f, 1e6f, 5, 1)
    PARAM_SWITCH(LowerEyedropper, QObject::tr("Lower Picker"), false, 3)
    PARAM_SWITCH(UpperEyedropper, QObject::tr("Upper Picker"), false, 3)
    PARAM_BUTTON(ResetROI, QObject::tr("Reset Region"), 4)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 5)
};

/// Adds to a volume what the CT shows between two values in a box.
class xThresholdWidget : public xBoxRegionWidget {
public:
    static constexpr TTool Kind{144};

    explicit xThresholdWidget(const xVolumeLabel* label);
    ~xThresholdWidget() override;

    QString GetLabel() const override { return QObject::tr("Threshold"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    // Starts with the whole region, so Apply can work before a box was dragged.
    void OnStarted() override { m_box.SelectAll(); }
    void Accept() override;
    void Show();
    // While this holds, presses and moves do not reach the box.
    bool Picks() const { return m_params.LowerEyedropper.Value || m_params.UpperEyedropper.Value; }
    void PickValue(int x, int y, const xViewWidget* view);

    // Chosen once at construction and may be null, which the methods that read it check or rule
    // out by never being connected.
    const vtkSmartPointer<vtkImageData> m_ct;
    xThresholdWidgetParams m_params;
    SliceTint m_tint;
    // True from a press in a slice with a picker on until the release.
    bool m_picking = false;
};
