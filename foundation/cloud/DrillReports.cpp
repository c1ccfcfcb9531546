/*
 * Keeps one shared, replaceable set of callbacks, created on first use.
 */
#include "foundation/cloud/DrillReports.h"

DrillReports& DrillReports::installed() {
    static DrillReports reports;
    return reports;
}
