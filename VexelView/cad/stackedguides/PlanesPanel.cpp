/*
 * Sets the osteotomy plane and the heights of the guides measured from it, and chooses the bone
 * for the printed model. The plane comes from places clicked on the jaw, from the planner or from
 * another object, and each way ends in a change with SetPlane. The numbers go into the design
 * together through Take, and Show writes back what the design then holds. Follow comes after each
 * change and brings the handles, the enabled controls and the warning about an open bone in line
 * with the design.
 */
#include "VexelView/cad/stackedguides/PlanesPanel.h"

#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginCuttingPlanesWidget.h"
#include "VexelCAD/tools/teeth/xAddReferencePlaneWidget.h"
#include "VexelView/cad/stackedguides/ChoosePlane.h"
#include "VexelView/cad/stackedguides/SourceChoice.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

using namespace StackedGuideWorkflow;
using Planes = xVadoraPluginCuttingPlanesWidget;

PlanesPanel::PlanesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    const StackedGuideDesign design = Design();
    const bool lite = design.kind == StackedGuideDesign::Kind::Lite;
    // These have to stand before Restore Default Settings can read them. A lite set falls back to
    // 3 and 8 mm, the others to 1.25 and 4 mm.
    m_params.PlatformThickness.Default = lite ? 3 : 1.25f;
    m_params.OsteotomyThickness.Default = lite ? 8 : 4;
    if (!design.isReduction) m_params.CarrierThickness.Min = 1;
    m_params.ActiveTool.EnabledFor = {xAddReferencePlaneWidget::Kind, Planes::Kind};
    m_params.SetNewOsteotomyPlane.InvokeCallback = [this] { dispatch([this] { Click(); }); };
    m_params.ImportFromPlanner.InvokeCallback = [this] {
        dispatch([this] { Lay(tr("Import From Planner"), ChoosePlannedPlane(m_form)); });
    };
    m_params.SnapToObject.InvokeCallback = [this] {
        dispatch([this] { Lay(tr("Snap To Object"), ChoosePlane(Find(Plane), m_form)); });
    };
    m_params.LowProfileCarrierGuide.ChangedCallback = [this](bool on, bool) {
        // With low profile off the number is hidden in sets that aren't for reduction. Without
        // this step the last low profile thickness would be stored by Take and stay in force
        // unseen.
        if (!on) m_params.SetCarrierThicknessEmit(m_params.CarrierThickness.Default, false);
        dispatch([this] { Take(); });
    };
    for (auto* const number : {&m_params.CarrierThickness, &m_params.PlatformThickness, &m_params.OsteotomyThickness,
                               &m_params.BoneModelHeight})
        number->ChangedCallback = [this](float, float) { dispatch([this] { Take(); }); };
    // Low profile and the bone model height keep their values. A single Take at the end stores the
    // three restored numbers.
    m_params.RestoreDefaultSettings.InvokeCallback = [this] {
        m_params.SetCarrierThicknessEmit(m_params.CarrierThickness.Default, false);
        m_params.SetPlatformThicknessEmit(m_params.PlatformThickness.Default, false);
        m_params.SetOsteotomyThicknessEmit(m_params.OsteotomyThickness.Default, false);
        dispatch([this] { Take(); });
    };
    Show();
    AddControls(m_params);
    AddBone();
    m_items->addStretch();
    // Has to come after AddBone, as Follow writes to m_open.
    Follow();
}

/// What the printed bone is made of.
void PlanesPanel::AddBone() {
    const StackedGuideDesign design = Design();
    page::Section(m_items, "lblBoneModel", tr("Bone Model"));
    // The list shows the design's own bone if there is one, else the scanned model. Follow checks
    // the same one for being closed.
    m_items->addWidget(
        new SourceChoice(m_workflow,
                         {.name = "cmbBoneModel",
                          .import = tr("Import Bone Model"),
                          .kind = design.jaw == xDocument::Maxilla ? SourceScans::UpperJaw : SourceScans::LowerJaw,
                          .now = design.Shared(design.Mesh(BoneBase) ? BoneBase : Roles::Model),
                          .take =
                              [this](const MeshPtr& bone, const auto&) {
                                  // The answer tells SourceChoice whether the bone is now the
                                  // current one. Follow runs either way, so the warning fits what
                                  // the design really holds.
                                  const bool isTaken = Change(tr("Bone Model"), {SetBoneBase(bone)});
                                  Follow();
                                  return isTaken;
                              }},
                         m_form, this));
    m_open = page::Text(m_items, "lblOpenBone",
                        tr("This surface isn't closed, so no bone models to print are made of it. Choose a closed one, "
                           "such as a segmented bone."));
    m_open->setWordWrap(true);
}

