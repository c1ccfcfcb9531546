#pragma once

#include <QString>
#include <optional>

class QCoreApplication;

/// The application as the CAD module sees it.
namespace application::externs {

QString applicationDirPath();
/// The active window's title; nothing when no window is active.
std::optional<QString> windowTitle();
QCoreApplication* instance();

}  // namespace application::externs
