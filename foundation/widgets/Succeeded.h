#pragma once

#include "foundation/Result.h"
#include "foundation/widgets/xError.h"

/// Whether it went well. If not, the user is told why; a cancel needs no words.
template <class T>
bool Succeeded(const Result<T>& done, const QString& title, QWidget* parent) {
    if (!done && done.error().kind != Failure::Kind::Cancelled)
        xError::ShowError(QString::fromStdString(done.error().text), title, false, parent);
    return done.has_value();
}
