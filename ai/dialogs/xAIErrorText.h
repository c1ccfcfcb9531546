#pragma once

#include <QString>

#include "foundation/Result.h"

class QWidget;

/// What the user reads when a network couldn't do its work. The log gets the reason too, with the file that is to
/// blame.
namespace xAIErrorText {

QString GetMessage(const Failure& failure);
/// With "AI inference Error" as title when none is given.
void ShowError(const Failure& failure, QWidget* parent, const QString& title = {});

}  // namespace xAIErrorText
