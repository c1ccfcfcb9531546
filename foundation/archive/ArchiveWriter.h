#pragma once

#include <QFileInfo>
#include <QSaveFile>
#include <memory>

#include "foundation/archive/ArchiveUtil.h"
#include "foundation/archive/Utf8Locale.h"

struct archive;

namespace ArchiveUtil {

/// One archive being written. It takes the place of an older file only with `Close`.
class ArchiveWriter {
public:
    ArchiveWriter(ArchiveType type, const std::string& path);

    bool IsOpen() const { return m_open; }
    /// A file or a folder entry. `written` hears the size of each part of the content. False when the
    /// file can't be read whole or the archive can't be written.
    bool Add(const QFileInfo& info, const QString& name, const std::function<void(qint64)>& written = {});
    bool Close();

private:
    const Utf8Locale m_locale;
    QSaveFile m_file;
    std::unique_ptr<archive, int (*)(archive*)> m_archive;
    bool m_open = false;
};

}  // namespace ArchiveUtil
