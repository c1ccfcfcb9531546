/*
 * Collects the marks that tell where teeth are on a scan, and has the scan separated into crowns
 * by them. Marks come from the tool or from automatic localization, and the chart can remove or
 * renumber them; they are stored as changes of the workflow. Follow() passes the design on to
 * chart and tool. FindTeeth() then asks for the labels without blocking the panel, while
 * WaitForTeeth() computes them under a progress display where they are needed at once. Both leave
 * labels that are already in `found` as they are.
 */
#include <vtkPointData.h>

#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationOneClickWidget.h"
#include "VexelView/cad/segmentation/ExportSegmentation.h"
#include "VexelView/cad/segmentation/SegmentationPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "ai/dialogs/xAIErrorText.h"
#include "ai/scans/FindScanTeeth.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace SegmentationWorkflow;

namespace {

/// The jaws that weren't left to the user. Undo makes the panel anew, and must not begin again.
OfStudy<std::set<std::pair<unsigned long long, int>>> looked;

// Marks that aren't clicks neither make a tooth taken nor show as a crown on the chart. The order
// of the marks is kept, since the constructor goes on from the last click.
std::vector<int> Clicked(const std::vector<ToothMark>& marks) {
    std::vector<int> teeth;
    for (const ToothMark& mark : marks)
        if (mark.IsClick()) teeth.push_back(mark.tooth);
    return teeth;
}

/// Those that the user wants come first, then the neighbour; always on to the patient's left. 0 at the end.
int FindNext(const SegmentationDesign& design, int tooth) {
    const std::vector<int> clicked = Clicked(design.marks);
    const auto isFree = [&](int other) { return !std::count(clicked.begin(), clicked.end(), other); };
    // Places run from 1 to 16 and the search doesn't wrap round. With 16 just clicked and 16 and
    // 14 wanted, it passes the unwanted 15 and gives 14. With no wanted tooth left on that side,
    // the direct neighbour alone is tried below.
    for (int place = PlaceOf(tooth) + 1; place <= 16; ++place)
        if (const int next = ToothAt(place, design.jaw); design.teeth.count(next) && isFree(next)) return next;
    const int place = PlaceOf(tooth) + 1, next = place <= 16 ? ToothAt(place, design.jaw) : 0;
    return next && isFree(next) ? next : 0;
}

}  // namespace

ToothMarksPanel::ToothMarksPanel(SegmentationReconstruction& workflow, TMainForm& form, QWidget* parent)
    : SegmentationPanel(workflow, TSelectCrownSegmentationTeethWidget::SegmentCrowns, parent) {
    m_items->addWidget(new TActiveToolWidget(this));
    AddOptions();
    // The callback holds the form and not the panel, so the step doesn't depend on the panel still
    // being there when it is made.
    m_options.ContinueEditingSegmentation.InvokeCallback = [&form] {
        form.dispatch([&form] { form.LayoutManager->WizardNext(); });
    };
    m_items->addStretch(1);
    m_chart->OnToothRemoved = [this](int tooth) {
        // Asked before anything is touched, so that a refusal leaves both the marks and the chosen
        // tooth as they were.
        if (!MayRedraw()) return;
        std::vector<ToothMark> marks = Design().marks;
        std::erase_if(marks, [=](const ToothMark& mark) { return mark.tooth == tooth; });
        if (tooth == Tooth()) Choose(0);
        Change(tr("Point Removed"), SetMarks(Jaw(), marks));
    };
    m_chart->OnTeethShifted = [this](int from, int to) {
        const auto numbers = ShiftTeeth(Clicked(Design().marks), from, to);
        // The selection follows the shifted tooth to its new number. at() throws when `from` has
        // no entry, so the shift has to begin at a tooth that ShiftTeeth() has numbered.
        Choose(numbers.at(from));
        Change(tr("Shift Teeth"), Renumber(numbers));
    };
    const SegmentationDesign design = Design();
    if (!Tooth() || design.marks.empty()) {  // the tooth may be one of another patient
        const std::vector<int> clicked = Clicked(design.marks);
        // Without a click the search starts from 19 or 49, one beyond the last teeth 18 and 48 on
        // the patient's right, so that these can be found as well.
        const int last = !clicked.empty() ? clicked.back() : design.jaw == xDocument::Maxilla ? 19 : 49;
        Choose(design.teeth.empty() ? 0 : FindNext(design, last));
    }
    ShowJaw(Jaw());
}

