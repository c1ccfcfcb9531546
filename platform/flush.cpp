#include "platform/flush.h"

#include <cerrno>

#include <fcntl.h>
#include <unistd.h>

bool platform::Flush(const std::filesystem::path& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    // Some network drives can't; then there is nothing more to do.
    const bool flushed = fsync(file) == 0 || errno == EINVAL || errno == ENOTSUP;
    close(file);
    return flushed;
}
