#pragma once

#include "foundation/widgets/NumberBoxes.h"

/// Tells of clicks into its number, which is then selected.
class TDoubleSpinBox : public NumberBox {
    Q_OBJECT
public:
    explicit TDoubleSpinBox(QWidget* parent = nullptr);

signals:
    void doubleSpinBoxPressed(double value);
    void spinMousePress();

public slots:
    void lineEditClicked();

protected:
    void mousePressEvent(QMouseEvent* event) override;
};

/// A compact spin box that can be set silently.
class QDoubleSpinner : public NumberBox {
    Q_OBJECT
public:
    using NumberBox::NumberBox;
    void setValue(double value, bool blockSignals = false);
    QSize sizeHint() const override { return {90, 20}; }
};
