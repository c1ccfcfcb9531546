#pragma once

#include "VexelCAD/library/bars/TelescopicBar.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"

/// Closed lines on the gum on which bars stand. One of them takes the mouse, or none.
class MarginLinesTool : public xWidget {
public:
    using Lines = std::vector<std::vector<ml::vec3f>>;
    void SetLines(const Lines& lines);
    /// The user has closed, changed or cleared one. Those that he left alone are as they were given.
    std::function<void(const Lines& lines)> Drawn;

protected:
    MarginLinesTool(xMeshLabel* gum, const QString& hint);

    void Add(const std::vector<ml::vec3f>& line);
    void Edit(std::optional<std::size_t> line);
    void Remove(std::size_t line);
    void Keep();
    /// Otherwise changes wait until somebody keeps them.
    virtual bool KeepsAtOnce() const { return true; }
    /// They are others, or another one is worked on.
    virtual void OnLines() = 0;
    /// The one that is worked on when the tool begins.
    virtual std::optional<std::size_t> First() const { return 0; }
    std::size_t Count() const { return m_lines.size(); }
    bool IsClosed(std::size_t line) const { return m_lines.at(line).curve->GetClosed(); }
    bool IsEmpty(std::size_t line) const { return m_lines.at(line).curve->GetControlPoints().empty(); }
    /// The one of which a point is under the mouse.
    std::optional<std::size_t> FindUnder(int x, int y, xViewWidget* view) const;

    std::optional<std::size_t> m_edited;

private:
    struct Line {
        xCurveOnSurfaceWidget* curve;
        std::vector<ml::vec3f> given;  ///< until the user changes it
    };

    xMeshLabel* const m_gum;
    std::vector<Line> m_lines;
};

class xTelescopicBarMarginLineParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(ClearMarginLine, QObject::tr("Clear Margin Line"), 0)
    PARAM_BUTTON(AddMarginLine, QObject::tr("Add Margin Line"), 1)
    PARAM_BUTTON(EditMarginLine, QObject::tr("Edit Next Margin Line"), 2)
};

/// Of telescopic bars. There is always one line at least, which may be empty.
class xTelescopicBarMarginLineWidget : public MarginLinesTool {
public:
    static constexpr TTool Kind{99};

    explicit xTelescopicBarMarginLineWidget(xMeshLabel* gum);
    QString GetLabel() const override { return QObject::tr("Margin Line"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void OnLines() override;

    xTelescopicBarMarginLineParams m_params;
};

class xSplitBarMarginLineParams : public QObject {
    Q_OBJECT
    PARAM_LIST(MarginLines, QObject::tr("Margin Lines"), {}, {}, -1, 0)
    PARAM_BUTTON(ApplyChanges, QObject::tr("Apply Changes"), 0)
    PARAM_BUTTON(DiscardChanges, QObject::tr("Discard Changes"), 0)
    PARAM_BUTTON(ApplyAddingMarginLine, QObject::tr("Apply"), 1)
    PARAM_BUTTON(RejectAddingMarginLine, QObject::tr("Reject"), 2)
    PARAM_BUTTON(EndEditingMarginLine, QObject::tr("End"), 3)
    PARAM_BUTTON(AddMarginLine, QObject::tr("Add Margin Line"), 4)
    PARAM_BUTTON(EditMarginLine, QObject::tr("Edit Margin Line"), 4)
    PARAM_BUTTON(RemoveLastMarginLine, QObject::tr("Remove Last Margin Line"), 5)
    PARAM_BUTTON(RemoveSelectedMarginLine, QObject::tr("Remove Selected Margin Line"), 6)
    PARAM_BUTTON(RemoveAllMarginLines, QObject::tr("Remove All Margin Lines"), 7)
};

/// Of split bars: the user chooses a line in a list, and works on one at a time. Once the bars are there he drags them
/// all, and what he did counts as a whole or not at all.
class xSplitBarMarginLineWidget : public MarginLinesTool {
public:
    static constexpr TTool Kind{177};

    explicit xSplitBarMarginLineWidget(xMeshLabel* gum);
    /// Before the lines are set.
    void EditOnly();
    /// The user wants them as they were.
    std::function<void()> Discarded;
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    QString GetLabel() const override { return {}; }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    void OnLines() override;
    std::optional<std::size_t> First() const override {
        return m_editsOnly ? std::optional<std::size_t>(0) : std::nullopt;
    }
    bool KeepsAtOnce() const override { return !m_editsOnly; }
    void End();
    std::optional<std::size_t> Selected() const;

    xSplitBarMarginLineParams m_params;
    bool m_adds = false;  ///< the one that is worked on is new
    bool m_editsOnly = false, m_drags = false;
};

class xTelescopicBarInsertDirectionParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, Height, QObject::tr("Height"), "mm", 3, 2, 10, 0.1f, 0)
    PARAM_BUTTON(FromView, QObject::tr("From View"), 1)
    PARAM_SWITCH(FollowInsertDir, QObject::tr("Follow Insert Direction"), false, 2)
    PARAM_BUTTON(TopFromView, QObject::tr("Top Plane From View"), 3)
    PARAM_BUTTON(EditNextBar, QObject::tr("Edit Next Bar"), 4)
};

