#pragma once

#include <QDialog>

#include "VexelCAD/tools/review/xSectionalView.h"

/// The grid of the sectional view, and what lies behind it. The view shows at once what is chosen; OK keeps it for
/// other sessions.
class TSectionalViewSettings : public QDialog {
    Q_OBJECT
public:
    explicit TSectionalViewSettings(xSectionalView& view);

    void accept() override;
    void reject() override;

private:
    xSectionalView& m_view;
    const xSectionalView::Look m_before;
};
