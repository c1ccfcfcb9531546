#pragma once

#include <QString>

#include "foundation/Result.h"

class QWidget;

/// Sleeves and tools for models, those of the program and the user's own, as one file for other computers.
namespace guidetools {

Status Save(const QString& archive);
/// The present ones are replaced as far as the archive has others. Without any it is refused.
Status Load(const QString& archive);

/// The same, with the user's answers.
void Export(QWidget* parent);
bool Import(QWidget* parent);

}  // namespace guidetools
