#pragma once

#include <QStringList>

#include "VexelView/pages/JawChart.h"

class QBoxLayout;

namespace page {

/// A jaw chart on which the user picks teeth. `taken` can't be chosen. `chosen` follows the clicks, in their order, and
/// lives as long as the chart.
JawChart* ToothChoice(QBoxLayout* column, const char* name, JawboneType jaw, const QStringList& taken,
                      QStringList& chosen);

}  // namespace page
