#pragma once

#include <QSize>
#include <QString>
#include <string>

/// Lengths are designed for a screen of 1920 x 1080. While the screen adjustment is on, these scale
/// them to the primary screen; otherwise they return them as they are.
QSize adjustSz(QSize size);
int adjustWidth(int width);
int adjustHeight(int height);

/// Rewrites every match of `pattern`, whose first group is a number of pixels, as the plain
/// declaration "property: Npx" with the number scaled to the screen.
void replacement(QString& styleSheet, const QString& pattern, const QString& property);

template <class To, class From>
To string_cast(const From& text);

/// Latin-1 up to the first zero byte; other characters become question marks.
template <>
std::string string_cast<std::string, QString>(const QString& text);
