#pragma once

#include <QFrame>

class QLabel;

/// A warning about the plan that stands over the lower edge of the views until its cause is gone or the user closes it.
class WarningBar : public QFrame {
    Q_OBJECT

public:
    explicit WarningBar(QWidget* parent);

    /// An empty text takes the warning back.
    void ShowWarning(const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Place();

    QLabel* label;
};
