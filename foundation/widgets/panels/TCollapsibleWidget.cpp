/*
 * Shows and hides a content area below a header row. The state is one flag, changed through
 * setContentShowing; update then applies it to the layout, the visibility and a lone toggle
 * button, and emits the signals. The content is either a frame that addToolWidget makes at its
 * first use or, for a form, what showEvent finds among the children. As showEvent ends in update
 * as well, the signals also go out when the panel is merely shown.
 */
#include "foundation/widgets/panels/TCollapsibleWidget.h"

#include <QFrame>
#include <QStyle>
#include <QVBoxLayout>

#include "foundation/widgets/TButton.h"

namespace {

constexpr int spacing = 9;

// A style sheet rule that tests a dynamic property isn't matched again when the property changes,
// so the style has to be taken off and put on anew.
void Repolish(QWidget* widget) {
    widget->style()->unpolish(widget);
    widget->style()->polish(widget);
}

TButton* HeaderButton(const QString& text, QWidget* parent) {
    auto* const button = new TButton(parent);
    button->setProperty("collapsableWidgetHeader", true);
    button->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
    button->setText(text);
    return button;
}

}  // namespace

TCollapsibleWidget::TCollapsibleWidget(QWidget* parent) : QWidget(parent), mainLayout(new QVBoxLayout(this)) {
    mainLayout->setContentsMargins(0, 0, 0, 0);
    mainLayout->setSpacing(0);
    mainLayout->setAlignment(Qt::AlignTop);
    auto* const header = new QWidget(this);
    headerLayout = new QHBoxLayout(header);
    headerLayout->setContentsMargins(0, 0, 0, 0);
    headerLayout->setSpacing(spacing);
    mainLayout->addWidget(header);
}

void TCollapsibleWidget::setToggleWidget(TButton* button) {
    connect(button, &TButton::clicked, this, &TCollapsibleWidget::toggleContent);
    button->setCheckable(true);
    toggleButtons.push_back(button);
}

void TCollapsibleWidget::setContentWidget(QWidget* widget, bool) {
    content = widget;
    if (content) Repolish(content);
    update();
}

void TCollapsibleWidget::setHeaderText(const QString& text) {
    // The first text makes the toggle button, later ones rename it. A button that showEvent has
    // adopted counts too, so a text set after that changes the form's own button.
    if (toggleButtons.empty()) {
        TButton* const button = HeaderButton(text, this);
        headerLayout->addWidget(button);
        setToggleWidget(button);
    }
    toggleButtons.front()->setText(text);
}

void TCollapsibleWidget::setHeaderIcon(const QString& name) {
    if (!toggleButtons.empty()) toggleButtons.front()->createColorSchemeBesideIcons(name, 26, 26);
}

void TCollapsibleWidget::setHeaderVisible(bool visible) {
    headerLayout->parentWidget()->setVisible(visible);
    // Toggle buttons are switched one by one because setToggleWidget also takes buttons that stand
    // outside the header row.
    for (TButton* button : toggleButtons) button->setVisible(visible);
}

TButton* TCollapsibleWidget::addButton(const QString& text) {
    TButton* const button = HeaderButton(text, this);
    headerLayout->addWidget(button);
    return button;
}

void TCollapsibleWidget::setContentFrameDecorated(bool decorated) {
    if (!content) return;
    content->setProperty("collapsableWidgetContent", decorated);
    const int margin = decorated ? spacing : 0;
    if (content->layout()) content->layout()->setContentsMargins(margin, margin, margin, margin);
    Repolish(content);
}

QWidget* TCollapsibleWidget::addToolWidget(std::unique_ptr<QWidget> widget, bool plain) {
    return addToolWidget(widget.release(), plain, false);
}

QWidget* TCollapsibleWidget::addToolWidget(QWidget* widget, bool plain, bool noLeftMargin) {
    if (!content) {
        content = new QFrame(this);
        // update isn't called here, so the new frame has to take over the state itself: tools
        // added to a collapsed panel stay hidden.
        content->setVisible(showing);
        mainLayout->addWidget(content);
    }
    if (!content->layout()) {
        auto* const column = new QVBoxLayout(content);
        column->setContentsMargins(0, 0, 0, 0);
        column->setSpacing(spacing);
        if (!plain) setContentFrameDecorated(true);
        // This has to follow the decoration, which sets 9 on all four sides and would overwrite
        // the missing left margin.
        if (noLeftMargin) column->setContentsMargins(0, spacing, spacing, spacing);
    }
    widget->setParent(content);
    content->layout()->addWidget(widget);
    return widget;
}

void TCollapsibleWidget::removeToolWidget(QWidget* widget) {
    if (content && content->layout()) content->layout()->removeWidget(widget);
}

void TCollapsibleWidget::toggleContent() {
    setContentShowing(!showing);
    // By now update has emitted expanded or collapsed and then toggled, so this signal comes last.
    // Changes through setContentShowing alone don't send it.
    emit manuallyToggled(showing);
}

void TCollapsibleWidget::setContentShowing(bool on) {
    showing = on;
    update();
}

void TCollapsibleWidget::update() {
    if (content) {
        if (showing)
            mainLayout->addWidget(content);
        else
            mainLayout->removeWidget(content);
        content->setVisible(showing);
    }
    // Brings the check mark in line after expand or collapse from code. With two or more toggle
    // buttons none is set here.
    if (toggleButtons.size() == 1) toggleButtons.front()->setChecked(showing);
    if (showing)
        emit expanded();
    else
        emit collapsed();
    emit toggled(showing);
}

void TCollapsibleWidget::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    // A button is adopted only while there is none, because showEvent runs at each show and a
    // second connection would toggle twice per click.
    if (toggleButtons.empty() && !absentHeaderButton)
        if (auto* const button = findChild<TButton*>()) setToggleWidget(button);
    if (content)
        update();
    else
        setContentWidget(findChild<QFrame*>());
}
