#pragma once

#include <QString>

/// Begins the name of a study's folder while the study is deleted. What is left under such a name goes at the next
/// start.
inline constexpr char deletedPrefix[] = ".deleted-";

// Names for the patient database that are safe in any file system.

/// Letters, digits, "_" and "-" of the text, dots as "_"; the last `most` of them.
QString replaceDotsSpacesAndChop(QString text, int most);
/// A study's name in projects and on CDs.
QString setupStudyId(const QString& patientName, const QString& uid);
QString setupSeriesId(const QString& modality, const QString& description, const QString& uid);
/// At most 32 characters, with an extension of three letters kept.
QString chopFileName(QString name);
/// At most 32 characters and never empty.
QString chopName(QString name);
/// Whether an id from the lists names one folder; anything else could lead to the files of other patients.
bool isFolderName(const QString& id);
