/*
 * Shows a button for each of four sides and remembers, by number, which photographs of that side
 * are chosen. Find brings m_slots in line with the document and is run at the start, after an
 * import and after the menu. A press on a side without pictures imports one at once; otherwise a
 * menu opens in which pictures are ticked or another one is imported. The buttons' checked state
 * is derived from the ticks, which are what GetChosen and HasFrontAndSide read.
 */
#include "VexelView/cad/workflows/PictureSlots.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QToolButton>
#include <algorithm>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/cad/workflows/TImportImageFromFileWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"

PictureSlots::PictureSlots(xDocument& document, QWidget* parent) : QWidget(parent), m_document(document) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    page::Text(column, "lblImage", tr("Click on each icon to upload the correspondent 2D picture"));
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    for (const auto& [side, name, text, icon] :
         {std::tuple(TCADObjectType::LeftPicture, "btnLeft", tr("Left Profile"), "Head_Left"),
          {TCADObjectType::FrontPicture, "btnFront", tr("Front"), "Head_Front"},
          {TCADObjectType::RightPicture, "btnRight", tr("Right Profile"), "Head_Right"},
          {TCADObjectType::TopPicture, "btnTop", tr("Top"), "Head_Top"}}) {
        QToolButton* const button = page::Button(row, name, text, true);
        button->setIcon(ThemedIcon(icon));
        button->setIconSize(adjustSz({36, 36}));
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        // Creates the slot of the side. Open and HasFrontAndSide use at(), which throws for a side
        // that has none, while Find passes over objects of other types.
        m_slots[side] = {button, {}};
        connect(
            button, &QToolButton::clicked, this, [this, side = side] { Open(side); }, Qt::QueuedConnection);
    }
    Find();
}

bool PictureSlots::Slot::IsChosen() const {
    // False for a side without pictures.
    return std::ranges::any_of(pictures, [](const auto& picture) { return picture.second; });
}

void PictureSlots::Find() {
    // try_emplace leaves a known number alone, so a picture that the user has unticked stays so
    // when Find runs again.
    for (const xVisualObject* const object : m_document.GetUnarrangedVisualObjects())
        if (const auto slot = m_slots.find(object->GetType()); slot != m_slots.end())
            slot->second.pictures.try_emplace(object->GetId(), true);
    // A click flips a checkable button by itself; this puts it back to what the ticks say.
    for (auto& [side, slot] : m_slots) slot.button->setChecked(slot.IsChosen());
}

std::vector<int> PictureSlots::GetChosen() const {
    std::vector<int> chosen;
    for (const auto& [side, slot] : m_slots)
        for (const auto& [id, is] : slot.pictures)
            if (is) chosen.push_back(id);
    return chosen;
}

bool PictureSlots::HasFrontAndSide() const {
    const auto has = [this](TCADObjectType side) { return m_slots.at(side).IsChosen(); };
    // Front and right will do, left and right without front won't; the top picture doesn't count.
    return has(TCADObjectType::FrontPicture) && (has(TCADObjectType::LeftPicture) || has(TCADObjectType::RightPicture));
}

void PictureSlots::Open(TCADObjectType side) {
    Slot& slot = m_slots.at(side);
    if (slot.pictures.empty()) return Import(side);
    QMenu menu(this);
    for (auto& [id, chosen] : slot.pictures) {
        const xVisualObject* const picture = m_document.GetVisualObjectById(id);
        // A picture that is no longer in the document gets no entry.
        if (!picture) continue;
        QAction* const entry = menu.addAction(picture->GetDisplayText());
        entry->setCheckable(true);
        // Set before the connection is made, so that it doesn't count as a choice by the user.
        entry->setChecked(chosen);
        // Writes straight into the map. The reference holds because a std::map doesn't move its
        // elements when others are added.
        connect(entry, &QAction::toggled, this, [&chosen = chosen](bool on) { chosen = on; });
    }
    menu.addSeparator();
    const QAction* const import = menu.addAction(ThemedIcon("ik_imageFromFile"), tr("Import"));
    // exec waits for the menu to close and gives null if nothing was picked, which is never equal
    // to `import`.
    if (menu.exec(slot.button->mapToGlobal(slot.button->rect().bottomLeft())) == import) Import(side);
    Find();
}

void PictureSlots::Import(TCADObjectType side) {
    PictureImport::Import(m_document, TImportImageFromFileWidget::Ask(this, side).pictures);
    Find();
}
