#pragma once

#include "VexelCAD/library/joints/SlotPrism.h"
#include "VexelCAD/tools/barparts/PlacingTool.h"

class PolygonOnView;
class SlotShape;

class xRidoDidAddSlotsParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ApplyAddingSlot, QObject::tr("Apply"), 1)
    PARAM_BUTTON(RejectAddingSlot, QObject::tr("Reject"), 2)
    PARAM_BUTTON(AddSlot, QObject::tr("Add Slot"), 3)
    PARAM_BUTTON(AddSlotFromLibrary, QObject::tr("Add Slot From Library"), 3)
    PARAM_BUTTON(SaveSlotToLibrary, QObject::tr("Save Slot To Library"), 3)
    PARAM_BUTTON(RemoveLastSlot, QObject::tr("Remove Last Slot"), 4)
    PARAM_BUTTON(RemoveSelectedSlot, QObject::tr("Remove Selected Slot"), 4)
    PARAM_BUTTON(RemoveAllSlots, QObject::tr("Remove All Slots"), 4)
    PARAM_NUMBER(float, OffsetSlot, QObject::tr("Offset Slot"), "mm", 0, -1, 1, 0.01f, 9)
    PARAM_NUMBER(float, SlotHeight, QObject::tr("Slot Height"), "mm", 5, 0.1f, 20, 0.01f, 10)
    PARAM_LABEL(Help, QObject::tr("Help"), 16)
    PARAM_LABEL(SlotGlobalMovements,
                QObject::tr("Enable/Disable Slot Global Movements: SHIFT + Left Mouse Button on Selected Slot"), 17)
    PARAM_LABEL(SlotLocalMovements,
                QObject::tr("Enable/Disable Slot Local Movements: CTRL + Left Mouse Button on Selected Slot"), 18)
};

/// Draws slots across the view or lets one from a library follow the mouse, moves them by handles and drags their
/// sides. The panel that starts it keeps them.
class xRidoDidAddSlotsWidget : public PlacingTool, private IxUndoManagerEvent, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{163};

    explicit xRidoDidAddSlotsWidget(xMeshLabel*);
    ~xRidoDidAddSlotsWidget() override;

    xRidoDidAddSlotsParams& GetButtons() { return m_params; }
    /// Slots are shaped and moved, but none come or go.
    void SetOnlyEdits();

    /// Before their objects may go. What was begun on one goes on when it is set again.
    void Release();
    /// By their numbers. Whatever was begun on another one ends.
    void SetSlots(const std::map<int, xMeshLabel*>& all, int selected);
    /// As it is seen by whoever looks at its top, around 0. It lies on the bodies as their surface does there.
    void PlaceSlot(const SlotPrism& slot, const std::vector<xMeshLabel*>& bodies);

    std::function<void(int number)> Selected;
    std::function<void(const std::vector<ml::vec3d>& outline, const ml::vec3d& up)> Drawn;
    std::function<void(const SlotPrism& slot)> PutDown;
    std::function<void(int number, const SlotPrism& slot)> Shaped;
    std::function<void()> Moved;  ///< one of them, or that was undone

    QString GetLabel() const override { return QObject::tr("Slots"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    enum class Mode { Select, Move, Shape };
    void OnUndoManagerChange(IxUndoManagerEvent*, TUndoManager) override;
    void OnUndoManagerPop(IxUndoManagerEvent*) override {}
    /// A hidden slot loses its handles.
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;
    /// The number of the slot under the mouse, or 0.
    int Find(int x, int y, const xViewWidget* view) const;
    ml::frame Lie(const ml::vec3d& place) const;
    void Work(int slot, Mode mode);
    void Draw(bool on);
    void ShowButtons();

    xRidoDidAddSlotsParams m_params;
    std::map<int, xMeshLabel*> m_slots;
    int m_selected = 0;
    Mode m_mode = Mode::Select;
    bool m_onlyEdits = false, m_waiting = false;
    ml::frame m_view;  ///< as the viewer sees it
    struct Facet {
        ml::vec3d place, normal;  ///< as long as it is large
    };
    std::vector<Facet> m_ground;         ///< under the slot that is being placed
    double m_reach = 0;                  ///< of that slot
    PolygonOnView* m_polygon = nullptr;  ///< parts
    SlotShape* m_shape = nullptr;
};
