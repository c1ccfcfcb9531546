#pragma once

#include <QPushButton>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

class QGridLayout;
class QLabel;
class QVBoxLayout;
class TSwitcher;

/// What the pages of the browser's settings are made of: groups, each a heading over a grid.
namespace SettingsPage {

QVBoxLayout* Column(QWidget* page);
QGridLayout* Group(QVBoxLayout* page, const QString& title);
TSwitcher* Switch(const char* name, const QString& text, bool isOn);
/// A text that can be copied and wraps when it is long.
QLabel* Path(const char* name);
/// These at the left of one row.
void AddRow(QGridLayout* grid, const QList<QWidget*>& widgets);

template <class Context, class Slot>
QPushButton* Button(const char* name, const QString& text, const Context* context, Slot slot) {
    auto* const button = Named(new QPushButton(text), name);
    button->setAutoDefault(false);
    button->setMinimumWidth(adjustWidth(120));
    QObject::connect(button, &QPushButton::clicked, context, slot);
    return button;
}

}  // namespace SettingsPage
