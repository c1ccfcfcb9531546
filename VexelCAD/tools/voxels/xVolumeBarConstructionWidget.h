#pragma once

#include <QTimer>

#include "VexelCAD/catalogues/xParametricCrossSection.h"
#include "VexelCAD/tools/area/xCurveOnSurfaceWidget.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/voxels/BarShape.h"
#include "VexelCAD/tools/voxels/xVolumeBar.h"

class xVolumeBarConstructionParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(SplineMode, QObject::tr("Spline"), 0)
    PARAM_BUTTON(BrushMode, QObject::tr("Brush"), 0)
    PARAM_LABEL(Help0, QObject::tr("Add point: Click on Surface with Left Mouse Button (LMB)"), 1)
    PARAM_LABEL(Help1, QObject::tr("Insert point: Hover Curve + LMB"), 2)
    PARAM_LABEL(Help2, QObject::tr("Remove point: CTRL + LMB"), 3)
    PARAM_LABEL(Help3, QObject::tr("Move all: CTRL + Hover Curve + LMB"), 4)
    PARAM_BUTTON(ClearLastPoint, QObject::tr("Clear Last Point"), 5)
    PARAM_BUTTON(ClearAllPoints, QObject::tr("Clear All Points"), 5)
    PARAM_BUTTON(EditSection, QObject::tr("Edit Cross-Section"), 6)
    PARAM_SWITCH(CloseBar, QObject::tr("Closed Bar"), false, 8)
    PARAM_SWITCH(RoundedEnd, QObject::tr("Rounded Ends"), false, 9)
    PARAM_SWITCH(HardConstraints, QObject::tr("Hard Constraints"), false, 10)
    PARAM_SWITCH(SplineSnap, QObject::tr("Snap"), false, 11)
    PARAM_SWITCH(SubtractVisibleObjects, QObject::tr("Subtract Visible Objects"), false, 12)
    PARAM_COMBOBOX(ContactType, QObject::tr("Contact Type"), {0, 1, 2},
                   {QObject::tr("Free"), QObject::tr("Center"), QObject::tr("Tangent")}, 0, 13)
    PARAM_NUMBER(float, BarOrientation, QObject::tr("Bar Orientation"), "", 0, 0, 360, 1, 14)
    PARAM_NUMBER(float, BarCenterOffset, QObject::tr("Center Offset"), "mm", 0, 0, 5, 0.2f, 15)
    PARAM_NUMBER(int, SmoothSplineStrength, QObject::tr("Smooth Strength"), "", 0, 0, 50, 1, 16)
    PARAM_BUTTON(CreateBar, QObject::tr("Create Bar"), 18)
    PARAM_BUTTON(MergeAllVisible, QObject::tr("Merge All Visible Bars"), 19)
    PARAM_BUTTON(MergeBarWithVolume, QObject::tr("Merge Visible Bars To Volume"), 20)
};

/// Lays bars over the visible objects, along points that are clicked on them or a line that is painted, and joins bars
/// with volumes. The points of bars that needn't touch anything can be dragged through space, unless they snap. Each
/// point has its own cross-section, which a right click changes. A path that was begun waits in the project until the
/// tool is started again.
class xVolumeBarConstructionWidget : public xWidget, private IxObjectsChangeEvent {
public:
    static constexpr TTool Kind{132};
    /// Bars rest on the visible pins of the second type.
    static constexpr TCADObjectType BarType{166}, SupportType{34};
    enum TVolumeBarContactType : int { Free = 0, Center = 1, Tangent = 2 };

    /// Lets the user change a cross-section or choose another one.
    static std::function<std::optional<xParametricCrossSection>(const xParametricCrossSection&)> EditSection;

    /// Changes that bar, or without one lays new ones.
    explicit xVolumeBarConstructionWidget(xVolumeBar* bar = nullptr);
    ~xVolumeBarConstructionWidget() override;

    QString GetLabel() const override { return QObject::tr("Bar Construction"); }
    TWidgetParams GetParams() override { return {{QString(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    friend class xVolumeBarUndo;
    struct Knot {
        ml::vec3d place;
        xParametricCrossSection section{.shape = TCrossSectionShape::Circle};
        bool hard = false;
    };
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object, TVisualObjectProperty property) override;

    using Mesh = std::shared_ptr<xPolyData>;
    using Placed = std::pair<Mesh, vtkSmartPointer<vtkTransform>>;
    static Mesh Merge(const std::vector<Placed>& parts);
    /// Copies of what the bar lies on and is cut with.
    std::vector<Placed> GetVisibleParts() const;
    void TakeSurface(const Mesh& merged);
    /// Before anything needs it as it is now.
    void WaitForSurface();
    void Changed();
    BarPath GetPath() const;
    void SetPath(const BarPath& path, vtkTransform* place);
    /// In the project, for the next time.
    void KeepUnfinished() const;
    /// After the points changed: each keeps its cross-section, and new ones have that of the point before.
    void MatchKnots();
    /// Can be undone.
    void SetKnots(std::vector<Knot> knots);
    void ShowMenu(int point);
    void SetDraws(bool draws);
    void FinishStroke();
    std::vector<BarSection> GetSections() const;
    BarLine GetLine(const std::vector<BarSection>& sections) const;
    void UpdateFreedom();
    void Update();
    void CreateBar();
    void ReplaceBar(xPolyData* mesh);
    void AddBar(xPolyData* mesh, const QString& name, const BarPath& path);
    void MergeBars();
    void MergeBarsWithVolumes();

    xVolumeBarConstructionParams m_params;
    Remembered m_remembered{"SANDBOX_VOLUME_BAR"};
    xMeshLabel m_surface;  ///< of all visible objects
    xCurveOnSurfaceWidget m_curve;
    vtkNew<vtkPolyData> m_shape;
    ToolActors m_preview;
    std::vector<Knot> m_knots;  ///< one for each control point
    std::vector<Knot> m_gone;   ///< those of points that may come back
    std::optional<xParametricCrossSection> m_copied;
    std::vector<ml::vec3d> m_stroke;
    int m_pressed = -1;  ///< the control point of the right button
    bool m_draws = false, m_stale = false, m_hidden = false;
    xVolumeBar* m_edited;
    std::optional<BorrowedLook> m_look;  ///< its own
    QTimer m_later;
    Preview m_merge;
};

class xVolumeBarUndo : public xWidgetUndo {
public:
    explicit xVolumeBarUndo(xVolumeBarConstructionWidget* tool) : m_tool(tool), m_knots(tool->m_knots) {}
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }

private:
    xVolumeBarConstructionWidget* m_tool;
    std::vector<xVolumeBarConstructionWidget::Knot> m_knots;
};
