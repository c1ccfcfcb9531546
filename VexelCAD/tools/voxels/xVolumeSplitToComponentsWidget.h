/*
 * Declares the tool that splits volumes into their pieces, with its two buttons. A Source stands
 * for one volume and owns its components, and a Piece for one mesh shown from it. Pieces refer to
 * their source by position, and the selection refers to pieces by position, so these lists are
 * built and cleared together.
 */
#pragma once

#include "VexelCAD/document/volumes/VolumeComponents.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xVolumeSplitToComponentsParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(Deselect, QObject::tr("Deselect "), -1)
    PARAM_BUTTON(Split, QObject::tr("Split"), -1)
};

/// Shows the loose pieces of the visible volumes, and makes the one that is clicked an object of its own.
class xVolumeSplitToComponentsWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{115};

    /// Only volumes of the type, or all.
    explicit xVolumeSplitToComponentsWidget(std::optional<TCADObjectType> type);
    ~xVolumeSplitToComponentsWidget() override;

    QString GetLabel() const override { return QObject::tr("Split Volume"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    struct Source {
        /// Hides the object while its pieces are shown; a whole one stays, but faint.
        Source(xVolumeLabel* label, std::unique_ptr<VolumeComponents> components, bool whole);
        // An id and not a pointer, since the object may be gone by the time Split needs it.
        int id;
        std::unique_ptr<VolumeComponents> components;
        BorrowedLook look;
    };
    struct Piece {
        // `source` is the position in m_sources; `number` is the component's number within that
        // source, not the position in m_pieces.
        int source, number;
        xColor color;
        std::unique_ptr<xMeshLabel> label;
    };
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    void Detect();
    void Clear();
    void Select(int piece);
    void Hover(int piece);
    xColor GetColor(int piece) const;
    void Paint();
    void Split();

    const std::optional<TCADObjectType> m_type;
    xVolumeSplitToComponentsParams m_params;
    // In a list the sources stay at their address while more are added. Piece::source counts from
    // its beginning.
    std::list<Source> m_sources;
    std::vector<Piece> m_pieces;
    xPicker m_picker;
    // Indexes into m_pieces, or -1 for none.
    int m_selected = -1, m_hovered = -1;
    // m_dragging stops hovering between press and release, so the release acts on the piece that
    // was pressed.
    bool m_dragging = false, m_splitting = false;
    // Where the left button went down, in the view's pixels; a release close by counts as a click.
    QPoint m_pressed;
};
