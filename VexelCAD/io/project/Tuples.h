#pragma once

#include <QDomDocument>

class vtkDataArray;
class xLoadProject;
class xSaveProject;

namespace xSerializeLibrary {

/// What belongs to the points of a mesh and its own block lacks, such as their colours.
void WriteTuples(QDomDocument& document, QDomElement& parent, const QString& name, vtkDataArray* values,
                 xSaveProject& project);
/// `values` has the type that was stored, and stays as it is when there were none. False when they are damaged.
bool ReadTuples(const QDomElement& element, vtkDataArray* values, xLoadProject& project);

}  // namespace xSerializeLibrary
