#pragma once

#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"

/// Asks for a name, again when `keep(name)` refuses it as BadInput, and tells why. Empty when nothing was kept.
template <class Keep>
QString KeepNamed(QString name, QWidget* parent, Keep&& keep) {
    for (Status done = Cancelled(); !done;) {
        bool accepted = false;
        name = GetInputText(parent, QObject::tr("Saving"), QObject::tr("Name:"), QLineEdit::Normal, name, &accepted);
        if (!accepted) return {};
        done = keep(name);
        if (!Succeeded(done, QObject::tr("Error"), parent) && done.error().kind != Failure::Kind::BadInput) return {};
    }
    return name;
}
