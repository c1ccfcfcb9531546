#pragma once

#include <QWidget>
#include <memory>
#include <vector>

class QHBoxLayout;
class QVBoxLayout;
class TButton;

/// A header button over a content area that it shows and hides. It starts collapsed. One made in a form
/// takes the first TButton and the first QFrame inside it when it is shown.
class TCollapsibleWidget : public QWidget {
    Q_OBJECT
public:
    explicit TCollapsibleWidget(QWidget* parent = nullptr);

    void setToggleWidget(TButton* button);
    void setContentWidget(QWidget* widget, bool unused = false);
    void setHeaderText(const QString& text);
    void setHeaderIcon(const QString& name);
    void setHeaderVisible(bool visible);
    /// A further button in the header, which doesn't toggle.
    TButton* addButton(const QString& text);
    void setContentFrameDecorated(bool decorated);
    /// Whether a button of the form stays an ordinary one.
    void setAbsentHeaderButton(bool absent) { absentHeaderButton = absent; }

    /// Appends to the content area. The flags matter to the call that makes it: `plain` leaves out frame
    /// and margins.
    QWidget* addToolWidget(std::unique_ptr<QWidget> widget, bool plain = false);
    QWidget* addToolWidget(QWidget* widget, bool plain = false, bool noLeftMargin = false);
    /// It stays a child of the content area.
    void removeToolWidget(QWidget* widget);

    virtual void toggleContent();
    void setContentShowing(bool on);
    bool contentShowing() const { return showing; }
    void expand() { setContentShowing(true); }
    void collapse() { setContentShowing(false); }
    /// Applies the state and tells of it, changed or not.
    void update();

signals:
    void toggled(bool showing);
    void collapsed();
    void expanded();
    void manuallyToggled(bool showing);

protected:
    void showEvent(QShowEvent* event) override;

private:
    bool showing = false;
    bool absentHeaderButton = false;
    std::vector<TButton*> toggleButtons;
    QWidget* content = nullptr;
    QVBoxLayout* mainLayout;
    QHBoxLayout* headerLayout;
};
