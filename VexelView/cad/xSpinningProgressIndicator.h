#pragma once

#include <QTimer>
#include <QWidget>

/// Dots that turn in a corner of a view while something is computed that the user may soon see there.
class xSpinningProgressIndicator : public QWidget {
    Q_OBJECT
public:
    explicit xSpinningProgressIndicator(QWidget* parent);

    /// What is done at once shows none.
    void startAnimation();
    void stopAnimation();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QTimer m_start, m_turn;
    int m_step = 0;
};
