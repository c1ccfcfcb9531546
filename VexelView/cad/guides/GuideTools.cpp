/*
 * Connects the free-form panel to the guide in the document: windows, sculpting, texts and sleeve
 * index slots. Callbacks hand most of the work to dispatch, so that they return first; the work
 * then makes an act, gives it to m_change under a step name and calls Follow to bring the panel up
 * to date. What exists is read from the workflow each time instead of being remembered, so the
 * panel can follow after an undo too. Only the number of the selected text, m_text, is kept
 * between calls, and Follow sets it back when that text is gone.
 */
#include "VexelView/cad/guides/GuideTools.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelCAD/tools/voxels/xVolumeImpressionWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using GuideWorkflow::Guide, GuideWorkflow::Index, GuideWorkflow::SetIndexes, GuideWorkflow::SetText,
    GuideWorkflow::Text;

// Null while no text tool is running, so callers have to check.
static xVolumeAddTextWidget* TextTool() {
    return FindStepTool<xVolumeAddTextWidget>();
}

// The sleeves are held by reference and read at each use, so a changed list counts from the next
// step on.
GuideTools::GuideTools(Reconstruction<GuideDesign>& workflow, const std::vector<PlannedSleeve>& sleeves, Change change)
    : m_workflow(workflow), m_sleeves(sleeves), m_change(std::move(change)) {
    constexpr int Pause = 600;
    // Each key starts the pause again, so a word typed without a break of 600 ms becomes one step
    // and not one per letter.
    m_typed.setSingleShot(true);
    m_typed.setInterval(Pause);
    QObject::connect(&m_typed, &QTimer::timeout, [this] { RetypeText(); });
    m_params.RoundWindow.InvokeCallback = [this] { Start(xVolumeImpressionWidget::CylinderKind); };
    m_params.SculptTool.InvokeCallback = [this] { Sculpt(); };
    // The callback brings the position in the list; Items turns it into the text's number. With
    // the numbers 0, 1, 3 position 2 is text 3.
    m_params.Texts.ChangedCallback = [this](int now, int) { SelectText(m_params.Texts.Items[now]); };
    // A running tool shows each change at once. A text that is already placed waits for the pause,
    // because making its letters anew is a step of its own.
    m_params.TextEdit.ChangedCallback = [this](const QString& now, const QString&) {
        if (TextTool()) TextTool()->SetText(now);
        if (m_text) m_typed.start();
    };
    m_params.AddText.InvokeCallback = m_params.MoveText.InvokeCallback = [this] { PlaceText(); };
    m_params.RemoveText.InvokeCallback = [this] {
        // Otherwise a pending edit could still become a step for the text that is about to go.
        m_typed.stop();
        dispatch([this] {
            m_change(QObject::tr("Remove Text"), GuideWorkflow::RemoveText(m_text));
            Follow();
        });
    };
    m_params.AddSleeveIndex.InvokeCallback = [this] {
        dispatch([this] {
            std::set<int> wanted = GetSelected();
            if (wanted.empty())
                return (void)xError::ShowError(
                    QObject::tr("The library doesn't tell how many sides the connections of these implants have."),
                    QObject::tr("Sleeve Index"));
            // SetSleeveIndexes takes the whole set that shall exist, not an addition. With a slot
            // at 14 and 24 selected it must get 14 and 24, or the slot at 14 would be lost.
            wanted.merge(GetIndexed(Design()));
            SetSleeveIndexes(QObject::tr("Create Sleeve Index"), wanted);
        });
    };
    m_params.RemoveSleeveIndex.InvokeCallback = [this] {
        dispatch([this] {
            std::set<int> rest = GetIndexed(Design());
            // "All" empties the set instead of taking out the selected teeth, so slots go even if
            // their tooth is no longer among the sleeves that can have one.
            if (m_params.IndexedSleeve.Selected > 0)
                for (const int tooth : GetSelected()) rest.erase(tooth);
            else
                rest.clear();
            SetSleeveIndexes(QObject::tr("Remove Sleeve Index"), rest);
        });
    };
    m_params.IndexedSleeve.ChangedCallback = [this](int, int) { dispatch([this] { Follow(); }); };
    // Assigning a callback drops the one before, so that one is kept and called first. The slots
    // are made anew afterwards, if there are any, since their depth comes from this slider.
    const auto keep = m_params.SleeveIndexPositionSlider.ChangedCallback;
    m_params.SleeveIndexPositionSlider.ChangedCallback = [this, keep](float now, float before) {
        keep(now, before);
        if (const auto teeth = GetIndexed(Design()); !teeth.empty())
            dispatch([this, teeth] { SetSleeveIndexes(QObject::tr("Sleeve Index"), teeth); });
    };
}

GuideTools::~GuideTools() {
    // Both tools hold callbacks that use this object and must not outlive it. The round window's
    // tool gets none from here.
    EndStepTool<xMeshCutByAreaWidget>();
    EndStepTool<xVolumeAddTextWidget>();
}

