#pragma once

#include <vector>

namespace teeth {

/// What a click on a chart of the mouth does to the chosen teeth, the same in every window. Shift chooses all from the
/// jaw's anchor to the tooth, Control adds or takes away, a plain click does the same and makes the tooth the anchor
/// or, with `replaces`, leaves it alone in its jaw.
struct ToothSelection {
    std::vector<int> teeth;  ///< in the order in which they were chosen
    int upperAnchor = 18, lowerAnchor = 38;

    void Click(int tooth, bool shift, bool control, bool replaces);
};

}  // namespace teeth
