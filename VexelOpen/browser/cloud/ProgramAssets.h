#pragma once

#include <QStringList>

/// Archives at the server that are for everybody: catalogues, models and tables of the CAD module, and translations.
/// All others are libraries among which the user chooses.
const QStringList& ProgramAssets();
