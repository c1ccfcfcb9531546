#pragma once

#include <QStringList>

#include "foundation/Result.h"

/// Copies of surfaces, with what belongs to them, under names that tell the planner what they show:
/// "[Anatomy]lower.stl".
Result<QStringList> NameByKind(const QStringList& meshes, const QString& kind, const QString& folder);
/// The surfaces of a patient that are named so.
QStringList FindByKind(const QString& kind, const QString& folder);
