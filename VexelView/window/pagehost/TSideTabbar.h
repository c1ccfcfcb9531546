#pragma once

#include <QWidget>
#include <vector>

class QAbstractButton;
class QButtonGroup;
class QScrollArea;
class QToolButton;
class QVBoxLayout;

/// The column of tabs beside the pages. When the buttons don't fit with their texts, they shrink to icons.
class TSideTabbar : public QWidget {
    Q_OBJECT

public:
    /// `submenu`: the bar is shown in the pop-up of another bar's tab.
    TSideTabbar(bool submenu, QWidget* parent);
    ~TSideTabbar() override;

    // Both return the new tab's id. Ids count from 1.
    int addTab(const QString& text);
    int addTab(const QString& text, const QIcon& icon, int grayStyle = 0);

    /// Checks a tab without telling anybody.
    void activateTab(int id);
    QAbstractButton* getActiveTabWidget(int id) const;  ///< null: no such tab
    void UncheckButtons();
    int GetNumberOfItems() const { return int(buttons.size()); }

    void disableTabButtons() { EnableAll(false); }
    void enableTabButtons() { EnableAll(true); }
    bool areTabButtonsDisabled() const { return disabled; }

    void updateCollapseExpand();
    void expandButtons();
    void collapseButtons();
    bool IsExpanded() const { return expanded; }
    int getMinimmumButtonHeight() const;
    int getEstimatedExpandedButtonHeight() const;

signals:
    void tabChanged(int id);     ///< the user clicked it, also when it was checked
    void tabDeselected(int id);  ///< it lost its check

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    int setupButton(QToolButton* button, int grayStyle);
    void EnableAll(bool on);
    void SetLook(bool withText);

    QScrollArea* scrollArea;
    QVBoxLayout* buttonsLayout;
    QButtonGroup* buttonGroup;
    std::vector<QToolButton*> buttons;
    bool disabled = false;
    bool expanded = false;
    int iconSize = 32;  ///< of buttons with text; 0: text alone
    const bool isSubmenuBar;
};
