#include "VexelCAD/tools/registration/TMatchingWidgetParams.h"

#include <QApplication>
#include <QPainter>
#include <QPalette>

#include "VexelCAD/tools/registration/xMeshToMeshRegistrationMergeWidget.h"
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"

TMatchingWidgetParams::TMatchingWidgetParams() {
    FromCombobox.ChangedCallback = [this](int, int) { dispatch([this] { Update(true); }); };
    ToCombobox.ChangedCallback = [this](int, int) { dispatch([this] { Update(false); }); };
    Images.ImageFunction = [this](int width, int height) {
        const QColor ground = qApp->palette().color(QPalette::Window);
        QImage both(width, height, QImage::Format_RGB32);
        both.fill(ground);
        QPainter painter(&both);
        const int half = width / 2;
        for (const params::Selection* const list : {&FromCombobox, &ToCombobox})
            if (xMeshLabel* const object = FindChosen(*list))
                painter.drawImage(list == &FromCombobox ? 0 : half, 0, object->GetScreenshot(half, height, ground));
        return both;
    };
    const auto bind = [this](TTool tool, params::Collapsible& section, params::ActiveTool& panel, const char* icon) {
        section.EnabledFor = panel.EnabledFor = {tool};
        section.IconPath = icon;
        section.ToolCallback = [this, tool] { Toggle(tool); };
        panel.Inline = true;
        panel.Margin = 4;
        panel.Group = section.ChildrenGroup;
    };
    bind(xSTLRegistrationWidget::Kind, Matching, MatchingTool, "ik_matching");
    bind(xMeshToMeshRegistrationMergeWidget::Kind, Merge, MergeTool, "ik_mergeTeeth");
}

TMatchingWidgetParams::~TMatchingWidgetParams() {
    if (const auto& input = xDocument::GetInputMode()) input->ResetTool(TToolLayer::Default);
}

bool TMatchingWidgetParams::FillLists() {
    std::vector<int> ids;
    std::vector<QString> names;
    const xDocument& document = *xDocument::GetInstance();
    for (const xVisualObject* const object : document.GetUnarrangedVisualObjects())
        if (const xMeshLabel* const mesh = document.GetMeshLabelById(object->GetId());
            mesh && !IsPicture(mesh->GetType()) && mesh->GetMesh()->HasPointsPolys()) {
            ids.push_back(mesh->GetId());
            names.push_back(mesh->GetDisplayText());
        }
    const bool enough = ids.size() > 1;
    // What came last is brought onto what was there.
    FromCombobox.Selected = static_cast<int>(ids.size()) - 1;
    ToCombobox.Selected = 0;
    SetFromComboboxItems(ids, names);
    SetToComboboxItems(std::move(ids), std::move(names));
    return enough;
}

void TMatchingWidgetParams::OnShow() {
    Start(xSTLRegistrationWidget::Kind);
}

void TMatchingWidgetParams::Update(bool from) {
    if (FromCombobox.Selected == ToCombobox.Selected && FromCombobox.Items.size() > 1) {
        const int beside = FromCombobox.Selected > 0 ? FromCombobox.Selected - 1 : 1;
        from ? SetToComboboxSelectedEmit(beside, false) : SetFromComboboxSelectedEmit(beside, false);
    }
    NotifyImagesImageModified();
    const TTool tool = xDocument::GetInputMode()->GetTool();
    if (tool != TTool::None) Start(tool);
}

void TMatchingWidgetParams::Toggle(TTool tool) {
    xInputMode& input = *xDocument::GetInputMode();
    input.GetTool() == tool ? void(input.ResetTool(TToolLayer::Default)) : Start(tool);
}

void TMatchingWidgetParams::Start(TTool tool) {
    xInputMode& input = *xDocument::GetInputMode();
    const xMeshLabel *const from = FindChosen(FromCombobox), *const to = FindChosen(ToCombobox);
    input.ResetTool(TToolLayer::Default);  // the same tool may begin with another object
    if (!from || !to || from == to) return;
    input.SetTool(tool, ToolFor(from));
    if (auto* const matching = dynamic_cast<xSTLRegistrationWidget*>(input.GetToolWidget()))
        matching->SetOther(*to);
    else if (auto* const merge = dynamic_cast<xMeshToMeshRegistrationMergeWidget*>(input.GetToolWidget()))
        merge->SetOther(*to);
}
