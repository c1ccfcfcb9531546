/*
 * Shows standard Qt controls under the application's look, with one row for each kind. Helpers
 * build a control with sample content, and a new one is made for each cell because every state
 * needs its own widget. The single larger controls at the end are passed with an empty name, which
 * makes AddRow place them without a caption of their own.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QProgressBar>
#include <QRadioButton>
#include <QSlider>
#include <QSpinBox>
#include <QTabWidget>
#include <QTreeWidget>
#include <QVBoxLayout>

#include "testing/gallery/Gallery.h"

using namespace gallery;

namespace {

// Works for whatever has setChecked; passing false spells out the off state.
template <class W>
W* Checked(W* widget, bool on = true) {
    widget->setChecked(on);
    return widget;
}

// The suffix is only displayed, the value stays 12. It lies in the default range of 0 to 99; a
// value beyond that would be clamped.
QSpinBox* Spin() {
    auto* const box = new QSpinBox;
    box->setSuffix(" mm");
    box->setValue(12);
    return box;
}

QComboBox* Combo() {
    auto* const box = new QComboBox;
    box->addItems({"Bone level", "Tissue level"});
    return box;
}

// The range stays at Qt's default of 0 to 99, so 40 puts the handle somewhat left of the middle.
QSlider* Slider() {
    auto* const slider = new QSlider(Qt::Horizontal);
    slider->setFixedWidth(160);
    slider->setValue(40);
    return slider;
}

// Each item is constructed with its parent, which inserts and owns it; that is why the results of
// new can be dropped.
QTreeWidget* Tree() {
    auto* const tree = new QTreeWidget;
    tree->setHeaderLabels({"Name", "Diameter", "Length"});
    auto* const jaw = new QTreeWidgetItem(tree, {"Maxilla"});
    new QTreeWidgetItem(jaw, {"Implant 14", "4.1 mm", "10 mm"});
    new QTreeWidgetItem(jaw, {"Implant 16", "4.8 mm", "8 mm"});
    new QTreeWidgetItem(tree, {"Mandible"});
    // Expanding works only on an item that is already in a tree, which jaw is since its
    // construction. The current item is its first child, so the picture has a selected row inside
    // an open branch.
    jaw->setExpanded(true);
    tree->setCurrentItem(jaw->child(0));
    tree->setColumnWidth(0, 150);
    tree->setFixedSize(360, 150);
    return tree;
}

}  // namespace

GALLERY_PAGE(Controls) {
    auto* const text = new QLineEdit("Anna Berg");
    auto* const empty = new QLineEdit;
    empty->setPlaceholderText("Search patients");
    AddRow(column, "Text",
           {{"normal", text},
            {"placeholder", empty},
            {"hover", Hovered(new QLineEdit("14"))},
            {"disabled", Disabled(new QLineEdit("Locked"))}});
    AddRow(column, "Numbers", {{"normal", Spin()}, {"hover", Hovered(Spin())}, {"disabled", Disabled(Spin())}});
    AddRow(column, "Choice", {{"normal", Combo()}, {"hover", Hovered(Combo())}, {"disabled", Disabled(Combo())}});
    AddRow(column, "Check boxes",
           {{"off", new QCheckBox("Show nerve")},
            {"on", Checked(new QCheckBox("Show nerve"))},
            {"disabled", Disabled(Checked(new QCheckBox("Show nerve")))}});
    // Qt makes radio buttons with the same parent exclusive, and this row ends up in one window.
    // So just one of the three is checked, and the disabled one stays off. Checking a second would
    // clear the first.
    AddRow(column, "Radio buttons",
           {{"off", Checked(new QRadioButton("FDI"), false)},
            {"on", Checked(new QRadioButton("FDI"))},
            {"disabled", Disabled(new QRadioButton("FDI"))}});
    AddRow(column, "Sliders", {{"normal", Slider()}, {"hover", Hovered(Slider())}, {"disabled", Disabled(Slider())}});
    auto* const progress = new QProgressBar;
    progress->setValue(62);
    progress->setFixedSize(240, 18);
    AddRow(column, "Progress", {{"", progress}});
    auto* const tabs = new QTabWidget;
    // The pages are empty, as the height of 60 leaves room for little more than the tab bar. The
    // first tab added becomes the current one.
    for (const char* name : {"General", "Views", "Report"}) tabs->addTab(new QWidget, name);
    tabs->setFixedSize(300, 60);
    AddRow(column, "Tabs", {{"", tabs}});
    AddRow(column, "List", {{"", Tree()}});
}
