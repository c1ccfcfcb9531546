#pragma once

#include <QStringList>
#include <vector>

#include "VexelCAD/io/teeth/xTeethLibrary.h"

/// The teeth libraries of this installation.
class xTeethDatabase {
public:
    /// Each subfolder with a readable description is a library. Of several with one GUID the first counts.
    explicit xTeethDatabase(const QStringList& folders);
    /// Those that came with the program, those of the cloud, and the user's own.
    static QStringList Folders();

    const std::vector<xTeethLibrary>& GetTeethLibraries() const { return m_libraries; }
    /// By its GUID or, in any case, by its name; null when there is none.
    const xTeethLibrary* GetTeethLibrary(const QString& key, bool byName) const;
    /// From which teeth come when nobody chooses: the one of a replay, the one that the settings name, or else the
    /// generic one. Null when none is installed. A borrowed one comes before the settings, unless it isn't asked for.
    const xTeethLibrary* GetUsualLibrary(bool orBorrowed = true) const;

    /// The user's usual one from now on, by its name.
    static void Choose(const QString& name);
    /// Comes before it while an older design is open that was made with this one; empty: none. The user's choice stays
    /// as it is for other patients.
    static void Borrow(const QString& name);
    /// The name of the one that counts now; it may be missing.
    static QString GetWanted();

    /// Recordings bring the library along that they were made with: its folder counts before all others until another
    /// one is named, or none.
    static void SetReplayFolder(const QString& folder);

    /// Keeps a library among the user's own, in place of one with the same name or GUID. What was there goes only once
    /// the new one is whole.
    static Status AddTeethLibrary(xTeethLibrary& library, const teeth::ToothSource& find);
    /// Both only for the user's own. A name that another library has is refused.
    static Status RenameTeethLibrary(xTeethLibrary library, const QString& name);
    static Status RemoveTeethLibrary(const xTeethLibrary& library);
    /// Whether the user made it.
    static bool IsOwn(const xTeethLibrary& library);
    /// A tooth of that library or, without a GUID, of the one that the settings name. It stays in memory.
    static Result<std::shared_ptr<const teeth::LibraryTooth>> FindTooth(const QString& guid, int number);

    /// From now on workflows take their teeth from the library that the settings name. Nothing is read before the first
    /// tooth is needed.
    static void ServeWorkflows();

private:
    std::vector<xTeethLibrary> m_libraries;
};
