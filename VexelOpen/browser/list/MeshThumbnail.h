#pragma once

#include <QImage>

/// The small picture beside a mesh file, which is drawn and saved there when it is missing. Null for a file that isn't
/// readable STL. Takes a while with a large scan; any thread may call it.
QImage MeshThumbnail(const QString& mesh);
