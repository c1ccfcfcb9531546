#pragma once

#include <QString>

class QWidget;

/// All teeth libraries to look at, beginning with that of the GUID. The user's own can be renamed, marked and removed,
/// and made from meshes of teeth. Returns the GUID of the one that was chosen, or nothing.
QString ShowTeethLibraries(const QString& first, QWidget* parent);

/// The tooth whose number comes first in a name, such as "Crown 36", in the numbering that the user has chosen. 0:
/// none.
int FindToothIn(const QString& name);
