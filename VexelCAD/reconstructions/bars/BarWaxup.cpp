#include "VexelCAD/reconstructions/bars/BarWaxup.h"

#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using WaxupWorkflow::Waxup;

bool BarWaxup::Has(const Design& design) {
    return design.Mesh(Waxup);
}

void BarWaxup::AddSteps(WorkflowTable& table, int first, std::size_t checks, int edit, int digital,
                        WorkflowTable::Guest design) {
    auto& ways = table.steps.at(first).ways;
    const WorkflowTable::Way usual = ways.front();
    const auto middle = usual.acts.begin() + static_cast<std::ptrdiff_t>(checks);
    const std::vector before(usual.acts.begin(), middle), after(middle, usual.acts.end());
    for (auto& way : ways) way.choice += 1;
    ways.front() = {0, usual.to, usual.label, usual.acts, std::not_fn(Has)};
    ways.insert(ways.begin(), {0, edit, QT_TR_NOOP("Waxup"), before, Has});
    ways.insert(ways.begin() + 2, {1, digital, Steps::DigitalWaxup.title, before, {}});

    auto& shown = table.steps[edit];
    shown.title = Steps::WaxupEdit.title;
    shown.panel = Steps::WaxupEdit.panel;
    shown.shows = {{Roles::Model, 0.5}, {Waxup, 1}};
    shown.ways = {{0, usual.to, QT_TR_NOOP("Next Step"), after, {}}};
    auto& made = table.steps[digital];
    made.title = Steps::DigitalWaxup.title;
    made.guest = std::move(design);
    made.ways = {{0, usual.to, QT_TR_NOOP("Next Step"), {WaxupWorkflow::TakeDigitalWaxup}, {}}};
    auto& acts = made.ways.front().acts;
    acts.insert(acts.end(), after.begin(), after.end());
}
