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
    /// The scans of the mandible and the maxilla, for tools that fit teeth to the other jaw. Either may be null.
    virtual void SetScans(std::shared_ptr<xPolyData>, std::shared_ptr<xPolyData>) {}
    /// The one that the handles hold; 0: none.
    int GetTooth() const { return m_active < 0 ? 0 : Active().number; }
    /// They take another one. False when it isn't among the teeth.
    bool Choose(int number);
    /// The teeth that are chosen on the chart, too.
    virtual void SetSelected(const std::vector<int>&) {}
    /// The user pressed another tooth, which is `added` to the chosen ones or taken away from them.
    std::function<void(int number, bool added)> ToothChosen;

    /// In slices the tooth itself is dragged, and turned with Control held.
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

protected:
    /// Takes hold of the handles, or of the moved tooth. False when neither is there.
    virtual bool Grab(int x, int y, TModifierKeys keys, xViewWidget* view) {
        return xMeshEditWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    }
    /// A drag without handles, as a step of its own.
    void StartDrag(const QString& step);
    /// To where the hand wants the tooth, from where it stood.
    void DragTo(const teeth::ToothPose& moved);
    void EndDrag();
    bool IsDragging() const { return m_dragging; }
    /// Another tooth is chosen, or toggled. False when it can be dragged at once.
    bool Press(int tooth);

    /// `wholeJaw`: the handles stand around all teeth of its jaw.
    explicit xTeethSetupWidget(xMeshLabel* tooth, bool wholeJaw = false);

    /// `row` comes as it stood when the drag began.
    virtual void Move(std::vector<teeth::RowTooth>& row, const teeth::ToothPose& moved) = 0;
    /// A drag begins. Records join its step.
    virtual void OnBegin() {}
    /// Once a drag is over, still in its step.
    virtual void Settle() {}
    virtual void OnTeethSet() {}
    /// For what is drawn beside the teeth.
    virtual void OnPlaced(std::span<const teeth::RowTooth>) {}
    /// A press adds another tooth to the chosen ones or takes it away. False: there is only one.
    virtual bool Toggle(int) { return false; }

    bool HasBothJaws() const { return m_bite.has_value(); }
    const teeth::RowTooth& Active() const { return m_row[m_active]; }
    /// The number of the tooth under the mouse; 0: none.
    int FindTooth(int x, int y, xViewWidget* view);
    xMeshLabel* FindObject(int number) const;
    /// Some have another shape now.
    void OnReshaped() { SetTeeth(std::vector(m_setup)); }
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
    /// The handles, and the tooth itself, are taken hold of where it stands.
    void Grip();
    /// Learns how the teeth stand now, and puts the handles along the axes of the moved one.
    void Align();
    void Begin();
    /// For the open step of undo.
    void Record();
    bool GrabInSlice(int x, int y, TModifierKeys keys, const xViewWidget& view);

    std::vector<Tooth> m_setup;
    std::vector<Held> m_held;
    const bool m_wholeJaw;
    teeth::ToothPose m_grip;   ///< of the handles, in the frame of the moved tooth
    teeth::ToothPose m_moved;  ///< by the hand, since the drag began
    bool m_dragging = false;
    struct InSlice {
        ml::vec3d from, normal;
        bool turns;
    };
    std::optional<InSlice> m_slice;  ///< of the present drag
    xMeshLabel m_hand;  ///< what the handles hold: it goes where the hand wants it, the tooth where there is room

protected:
    xMeshLabelTransformWidget m_handles;
};
