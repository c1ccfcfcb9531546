/*
 * Decides which editing tools and commands are offered for one object, a mesh or a volume, and
 * connects them to the input mode. The constructor binds each tool to a section, whose callback
 * goes to ToggleTool; that selects the object and starts the tool with parameters that name it.
 * Commands work on the mesh at once, after running tools have ended. A tool asked for through
 * SetTool waits until OnShow. The input mode reports tool changes back, which closes the Simplify
 * section and emits ToolOpened for whoever shows the sections.
 */
#include "VexelCAD/gui/edit/TModelEditWidgetParams.h"

#include <algorithm>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/edit/SelectLabelsToMerge.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByLassoWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutBySplineWidget.h"
#include "VexelCAD/tools/repair/xBoundaryCleaningWidget.h"
#include "VexelCAD/tools/repair/xBoundaryEdgesExtensionWidget.h"
#include "VexelCAD/tools/repair/xBoundaryEdgesStraightenWidget.h"
#include "VexelCAD/tools/repair/xBoundaryRestorationWidget.h"
#include "VexelCAD/tools/repair/xFillHolesWidget.h"
#include "VexelCAD/tools/repair/xMeshBooleanWidget.h"
#include "VexelCAD/tools/repair/xMeshDocWidget.h"
#include "VexelCAD/tools/repair/xMeshLabelUtils.h"
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/sculpt/xMeshPaintPullWidget.h"
#include "VexelCAD/tools/voxels/xVolumeSmoothWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"

// Builds the two member names and the icon name from their stems: BoundaryCleaning with
// "boundaryRefinement" gives BoundaryCleaningCollapsible, BoundaryCleaningActiveTool and
// "ik_boundaryRefinement_128".
#define BIND_TOOL(KIND, NAME, ICON) BindTool(KIND, NAME##Collapsible, NAME##ActiveTool, "ik_" ICON "_128")

TModelEditWidgetParams::TModelEditWidgetParams(xVisualObject* object, Options options)
    : m_object(object), m_mesh(dynamic_cast<xMeshLabel*>(object)), m_options(std::move(options)) {
    CutByLabel.Title = BoundaryEditLabel.Title = true;
    CutByLabel.BottomBorder = BoundaryEditLabel.BottomBorder = true;
    for (params::Element* const element :
         {static_cast<params::Element*>(&NumberOfTriangles), static_cast<params::Element*>(&SimplifyIndex),
          static_cast<params::Element*>(&SimplifyModelButton)})
        element->Group = SimplifyCollapsible.ChildrenGroup;
    if (m_mesh) {
        BindCommands();
        BindMeshTools();
        VolumeGlobalSmoothCollapsible.Visible = VolumeGlobalSmoothActiveTool.Visible = false;
    } else {
        HideMeshElements();
        if (!dynamic_cast<xVolumeLabel*>(object)) {
            VolumeGlobalSmoothCollapsible.Visible = VolumeGlobalSmoothActiveTool.Visible = false;
            // For an object that is neither a mesh nor a volume nothing gets bound or registered.
            // The null pointer and the empty m_toolActions tell the destructor that there is
            // nothing to undo.
            m_object = nullptr;
            return;
        }
        BIND_TOOL(xVolumeSmoothWidget::Kind, VolumeGlobalSmooth, "smoothWhole");
    }

    AddOfferedTools();

    // Changes in other layers are ignored, as are those that come before OnShow.
    xDocument::GetInputMode()->RegisterLambda(this,
                                              [this](TTool now, TTool, TToolLayer layer, xInputMode::TToolEndChange) {
                                                  if (layer == TToolLayer::Default && m_visible) OnToolChanged(now);
                                              });
    if (m_mesh) m_mesh->RegisterLambda(this, [this] { Update(); });
    // When the object calls this, both pointers are dropped. Commands, ToggleTool, Update and the
    // destructor therefore test them before use.
    m_object->RegisterLambda(this, [this](xVisualObject*) {
        m_object = nullptr;
        m_mesh = nullptr;
    });
    Update();
    const auto tools = TFreeformTools(m_mesh ? TFreeformToolsPalette::Always : TFreeformToolsPalette::InSlices);
    // The callback copies the id and the key, so it doesn't depend on m_object, which may be null
    // by the time it runs.
    xDocument::GetInputMode()->EnableFreeformTools(TToolLayer::Default, !m_mesh, tools,
                                                   [id = m_object->GetId(), key = ObjectKey()] {
                                                       auto parameters = std::make_unique<xObject>();
                                                       parameters->SetProperty(key, id);
                                                       return parameters;
                                                   });
}