void GuideTools::Follow() {
    const GuideDesign design = Design();
    // Numbers and names run in parallel, and entry 0 stands for a text yet to be made. A text
    // whose letters aren't in the document is left out of both.
    std::vector<int> numbers{0};
    std::vector<QString> names{QObject::tr("New Text")};
    for (const auto& [number, text] : placedtexts::Read(design.texts)) {
        xMeshLabel* const letters = m_workflow.Find({Text, number});
        if (!letters) continue;
        numbers.push_back(number);
        names.push_back(text.text);
        letters->SetColor(text.engraved ? xColor(1, 0, 0) : xColor(0, 1, 0), false);
        letters->SetRepresentation(TRepresentation::Flat, false);  // letters have sharp edges
    }
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Text || part.first == Index)
            if (xMeshLabel* const object = m_workflow.Find(part)) object->SetPickable(false, false);
    // Keeps the selection if its text still exists and falls back to 0 otherwise: with 0, 1, 3 and
    // m_text 3 the position is 2, and once text 3 is removed both become 0. This has to come
    // before the numbers are moved into the panel.
    const auto place = std::ranges::find(numbers, m_text);
    const int selected = place == numbers.end() ? 0 : static_cast<int>(place - numbers.begin());
    m_text = numbers[selected];
    m_params.SetTextsVisible(numbers.size() > 1);
    m_params.SetTextsItems(std::move(numbers), std::move(names));
    m_params.Texts.Selected = selected;
    emit m_params.NotifyTextsAllChanged();
    m_params.SetAddTextVisible(!m_text);
    m_params.SetMoveTextVisible(m_text);
    m_params.SetRemoveTextVisible(m_text);

    const std::set<int> indexed = GetIndexed(design);
    // The same condition as in FindIndexes, more than two sides, decides which sleeves are
    // offered; keep the two alike. Entry 0 means all.
    std::vector<int> teeth{0};
    std::vector<QString> sleeves{QObject::tr("All")};
    for (const PlannedSleeve& planned : m_sleeves)
        if (planned.ConnectionSides > 2) {
            teeth.push_back(planned.Number);
            sleeves.push_back(QString::fromStdString(planned.Support.Name));
        }
    params::Selection& choice = m_params.IndexedSleeve;
    // The list may have become shorter since the choice was made.
    if (choice.Selected >= static_cast<int>(teeth.size())) choice.Selected = 0;
    const int tooth = teeth[choice.Selected];
    // A choice needs at least two sleeves besides "All".
    m_params.SetIndexedSleeveVisible(teeth.size() > 2);
    m_params.SetIndexedSleeveItems(std::move(teeth), std::move(sleeves));
    emit m_params.NotifyIndexedSleeveAllChanged();
    m_params.SetRemoveSleeveIndexEnable(tooth ? indexed.count(tooth) > 0 : !indexed.empty());
}

void GuideTools::Restore(const GuideDesign& before) {
    // Put gets no letters, so they are made anew on the surface of the new guide, under the old
    // numbers. One that doesn't fit is reported, and the next is still tried.
    for (const auto& [number, text] : placedtexts::Read(before.texts)) Put(QObject::tr("Add Text"), number, text);
    if (const auto teeth = GetIndexed(before); !teeth.empty())
        SetSleeveIndexes(QObject::tr("Create Sleeve Index"), teeth);
    Follow();
}

void GuideTools::Start(TTool tool, const QStringList& options) {
    xMeshLabel* const guide = m_workflow.Find({Guide, 0});
    // Without a guide no tool starts; Sculpt and PlaceText notice that when they look for their
    // tool.
    if (!guide) return;
    guide->SetPickable(true, false);
    xSelection only;
    only.Add(guide);
    // The guide becomes the only selected object before the tool starts.
    xDocument::GetInstance()->SetSelection(only, nullptr, false);
    auto parameters = options.isEmpty() ? nullptr : ToolFor(guide);
    for (const QString& option : options) parameters->SetProperty(option, true);
    xDocument::GetInputMode()->SetTool(tool, std::move(parameters), TToolLayer::Default, true, nullptr, true);
}

/// Cuts the guide down to a depth. A cut that a sleeve can't spare is taken back.
void GuideTools::Sculpt() {
    Start(xMeshCutByAreaWidget::Kind, {"UseDepth", "PredefinedMaterialCutOut"});
    auto* const tool = FindStepTool<xMeshCutByAreaWidget>();
    if (!tool) return;
    auto& depth = static_cast<xMeshCutByAreaParams&>(*tool->GetParams().first().mParams);
    depth.SetDepthEmit(static_cast<float>(ReadFloatSetting("Sculpt", "Depth", depth.Depth.Default)), false);
    // Set after the stored depth is loaded, so that loading doesn't pass through it and only later
    // changes are written.
    depth.Depth.ChangedCallback = [](float now, float) { WriteFloatSetting("Sculpt", "Depth", now); };
    tool->finishedCallback = [this] {
        dispatch([this] {
            const QString step = QObject::tr("Sculpt Tool");
            xDocument::GetInputMode()->ResetTool(TToolLayer::Default);
            // Read after the cut, so that Finish tests the guide as it is now. Its result serves
            // only to tell success from failure.
            const GuideDesign design = Design();
            const auto held = RunWithProgress(
                step, [&](Job& job) { return GuideWorkflow::Finish(design, SupportsOf(m_sleeves), job); });
            // Takes back the latest step, so no other step may come between the cut and this test.
            if (!Succeeded(held, step)) xDocument::GetUndoManager()->Undo();
        });
    };
}

