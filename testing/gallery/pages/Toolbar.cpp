#include <QLabel>
#include <QVBoxLayout>

#include "foundation/widgets/TButton.h"
#include "foundation/widgets/TMainToolbar.h"
#include "testing/gallery/Gallery.h"

namespace {

TMainToolbar* Toolbar(int width, const QString& patient) {
    auto* const toolbar = new TMainToolbar;
    const std::tuple<const char*, const char*, bool> entries[] = {
        {"TB_16_a", "Add patient", true}, {"TB_26_a", "Import", true},    {"TB_02_a", "Ruler", true},
        {"TB_68_a", "Layout", false},     {"TB_29_a", "Settings", false}, {"TB_08_a", "Help", false}};
    for (const auto& [icon, text, left] : entries) {
        auto* const button = new TButton;
        button->setProperty("mainToolbarButton", true);
        button->setIcons(icon, icon, {}, {}, {});
        toolbar->addButton(button, left);
        toolbar->initButtonAppearance(button, text);
    }
    toolbar->setFixedWidth(width);
    toolbar->setPatientName(patient);
    return toolbar;
}

}  // namespace

GALLERY_PAGE(Toolbar) {
    column->addWidget(Toolbar(1366, "Berg, Anna"));
    column->addWidget(Toolbar(1366, "Wolfeschlegelsteinhausenbergerdorff-Montgomery, Maximilian Alexander Ferdinand"));
}
