#pragma once

#include <QStringList>

class VexelOpen;

/// What the program was started for.
class CommandLine {
public:
    explicit CommandLine(const QStringList& arguments);

    /// Writes what the arguments say into the settings. What an earlier start left there is cleared.
    void StoreSettings() const;

    /// Something is to be opened in the planner; the browser stays out of sight and the program ends with it.
    bool IsOpening() const { return m_kind != Kind::None; }
    /// Opens it and returns when the planner has closed.
    void Open(VexelOpen& browser) const;

    /// Files and folders to import before the browser is used.
    QStringList imports;

private:
    enum class Kind { None, Project, Mesh, Folder } m_kind = Kind::None;
    QString m_source;
    QString m_output;
    QString m_fileList;
    bool m_isDoubleScan = false;
    QString m_inputFolder, m_outputFolder, m_printSettings, m_printProgram;
};
