#pragma once

#include "VexelCAD/library/teeth/TeethBite.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/base/xMeshLabelTransformWidget.h"
#include "VexelCAD/tools/base/xPicker.h"

/// What the tools have in common that move the teeth of a setup: handles, and a step of undo for all teeth in each
/// drag. What a drag does to the teeth is the tool's own.
class xTeethSetupWidget : public xMeshEditWidget {
public:
    ~xTeethSetupWidget() override;

    /// All teeth of the setup, with that of the tool. Without them it moves alone.
    struct Tooth {
        int number = 0;  ///< 11 to 48
        int object = 0;  ///< in the document
        ml::vec3d up;    ///< out of the gum
    };
    void SetTeeth(std::vector<Tooth> teeth);
    /// The user pressed another tooth.
    std::function<void(int number)> ToothChosen;

    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

protected:
    /// `wholeJaw`: the handles stand around all teeth of its jaw.
    explicit xTeethSetupWidget(xMeshLabel* tooth, bool wholeJaw = false);

    /// `row` comes as it stood when the drag began.
    virtual void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) const = 0;
    /// Once a drag is over, still in its step.
    virtual void Settle() {}
    virtual void OnTeethSet() {}

    bool HasBothJaws() const { return m_bite.has_value(); }
    const teeth::RowTooth& Active() const { return m_row[m_active]; }
    /// The number of the tooth under the mouse; 0: none.
    int FindTooth(int x, int y, xViewWidget* view);
    /// Changes the teeth beside a drag, as a step of its own.
    void Rearrange(const std::function<void(std::vector<teeth::RowTooth>& row)>& change);
    /// The same within the open step.
    void PlaceAll(std::span<const teeth::RowTooth> row);

    std::vector<teeth::RowTooth> m_row;
    std::optional<teeth::TeethBite> m_bite;  ///< of setups in both jaws
    int m_active = -1;                       ///< of the row

private:
    struct Held {
        xMeshLabel* label;
        qv::is_live_t alive;
        teeth::ToothPose axes;  ///< of the tooth, in the object's frame
    };
    /// Learns how the teeth stand now, and puts the handles along the axes of the moved one.
    void Align();
    void Begin();
    /// For the open step of undo.
    void Record();

    std::vector<Held> m_held;
    const bool m_wholeJaw;
    teeth::ToothPose m_grip;   ///< of the handles, in the frame of the moved tooth
    teeth::ToothPose m_moved;  ///< by the hand, since the drag began
    bool m_dragging = false;
    xMeshLabel m_hand;  ///< what the handles hold: it goes where the hand wants it, the tooth where there is room

protected:
    xMeshLabelTransformWidget m_handles;
};
