#include "VexelView/cad/guides/GuideTools.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelCAD/tools/voxels/xVolumeImpressionWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/xError.h"

GuideTools::GuideTools(const std::vector<PlannedSleeve>& sleeves, std::function<xMeshLabel*()> guide, Change change)
    : m_sleeves(sleeves), m_guide(std::move(guide)), m_change(std::move(change)) {
    m_params.RoundWindow.InvokeCallback = [this] { Start(xVolumeImpressionWidget::CylinderKind); };
    m_params.AddText.InvokeCallback = [this] {
        Start(xVolumeAddTextWidget::Kind);
        auto* const tool = dynamic_cast<xVolumeAddTextWidget*>(xDocument::GetInputMode()->GetToolWidget());
        if (!tool) return;
        tool->SetText(m_params.TextEdit.Text);
        tool->SetCreateTextCallback([this](const QString& text, xPolyData* letters, bool engraved, bool, int) {
            TakeText(text, letters, engraved);
        });
    };
    m_params.TextEdit.ChangedCallback = [](const QString& now, const QString&) {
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
    xDocument::GetInstance()->SetSelection(only, nullptr, false);
    xDocument::GetInputMode()->SetTool(tool, nullptr, TToolLayer::Default, true, nullptr, true);
}

void GuideTools::TakeText(const QString& text, xPolyData* letters, bool engraved) {
    std::shared_ptr<xPolyData> copy = MakePolyData();
    copy->DeepCopy(letters);
    // The drag that placed it must be over before the progress window opens.
    dispatch([this, text, copy, engraved] {
        m_change(QObject::tr("Add Text"),
                 GuideWorkflow::WorkInto(SupportsOf(m_sleeves), {{text.toStdString(), copy.get(), engraved}}, {}));
    });
}

void GuideTools::AddSleeveIndex() {
    std::vector<SleeveIndex> indexes;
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
        m_change(QObject::tr("Sleeve Index"), GuideWorkflow::WorkInto(SupportsOf(m_sleeves), {}, indexes));
}
