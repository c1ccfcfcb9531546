/*
 * Keeps the list of tools for the edit panels, with one entry for each kind.
 */
#include "VexelCAD/tools/base/EditTools.h"

#include <algorithm>

namespace {

std::vector<EditTool>& Offered() {
    static std::vector<EditTool> tools;
    return tools;
}

}  // namespace

const std::vector<EditTool>& GetEditTools() {
    return Offered();
}

void OfferEditTool(EditTool tool) {
    const auto known = std::ranges::find(Offered(), tool.kind, &EditTool::kind);
    // A kind that is offered again replaces its entry in place, so the order of first registration
    // stays.
    known == Offered().end() ? Offered().push_back(std::move(tool)) : void(*known = std::move(tool));
}
