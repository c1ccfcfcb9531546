#pragma once

#include <QString>
#include <QStringList>

namespace platform {

/// The scheme of the links by which a web page opens a project in this program.
inline constexpr char deepLinkScheme[] = "qv-quvero";

/// Makes the desktop start this program, with the link as its argument, for links of that scheme.
/// False when the entry can't be written.
bool RegisterDeepLinks(const QString& program);

/// Whether an argument is such a link, of this or another edition.
bool IsDeepLink(const QString& argument);
/// The arguments as a log may show them: links carry a login token, so they are cut after the host.
QStringList WithoutSecrets(QStringList arguments);

}  // namespace platform
