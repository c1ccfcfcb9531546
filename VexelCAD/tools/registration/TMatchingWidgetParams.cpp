/*
 * Runs the panel in which the user picks the object to move and the one it is brought onto, and
 * starts the tool for them. FillLists or FillPairs provides the choices; each change of a list
 * then goes through Update, which keeps the two choices apart or in step and restarts a running
 * tool. Start is the one place where a tool is set up, and ToolForChosen swaps in the tool for
 * pictures when the moved object is one. The section buttons reach Start through Toggle.
 */
#include "VexelCAD/tools/registration/TMatchingWidgetParams.h"

#include <QApplication>
#include <QPainter>
#include <QPalette>

#include "VexelCAD/tools/registration/xMeshToImageRegistrationByPointsWidget.h"
#include "VexelCAD/tools/registration/xMeshToMeshRegistrationMergeWidget.h"
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"

TMatchingWidgetParams::TMatchingWidgetParams() {
    FromCombobox.ChangedCallback = [this](int, int) { dispatch([this] { Update(true); }); };
    ToCombobox.ChangedCallback = [this](int, int) { dispatch([this] { Update(false); }); };
    CopingSwitch.Visible = false;
    CopingSwitch.ChangedCallback = [](bool on, bool) {
        // Reaches a running tool at once. When another tool or none is active the cast gives null,
        // and Start hands the value over later.
        if (auto* const tool = dynamic_cast<xSTLRegistrationWidget*>(xDocument::GetInputMode()->GetToolWidget()))
            tool->SetCoping(on);
    };
    // The moved object is drawn in the left half, the other in the right: at a width of 400 they
    // begin at 0 and 200. A side with no object keeps the background colour.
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
    // The tool for pictures has no section of its own, so the matching section and its panel must
    // stay enabled for it too.
    for (std::vector<TTool>* const tools : {&Matching.EnabledFor, &MatchingTool.EnabledFor})
        tools->push_back(xMeshToImageRegistrationByPointsWidget::Kind);
}

TMatchingWidgetParams::~TMatchingWidgetParams() {
    // The input mode may already be gone when this is destroyed, hence the check.
    if (const auto& input = xDocument::GetInputMode()) input->ResetTool(TToolLayer::Default);
}

// Pictures go into the first list only: they can be moved, but nothing is brought onto them.
// Returns whether there is a pair to work with; one picture and one surface are enough, a single
// surface is not.
bool TMatchingWidgetParams::FillLists() {
    std::vector<int> from, to;
    std::vector<QString> fromNames, toNames;
    const xDocument& document = *xDocument::GetInstance();
    for (const xVisualObject* const object : document.GetUnarrangedVisualObjects())
        if (const xMeshLabel* const mesh = document.GetMeshLabelById(object->GetId());
            mesh && mesh->GetMesh()->HasPointsPolys()) {
            from.push_back(mesh->GetId());
            fromNames.push_back(mesh->GetDisplayText());
            if (IsPicture(mesh->GetType())) continue;
            to.push_back(from.back());
            toNames.push_back(fromNames.back());
        }
    // What came last is brought onto what was there, if that isn't the other jaw.
    FromCombobox.Selected = static_cast<int>(from.size()) - 1;
    // Pairs compare by their first value, and false comes before true. So the moved object itself
    // is the last resort, an opposite jaw is next to last, and among equals the earliest in the
    // list wins. With an empty list the lambda never runs, so from.back() is only read when there
    // is one.
    const auto best = std::ranges::min_element(to, {}, [&](int id) {
        const xVisualObject &object = *document.GetVisualObjectById(id),
                            &moved = *document.GetVisualObjectById(from.back());
        return std::pair(&object == &moved, AreOppositeJaws(object, moved));
    });
    ToCombobox.Selected = best == to.end() ? 0 : static_cast<int>(best - to.begin());
    const bool enough = !to.empty() && from.size() > 1;
    SetFromComboboxItems(std::move(from), std::move(fromNames));
    SetToComboboxItems(std::move(to), std::move(toNames));
    FollowKind();
    return enough;
}

