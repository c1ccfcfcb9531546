/*
 * Keeps the registered parts in one process-wide map, sorted by order and then by name, and hands
 * out copies for a new window to run.
 */
#include "VexelView/window/PlannerParts.h"

#include <map>

namespace {

using Place = std::pair<int, QString>;

std::map<Place, PlannerPart>& Registered() {
    static std::map<Place, PlannerPart> parts;
    return parts;
}

}  // namespace

void RegisterPlannerPart(const QString& name, int order, PlannerPart part) {
    auto& parts = Registered();
    // The order belongs to the key, so a part moved from 10 to 20 would otherwise stand there
    // twice.
    std::erase_if(parts, [&](const auto& entry) { return entry.first.second == name; });
    parts[{order, name}] = std::move(part);
}

std::vector<PlannerPart> PlannerParts() {
    std::vector<PlannerPart> parts;
    for (const auto& [place, part] : Registered()) parts.push_back(part);
    return parts;
}
