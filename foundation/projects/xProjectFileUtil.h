#pragma once

#include <QString>
#include <QStringList>
#include <filesystem>
#include <optional>
#include <string>

enum class ProjectFileSuffix { Mobile, StlInfo, PrInfo, Erp, Pr };

/// The names of a planning project's files. Each lies beside the others under the project's name,
/// in an older form or as JSON.
struct xProjectFileUtil {
    using Path = std::filesystem::path;

    /// The suffixes, with their dots, of all files and folders of that kind; empty for an unknown one.
    static QStringList getSuffix(ProjectFileSuffix kind, bool json);
    static QString getSuffixWithoutData(ProjectFileSuffix kind, bool json);

    // Whether the folder holds the project's file in either form.
    static bool PrExists(const Path& folder, const Path& name);
    static bool PrExists(const QString& folder, const QString& name);
    static bool PrInfoExists(const Path& folder, const Path& name);
    static bool PrInfoExists(const QString& folder, const QString& name);
    static bool StlInfoExists(const Path& folder, const Path& name);
    static bool StlInfoExists(const QString& folder, const QString& name);
    static bool MobileExists(const Path& folder, const Path& name);
    static bool MobileExists(const QString& folder, const QString& name);

    /// Whether this file, or its JSON form, exists.
    static bool PrPathExists(const Path& path);
    static bool PrPathExists(const QString& path);
    static bool MobilePathExists(const Path& path);
    static bool MobilePathExists(const QString& path);

    // Paths in the older form; GetRealPathBasedOnSuffix finds what is there.
    static Path GetPrPath(const Path& folder, const std::string& name);
    static QString GetPrPath(const QString& folder, const QString& name);
    static Path GetPrInfoPath(const Path& folder, const std::string& name);
    static QString GetPrInfoPath(const QString& folder, const QString& name);
    static Path GetStlInfoPath(const Path& folder, const std::string& name);
    static QString GetStlInfoPath(const QString& folder, const QString& name);
    static Path GetMobilePath(const Path& folder, const std::string& name);
    static QString GetMobilePath(const QString& folder, const QString& name);
    static Path GetErpPath(const Path& folder, const std::string& name);
    static QString GetErpPath(const QString& folder, const QString& name);

    static Path QStringToPath(const QString& text);
    /// The path, or its twin in the other form, whichever exists; nothing when neither does.
    static std::optional<QString> GetRealPathBasedOnSuffix(const QString& path);
    /// The file's name without the suffixes of a project.
    static QString GetProjectName(const QString& path);
    /// `name` if the folder holds that project, else the folder's only project.
    static std::optional<QString> ResolveProjectNameForOpen(const QString& folder, const QString& name);

    static bool isJsonFromDirProject(const QString& folder, const QString& name);
    static bool isJsonProject(const QString& folder, const QString&, const QString& name);
};
