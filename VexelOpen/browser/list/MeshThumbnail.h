#pragma once

#include <QImage>

/// The small picture beside a mesh file, which is drawn and saved there when it is missing. Null for a file that can't
/// be read, and without a planner. Takes a while with a large scan; any thread may call it.
QImage MeshThumbnail(const QString& mesh);
