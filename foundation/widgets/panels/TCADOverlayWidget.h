#pragma once

#include <QPointer>
#include <QWidget>
#include <vector>

#include "foundation/dispatch/dispatch.h"

class QHBoxLayout;
class QSpacerItem;
class TVerticalFlowLayout;

/// A transparent layer over a 3-D view with panels at its right. It takes the mouse only where a panel is;
/// the view below gets everything else.
class TCADOverlayWidget : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT
public:
    explicit TCADOverlayWidget(QWidget* parent = nullptr);

    /// The width of panels added from now on, before scaling to the screen.
    void setOverlayWidth(int width) { overlayWidth = width; }
    void addWidget(QWidget* widget);
    void setRightMargin(int margin);
    void updateRegions();

protected:
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QSpacerItem* rightSpacer;
    TVerticalFlowLayout* flowLayout;
    QHBoxLayout* mainLayout;
    std::vector<QPointer<QWidget>> panels;
    int overlayWidth = 265;
};
