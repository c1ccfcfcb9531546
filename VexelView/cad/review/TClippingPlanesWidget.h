#pragma once

#include <QFrame>

#include "VexelCAD/tools/review/xClippingPlanes.h"

class QToolButton;
class QVBoxLayout;

/// The planes that cut the space view open, a row each. They cut as long as the panel is there.
class TClippingPlanesWidget : public QFrame {
    Q_OBJECT
public:
    /// Over the view.
    explicit TClippingPlanesWidget(xViewWidget& space);

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void Fill();
    void AddRow(xClippingPlane& plane);

    xViewWidget& m_space;
    std::unique_ptr<xClippingPlanes> m_planes;  ///< while it is shown
    QToolButton* m_add;
    QVBoxLayout* m_column;
    std::vector<QWidget*> m_rows;
};