void TModelEditWidgetParams::BindMeshTools() {
    BIND_TOOL(xBoundaryCleaningWidget::Kind, BoundaryCleaning, "boundaryRefinement");
    BIND_TOOL(xBoundaryEdgesStraightenWidget::Kind, BoundaryStraightening, "boundaryStraightening");
    BIND_TOOL(xBoundaryRestorationWidget::Kind, BoundaryRestoration, "boundaryRestoration");
    BIND_TOOL(xBoundaryEdgesExtensionWidget::Kind, BoundaryExtension, "boundaryExtension");
    BIND_TOOL(xMeshDocWidget::Kind, MeshRepair, "meshAnalysis");
    BIND_TOOL(xFillHolesWidget::Kind, FillHoles, "fillHoles");
    BIND_TOOL(xRemoveSmallComponentsWidget::Kind, RemoveSmallComponents, "removeIsolatedComponents");
    BIND_TOOL(xMeshCutByBrushWidget::OffsetKind, OffsetByBrush, "offsetByBrush");
    BIND_TOOL(xMeshBooleanWidget::Kind, MeshBoolean, "boolean");
    BIND_TOOL(xMeshCutByAreaWidget::Kind, CutByArea, "cutByArea");
    BIND_TOOL(xMeshCutByBrushWidget::Kind, CutByBrush, "cutByBrush");
    BIND_TOOL(xMeshCutByLassoWidget::Kind, CutByLasso, "cutByLasso");
    BIND_TOOL(xMeshCutBySplineWidget::Kind, CutBySpline, "cutBySpline");
    BIND_TOOL(xMeshPaintPullWidget::Kind, PaintPullByBrush, "paint_pull");

    // The setting counts as on when it is missing, and any value but 1 turns it off. It merely
    // hides the section: the tool stays in m_toolActions, so SetTool can still start it.
    const bool refinement = ReadIntegerSetting("Custom", "BOUNDARY_REFINEMENT_ON", 1) == 1;
    SetBoundaryCleaningCollapsibleVisible(refinement);
    SetBoundaryCleaningActiveToolVisible(refinement);
}
#undef BIND_TOOL

// Used for whatever isn't a mesh. An element added for meshes has to be listed here too, or it
// keeps its visibility for volumes. The section for smoothing volumes is left out, since the
// constructor decides about it.
void TModelEditWidgetParams::HideMeshElements() {
    // clang-format off
    params::Element* const elements[] = {
        &MeshRepairCollapsible, &MeshRepairActiveTool, &ReconstructMesh, &IsotropicRemesh, &SimplifyCollapsible,
        &NumberOfTriangles, &SimplifyIndex, &SimplifyModelButton, &FlipNormals, &FillHolesCollapsible,
        &FillHolesActiveTool, &RemoveSmallComponentsCollapsible, &RemoveSmallComponentsActiveTool,
        &SplitIsolatedComponents, &MergeIsolatedComponents, &OffsetByBrushCollapsible, &OffsetByBrushActiveTool,
        &PaintPullByBrushCollapsible, &PaintPullByBrushActiveTool, &MeshBooleanCollapsible, &MeshBooleanActiveTool,
        &CutByLabel, &CutByAreaCollapsible, &CutByAreaActiveTool, &CutByBrushCollapsible, &CutByBrushActiveTool,
        &CutByLassoCollapsible, &CutByLassoActiveTool, &CutBySplineCollapsible, &CutBySplineActiveTool,
        &BoundaryEditLabel, &ModelFromScan, &BoundaryCleaningCollapsible, &BoundaryCleaningActiveTool,
        &BoundaryStraighteningCollapsible, &BoundaryStraighteningActiveTool, &BoundaryRestorationCollapsible,
        &BoundaryRestorationActiveTool, &BoundaryExtensionCollapsible, &BoundaryExtensionActiveTool};
    // clang-format on
    for (params::Element* const element : elements) element->Visible = false;
}

