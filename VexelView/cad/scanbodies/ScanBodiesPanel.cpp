/*
 * Runs the workflow step that finds a tooth's implant through its scan body in the scan. The
 * active tooth, m_tooth, governs the jaw, the tool in the view, the preview and which buttons
 * work. A click in the scan puts a point into m_points and leads to a fit or, with coded healing
 * abutments, to the next tooth. Buttons such as Delete and Rotate edit the design through Change,
 * and Follow then brings the display in line with it, as it does after an undo. lastTooth,
 * lastImplant and isCoded are kept per study, outside the panel.
 */
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"

#include <QGraphicsView>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/reconstructions/scanabutments/TessalyDecoding.h"
#include "VexelCAD/reconstructions/steps/MarkerRemoval.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/steps/StepTeeth.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/libraries/CataloguePreview.h"
#include "VexelView/cad/libraries/ImplantCatalogue.h"
#include "VexelView/cad/scanbodies/DecodingEnd.h"
#include "VexelView/cad/scanbodies/TImplantRotationWidget.h"
#include "VexelView/cad/scanbodies/TTessalyDecodingExportTypeWidget.h"
#include "VexelView/cad/scanbodies/xMarkerRegistrationWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/TTeethView.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

namespace {

const char* const settings = "RegisterScanAbutment";

/// An undo makes the panel anew, and the user goes on where he was.
OfStudy<int> lastTooth;

/// What was chosen or found last is the default for the next tooth.
OfStudy<std::shared_ptr<const xImplantLibraryEntry>> lastImplant;

// Serves as the key for m_loaded, so two entries with the same folder and keywords would share one
// loaded copy.
QString NameOf(const xImplantLibraryEntry& implant) {
    return implant.dir + '/' + implant.keywords.join('/');
}

}  // namespace

OfStudy<bool> ScanBodiesPanel::isCoded;

ScanBodiesPanel::ScanBodiesPanel(xReconstruction& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    // Comes first because it sets m_tooth, on which Jaw(), ShowJaw and Follow depend.
    AddCharts();
    for (const auto& design : workflow.Take())  // about where they are, as another scan told
        for (const auto& [tooth, sought] : design->implants)
            if (sought.point && !sought.IsRegistered()) m_points[tooth] = *sought.point;
    page::Text(m_items, "lblScanBodyHelp", tr("Click the scan body of the active tooth in the scan"))
        ->setWordWrap(true);
    m_uncertain = page::Text(m_items, "lblUncertain", {});
    m_uncertain->setWordWrap(true);
    m_uncertain->setStyleSheet("color: #ffa030;");

    m_items->addWidget(m_preview = new CataloguePreview(this, {.tilt = 25, .isLying = true, .zoom = 2.2}));
    m_preview->setMinimumSize(0, 0);
    m_preview->setFixedHeight(adjustHeight(120));

    Bind(m_params.SelectMarker, [this] { SelectMarker(); });
    Bind(m_params.AnyMarker, [this] { Select(nullptr); });
    Bind(m_params.TessalyDecoding, [this] { DecodeMarkers(); });
    Bind(m_params.ReplaceTessaly, [this] { ReplaceTessaly(); });
    Bind(m_params.ExportConversion, [this] { ExportConversion(); });
    Bind(m_params.ExportScrewDetection, [this] { ExportScrewDetection(); });
    m_params.SearchHeight.ChangedCallback = [this](float, float) { ShowPreview(); };
    m_params.MoveToNextTooth.Value = ReadIntegerSetting(settings, "MoveToNextTooth", 0) != 0;
    m_params.MoveToNextTooth.ChangedCallback = [](bool on, bool) {
        WriteIntegerSetting(settings, "MoveToNextTooth", on);
    };
    // Hiding belongs here, since ShowDistances returns early when the switch is off and wouldn't
    // clear the colours.
    m_params.Distances.ChangedCallback = [this](bool on, bool) {
        if (!on && SurfaceColors::Get()) SurfaceColors::Get()->Hide();
        ShowDistances();
    };
    Bind(m_params.BestFit, [this] { Fit(); });
    Bind(m_params.ImportMarkers, [this] { ImportMarkers(); });
    Bind(m_params.FitByBrush, [this] { StartFit(MarkerFit::Brush); });
    Bind(m_params.FitByPoints, [this] { StartFit(MarkerFit::Points); });
    Bind(m_params.FitByWidget, [this] { StartFit(MarkerFit::Widget); });
    Bind(m_params.DeleteMarker, [this] {
        // The clicked point has to go as well, or Follow would show the place again after the
        // implant was deleted.
        m_points.erase(m_tooth);
        Change(tr("Delete Marker"), ScanBodies::Delete(m_tooth));
    });
    Bind(m_params.ReplaceMarker, [this] { ReplaceMarker(false); });
    Bind(m_params.ReplaceAllMarkers, [this] { ReplaceMarker(true); });
    Bind(m_rotation.Rotate,
         [this] { Change(tr("Rotate Implant"), ScanBodies::Rotate(m_tooth, m_rotation.GetStep())); });
    m_rotation.OnPolygonShape = [this](xImplantLibraryEntry::TPolygonShape shape) {
        dispatch([this, shape] { Change(tr("Polygon Shape"), ScanBodies::SetPolygonShape(m_tooth, shape)); });
    };

    m_implant = *lastImplant;
    const QStringList codedOnes{"TessalyDecodingReconstruction", "DravikAbutmentReconstruction"};
    // These workflows start with coded abutments. Select clears isCoded, so the flag is set after
    // it.
    if (codedOnes.contains(m_workflow.GetElementName()) && !IsCoded()) {
        Select(nullptr);
        *isCoded = true;
    }
    AddControls(m_params);
    BindSuggestions();
    AddControls(m_suggestions);
    // Taken right after its AddControls call, as back() is the widget added last. Follow needs
    // m_rotationControls, so both are ready before it runs.
    m_suggestionControls = m_controls.back();
    AddControls(m_rotation);
    m_rotationControls = m_controls.back();
    m_items->addStretch();
    ShowJaw();
    Follow();
    // Registered last, when everything Follow touches exists. The destructor unregisters it,
    // because the callback holds `this`.
    m_workflow.RegisterLambda(this, [this] { dispatch([this] { Follow(); }); });
}

