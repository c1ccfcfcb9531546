#pragma once

#include <vtkImageSlice.h>

#include "VexelCAD/document/volumes/SliceHoles.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xVolumeFillHoles2DParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(SelectAllLabel, QObject::tr("Select All:"), 1)
    PARAM_BUTTON(SelectAllSagittal, QObject::tr("Sagittal"), 2)
    PARAM_BUTTON(SelectAllCoronal, QObject::tr("Coronal"), 2)
    PARAM_BUTTON(SelectAllAxial, QObject::tr("Axial"), 2)
    PARAM_BUTTON(ClearSelection, QObject::tr("Clear Selection"), 3)
    PARAM_BUTTON(Fill, QObject::tr("Fill"), 4)
};

/// Shows the holes of a volume in the slices that are in view, and fills those that are selected. The selection lies in
/// one view at a time.
class xVolumeFillHoles2DWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{185};

    explicit xVolumeFillHoles2DWidget(const xVolumeLabel* label);
    ~xVolumeFillHoles2DWidget() override;

    QString GetLabel() const override { return QObject::tr("Fill Holes 2D"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    struct Slice {
        int axis = 0, index = -1;
        std::optional<SliceHoles> holes;
        std::vector<char> selected;  ///< by the holes' numbers
        int hovered = 0;
        vtkNew<vtkImageData> picture;
        vtkNew<vtkImageSlice> actor;
    };
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    Slice& Add(xView* view);
    void Detect(xView* view, Slice& slice);
    void Paint(Slice& slice) const;
    void Hover(xView* view, int hole);
    /// All holes of a view, or with -1 none anywhere.
    void Select(int axis);
    void Update();
    void Fill();

    const int m_id;
    xVolumeFillHoles2DParams m_params;
    std::map<xView*, Slice> m_slices;
    int m_axis = 2;  ///< of the view that the selection lies in
    bool m_dragging = false;
    QPoint m_pressed;
};
