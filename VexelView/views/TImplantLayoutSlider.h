#pragma once

#include <QWidget>

class TAnimSlider;

/// Turns the cross-section about its upright axis while an implant is planned. A click on the handle asks for the
/// angle to be taken back.
class TImplantLayoutSlider : public QWidget {
    Q_OBJECT

public:
    explicit TImplantLayoutSlider(QWidget* parent);

    void setValue(int degrees);  ///< tells nobody

signals:
    void valueChanged(int degrees);
    void resetSignal();

private:
    TAnimSlider* slider;
    int pressValue = 0;
};
