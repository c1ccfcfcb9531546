/*
 * Keeps what is registered for workflows and hands it out on request: panels by name, and ends,
 * questions, exports and layouts by element. Registering again under the same key replaces the
 * earlier entry, while asides add up in a list. A key that is not registered gets a neutral
 * answer, such as null, an empty function or, for a question, yes.
 */
#include "VexelView/cad/workflows/WorkflowPanels.h"

#include <QString>
#include <map>

#include "VexelCAD/reconstructions/engine/xReconstruction.h"

namespace {

struct Export {
    Role finished;
    WorkflowPanels::End write;
};

// There is one map for each value type, so two kinds of entry need different types to stay apart;
// `Export` wraps an `End` and so does not mix with plain ends. Being built on first use, a map is
// ready even for registrations made before main.
template <class F>
std::map<QString, F>& Registered() {
    static std::map<QString, F> all;
    return all;
}

}  // namespace

void WorkflowPanels::Register(const QString& name, Make make) {
    Registered<Make>()[name] = std::move(make);
}

bool WorkflowPanels::IsKnown(const QString& name) {
    return Registered<Make>().count(name) > 0;
}

QWidget* WorkflowPanels::Open(const QString& name, xReconstruction& workflow, TMainForm& form, QWidget* parent) {
    const auto found = Registered<Make>().find(name);
    return found == Registered<Make>().end() ? nullptr : found->second(workflow, form, parent);
}

static std::vector<WorkflowPanels::Aside>& Asides() {
    static std::vector<WorkflowPanels::Aside> all;
    return all;
}

void WorkflowPanels::OfferAside(Aside aside) {
    Asides().push_back(std::move(aside));
}

const std::vector<WorkflowPanels::Aside>& WorkflowPanels::GetAsides() {
    return Asides();
}

void WorkflowPanels::RegisterEnd(const QString& element, End end) {
    Registered<End>()[element] = std::move(end);
}

WorkflowPanels::End WorkflowPanels::GetEnd(const QString& element) {
    const auto found = Registered<End>().find(element);
    return found == Registered<End>().end() ? End() : found->second;
}

void WorkflowPanels::RegisterQuestion(const QString& element, Question ask) {
    Registered<Question>()[element] = std::move(ask);
}

bool WorkflowPanels::MayTake(xReconstruction& workflow, TMainForm& form, int choice) {
    const auto found = Registered<Question>().find(workflow.GetElementName());
    return found == Registered<Question>().end() || found->second(workflow, form, choice);
}

void WorkflowPanels::RegisterExport(const QString& element, const Role& finished, End write) {
    Registered<Export>().insert_or_assign(element, Export{finished, std::move(write)});
}

WorkflowPanels::End WorkflowPanels::GetExport(const xReconstruction& workflow) {
    const auto found = Registered<Export>().find(workflow.GetElementName());
    if (found == Registered<Export>().end()) {
        // Without an export of its own a workflow offers that of its current guest. The search
        // stops where a workflow is its own current one.
        const xReconstruction& guest = workflow.GetCurrent();
        const End write = &guest == &workflow ? End() : GetExport(guest);
        if (!write) return {};
        // Asks the host for its guest again when it runs, and so keeps no reference to the one
        // found now.
        return [write](xReconstruction& host, TMainForm& form) { write(host.GetCurrent(), form); };
    }
    // The export is offered only once a design has a mesh in the finished role.
    for (const auto& design : workflow.Take())
        for (const auto& [part, mesh] : design->meshes)
            if (part.first == found->second.finished && mesh) return found->second.write;
    return {};
}

void WorkflowPanels::RegisterLayout(const QString& element, TLayoutType layout) {
    Registered<TLayoutType>()[element] = layout;
}

TLayoutType WorkflowPanels::GetLayout(const QString& element) {
    const auto found = Registered<TLayoutType>().find(element);
    return found == Registered<TLayoutType>().end() ? _NOT_DEFINED_TYPE : found->second;
}