/// The way in which the denture comes off, as an arrow, and how high the bar is along it. Its top lies across that way,
/// or is a disc with handles of its own.
class xTelescopicBarInsertDirectionWidget : public xVolumeUndercutWidget {
public:
    static constexpr TTool Kind{100};

    explicit xTelescopicBarInsertDirectionWidget(xMeshLabel* bar) : xVolumeUndercutWidget(bar) { m_top.StayFlat(); }

    xTelescopicBarInsertDirectionParams& Params() { return m_params; }
    FlatTopHandles& Top() { return m_top; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override {
        return m_top.OnMouseMove(x, y, lastX, lastY, keys, view) ||
               xVolumeUndercutWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override {
        return m_top.OnMouseLeftBeginDrag(x, y, keys, view) ||
               xVolumeUndercutWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    }
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override {
        return m_top.OnMouseLeftEndDrag(x, y, keys, view) ||
               xVolumeUndercutWidget::OnMouseLeftEndDrag(x, y, keys, view);
    }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override {
        xVolumeUndercutWidget::OnViewWidgetEvent(view, event);
        m_top.OnViewWidgetEvent(view, event);
    }
    QString GetLabel() const override { return QObject::tr("Insert Direction"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }

private:
    xTelescopicBarInsertDirectionParams m_params;
    FlatTopHandles m_top;
};

class xTelescopicBarParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Help0, QObject::tr("Move adjacent: CTRL + Left Mouse Button (LMB)"), 0)
    PARAM_LABEL(Help1, QObject::tr("Move all: Hover Curve + CTRL + LMB"), 1)
    PARAM_LABEL(Help2, QObject::tr("Move all upward levels: Hover Curve + CTRL + SHIFT + LMB"), 2)
    PARAM_LABEL(Help3, QObject::tr("Insert point: Hover Curve + LMB"), 3)
    PARAM_LABEL(Help4, QObject::tr("Remove point: CTRL + LMB"), 4)
    PARAM_BUTTON(EditNextBar, QObject::tr("Edit Next Bar"), 5)
    PARAM_NUMBER(float, ShrinkValue, QObject::tr("Shrink Value"), "mm", 0.4f, 0, 5, 0.1f, 6)
    PARAM_NUMBER(float, Diameter, QObject::tr("Diameter"), "mm", 0.8f, 0, 2, 0.1f, 6)
    PARAM_NUMBER(float, Angle, QObject::tr("Angle"), QString(QChar(0xb0)), 3, 0, 10, 0.5f, 7)
    PARAM_NUMBER(float, TubeThickness, QObject::tr("Tube Thickness"), "mm", 0.2f, 0, 0.5f, 0.01f, 8)
    PARAM_NUMBER(float, Roundness, QObject::tr("Roundness"), "mm", 0.1f, 0, 0.2f, 0.01f, 10)
    PARAM_SWITCH(ExtendTube, QObject::tr("Extend Tube"), false, 9)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 11)

public:
    void Show(const TTelescopicBarParams& shape);
    TTelescopicBarParams Get(TTelescopicBarParams shape) const;
};

/// The shape of its wall: by values, and by its control curves.
class xTelescopicBarWidget : public RingsWidget {
public:
    static constexpr TTool Kind{101};

    using RingsWidget::RingsWidget;

    xTelescopicBarParams& Params() { return m_params; }
    QString GetLabel() const override { return QObject::tr("Telescopic Bar"); }
    TWidgetParams GetParams() override { return {{{}, &m_params, false, false}}; }

private:
    xTelescopicBarParams m_params;
};
