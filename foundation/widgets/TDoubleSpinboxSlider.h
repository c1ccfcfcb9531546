#pragma once

#include <QWidget>

class QDoubleSpinBox;
class QHBoxLayout;
class QLabel;
class QVBoxLayout;
class xDoubleSlider;

/// A caption, a slider and a number with its unit, kept in step. Tool panels edit most numbers with it. A typed number
/// counts once it is finished: half of one would start work that takes the keyboard away.
class TDoubleSpinboxSlider : public QWidget {
    Q_OBJECT
    Q_PROPERTY(QString label READ getLabel WRITE setLabel)
public:
    explicit TDoubleSpinboxSlider(QWidget* parent = nullptr);

    void setValue(double value);
    double getValue() const;
    void setRange(double min, double max);
    std::pair<double, double> getRange() const;
    void setMinimum(double min);
    void setMaximum(double max);
    void setSingleStep(double step);
    void setDecimals(int decimals);
    int getDecimals() const;
    void setLabel(QString text);
    QString getLabel() const;
    void setUnit(QString text);
    void setEnabled(bool enabled);
    void hideLabel();

    /// Puts the caption in a row of its own. One that would take the slider's room gets it anyway.
    void setDoubleRowLayout(bool on, bool force = false);
    bool getDoubleRowLayout() const { return wantsRows; }
    /// Gives the slider the room of the unit.
    void expandSlider();

    bool eventFilter(QObject* target, QEvent* event) override;

protected:
    void resizeEvent(QResizeEvent* event) override;

signals:
    void valueChanged(double value);
    void rangeChanged(double min, double max);
    void released();
    void pressed();

private:
    void arrange(bool rows);
    bool isLabelTooLong() const;

    QVBoxLayout* mainLayout;
    QHBoxLayout* rowLayout;
    QHBoxLayout* valueLayout;
    QWidget* sliderArea;
    QHBoxLayout* sliderAreaLayout;
    QLabel* nameLabel;
    QLabel* unitLabel;
    xDoubleSlider* slider;
    QDoubleSpinBox* spinBox;
    bool wantsRows = false, hasRows = false;
};