PlanesPanel::~PlanesPanel() {
    EndStepTool<Planes>();
    EndStepTool<xAddReferencePlaneWidget>();
    for (QWidget* const controls : m_controls) delete controls;
}

/// Pressed again it is given up.
void PlanesPanel::Click() {
    if (FindStepTool<xAddReferencePlaneWidget>()) {
        EndStepTool<xAddReferencePlaneWidget>();
        return Follow();
    }
    auto* const tool = StartStepTool<xAddReferencePlaneWidget>(Find(Roles::BlockoutSurface));
    // The button stays down only if the tool did start.
    m_params.SetSetNewOsteotomyPlaneState(tool != nullptr);
    if (!tool) return;
    tool->KeepToSurface();  // sleeves and pins stand before the jaw
    tool->OnFinished = [this](const std::vector<ml::vec3d>& places) {
        // The places are copied, so that they outlast the tool, which is ended before the plane is
        // changed.
        dispatch([this, places] {
            EndStepTool<xAddReferencePlaneWidget>();
            Change(tr("Set New Osteotomy Plane"), {SetPlane(places)});
            Follow();
        });
    };
}

void PlanesPanel::Lay(const QString& what, const MeshPtr& plane) {
    if (!plane) return;
    // Follow keeps a running Planes tool and only sets its heights. Both tools end here, so that
    // it starts a new one on the changed plane.
    EndStepTool<xAddReferencePlaneWidget>();
    EndStepTool<Planes>();  // its handles stand at the old one
    Change(what, {SetPlane(PlacesOn(*plane))});
    Follow();
}

void PlanesPanel::Take() {
    // The act carries copies of all five values, so it doesn't read the panel when it runs.
    const Act<StackedGuideDesign> take =
        [low = m_params.LowProfileCarrierGuide.Value, carrier = m_params.CarrierThickness.Value,
         platform = m_params.PlatformThickness.Value, base = m_params.OsteotomyThickness.Value,
         model = m_params.BoneModelHeight.Value](StackedGuideDesign& design, Job&) -> Status {
        design.lowProfile = low;
        design.carrierThickness = carrier;
        design.platformThickness = platform;
        design.baseThickness = base;
        design.modelHeight = model;
        return {};
    };
    Change(tr("Cutting Planes"), {take});
    // Reads the values back, so after a failed change the controls show the design again and not
    // what was typed.
    Show();
    Follow();
}

/// Without low profile the carrier guide keeps its usual thickness.
void PlanesPanel::Show() {
    const StackedGuideDesign design = Design();
    m_params.SetLowProfileCarrierGuideEmit(design.lowProfile, false);
    m_params.SetCarrierThicknessEmit(design.carrierThickness, false);
    m_params.SetPlatformThicknessEmit(design.platformThickness, false);
    m_params.SetOsteotomyThicknessEmit(design.baseThickness, false);
    m_params.SetBoneModelHeightEmit(design.modelHeight, false);
    // A thickness of 3 reads as "3.0 mm". This text stands in for the number where it can't be
    // changed: reduction sets and low profile show the number, the others the text.
    m_params.SetCarrierThicknessLabelText(
        QString("%1: %2 mm").arg(m_params.CarrierThickness.Label).arg(design.carrierThickness, 0, 'f', 1));
    m_params.SetLowProfileCarrierGuideVisible(!design.isReduction);
    m_params.SetCarrierThicknessLabelVisible(!design.isReduction && !design.lowProfile);
    m_params.SetCarrierThicknessVisible(design.isReduction || design.lowProfile);
}

void PlanesPanel::Follow() {
    const StackedGuideDesign design = Design();
    m_open->setVisible(!xMeshLibrary::IsMeshClosed(design.Mesh(design.Mesh(BoneBase) ? BoneBase : Roles::Model)));
    // No places are being set once this is reached, so the button is released, whether the plane
    // was set or given up.
    m_params.SetSetNewOsteotomyPlaneState(false);
    xMeshLabel* const plane = Find(Plane);
    m_params.SetCarrierThicknessEnable(plane != nullptr);
    m_params.SetPlatformThicknessEnable(plane != nullptr);
    m_params.SetOsteotomyThicknessEnable(plane != nullptr);
    // Without a plane there is nothing to measure heights from, so the numbers stay disabled and
    // no handles are shown.
    if (!plane) return;
    auto* tool = FindStepTool<Planes>();
    // Started only if it isn't running yet, so that a changed number moves the levels without
    // restarting the tool.
    if (!tool) tool = StartStepTool<Planes>(plane);
    const stacked::GuideLevels levels = LevelsOf(design);
    if (tool) tool->SetHeights({levels.Base, levels.Platform, levels.Carrier, levels.Model}, design.up);
}
