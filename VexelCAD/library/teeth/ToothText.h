#pragma once

#include <QString>

/// The tooth as the user calls it, in the numbering that he has chosen: "36", or "19" in the American one.
QString ToothText(int tooth);
