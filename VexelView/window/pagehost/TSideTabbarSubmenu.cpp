/*
 * Borrows a bar of entries, runs it as a modal pop-up beside a tab and hands back the clicked id.
 * showDialog fills the members that showEvent reads, so size and bar must be set before exec shows
 * the window.
 */
#include "VexelView/window/pagehost/TSideTabbarSubmenu.h"

#include <QVBoxLayout>

#include "VexelView/window/pagehost/TSideTabbar.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

TSideTabbarSubmenu::TSideTabbarSubmenu(QWidget* tabButton)
    : QDialog(tabButton, Qt::Popup | Qt::FramelessWindowHint), layout(Named(new QVBoxLayout(this), "layout")) {
    setObjectName("SideTabbarSubmenu");
    setProperty("makeItBlack", true);
    layout->setContentsMargins(0, topMargin, 0, 0);
}

int TSideTabbarSubmenu::showDialog(TSideTabbar* bar, bool expanded, int lowestTop) {
    if (bar->GetNumberOfItems() == 0) return -1;
    subBar = bar;
    minTop = lowestTop;
    expandedLook = expanded;
    int chosen = -1;
    connect(bar, &TSideTabbar::tabChanged, this, [&](int id) {
        chosen = id;
        accept();
    });
    const auto overlay = xBackgroundOverlay::ShowScoped(frmmainform, 0);
    setFixedSize(parentWidget()->width(), bar->GetNumberOfItems() * parentWidget()->height() + topMargin);
    layout->addWidget(bar);
    bar->show();
    if (exec() != Accepted) chosen = -1;
    // The connected lambda refers to locals of this call, so it must be gone before the call
    // returns.
    bar->disconnect(this);
    bar->UncheckButtons();
    layout->removeWidget(bar);
    bar->setParent(nullptr);  // it serves the next pop-up
    return chosen;
}

void TSideTabbarSubmenu::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    expandedLook ? subBar->expandButtons() : subBar->collapseButtons();
    const QWidget& button = *parentWidget();
    const QPoint corner = button.mapToGlobal(QPoint(0, button.height()));
    int top = corner.y() - height();
    // Normally the lower edges meet. With a button 50 high whose bottom is at 120, three entries
    // give a height of 155 and a top of -35. If minTop is 0, the top becomes 65 and the entries
    // start level with the button at 70.
    if (top < minTop) top = corner.y() - button.height() - topMargin;
    move(corner.x() + subBar->width(), top);
}