ToothMarksPanel::~ToothMarksPanel() {
    // The tool can outlive the panel, and its callbacks hold `this`. A callback that Follow() sets
    // must be emptied here too.
    if (Tool())
        Tool()->Ready = {}, Tool()->Keep = {}, Tool()->ToothChosen = {}, Tool()->Step = {}, Tool()->Export = {},
        Tool()->Automatic = {};
    delete m_controls;  // reads the options as long as it lives
}

xCrownSegmentationOneClickWidget* ToothMarksPanel::Tool() const {
    return FindStepTool<xCrownSegmentationOneClickWidget>();
}

void ToothMarksPanel::AddOptions() {
    const SegmentationDesign design = Design();
    m_options.ExtractGingivaSegmentation.Value = design.gingiva;
    m_options.KeepSegmentedCrowns.Value = design.keepCrowns;
    // Keeping the crowns can be switched only while the gingiva is extracted. The callback below
    // renews this after a switch.
    m_options.KeepSegmentedCrowns.Enable = design.gingiva;
    m_options.ExtractGingivaSegmentation.Visible = m_options.KeepSegmentedCrowns.Visible = design.choosesMode;
    m_options.PreserveTextures.Value = design.scanColors;
    // One coloured scan among the jaws is enough to enable the option, even if the shown jaw has
    // no colours.
    m_options.PreserveTextures.Enable = std::ranges::any_of(m_workflow.Take(), [](const SegmentationDesign& jaw) {
        xPolyData* const scan = jaw.Mesh(Roles::Model);
        return scan && scan->GetPointData()->HasArray(xArrayNames::Colors);
    });
    // One callback serves the three switches; the pointer to member tells which value of the
    // design it writes. `element` is held by reference, which works because the switches are part
    // of m_options and live as long as the panel.
    const auto bind = [this](params::Switch& element, bool SegmentationDesign::*value) {
        element.ChangedCallback = [this, &element, value](bool now, bool) {
            const Act<SegmentationDesign> set = [=](SegmentationDesign& d, Job&) -> Status {
                return d.*value = now, Status();
            };
            (void)m_workflow.Change(element.Label, {set});  // can't fail
            Remember(Design());
            m_options.SetKeepSegmentedCrownsEnable(m_options.ExtractGingivaSegmentation.Value);
        };
    };
    bind(m_options.ExtractGingivaSegmentation, &SegmentationDesign::gingiva);
    bind(m_options.KeepSegmentedCrowns, &SegmentationDesign::keepCrowns);
    bind(m_options.PreserveTextures, &SegmentationDesign::scanColors);
    m_items->addWidget(m_controls = new TActiveToolWidget(&m_options, this));
}

void ToothMarksPanel::Follow() {
    const SegmentationDesign design = Design();
    std::vector<int> wanted;
    for (const auto& [tooth, kind] : design.teeth) wanted.push_back(tooth);
    m_chart->SetTeeth(wanted, Clicked(design.marks), Tooth());
    // Edited borders of one jaw are enough to offer going on, even while the other jaw is shown.
    const bool hasEdits = std::ranges::any_of(
        m_workflow.Take(), [](const SegmentationDesign& jaw) { return !jaw.modified.empty() || !jaw.united.empty(); });
    m_options.SetContinueEditingSegmentationTextVisible(hasEdits);
    m_options.SetContinueEditingSegmentationVisible(hasEdits);
    const xMeshLabel* const scan = Scan();
    if (!scan) return;
    // It has prepared the scan of its jaw, which took a while.
    if (!Tool() || Tool()->GetScanId() != scan->GetId()) StartStepTool<xCrownSegmentationOneClickWidget>(scan);
    if (!Tool()) return;
    Tool()->NameTooth = ToothText;
    // The labels may still be empty here; FindTeeth() brings them later.
    Tool()->SetTeeth(design.marks, design.found.Get());
    Tool()->SetTooth(Tooth());
    Tool()->ToothChosen = [this](int tooth) { Choose(tooth); };
    Tool()->Step = [this](int way) {
        // With no tooth chosen, a step forward begins at place 1 and a step back at 16. A step
        // past either end, such as +1 from place 16, leaves the choice alone.
        const int place = Tooth() ? PlaceOf(Tooth()) + way : way > 0 ? 1 : 16;
        if (place >= 1 && place <= 16) Choose(ToothAt(place, Jaw()));
    };
    Tool()->Automatic = [this] { MarkTeeth(true); };
    Tool()->Export = [this] {
        if (WaitForTeeth()) ExportSegmentation(Design(), this);
    };
    Tool()->Keep = [this](const auto& marks, const QString& step) { Keep(marks, step); };
    // A tool just started may have no separation yet, and FindTeeth() then returns at once; Ready
    // asks again. Below, the insertion into `looked` is the last condition, so a jaw is noted only
    // when its automatic marking is really begun.
    Tool()->Ready = [this] { FindTeeth(); };
    // Standing in for a step of another workflow, it begins with the teeth that one wants.
    if (!design.choosesMode && design.marks.empty() && looked->insert({m_workflow.GetHash(), design.jaw}).second)
        dispatch([this] { MarkTeeth(false); });
    else
        FindTeeth();
}

