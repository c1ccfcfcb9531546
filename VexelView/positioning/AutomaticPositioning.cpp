#include "VexelView/positioning/AutomaticPositioning.h"

namespace positioning {

Result<std::vector<xImplantPosition>> AutomaticPositioning(const Input&, Job&) {
    return Fail(Failure::Kind::NoResult, "Failed to position implants automatically.");
}

Clearance CheckImplant(const Input&, const ml::vec3f&, const ml::vec3f&, float, float) {
    return {};
}

}  // namespace positioning
