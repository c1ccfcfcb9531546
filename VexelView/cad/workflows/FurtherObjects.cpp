/*
 * Lists the document's unarranged objects that IsFurther accepts, and lets the user tick them or
 * import more. Find adds rows when the panel is made and after an import, and GetChosen turns
 * ticked rows back into objects through the ids they carry. Changes of ticks are reported through
 * Changed and the end of an import through Imported; the owner may leave either unset.
 */
#include "VexelView/cad/workflows/FurtherObjects.h"

#include <QBoxLayout>
#include <QLabel>
#include <QListWidget>
#include <QToolButton>
#include <algorithm>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/cad/workflows/TImportFromFileWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

/// Jaws, waxups, scan bodies and dentures have lists of their own.
static bool IsFurther(const xVisualObject& object) {
    static constexpr int others[]{0,   1,   12,  19,  47,  48,  49,  50,  53,  75,  151, 156, 157, 158,
                                  159, 162, 163, 167, 168, 169, 170, 173, 174, 228, 229, 230, 231, 232};
    return !IsPicture(object.GetType()) && !std::ranges::count(others, static_cast<int>(object.GetType()));
}

static bool IsUsuallySeen(const xVisualObject& object) {
    static constexpr int types[]{15, 93, 141, 150, 160, 161, 171, 172, 188, 189, 240, 241};
    return std::ranges::count(types, static_cast<int>(object.GetType())) > 0;
}

FurtherObjects::FurtherObjects(TMainForm& form, xDocument& document, QWidget* parent)
    : QWidget(parent), m_form(form), m_document(document) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(4);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    page::Text(row, "lblGeneric", tr("Gingiva, Face Scan, Generic"));
    row->setStretch(0, 1);
    // Queued, so that Import runs only after the click has been fully handled.
    connect(page::IconButton(row, "btnImport_lstGeneric", "ik_scanFromFile", tr("Import"), false),
            &QToolButton::clicked, this, &FurtherObjects::Import, Qt::QueuedConnection);
    column->addWidget(lstGeneric = Named(new QListWidget, "lstGeneric"));
    lstGeneric->setMaximumHeight(adjustHeight(58));
    lstGeneric->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(lstGeneric, &QListWidget::itemChanged, this, [this] {
        if (Changed) Changed();
    });
    Find();
}

void FurtherObjects::Find() {
    // New rows and their ticks would otherwise emit itemChanged and call Changed for something the
    // user didn't do.
    const QSignalBlocker quiet(lstGeneric);
    for (const xVisualObject* const object : m_document.GetUnarrangedVisualObjects()) {
        // Objects that don't belong here start as known and are skipped like those already listed.
        // Comparing ids keeps the existing rows with the user's ticks; rows are only added here,
        // never removed.
        bool known = !IsFurther(*object);
        for (int i = 0; i < lstGeneric->count(); ++i)
            known |= lstGeneric->item(i)->data(Qt::UserRole).toInt() == object->GetId();
        if (known) continue;
        auto* const item = new QListWidgetItem(object->GetDisplayText(), lstGeneric);
        item->setData(Qt::UserRole, object->GetId());
        item->setCheckState(IsUsuallySeen(*object) ? Qt::Checked : Qt::Unchecked);
    }
    lstGeneric->setVisible(lstGeneric->count() > 0);
}

void FurtherObjects::Import() {
    // Goes round while the user wants another import, and an empty choice ends it. Find and
    // Imported follow even when nothing was chosen.
    for (bool again = true; again;) {
        const ScanImport::Choice chosen = TImportFromFileWidget::Ask(m_document, std::nullopt, this);
        if (chosen.files.isEmpty()) break;
        ScanImport::Import(m_form, m_document, chosen);
        again = chosen.again;
    }
    Find();
    if (Imported) Imported();
}

std::vector<const xVisualObject*> FurtherObjects::GetChosen() const {
    std::vector<const xVisualObject*> chosen;
    // A row holds an id and no pointer, so an object that has been deleted since is passed over.
    for (int i = 0; i < lstGeneric->count(); ++i)
        if (lstGeneric->item(i)->checkState() == Qt::Checked)
            if (const auto* const object =
                    m_document.GetVisualObjectById(lstGeneric->item(i)->data(Qt::UserRole).toInt()))
                chosen.push_back(object);
    return chosen;
}
