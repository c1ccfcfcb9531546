#include "VexelView/cad/review/ReviewActions.h"

#include <QHBoxLayout>
#include <QMenu>
#include <QToolButton>
#include <map>

#include "VexelView/pages/PageForm.h"

ReviewActions::ReviewActions(std::function<std::vector<ReviewAction>()> find, QWidget* parent)
    : QWidget(parent), m_find(std::move(find)) {
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    for (const bool all : {false, true}) {
        QToolButton* const button = all ? page::Button(row, "btnTeethActions", tr("All-Teeth Actions"))
                                        : page::Button(row, "btnToothActions", tr("Per-Tooth Actions"));
        auto* const menu = new QMenu(button);
        button->setMenu(menu);
        button->setPopupMode(QToolButton::InstantPopup);
        connect(menu, &QMenu::aboutToShow, this, [this, menu, all] {
            menu->clear();
            Add(*menu, all);
        });
    }
}

void ReviewActions::Add(QMenu& menu, bool ofAllTeeth) const {
    using enum ReviewAction::Place;
    const std::map<ReviewAction::Place, QString> titles{
        {Replace, tr("Replace Options")}, {Modify, tr("Modify Options")}, {Antagonist, tr("Antagonist Actions")}};
    std::map<ReviewAction::Place, QMenu*> groups;
    for (const ReviewAction& action : m_find()) {
        if ((action.place == Teeth || action.place == Antagonist) != ofAllTeeth) continue;
        QMenu* group = &menu;
        if (const auto title = titles.find(action.place); title != titles.end()) {
            QMenu*& own = groups[action.place];
            if (!own) own = menu.addMenu(title->second);
            group = own;
        }
        connect(group->addAction(action.text), &QAction::triggered, this, action.run, Qt::QueuedConnection);
    }
}
