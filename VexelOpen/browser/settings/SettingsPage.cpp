/*
 * Builds the layouts and controls that the settings pages are put together from. Column lays out
 * the page itself, Group adds a heading and a grid to it, and AddRow appends a line of widgets to
 * such a grid. The widgets are made without a parent and get one when they are added to a layout
 * of the page.
 */
#include "VexelOpen/browser/settings/SettingsPage.h"

#include <QFrame>
#include <QGridLayout>
#include <QLabel>

#include "foundation/widgets/TSwitcher.h"

QVBoxLayout* SettingsPage::Column(QWidget* page) {
    auto* const column = new QVBoxLayout(page);
    column->setContentsMargins(0, adjustHeight(12), 0, 0);
    column->setSpacing(adjustHeight(10));
    return column;
}

QGridLayout* SettingsPage::Group(QVBoxLayout* page, const QString& title) {
    auto* const head = new QFrame;
    head->setProperty("groupHeaderFrame", true);
    auto* const row = new QHBoxLayout(head);
    row->setContentsMargins(0, adjustHeight(4), 0, adjustHeight(4));
    row->addWidget(new QLabel(title));
    page->addWidget(head);
    auto* const grid = new QGridLayout;
    grid->setHorizontalSpacing(adjustWidth(12));
    grid->setVerticalSpacing(adjustHeight(10));
    grid->setColumnStretch(0, 1);
    page->addLayout(grid);
    return grid;
}

TSwitcher* SettingsPage::Switch(const char* name, const QString& text, bool isOn) {
    auto* const control = Named(new TSwitcher, name);
    control->setText(text);
    // Set before a caller can connect to the switch, so showing the stored state isn't taken for a
    // change by the user.
    control->setChecked(isOn);
    return control;
}

QLabel* SettingsPage::Path(const char* name) {
    auto* const label = Named(new QLabel, name);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setWordWrap(true);
    return label;
}

void SettingsPage::AddRow(QGridLayout* grid, const QList<QWidget*>& widgets) {
    auto* const row = new QHBoxLayout;
    row->setSpacing(adjustWidth(12));
    for (QWidget* const widget : widgets) row->addWidget(widget);
    row->addStretch();
    // rowCount is the row after the last one, so rows follow in the order of the calls.
    grid->addLayout(row, grid->rowCount(), 0, 1, 2);
}
