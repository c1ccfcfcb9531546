/*
 * Shows the kit's buttons and switches, mostly a row for each kind and a cell for each state.
 * Factory functions build a new widget for every cell, since a widget can sit in one place only.
 * Down, On, Hovered and Disabled change a widget and return the same pointer, so they nest around
 * a factory call, as in Hovered(On(Tool(...))), and the result goes straight into AddRow.
 */
#include <QCoreApplication>
#include <QVBoxLayout>

#include "foundation/widgets/ColorButtons.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/TSwitcher.h"
#include "testing/gallery/Gallery.h"

using namespace gallery;

namespace {

// Auto-default is off so that the button made default on the page is the only one to ask for that
// look. Without an icon name the button has text alone.
TPButton* Push(const char* text, const char* icon = nullptr) {
    auto* const button = new TPButton;
    button->setAutoDefault(false);
    button->setText(text);
    if (icon) {
        button->setIconSize({18, 18}, false);
        button->setIcon(Icon(icon));
    }
    return button;
}

// The role is the name of a dynamic property that is set to true; null leaves the button without
// one. The button must be checkable, because a Qt button ignores setChecked otherwise and On would
// show nothing.
TButton* Tool(const char* icon, const char* role = nullptr) {
    auto* const button = new TButton;
    if (role) button->setProperty(role, true);
    button->setIcons(icon, icon, {}, {}, {});
    button->setIconSize({32, 32});
    button->setCheckable(true);
    return button;
}

// Checkable for the same reason as in Tool: the row has a toggled cell.
TButton* Beside(const char* text) {
    auto* const button = new TButton;
    button->setText(text);
    button->setCheckable(true);
    button->createColorSchemeBesideIcons("ik_cutByLasso_128.png", 26, 26);
    return button;
}

// Gives the pressed look without a click, so no clicked signal is sent.
template <class B>
B* Down(B* button) {
    button->setDown(true);
    return button;
}
template <class B>
B* On(B* button) {
    button->setChecked(true);
    return button;
}

TSwitcher* Switch(TSwitcher::SwitcherType type, bool on) {
    auto* const widget = new TSwitcher(type, nullptr);
    widget->setText("Show nerve");
    // The switch is turned on first and then set to the wanted state: for false it goes on and off
    // again, for true the second call asks for what it already has. The comma expression returns
    // the widget.
    return On(widget), widget->setChecked(on), widget;
}

}  // namespace

GALLERY_PAGE(Buttons) {
    // Reverses what Push set: this one button is both auto-default and default.
    TPButton* const primary = Push("Save", "TB_18_a");
    primary->setAutoDefault(true);
    primary->setDefault(true);
    AddRow(column, "Push buttons",
           {{"default", primary},
            {"normal", Push("Cancel", "IKD_32_01_a")},
            {"hover", Hovered(Push("Import"))},
            {"pressed", Down(Push("Import"))},
            {"disabled", Disabled(Push("Export", "TB_60_a"))}});
    // The empty string stands for a plain tool button. It becomes null below, so that Tool sets no
    // property, and the row is captioned "Tool buttons"; the other rows carry the role itself as
    // caption. Four roles with five states make twenty buttons.
    for (const char* role : {"", "mainToolbarButton", "wizardButton", "viewerIconButton"}) {
        const char* const property = *role ? role : nullptr;
        AddRow(column, *role ? role : "Tool buttons",
               {{"normal", Tool("ik_implant_128", property)},
                {"hover", Hovered(Tool("ik_implant_128", property))},
                {"toggled", On(Tool("ik_implant_128", property))},
                {"toggled hover", Hovered(On(Tool("ik_implant_128", property)))},
                {"disabled", Disabled(Tool("ik_implant_128", property))}});
    }
    AddRow(column, "Text beside",
           {{"normal", Beside("Cut")},
            {"hover", Hovered(Beside("Cut"))},
            {"toggled", On(Beside("Cut"))},
            {"disabled", Disabled(Beside("Cut"))}});
    auto* const ai = new TAIButton;
    ai->setText("Segment teeth");
    ai->setFixedSize(170, 36);
    ai->setProperty("mainButton", true);
    auto* const swatch = new QColorPushButton;
    swatch->SetColor({214, 120, 90});
    swatch->setFixedSize(36, 28);
    auto* const colour = new TColorButton("Colour", nullptr);
    colour->setColor({70, 150, 120});
    AddRow(column, "Others", {{"with badge", ai}, {"swatch", swatch}, {"colour", colour}});
    AddRow(column, "Switches",
           {{"off", Switch(TSwitcher::TextSwitch, false)},
            {"on", Switch(TSwitcher::TextSwitch, true)},
            {"disabled", Disabled(Switch(TSwitcher::TextSwitch, true))},
            {"plain", Switch(TSwitcher::PlainSwitch, true)},
            {"two words", Switch(TSwitcher::OnOffSwitch, false)}});
}