ScanBodiesPanel::~ScanBodiesPanel() {
    m_workflow.UnregisterLambda(this);
    // The tool can outlive the panel, and its callback captures `this`.
    if (Tool()) Tool()->OnRegistrationPointsComplete = {};
    if (m_params.Distances.Value && SurfaceColors::Get()) SurfaceColors::Get()->Hide();
    // Deleted by hand because the base class would delete its children after the members are gone,
    // and these widgets refer to the parameter members.
    for (QWidget* const controls : m_controls) delete controls;
}

void ScanBodiesPanel::AddControls(QObject& params) {
    m_items->addWidget(m_controls.emplace_back(new TActiveToolWidget(&params, this)));
}

void ScanBodiesPanel::Bind(params::Button& button, std::function<void()> action) {
    button.InvokeCallback = [this, action] { dispatch(action); };
}

// Derived from the active tooth and not stored, so the two can't disagree.
int ScanBodiesPanel::Jaw() const {
    return JawOf(m_tooth);
}

// Gives an empty design when the workflow has none for the jaw, so the result is never null and
// callers can look into it directly.
std::shared_ptr<const Design> TakeJaw(const xReconstruction& workflow, int jaw) {
    for (const auto& design : workflow.Take())
        if (design->jaw == jaw) return design;
    return std::make_shared<Design>();
}

// The teeth that can become active here: pontics are left out, as are teeth that StepTeeth doesn't
// count to this step.
std::vector<int> ScanBodiesPanel::Teeth(const Design& design) const {
    std::vector<int> teeth;
    for (const auto& [number, tooth] : design.teeth)
        if (tooth.type != Tooth::Type::Pontic && StepTeeth::Has(m_workflow, number)) teeth.push_back(number);
    return teeth;
}

