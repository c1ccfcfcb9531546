#pragma once

#include <QString>
#include <algorithm>
#include <set>

#include "VexelCAD/reconstructions/engine/DesignKind.h"

/// A workflow as a table of steps. Write one with Workflow<D>, below.
struct WorkflowTable {
    using AnyAct = std::function<Status(Design&, Job&)>;
    using Designs = std::vector<std::shared_ptr<Design>>;  ///< one, or the mandible's and the maxilla's
    /// Makes the workflow that stands in for a step, from copies of what the host has.
    using Guest = std::function<std::unique_ptr<xReconstruction>(const Designs& host)>;
    struct Way {
        int choice, to;
        const char* label;
        std::vector<AnyAct> acts;
        std::function<bool(const Design&)> when;  ///< open when this holds for a jaw; empty: always
    };
    struct Step {
        const char* title = "";
        const char* panel = "";
        std::set<Role> makes;
        std::map<Role, double> shows;
        std::vector<Way> ways;
        Guest guest;
        bool ends = false;  ///< the work may end here though ways lead on: whoever opened it as a guest can go on, too
        bool hub = false;   ///< see Workflow::hub
        std::set<Role> leaves{};  ///< of its guest, to the project
    };

    int type;             ///< the number that projects know it by
    const char* element;  ///< and the name
    const char* name;     ///< for the user, untranslated
    const char* jaws;
    const DesignKind* kind;
    std::set<Role> uses;  ///< objects of the user
    std::map<int, Step> steps;
    std::set<Role> ownParts{};  ///< each rests on its tooth alone, so others may change without it
    bool waxup = false;         ///< it begins with the scan of one
    bool waxes = false;         ///< or has the user design one
    bool pontics = false;       ///< the user may choose missing teeth, too
    bool markers = false;       ///< scan bodies may be in a scan of their own (steps/Implants.h)
    bool byTooth = false;       ///< the tree of objects has a group for each tooth, otherwise for each kind

    /// It works on the project's own objects, which are seen as the user wants.
    bool HasHub() const {
        return std::any_of(steps.begin(), steps.end(), [](const auto& step) { return step.second.hub; });
    }
    /// All roles in it. Meshes of others don't enter the document.
    std::set<Role> GetRoles() const;
    /// The same with steps under other numbers. Those that have none there are left out, with the ways to them.
    WorkflowTable Renumbered(const std::map<int, int>& numbers) const;
};

/// Chained calls make the table; each speaks of the step, or the way, that was named last.
///
///     const auto crowns = Workflow<CrownDesign>(0, "CrownBridgeReconstruction", "Crowns")
///         .step(0, "Margin Lines", "MarginLines").makes({Margin}).shows({{Scan, 1}, {Margin, 1}})
///             .next(0, 2, "Next Step", {CutMargins, MakeBottoms})
///         .step(2, "Inside Parts", "Bottoms").makes({Bottom}).shows({{Bottom, 1}});
template <class D>
class Workflow : public WorkflowTable {
public:
    /// `jaws`: names the element of the designs when there are two.
    Workflow(int type, const char* element, const char* name, const char* jaws = "OpposingReconstructionsMap")
        : WorkflowTable{type, element, name, jaws, &DesignKind::Of<D>(), {}, {}} {}

    Workflow& use(std::set<Role> roles) { return uses = std::move(roles), *this; }
    /// `panel`: the name by which the window registers what the step shows.
    Workflow& step(int number, const char* title, const char* panel) {
        m_step = &steps[number];
        m_step->title = title, m_step->panel = panel;
        return *this;
    }
    /// Speaks of a step again that is there already, to add ways.
    Workflow& from(int number) { return m_step = &steps.at(number), *this; }
    /// Its panel has a button for each way, to a step that works on the project's own objects. The way from there leads
    /// back with what was done, and Back without it.
    Workflow& hub() { return m_step->hub = true, *this; }
    /// What the step's guest made of these becomes the project's own when the user comes back to the hub.
    Workflow& leaves(std::set<Role> roles) { return m_step->leaves = std::move(roles), *this; }
    /// All that comes to be in the step, by the way into it or by its panel. Back removes it.
    Workflow& makes(std::set<Role> roles) { return m_step->makes = std::move(roles), *this; }
    /// How clearly, from 0 to 1. Everything else is hidden.
    Workflow& shows(std::map<Role, double> opacities) { return m_step->shows = std::move(opacities), *this; }
    /// Choice 0 is the usual way. The first act is the one that refuses, with a message.
    Workflow& next(int choice, int to, const char* label, const std::vector<Act<D>>& acts = {}) {
        m_step->ways.push_back({choice, to, label, {}, {}});
        for (const Act<D>& act : acts) m_step->ways.back().acts.push_back(Any(act));
        return *this;
    }
    Workflow& when(std::function<bool(const D&)> applies) {
        m_step->ways.back().when = [=](const Design& design) { return applies(static_cast<const D&>(design)); };
        return *this;
    }
    Workflow& guest(std::function<std::unique_ptr<xReconstruction>(const std::vector<D>& host)> open) {
        m_step->guest = [=](const Designs& host) {
            std::vector<D> own;
            for (const auto& design : host) own.push_back(static_cast<const D&>(*design));
            return open(own);
        };
        return *this;
    }

    static AnyAct Any(const Act<D>& act) {
        return [act](Design& design, Job& job) { return act(static_cast<D&>(design), job); };
    }

private:
    Step* m_step = nullptr;
};
