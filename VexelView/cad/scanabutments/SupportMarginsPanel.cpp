/*
 * Lets the user set how crowns end on their implant bases and along which direction they are
 * inserted. The parameter object holds the values on show, keeps them in range for one tooth and
 * turns them into acts for those teeth whose values differ. The panel fills it whenever a tooth is
 * chosen, and edits flow back through Apply into a change of the workflow. Changes of direction go
 * through Turn instead, which also makes again the insides that were lost. Both ways end in
 * OnToothChosen, so that controls and arrow match the design again.
 */
#include "VexelView/cad/scanabutments/SupportMarginsPanel.h"

#include <QLabel>
#include <QVBoxLayout>
#include <numbers>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/reconstructions/scanabutments/ScanAbutmentWorkflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/BorderPicture.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/scanabutments/ImplantMenu.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

using namespace ScanAbutmentWorkflow;

namespace {

// Controls show degrees, the stored parameters are in radians: 60 on screen is about 1.047 in the
// design.
constexpr float Degree = std::numbers::pi_v<float> / 180;

}  // namespace

xScanAbutmentBottomMarginLinesParams::xScanAbutmentBottomMarginLinesParams() {
    Label.Title = true;
    // Drawn from the values on show over default parameters, so the picture needs no tooth.
    Border.ImageFunction = [this](int width, int height) { return DrawBorder(Take({}), width, height); };
}

// Assigns the callbacks, so a later call replaces those of an earlier one. The switch updates
// which controls are visible, and the lengths redraw the picture, before the caller hears of the
// change.
void xScanAbutmentBottomMarginLinesParams::OnChanged(const std::function<void()>& call) {
    MinimalThickness.ChangedCallback = [call](float, float) { call(); };
    SupportBorder.ChangedCallback = [this, call](bool, bool) {
        ShowWhatCounts();
        call();
    };
    for (auto* const length : Lengths())
        length->ChangedCallback = [this, call](float, float) {
            NotifyBorderImageModified();
            call();
        };
}

void xScanAbutmentBottomMarginLinesParams::Limit(const CrownDesign& design, int tooth) {
    const TProductionCenterMaterial& material = design.material;
    // The order here, in the names below and in Lengths() has to be the same, since one index runs
    // through all three.
    const std::array own{&material.Horizontal, &material.Angle, &material.Angled, &material.Vertical};
    const std::array names{"Horizontal", "Angle", "Angled", "Vertical"};
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    for (std::size_t i = 0; i < own.size(); ++i) {
        params::Number<float>& length = *Lengths()[i];
        length.Min = &length == &Vertical ? 0 : own[i]->least, length.Max = own[i]->most;
        if (!found) continue;
        // A range from the implant's library replaces the material's and isn't intersected with
        // it: with 0.05 to 0.5 from the material and 0.1 to 0.8 from the library, 0.1 to 0.8 is
        // offered. A name the library lacks leaves the material's range in place.
        const auto range = found->implant->border.find(names[i]);
        if (range == found->implant->border.end()) continue;
        length.Min = range->second.least, length.Max = range->second.most;
        if (range->second.step > 0) length.Step = range->second.step;
    }
    MinimalThickness.Min = material.MinimalThickness.least, MinimalThickness.Max = material.MinimalThickness.most;
    m_allowsBorder = AllowsBorder(design, tooth);
    // The limits were written straight into the fields, so the controls have to be told.
    NotifyHorizontalAllChanged();
    NotifyAngleAllChanged();
    NotifyAngledAllChanged();
    NotifyVerticalAllChanged();
    NotifyMinimalThicknessAllChanged();
}

void xScanAbutmentBottomMarginLinesParams::Show(const TMilledBottomParams& bottom) {
    SetMinimalThicknessEmit(bottom.MinimalThickness, false);
    const bool has = HasBorder(bottom);
    SetSupportBorderEmit(has, false);
    // A bottom without a border leaves the four lengths as they were, and these are what the user
    // gets when turning the border on.
    if (has) {
        SetHorizontalEmit(bottom.HorizontalOffset, false);
        SetAngleEmit(bottom.Angle / Degree, false);
        SetAngledEmit(bottom.AngledLength, false);
        SetVerticalEmit(bottom.VerticalOffset, false);
        NotifyBorderImageModified();
    }
    ShowWhatCounts();
}

