#pragma once

#include <set>

#include "VexelCAD/library/dies/GingivaSlot.h"
#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/PreSetLibrary.h"

class xGingivaSlotsParams : public QObject {
    Q_OBJECT
    PARAM_LIST(SlotList, QObject::tr("Slot"), {}, {}, -1, 0)
    PARAM_BUTTON(ApplyAddingSlot, QObject::tr("Apply"), 1)
    PARAM_BUTTON(RejectAddingSlot, QObject::tr("Reject"), 1)
    PARAM_BUTTON(AddSlot, QObject::tr("Add Slot"), 2)
    PARAM_BUTTON(AddSlotFromLibrary, QObject::tr("Add Slot From Library"), 3)
    PARAM_BUTTON(SaveSlotToLibrary, QObject::tr("Save Slot To Library"), 4)
    PARAM_BUTTON(RemoveSelectedSlot, QObject::tr("Remove Selected Slot"), 5)
    PARAM_BUTTON(RemoveLastSlot, QObject::tr("Remove Last Slot"), 6)
    PARAM_BUTTON(RemoveAllSlots, QObject::tr("Remove All Slots"), 7)
    PARAM_NUMBER(float, SlotHeight, QObject::tr("Slot Height"), "mm", 2, 0.5f, 15, 0.1f, 8)
    PARAM_BUTTON(MarginLineEdit, QObject::tr("Edit Margin Lines"), 9)
    PARAM_NUMBER(float, OffsetSlot, QObject::tr("Offset Slot"), "mm", 0.05f, 0, 1, 0.01f, 10)
    PARAM_SWITCH(FlatBase, QObject::tr("With Flat Base"), true, 10)
    PARAM_SWITCH(Primitives, QObject::tr("With Primitives"), false, 11)
    PARAM_NUMBER(float, Spacing, QObject::tr("Primitives Spacing"), "mm", 5, 1, 10, 0.1f, 12)
    PARAM_NUMBER(float, Height, QObject::tr("Primitives Height"), "mm", 2, 0.1f, 10, 0.1f, 13)
    PARAM_NUMBER(float, BottomRadius, QObject::tr("Primitives Bottom Radius"), "mm", 1, 0.1f, 10, 0.1f, 14)
    PARAM_NUMBER(float, TopRadius, QObject::tr("Primitives Top Radius"), "mm", 0.5f, 0.1f, 10, 0.1f, 15)
    PARAM_LABEL(Help, QObject::tr("Click a slot to select it, with CTRL to edit its points."), 16)
    PARAM_LABEL(SlotGlobalMovements, QObject::tr("Slot Global Movements: SHIFT + Left Mouse Button"), 17)
    PARAM_LABEL(
        SlotBottomMovements,
        QObject::tr("Drag the points of its bottom to shape that apart, with SHIFT + Left Mouse Button selected "
                    "ones together."),
        18)
};

/// What all slots of the models share. Also what the user keeps by name.
struct TGingivaSlotPreSetParams : TGingivaSlotParams {
    QString Name;
    float OffsetSlot = 0.05f;  ///< the gap around the gum

    const QString& GetName() const { return Name; }
    static void Fields(auto&& field) {
        field("Name", &TGingivaSlotPreSetParams::Name);
        field("OffsetSlot", &TGingivaSlotPreSetParams::OffsetSlot);
        TGingivaSlotParams::Fields(field);
    }
};

/// Draws the edges of the pieces of gum that come off a printed model: closed curves on its surface. A second line
/// shows the flat bottom of each piece. Where the curve goes, that follows; its own points lead it aside.
class xGingivaSlotsWidget : public xWidget {
public:
    static constexpr TTool Kind{109};
    /// In the world, with its control points as seeds.
    struct Slot : xMarginLine {
        float height = 2;                ///< from the lowest point of the line to the flat bottom below
        std::vector<ml::vec3f> below{};  ///< how far that is led aside below each seed; empty: nowhere
    };
    using Slots = std::vector<Slot>;

    explicit xGingivaSlotsWidget(xMeshLabel* model);

    void SetSlots(Slots lines);
    /// Out of the jaw, across the bottoms of all slots.
    void SetUp(const ml::vec3d& up);
    void SetValues(const TGingivaSlotPreSetParams& values);
    /// They split any body: the piece may be larger than its place, to hold there, and its bottom need not be flat.
    void SplitBodies();
    /// Of the jaw's prepared teeth, which can be corrected here too.
    void SetMargins(std::vector<xMarginLine> margins);
    std::function<void(const xMarginLine& line, const QString& step)> KeepMargin;
    /// Takes over each edit, which is to become a step of undo with that name.
    std::function<void(const Slots& lines, const QString& step)> Keep;
    std::function<void(const TGingivaSlotPreSetParams& values, const QString& step)> KeepValues;
    /// Slots that the user keeps by name, around 0 with z out of the jaw. Without them the tool offers no library.
    std::function<std::optional<Slot>()> TakeFromLibrary;
    std::function<void(const Slot& slot)> SaveToLibrary;

    QString GetLabel() const override { return QObject::tr("Gingiva Slots"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    TWidgetParams GetParams() override {
        return {{GetLabel(), &m_params, false, false},
                {QObject::tr("Pre-Set Library"), &m_preSets.Params, false, false}};
    }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override;

private:
    int Find(int x, int y, xViewWidget* view) const;
    /// The points of the selected slot's bottom below its seeds.
    std::vector<ml::vec3d> GetBottomPoints() const;
    int FindBottomPoint(int x, int y, const xViewWidget* view) const;
    /// How high the slot's bottom lies, along the way out of the jaw.
    double FloorOf(const Slot& slot) const;
    /// There, below a place.
    ml::vec3d Drop(const ml::vec3f& p, double floor) const;
    void DrawBottoms();
    /// A new slot, or the one of that number again.
    void Draw(int slot);
    void StopDrawing();
    void PlaceFromLibrary();
    /// From the library's frame to the world, or back: they turn into each other.
    ml::vec3f Turned(const ml::vec3f& p) const;
    /// Moved, and on the surface again.
    Slot PutDown(Slot slot, const ml::vec3d& way);
    /// Puts curves on the margin lines, or hands over those that were changed.
    void EditMargins(bool on);
    void Apply();
    void Change(Slots lines, const QString& step);
    void Refresh();
    TGingivaSlotPreSetParams GetValues() const;
    void ValuesChanged(const QString& step);

    xMeshLabel* const m_model;
    Slots m_slots;
    int m_selected = -1;
    ml::vec3d m_up{0, 0, 1};
    std::optional<Slot> m_pending;             ///< follows the mouse
    std::optional<ml::vec3d> m_grip;           ///< where the selected slot was taken to be moved
    ml::vec3d m_way;                           ///< and how far it went
    int m_held = -1;                           ///< a point of the selected slot's bottom
    std::set<int> m_chosen;                    ///< others that go with it
    xCurveOnSurfaceWidget* m_curve = nullptr;  ///< a part, while a slot is drawn
    struct Margin {
        xMarginLine line;
        xCurveOnSurfaceWidget* curve = nullptr;  ///< a part, while it is edited
        bool isChanged = false;
    };
    std::vector<Margin> m_margins;
    xGingivaSlotsParams m_params;
    PreSetLibrary<TGingivaSlotPreSetParams> m_preSets;
    vtkNew<vtkPolyData> m_others, m_selectedTube, m_marginTubes, m_bottoms, m_bottomPoints, m_chosenPoints;
    ToolActors m_actors, m_below{TRenderingLayer::Overlay};
};
