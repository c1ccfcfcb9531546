#pragma once

#include <QSlider>

class TClickSlider : public QSlider {
    Q_OBJECT
public:
    explicit TClickSlider(QWidget* parent = nullptr) : QSlider(parent) {}

signals:
    void doubleClicked();

protected:
    void mouseDoubleClickEvent(QMouseEvent*) override { emit doubleClicked(); }
};

/// Moves through the slices of a view. Its owner fades it in and out.
class TAnimSlider : public QSlider {
    Q_OBJECT
public:
    explicit TAnimSlider(QWidget* parent = nullptr);

    /// Emits nothing.
    void setValue(int value);
    void setInitValues(int value) { previousValue = currentValue = value; }
    /// How far the last change went.
    double getDelta() const { return currentValue - previousValue; }

signals:
    void sliderLeftSignal();
    void sliderMousePress();

public slots:
    /// In percent.
    void sliderFadeIn(int value);
    void sliderFadeOut(int value);
    void valueSlot(int value);

protected:
    void leaveEvent(QEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    double opacity = 100;
    bool fadingOut = false;
    double previousValue = -1;
    double currentValue = 0;
};
