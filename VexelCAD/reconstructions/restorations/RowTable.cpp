/*
 * Turns a Row, which lists steps and traits, into a full WorkflowTable. MakeTable passes one
 * RowTable through functions that describe steps with Add and connect them with Way and Else. They
 * may name steps that the row lacks: a way to a missing target isn't added, and what is set on a
 * missing step lands in the spare m_none, outside the result. The later passes change what is
 * already there and depend on that order.
 */
#include "VexelCAD/reconstructions/restorations/RowTable.h"

#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"

RowTable::RowTable(const Row& own) : row(own), table{own.type, own.element, own.name, own.jaws, own.kind, {}, {}} {
    table.waxup = Is(Row::Waxup);
    table.waxes = Has(Steps::DigitalWaxup);
    table.markers = Has(Steps::ScanBodies);
    table.pontics = table.byTooth = true;
    using namespace CrownWorkflow;
    table.ownParts = {Prepared,
                      Bottom,
                      MinimalThickness,
                      Crown,
                      Merged,
                      ScrewAccess,
                      ShrinkBase,
                      Shrunk,
                      GumSteps::Profile,
                      AbutmentNotches::Notch,
                      WaxupAbutments::Abutment,
                      WaxupAbutments::Top};
}

// Steps are told apart by address, so callers have to pass the shared object itself; a copy is
// never found.
bool RowTable::Has(const SharedStep& step) const {
    return std::ranges::count(row.steps, &step, &std::pair<const SharedStep*, int>::first) > 0;
}

// In a mixed row each act is wrapped so that it sees only the crowns that pass isOne.
Acts RowTable::On(bool (*isOne)(ToothKind), const Acts& acts) const {
    if (!Is(Row::Mixed)) return acts;
    Acts own;
    for (const auto& act : acts) own.push_back(HybridTeeth::For(isOne, act));
    return own;
}

const char* RowTable::Label(const SharedStep& to, const char* usual) const {
    const auto own = row.labels.find(&to);
    return own == row.labels.end() ? usual : own->second;
}

WorkflowTable::Step& RowTable::operator[](const SharedStep& step) {
    const auto own = std::ranges::find(row.steps, &step, &std::pair<const SharedStep*, int>::first);
    return own == row.steps.end() ? m_none : table.steps[own->second];
}

// Replaces makes and shows but leaves ways, guest and ends alone. Ways may therefore be added
// before the step is described, extra roles only after.
void RowTable::Add(const SharedStep& step, std::set<Role> makes, std::map<Role, double> shows) {
    WorkflowTable::Step& own = (*this)[step];
    own.title = step.title;
    own.panel = step.panel;
    own.makes = std::move(makes);
    own.shows = std::move(shows);
}

void RowTable::Way(const SharedStep& from, const SharedStep& to, const char* label, const Acts& acts,
                   const When& when) {
    const auto there = std::ranges::find(row.steps, &to, &std::pair<const SharedStep*, int>::first);
    if (there == row.steps.end()) return;
    auto& ways = (*this)[from].ways;
    // Counts on from the last number, not from how many ways there are: after 20 comes 21, and
    // after two ways that share 0 comes 1.
    const int choice = ways.empty() ? 0 : ways.back().choice + 1;
    ways.push_back({choice, there->second, label, acts, when});
}

void RowTable::Else(const SharedStep& from, const SharedStep& to, const char* label, const Acts& acts,
                    const When& when) {
    const std::size_t before = (*this)[from].ways.size();
    Way(from, to, label, acts, when);
    // Gives the new way the number of the one before it, so 1 becomes 0. Both tests are needed:
    // without an earlier way there is none to share, and if Way added nothing another way would be
    // renumbered.
    if (auto& ways = (*this)[from].ways; before > 0 && ways.size() > before) --ways.back().choice;
}

/// Where no tooth has a screw, the ways that follow on those begin before.
static void LeadAroundScrews(RowTable& table) {
    const std::optional<int> abutments = Steps::Find(table.table, Steps::Abutments);
    for (WorkflowTable::Way way : table[Steps::ScrewAccesses].ways) {
        if (way.to == abutments) continue;
        // The old condition is copied into own before when is overwritten, so the new one can
        // still ask it; an empty one counts as met. The copied way keeps its number.
        way.when = [none = HybridTeeth::None(HybridTeeth::IsScrewed), own = way.when](const Design& design) {
            return none(design) && (!own || own(design));
        };
        table[Steps::Modelation].ways.push_back(way);
    }
}

WorkflowTable MakeTable(const Row& row) {
    RowTable table(row);
    AddShapedCrowns(table);
    AddFinishedCrowns(table);
    AddMilling(table);
    AddAbutments(table);
    AddThimbles(table);
    AddPillars(table);
    AddModelSetup(table);
    AddLaterWays(table);
    if (table.Is(Row::Mixed)) LeadAroundScrews(table);
    AddSplitCrowns(table);
    // Comes after the steps are described, since Add would replace this entry in shows.
    if (table.IsGuest() && table.Is(Row::Waxup))
        for (auto& [number, step] : table.table.steps) step.shows[WaxupAbutments::Abutment] = 1;
    if (table.Is(Row::Hollow))
        for (const auto& [step, number] : row.steps)
            if (step == &Steps::Modelation) ShellWorkflow::MakeHollow(table.table, number);
    return std::move(table.table);
}