void ScanBodiesPanel::AddCharts() {
    auto* const buttons = new QHBoxLayout;
    m_items->addLayout(buttons);
    for (const int jaw : {xDocument::Maxilla, xDocument::Mandible}) {
        const std::vector<int> teeth = Teeth(*TakeJaw(jaw));
        if (teeth.empty()) continue;
        // The first jaw with teeth sets a default, which a later jaw replaces if it holds the last
        // tooth. With 16 above, 36 below and 36 active last, m_tooth becomes 16 and then 36.
        if (!m_tooth || std::ranges::count(teeth, *lastTooth))
            m_tooth = std::ranges::count(teeth, *lastTooth) ? *lastTooth : teeth.front();
        const bool upper = jaw == xDocument::Maxilla;
        auto* const chart = new TTeethView(upper ? JawboneType::Maxilla : JawboneType::Mandible);
        m_jaws[jaw] = {teeth.front(), chart, page::Chart(m_items, upper ? "gwMaxilla" : "gwMandible", chart),
                       page::Button(buttons, upper ? "btnMaxilla" : "btnMandible", xDocument::GetBoneType(jaw), true)};
        chart->SetAllTeethMode(ToothEditMode::SelectOnly);
        // Queued, so that the chart is done with its click before Choose changes the state of its
        // items.
        connect(
            chart, &JawChart::objectIdLeftClick, this,
            [this](const QString& tooth) { Choose(TTeethUtil::ToFdi(tooth)); }, Qt::QueuedConnection);
        connect(
            chart, &JawChart::objectIdRightClick, this,
            [this](const QString& tooth) { OpenToothMenu(TTeethUtil::ToFdi(tooth)); }, Qt::QueuedConnection);
        // A click on the button of the jaw already shown unchecks it; ShowJaw sets the check mark
        // again. The other button goes to that jaw's first tooth.
        connect(
            m_jaws[jaw].button, &QToolButton::clicked, this,
            [this, jaw] { Jaw() == jaw ? ShowJaw() : Choose(m_jaws[jaw].first); }, Qt::QueuedConnection);
    }
}

// Follows m_tooth, so it has to be called after the tooth has changed. With a single jaw there is
// nothing to switch, and the button stays hidden.
void ScanBodiesPanel::ShowJaw() const {
    for (const auto& [jaw, choice] : m_jaws) {
        choice.view->setVisible(jaw == Jaw());
        choice.button->setVisible(m_jaws.size() > 1);
        choice.button->setChecked(jaw == Jaw());
    }
    ShowOneJaw(m_workflow, Jaw());
    LookAtJaw(Jaw());
}

void ScanBodiesPanel::OpenToothMenu(int tooth) {
    const auto design = TakeJaw(JawOf(tooth));
    const auto known = design->teeth.find(tooth);
    // Teeth the design doesn't know get no menu. Pontics do, although Choose refuses them, so that
    // they can be made crowns again.
    if (known == design->teeth.end()) return;
    QMenu menu;
    for (const auto& [text, type] : {std::pair(tr("Crown"), Tooth::Type::Crown), {tr("Pontic"), Tooth::Type::Pontic}}) {
        QAction* const action = menu.addAction(text);
        action->setCheckable(true);
        action->setChecked(type == known->second.type);
        connect(
            action, &QAction::triggered, this,
            [this, tooth, type = type] {
                // If the change fails, the clicked point and the active tooth stay as they were.
                if (!Change(tr("Set Type"), ScanBodies::SetType(tooth, type))) return;
                m_points.erase(tooth);
                const auto left = Teeth(*TakeJaw(Jaw()));
                if (!std::ranges::count(left, m_tooth)) Choose(left.front());
            },
            Qt::QueuedConnection);
    }
    menu.exec(QCursor::pos());
}

void ScanBodiesPanel::Choose(int tooth) {
    const auto teeth = Teeth(*TakeJaw(JawOf(tooth)));
    // Ignores the tooth that is active already, pontics and teeth outside this step, so callers
    // needn't check.
    if (tooth == m_tooth || !std::ranges::count(teeth, tooth)) return;
    // Has to come before m_tooth changes: the fit under way belongs to the tooth that is being
    // left.
    if (Tool()) Tool()->EndFit();
    // Kept from before the switch, because Jaw() follows m_tooth and would already give the new
    // jaw below.
    const int before = Jaw();
    m_tooth = *lastTooth = tooth;
    if (Jaw() != before) ShowJaw();
    Follow();
}

/// The next one whose implant isn't known yet.
void ScanBodiesPanel::ChooseNext() {
    if (!m_params.MoveToNextTooth.Value) return;
    const auto design = TakeJaw(Jaw());
    std::vector<int> teeth = Teeth(*design);
    // Starts the search at the active tooth and wraps around: with 11, 13 and 15 and 13 active,
    // the order is 13, 15, 11. If 13 itself is still open it's the first match, and Choose then
    // does nothing.
    std::ranges::rotate(teeth, std::ranges::find(teeth, m_tooth));
    // With coded abutments a clicked point is enough to pass a tooth, since decoding comes later
    // for all of them.
    for (const int tooth : teeth)
        if (!design->implants.Registered(tooth) && !(IsCoded() && m_points.count(tooth))) return Choose(tooth);
}

