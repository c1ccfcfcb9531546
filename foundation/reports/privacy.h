#pragma once

#include <QString>

/// The text without paths, passwords, tokens, addresses, persons' names as DICOM writes them, and the
/// words hidden with HideInReports. Everything that may leave the computer goes through here.
QString WithoutPrivateParts(QString text);

/// For the names and numbers of each patient that is opened, until the program ends.
void HideInReports(const QString& words);
