#pragma once

#include <QString>
#include <QStringList>

/// "Slot Guide (Mandible)", or with " 2" and so on while others have that name. What an earlier bone had added to the
/// name goes. `bones`: all names that may have done so.
QString NameAfterBone(const QString& name, const QString& bone, const QStringList& bones, const QStringList& taken);
