#pragma once

class QString;

namespace xFileUtils {

/// Takes a library's folder out of every list at once. What can't be deleted stays in a hidden one beside it. False: it
/// is as it was.
bool RemoveFolder(const QString& folder);

}  // namespace xFileUtils
