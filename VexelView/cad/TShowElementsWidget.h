#pragma once

#include <QFrame>

/// Shows and hides crowns, their insides, implants and other kinds of objects of the workflows, for one jaw or both. It
/// stays open until the user clicks elsewhere.
class TShowElementsWidget : public QFrame {
public:
    explicit TShowElementsWidget(QWidget* anchor);

    /// Whether there is anything to show.
    static bool IsUseful();
};
