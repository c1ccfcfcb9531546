#pragma once

#include "foundation/widgets/TButton.h"

/// A tool button that its owner fades in and out over a view.
class TAnimButton : public TButton {
    Q_OBJECT
public:
    TAnimButton(QString iconFile, QString secondIconFile, QWidget* parent)
        : TButton(iconFile, secondIconFile, parent) {}
    explicit TAnimButton(QWidget* parent = nullptr) : TButton(parent) {}

    /// In percent; shows with the next repaint.
    void setOpacity(double percent) { opacity = percent; }
    bool isMouseOn(double* point) override;

public slots:
    void buttonFadeIn(int value);
    void buttonFadeOut(int value);

protected:
    void enterEvent(QEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    double opacity = 100;
    bool fadingOut = false;
    bool mouseOver = false;
};
