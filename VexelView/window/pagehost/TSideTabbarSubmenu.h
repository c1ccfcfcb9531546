#pragma once

#include <QDialog>

class QVBoxLayout;
class TSideTabbar;

/// Pops up beside a tab that has sub-entries and lets the user choose one.
class TSideTabbarSubmenu : public QDialog {
    Q_OBJECT

public:
    explicit TSideTabbarSubmenu(QWidget* tabButton);

    /// The id of the chosen entry, or -1. `lowestTop`: screen line above which the pop-up must not reach.
    int showDialog(TSideTabbar* bar, bool expanded, int lowestTop);

protected:
    void showEvent(QShowEvent* event) override;
    void mousePressEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent*) override { reject(); }
    void keyPressEvent(QKeyEvent*) override { reject(); }

private:
    static constexpr int topMargin = 5;

    QVBoxLayout* layout;
    TSideTabbar* subBar = nullptr;
    int minTop = 0;
    bool expandedLook = true;
};
