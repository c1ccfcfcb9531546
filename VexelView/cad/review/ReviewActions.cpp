/*
 * Turns the list of actions that `m_find` returns into buttons, or into entries of a menu. A
 * change of the design only starts `m_later`, whose timeout runs `Fill`; that throws the old
 * buttons away and builds both sections from a fresh list. `AddToothActions` asks for a list of
 * its own, so a menu doesn't depend on the buttons. Which groups are open is kept outside the
 * widget in `opened`, by place, and so outlasts each rebuilding.
 */
#include "VexelView/cad/review/ReviewActions.h"

#include <QMenu>
#include <QToolButton>
#include <QVBoxLayout>
#include <map>
#include <set>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/panels/TCollapsibleWidget.h"

using Place = ReviewAction::Place;

namespace {

// Sections use `Place::Tooth` and `Place::Teeth` as keys. `TitleOf` has no title for these two, so
// no group inside a section shares a key with it.
OfStudy<std::set<Place>> opened;  ///< groups, and the sections by their first places

/// Of the group that an action belongs to; empty when it stands alone.
QString TitleOf(Place place) {
    switch (place) {
        case Place::Replace:
        case Place::ReplaceAll:
            return QObject::tr("Replace Options");
        case Place::Modify:
        case Place::ModifyAll:
            return QObject::tr("Modify Options");
        case Place::Antagonist:
            return QObject::tr("Antagonist Actions");
        case Place::Gingiva:
            return QObject::tr("Gingiva Actions");
        case Place::OtherGingiva:
            return QObject::tr("Gingiva Antagonist Actions");
        case Place::Waxup:
            return QObject::tr("Waxup Actions");
        default:
            return {};
    }
}

}  // namespace

ReviewActions::ReviewActions(xReconstruction& workflow, std::function<std::vector<ReviewAction>()> find,
                             QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_find(std::move(find)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    // No interval is set, so it fires once control is back in the event loop. Several changes in a
    // row thus lead to one `Fill`.
    m_later.setSingleShot(true);
    connect(&m_later, &QTimer::timeout, this, &ReviewActions::Fill);
    m_workflow.RegisterLambda(this, [this] { m_later.start(); });
    m_workflow.RegisterLambda(this, [this](int, int) { m_later.start(); });
    m_later.start();
}

ReviewActions::~ReviewActions() {
    m_workflow.UnregisterLambda(this);
}

QBoxLayout* ReviewActions::AddGroup(QBoxLayout& column, const QString& title, Place place) {
    auto* const group = Named(new TCollapsibleWidget, "grpReviewActions");
    group->setHeaderText(title);
    auto* const items = new QWidget;
    auto* const rows = new QVBoxLayout(items);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(adjustHeight(4));
    group->addToolWidget(items);
    column.addWidget(group);
    // Done before `toggled` is connected, so that restoring the state isn't taken for a click of
    // the user.
    if (opened->count(place)) group->expand();
    connect(group, &TCollapsibleWidget::toggled, this,
            [place](bool open) { open ? (void)opened->insert(place) : (void)opened->erase(place); });
    return rows;
}

void ReviewActions::Fill() {
    // Takes all groups and buttons of the last filling along. The first time it is null, which
    // `delete` accepts.
    delete m_buttons;
    layout()->addWidget(m_buttons = new QWidget);
    auto* const column = new QVBoxLayout(m_buttons);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(adjustHeight(4));
    const std::vector<ReviewAction> actions = m_find();
    for (const bool all : {false, true}) {
        std::map<Place, QBoxLayout*> groups;
        QBoxLayout* section = nullptr;
        for (const ReviewAction& action : actions) {
            // This rests on the order of the enumerators: what comes before `Teeth` is for one
            // tooth. `Modify` is 2 and `Teeth` 4, so it goes to the first section; `Antagonist` is
            // 7 and goes to the second.
            if ((action.place >= Place::Teeth) != all) continue;
            // Made at the first action that falls into it, so a section without actions doesn't
            // appear.
            if (!section)
                section = AddGroup(*column, all ? tr("All-Teeth Actions") : tr("Per-Tooth Actions"),
                                   all ? Place::Teeth : Place::Tooth);
            QBoxLayout* into = section;
            if (const QString title = TitleOf(action.place); !title.isEmpty()) {
                // Null for a place that wasn't met yet. Later actions of the same place join its
                // group, even if others stand between them in the list.
                QBoxLayout*& group = groups[action.place];
                if (!group) group = AddGroup(*section, title, action.place);
                into = group;
            }
            QToolButton* const button = page::Button(into, "btnReviewAction", action.text);
            // Queued, so that the button's click is over before the action runs: what it does may
            // lead to `Fill`, which deletes the button.
            connect(button, &QToolButton::clicked, this, action.run, Qt::QueuedConnection);
        }
    }
}

void ReviewActions::AddToothActions(QMenu& menu) const {
    std::map<Place, QMenu*> groups;
    for (const ReviewAction& action : m_find()) {
        if (action.place >= Place::Teeth) continue;
        QMenu* group = &menu;
        if (const QString title = TitleOf(action.place); !title.isEmpty()) {
            QMenu*& own = groups[action.place];
            if (!own) own = menu.addMenu(title);
            group = own;
        }
        // Queued as well, with this widget as the receiver, so the action runs from the event loop
        // and not inside the menu's own handling.
        connect(group->addAction(action.text), &QAction::triggered, this, action.run, Qt::QueuedConnection);
    }
}
