#pragma once

#include "VexelCAD/tools/review/xSectionalViewPlaneWidget.h"

/// Through the teeth of each jaw that a workflow has made or found, along the arch.
std::vector<xSectionalViewPlaneWidget::Row> FindTeethRows();
