/*
 * Shows the kit's asset list, its tree and its labels, each filled with sample entries. Assets
 * builds the list in its mixed state, and Filtered and HoveredRow each take a new one and change a
 * single thing, so the cells of that row can be compared. Presets and Picture serve in the same
 * way for the trees and labels.
 */
#include <QVBoxLayout>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Labels.h"
#include "foundation/widgets/TToolTipCombo.h"
#include "foundation/widgets/TTreeWidget.h"
#include "foundation/widgets/assetlist/STLListWidget.h"
#include "testing/gallery/Gallery.h"

using namespace gallery;

namespace {

STLListWidget* Assets() {
    auto* const list = new STLListWidget;
    list->setFixedSize(250, 190);
    list->addDeleteItem("Abutment straight.zip");
    QListWidgetItem* const chosen = list->addDeleteItem("Scan body 4.1.zip");
    list->addRemoteItem("Implant set, bone level.zip");
    list->addRemoteItem("Implant set, tissue level.zip");
    // The remote entries are to differ: the first is left as added, the second gets progress 0.6
    // below, and this one has its button pressed from code.
    list->itemWidget(list->addRemoteItem("Healing caps.zip"))->pressButton();
    list->addTextItem("Own models");
    // The entry is addressed by its name, so the text must equal the one it was added with.
    list->updateRemoteItemProgress("Implant set, tissue level.zip", 0.6f);
    list->setCurrentItem(chosen);
    return list;
}

STLListWidget* Filtered() {
    STLListWidget* const list = Assets();
    // Only the two implant sets have "set" in their names; the current entry, the scan body, does
    // not.
    list->ApplyFilter("set");
    return list;
}

STLListWidget* HoveredRow() {
    STLListWidget* const list = Assets();
    // There is no real pointer, so the hovered row is set directly. Counting from 0 in the order
    // of adding, row 2 is the first remote entry.
    list->setHoveredItemWidget(list->itemWidget(list->item(2)));
    return list;
}

TTreeWidget* Presets(bool black) {
    auto* const tree = new TTreeWidget;
    tree->setHeaderLabels({"Preset", "Window", "Level"});
    // The first element must name its type, because the type of the whole list is deduced from it;
    // the others can then be bare braces.
    for (const QStringList& texts :
         {QStringList{"Soft tissue", "400", "40"}, {"Bone", "2000", "500"}, {"Canal", "900", "300"}})
        tree->addTopLevelItem(new QTreeWidgetItem(texts));
    tree->setCurrentItem(tree->topLevelItem(1));
    tree->setFixedSize(330, 130);
    if (black) tree->setBlackStyleSheet();
    return tree;
}

/// As over a slice.
QWidget* BlackPresets() {
    auto* const view = new QWidget;
    // A style sheet without a selector also reaches child widgets, so the tree inside is affected
    // too.
    view->setStyleSheet("background: black;");
    auto* const tree = Presets(true);
    // There is no layout: the tree sits at the view's origin, and the view takes its fixed size of
    // 330 by 130 to enclose it exactly.
    tree->setParent(view);
    view->setFixedSize(tree->size());
    return view;
}

template <class Label>
Label* Picture() {
    auto* const label = new Label;
    label->setPixmap(IconPixmap("ik_implant_128", {48, 48}, {90, 160, 220}));
    return label;
}

}  // namespace

GALLERY_PAGE(Lists) {
    AddRow(column, "Assets",
           {{"normal", Assets()},
            {"pointer on a row", HoveredRow()},
            {"filter \"set\"", Filtered()},
            {"disabled", Disabled(Assets())}});
    AddRow(column, "Kept lists",
           {{"normal", Presets(false)}, {"over a slice", BlackPresets()}, {"disabled", Disabled(Presets(false))}});
    auto* const small = Picture<TClickLabel>();
    // Half the side of the 48 px picture, to show how the label deals with too little room.
    small->setFixedSize(24, 24);
    auto* const combo = new TToolTipCombo;
    combo->addItems({"Full crown", "Bridge"});
    AddRow(column, "Labels",
           {{"picture", Picture<TClickLabel>()},
            {"shrunk", small},
            {"disabled, in colour", Disabled(Picture<TNoGrayLabel>())},
            {"with tool tips", combo}});
}