TModelEditWidgetParams::~TModelEditWidgetParams() {
    if (m_object) m_object->UnregisterLambda(this);
    const auto& input = xDocument::GetInputMode();
    // An empty m_toolActions means that the constructor returned early, and then the tools of
    // others must not be reset.
    if (!input || m_toolActions.empty()) return;
    // Unregistering comes before ResetTools, so that ending the tools doesn't call back into an
    // object that is being destroyed.
    input->UnregisterLambda(this);
    input->DisableFreeformTools(TToolLayer::Default);
    input->ResetTools();
}

void TModelEditWidgetParams::BindCommands() {
    ReconstructMesh.IconPath = "ik_repairMesh_128";
    FlipNormals.IconPath = "ik_flipNormals_128";
    IsotropicRemesh.IconPath = "ik_isotropicRemesh_128";
    SplitIsolatedComponents.IconPath = "ik_splitIsolatedComponents_128";
    MergeIsolatedComponents.IconPath = "ik_mergeIsolatedComponents_128";
    ModelFromScan.IconPath = "ik_modelFromScan_128";
    SimplifyCollapsible.IconPath = "ik_simplifyMesh_128";
    SetSplitIsolatedComponentsVisible(m_options.keepParts);
    // Without a function for the candidates the button must stay hidden, because its callback
    // calls that function, and calling an empty std::function throws.
    SetMergeIsolatedComponentsVisible(m_options.keepParts && m_options.mergeCandidates);
    SetModelFromScanVisible(static_cast<bool>(m_options.modelFromScan));

    // Wraps a command so that no tool is at work on the mesh while it changes. m_mesh is read at
    // the click, and only after the tools have ended, so a mesh that has gone by then is not
    // touched.
    const auto command = [this](auto run) {
        return [this, run] {
            EndTools();
            CollapseSimplify();
            if (m_mesh) run(m_mesh);
        };
    };
    ReconstructMesh.InvokeCallback = command([](xMeshLabel* mesh) {
        const int answer =
            xError::ShowError(tr("Do you want to preserve boundary?"), tr("Reconstruct Mesh"), true, true);
        // Answer 0 repairs and preserves the boundary, 1 repairs without that, and from 2 on
        // nothing happens.
        if (answer < 2) xMeshLabelUtils::Repair(mesh, answer == 0);
    });
    FlipNormals.InvokeCallback = command(xMeshLabelUtils::FlipNormals);
    IsotropicRemesh.InvokeCallback = command(xMeshLabelUtils::IsotropicRemesh);
    SplitIsolatedComponents.InvokeCallback = command(xMeshLabelUtils::SplitIsolatedComponents);
    // The candidates are fetched at each click, so they match the document as it is then. A
    // cancelled dialog gives an empty optional, and nothing is merged.
    MergeIsolatedComponents.InvokeCallback = command([this](xMeshLabel* mesh) {
        if (const auto chosen = SelectLabelsToMerge(mesh, m_options.mergeCandidates()))
            xMeshLabelUtils::MergeIsolatedComponents(*chosen);
    });
    // Not wrapped like the others, since the wrapper would collapse the very section that holds
    // this button. Tools have already ended when that section was expanded.
    SimplifyModelButton.InvokeCallback = [this] {
        if (m_mesh) xMeshLabelUtils::Simplify(m_mesh, SimplifyIndex.Value / 100);
    };
    // Simplify and the tools exclude each other: expanding it ends them, and OnToolChanged
    // collapses it when one starts. Collapsing must not end tools, or it would stop the one that
    // has just started.
    SimplifyCollapsible.ExpandedCallback = [this](bool expanded) {
        if (expanded) EndTools();
    };
    // Taken as it is: ending tools, if needed, is up to the function in the options.
    ModelFromScan.InvokeCallback = m_options.modelFromScan;
}

// Ties a section and the panel inside it to one tool. Both are enabled for that tool alone, and
// the panel joins the group of the section's children. The callback is also kept by tool, so that
// SetTool takes the same way as a click.
void TModelEditWidgetParams::BindTool(TTool tool, params::Collapsible& section, params::ActiveTool& panel,
                                      const QString& icon) {
    section.EnabledFor = panel.EnabledFor = {tool};
    section.IconPath = icon;
    section.ToolCallback = [this, tool] { ToggleTool(tool); };
    panel.Inline = true;
    panel.Margin = 4;
    panel.Group = section.ChildrenGroup;
    m_toolActions[tool] = section.ToolCallback;
}

