#pragma once

#include <QStringList>
#include <optional>

class VexelOpen;

/// What the program was started for.
class CommandLine {
public:
    explicit CommandLine(const QStringList& arguments);

    /// Writes what the arguments say into the settings. What an earlier start left there is cleared.
    void StoreSettings() const;

    /// Something is to be opened in the planner or burnt; the browser stays out of sight and the program ends with it.
    bool IsOpening() const { return m_kind != Kind::None; }
    /// Does it and gives the program's exit code when that is done; none when there was nothing to open.
    std::optional<int> Open(VexelOpen& browser) const;

    /// Files and folders to import before the browser is used.
    QStringList imports;
    /// Folders of scanners, each behind the scanner's name.
    QList<QPair<QString, QString>> scans;
    /// From a web page; it holds a secret.
    QString link;
    /// Patients' disc to look at in place of the database.
    QString disc;
    QString language;

private:
    enum class Kind { None, Project, Mesh, Folder, Decoding, Burn, BurnToFolder } m_kind = Kind::None;
    QStringList Images() const;

    QString m_source;
    QString m_output;
    QString m_fileList;
    QString m_discFolder;
    bool m_isDoubleScan = false, m_isAlone = true;
    QString m_inputFolder, m_outputFolder, m_printSettings, m_printProgram;
};