// Null stands for any scan body, to be recognised from the scan. Either way this leaves the coded
// mode.
void ScanBodiesPanel::Select(std::shared_ptr<const xImplantLibraryEntry> implant) {
    m_implant = *lastImplant = std::move(implant);
    *isCoded = false;
    ShowPreview();
}

Result<ScanBodies::ImplantPtr> ScanBodiesPanel::Load(const xImplantLibraryEntry& implant) {
    // Found ones bring their meshes along, and what the user told of them; the library may be missing here.
    if (implant.Mesh(ImplantPart::Marker)) return std::make_shared<const xImplantLibraryEntry>(implant);
    // Makes an empty slot for a new name. It's filled only after the meshes have loaded, so a
    // failure is tried again on the next call.
    ScanBodies::ImplantPtr& loaded = m_loaded[NameOf(implant)];
    if (loaded) return loaded;
    // The entry passed in is const and belongs to the caller, so the meshes go into a copy.
    const auto copy = std::make_shared<xImplantLibraryEntry>(implant);
    if (const Status done = copy->LoadMeshes(); !done) return tl::unexpected(done.error());
    return loaded = copy;
}

/// Until the scan body is found, and then stands in the view.
void ScanBodiesPanel::ShowPreview() {
    m_params.SetAnyMarkerEnable(m_implant != nullptr || IsCoded());
    m_params.SetTessalyDecodingState(IsCoded());
    m_params.SetImplantText(
        m_implant
            ? m_implant->producer + ' ' + m_implant->systemName + '\n' + m_implant->GetDisplayInformation() + '\n' +
                  tr("Platform size %1, connection %2")
                      .arg(m_implant->GetPlatformSize(true),
                           GetAbutmentConnectionTypeTag(m_implant->GetAbutmentConnectionType()))
        : IsCoded() ? tr("Click the healing abutments, then press Tessaly%1 Decoding.").arg(QChar(0xae))
                    : tr("The scan body tells the library."));
    // Without an implant to show this is a successful result that holds null, while a failed load
    // is an error. That is why the next line tests both.
    const auto implant = m_implant && !TakeJaw(Jaw())->implants.Registered(m_tooth) ? Load(*m_implant) : nullptr;
    m_preview->setVisible(implant && *implant);
    // Asks relative to the panel, so it's right even while the panel itself isn't on screen yet.
    if (!m_preview->isVisibleTo(this)) return;
    std::vector<Catalogue::Body> bodies = BodiesOf(**implant);
    for (Catalogue::Body& body : bodies) {
        body.name.clear();
        // Bound 5 is the top in z. With a top of 10 and a search height of 40 percent, lowest is
        // 10 * (1 - 0.4) = 6, which leaves the upper 4.
        if (body.mesh == (*implant)->Mesh(ImplantPart::Marker))
            body.lowest = body.mesh->GetBounds()[5] * (1 - m_params.SearchHeight.Value / 100);
    }
    m_preview->Show(bodies);
}

// Looked up on each call and not kept, as the tool can end on its own; callers have to expect
// null.
xMarkerRegistrationWidget* ScanBodiesPanel::Tool() const {
    return FindStepTool<xMarkerRegistrationWidget>();
}

void ScanBodiesPanel::StartTool() {
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    if (!scan) return;
    // A tool that already works on this scan is kept, so a fit under way survives the calls from
    // Follow.
    if (!Tool() || Tool()->GetScan() != scan) StartStepTool<xMarkerRegistrationWidget>(scan);
    if (!Tool()) return;
    // Reads m_tooth when the click comes, not when it's set, so it needn't be renewed for another
    // tooth.
    Tool()->OnRegistrationPointsComplete = [this](const ml::vec3d& point) {
        m_points[m_tooth] = point;
        // A single scan body is fitted at once. Coded abutments just gather their points here, and
        // DecodeMarkers is started by its button.
        if (!IsCoded()) return Fit();
        Follow();
        ChooseNext();
    };
}

void ScanBodiesPanel::ShowDistances() const {
    // Does nothing when switched off, so colours shown for another purpose aren't hidden by each
    // Follow.
    if (!m_params.Distances.Value || !SurfaceColors::Get()) return;
    xMeshLabel* const body = m_workflow.Find({Roles::ScanBody, m_tooth});
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    if (body && scan)
        SurfaceColors::Get()->Show(*body, SurfaceColors::By::Distances, scan);
    else
        SurfaceColors::Get()->Hide();
}

