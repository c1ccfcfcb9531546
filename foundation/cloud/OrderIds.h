#pragma once

#include <QString>

/// Under which ids the ordering portal knows patients' projects. It compares them with those that it has stored, so
/// that their form is fixed.
namespace OrderIds {

/// How a project is called beside its patient's name, where both together have 32 characters.
QString CaseOf(const QString& project, const QString& patient);
/// Of a project of that study.
QString OfProject(const QString& study, const QString& project);
/// The same for lists: 36 characters, the same for the same text.
QString Hash(const QString& id);

}  // namespace OrderIds