// The lengths and the picture show only if the tooth may have a border and the switch is on; where
// none is allowed, the switch itself goes too. Limit has to set m_allowsBorder first.
void xScanAbutmentBottomMarginLinesParams::ShowWhatCounts() {
    const bool on = m_allowsBorder && SupportBorder.Value;
    SetSupportBorderVisible(m_allowsBorder);
    SetHorizontalVisible(on);
    SetAngleVisible(on);
    SetAngledVisible(on);
    SetVerticalVisible(on);
    SetBorderVisible(on);
}

// Starts from the given bottom, so that whatever has no control here survives. With the switch off
// only the thickness is taken over, and the border is removed.
TMilledBottomParams xScanAbutmentBottomMarginLinesParams::Take(TMilledBottomParams bottom) const {
    bottom.MinimalThickness = MinimalThickness.Value;
    if (!SupportBorder.Value) return WithoutBorder(bottom);
    bottom.HorizontalOffset = Horizontal.Value;
    bottom.Angle = Angle.Value * Degree;
    bottom.AngledLength = Angled.Value;
    bottom.VerticalOffset = Vertical.Value;
    return bottom;
}

SupportMarginsPanel::SupportMarginsPanel(CrownReconstruction& workflow, QWidget* parent)
    : CrownPanel(workflow, parent) {
    page::Text(m_items, "lblHelp",
               tr("Select the additional margin parameter for the active tooth or extend the selected values to the "
                  "others"))
        ->setWordWrap(true);
    LetMarkTeeth();
    // Fills the controls before the callbacks are set below, so the first values can't be taken
    // for an edit.
    OnToothChosen();
    // For the tooth that is shown now: until then another one may be.
    m_params.OnChanged([this] { dispatch([this, tooth = Tooth()] { Apply({tooth}); }); });
    m_params.ApplyToAll.InvokeCallback = [this] {
        dispatch([this] {
            std::vector<int> all;
            // Teeth of all jaws are gathered; the acts are then sorted out jaw by jaw in Apply.
            for (const CrownDesign& design : m_workflow.Take())
                for (const int tooth : design.Crowned()) all.push_back(tooth);
            Apply(all);
        });
    };
    m_direction.SetInsertDirectionFromView.InvokeCallback = [this] {
        dispatch([this] { Turn(CrownWorkflow::SetDirection(TowardsViewer(), MarkedOr(Design().Crowned()))); });
    };
    m_direction.BestDirection.InvokeCallback = [this] {
        dispatch([this] { Turn(CrownWorkflow::FindBestDirection(MarkedOr(Design().Crowned()))); });
    };
    m_direction.ToothBestDirection.InvokeCallback = [this] {
        dispatch([this] {
            // Unlike the button above, which seeks one direction for the teeth together, this
            // seeks one for each tooth on its own. The teeth are settled when the act is built, so
            // marking others later doesn't alter it. The first failure ends it.
            Turn([teeth = MarkedOr(Design().Crowned())](CrownDesign& design, Job& job) -> Status {
                for (const int tooth : teeth)
                    if (Status found = CrownWorkflow::FindBestDirection({tooth})(design, job); !found) return found;
                return {};
            });
        });
    };
    AddControls(m_params);
    AddControls(m_direction);
    m_items->addStretch();
    ShowTeeth();
}

SupportMarginsPanel::~SupportMarginsPanel() {
    // The arrow's callback points to this panel, so the tool must not outlive it.
    EndStepTool<xVolumeUndercutWidget>();
}

