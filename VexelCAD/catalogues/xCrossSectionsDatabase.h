#pragma once

#include <QImage>
#include <QStringList>
#include <functional>
#include <vector>

#include "VexelCAD/catalogues/xParametricCrossSection.h"

/// Cross-sections by their names, in a folder with a description and a small project for each. After a failure the
/// folder and the list are as they were; nothing is written into a damaged library.
class xCrossSectionsDatabase {
public:
    struct Entry {
        QString name, file;  ///< of its project
        QImage thumbnail;
    };

    explicit xCrossSectionsDatabase(QString folder) : m_folder(std::move(folder)) {}
    /// Where the user's own are, those for connectors of bridges that came with the program, and libraries that were
    /// downloaded, each in a folder below.
    static QString OwnFolder();
    static QString ConnectorFolder();
    static QString CloudFolder();

    /// The folders below that hold a library.
    QStringList GetLibraries() const;
    /// No description is an empty library; a damaged one is a failure.
    Status LoadDatabase();
    const std::vector<Entry>& GetCrossSections() const { return m_entries; }
    bool ExistsCrossSection(const QString& name) const { return Find(name) != m_entries.end(); }
    Result<xParametricCrossSection> GetCrossSection(const QString& name) const;

    /// These fail with BadInput when there is no name, or another one has it.
    Status AddCrossSection(const QString& name, const xParametricCrossSection& section);
    Status RenameCrossSection(const QString& name, const QString& newName);
    Status ReplaceCrossSection(const QString& name, const xParametricCrossSection& section);
    Status RemoveCrossSection(const QString& name);

private:
    using Entries = std::vector<Entry>;

    Entries::const_iterator Find(const QString& name) const;
    Status NeedLoaded() { return m_isLoaded ? Status() : LoadDatabase(); }
    Status Check(const QString& name);
    Result<Entry> Write(const QString& name, const xParametricCrossSection& section) const;
    /// Writes the description, and takes the entries over.
    Status Save(Entries entries);

    QString m_folder;
    Entries m_entries;
    bool m_isLoaded = false;
};
