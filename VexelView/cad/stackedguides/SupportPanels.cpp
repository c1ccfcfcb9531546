/*
 * Lets the user shape the supports of pins and sleeves, one site at a time, and place connectors
 * on the pin page. A row of the list selects a site, Show fills the controls from it, and an edit
 * goes through Apply, which has Take read the controls back into a copy of the site and changes
 * the design with it. The design stays the only source of truth, so lists, labels and controls are
 * filled from it again after a change. Derived constructors set up their controls first and call
 * List last, because List already shows the first site.
 */
#include "VexelView/cad/stackedguides/SupportPanels.h"

#include <QListWidget>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginPinSupportsConnectorsWidget.h"
#include "VexelView/cad/stackedguides/PlacedList.h"
#include "VexelView/cad/stackedguides/StackedMaterial.h"
#include "VexelView/cad/workflows/ListStates.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

using namespace StackedGuideWorkflow;
using ConnectorsTool = xVadoraPluginPinSupportsConnectorsWidget;

SupportsPanel::SupportsPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent, bool pins)
    : StackedPanel(workflow, form, parent), m_pins(pins), m_list(Named(new QListWidget, "lstPins")) {
    m_list->setMaximumHeight(adjustHeight(110));
    m_items->addWidget(m_list);
}

// Without a selection currentRow is -1, which becomes a huge number as size_t, fails the
// comparison and gives 0. Callers take 0 as "no site".
int SupportsPanel::Number() const {
    const auto row = static_cast<std::size_t>(m_list->currentRow());
    return row < m_numbers.size() ? m_numbers[row] : 0;
}

void SupportsPanel::List() {
    const StackedGuideDesign all = Design();
    m_numbers = SitesOf(all, m_pins);
    // Sorted along x instead, and pins with equal x keep the order in which SitesOf gave them.
    // Rows and m_numbers have to stay in the same order, since Number looks up one by the other.
    if (m_pins)  // they belong to no tooth that tells their order
        std::ranges::stable_sort(m_numbers, {}, [&](int pin) { return all.sites.at(pin).sleeve.Origin.x; });
    for (const int number : m_numbers) m_list->addItem(all.sites.at(number).name);
    if (xView* const view = xDocument::GetViewLayout()->GetView(TViewMode::View3D))
        m_labels.OnViewWidgetEvent(view, TViewEvent::Repaint);
    // Connected after the list is filled and before the first row is chosen, so that choosing it
    // runs this once and fills the controls. An empty list has no row to choose, and nothing is
    // shown.
    connect(m_list, &QListWidget::currentRowChanged, this, [this] {
        ShowListStates(*m_list);
        if (!Number()) return;
        const StackedGuideDesign design = Design();
        // Apply returns at once while this is set, so a callback that reaches it from within Show
        // can't write half-filled controls back into the design.
        m_showing = true;
        Show(design.sites.at(Number()));
        m_showing = false;
    });
    m_list->setCurrentRow(0);
}

void SupportsPanel::ShowLabels() {
    std::vector<ToolLabels::Label> labels;
    // Only sites whose support exists as an object get a label, so a site with its support
    // switched off has none. The selected one stands out by its colour.
    for (const auto& [number, site] : Design().sites)
        if (site.isPin == m_pins && Find(m_pins ? PinSupport : SleeveSupport, number))
            labels.push_back(
                {LabelOf(site), site.sleeve.Origin,
                 number == Number() ? xGlobalSettings::CurveEditHoverColor : xGlobalSettings::AnnotationColor});
    m_labels.Show(labels);
    xDocument::GetDocumentState()->SceneRefresh();
}

void SupportsPanel::Apply(bool toAll) {
    if (!Number() || m_showing) return;
    // Starts from the site as stored, and Take overwrites just the fields that have controls.
    // Name, sleeve and the rest pass through unchanged.
    StackedSite site = Design().sites.at(Number());
    Take(site);
    Change(m_pins ? tr("Pin Support") : tr("Sleeve Supports"), {SetSupport(Number(), site, toAll)});
    m_showing = true;
    // Read from the design again rather than from `site`: if the change was refused, the controls
    // return to the values that still hold.
    Show(Design().sites.at(Number()));
    m_showing = false;
}

