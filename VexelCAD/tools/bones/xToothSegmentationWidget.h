#pragma once

#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xToothSegmentationParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ClearAllPoints, QObject::tr("Clear All"), 2)
    PARAM_BUTTON(ExportSegmentations, QObject::tr("Export Segmentations"), 3)
};

/// Takes the places in the slices of the CT where the user sees a tooth. Who starts the tool finds the teeth there.
class xToothSegmentationWidget : public xWidget {
public:
    static constexpr TTool Kind{138};

    xToothSegmentationWidget();

    /// The tooth that the next click is for, as the user calls it; empty: none. `any`: there are teeth.
    void SetTooth(const QString& name, bool any);

    /// The middle of the tooth, in the patient.
    std::function<void(const ml::vec3d& place)> Clicked;
    /// The user wants the next tooth, to the patient's left (1) or right (-1).
    std::function<void(int way)> Step;
    std::function<void()> Clear;
    /// Files for other programs. Only a setting offers them.
    std::function<void()> Export;

    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    QString GetLabel() const override { return QObject::tr("Tooth Segmentation"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

private:
    QString m_tooth;
    bool m_pressed = false;
    xToothSegmentationParams m_params;
};