void TMatchingWidgetParams::FillPairs(const std::vector<std::array<const xMeshLabel*, 2>>& pairs) {
    std::array<std::vector<int>, 2> ids;
    std::array<std::vector<QString>, 2> names;
    for (const auto& pair : pairs)
        for (std::size_t i = 0; i < 2; ++i) {
            ids[i].push_back(pair[i]->GetId());
            names[i].push_back(pair[i]->GetDisplayText());
        }
    // From here on entries of the same index belong together, and Update keeps both lists at one
    // index. It is set before FollowKind, which hides merging for pairs.
    m_arePairs = true;
    SetFromComboboxItems(std::move(ids[0]), std::move(names[0]));
    SetToComboboxItems(std::move(ids[1]), std::move(names[1]));
    FollowKind();
}

void TMatchingWidgetParams::OfferCoping() {
    SetCopingSwitchVisible(true);
    SetCopingSwitchEmit(true, false);
}

void TMatchingWidgetParams::FollowKind() {
    // Asking with None tells whether a picture is chosen, as only then something else comes back.
    const bool picture = ToolForChosen(TTool::None) != TTool::None;
    SetMergeVisible(!picture && !m_arePairs);
    Matching.Label = picture ? tr("Calibration Options") : tr("Matching Options");
    emit NotifyMatchingLabelChanged();
}

TTool TMatchingWidgetParams::ToolForChosen(TTool tool) const {
    const xMeshLabel* const from = FindChosen(FromCombobox);
    return from && IsPicture(from->GetType()) ? xMeshToImageRegistrationByPointsWidget::Kind : tool;
}

void TMatchingWidgetParams::OnShow() {
    Start(xSTLRegistrationWidget::Kind);
}

void TMatchingWidgetParams::Update(bool from) {
    const params::Selection& other = from ? ToCombobox : FromCombobox;
    if (m_arePairs) {
        const int same = from ? FromCombobox.Selected : ToCombobox.Selected;
        // The comparison ends the exchange: once both lists stand at the same index, neither sets
        // the other again.
        if (same != other.Selected)
            from ? SetToComboboxSelectedEmit(same, false) : SetFromComboboxSelectedEmit(same, false);
    } else if (FindChosen(FromCombobox) == FindChosen(ToCombobox) && other.Items.size() > 1) {
        // The list that the user did not touch gives way to its neighbour: 3 becomes 2, and 0
        // becomes 1. The objects are compared, not the indices, because pictures make the two
        // lists differ.
        const int beside = other.Selected > 0 ? other.Selected - 1 : 1;
        from ? SetToComboboxSelectedEmit(beside, false) : SetFromComboboxSelectedEmit(beside, false);
    }
    FollowKind();
    NotifyImagesImageModified();
    const TTool tool = xDocument::GetInputMode()->GetTool();
    // The kind for surfaces is passed on purpose: ToolForChosen turns it back into the one for
    // pictures if a picture is still chosen, and otherwise the panel returns to matching surfaces.
    // When no tool runs, a new choice starts none.
    if (tool == xMeshToImageRegistrationByPointsWidget::Kind)
        Start(xSTLRegistrationWidget::Kind);
    else if (tool != TTool::None)
        Start(tool);
}

void TMatchingWidgetParams::Toggle(TTool tool) {
    xInputMode& input = *xDocument::GetInputMode();
    // Compares with the tool that would really start, so the matching button also switches the one
    // for pictures off.
    input.GetTool() == ToolForChosen(tool) ? void(input.ResetTool(TToolLayer::Default)) : Start(tool);
}

void TMatchingWidgetParams::Start(TTool tool) {
    xInputMode& input = *xDocument::GetInputMode();
    const xMeshLabel *const from = FindChosen(FromCombobox), *const to = FindChosen(ToCombobox);
    input.ResetTool(TToolLayer::Default);  // the same tool may begin with another object
    // The old tool has already ended here, so an unusable choice leaves none running.
    if (!from || !to || from == to) return;
    input.SetTool(ToolForChosen(tool), ToolFor(from));
    // The coping setting goes in before SetOther, so the tool has it by the time the other object
    // arrives.
    if (auto* const matching = dynamic_cast<xSTLRegistrationWidget*>(input.GetToolWidget()))
        matching->SetCoping(CopingSwitch.Value);
    if (auto* const matching = dynamic_cast<MatchingWidget*>(input.GetToolWidget()))
        matching->SetOther(*to);
    else if (auto* const merge = dynamic_cast<xMeshToMeshRegistrationMergeWidget*>(input.GetToolWidget()))
        merge->SetOther(*to);
}
