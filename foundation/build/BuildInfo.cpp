/*
 * Answers questions about the build from macros that are fixed at compile time. The version
 * getters all start from the tag: it is parsed as a semantic version, and a fallback text stands
 * in when that fails.
 */
#include "foundation/build/BuildInfo.h"

#include <QDate>
#include <QLocale>

namespace {
// An empty configured value falls back to the moment this source was compiled.
QString Given(const char* configured, const char* compiled) {
    return *configured ? configured : compiled;
}
}  // namespace

std::string getInteralTag() {
    return QUVERO_TAG;
}
QString getQVBuildType() {
    return QUVERO_BUILD_TYPE;
}
QString getQVPresetName() {
    return QUVERO_PRESET;
}
bool getProductionBuild() {
    return QUVERO_PRODUCTION;
}

std::string BuildInfo::getFullVersion() {
    return getInteralTag();
}
std::string BuildInfo::getBranch() {
    return QUVERO_BRANCH;
}
std::string BuildInfo::getCommitId() {
    return QUVERO_COMMIT;
}
std::string BuildInfo::getBuildId() {
    return QUVERO_BUILD_ID;
}

std::string BuildInfo::getTag() {
    // Any suffix is dropped here: 6.1.0-rc2 becomes 6.1.0, while getFullVersion keeps it.
    const auto version = getSemVerVersion();
    return version ? SemanticVersion::semVerToString(*version).toStdString() : "undefined";
}

std::string BuildInfo::getVersion() {
    const std::string tag = getTag();
    // Relies on the exact fallback text of getTag; change both together.
    return tag == "undefined" ? "6.development(" + getCommitId() + ")" : tag;
}

std::optional<SemVerVersion> BuildInfo::getSemVerVersion() {
    return SemanticVersion::parseSemVer(getInteralTag());
}

QString BuildInfo::getBuildDate() {
    return Given(QUVERO_BUILD_DATE, __DATE__);
}
QString BuildInfo::getBuildTime() {
    return Given(QUVERO_BUILD_TIME, __TIME__);
}

QString BuildInfo::getQVBuildDate() {
    // The compiler pads days below 10 with a second space, which simplified() removes. The C
    // locale reads the English month names whatever the user's language; a text that doesn't match
    // gives an empty string.
    return QLocale::c().toDate(getBuildDate().simplified(), "MMM d yyyy").toString("yyyyMMdd");
}

QString BuildInfo::getQVBuildDateTime() {
    return getQVBuildDate() + ' ' + getBuildTime();
}
