/*
 * Builds the library panel in one go: a top row with search and stepper, a row of list columns, a
 * row of preview cards and a bottom row of buttons. Small helpers make the widgets without a
 * parent; Qt gives them one when their layout is joined to the panel's, so the panel owns and
 * deletes them. The form just keeps pointers for whoever fills the lists and connects the signals,
 * as nothing is connected here. The order in which widgets are added is their order on screen.
 */
#include "stllib/chooser/LibraryForm.h"

#include <QCoreApplication>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>
#include <QVBoxLayout>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/TSwitcher.h"
#include "stllib/chooser/LibraryList.h"
#include "stllib/chooser/PartCard.h"

namespace stllib {

namespace {

// The form is no QObject and has no tr() of its own, so its texts are looked up in the context
// STLLibrary.
QString Tr(const char* text) {
    return QCoreApplication::translate("STLLibrary", text);
}

// The constructor installs the layout on owner, which must not have one yet.
template <class Layout>
Layout* Plain(QWidget* owner, int spacing) {
    auto* layout = new Layout(owner);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(spacing);
    return layout;
}

// role is the name of a dynamic property, which a style sheet can match to tell titles from hints.
QLabel* Text(const char* name, const QString& text, const char* role) {
    auto* label = Named(new QLabel(text), name);
    label->setProperty(role, true);
    return label;
}

/// A column with its title; what belongs to the title stands right of it.
struct Column {
    Column(const char* name, const QString& title, QWidget* beside = nullptr)
        : frame(Named(new QFrame, name)), layout(Plain<QVBoxLayout>(frame, 6)) {
        auto* head = new QHBoxLayout;
        head->addWidget(Text("", title, "mainFrameTitleSmall"));
        if (beside) head->addWidget(beside, 1);
        // The cast gives null for no widget at all, so a lone title gets the stretch and stays
        // left. A label fills the row itself; a stretch beside it would take half of its room.
        if (!qobject_cast<QLabel*>(beside)) head->addStretch(1);
        layout->addLayout(head);
    }
    // Must stay declared before layout, whose initializer uses it.
    QFrame* frame;
    QVBoxLayout* layout;
};

// The list takes the spare height and the caption keeps its own. The returned layout has no owner
// until the caller adds it to another.
QVBoxLayout* Titled(const QString& title, QWidget* list) {
    auto* column = new QVBoxLayout;
    column->setSpacing(3);
    column->addWidget(Text("", title, "hintText"));
    column->addWidget(list, 1);
    return column;
}

LibraryList* List(const char* name, const QString& spoken, bool canDeselect = false) {
    auto* list = Named(new LibraryList, name);
    list->setAccessibleName(spoken);
    list->canDeselect(canDeselect);
    // An explicit minimum replaces the list's own minimum size hint, so the many lists side by
    // side don't force the window wide.
    list->setMinimumSize(adjustWidth(64), adjustHeight(44));
    return list;
}

TSwitcher* ShowAll(const char* name) {
    auto* all = Named(new TSwitcher(TSwitcher::TextSwitch, nullptr), name);
    all->setText(Tr("Show all"));
    return all;
}

/// The choice in words, cut short when there is no room.
QLabel* Selection(const char* name) {
    QLabel* label = Text(name, {}, "hintText");
    // Ignored keeps the length of the text out of the layout's sums; otherwise a long choice would
    // widen its column and the window's minimum with it.
    label->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    return label;
}

TPButton* Button(const char* name, const QString& text, const char* icon) {
    auto* button = Named(new TPButton, name);
    button->setText(text);
    button->setProperty("okCancelButton", true);
    if (icon) button->setIcon(Icon(icon));
    button->setIconSize(adjustSz({16, 16}), false);
    return button;
}

}  // namespace

LibraryForm::LibraryForm(QWidget* panel) {
    auto* rows = new QVBoxLayout(panel);
    rows->setContentsMargins(14, 10, 14, 10);
    rows->setSpacing(10);

    auto* top = new QHBoxLayout;
    top->setSpacing(12);
    top->addWidget(Text("label_widget_title", Tr("Implant Library"), "dialogTitleLabel"));
    lineedit_search = Named(new QLineEdit, "lineedit_search");
    lineedit_search->setPlaceholderText(Tr("Search: 4.0x10, conical 3.5, article number"));
    lineedit_search->setClearButtonEnabled(true);
    lineedit_search->setMaximumWidth(adjustWidth(380));
    // Grows up to its maximum width; beyond that the free width goes to the two stretches, which
    // keep the stepper between them.
    top->addWidget(lineedit_search, 1);
    pushbutton_last_selected = Button("pushbutton_last_selected", Tr("Last Selected"), "TB_56_a");
    top->addWidget(pushbutton_last_selected);
    top->addStretch(1);
    implantStepper = Named(new QWidget, "implantStepper");
    auto* stepper = Plain<QHBoxLayout>(implantStepper, 8);
    // These buttons show only an icon, so the spoken text serves both as tooltip and as the name
    // for screen readers.
    const auto step = [&](const char* name, const char* icon, const QString& spoken) {
        auto* button = Named(new QToolButton, name);
        button->setIcon(ThemedIcon(icon));
        button->setIconSize(adjustSz({18, 18}));
        button->setToolTip(spoken);
        button->setAccessibleName(spoken);
        return button;
    };
    previousImplantBtn = step("previousImplantBtn", "prev", Tr("Previous implant"));
    nextImplantBtn = step("nextImplantBtn", "next", Tr("Next implant"));
    implantName = Text("implantName", {}, "mainFrameTitleSmall");
    // A braced list needs a single element type, and tool button and label pointers share just a
    // base, hence the casts.
    for (QWidget* part : {static_cast<QWidget*>(previousImplantBtn), static_cast<QWidget*>(implantName),
                          static_cast<QWidget*>(nextImplantBtn)})
        stepper->addWidget(part);
    // An explicit hide() outlasts showing the panel, so a panel with several implants has to show
    // the stepper itself.
    implantStepper->hide();
    top->addWidget(implantStepper);
    top->addStretch(1);
    cancelXButton = Named(new TPButton, "cancelXButton");
    cancelXButton->setProperty("closeXButton", true);
    cancelXButton->setIcon(Icon("TB_17_a"));
    cancelXButton->setIconSize(adjustSz({16, 16}), false);
    cancelXButton->setToolTip(Tr("Close"));
    cancelXButton->setAccessibleName(Tr("Close"));
    top->addWidget(cancelXButton);
    rows->addLayout(top);

    auto* columns = new QHBoxLayout;
    columns->setSpacing(18);
    // Lists and cards share the height 5 to 6, while the rows without a stretch keep their own: of
    // 880 pixels the lists get 400 and the cards 480, if their minimums allow it.
    rows->addLayout(columns, 5);

    label_implant_selection = Selection("label_implant_selection");
    // A Column is just two pointers and may go out of scope; its frame lives on in the panel.
    const Column implants("frame_implants", Tr("Implant"), label_implant_selection);
    auto* implantLists = new QHBoxLayout;
    listwidget_manufacturer = List("listwidget_manufacturer", Tr("Implant manufacturer"));
    listwidget_implant_model = List("listwidget_implant_model", Tr("Implant model"));
    listwidget_implant_sizes = List("listwidget_implant_sizes", Tr("Implant size"));
    implantLists->addLayout(Titled(Tr("Manufacturer"), listwidget_manufacturer), 5);
    implantLists->addLayout(Titled(Tr("Model"), listwidget_implant_model), 6);
    implantLists->addLayout(Titled(Tr("Sizes"), listwidget_implant_sizes), 3);
    implants.layout->addLayout(implantLists, 1);
    // 14 is the sum of the stretches inside, 5 + 6 + 3, as 9 is 5 + 4 for the sleeves, so a factor
    // means about the same width in these columns. The columns add up to 53: of 1060 pixels this
    // one gets 280, spacing aside.
    columns->addWidget(implants.frame, 14);

    label_abutment_selection = Selection("label_abutment_selection");
    const Column abutments("frame_abutment", Tr("Abutment"), label_abutment_selection);
    auto* abutmentLists = new QHBoxLayout;
    listwidget_abutment_manufacturer = List("listwidget_abutment_manufacturer", Tr("Abutment manufacturer"));
    listwidget_abutment_model = List("listwidget_abutment_model", Tr("Abutment model"));
    // The size can be taken back, which the implant's size list doesn't allow: in a choice the
    // abutment is optional, the implant isn't.
    listwidget_abutment_size = List("listwidget_abutment_size", Tr("Abutment size"), true);
    abutmentLists->addLayout(Titled(Tr("Manufacturer"), listwidget_abutment_manufacturer), 5);
    abutmentLists->addLayout(Titled(Tr("Model"), listwidget_abutment_model), 6);
    abutmentLists->addLayout(Titled(Tr("Sizes"), listwidget_abutment_size), 3);
    abutments.layout->addLayout(abutmentLists, 1);
    columns->addWidget(abutments.frame, 14);

    scAllAbutmentVisibiltiySwitch = ShowAll("scAllAbutmentVisibiltiySwitch");
    const Column scan("frame_scan_abutments", Tr("Scan Abutment"));
    frame_scan_abutments = scan.frame;
    listwidget_scan_abutment = List("listwidget_scan_abutment", Tr("Scan abutment"), true);
    scan.layout->addWidget(scAllAbutmentVisibiltiySwitch);
    scan.layout->addWidget(listwidget_scan_abutment, 1);
    columns->addWidget(scan.frame, 6);

    const Column secondary("frame_secondary", Tr("Secondary"));
    frame_secondary = secondary.frame;
    listwidget_secondary_abutment = List("listwidget_secondary_abutment", Tr("Secondary abutment"), true);
    listwidget_secondary_scan_abutment =
        List("listwidget_secondary_scan_abutment", Tr("Secondary scan abutment"), true);
    secondary.layout->addLayout(Titled(Tr("Abutment"), listwidget_secondary_abutment), 1);
    secondary.layout->addLayout(Titled(Tr("Scan Abutment"), listwidget_secondary_scan_abutment), 1);
    columns->addWidget(secondary.frame, 5);

    modelAllVisibilitySwitch = ShowAll("modelAllVisibilitySwitch");
    const Column analogs("frame_analog_models", Tr("Analog"));
    frame_analog_models = analogs.frame;
    // Unlike the scan and secondary lists, this one and the sleeve lists don't let the user click
    // a choice away.
    listwidget_model = List("listwidget_model", Tr("Analog"));
    analogs.layout->addWidget(modelAllVisibilitySwitch);
    analogs.layout->addWidget(listwidget_model, 1);
    columns->addWidget(analogs.frame, 5);

    label_sleeve_selection = Selection("label_sleeve_selection");
    const Column sleeves("frame_sleeve", Tr("Sleeve"), label_sleeve_selection);
    frame_sleeve = sleeves.frame;
    sleeveAllVisibilitySwitcher = ShowAll("sleeveAllVisibilitySwitcher");
    listwidget_sleeve_manufacturer = List("listwidget_sleeve_manufacturer", Tr("Sleeve manufacturer"));
    listwidget_sleeve = List("listwidget_sleeve", Tr("Sleeve"));
    auto* sleeveLists = new QHBoxLayout;
    sleeveLists->addLayout(Titled(Tr("Manufacturer"), listwidget_sleeve_manufacturer), 5);
    sleeveLists->addLayout(Titled(Tr("Models"), listwidget_sleeve), 4);
    sleeves.layout->addLayout(sleeveLists, 1);
    sleeves.layout->addWidget(sleeveAllVisibilitySwitcher);
    columns->addWidget(sleeves.frame, 9);

    auto* preview = Named(new QFrame, "frame_preview");
    auto* cards = Plain<QHBoxLayout>(preview, 10);
    // The implant's card has 3 of 15 parts and the six others 2 each: 300 and 200 of 1500 pixels,
    // spacing aside.
    const auto card = [&](const char* name, const QString& title, int stretch) {
        auto* part = Named(new PartCard(title), name);
        cards->addWidget(part, stretch);
        return part;
    };
    card_implant = card("card_implant", Tr("Implant"), 3);
    card_abutment = card("card_abutment", Tr("Abutment"), 2);
    card_scan_abutment = card("card_scan_abutment", Tr("Scan Abutment"), 2);
    card_secondary = card("card_secondary", Tr("Secondary Abutment"), 2);
    card_secondary_scan = card("card_secondary_scan", Tr("Secondary Scan"), 2);
    card_analog = card("card_analog", Tr("Analog"), 2);
    card_sleeve = card("card_sleeve", Tr("Sleeve"), 2);
    rows->addWidget(preview, 6);

    auto* bottom = new QHBoxLayout;
    bottom->setSpacing(10);
    bottom->addWidget(new QLabel(Tr("Secondary Components")));
    libraryStateSwitch = Named(new TSwitcher(TSwitcher::OnOffSwitch, nullptr), "libraryStateSwitch");
    // The visible words are in a separate label, so the switch needs them again as its accessible
    // name.
    libraryStateSwitch->setAccessibleName(Tr("Secondary Components"));
    bottom->addWidget(libraryStateSwitch);
    bottom->addStretch(1);
    btnImportLocalLib = Button("btnImportLocalLib", Tr("Import local library"), nullptr);
    btnManageDownloads = Button("btnManageDownloads", Tr("Manage Downloads"), nullptr);
    btnApply = Button("btnApply", Tr("Apply"), "TB_18_a");
    btnCancel = Button("btnCancel", Tr("Cancel"), "TB_17_a");
    // In a dialog, Enter presses the default button.
    btnApply->setDefault(true);
    for (QWidget* button : {btnImportLocalLib, btnManageDownloads, btnApply, btnCancel}) bottom->addWidget(button);
    rows->addLayout(bottom);
}

}  // namespace stllib
