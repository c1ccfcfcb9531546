#pragma once

#include <QString>
#include <optional>
#include <string>

#include "foundation/build/SemanticVersion.h"

/// Which build of the program this is. The build's configuration sets the values.
namespace BuildInfo {

std::string getFullVersion();
std::string getBranch();
std::string getCommitId();
std::string getBuildId();
/// The three numbers of the version, or "undefined".
std::string getTag();
std::string getVersion();
std::optional<SemVerVersion> getSemVerVersion();
QString getBuildDate();
QString getBuildTime();
/// The date as yyyyMMdd.
QString getQVBuildDate();
QString getQVBuildDateTime();

}  // namespace BuildInfo

std::string getInteralTag();
QString getQVBuildType();
QString getQVPresetName();
bool getProductionBuild();
