#pragma once

#include <QString>
#include <optional>

class QToolButton;

/// The style sheet of this name with its sizes scaled to the screen and its placeholders replaced by
/// the colours of the active scheme. A vendor's own file wins over the general one.
std::optional<QString> LoadStyleSheet(const QString& fileName);

/// Applies it to a widget or to the application. False, with the look unchanged, when it can't be read.
template <class Target>
bool setFileStylesheet(const QString& fileName, Target* target) {
    const std::optional<QString> text = LoadStyleSheet(fileName);
    if (text) target->setStyleSheet(*text);
    return text.has_value();
}

/// Fixes the height of a main button.
void changeStyleSheet(QToolButton* button, int height);
