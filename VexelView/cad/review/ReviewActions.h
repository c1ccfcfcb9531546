#pragma once

#include <QString>
#include <QTimer>
#include <QWidget>
#include <functional>
#include <vector>

class QBoxLayout;
class QMenu;
class xReconstruction;

/// What the user can do about a design that is reviewed. It leads to where that is done.
struct ReviewAction {
    enum class Place {
        Tooth,
        Replace,
        Modify,
        Remove,
        Teeth,
        ReplaceAll,
        ModifyAll,
        Antagonist,
        Gingiva,
        OtherGingiva,
        Waxup
    };
    Place place;
    QString text;
    std::function<void()> run;
};

/// Buttons for what can be done about the chosen tooth, and for all teeth. Both sections, and the groups in them, open
/// on demand and stay open from one step to the next.
class ReviewActions : public QWidget {
    Q_OBJECT
public:
    /// `find` is asked whenever the design has changed, or another tooth is worked on.
    ReviewActions(xReconstruction& workflow, std::function<std::vector<ReviewAction>()> find, QWidget* parent);
    ~ReviewActions() override;

    /// The same for the chosen tooth.
    void AddToothActions(QMenu& menu) const;

private:
    void Fill();
    QBoxLayout* AddGroup(QBoxLayout& column, const QString& title, ReviewAction::Place place);

    xReconstruction& m_workflow;
    const std::function<std::vector<ReviewAction>()> m_find;
    QWidget* m_buttons = nullptr;
    QTimer m_later;
};
