#pragma once

#include <QDoubleSpinBox>

/// Tells of clicks into its number, which is then selected.
class TDoubleSpinBox : public QDoubleSpinBox {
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
class QDoubleSpinner : public QDoubleSpinBox {
    Q_OBJECT
public:
    using QDoubleSpinBox::QDoubleSpinBox;
    void setValue(double value, bool blockSignals = false);
    QSize sizeHint() const override { return {90, 20}; }
};
