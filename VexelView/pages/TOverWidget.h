#pragma once

#include <QWidget>

/// A fine cross over the charts of both jaws: between the jaws, and between the patient's sides. Clicks go through.
class TOverWidget : public QWidget {
public:
    /// `charts` holds nothing else. Made after them.
    explicit TOverWidget(QWidget* charts);

protected:
    void paintEvent(QPaintEvent*) override;
    bool eventFilter(QObject* charts, QEvent* event) override;
};
