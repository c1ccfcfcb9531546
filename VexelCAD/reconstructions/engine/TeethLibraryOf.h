#pragma once

#include <QString>

class xReconstruction;

/// The library that a workflow takes its teeth from, by its GUID; empty: not known. It goes with the project.
QString GetTeethLibraryGUID(const xReconstruction& workflow);
void SetTeethLibraryGUID(const xReconstruction& workflow, const QString& guid);
