#pragma once

#include <QString>

/// What the button says that ends a workflow, by the name of its element.
namespace EndLabels {

void Register(const QString& element, const QString& label);
/// The usual one for workflows that have none of their own.
QString Get(const QString& element);

}  // namespace EndLabels
