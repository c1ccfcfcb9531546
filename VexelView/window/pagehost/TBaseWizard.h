#pragma once

#include <QWidget>
#include <any>

#include "foundation/dispatch/dispatch.h"

/// Base of the pages beside the views. The page host tells a page what happens; a page overrides what it needs.
class TBaseWizard : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    explicit TBaseWizard(QWidget* parent = nullptr) : QWidget(parent) {}

    /// The page has become the current one, or must refresh as if it had.
    virtual void onShow() {}
    virtual void onHide() {}
    /// Something in the scene changed.
    virtual void onUpdate() {}
    /// A plan object is about to go: `event` holds it as TObject3D*.
    virtual void onCustomEvent(std::any) {}

    /// Pages that aren't shown leave the shown one its own height.
    int heightForWidth(int width) const override { return isHidden() ? -1 : QWidget::heightForWidth(width); }
};
