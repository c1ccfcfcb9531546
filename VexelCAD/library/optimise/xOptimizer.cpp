/*
 * Finds optimisers by name in a map that is built at the first call, so a registration made while
 * the program starts finds it ready, whatever order the static objects are initialised in.
 */
#include "VexelCAD/library/optimise/xOptimizer.h"

namespace xReg2D3D {

auto xRegisterableOptimizerInterface::GetRegistry() -> std::map<std::string, Factory>& {
    static std::map<std::string, Factory> sRegistry;
    return sRegistry;
}

std::unique_ptr<xOptimizerInterface> xRegisterableOptimizerInterface::Create(const std::string& name) {
    const auto& registry = GetRegistry();
    const auto found = registry.find(name);
    return found == registry.end() ? nullptr : found->second();
}

}  // namespace xReg2D3D
