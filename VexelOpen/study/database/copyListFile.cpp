/*
 * Makes the copy under a temporary name, as a hard link or, where that fails, as a flushed copy of
 * the contents, and then renames it, so that the final name never stands for half a file.
 */
#include "VexelOpen/study/database/copyListFile.h"

#include <filesystem>

#include "platform/flush.h"

Status copyListFile(const QString& list, const QString& copy) {
    const std::filesystem::path from = list.toStdString(), to = copy.toStdString();
    const std::filesystem::path temporary = to.string() + ".new";
    std::error_code error;
    // A leftover would make both the link and the copy fail, as neither replaces a file.
    std::filesystem::remove(temporary, error);
    std::filesystem::create_hard_link(from, temporary, error);
    if (error) {
        std::filesystem::copy_file(from, temporary, error);
        if (!error && !platform::Flush(temporary)) error = std::make_error_code(std::errc::io_error);
    }
    if (!error) std::filesystem::rename(temporary, to, error);
    if (error) return Fail(Failure::Kind::Io, ("The backup " + copy + " can't be written.").toStdString());
    return {};
}
