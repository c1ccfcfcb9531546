#pragma once

class QString;

namespace platform {

/// Shows a file or folder, selected, in the desktop's file manager. False when there is none.
bool RevealInFileManager(const QString& path);

}  // namespace platform
