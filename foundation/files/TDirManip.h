#pragma once

#include <QString>

/// Folder trees and safe names.
struct TDirManip {
    /// Deletes a folder and what is in it. Links are removed, never followed; a hidden file stays, and
    /// its folder with it. An empty name deletes nothing.
    static void rmDir(const QString& folder);
    /// Copies all but hidden entries; files that are there already stay as they are. False when an
    /// entry couldn't be copied, the others are.
    static bool copyDir(const QString& source, const QString& target);
    /// Replaces what file names can't hold, dots included, by "_".
    static void validateFileName(QString& name);
};
