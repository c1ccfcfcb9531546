/*
 * Answers questions about the planner's pages by searching the list in the order in which they
 * were added, so that order decides which step comes next and which starting page wins.
 */
#include "VexelView/window/pagehost/PlannerPages.h"

#include <algorithm>

const PlannerPage& PlannerPages::Get(TLayoutType layout) const {
    static const PlannerPage none;
    const auto found = std::find_if(m_pages.begin(), m_pages.end(),
                                    [layout](const PlannerPage& page) { return page.layout == layout; });
    return found == m_pages.end() ? none : *found;
}

TLayoutType PlannerPages::GetStepBeside(TLayoutType step, int direction) const {
    const int count = int(m_pages.size());
    int at = 0;
    while (at < count && m_pages[at].layout != step) ++at;
    if (at == count) return _NOT_DEFINED_TYPE;
    // Pages beside the steps are skipped: with steps at 0 and 2, going forward from 0 passes 1 and
    // lands on 2. Past either end the loop stops.
    do at += direction;
    while (at >= 0 && at < count && !m_pages[at].step);
    return at >= 0 && at < count ? m_pages[at].layout : _NOT_DEFINED_TYPE;
}

TLayoutType PlannerPages::GetFirst(bool images) const {
    const auto found = std::find_if(m_pages.begin(), m_pages.end(), [images](const PlannerPage& page) {
        return page.starts && page.needsImages == images;
    });
    return found == m_pages.end() ? _NOT_DEFINED_TYPE : found->layout;
}
