#pragma once

#include <QString>
#include <cstdint>
#include <optional>
#include <string>

struct SemVerVersion {
    std::int32_t major = 0;
    std::int32_t minor = 0;
    std::int32_t patch = 0;
    std::int32_t preReleaseNumber = 0;  ///< -1 when it can't be read
    std::int32_t preReleaseKind = 2;    ///< 0 "n", 1 "rc", 2 none, 3 "r" with "n", 4 "r" with "rc", 5 "r"
    QString preRelease;
    QString preReleaseExtra;
    std::int64_t orderValue = 0;  ///< the greater, the newer
};

/// Versions such as 6.0.0, 6.1.0-rc2 or 6.0.0-r4-n1.
namespace SemanticVersion {

/// Nothing when the text doesn't start with three numbers.
std::optional<SemVerVersion> parseSemVer(const std::string& text);
QString semVerToString(const SemVerVersion& version);

}  // namespace SemanticVersion
