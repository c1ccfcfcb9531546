#pragma once

#include <QString>
#include <QWidget>
#include <functional>
#include <vector>

class QMenu;

/// What the user can do about a design that is reviewed. It leads to where that is done.
struct ReviewAction {
    enum class Place { Tooth, Replace, Modify, Remove, Teeth, Antagonist };
    Place place;
    QString text;
    std::function<void()> run;
};

/// A button for what can be done about the chosen tooth, and one for all teeth.
class ReviewActions : public QWidget {
    Q_OBJECT
public:
    /// `find` is asked whenever the user wants to see them.
    ReviewActions(std::function<std::vector<ReviewAction>()> find, QWidget* parent);

    void AddToothActions(QMenu& menu) const { Add(menu, false); }

private:
    void Add(QMenu& menu, bool ofAllTeeth) const;

    const std::function<std::vector<ReviewAction>()> m_find;
};
