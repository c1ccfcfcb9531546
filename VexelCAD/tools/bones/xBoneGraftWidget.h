#pragma once

#include "VexelCAD/library/grafts/BoneGraft.h"
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/bones/BoneGraftParams.h"
#include "VexelCAD/tools/bones/xMeshPatternWidget.h"

/// Marks areas of a bone, lays a pattern of holes over them, and has a graft made of that. Who starts the tool makes
/// it, and keeps what was marked.
class xBoneGraftWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{86};

    explicit xBoneGraftWidget(xMeshLabel* bone);

    struct Order {
        GraftShape shape;
        GraftMarks marks;
        std::vector<std::shared_ptr<xPolyData>> areas;
        std::vector<GraftHole> holes;
    };
    /// Both tell whether it was done.
    std::function<bool(const Order&)> Create;
    std::function<bool()> Delete;
    /// After each stroke and each edit of the curve, which who gets it makes a step of undo.
    std::function<void(const GraftMarks&)> Marked;

    /// What the controls call it.
    enum class Name { Graft, Grid, Volume, Guide };
    /// Goes on with what was marked before. `protects`: the graft keeps off the bone, which each one does until the
    /// user turns that off for it. `made`: there is a graft of it.
    void Begin(const GraftMarks& marks, bool protects, bool made, Name name);

    QString GetLabel() const override { return QObject::tr("Append"); }
    TWidgetParams GetParams() override {
        return {{QString(), &m_selection, false, false}, {GetLabel(), &m_params, false, false}};
    }
    /// What was marked belongs to the design, and so do the steps back.
    bool IgnoreUndoWidget() const override { return true; }
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    void LoadArea();
    void DropParts();
    void SetMode(TAreaSelectionMode mode);
    /// Of a brush, which may work from the view.
    TAreaSelectionMode Brush() const {
        return m_selection.FromView.Value ? TAreaSelectionMode::FromView : TAreaSelectionMode::Brush;
    }
    GraftMarks TakeMarks() const;
    void KeepMarks();
    /// Tells the user when nothing is marked.
    bool FindAreas();
    bool DefinePattern(const xMeshPattern::Layout& layout);
    xMeshPattern::Layout Layout() const;
    void FollowLayout();
    void CreateGraft();
    void DeleteGraft();
    void RestoreDefaults();
    void UpdateParamsVisibility();

    xAreaSelectionParams m_selection;
    xBoneGraftParams m_params;
    Remembered m_remembered{"BoneGraftWidget"};
    GraftMarks m_marks;  ///< as they were kept last
    std::vector<std::shared_ptr<xPolyData>> m_areas;
    xAreaSelectionWidget* m_area = nullptr;  ///< parts
    xMeshPatternWidget* m_pattern = nullptr;
    TAreaSelectionMode m_mode = TAreaSelectionMode::Spline;
    bool m_made = false;
};

/// Lets the input mode make the tools for bones.
void RegisterBoneTools();
