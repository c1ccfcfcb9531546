#pragma once

#include <QList>
#include <QWidget>

class TButton;
class TMainForm;
class TPresenterWindow;
class xViewWidgetBase;

/// Base of the small toolbars that float over a view. They are faint until the pointer enters the view.
class TToolbar : public QWidget {
    Q_OBJECT

public:
    TToolbar(TMainForm& form, TPresenterWindow& window);

    /// Brings the controls up to date with the view. It is called with every frame, so it has to be cheap.
    virtual void UpdateToolbar() {}
    virtual void moreTransparent(bool more);
    TPresenterWindow& GetPresenterWindow() const { return window; }
    xViewWidgetBase* MainView() const;

protected:
    TButton* AddButton(const QString& icon, const QString& hint);
    TButton* AddTextButton(const QString& text, const QString& hint);
    /// The next button begins a group.
    void AddGap() { groups.append(buttons.size()); }
    /// Places the buttons that aren't hidden, in as many rows as the view needs, and the toolbar around them.
    void FitToButtons();
    bool IsOneRow() const;

    void mousePressEvent(QMouseEvent*) override {}  // not for the view behind
    bool eventFilter(QObject* watched, QEvent* event) override;

    TMainForm& form;
    QList<TButton*> buttons;

private:
    QList<int> groups;  // where they begin
    bool faint = true;
    TPresenterWindow& window;
};