void TModelEditWidgetParams::AddOfferedTools() {
    for (const EditTool& tool : GetEditTools()) {
        // A tool can be meant for both kinds of objects; it is left out when it doesn't support
        // the kind at hand.
        if (!(m_mesh ? tool.forMeshes : tool.forVolumes)) continue;
        // Each pair is allocated on its own, so its address stays the same while m_offered grows.
        // GetAppendParams hands out these addresses, which are valid as long as m_offered keeps
        // the pairs.
        xToolSectionParams& own = *m_offered.emplace_back(std::make_unique<xToolSectionParams>());
        own.Section.Label = tool.title;
        BindTool(tool.kind, own.Section, own.Tool, tool.icon);
    }
}

TWidgetParams TModelEditWidgetParams::GetAppendParams() const {
    TWidgetParams sections;
    for (const auto& own : m_offered) sections.push_back({"Append", own.get(), false, false});
    return sections;
}

// Starts the tool, or ends it when it is the current one, so a second click on a section closes
// it. Once the object is gone a running tool can still be ended, but none can be started.
void TModelEditWidgetParams::ToggleTool(TTool tool) {
    xInputMode* const input = xDocument::GetInputMode().get();
    if (input->GetTool() == tool)
        input->ResetTool(TToolLayer::Default);
    else if (m_object) {
        // Some tools work on what is selected.
        xSelection only;
        only.Add(m_object);
        // The selection is set before the tool starts, so that the tool finds this object, and no
        // other, selected.
        xDocument::GetInstance()->SetSelection(only, nullptr, false);
        input->SetTool(tool, ToolParameters(tool));
    }
}

// m_object must not be null here, which ToggleTool checks first. Each tool gets the same set of
// properties, whether it reads them or not.
std::unique_ptr<xObject> TModelEditWidgetParams::ToolParameters(TTool tool) const {
    auto parameters = std::make_unique<xObject>();
    parameters->SetProperty(ObjectKey(), m_object->GetId());
    parameters->SetProperty("SaveCutPart", m_options.keepParts);
    parameters->SetProperty("SaveOffsetPart", m_options.keepParts);
    // Keeping the parts implies closed holes: with keepParts the value is true even if closeHole
    // is false. Without it closeHole decides.
    parameters->SetProperty("CloseHole", m_options.keepParts || m_options.closeHole);
    parameters->SetProperty("CutRoundness", m_roundsCuts);
    parameters->SetProperty("UseDepth", tool == xMeshCutByAreaWidget::Kind);
    return parameters;
}

void TModelEditWidgetParams::OnShow() {
    m_visible = true;
    ApplyTool();
}

// Before the first OnShow the request is just stored, and a later one replaces it. Afterwards it
// is carried out at once.
void TModelEditWidgetParams::SetTool(TTool tool) {
    m_requested = tool;
    if (m_visible) ApplyTool();
}

void TModelEditWidgetParams::ApplyTool() {
    if (!m_requested) return;
    // The request is cleared before its action runs, so another OnShow can't repeat it; as the
    // action toggles, a repeat would end the tool again. A tool that isn't bound here is dropped
    // silently.
    const auto action = m_toolActions.find(*std::exchange(m_requested, {}));
    if (action != m_toolActions.end()) action->second();
}

void TModelEditWidgetParams::EndTools() {
    xDocument::GetInputMode()->ResetTools();
}

void TModelEditWidgetParams::CollapseSimplify() {
    SetSimplifyCollapsibleExpandedEmit(false);
}

void TModelEditWidgetParams::OnToolChanged(TTool tool) {
    // When a tool ends there is no section to reveal, and Simplify stays as it is: it may have
    // ended the tool by being expanded.
    if (tool == TTool::None) return;
    CollapseSimplify();
    // The tool starts to work before that.
    dispatch([this] { emit ToolOpened(); });
}

// Runs once on construction and then whenever the mesh calls the function registered there. With
// 1200 polygons the text ends in " 1200"; for volumes it isn't set.
void TModelEditWidgetParams::Update() {
    if (m_mesh)
        SetNumberOfTrianglesText(tr("Number of Triangles:") +
                                 QString(" %1").arg(m_mesh->GetMesh()->GetNumberOfPolys()));
}
