#pragma once

#include "VexelView/scans/DoubleScan.h"

/// Adds the pages for surface scans and the list of objects to planning windows. Without `read` there are no double
/// scans.
void RegisterScans(doublescan::SeriesReader read = {});
