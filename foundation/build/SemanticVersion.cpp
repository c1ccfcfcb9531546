/*
 * Parses a version into numbers and packs them into one integer, so that two versions can be
 * compared by orderValue alone. The text is cut at its hyphens: the first part has to be three
 * numbers, the next two describe the pre-release.
 */
#include "foundation/build/SemanticVersion.h"

#include <QStringList>

namespace {

/// The number behind the first `mark`, or `failed`.
int NumberBehind(const QString& text, const char* mark, int failed = -1) {
    bool ok = false;
    // value(1) is empty when the mark is missing, so toInt fails and `failed` is returned; "rc2"
    // gives 2.
    const int number = text.split(mark).value(1).toInt(&ok);
    return ok ? number : failed;
}

void ReadPreRelease(SemVerVersion& version) {
    const QString& text = version.preRelease;
    const QString& extra = version.preReleaseExtra;
    if (text.contains("rc")) {
        version.preReleaseKind = 1;
        version.preReleaseNumber = NumberBehind(text, "rc");
    }
    if (text.contains('n')) {
        version.preReleaseKind = 0;
        version.preReleaseNumber = NumberBehind(text, "n");
    }
    // The letter r is also part of "rc", which is already handled above.
    if (!text.contains('r') || text.contains("rc")) return;

    const char* mark = extra.contains("rc") ? "rc" : extra.contains('n') ? "n" : nullptr;
    version.preReleaseKind = !mark ? 5 : *mark == 'r' ? 4 : 3;
    // Before an "n" or "rc" the revision may lack a number and counts as 0: r-n3 gives 3, but a
    // bare r gives -1. r4-n1 gives 40001.
    const int revision = NumberBehind(text, "r", mark ? 0 : -1);
    const int number = mark ? NumberBehind(extra, mark) : 0;
    version.preReleaseNumber = revision < 0 || number < 0 ? -1 : revision * 10000 + number;
}

}  // namespace

std::optional<SemVerVersion> SemanticVersion::parseSemVer(const std::string& text) {
    const QStringList parts = QString::fromStdString(text).split('-');
    const QStringList numbers = parts[0].split('.');
    if (numbers.size() != 3) return {};
    SemVerVersion version;
    std::int32_t* const fields[] = {&version.major, &version.minor, &version.patch};
    for (int i = 0; i < 3; ++i) {
        bool ok = false;
        *fields[i] = numbers[i].toInt(&ok);
        if (!ok) return {};
    }
    // Missing parts are empty and leave kind 2, the plain release.
    version.preRelease = parts.value(1);
    version.preReleaseExtra = parts.value(2);
    ReadPreRelease(version);
    // 6.1.0-rc2 gives 60100001002, below 60100002000 for 6.1.0. The order holds while minor is
    // below 100, patch and the pre-release number below 1000 and the revision below 10.
    version.orderValue = version.major * 10'000'000'000 + version.minor * 100'000'000LL + version.patch * 100'000LL +
                         version.preReleaseKind * 1000LL + version.preReleaseNumber;
    return version;
}

QString SemanticVersion::semVerToString(const SemVerVersion& version) {
    return QString("%1.%2.%3").arg(version.major).arg(version.minor).arg(version.patch);
}
