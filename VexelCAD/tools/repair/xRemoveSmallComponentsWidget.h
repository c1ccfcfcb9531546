#pragma once

#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xRemoveSmallComponentsParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(int, RemovalRatio, QObject::tr("Size Ratio"), "%", 25, 0, 100, 1, -1)
    PARAM_BUTTON(ClearSelection, QObject::tr("Clear Selection"), -1)
    PARAM_BUTTON(Apply, QObject::tr("Remove"), -1)
};

/// Shows the loose pieces of a mesh and removes those that are selected: small ones at first, clicked ones after that.
class xRemoveSmallComponentsWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{22};

    explicit xRemoveSmallComponentsWidget(xMeshLabel* object);
    ~xRemoveSmallComponentsWidget() override;

    /// Selects the pieces whose volume is below the chosen part of the largest one's.
    void UpdateComponentSelection();
    void RemoveComponents();

    QString GetLabel() const override { return QObject::tr("Remove Isolated Components"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    struct Piece {
        int region;
        double volume;
        bool selected;
        std::unique_ptr<xMeshLabel> label;
    };

    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    void OnStarted() override { DetectComponents(); }
    void DetectComponents();
    void Hover(int piece);
    void Paint(std::size_t piece);
    void EnableButtons();

    xMeshLabel* const m_object;
    const int m_id;
    xRemoveSmallComponentsParams m_params;
    BorrowedLook m_hidden;
    std::vector<long long> m_regions;  ///< of each triangle
    std::vector<Piece> m_pieces;
    xPicker m_picker;
    int m_hovered = -1;
    bool m_dragging = false;
    QPoint m_pressed;
};
