#pragma once

#include <QString>

#include "foundation/Result.h"

class CustomViews;

// The directions that the user has named lie beside the projects of a patient, so that all of them share these.

Status SaveCustomViews(const QString& folder, const CustomViews& views);
/// Adds those that are there. A folder without any is no failure.
Status LoadCustomViews(const QString& folder, CustomViews& views);
