#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

enum class TAreaSelectionMode : int;
class QToolButton;
class xDrawSurgicalGuideWidget;

class StackedShellParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(SplineMode, QObject::tr("Spline"), 0)
    PARAM_BUTTON(BrushMode, QObject::tr("Brush"), 0)
    PARAM_BUTTON(LassoMode, QObject::tr("Lasso"), 0)
    PARAM_NUMBER(float, ToolSizeSlider, QObject::tr("Tool Size"), "mm", 5, 0.1f, 50, 0.5f, 1)
    PARAM_BUTTON(AssistedRegionGeneration, QObject::tr("Assisted Region Generation"), 2)
    PARAM_BUTTON(ResetRegion, QObject::tr("Reset Region"), 3)
    PARAM_NUMBER(float, Offset, QObject::tr("Guide Offset"), "mm", 0.1f, 0, 5, 0.01f, 4)
    PARAM_NUMBER(float, MaxThickness, QObject::tr("Thickness"), "mm", 3, 1, 8, 0.01f, 5)
    PARAM_NUMBER(float, PerimeterThickness, QObject::tr("Perimeter thickness"), "mm", 4, 1, 8, 0.01f, 6)
    PARAM_BUTTON(CreateGuide, QObject::tr("Create Guide"), 7)
    PARAM_BUTTON(DeleteGuide, QObject::tr("Delete Guide"), 8)
};

/// The region over which the shell grows, of which guides are cut: over the jaw, or for the base of a set for taking
/// bone away over the bone that stays.
class ShellPanel : public StackedPanel {
public:
    ShellPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~ShellPanel() override;

private:
    void SetMode(TAreaSelectionMode mode);
    void FollowTool();
    void Propose();
    void Create();
    void Follow();
    /// Where the guides end at the back; only where they do.
    void AddLimits();
    void AddAppliance();
    void EditLimits();
    xDrawSurgicalGuideWidget* Tool() const;

    StackedShellParams m_params;
    const StackedGuideWorkflow::ShellKind m_kind;
};
