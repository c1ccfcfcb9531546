#pragma once

#include <QString>

class QTemporaryFile;

namespace xFileUtils {

/// An entry of an implant library names its closed supports as supports before it is enciphered. The changed copy goes
/// into `copy`, which isn't open yet, and its name is returned; any other file's own name when there is nothing to
/// change. Empty when the copy can't be written.
QString PrepareImplantLibraryXmlForEncryption(const QString& path, QTemporaryFile& copy);

}  // namespace xFileUtils
