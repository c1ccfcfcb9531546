/*
 * Shows a row with an eye and a remove button for each item that the given find function returns.
 * Changes in the document and clicks on an eye both end in List, which builds all rows anew. What
 * is hidden is kept by object id in m_hidden, outside the rows, so it survives the rebuilding.
 */
#include "VexelView/cad/barparts/ManagedList.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"

ManagedList* ManagedList::Make(Find find, std::function<void()> hidden, QWidget* parent) {
    if (ReadIntegerSetting("Custom", "CAD_MANAGED_ITEMS_SELECTION_ON", 0) != 1) return nullptr;
    return new ManagedList(std::move(find), std::move(hidden), parent);
}

ManagedList::ManagedList(Find find, std::function<void()> hidden, QWidget* parent)
    : QListWidget(parent), m_find(std::move(find)), m_onHidden(std::move(hidden)) {
    setObjectName("lstManaged");
    setMaximumHeight(adjustHeight(110));
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    List();
}

ManagedList::~ManagedList() {
    // The document state may already be gone when the widget ends.
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
}

/// Many changes come in one go.
void ManagedList::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    // Exchange returns the old flag, so five changes in a row dispatch one List. List resets the
    // flag first, and a later change dispatches again.
    if (!std::exchange(m_waiting, true)) dispatch([this] { List(); });
}

void ManagedList::List() {
    m_waiting = false;
    if (!xDocument::GetInstance()) return;
    clear();
    for (const ManagedItem& item : m_find()) {
        if (item.parts.empty()) continue;
        std::vector<int> ids;
        for (const xMeshLabel* const part : item.parts) ids.push_back(part->GetId());
        auto* const line = new QWidget;
        auto* const row = new QHBoxLayout(line);
        row->setContentsMargins(4, 0, 4, 0);
        row->addWidget(new QLabel(item.name), 1);
        // The first id speaks for the whole item, as Toggle treats all its ids alike.
        const bool seen = !m_hidden.count(ids.front());
        auto* const eye = page::IconButton(row, "btnVisibility", seen ? "visibility_a" : "visibility_b",
                                           seen ? QObject::tr("Hide") : QObject::tr("Show"), false);
        // Queued, because Toggle rebuilds the list and so removes the very button that was
        // clicked.
        connect(
            eye, &QToolButton::clicked, this, [this, ids] { Toggle(ids); }, Qt::QueuedConnection);
        auto* const remove = page::IconButton(row, "btnRemove", "ik_removeSelected", QObject::tr("Remove"), false);
        connect(remove, &QToolButton::clicked, this, item.remove, Qt::QueuedConnection);
        auto* const own = new QListWidgetItem(this);
        own->setSizeHint(line->sizeHint());
        setItemWidget(own, line);
    }
}

void ManagedList::Toggle(const std::vector<int>& objects) {
    const bool shows = m_hidden.count(objects.front()) > 0;
    for (const int id : objects) {
        // Dropping the BorrowedLook ends the hiding. A new one is made only when hiding, and only
        // for objects that still exist.
        m_hidden.erase(id);
        if (xVisualObject* const part = shows ? nullptr : xDocument::GetInstance()->GetVisualObjectById(id))
            m_hidden[id] = std::make_unique<BorrowedLook>(part, HideObject);
    }
    m_onHidden();
    xDocument::GetDocumentState()->SceneRepaint();
    List();
}