void SupportsPanel::SetTolerance(const char* setting, float value) {
    // Has to come before TakePlan, which reads the tolerance from the settings. The whole plan is
    // taken anew because the bodies of the sleeves depend on it, not just a number in the design.
    WriteFloatSetting(stackedmaterial::Tolerances, setting, value);
    const QString what = m_pins ? tr("Pin Sleeve Tolerance") : tr("Sleeve Tolerance");
    const auto plan = stackedmaterial::TakePlan(m_form, Design().jaw == xDocument::Maxilla);
    if (Succeeded(plan, what)) Change(what, {StackedGuideWorkflow::SetTolerance(*plan)});
}

PinSupportsPanel::PinSupportsPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : SupportsPanel(workflow, form, parent, true) {
    // Each edit is dispatched instead of being applied inside the control's own callback. Apply
    // sets those same controls again.
    const auto apply = [this] { dispatch([this] { Apply(false); }); };
    for (auto* const choice : {&m_params.CreatePinSupport, &m_params.ParametricPinHole})
        choice->ChangedCallback = [apply](bool, bool) { apply(); };
    for (auto* const number : {&m_params.PinSleeveSupport, &m_params.PinSleeveSupportAngle, &m_params.PinHoleDiameter})
        number->ChangedCallback = [apply](float, float) { apply(); };
    // Filled in before the callback below is assigned, so the starting value can't be mistaken for
    // an edit.
    m_params.SetPinSleeveToleranceEmit(Design().pinTolerance, false);
    m_params.PinSleeveTolerance.ChangedCallback = [this](float now, float) {
        dispatch([this, now] { SetTolerance(stackedmaterial::PinToleranceKey, now); });
    };
    m_params.ApplyToAll.InvokeCallback = [this] { dispatch([this] { Apply(true); }); };
    // Puts all defaults into the controls first and then applies them together, so the site
    // changes in one step of undo rather than one for each control.
    m_params.RestoreDefaultSettings.InvokeCallback = [this] {
        m_params.SetCreatePinSupportEmit(true, false);
        m_params.SetPinSleeveSupportEmit(m_params.PinSleeveSupport.Default, false);
        m_params.SetPinSleeveSupportAngleEmit(0, false);
        m_params.SetParametricPinHoleEmit(false, false);
        m_params.SetPinHoleDiameterEmit(m_params.PinHoleDiameter.Default, false);
        const float tolerance = m_params.PinSleeveTolerance.Default;
        m_params.SetPinSleeveToleranceEmit(tolerance, false);
        dispatch([this, tolerance] {
            Apply(false);
            // The tolerance belongs to all pins and means taking the plan anew, so it is left
            // alone when it already has its default. Otherwise it makes a second step of undo.
            if (Design().pinTolerance != tolerance) SetTolerance(stackedmaterial::PinToleranceKey, tolerance);
        });
    };
    AddControls(m_params);
    AddConnectors();
    m_items->addStretch();
    List();
}

PinSupportsPanel::~PinSupportsPanel() {
    // The tool goes first, because its Fit and Placed callbacks refer to this panel.
    EndStepTool<ConnectorsTool>();
    for (QWidget* const controls : m_controls) delete controls;
}

void PinSupportsPanel::AddConnectors() {
    const StackedGuideDesign design = Design();
    const bool lite = design.kind == StackedGuideDesign::Kind::Lite;
    page::Section(m_items, "lblConnectors",
                  design.isReduction ? tr("Define BRG Locs")
                  : lite             ? tr("Define Stackable Locs")
                                     : tr("Define VADORA Locs"));
    m_placed = new PlacedList("lstConnectors", *m_items);
    // They are about as high as the base is thick.
    m_connectors.SetSizeSelectedEmit(lite ? TBRGPluginConnectorParams::Large : TBRGPluginConnectorParams::Small, false);
    // Assigned after the starting size is set, so only a later choice by the user leads to Resize.
    m_connectors.Size.ChangedCallback = [this](int, int) { dispatch([this] { Resize(); }); };
    m_connectors.AddConnector.InvokeCallback = [this] { dispatch([this] { PlaceConnector(); }); };
    m_connectors.RemoveSelectedConnector.InvokeCallback = [this] {
        dispatch([this] {
            const auto all = Design().connectors;
            // A row is a position in the design's connectors, while RemoveConnectors wants their
            // numbers. With connectors 1 and 3 left, row 1 stands for number 3.
            if (const int row = m_placed->currentRow(); row >= 0)
                ApplyConnectors(tr("Remove"), RemoveConnectors({all.at(row).number}));
        });
    };
    m_connectors.RemoveAllConnectors.InvokeCallback = [this] {
        dispatch([this] {
            std::vector<int> all;
            for (const StackedConnector& one : Design().connectors) all.push_back(one.number);
            ApplyConnectors(tr("Remove All"), RemoveConnectors(all));
        });
    };
    connect(m_placed, &QListWidget::currentRowChanged, this, [this](int row) {
        const auto all = Design().connectors;
        // The upper bound matters while a removal is under way: until ListConnectors has run, the
        // list can have more rows than the design has connectors.
        if (row >= 0 && row < static_cast<int>(all.size())) m_connectors.SetSizeSelectedEmit(all[row].size, false);
    });
    AddControls(m_connectors);
    ListConnectors();
}

