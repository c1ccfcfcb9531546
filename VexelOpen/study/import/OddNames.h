#pragma once

#include <QStringList>
#include <memory>
#include <vector>

class QTemporaryDir;

/// Sticks and discs of older systems have file names that are no valid text, which Qt can't open. Links lead to them as
/// long as this lives.
class OddNames {
public:
    /// The path, or a link to what it means. A name that two files could have is left alone.
    QString Find(const QString& path);
    /// Links to the folder's files and folders with such names.
    QStringList In(const QString& folder);
    /// What a path below a link means, so that `Find` knows it again.
    QString Meant(QString path) const;

private:
    QString LinkTo(const std::string& target);

    std::shared_ptr<const QTemporaryDir> m_folder;
    std::vector<std::pair<QString, QString>> m_links;  ///< and where they lead
};
