/*
 * Keeps the scaling switch in the settings of the current context; without a context, reading
 * gives null and setting does nothing.
 */
#include "foundation/settings/adjustment.h"

#include <QGuiApplication>
#include <QScreen>

#include "foundation/settings/Settings.h"

int* qv::internals::ScreenAdjustment() {
    Context* context = Context::Current();
    return context && context->settings().adjustment ? &*context->settings().adjustment : nullptr;
}

void setAdjustment(int mode) {
    Context* context = Context::Current();
    if (!context) return;
    if (mode == 1) {
        const QScreen* screen = QGuiApplication::primaryScreen();
        // A height of 1620 gives 1.5 and stores 1; 1440 gives 1.33 and stores 0, as does a missing
        // screen.
        mode = screen && screen->geometry().height() / 1080.0 >= 1.5;
    }
    context->settings().adjustment = mode;
}
