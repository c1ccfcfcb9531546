#pragma once

#include <QString>

class Report;

/// What the user chose for his reports, from one to the next.
namespace reportdefaults {

void Load(Report& report);
void Save(const Report& report);
QString Get(const QString& key);
void Set(const QString& key, const QString& value);

}  // namespace reportdefaults
