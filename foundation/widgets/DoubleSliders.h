#pragma once

#include <QSlider>

/// A horizontal slider with fractions, in steps of a ten-thousandth.
class QDoubleSlider : public QSlider {
    Q_OBJECT
public:
    explicit QDoubleSlider(QWidget* parent = nullptr);

    void setRange(double min, double max);
    void setMinimum(double min);
    void setMaximum(double max);
    void setSingleStep(double step);
    double minimum() const { return QSlider::minimum() / multiplier; }
    double maximum() const { return QSlider::maximum() / multiplier; }
    double value() const { return QSlider::value() / multiplier; }

public slots:
    void setValue(double value, bool blockSignals = false);

signals:
    /// Comes with the position's value when it moves, then with the exact one when it was set.
    void valueChanged(double value);
    void rangeChanged(double min, double max);

private:
    static constexpr double multiplier = 10000;
};

/// Tells when the user takes and lets go of the handle.
class xDoubleSlider : public QDoubleSlider {
    Q_OBJECT
public:
    using QDoubleSlider::QDoubleSlider;
    /// Gives the sliders inside `target` the flat look of tool panels, in this colour or the scheme's.
    static void setStyleToSlider(QWidget* target, const QString& color);

signals:
    void released();
    void pressed();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
};
