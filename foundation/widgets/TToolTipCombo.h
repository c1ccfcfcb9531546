#pragma once

#include <QComboBox>

/// Shows the whole text of the entry under the mouse as a tool tip, closed and open.
class TToolTipCombo : public QComboBox {
public:
    explicit TToolTipCombo(QWidget* parent = nullptr);

protected:
    void enterEvent(QEvent* event) override;
};
