#pragma once

#include <QPair>
#include <QString>
#include <QVector>

#include "foundation/Result.h"

/// Files and folders of a database that change their names together: all or none, also when the program or the
/// computer stops halfway.
class Renames {
public:
    /// The database's folder.
    explicit Renames(QString folder) : m_folder(std::move(folder)) {}

    /// Both on the same disk, in the database or in the folder `Kept` beside it. Nothing may have the new name, unless
    /// an earlier rename takes it away.
    void Add(const QString& from, const QString& to);
    /// After a failure everything has its old name.
    Status Run() const;

    /// Ends what was interrupted. Call it before anything in the folder is read.
    static Status Finish(const QString& folder);

    /// A folder beside the database that isn't there yet, for what is replaced.
    static QString Kept(const QString& folder);

private:
    Status Carry() const;

    QString m_folder;
    QVector<QPair<QString, QString>> m_names;  ///< seen from the folder, so that the disk may be mounted elsewhere
};
