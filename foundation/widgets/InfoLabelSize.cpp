/*
 * Multiplies the user's factor, held between 0.5 and 4, by a screen-scaled base of at least 12, so
 * the result is never below 6.
 */
#include "foundation/widgets/InfoLabelSize.h"

#include <algorithm>

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"

int GetInfoLabelSize() {
    const double factor = std::clamp(ReadFloatSetting("InfoLabel", "ScaleFactor", 1), 0.5, 4.);
    return static_cast<int>(factor * std::max(12, adjustHeight(12)));
}
