#pragma once

#include <QObject>

/// Hears mouse moves and keys anywhere in the program, and lets all of them pass.
class UserInputEventFilter : public QObject {
    Q_OBJECT

public:
    UserInputEventFilter();
    ~UserInputEventFilter() override;

signals:
    void userInputOccured();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
};
