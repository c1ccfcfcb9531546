#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/tools/review/FinishedBody.h"

class QWidget;

/// With its tooth.
QString DescribeFinding(const Finding& finding);

/// Looks through finished bodies before they leave the program. Where something is wrong it is named, and the user
/// decides. `known`: what needs no measuring.
bool MayExport(const std::vector<FinishedBody>& bodies, std::vector<Finding> known, QWidget* parent);
