#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"
#include "VexelCAD/reconstructions/restorations/Row.h"

enum class ToothKind : int;

/// What a way does, one after the other.
struct Acts : std::vector<WorkflowTable::AnyAct> {
    Acts() = default;
    Acts(std::initializer_list<Act<CrownDesign>> acts) {
        for (const auto& act : acts) push_back(Workflow<CrownDesign>::Any(act));
    }
    Acts operator+(const Acts& more) const {
        Acts all = *this;
        all.insert(all.end(), more.begin(), more.end());
        return all;
    }
};
inline Acts If(bool holds, const Acts& acts) {
    return holds ? acts : Acts();
}

/// The table of a row while it is made. What is said of steps that the row doesn't have goes nowhere, so nobody has to
/// ask.
class RowTable {
public:
    using When = std::function<bool(const Design&)>;

    explicit RowTable(const Row& row);
    bool Is(Row::Trait trait) const { return row.traits & trait; }
    bool Has(const SharedStep& step) const;
    /// On abutments or thimbles that another workflow has made.
    bool IsGuest() const { return row.steps.front().first == &Steps::InsideParts; }
    /// Its crowns are open to their screws.
    bool IsScrewed() const { return IsGuest() || HasChannels(); }
    /// And the ways there can still be changed.
    bool HasChannels() const {
        return Has(Steps::ScrewAccesses) || Has(Steps::Spacers) || (IsGuest() && Is(Row::Waxup));
    }
    /// As if the jaw had only such teeth, in rows where others stand beside them.
    Acts On(bool (*isOne)(ToothKind), const Acts& acts) const;
    /// Where the crowns have their shapes, and all ways to finished bodies begin.
    const SharedStep& Shaped() const { return Has(Steps::ScrewAccesses) ? Steps::ScrewAccesses : Steps::Modelation; }

    WorkflowTable::Step& operator[](const SharedStep& step);
    void Add(const SharedStep& step, std::set<Role> makes, std::map<Role, double> shows);
    /// The row's own for the way there, or the usual one.
    const char* Label(const SharedStep& to, const char* usual) const;
    void Way(const SharedStep& from, const SharedStep& to, const char* label, const Acts& acts, const When& when = {});
    /// Where the way before isn't open, this one takes its place.
    void Else(const SharedStep& from, const SharedStep& to, const char* label, const Acts& acts, const When& when);

    const Row& row;
    WorkflowTable table;

private:
    WorkflowTable::Step m_none;
};

// Stretches of steps, each with the ways that lead to it.
void AddShapedCrowns(RowTable& table);  ///< from what the user gives to crowns in their shapes
void AddFinishedCrowns(RowTable& table);
void AddMilling(RowTable& table);
void AddAbutments(RowTable& table);
/// Abutments that have the lower part of their crowns.
void AddSplitCrowns(RowTable& table);
void AddThimbles(RowTable& table);
void AddPillars(RowTable& table);
void AddModelSetup(RowTable& table);
/// Projects know ways by their numbers, which those that came later leave to the others.
void AddLaterWays(RowTable& table);