void ScanBodiesPanel::AddEntries(QMenu& menu, const xVisualObject& object) {
    const auto add = [&](const QString& text, const std::function<void()>& act) {
        connect(menu.addAction(text), &QAction::triggered, this, act, Qt::QueuedConnection);
    };
    for (const int tooth : Teeth(*TakeJaw(Jaw())))
        for (const Role& role : {Roles::ScanBody, Roles::Implant}) {
            // The menu is for one object: entries appear only if it's the scan body or implant of
            // a tooth in the active jaw.
            if (m_workflow.Find({role, tooth}) != &object) continue;
            if (ScanBodies::IsImplantReplaceEnabled(TakeJaw(Jaw())->implants.Registered(tooth)))
                add(tr("Replace Implant Connection"), [this, tooth] {
                    // ReplaceMarker works on the active tooth, which needn't be the one that was
                    // clicked.
                    Choose(tooth);
                    ReplaceMarker(false);
                });
            // An undo there makes this panel anew.
            for (const auto& [text, only] :
                 {std::pair(tr("Modify Implant Rotation"), true), {tr("Modify Rotation Of All Implants"), false}})
                add(text,
                    [this, tooth, only = only] { TImplantRotationWidget(m_workflow, tooth, only, window()).exec(); });
        }
}

/// After every change, also through undo.
void ScanBodiesPanel::Follow() {
    // First, because the lines below take the tool's scan and fit from Tool().
    StartTool();
    const auto design = TakeJaw(Jaw());
    // A copy, so that clicked points can be shown along with the design without being written into
    // it. A registered implant takes precedence over a point.
    ToothImplants shown = design->implants;
    for (const auto& [tooth, point] : m_points)
        if (design->teeth.count(tooth) && !shown.Registered(tooth)) shown[tooth].point = point;
    if (Tool()) Tool()->Show(shown, m_tooth);

    m_uncertain->setText(FindUncertainTurns().join('\n'));
    m_uncertain->setVisible(!m_uncertain->text().isEmpty());

    // Points into `design`, whose shared pointer keeps it alive to the end of this method.
    const xMarkerRegistration* const found = design->implants.Registered(m_tooth);
    const MarkerFit fit = Tool() ? Tool()->GetFit() : MarkerFit::None;
    // In the hand there is another one.
    const bool isHeld = fit != MarkerFit::None;
    for (const Role& role : {Roles::ScanBody, Roles::Implant})
        if (xMeshLabel* const object = m_workflow.Find({role, m_tooth})) object->SetVisibility(!isHeld, false);
    m_parts.Show(design->implants, isHeld ? m_tooth : 0);
    ShowDistances();
    // True for a found implant and also for a mere point, because a fit can start from either and
    // Delete removes either.
    const bool places = found || shown.count(m_tooth);
    m_params.SetReplaceMarkerEnable(ScanBodies::IsImplantReplaceEnabled(found));
    // The library of an imported implant is fixed until it has been replaced once.
    m_params.SetSelectMarkerEnable(!(found && found->imported && !found->replaced));
    m_params.SetReplaceAllMarkersEnable(design->implants.size() > 1);
    m_params.SetDeleteMarkerEnable(places);
    // The scan shows the healing abutment still, and no scan body that could be fitted.
    const bool fits = places && !(found && found->implant->Mesh(ImplantPart::CodedMarker));
    m_params.SetBestFitEnable(fits);
    // Stays open before the first click too, since the height shapes the preview.
    m_params.SetSearchHeightEnable(fits || !places);
    m_params.SetFitByBrushEnable(fits);
    m_params.SetFitByBrushState(fit == MarkerFit::Brush);
    m_params.SetFitByPointsEnable(fits);
    m_params.SetFitByPointsState(fit == MarkerFit::Points);
    m_params.SetFitByWidgetEnable(fits);
    m_params.SetFitByWidgetState(fit == MarkerFit::Widget);
    m_params.SetFitHintVisible(isHeld);
    m_params.SetFitHintText(
        fit == MarkerFit::Brush ? tr("Paint what the scan shows well of the scan body, then press Best Fit.")
        : fit == MarkerFit::Points
            ? tr("Click the same places on the scan body in the scan and on the one beside it, then press Best Fit.")
            : tr("Bring the scan body to its place, then press Best Fit."));
    m_rotationControls->setVisible(found);
    ShowSuggestions(found);
    m_params.SetReplaceTessalyVisible(found && found->implant->IsCoded() &&
                                      m_workflow.GetElementName() != TessalyDecoding::Table.element);
    m_params.SetExportConversionVisible(found && found->implant->IsCoded());
    m_params.SetExportScrewDetectionVisible(found && found->implant->IsCoded());
    // A found implant becomes the default for the next tooth. Otherwise a remembered one is
    // dropped if it differs from the tooth in standing on a stock abutment. ShowPreview relies on
    // this and has to come after.
    if (found)
        m_implant = *lastImplant = found->implant;
    else if (m_implant && m_implant->stockAbutment != HybridTeeth::StandsOnStock(m_workflow, m_tooth))
        m_implant = nullptr;
    ShowPreview();
    if (found) {
        m_rotation.Update(*found->implant);
        // Stored as a fraction and shown in percent: 0.4 becomes 40.
        m_params.SetSearchHeightEmit(found->searchHeight * 100, false);
    }
    // Refreshes the charts of both jaws, also the hidden one, so that switching shows the right
    // state. A pontic needs no implant and counts as done, but isn't marked as finalized.
    for (const auto& [jaw, choice] : m_jaws) {
        const auto own = TakeJaw(jaw);
        for (const auto& [tooth, kind] : own->teeth) {
            if (!StepTeeth::Has(m_workflow, tooth)) continue;
            const bool done = kind.type == Tooth::Type::Pontic || own->implants.Registered(tooth);
            const bool active = tooth == m_tooth;
            choice.chart->setObjectInfo(ToothText(tooth),
                                        done ? (active ? ItemStatus::UsedSelected : ItemStatus::Used)
                                             : (active ? ItemStatus::HighlightedSelected : ItemStatus::Highlighted),
                                        nullptr);
            choice.chart->setFinalized(ToothText(tooth), done && kind.type != Tooth::Type::Pontic);
        }
        choice.chart->updateItems();
    }
}

