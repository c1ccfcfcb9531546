#pragma once

#include <QString>
#include <vector>

/// The suffixes, without a leading dot, of all files that can belong to one saved project.
namespace ProjectFileSuffixes {

const std::vector<QString>& GetCoreProjectFileSuffixes();
const std::vector<QString>& GetDocumentProjectFileSuffixes();
/// One project file for each CAD workflow; the binary file of entry i is entry i of the next list.
const std::vector<QString>& GetCadProjectFileSuffixes();
const std::vector<QString>& GetCadBinaryFileSuffixes();
const std::vector<QString>& GetJsonProjectFileSuffixes();
const std::vector<QString>& GetJsonProjectDataSuffixes();
/// Everything that a saved project may consist of, each suffix once.
const std::vector<QString>& GetAllProjectSaveFileSuffixes();

}  // namespace ProjectFileSuffixes
