#pragma once

#include <QList>
#include <QString>
#include <QStringList>

/// What users of version 5.4.2 have made for themselves lies in a folder of its own, beside that of this version.
namespace UserDataMigration {

/// Asks once whether it should be taken over, and does so. Before the first window, with the settings open.
void runIfNeeded();

struct Item {
    QString source;  ///< a file or a folder
    QString target;  ///< within the new folder
};
/// Empty without such a folder.
QString FindOldFolder(const QString& home, const QString& vendor);
QList<Item> FindItems(const QString& old);
/// The targets that couldn't be written; they are as they were. What is there already stays, unless `replace`.
QStringList Copy(const QList<Item>& items, const QString& home, bool replace);

}  // namespace UserDataMigration
