#include "VexelCAD/reconstructions/engine/Workflows.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/xDocument.h"

namespace {

std::vector<WorkflowEntry>& Entries() {
    static std::vector<WorkflowEntry> entries;
    return entries;
}

}  // namespace

void Workflows::Register(WorkflowEntry entry) {
    DocumentClasses::RegisterReconstruction(entry.table->element, [entry] { return entry.make(*entry.table); });
    auto& all = Entries();
    const auto known = std::find_if(all.begin(), all.end(), [&](const auto& e) { return e.table == entry.table; });
    known == all.end() ? all.push_back(std::move(entry)) : void(*known = std::move(entry));
}

const std::vector<WorkflowEntry>& Workflows::GetAll() {
    return Entries();
}

QString Workflows::GetUnusedName(const QString& name) {
    const auto taken = [](const QString& text) {
        const auto& all = xDocument::GetInstance()->GetReconstructions();
        return std::any_of(all.begin(), all.end(), [&](const auto& r) { return r->GetName() == text; });
    };
    QString text = name;
    for (int n = 1; taken(text); ++n) text = QString("%1 %2").arg(name).arg(n);
    return text;
}

Result<xReconstruction*> Workflows::Add(const WorkflowEntry& entry, const WorkflowCase& material) {
    const auto start = entry.begin(material);
    if (!start) return tl::unexpected(start.error());
    xDocument& document = *xDocument::GetInstance();
    auto made = entry.make(*entry.table);
    xReconstruction* const added = made.get();
    added->SetId(document.GetFirstAvailableReconstructionId());
    added->SetName(GetUnusedName(material.name.isEmpty() ? added->GetName() : material.name));
    document.AddReconstruction(std::move(made), false);
    xReconstructionsSelection selection;
    selection.Add(added);
    document.SetReconstructionsSelection(selection, nullptr, false);
    added->Begin(*start);
    return added;
}
