/*
 * Brings a waxup into the workflow of a bar, either as a chosen scan or as teeth placed in the
 * digital waxup. AddSteps splits the usual way out of the first step, so that checks run before
 * the waxup and the other acts after it. Open hands earlier teeth to the digital waxup as a start,
 * and Take fetches its result from the guest.
 */
#include "VexelCAD/reconstructions/bars/BarWaxup.h"

#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using WaxupWorkflow::Waxup;

bool BarWaxup::Has(const Design& design) {
    return design.Mesh(Waxup);
}

bool BarWaxup::HasTeeth(const Design& design) {
    return std::ranges::any_of(design.meshes, [](const auto& own) { return own.first.first == Tooth; });
}

std::unique_ptr<xReconstruction> BarWaxup::Open(const WorkflowTable::Designs& jaws) {
    std::map<int, MeshPtr> standing;
    WorkflowTable::Designs all;
    for (const auto& jaw : jaws) {
        const auto own = all.emplace_back(std::make_shared<Design>(*jaw));
        for (const auto& [part, mesh] : jaw->meshes) {
            if (!(part.first == Tooth)) continue;
            standing[part.second] = mesh;
            own->teeth[part.second];
        }
    }
    return DigitalWaxup::OpenPart(DigitalWaxup::Table, all, {}, standing);
}

Status BarWaxup::Take(Design& design, Job& job) {
    if (Status taken = WaxupWorkflow::TakeDigitalWaxup(design, job); !taken) return taken;
    const SetupDesign made = dynamic_cast<const Reconstruction<SetupDesign>&>(*design.guest).TakeJaw(design.jaw);
    // Teeth of an earlier round go first, or those that were removed in the digital waxup would
    // linger here.
    std::erase_if(design.meshes, [](const auto& own) { return own.first.first == Tooth; });
    for (const int tooth : DigitalWaxup::TeethOf(made)) {
        xPolyDataPtr copy = MakePolyData();
        copy->DeepCopy(made.Mesh(SetupWorkflow::Body, tooth));
        design.Set(Tooth, tooth, std::move(copy));
    }
    return {};
}

void BarWaxup::HandOn(const Design& from, Design& to) {
    for (const auto& [part, mesh] : from.meshes)
        if (part.first == Waxup || part.first == Tooth) to.meshes[part] = mesh;
}

void BarWaxup::AddSteps(WorkflowTable& table, int first, std::size_t checks, int edit, int digital,
                        WorkflowTable::Guest design) {
    auto& ways = table.steps.at(first).ways;
    const WorkflowTable::Way usual = ways.front();
    const auto middle = usual.acts.begin() + static_cast<std::ptrdiff_t>(checks);
    const std::vector before(usual.acts.begin(), middle), after(middle, usual.acts.end());
    // Makes room for choice 1. Choice 0 then has two ways with opposite conditions: a jaw with a
    // waxup goes to `edit`, and one without goes on as usual. A way that had choice 1 now has 2.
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
    made.ways = {{0, usual.to, QT_TR_NOOP("Next Step"), {Take}, {}}};
    made.makes = {Tooth};
    // Take stays in front, so that the remaining acts already find the waxup.
    auto& acts = made.ways.front().acts;
    acts.insert(acts.end(), after.begin(), after.end());
}
