/*
 * Builds the menu of a whole workflow from the entries another module has offered and two of its
 * own, for exporting and saving. The menu is still open when the function returns, so its own
 * entries remember the number of the workflow and look up its objects again when they are chosen.
 */
#include "VexelCAD/views/menu/DesignMenu.h"

#include <QMenu>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xReconstructionBase.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "VexelCAD/views/menu/TSaveAsWidget.h"

// There is room for one function: a later offer replaces the earlier one, and null takes it away.
static AddDesignEntries addEntries = nullptr;

// Empty when no workflow has this number. Hidden kinds and objects that can't be exported are left
// out.
static objectcommands::Objects ObjectsOf(int design) {
    objectcommands::Objects objects;
    if (const xReconstructionBase* const found = xDocument::GetInstance()->GetReconstructionById(design))
        for (const xObjectsSubGroup& kind : found->GetReconstructionObjects(true))
            if (!kind.hidden) objects.insert(objects.end(), kind.objects.begin(), kind.objects.end());
    std::erase_if(objects, [](const xVisualObject* object) { return !ExportObjects::IsPossible(*object); });
    return objects;
}

void OfferDesignEntries(AddDesignEntries add) {
    addEntries = add;
}

void ShowDesignMenu(xReconstructionBase& design, QPoint place, QWidget* parent) {
    auto* const menu = new QMenu(parent);
    menu->setObjectName("designMenu");
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (addEntries) addEntries(*menu, design);
    menu->addSeparator();
    const int id = design.GetId();
    const bool any = !ObjectsOf(id).empty();
    const auto add = [&](const QString& text, auto act) {
        QAction* const action = menu->addAction(text);
        // Without any object to export, both entries stay out of sight.
        action->setVisible(any);
        // The menu is gone before a dialog opens.
        QObject::connect(
            action, &QAction::triggered, parent,
            [=] {
                // Objects may have gone since the menu opened, so the list is made anew and an
                // empty one does nothing.
                if (const auto objects = ObjectsOf(id); !objects.empty()) act(objects);
            },
            Qt::QueuedConnection);
    };
    add(QObject::tr("Export To STL"),
        [parent](const auto& objects) { ExportObjects::Run(objects, ExportObjects::Format::Stl, parent); });
    add(QObject::tr("Save As"), [parent](const auto& objects) { objectcommands::SaveAs(objects, parent); });
    menu->popup(place);
}