void ToothMarksPanel::FindTeeth() {
    const SegmentationDesign design = Design();
    const auto separation = Tool() ? Tool()->GetSeparation() : nullptr;
    if (!separation || !design.found.Get().empty()) return;
    // The job gets its own copy of the marks, as the design may change while it runs.
    m_finding.Ask([separation, marks = design.marks](Job& job) { return separation->Separate(marks, job); },
                  [this, found = design.found](::Result<ToothLabels> labels) {
                      if (!Succeeded(labels, tr("Crown Segmentation"))) return;
                      // The labels go to the `found` of the design they were computed for. They
                      // are shown only if the present design still has that one, so a late answer
                      // to old marks doesn't cover newer ones.
                      found.Give(std::move(*labels));
                      if (Tool() && Design().found == found) Tool()->SetLabels(found.Get());
                  });
}

bool ToothMarksPanel::WaitForTeeth() {
    const SegmentationDesign design = Design();
    const auto separation = Tool() ? Tool()->GetSeparation() : nullptr;
    // With no separation or with labels already there, nothing is to be computed, and the caller
    // may go on. False means that the run didn't succeed, which stops the export or the step.
    if (!separation || !design.found.Get().empty()) return true;
    auto labels =
        RunWithProgress(tr("Crown Segmentation"), [&](Job& job) { return separation->Separate(design.marks, job); });
    if (!Succeeded(labels, tr("Crown Segmentation"))) return false;
    design.found.Give(std::move(*labels));
    return true;
}

// `asked` is true for the user's own request, which marks all teeth found. Otherwise those outside
// the design's wish are left out: with 14 and 15 wanted and 13 to 16 found, two marks are made
// instead of four. The new marks replace the old ones; if there are none, the old ones stay.
void ToothMarksPanel::MarkTeeth(bool asked) {
    const SegmentationDesign design = Design();
    xPolyData* const scan = design.Mesh(Roles::Model);
    if (!scan) return;
    const auto teeth = RunWithProgress(tr("Teeth Localization"), [&](Job& job) {
        return ai::FindScanTeeth({scan->Points(), scan->Triangles()},
                                 design.jaw == xDocument::Maxilla ? ai::Jaw::Upper : ai::Jaw::Lower,
                                 ai::Models::OfProgram(), job);
    });
    if (!teeth) {
        // A cancelled run ends without a message, as the user stopped it.
        if (teeth.error().kind != Failure::Kind::Cancelled) xAIErrorText::ShowError(teeth.error(), this);
        return;
    }
    std::vector<ToothMark> marks;
    for (const ai::ScanTooth& tooth : *teeth)
        if (asked || design.teeth.empty() || design.teeth.count(tooth.number))
            marks.push_back({tooth.number, tooth.place});
    if (!marks.empty()) Keep(marks, tr("Automatic Segmentation"));
}

bool ToothMarksPanel::MayGoOn() {
    const auto hasMarks = [](const SegmentationDesign& jaw) { return !jaw.marks.empty(); };
    // One jaw with marks is enough; the other may stay empty.
    if (!std::ranges::any_of(m_workflow.Take(), hasMarks))
        return Succeeded(SegmentationWorkflow::NoCrown(), tr("Crown Segmentation"));
    return WaitForTeeth();
}

bool ToothMarksPanel::MayRedraw() {
    const SegmentationDesign design = Design();
    if (design.modified.empty() && design.united.empty()) return true;
    const bool may =
        xError::ShowError(tr("Manual changes will be lost. Do you want to proceed?"), tr("Warning"), true, true) == 0;
    // Tool and chart may already show the refused change, so they are set back to the design.
    if (!may) Follow();
    return may;
}

void ToothMarksPanel::Keep(const std::vector<ToothMark>& marks, const QString& step) {
    if (!MayRedraw()) return;
    // Counted before Change(), which replaces the marks this compares with.
    const bool added = Clicked(marks).size() > Clicked(Design().marks).size();
    Change(step, SetMarks(Jaw(), marks));
    const SegmentationDesign design = Design();
    // The choice moves on only when a click was added and the design really took the marks. Moving
    // a point keeps the tooth chosen.
    if (added && design.marks == marks) Choose(FindNext(design, Tooth()));
}
