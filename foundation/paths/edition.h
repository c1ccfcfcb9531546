#pragma once

#include <QString>

/// The edition this program was built as.
namespace VendorInfo {
inline constexpr char VENDOR_ID[] = "quvero";
}

/// The edition's id from the settings that ship with the program, else from the user's.
QString getVendorId();

/// The name of the edition's folder below the user's configuration; empty for an unknown edition.
QString getEditionFolder();

/// The company word that project files carry.
QString GetVersionInfoCompanyString();

/// The settings file that ships with the program.
QString getInstalledSettingsFile();
