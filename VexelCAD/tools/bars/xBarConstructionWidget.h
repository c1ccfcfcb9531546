#pragma once

#include "VexelCAD/catalogues/BarPath.h"
#include "VexelCAD/tools/bars/BarSections.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/repair/SplineHandles.h"

class xBarConstructionParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(Help0, QObject::tr("Move in view plane: SHIFT + Left Mouse Button (LMB)"), 0)
    PARAM_LABEL(Help1, QObject::tr("Move all: CTRL + Hover Curve + LMB"), 1)
    PARAM_LABEL(Help2, QObject::tr("Insert point: Hover Curve + LMB"), 2)
    PARAM_LABEL(Help3, QObject::tr("Remove point: CTRL + LMB"), 3)
    PARAM_LABEL(Help4, QObject::tr("Select point: SHIFT + ALT + LMB"), 4)
    PARAM_SWITCH(RoundedEnd, QObject::tr("Rounded End"), true, 5)
    PARAM_BUTTON(HardConstraints, QObject::tr("Apply Hard Constraints"), 6)
    PARAM_BUTTON(SoftConstraints, QObject::tr("Apply Soft Constraints"), 7)
    PARAM_BUTTON(EditCrossSection, QObject::tr("Edit Cross-Sections"), 8)
    PARAM_BUTTON(DeselectPoints, QObject::tr("Deselect Points"), 9)
    PARAM_LABEL(Clearance, QString(), 10)
    PARAM_NUMBER(float, Distance, QObject::tr("Distance To Gingiva"), "mm", 1, 0, 5, 0.1f, 11)
    PARAM_BUTTON(KeepDistance, QObject::tr("Keep Distance"), 12)
};

/// Lays a bar: its middle line leads through control points, each with a cross-section, which a right click changes.
/// Who switches the tool on knows what the bar looks like then, keeps each edit as a step, and shows the path again
/// when it has changed, also through undo.
class xBarConstructionWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{72};

    explicit xBarConstructionWidget(xMeshLabel* bar);
    ~xBarConstructionWidget() override;
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone

    /// What the bar becomes with another path, for the eye while it is dragged.
    std::function<xPolyDataPtr(const BarPath&)> Follow;
    std::function<void(const BarPath&)> Keep;
    std::function<void(float distance)> KeepDistance;
    /// For whoever edits a cross-section.
    std::function<std::vector<BarSections::Beside>(const BarPath& path, std::size_t section)> Beside;
    /// `up`: points move along it, and across. `least`: as many control points stay.
    void SetPath(const BarPath& path, const ml::vec3f& up, int least);
    /// From the gum: as it is, and as it is wanted.
    void ShowClearance(std::optional<float> now, float wanted);

    QString GetLabel() const override { return QObject::tr("Bar Construction"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    BarPath TakePoints() const;
    void ShowFollowing();
    void ShowObject();
    void Take(const BarPath& path);
    /// All control points, or those that are selected when there are several.
    void SetConstraints(bool hard);
    using Choose = std::function<std::optional<BarSections::Chosen>(const xParametricCrossSection&)>;
    void ChangeSection(std::size_t point, const Choose& choose);
    void EditSections(std::size_t first);
    void ShowMenu(std::size_t point);

    xBarConstructionParams m_params;
    SplineHandles m_handles;
    BarPath m_path;
    std::optional<ml::vec3d> m_up;
    int m_least = 0, m_pressed = -1;
    vtkNew<vtkPolyData> m_following;
    ToolActors m_actors;
    bool m_hidden = false;
};

/// Lets the input mode make the tools.
void RegisterBarTools();
