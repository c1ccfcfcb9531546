#pragma once

#include <QStringList>

#include "foundation/Result.h"

class Report;

/// Templates of reports, as files in the user's folder. Names are those of the files.
namespace templatestore {

/// The user's own, or the one that the program offers while he has none.
QStringList Names();
/// A file can have this name.
bool IsName(const QString& name);
QString PathOf(const QString& name);
Status Save(const Report& report, const QString& name);
/// Gives the report the template's pages.
Status Load(Report& report, const QString& name);
Status Copy(const QString& from, const QString& to);
Status Delete(const QString& name);

}  // namespace templatestore