void PinSupportsPanel::ListConnectors() {
    QStringList names;
    for (const StackedConnector& one : Design().connectors) names << tr("Connector %1").arg(one.number);
    m_placed->Show(names);
    m_connectors.SetRemoveSelectedConnectorEnable(!names.isEmpty());
    m_connectors.SetRemoveAllConnectorsEnable(!names.isEmpty());
}

// The list is rebuilt whether or not the change succeeded, so its rows match the design again in
// both cases.
void PinSupportsPanel::ApplyConnectors(const QString& what, const Act<StackedGuideDesign>& act) {
    Change(what, {act});
    ListConnectors();
}

void PinSupportsPanel::Resize() {
    const auto all = Design().connectors;
    const int row = m_placed->currentRow();
    // Without a selected row the size only counts for the next connector to be placed. An equal
    // size is skipped too, so it leaves no empty step of undo.
    if (row < 0 || all.at(row).size == Size()) return;
    // The copy keeps its number, which tells PutConnector which one is meant; a new connector goes
    // in with number 0.
    StackedConnector own = all[row];
    own.size = Size();
    ApplyConnectors(tr("Size"), PutConnector(own));
}

/// Pressed again it is given up.
void PinSupportsPanel::PlaceConnector() {
    auto* tool = FindStepTool<ConnectorsTool>();
    // Three cases: a tool that is placing is ended, one that is open but idle is used again, and
    // without one a new tool is started on the base.
    if (tool && tool->IsPlacing()) return tool->EndPlacing();
    if (!tool) tool = StartStepTool<ConnectorsTool>(Find(Base));
    const auto made = xBRGPluginConnector::Make(TBRGPluginConnectorParams(Size()));
    if (!tool || !Succeeded(made, tr("Add Connector"))) return;
    std::vector<vtkActor*> guides;
    // Only those the design has by now; the others have no object and are left out.
    for (const Role& role : {Base, PinGuide, ReducedModel})
        if (xMeshLabel* const guide = Find(role)) guides.push_back(guide->GetActor());
    // The tool gets mesh objects of its own, whose points and cells are still shared with `made`,
    // as a shallow copy in VTK doesn't duplicate the arrays.
    const auto copy = [](const xPolyDataPtr& mesh) {
        MeshPtr own(MakePolyData());
        own->ShallowCopy(mesh.get());
        return own;
    };
    const StackedGuideDesign design = Design();
    const stacked::GuideLevels levels = LevelsOf(design);
    // Remembers the picked point and returns the frame for the preview. When no fitting place is
    // found, the connector stands upright at that point, so there is still something to show.
    tool->Fit = [this, levels, jaw = design.Shared(Clearance),
                 sizes = TBRGPluginConnectorParams(Size())](const ml::vec3d& picked) {
        m_picked = picked;
        return stacked::PlaceConnector(picked, jaw.get(), levels, sizes)
            .value_or(ml::frame::upright(picked, levels.Reduction.z));
    };
    // The frame is ignored and the design gets the point last seen by Fit, so Fit has to run
    // before this.
    tool->Placed = [this](const ml::frame&) {
        dispatch([this] { ApplyConnectors(tr("Add Connector"), PutConnector({0, Size(), m_picked})); });
    };
    tool->Place({copy(made->Body), copy(made->Top), copy(made->Pin)}, guides, levels.Reduction.z);
}

