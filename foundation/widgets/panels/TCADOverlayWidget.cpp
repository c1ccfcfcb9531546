/*
 * Lays panels in columns at the right side of a layer over the view. A mask cuts the layer down to
 * its visible panels, so that drawing and the mouse reach the view everywhere else. updateRegions
 * builds that mask and has to run whenever a panel moves, resizes, appears or goes, which the
 * event filter sees to.
 */
#include "foundation/widgets/panels/TCADOverlayWidget.h"

#include <QEvent>
#include <QHBoxLayout>

#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/panels/TVerticalFlowLayout.h"

TCADOverlayWidget::TCADOverlayWidget(QWidget* parent)
    : QWidget(parent),
      rightSpacer(new QSpacerItem(0, 0, QSizePolicy::Preferred, QSizePolicy::Minimum)),
      flowLayout(new TVerticalFlowLayout(0, 0, 0)),
      mainLayout(new QHBoxLayout(this)) {
    flowLayout->setAlignment(TVerticalFlowLayout::Right);
    mainLayout->setSpacing(0);
    // This spacer takes up the spare width and pushes the columns to the right; rightSpacer keeps
    // the margin beyond them.
    mainLayout->addSpacerItem(new QSpacerItem(20, 20, QSizePolicy::Expanding, QSizePolicy::Minimum));
    mainLayout->addLayout(flowLayout);
    mainLayout->addSpacerItem(rightSpacer);
    mainLayout->setContentsMargins(0, adjustHeight(1), adjustWidth(1), 0);
    // The layer watches itself too, because its panels count as visible only while it is shown.
    installEventFilter(this);
}

void TCADOverlayWidget::addWidget(QWidget* widget) {
    widget->setFixedWidth(adjustWidth(overlayWidth));
    flowLayout->addWidget(widget);
    panels.push_back(widget);
    updateRegions();
    widget->installEventFilter(this);
}

void TCADOverlayWidget::setRightMargin(int margin) {
    // A spacer's new size has no effect until its layout is told to update.
    rightSpacer->changeSize(margin, 0, QSizePolicy::Minimum, QSizePolicy::Minimum);
    flowLayout->update();
    mainLayout->update();
}

void TCADOverlayWidget::updateRegions() {
    QRegion region;
    for (const QPointer<QWidget>& panel : panels)
        if (panel && panel->isVisible()) region += panel->geometry();
    setMask(region);
    // An empty mask counts as none, and the layer would cover the whole view.
    setAttribute(Qt::WA_TransparentForMouseEvents, region.isEmpty());
}

void TCADOverlayWidget::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    // Another height may need another number of columns.
    flowLayout->update();
    updateRegions();
}

bool TCADOverlayWidget::eventFilter(QObject* watched, QEvent* event) {
    switch (event->type()) {
        case QEvent::Move:
        case QEvent::Resize:
        case QEvent::Show:
        case QEvent::Hide:
            updateRegions();
            break;
        default:
            break;
    }
    return QWidget::eventFilter(watched, event);
}
