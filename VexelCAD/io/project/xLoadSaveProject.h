#pragma once

#include <QString>
#include <optional>
#include <vector>

#include "VexelCAD/io/project/TMode.h"
#include "foundation/Result.h"

/// The two files of a CAD project: the description, which is XML, and the blocks with its bulky data. They lie side by
/// side in a folder, change together, and have extensions by mode, so that one name can hold a project for each mode.
class xLoadSaveProject {
public:
    xLoadSaveProject(const QString& folder, const QString& name, const TMode& mode);
    virtual ~xLoadSaveProject() = default;

    /// With a stem such as "db" the files end in .dbpr and .dbbd, whatever the mode. Empty: by mode again.
    void SetExtension(const QString& stem) { m_stem = stem; }

    static QString GetModeProjectExtension(TMode mode);
    static QString GetModeBinaryExtension(TMode mode);
    QString GetProjectExtension(TMode mode) const;
    QString GetBinaryExtension(TMode mode) const;

    QString GetProjectFileName(const QString& folder, const QString& name, const TMode& mode) const;
    QString GetProjectFileName(const QString& name, const TMode& mode) const;
    QString GetProjectFileName() const;
    QString GetBinaryFileName(const QString& folder, const QString& name, const TMode& mode) const;
    QString GetBinaryFileName(const QString& name, const TMode& mode) const;
    QString GetBinaryFileName() const;

    /// True when the project had both files and both are gone now.
    bool Delete() const;
    bool Exists() const;

    /// These three visit the projects of all modes that have this name. Each pair is replaced whole; on a failure the
    /// target keeps what it had, and the visit ends.
    /// The old name stays in place beside the new one.
    Status Rename(const QString& newName) const;
    /// All modes but the excluded. `compress` is the form that the copied blocks get. A copy under the same name, also
    /// into another folder, needs `force`.
    Status Copy(const QString& folder, const QString& name, const std::vector<TMode>& excluded, bool compress,
                bool force) const;
    Status CopyModeOnly(const QString& folder, const QString& name, const std::vector<TMode>& only, bool compress,
                        bool force) const;

protected:
    const QString& Folder() const { return m_folder; }
    const QString& Name() const { return m_name; }
    /// The name under which both files are switched.
    std::string SwitchName() const { return SwitchName(m_name, m_mode); }
    std::string SwitchName(const QString& name, TMode mode) const;

private:
    QString m_folder;
    std::optional<QString> m_stem;
    QString m_name;
    TMode m_mode;

    Status CopyPair(const QString& folder, const QString& name, TMode mode, std::optional<bool> compress) const;
};
