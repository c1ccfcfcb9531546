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
/// Derived tools do the same with other bodies.
class xRemoveSmallComponentsWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{22};

    explicit xRemoveSmallComponentsWidget(xMeshLabel* object)
        : xRemoveSmallComponentsWidget(static_cast<xVisualObject*>(object)) {}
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

protected:
    explicit xRemoveSmallComponentsWidget(xVisualObject* object);

    struct Found {
        int region;  ///< its number, for Remove
        xPolyDataPtr mesh;
    };
    /// The pieces in the object's frame. On a worker.
    virtual std::vector<Found> FindPieces();
    /// One step of the object. False when it failed, and the user knows why.
    virtual bool Remove(const std::vector<int>& kept, const std::vector<int>& removed);
    int GetRatio() const { return m_params.RemovalRatio.Value; }

    xVisualObject* const m_object;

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