// Applies one act as an undoable step and tells whether it went through. Follow runs in either
// case, so the buttons and the view match the design even after a failure.
bool ScanBodiesPanel::Change(const QString& what, const Act<Design>& act) {
    const QStringList before = FindUncertainTurns();
    const bool done = Succeeded(m_workflow.Change(what, {act}), what);
    Follow();
    QStringList warnings = FindUncertainTurns();
    // Leaves the warnings this change brought about. The text contains the angle, so a tooth
    // warned of before is reported again if its angle reads differently now.
    for (const QString& known : before) warnings.removeAll(known);
    if (done && !warnings.isEmpty())
        xError::ShowError(warnings.join('\n') + "\n\n" +
                              tr("Too little of the flat side counts. Scan it again, paint more of it, or compare the "
                                 "scan body's edges with the scan before you go on."),
                          what);
    return done;
}

// Looks at both jaws of the workflow, so the panel also warns of teeth in the jaw that isn't
// shown.
QStringList ScanBodiesPanel::FindUncertainTurns() const {
    QStringList found;
    for (const auto& design : m_workflow.Take())
        for (const auto& [tooth, known] : design->implants)
            if (known.IsRegistered() && ScanBodies::IsTurnUncertain(known))
                found << tr("Tooth %1: the implant may be turned by %2.")
                             .arg(ToothText(tooth), ScanBodies::TurnErrorText(known));
    return found;
}

void RegisterScanBodyPanels() {
    RegisterDecodingEnd();
    RegisterMeshTool<xMarkerRegistrationWidget>();
    ScanBodies::OnRemoveMarkersFromModel = [](const QString& question, float usual) {
        // Remembers the answer per study: `usual` is the default until something has been chosen,
        // and a cancelled dialog changes nothing.
        static OfStudy<std::optional<float>> last;
        const auto chosen = TTessalyDecodingExportTypeWidget::Run(question, last->value_or(usual), frmmainform);
        if (chosen) *last = chosen;
        return chosen;
    };
    OfferObjectEntries([](QMenu& menu, const xVisualObject& object) {
        // Searched for each time a menu opens, because an undo replaces the panel. Without one, no
        // entries are added.
        if (auto* const panel = frmmainform ? frmmainform->findChild<ScanBodiesPanel*>() : nullptr)
            panel->AddEntries(menu, object);
    });
    WorkflowPanels::Register("ScanBodies", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new ScanBodiesPanel(workflow, parent);
    });
}