// Counterpart of Show: a field that one of them handles must be in the other too, or an edit gets
// lost or is overwritten with an old value. The tolerance is absent because it isn't a property of
// a single site.
void PinSupportsPanel::Take(StackedSite& site) const {
    site.create = m_params.CreatePinSupport.Value;
    site.shape.Diameter = m_params.PinSleeveSupport.Value;
    site.shape.Angle = m_params.PinSleeveSupportAngle.Value;
    site.parametric = m_params.ParametricPinHole.Value;
    site.holeDiameter = m_params.PinHoleDiameter.Value;
}

void PinSupportsPanel::Show(const StackedSite& site) {
    m_params.SetCreatePinSupportEmit(site.create, false);
    m_params.SetPinSleeveSupportEmit(site.shape.Diameter, false);
    m_params.SetPinSleeveSupportAngleEmit(site.shape.Angle, false);
    m_params.SetParametricPinHoleEmit(site.parametric, false);
    m_params.SetPinHoleDiameterEmit(site.holeDiameter, false);
    // With the support switched off its details are locked, but the switch itself stays usable.
    // The hole's diameter needs both switches: with a support and no parametric hole it remains
    // locked.
    m_params.SetPinSleeveSupportEnable(site.create);
    m_params.SetPinSleeveSupportAngleEnable(site.create);
    m_params.SetPinSleeveToleranceEnable(site.create);
    m_params.SetParametricPinHoleEnable(site.create);
    m_params.SetPinHoleDiameterEnable(site.create && site.parametric);
    // Comes with each change of row or value, so colours and texts of the labels follow the
    // controls.
    ShowLabels();
}

SleeveSupportsPanel::SleeveSupportsPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : SupportsPanel(workflow, form, parent, false) {
    const auto apply = [this] { dispatch([this] { Apply(false); }); };
    for (auto* const choice : {&m_params.CreateSleeveSupport, &m_params.ParametricSleeveHole})
        choice->ChangedCallback = [apply](bool, bool) { apply(); };
    for (auto* const number : {&m_params.SleeveSupport, &m_params.SleeveSupportAngle, &m_params.NotchesHeight,
                               &m_params.NotchesLength, &m_params.NotchesRotation, &m_params.SleeveHoleDiameter})
        number->ChangedCallback = [apply](float, float) { apply(); };
    m_params.Notches.ChangedCallback = [apply](int, int) { apply(); };
    m_params.SetSleeveToleranceEmit(Design().sleeveTolerance, false);
    m_params.SleeveTolerance.ChangedCallback = [this](float now, float) {
        dispatch([this, now] { SetTolerance(stackedmaterial::SleeveToleranceKey, now); });
    };
    // Concerns only what is seen, so it goes past Apply and leaves no step of undo.
    m_params.HideAdjacentSleeveSupports.ChangedCallback = [this](bool, bool) { ShowSupports(); };
    m_params.ApplyToAll.InvokeCallback = [this] { dispatch([this] { Apply(true); }); };
    m_params.RestoreDefaultSettings.InvokeCallback = [this] {
        if (!Number()) return;
        // Defaults depend on the sleeve, so they are put into a copy of the site, shown, and read
        // back from the controls by Apply. Nothing reaches the design before that. The tolerance
        // stays as it is.
        StackedSite site = Design().sites.at(Number());
        site.create = true;
        site.parametric = false;
        site.holeDiameter = site.sleeveDiameter;
        // Fields not named here get their own defaults, which resets angle and notches. Roundness
        // is carried over because it has no control on this page.
        site.shape = {.Diameter = DefaultDiameter(Design(), site), .Roundness = site.shape.Roundness};
        Show(site);
        dispatch([this] { Apply(false); });
    };
    // With a single sleeve there are no neighbours to hide or to apply to. Reductions offer an
    // angle where the other sets offer notches.
    const bool isReduction = Design().isReduction, areSeveral = SitesOf(Design(), false).size() > 1;
    m_params.SetHideAdjacentSleeveSupportsVisible(areSeveral);
    m_params.SetApplyToAllVisible(areSeveral);
    m_params.SetSleeveSupportAngleVisible(isReduction);
    m_params.SetNotchesVisible(!isReduction);
    m_params.SetNotchesHeightVisible(!isReduction);
    m_params.SetNotchesLengthVisible(!isReduction);
    m_params.SetNotchesRotationVisible(!isReduction);
    AddControls(m_params);
    m_items->addStretch();
    List();
}

