#pragma once

#include <QString>
#include <vector>

#include "VexelOpen/study/DatabaseChange.h"
#include "foundation/Result.h"

class DatabaseList;

/// The file of one patient list: fields that it declares, then one element a row.
namespace ListFile {

/// Lists that all studies share. Images are listed for each study apart.
inline constexpr DatabaseListId shared[] = {DatabaseListId::Series, DatabaseListId::Studies, DatabaseListId::Doctors};

QString Name(DatabaseListId list);

/// Reads the whole file or fails, with the list empty.
Status Read(const QString& folder, DatabaseListId id, DatabaseList& list);
/// Replaces the file when the new one is complete on the disk.
Status Write(const QString& folder, DatabaseListId id, const DatabaseList& list);

/// The text as a list file can hold it.
QString Clean(const QString& text);

}  // namespace ListFile
