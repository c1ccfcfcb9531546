#pragma once

#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/SliceBalls.h"

class xToothSegmentationParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ClearAllPoints, QObject::tr("Clear All"), 2)
    PARAM_BUTTON(ExportSegmentations, QObject::tr("Export Segmentations"), 3)
};

/// Takes the places in the slices of the CT where the user sees a tooth, and marks them there. Marks can be dragged,
/// and with ALT clicked away. Who starts the tool finds the teeth there.
class xToothSegmentationWidget : public xWidget {
public:
    static constexpr TTool Kind{138};

    xToothSegmentationWidget();

    /// The tooth that the next click is for, as the user calls it; empty: none. `any`: there are teeth.
    void SetTooth(const QString& name, bool any);
    struct Mark {
        int tooth;
        QString name;
        ml::vec3d place;  ///< in the patient
        bool chosen = false;
    };
    void SetMarks(std::vector<Mark> marks);

    /// The middle of the tooth, in the patient.
    std::function<void(const ml::vec3d& place)> Clicked;
    /// The user has dragged the mark of a tooth elsewhere, clicked on it, or clicked it away.
    std::function<void(int tooth, const ml::vec3d& place)> Moved;
    std::function<void(int tooth)> Chosen, Removed;
    /// The user wants the next tooth, to the patient's left (1) or right (-1).
    std::function<void(int way)> Step;
    std::function<void()> Clear;
    /// Files for other programs. Only a setting offers them.
    std::function<void()> Export;

    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    QString GetLabel() const override { return QObject::tr("Tooth Segmentation"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override;

private:
    void ShowMarks();

    QString m_tooth;
    bool m_pressed = false;
    std::vector<Mark> m_marks;
    std::optional<std::size_t> m_held;  ///< among the marks
    ml::vec3d m_from;                   ///< where that was
    SliceBalls m_balls;
    xToothSegmentationParams m_params;
};
