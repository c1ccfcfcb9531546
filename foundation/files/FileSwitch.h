#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "foundation/Result.h"

/// Replaces several files and folders together: afterwards all are new or all are old, also when the program or the
/// computer stops at any moment in between. What isn't committed leaves no trace.
class FileSwitch {
public:
    /// `name` belongs to this group of files; two switches of one name mustn't run at the same time.
    static Result<FileSwitch> Begin(const std::filesystem::path& folder, const std::string& name);
    FileSwitch(FileSwitch&& other) noexcept : m_prepared(std::exchange(other.m_prepared, {})) {}
    FileSwitch& operator=(FileSwitch&&) = delete;
    ~FileSwitch();

    /// Write the new files in here, under the names that they will have.
    const std::filesystem::path& Folder() const { return m_prepared; }
    /// This file or folder, if it exists, disappears together with the old ones.
    void Remove(const std::string& file) { m_removed.push_back(file); }
    /// After a failure the old files are in place.
    Status Commit();

    /// Ends a switch that was interrupted after its commit. Whoever reads the files calls it first. After a failure
    /// some files may be new and others old.
    static Status Recover(const std::filesystem::path& folder, const std::string& name);
    /// All that were interrupted in the folder.
    static Status RecoverAll(const std::filesystem::path& folder);
    /// Whether this entry of a folder is such a switch.
    static bool IsCommitted(const std::filesystem::path& path);

    /// Removes what a crash left of switches that weren't committed. None may be in progress in the folder.
    static void CleanUp(const std::filesystem::path& folder);

    /// Asks `mayWrite` before anything below this folder is switched. While it says no, another program works there, to
    /// which interrupted switches are left too. An empty function ends that.
    static void Guard(const std::filesystem::path& folder, std::function<bool()> mayWrite);

private:
    explicit FileSwitch(std::filesystem::path prepared) : m_prepared(std::move(prepared)) {}

    std::filesystem::path m_prepared;
    std::vector<std::string> m_removed;
};
