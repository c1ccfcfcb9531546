/*
 * Applies one click to the chosen teeth and the anchor of the tooth's jaw, and leaves the other
 * jaw's alone; a number that is no tooth changes nothing.
 */
#include "VexelCAD/library/teeth/SelectTeeth.h"

#include <algorithm>

#include "VexelCAD/library/teeth/ToothNumbers.h"

void teeth::ToothSelection::Click(int tooth, bool shift, bool control, bool replaces) {
    if (!IsToothNumber(tooth)) return;
    int& anchor = IsUpper(tooth) ? upperAnchor : lowerAnchor;
    const auto clearJaw = [&] { std::erase_if(teeth, [&](int other) { return IsUpper(other) == IsUpper(tooth); }); };
    if (shift) {
        clearJaw();
        // The anchor may lie on either side, and stays for the next Shift click.
        const int first = std::min(OrderOf(anchor), OrderOf(tooth)), last = std::max(OrderOf(anchor), OrderOf(tooth));
        for (int order = first; order <= last; ++order) teeth.push_back(NumberOf(order));
        return;
    }
    if (!control && replaces) {
        clearJaw();
        teeth.push_back(tooth);
    } else if (std::erase(teeth, tooth) == 0) {
        teeth.push_back(tooth);
    }
    if (!control) anchor = tooth;
}
