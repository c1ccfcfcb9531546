#pragma once

#include <QString>
#include <optional>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class QWidget;
class xMeshLabel;

/// Planes of the project against which the user judges movements. Only they show them.
namespace referenceplanes {

/// In the order in which they were made.
std::vector<xMeshLabel*> Find();
void Show(bool on);
/// One that none has yet; nothing when he cancels.
std::optional<QString> AskForName(QWidget* parent);
/// Through these places. Tells why not.
void Add(const QString& name, const std::vector<ml::vec3d>& places);
void DuplicateLast();
void RemoveLast();
void RemoveAll();

}  // namespace referenceplanes
