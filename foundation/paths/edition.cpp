/*
 * Finds the edition's id in the settings that ship with the program or in the user's, and derives
 * the folder and company names from it.
 */
#include "foundation/paths/edition.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QSettings>

#include "foundation/paths/folders.h"
#include "foundation/settings/xIni.h"

namespace {

struct Edition {
    const char* id;
    const char* folder;
};
constexpr Edition editions[] = {{"quvero", "Quvero_CORVANTIS"}};

/// Empty when the program was installed without settings.
std::optional<QString> InstalledVendor(const char* fallback) {
    const QString file = getInstalledSettingsFile();
    if (!QFileInfo::exists(file)) return {};
    // A file without the key gives the fallback, so an empty result means just that the file is
    // missing.
    return QSettings(file, QSettings::IniFormat).value("MainSettings/VendorID", fallback).toString();
}

}  // namespace

QString getInstalledSettingsFile() {
    // Relative to the executable, so the working directory does not matter.
    return QCoreApplication::applicationDirPath() + "/../Resources/userdata/options.ini";
}

QString getVendorId() {
    const auto installed = InstalledVendor("undefined");
    return installed ? *installed : ReadStringSetting("MainSettings", "VendorID", "undefined");
}

QString getEditionFolder() {
    // Without an installed file the first table entry applies. A file without the key gives
    // "unknown", which matches no entry and leads to an empty name.
    const QString id = InstalledVendor("unknown").value_or("quvero").toLower();
    for (const Edition& edition : editions)
        if (id == edition.id) return edition.folder;
    return {};
}

QString GetVersionInfoCompanyString() {
    const QSettings user(getUserTempDir() + "options.ini", QSettings::IniFormat);
    // A missing file or key reads as an empty text, which gets the default word below.
    const QString vendor = user.value("MainSettings/VendorID").toString();
    return vendor.isEmpty() || vendor == "quvero" ? "Corvantis" : vendor;
}
