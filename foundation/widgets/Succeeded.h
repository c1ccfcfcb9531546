#pragma once

#include "foundation/Result.h"
#include "foundation/widgets/xError.h"

/// Whether it went well. If not, the user is told why; a cancel needs no words. Without a title it is a "Warning".
template <class T>
bool Succeeded(const Result<T>& done, const QString& title = {}, QWidget* parent = frmmainform) {
    if (!done && done.error().kind != Failure::Kind::Cancelled)
        xError::ShowError(QString::fromStdString(done.error().text), title, false, parent);
    return done.has_value();
}
