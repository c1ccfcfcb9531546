/*
 * Lets the user work on a finished guide with windows, texts and sleeve indexes. The buttons of
 * the parameter panel start a volume tool on the guide or collect index slots from the sleeves.
 * Texts and slots then go through Change, which computes a new mesh under a progress window and
 * pushes it as one undo step. The guide is asked for anew through m_guide each time, and without
 * one nothing happens.
 */
#include "VexelView/cad/GuideTools.h"

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelCAD/tools/voxels/xVolumeImpressionWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"

std::vector<GuideSupport> SupportsOf(const std::vector<PlannedSleeve>& sleeves) {
    std::vector<GuideSupport> supports;
    // The copies still point to the bores owned by the sleeves, which must stay alive while the
    // supports are in use.
    for (const PlannedSleeve& planned : sleeves) supports.push_back(planned.Support);
    return supports;
}

GuideTools::GuideTools(const std::vector<PlannedSleeve>& sleeves, std::function<xMeshLabel*()> guide)
    : m_sleeves(sleeves), m_guide(std::move(guide)) {
    m_params.RoundWindow.InvokeCallback = [this] { Start(xVolumeImpressionWidget::CylinderKind); };
    m_params.AddText.InvokeCallback = [this] {
        Start(xVolumeAddTextWidget::Kind);
        auto* const tool = dynamic_cast<xVolumeAddTextWidget*>(xDocument::GetInputMode()->GetToolWidget());
        // Start does nothing without a guide, so the active tool may be another one or none.
        if (!tool) return;
        tool->SetText(m_params.TextEdit.Text);
        tool->SetCreateTextCallback([this](const QString& text, xPolyData* letters, bool engraved, bool, int) {
            TakeText(text, letters, engraved);
        });
    };
    m_params.TextEdit.ChangedCallback = [](const QString& now, const QString&) {
        // Typing reaches the text tool only while it is active. Otherwise the text waits in the
        // parameters until the tool starts.
        if (auto* const tool = dynamic_cast<xVolumeAddTextWidget*>(xDocument::GetInputMode()->GetToolWidget()))
            tool->SetText(now);
    };
    m_params.AddSleeveIndex.InvokeCallback = [this] { dispatch([this] { AddSleeveIndex(); }); };
}

void GuideTools::Start(TTool tool) {
    xMeshLabel* const guide = m_guide();
    if (!guide) return;
    guide->SetPickable(true, false);
    xSelection only;
    only.Add(guide);
    // The guide has to be pickable and the only selected object before the tool is set.
    xDocument::GetInstance()->SetSelection(only, nullptr, false);
    xDocument::GetInputMode()->SetTool(tool, nullptr, TToolLayer::Default, true, nullptr, true);
}

void GuideTools::TakeText(const QString& text, xPolyData* letters, bool engraved) {
    // The work runs later, so it gets its own copy of the letters and doesn't depend on the tool's
    // mesh. The lambda shares ownership of that copy until Change is through.
    std::shared_ptr<xPolyData> copy = MakePolyData();
    copy->DeepCopy(letters);
    // The drag that placed it must be over before the progress window opens.
    dispatch([this, text, copy, engraved] {
        Change(QObject::tr("Add Text"), {{text.toStdString(), copy.get(), engraved}}, {});
    });
}

void GuideTools::AddSleeveIndex() {
    std::vector<SleeveIndex> indexes;
    // The setting is in degrees, 10 if it is missing, which gives about 0.175 radians.
    const double angle = ReadFloatSetting("Guides", "IMPLANT_SLEEVE_SUPPORT_ANGLE", 10) * M_PI / 180;
    for (const PlannedSleeve& planned : m_sleeves)
        if (planned.ConnectionSides > 2)
            indexes.push_back({.Sleeve = planned.Support.Sleeve,
                               .Arms = planned.ConnectionSides,
                               .Angle = angle,
                               .Depth = m_params.SleeveIndexPositionSlider.Value});
    if (indexes.empty())
        xError::ShowError(
            QObject::tr("The library doesn't tell how many sides the connections of these implants have."),
            QObject::tr("Sleeve Index"));
    else
        Change(QObject::tr("Sleeve Index"), {}, indexes);
}

void GuideTools::Change(const QString& step, const std::vector<GuideText>& texts,
                        const std::vector<SleeveIndex>& indexes) {
    xMeshLabel* const guide = m_guide();
    if (!guide) return;
    // The supports are passed along with every change, whether it adds texts or slots.
    const auto made = RunWithProgress(
        step, [&](Job& job) { return FinishGuide(guide->GetMesh(), SupportsOf(m_sleeves), texts, indexes, job); });
    if (!made) {
        // A cancelled run ends silently, other failures show their text. Both return before an
        // undo step is pushed.
        if (made.error().kind != Failure::Kind::Cancelled)
            xError::ShowError(QString::fromStdString(made.error().text), step);
        return;
    }
    xDocument::GetUndoManager()->PushPop(guide, std::make_unique<xMeshLabelUpdateUndo>(guide, made->get()), step,
                                         TUndoEvent::Refresh);
    xDocument::GetDocumentState()->SceneRefresh();
}
