#include <QCheckBox>
#include <QLabel>
#include <QVBoxLayout>

#include "foundation/widgets/TButton.h"
#include "foundation/widgets/panels/TCADOverlayWidget.h"
#include "foundation/widgets/panels/TCollapsibleWidget.h"
#include "foundation/widgets/panels/TExclusiveCollapsibleContainerWidget.h"
#include "testing/gallery/Gallery.h"

using namespace gallery;

namespace {

TCollapsibleWidget* Panel(const char* title, bool open, bool plain = false, const char* icon = nullptr) {
    auto* const panel = new TCollapsibleWidget;
    panel->setHeaderText(title);
    if (icon) panel->setHeaderIcon(icon);
    panel->addToolWidget(new QCheckBox("Show the antagonist"), plain);
    panel->addToolWidget(new QCheckBox("Snap to the margin"), plain);
    panel->setFixedWidth(230);
    panel->setContentShowing(open);
    return panel;
}

QWidget* Column() {
    auto* const column = new TExclusiveCollapsibleContainerWidget;
    column->addWidget(Panel("Alignment", false));
    column->addWidget(Panel("Gingiva slots", true));
    column->addWidget(Panel("Occlusion", false));
    return column;
}

QWidget* Overlay() {
    auto* const view = new QLabel("3-D view");
    view->setFixedSize(420, 200);
    view->setStyleSheet("background: #30455c; color: white;");
    auto* const overlay = new TCADOverlayWidget(view);
    overlay->setOverlayWidth(180);
    overlay->setGeometry(view->rect());
    for (const char* text : {"Objects", "Sections"}) {
        auto* const panel = new QLabel(text);
        panel->setFixedHeight(70);
        panel->setStyleSheet("background: #1d2b3a; border: 1px solid #5c7690; color: white; padding: 6px;");
        overlay->addWidget(panel);
    }
    return view;
}

}  // namespace

GALLERY_PAGE(Panels) {
    AddRow(column, "Collapsible",
           {{"collapsed", Panel("Model editing", false)},
            {"expanded", Panel("Model editing", true)},
            {"disabled", Disabled(Panel("Model editing", true))}});
    auto* const twoButtons = Panel("Volume", true);
    twoButtons->addButton("Reset");
    AddRow(column, "",
           {{"with icon", Panel("Cut", true, false, "ik_cutByLasso_128.png")},
            {"plain", Panel("Library", true, true)},
            {"second button", twoButtons}});
    AddRow(column, "One at a time", {{"", Column()}, {"over a view", Overlay()}});
}
