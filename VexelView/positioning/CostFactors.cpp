/*
 * Reads ten weights from a text file; a missing file or an unreadable number gives the defaults as
 * a whole, never a mixture of both.
 */
#include "VexelView/positioning/CostFactors.h"

#include <fstream>
#include <locale>

#include "VexelView/positioning/PositioningLog.h"

namespace positioning {

CostFactors readCostFactors(const char* fileName, const CostFactors& defaults) {
    std::ifstream file(fileName);
    // Numbers are written with a decimal point, whatever the user's locale.
    file.imbue(std::locale::classic());
    CostFactors factors;
    for (double& factor : factors)
        if (!(file >> factor)) return defaults;
    LogVector(fileName, factors);  // whoever reads the results has to know
    return factors;
}

}  // namespace positioning
