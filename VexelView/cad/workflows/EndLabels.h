#pragma once

#include <QString>

/// What the buttons say that lead out of a step, by the name of its workflow's element.
namespace EndLabels {

/// Of the button that leads back from a step.
void RegisterBack(const QString& element, int step, const QString& label);
QString GetBack(const QString& element, int step);

/// Of the button that ends a workflow.
void Register(const QString& element, const QString& label);
/// The usual one for workflows that have none of their own.
QString Get(const QString& element);

}  // namespace EndLabels
