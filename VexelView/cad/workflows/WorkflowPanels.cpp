#include "VexelView/cad/workflows/WorkflowPanels.h"

#include <QString>
#include <map>

namespace {

template <class F>
std::map<QString, F>& Registered() {
    static std::map<QString, F> all;
    return all;
}

}  // namespace

void WorkflowPanels::Register(const QString& name, Make make) {
    Registered<Make>()[name] = std::move(make);
}

QWidget* WorkflowPanels::Open(const QString& name, xReconstruction& workflow, TMainForm& form, QWidget* parent) {
    const auto found = Registered<Make>().find(name);
    return found == Registered<Make>().end() ? nullptr : found->second(workflow, form, parent);
}

void WorkflowPanels::RegisterEnd(const QString& element, End end) {
    Registered<End>()[element] = std::move(end);
}

WorkflowPanels::End WorkflowPanels::GetEnd(const QString& element) {
    const auto found = Registered<End>().find(element);
    return found == Registered<End>().end() ? End() : found->second;
}

void WorkflowPanels::RegisterLayout(const QString& element, TLayoutType layout) {
    Registered<TLayoutType>()[element] = layout;
}

TLayoutType WorkflowPanels::GetLayout(const QString& element) {
    const auto found = Registered<TLayoutType>().find(element);
    return found == Registered<TLayoutType>().end() ? _NOT_DEFINED_TYPE : found->second;
}
