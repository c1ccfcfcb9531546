/*
 * Hands the rings of a plan to a tool as handles and turns dragged handles back into a plan. Start
 * picks the tool by part and kind; Show gives it the rings and tells which of them may be moved.
 * What the user moves passes through With, and the plan made there goes to the caller's show or
 * keep. LetGo empties the tool's callbacks. Limits are handled apart from that, by colour and by
 * message.
 */
#include "VexelView/cad/abutments/AbutmentRings.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/abutments/PostEdits.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "foundation/widgets/xError.h"

using AbutmentWorkflow::Limit;

namespace {

/// `rings`: those of the profile, and above them those of the post, if they are shaped by hand; of an anatomical
/// abutment only the places by which it is pulled.
abutments::Plan With(abutments::Plan plan, const abutments::Rings& rings, bool atMargin) {
    // Show gave the tool just the rim here, so there is one ring, and splitting by the number of
    // profile rings below would run past the end.
    if (!atMargin && !plan.post.empty() && plan.params.Kind == TAbutmentKind::Anatomical) {
        abutments::MoveRim(plan, rings.front());
        return plan;
    }
    // Splits by count, in the order in which Show joined them: with 5 profile rings and 8 in all,
    // the last 3 are the post's.
    const auto end = rings.begin() + static_cast<std::ptrdiff_t>(plan.profile.controls.size());
    const abutments::Ring before = plan.profile.controls.back();
    plan.profile.controls.assign(rings.begin(), end);
    // No rings above the profile came, so the plan's post stays as it was.
    if (end == rings.end()) return plan;
    const abutments::Rings old = std::exchange(plan.post, abutments::Rings(end, rings.end()));
    const abutments::Ring& margin = plan.profile.controls.back();
    if (atMargin && before.size() == margin.size()) {
        abutments::FollowMargin(before, margin, plan.direction, plan.post);
    } else if (!atMargin) {
        // Index of the lowest post ring that was moved: 2 if the third one was. When none differs
        // it equals the number of rings, which min turns into the last index.
        const auto changed = std::ranges::mismatch(old, plan.post).in1 - old.begin();
        abutments::ClearUndercuts(margin, plan.direction,
                                  std::min<std::size_t>(static_cast<std::size_t>(changed), old.size() - 1), plan.post);
    }
    return plan;
}

bool IsPulled(const abutments::Plan& plan, AbutmentRings::Part part) {
    return part == AbutmentRings::Part::Post && plan.params.Kind == TAbutmentKind::Anatomical;
}

}  // namespace

RingsWidget* AbutmentRings::Start(const xMeshLabel* surface, const abutments::Plan& plan, Part part) {
    if (part == Part::Profile) return StartStepTool<xEditEmergencyProfilesWidget>(surface);
    if (IsPulled(plan, part)) return StartStepTool<xShrinkingAbutmentsWidget>(surface);
    return StartStepTool<xCrownBridgeAbutmentsWidget>(surface);
}

void AbutmentRings::Show(RingsWidget& tool, const abutments::Plan& plan, Part part, const Work& work) {
    const bool isPulled = IsPulled(plan, part), atMargin = part == Part::Margin;
    if (part == Part::Post) tool.ShowDirection(abutments::Middle(plan.profile.controls.back()), plan.direction);
    abutments::Rings rings = plan.profile.controls;
    const std::size_t own = rings.size();
    if (part != Part::Profile && plan.params.Kind != TAbutmentKind::Anatomical)
        rings.insert(rings.end(), plan.post.begin(), plan.post.end());
    if (isPulled) rings = {abutments::FindRim(plan)};
    // The bool counts as 1. With 5 profile and 3 post rings, the margin is ring 4 alone, the post
    // is rings 5 to 7, and the profile is rings 0 to 4.
    const std::size_t first = part == Part::Profile || isPulled ? 0 : own - atMargin;
    const std::size_t count = atMargin ? 1 : rings.size() - first;
    tool.SetRings(std::move(rings), part == Part::Profile ? plan.seat.axis : plan.direction, first, count);
    // Both callbacks hold a copy of the plan as it was at Show, so each move is applied to that
    // start and moves don't add up.
    tool.Follow = [=](const abutments::Rings& moved) { return work.show(With(plan, moved, atMargin)); };
    tool.Keep = [=](const abutments::Rings& moved) { work.keep(With(plan, moved, atMargin)); };
}

void AbutmentRings::LetGo(RingsWidget* tool) {
    if (!tool) return;
    tool->Follow = {}, tool->Keep = {}, tool->Chosen = {};
    tool->Place({}, {});
    tool->GetChannel().Released = {};
    if (auto* const planes = dynamic_cast<xShrinkingAbutmentsWidget*>(tool)) {
        FlatTopHandles& handles = planes->GetPlanes();
        handles.Changed = {}, handles.Removed = {}, handles.Chosen = {}, handles.Turned = {};
    }
}

void AbutmentRings::ColorByLimits(xMeshLabel& surface, const std::vector<Limit>& limits) {
    if (std::ranges::all_of(limits, &Limit::IsKept))
        surface.SetPaletteColor(false);
    else
        surface.SetColor(xColor("red", 1), false);
}

void AbutmentRings::TellLimits(int tooth, const std::vector<Limit>& limits) {
    const auto broken = std::ranges::find_if_not(limits, &Limit::IsKept);
    if (broken == limits.end()) return;
    const QString name = QObject::tr(broken->name), value = QString::number(broken->value, 'g', 4) + broken->unit;
    // True from two broken limits on: of 5 with 3 kept, 4 < 5. With 4 kept, 5 < 5 fails and the
    // single one is named with its value.
    if (std::ranges::count_if(limits, &Limit::IsKept) + 1 < static_cast<long>(limits.size()))
        xError::ShowError(QObject::tr("Multiple abutment parameters are outside constraints!"),
                          ToothText(tooth) + ": " + QObject::tr("Abutment parameters error"));
    else
        xError::ShowError(QObject::tr("%1 (%2) is outside constraints!").arg(name, value),
                          ToothText(tooth) + ": " + QObject::tr("%1 error").arg(name));
}
