#pragma once

#include <QToolButton>

#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

/// Uses a button of the window by its name, and waits for what it starts.
inline void Press(TMainForm& form, const char* button) {
    auto* const found = form.findChild<QToolButton*>(button);
    ASSERT_TRUE(found && found->isEnabled()) << button;
    found->click();
    kit::Settle(20000);
}

inline void Open(TMainForm& form, TabWidgetTab tab) {
    form.MainTabWidget->getTabButton(tab)->click();
    kit::Settle(20000);
}
