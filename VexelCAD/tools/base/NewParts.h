#pragma once

#include <QString>

class xMeshLabel;
class xPolyData;
class xVisualObject;

/// Adds a mesh to the document as an object that looks like `source`, stands where it does and is named after it. The
/// mesh is in its frame. Records into the open step of the history, and selects the new object too.
xMeshLabel* AddPart(const xMeshLabel* source, xPolyData* mesh, const QString& suffix);
/// Names an object that isn't in the document yet after another one, with a number when that name is taken.
void NameAfter(xVisualObject& part, const xVisualObject& source, const QString& suffix);