/// A new one, or the selected one somewhere else.
void GuideTools::PlaceText() {
    Start(xVolumeAddTextWidget::Kind);
    xVolumeAddTextWidget* const tool = TextTool();
    if (!tool) return;
    const auto texts = placedtexts::Read(Design().texts);
    // A moved text keeps its look. The panel's text is set after this, so it has the last word.
    if (const auto known = texts.find(m_text); known != texts.end()) tool->SetLike(known->second);
    tool->SetText(m_params.TextEdit.Text);
    // A moved text keeps its number and a new one gets the highest plus one: after 1 and 3 comes
    // 4, and the gap at 2 stays.
    const int number = m_text ? m_text : texts.empty() ? 1 : texts.rbegin()->first + 1;
    tool->SetCreateTextCallback([this, tool, number](const QString&, xPolyData* letters, bool, bool, int) {
        // The letters are needed after this callback has returned, so a copy of them goes along;
        // the placement is fetched now for the same reason.
        std::shared_ptr<xPolyData> copy = MakePolyData();
        copy->DeepCopy(letters);
        // The drag that placed it must be over before the progress window opens.
        dispatch([this, number, copy, placed = tool->GetPlaced()] {
            Put(m_text ? QObject::tr("Move Text") : QObject::tr("Add Text"), number, placed, copy);
            Follow();
        });
    });
}

/// Without letters they are made where the text stood.
void GuideTools::Put(const QString& step, int number, const PlacedText& text, MeshPtr letters) {
    if (const xMeshLabel* const guide = m_workflow.Find({Guide, 0}); guide && !letters)
        letters = xVolumeAddTextWidget::MakeLetters(text, *guide);
    // No letters, or a mesh without faces, means that the text found no place, and the design
    // stays as it was.
    if (letters && letters->HasPointsPolys())
        m_change(step, SetText(number, text, letters, SupportsOf(m_sleeves)));
    else
        xError::ShowError(QObject::tr("The text \"%1\" doesn't fit onto the guide here.").arg(text.text), step);
}

void GuideTools::SelectText(int number) {
    // What was typed last belongs to the text selected until now, so it has to be applied before
    // m_text changes.
    if (m_typed.isActive()) RetypeText();
    m_text = number;
    const auto texts = placedtexts::Read(Design().texts);
    const auto text = texts.find(number);
    m_params.SetTextEditTextEmit(text == texts.end() ? QString() : text->second.text, false);
    dispatch([this] { Follow(); });
}

void GuideTools::RetypeText() {
    // SelectText calls this while the timer still runs; without the stop it would fire again for
    // the next text.
    m_typed.stop();
    auto texts = placedtexts::Read(Design().texts);
    const auto text = texts.find(m_text);
    const QString now = m_params.TextEdit.Text.trimmed();
    // Makes no step when the number is 0 or unknown, when only blanks were typed, or when nothing
    // changed: " Ab " equals "Ab".
    if (text == texts.end() || now.isEmpty() || text->second.text == now) return;
    text->second.text = now;
    Put(QObject::tr("Edit Text"), m_text, text->second);
    Follow();
}

/// What the library tells enough of, by tooth.
std::map<int, SleeveIndex> GuideTools::FindIndexes() const {
    std::map<int, SleeveIndex> indexes;
    // The setting is in degrees and the index wants radians: 10 becomes about 0.175.
    const double angle = ReadFloatSetting("Guides", "IMPLANT_SLEEVE_SUPPORT_ANGLE", 10) * M_PI / 180;
    for (const PlannedSleeve& planned : m_sleeves)
        if (planned.ConnectionSides > 2)
            indexes[planned.Number] = {.Sleeve = planned.Support.Sleeve,
                                       .Arms = planned.ConnectionSides,
                                       .Angle = angle,
                                       .Depth = m_params.SleeveIndexPositionSlider.Value};
    return indexes;
}

std::set<int> GuideTools::GetIndexed(const GuideDesign& design) const {
    std::set<int> teeth;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Index) teeth.insert(part.second);
    return teeth;
}

std::set<int> GuideTools::GetSelected() const {
    const params::Selection& sleeves = m_params.IndexedSleeve;
    // Position 0 is "All", whose item value 0 is no tooth, so it is turned into every tooth that
    // can have a slot.
    if (sleeves.Selected > 0) return {sleeves.Items[sleeves.Selected]};
    std::set<int> all;
    for (const auto& [tooth, index] : FindIndexes()) all.insert(tooth);
    return all;
}

void GuideTools::SetSleeveIndexes(const QString& step, const std::set<int>& wanted) {
    // FindIndexes gives the shapes that are possible and wanted says which of them shall exist.
    // The answer of m_change isn't needed, because Follow reads the design again.
    m_change(step, SetIndexes(FindIndexes(), wanted, SupportsOf(m_sleeves)));
    Follow();
}
