#pragma once

// For the layers that have widgets; this library doesn't link them.
#include <QWidget>

#include "foundation/settings/xIni.h"

namespace QtUtil {

// Where a pop-up under a widget begins, on the screen.
inline QPoint getWidgetLeftPos(const QWidget* widget) {
    return widget->mapToGlobal({0, widget->height() - 1});
}
inline QPoint getWidgetCenterPos(const QWidget* widget) {
    return widget->mapToGlobal({(widget->width() - 1) / 2, widget->height() - 1});
}
inline QPoint getWidgetRightPos(const QWidget* widget) {
    return widget->mapToGlobal({widget->width() - 1, widget->height() - 1});
}

}  // namespace QtUtil

/// Remembers a window's place in the settings, under its title.
inline void SaveFormPosition(QWidget* window) {
    WriteIntegerSetting(window->windowTitle(), "Left", window->x());
    WriteIntegerSetting(window->windowTitle(), "Top", window->y());
}

/// Moves a window to where it was, if that is known.
inline void LoadFormPosition(QWidget* window) {
    constexpr int unknown = -1000;
    const int left = ReadIntegerSetting(window->windowTitle(), "Left", unknown);
    if (left != unknown) window->move(left, ReadIntegerSetting(window->windowTitle(), "Top", 0));
}
