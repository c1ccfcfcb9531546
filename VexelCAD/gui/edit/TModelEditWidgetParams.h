#pragma once

#include <map>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/document/observers/xUndoStack.h"
#include "VexelCAD/gui/edit/xToolSectionParams.h"
#include "VexelCAD/tools/params/TWidgetParam.h"
#include "VexelCAD/tools/params/declare.h"
#include "foundation/dispatch/dispatch.h"

class xMeshLabel;
class xObject;
class xVisualObject;

/// The panel with all tools that mend and edit one object of the document. Tools open in sections of their own; those
/// that modules offer besides come last.
class TModelEditWidgetParams : public TWidgetParamsBase, public qv::enable_dispatch_t {
    Q_OBJECT
    PARAM_COLLAPSIBLE(MeshRepairCollapsible, tr("Mesh Repair"), TParamsGroup(1), 0)
    PARAM_ACTIVE_TOOL(MeshRepairActiveTool, 1)
    PARAM_BUTTON(ReconstructMesh, tr("Reconstruct Mesh"), 2)
    PARAM_BUTTON(IsotropicRemesh, tr("Isotropic Remesh"), 3)
    PARAM_COLLAPSIBLE(SimplifyCollapsible, tr("Simplify Mesh"), TParamsGroup(2), 4)
    PARAM_LABEL(NumberOfTriangles, tr("Number of Triangles"), 5)
    PARAM_NUMBER(float, SimplifyIndex, tr("Simplify Strength"), "", 30, 0, 100, 1, 6)
    PARAM_BUTTON(SimplifyModelButton, tr("Simplify"), 7)
    PARAM_BUTTON(FlipNormals, tr("Flip Normals"), 8)
    PARAM_COLLAPSIBLE(FillHolesCollapsible, tr("Fill Holes"), TParamsGroup(3), 9)
    PARAM_ACTIVE_TOOL(FillHolesActiveTool, 10)
    PARAM_COLLAPSIBLE(RemoveSmallComponentsCollapsible, tr("Remove Isolated Components"), TParamsGroup(4), 11)
    PARAM_ACTIVE_TOOL(RemoveSmallComponentsActiveTool, 12)
    PARAM_BUTTON(SplitIsolatedComponents, tr("Split Isolated Components"), 13)
    PARAM_BUTTON(MergeIsolatedComponents, tr("Merge Isolated Components"), 14)
    PARAM_COLLAPSIBLE(OffsetByBrushCollapsible, tr("Offset By Brush"), TParamsGroup(5), 15)
    PARAM_ACTIVE_TOOL(OffsetByBrushActiveTool, 16)
    PARAM_COLLAPSIBLE(PaintPullByBrushCollapsible, tr("Paint && Transform"), TParamsGroup(6), 17)
    PARAM_ACTIVE_TOOL(PaintPullByBrushActiveTool, 18)
    PARAM_COLLAPSIBLE(MeshBooleanCollapsible, tr("Mesh Boolean"), TParamsGroup(17), 19)
    PARAM_ACTIVE_TOOL(MeshBooleanActiveTool, 20)
    PARAM_LABEL(CutByLabel, tr("Cut By"), 21)
    PARAM_COLLAPSIBLE(CutByAreaCollapsible, tr("Area"), TParamsGroup(8), 22)
    PARAM_ACTIVE_TOOL(CutByAreaActiveTool, 23)
    PARAM_COLLAPSIBLE(CutByBrushCollapsible, tr("Brush"), TParamsGroup(9), 24)
    PARAM_ACTIVE_TOOL(CutByBrushActiveTool, 25)
    PARAM_COLLAPSIBLE(CutByLassoCollapsible, tr("Lasso"), TParamsGroup(10), 26)
    PARAM_ACTIVE_TOOL(CutByLassoActiveTool, 27)
    PARAM_COLLAPSIBLE(CutBySplineCollapsible, tr("Spline"), TParamsGroup(11), 28)
    PARAM_ACTIVE_TOOL(CutBySplineActiveTool, 29)
    PARAM_LABEL(BoundaryEditLabel, tr("Boundary Edit"), 30)
    PARAM_BUTTON(ModelFromScan, tr("Model from Scan"), 31)
    PARAM_COLLAPSIBLE(BoundaryCleaningCollapsible, tr("Boundary Refinement"), TParamsGroup(12), 32)
    PARAM_ACTIVE_TOOL(BoundaryCleaningActiveTool, 33)
    PARAM_COLLAPSIBLE(BoundaryStraighteningCollapsible, tr("Boundary Straightening"), TParamsGroup(13), 34)
    PARAM_ACTIVE_TOOL(BoundaryStraighteningActiveTool, 35)
    PARAM_COLLAPSIBLE(BoundaryRestorationCollapsible, tr("Boundary Restoration"), TParamsGroup(14), 36)
    PARAM_ACTIVE_TOOL(BoundaryRestorationActiveTool, 37)
    PARAM_COLLAPSIBLE(BoundaryExtensionCollapsible, tr("Boundary Extension"), TParamsGroup(15), 38)
    PARAM_ACTIVE_TOOL(BoundaryExtensionActiveTool, 39)
    PARAM_COLLAPSIBLE(VolumeGlobalSmoothCollapsible, tr("Smooth"), TParamsGroup(16), 40)
    PARAM_ACTIVE_TOOL(VolumeGlobalSmoothActiveTool, 41)

public:
    struct Options {
        bool keepParts = false;  ///< cuts and offsets can keep what they take as an object of its own
        bool closeHole = false;  ///< cuts can close the hole that they leave
        std::function<void()> modelFromScan;
        std::function<std::vector<xMeshLabel*>()>
            mergeCandidates;  ///< further meshes that could be merged with this one
    };
    explicit TModelEditWidgetParams(xVisualObject* object) : TModelEditWidgetParams(object, Options()) {}
    TModelEditWidgetParams(xVisualObject* object, Options options);
    /// Ends all tools.
    ~TModelEditWidgetParams() override;

    void OnShow() override;
    bool isVisible() const { return m_visible; }
    /// Opens a tool's section, now or once the panel is shown.
    void SetTool(TTool tool);
    /// Cuts round the edges that they leave.
    void RoundCuts() { m_roundsCuts = true; }
    /// Shows how many triangles there are.
    void Update();
    Q_INVOKABLE TWidgetParams GetAppendParams() const;

signals:
    /// A tool is ready; its controls are in the only open section.
    void ToolOpened();

private:
    void BindCommands();
    void BindMeshTools();
    void HideMeshElements();
    QString ObjectKey() const { return m_mesh ? "MeshLabel" : "VolumeLabel"; }
    void BindTool(TTool tool, params::Collapsible& section, params::ActiveTool& panel, const QString& icon);
    void AddOfferedTools();
    void ToggleTool(TTool tool);
    std::unique_ptr<xObject> ToolParameters(TTool tool) const;
    void ApplyTool();
    void EndTools();
    void CollapseSimplify();
    void OnToolChanged(TTool tool);

    xVisualObject* m_object;
    xMeshLabel* m_mesh;  ///< the object, when it is a mesh
    const Options m_options;
    std::map<TTool, std::function<void()>> m_toolActions;
    std::vector<std::unique_ptr<xToolSectionParams>> m_offered;
    std::optional<TTool> m_requested;
    bool m_visible = false, m_roundsCuts = false;
};
