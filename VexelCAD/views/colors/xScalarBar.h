#pragma once

#include <QFrame>
#include <vector>

#include "VexelCAD/document/drawing/xColor.h"

class QLabel;

/// The legend of colours that stand for values, at the bottom of the view that is its parent. The mouse wheel over it
/// widens and narrows their range.
class xScalarBar : public QFrame {
    Q_OBJECT
public:
    using Table = std::vector<std::pair<float, xColor>>;
    /// Six colours, evenly spread.
    static Table GetTable(float from, float to);

    explicit xScalarBar(QWidget* parent);

    /// What lies beyond an open end has that end's colour, too.
    enum OpenEnd { NoEnd = 0, LowEnd = 1, HighEnd = 2 };
    void Show(const QString& title, const Table& table, int open = NoEnd);
    /// As a notch of the wheel does.
    void Scale(int step);

signals:
    void Scaled(double factor);
    void Closed();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Place();

    QLabel* m_title;
    Table m_table;
    int m_open = NoEnd;
};