SleeveSupportsPanel::~SleeveSupportsPanel() {
    for (QWidget* const controls : m_controls) delete controls;
}

// The wall is what the support has beyond the sleeve, halved because it lies on both sides: a
// support of 8 around a sleeve of 5 gives (8 - 5) / 2, shown as "Th 1.50 mm".
static QString WallOf(const StackedSite& site) {
    return QString("Th %1 mm").arg((site.shape.Diameter - site.sleeveDiameter) / 2, 0, 'f', 2);
}

QString SleeveSupportsPanel::LabelOf(const StackedSite& site) const {
    return site.name + "  " + WallOf(site);
}

// The selected support is visible in either case, so hiding affects only the others. A hidden one
// keeps its label, as ShowLabels asks whether the object exists and not whether it is seen. That
// call also refreshes the scene.
void SleeveSupportsPanel::ShowSupports() {
    for (const int number : SitesOf(Design(), false))
        if (xMeshLabel* const support = Find(SleeveSupport, number))
            support->SetVisibility(number == Number() || !m_params.HideAdjacentSleeveSupports.Value, false);
    ShowLabels();
}

// Reads the controls that are hidden for this kind of set as well, so Show has to fill those too,
// or a stale value would get into the site.
void SleeveSupportsPanel::Take(StackedSite& site) const {
    site.create = m_params.CreateSleeveSupport.Value;
    site.parametric = m_params.ParametricSleeveHole.Value;
    site.holeDiameter = m_params.SleeveHoleDiameter.Value;
    site.shape.Diameter = m_params.SleeveSupport.Value;
    site.shape.Angle = m_params.SleeveSupportAngle.Value;
    site.shape.Notches = m_params.Notches.Selected;
    site.shape.NotchesHeight = m_params.NotchesHeight.Value;
    site.shape.NotchesLength = m_params.NotchesLength.Value;
    site.shape.NotchesRotation = m_params.NotchesRotation.Value;
}

void SleeveSupportsPanel::Show(const StackedSite& site) {
    m_params.SetCreateSleeveSupportEmit(site.create, false);
    m_params.SetSleeveSupportEmit(site.shape.Diameter, false);
    // Taken from the site passed in, whereas the labels read the design. After a restore of
    // defaults the two differ until Apply has run.
    m_params.SetWallText(WallOf(site));
    ShowSupports();
    m_params.SetSleeveSupportAngleEmit(site.shape.Angle, false);
    m_params.SetNotchesSelectedEmit(site.shape.Notches, false);
    m_params.SetNotchesHeightEmit(site.shape.NotchesHeight, false);
    m_params.SetNotchesLengthEmit(site.shape.NotchesLength, false);
    m_params.SetNotchesRotationEmit(site.shape.NotchesRotation, false);
    m_params.SetParametricSleeveHoleEmit(site.parametric, false);
    m_params.SetSleeveHoleDiameterEmit(site.holeDiameter, false);
    // All controls that depend on nothing but the support itself; a new one of that sort belongs
    // in this list. The hole's two follow separately, since its diameter also needs the parametric
    // switch.
    for (const auto enable : {&xVadoraPluginSleeveSupportsParams::SetSleeveSupportEnable,
                              &xVadoraPluginSleeveSupportsParams::SetSleeveSupportAngleEnable,
                              &xVadoraPluginSleeveSupportsParams::SetSleeveToleranceEnable,
                              &xVadoraPluginSleeveSupportsParams::SetNotchesEnable,
                              &xVadoraPluginSleeveSupportsParams::SetNotchesHeightEnable,
                              &xVadoraPluginSleeveSupportsParams::SetNotchesLengthEnable,
                              &xVadoraPluginSleeveSupportsParams::SetNotchesRotationEnable})
        (m_params.*enable)(site.create);
    m_params.SetParametricSleeveHoleEnable(site.create);
    m_params.SetSleeveHoleDiameterEnable(site.create && site.parametric);
}
