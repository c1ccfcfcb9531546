#pragma once

#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/OtherObjects.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/registration/PointPairs.h"
#include "VexelCAD/views/xMementoViewLayout.h"

class vtkMatrix4x4;

/// What the tools have in common that bring an object onto another one by places that the user marks on both.
/// Meanwhile a copy stands for the object, which moves when the places are known. It has a view of its own beside that
/// of the other one.
class MatchingWidget : public xMeshEditWidget {
public:
    explicit MatchingWidget(xMeshLabel* object);
    ~MatchingWidget() override;

    /// For panels that have a list of their own to choose the other object from.
    virtual void SetOther(const xMeshLabel& other) = 0;
    /// What stands for the object while it is marked.
    xMeshLabel& GetStand() { return m_stand; }

protected:
    /// Lists the other objects, and lets the buttons take marks away.
    template <class Params>
    void Connect(Params& params);
    void OnStarted() override;
    virtual void ChooseOther() = 0;
    virtual void UpdateButtons() = 0;

    void ShowTwoViews();
    /// Whether the tool's panel lies over the left side of the first one.
    bool IsUnderPanel() const { return m_toolLayer == TToolLayer::Top; }
    /// Null while there is only one.
    xViewWidget* GetStandView() const;
    void ShowOneView();
    /// Hides all other objects of the document while the tool is on.
    void ShowOnly(const xVisualObject* shown);
    struct Marks {
        std::vector<ml::vec3f> From, To;  ///< in the world: on the object itself, and on the other one
    };
    Marks GetMarks(const xMeshLabel& other) const;
    /// As one step. After that the object counts as matched.
    void MoveObject(vtkMatrix4x4* move);

    xMementoViewLayout m_layout;
    std::vector<std::unique_ptr<BorrowedLook>> m_looks;
    xMeshLabel m_stand;  ///< not in the document
    PointPairs m_pairs;
};

template <class Params>
void MatchingWidget::Connect(Params& params) {
    auto [ids, names] = FindOtherObjects(m_object);
    params.SetToItems(std::move(ids), std::move(names));
    params.To.ChangedCallback = [this](int, int) { dispatch([this] { ChooseOther(); }); };
    m_pairs.Changed = [this] { UpdateButtons(); };
    Bind(params.ClearLastToPoint, [this] { m_pairs.RemoveLast(PointPairs::Left); });
    Bind(params.ClearLastFromPoint, [this] { m_pairs.RemoveLast(PointPairs::Right); });
    Bind(params.ClearPoints, [this] { m_pairs.Clear(); });
}