void SupportMarginsPanel::ShowDirection() {
    // The arrow stands on the implant base if there is one, else on the crown's inside; with
    // neither there is nothing to put it on.
    xMeshLabel* const support = Find(Roles::Support);
    xMeshLabel* const shown = support ? support : Find(CrownWorkflow::Bottom);
    if (!shown) return;
    shown->SetUndercutDirection(ml::vec3d(Design().DirectionOf(Tooth())).data());
    auto* const arrow = StartStepTool<xVolumeUndercutWidget>(shown);
    if (!arrow) return;
    arrow->Dragged = [this, arrow] {
        // The direction is read while dragging and carried along by value. Without marked teeth
        // only the shown one turns, whereas the buttons then take all crowns of the jaw.
        dispatch([this, way = ml::vec3f(arrow->GetDirection())] {
            Turn(CrownWorkflow::SetDirection(way, MarkedOr({Tooth()})));
        });
    };
}

void SupportMarginsPanel::Turn(const Act<CrownDesign>& act) {
    Change(tr("Insert Direction"), {[jaw = Jaw(), turn = act](CrownDesign& design, Job& job) -> Status {
               // Tooth numbers and direction belong to the jaw that was on show, so designs of the
               // other one are left alone.
               if (design.jaw != jaw) return {};
               // Copied before turning, because the act may drop bottoms together with their
               // parameters. A tooth with a thickness of 0.6 that has no inside afterwards gets it
               // made again with 0.6 from this copy; one that kept its mesh is skipped.
               const auto before = design.bottoms;
               if (Status turned = turn(design, job); !turned) return turned;
               for (const int tooth : design.Crowned()) {
                   if (design.Mesh(CrownWorkflow::Bottom, tooth)) continue;
                   const auto known = before.find(tooth);
                   const auto& params = known == before.end() ? design.BottomOf(tooth) : known->second;
                   if (Status made = CrownWorkflow::MakeBottoms(params, tooth)(design, job); !made) return made;
               }
               return {};
           }});
    OnToothChosen();
}

void SupportMarginsPanel::OnToothChosen() {
    const CrownDesign design = Design();
    // Limit goes first: Show relies on the ranges and on whether this tooth may have a border.
    m_params.Limit(design, Tooth());
    m_params.Show(design.BottomOf(Tooth()));
    std::size_t all = 0;
    for (const CrownDesign& jaw : m_workflow.Take()) all += jaw.Crowned().size();
    // Counted over both jaws, so one crown in each is enough to offer the button.
    m_params.SetApplyToAllVisible(all > 1);
    ShowDirection();
}

std::vector<Act<CrownDesign>> xScanAbutmentBottomMarginLinesParams::Apply(const CrownDesign& design,
                                                                          const std::vector<int>& teeth) const {
    std::vector<Act<CrownDesign>> acts;
    // Walks the crowns of this design, so the list may name teeth of another jaw as well; they are
    // passed over here.
    for (const int tooth : design.Crowned()) {
        if (!std::ranges::count(teeth, tooth)) continue;
        const TMilledBottomParams before = design.BottomOf(tooth);
        // Whether a border is allowed is asked again for each tooth: values with a border, given
        // to a tooth that can't have one, arrive there as thickness alone. Teeth whose parameters
        // come out equal need no remaking.
        const TMilledBottomParams now = AllowsBorder(design, tooth) ? Take(before) : WithoutBorder(Take(before));
        if (!(now == before)) acts.push_back(CrownWorkflow::MakeBottoms(now, tooth));
    }
    return acts;
}

void SupportMarginsPanel::Apply(const std::vector<int>& teeth) {
    std::vector<Act<CrownDesign>> acts;
    for (const CrownDesign& design : m_workflow.Take())
        for (const auto& act : m_params.Apply(design, teeth)) acts.push_back(act);
    if (acts.empty()) return;
    Change(tr("Margin Setup"), acts);
    OnToothChosen();
}

void RegisterScanAbutmentPanels() {
    OfferObjectEntries(AddImplantEntries);
    RegisterCrownPanel<SupportMarginsPanel>("SupportMargins");
}
