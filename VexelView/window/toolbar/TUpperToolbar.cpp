/*
 * Fills the planner's main toolbar and passes its clicks on to TMainForm. Buttons are found again
 * by their translated text, so Button() has to be given the same tr() text as the constructor
 * used. FitButtons shares out the width and runs after a change of size, patient name or offline
 * notice. The hint box starts as a child of the form but moves from view to view and can be
 * destroyed with one, which is why ShowHints checks for it and makes it again.
 */
#include "VexelView/window/toolbar/TUpperToolbar.h"

#include <QLabel>
#include <QLayout>
#include <QMenu>

#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/settings/SettingsDialog.h"
#include "VexelView/window/toolbar/CommandKeys.h"
#include "foundation/cloud/HelpSupportUtil.h"
#include "foundation/reports/dialogs/reportIssue.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/HelpMenu.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/xBackgroundOverlay.h"

TUpperToolbar::TUpperToolbar(TMainForm& window)
    : TMainToolbar(&window), form(window), hints(new THintWidget(&window)), measurementMenu(new QMenu(this)) {
    setObjectName("upperToolbar");
    setMinimumHeight(53);
    setContextMenuPolicy(Qt::PreventContextMenu);
    layout()->setContentsMargins(0, 0, 0, 0);
    hints->hide();

    const auto onClick = [this](TButton* button, auto&& act) { connect(button, &TButton::clicked, this, act); };
    TButton* const save = Named(Add("TB_60_a", tr("Save"), true), "saveProjectButton");
    // The keys are read from the settings once, while the toolbar is built.
    save->setShortcut(GetKeys(CommandKeys::Save));
    onClick(save, [this] { form.SaveProjectFile(); });
    onClick(Add("TB_03_a", tr("Reset"), true), [this] { resetView(); });
    onClick(Named(Add("TB_68_a", tr("Layout"), true), "btnChangeLayout"), [this] { form.ChooseLayout(); });
    onClick(Add("TB_07_a", tr("Screenshot"), true), [this] { takeScreenshot(); });
    connect(AddToggle("TB_06_a", tr("W/L"), true), &TButton::toggled, this, &TUpperToolbar::toggleContrast);
    TButton* const ruler = Add("TB_02_a", tr("Ruler"), true);
    ruler->setPopup(measurementMenu);
    // Measurements come and go between two openings, so the list of them is made anew each time.
    connect(measurementMenu, &QMenu::aboutToShow, this, &TUpperToolbar::GenerateMeasurementMenu);

    AddCloudStatus();
    TButton* const undo = Add("TB_04_a", tr("Undo"), false);
    undo->setShortcut(GetKeys(CommandKeys::Undo));
    onClick(undo, [this] { form.Undo(); });
    TButton* const redo = Add("TB_05_a", tr("Redo"), false);
    redo->setShortcut(GetKeys(CommandKeys::Redo));
    onClick(redo, [this] { form.Redo(); });
    TButton* const info = AddToggle("TB_09_a", tr("Info"), false);
    // Set before the connection below, so that the stored state does not run toggleInfo as if the
    // user had clicked.
    info->setChecked(ReadIntegerSetting("Implant", "ShowImplantInfo", 1) == 1);
    connect(info, &TButton::toggled, this, &TUpperToolbar::toggleInfo);
    onClick(Add("TB_29_a", tr("Settings"), false), [this] { settingsSelected(); });
    TButton* const help = Add("TB_08_a", tr("Help"), false);
    auto* const helpMenu = new QMenu(help);
    help->setPopup(helpMenu);
    connect(helpMenu, &QMenu::aboutToShow, this, [this, helpMenu] { FillHelpMenu(*helpMenu); });
    onClick(Add("exit", tr("Exit"), false), [this] { form.close(); });
    // Starts with both buttons disabled; they have to exist by now, as ShowUndo uses them without
    // a check.
    ShowUndo({}, {});
    // Leads to FitButtons, which reads cloudStatus, so it has to come after AddCloudStatus.
    setPatientName({});
    WearEdition();
    const EProjectSaveMode mode = form.Services.SaveMode;
    // What follows is for two save modes alone. It comes after WearEdition, which looks for the
    // button under its text "Save" and would set its icon colours over these.
    if (mode != EProjectSaveMode::DeepLink && mode != EProjectSaveMode::ZazadazOrder) return;
    save->setIcons("ik_zazAdaz", {}, {}, {}, {});
    save->setIconStandard();
    save->setHintText(tr("Save on Zazadaz"));
    save->setTextAlign(tr("Save on Zazadaz"), Qt::ToolButtonTextUnderIcon);
    resizeAllButtons();
}

// Colours the icons for up to two styles. With both settings on, the second one paints over the
// first, and just Help and Info keep the colours of the first. The texts must belong to existing
// buttons, as the result of Button() is used unchecked.
void TUpperToolbar::WearEdition() {
    const QColor sky("#12a4de"), night("#00244b");
    if (ReadIntegerSetting("MainSettings", "YarrelStyle", 0) != 0) {
        for (const QString& text : {tr("Help"), tr("Save"), tr("Reset"), tr("Screenshot"), tr("Ruler")})
            Button(text)->makeIconCustom(sky, Qt::blue, night, true, false);
        for (const QString& text : {tr("W/L"), tr("Info")})
            Button(text)->makeIconCustom(sky, "#ffff64", night, true, false);
        Button(tr("Layout"))->makeIconCustom(sky, sky, night, true, false);
    }
    if (ReadIntegerSetting("MainSettings", "pemricStyle", 0) == 0) return;
    for (const QString& text : {tr("Save"), tr("Reset"), tr("Layout"), tr("Screenshot"), tr("W/L"), tr("Ruler")})
        Button(text)->makeIconCustom(Qt::white, Qt::white, "#c80e16", false, false);
}

TButton* TUpperToolbar::Add(const QString& icon, const QString& text, bool left) {
    auto* const button = new TButton(icon, icon, this);
    button->setProperty("mainToolbarButton", true);
    initButtonAppearance(button, text);
    button->setIconStandard();
    addButton(button, left);
    return button;
}

// Callers that connect to toggled should set the first state before they do, as the constructor
// does for Info.
TButton* TUpperToolbar::AddToggle(const QString& icon, const QString& text, bool left) {
    TButton* const button = Add(icon, text, left);
    button->setCheckable(true);
    button->makeIconGreenOnToggle();
    return button;
}

void TUpperToolbar::AddCloudStatus() {
    cloudStatus = Named(new QWidget, "cloudConnectionStatusWidget");
    cloudStatus->setToolTip(tr("Offline, Some functionality will be limited."));
    auto* const row = new QHBoxLayout(cloudStatus);
    row->setContentsMargins(0, 4, 0, 4);
    row->setSpacing(6);
    auto* const icon = new QLabel;
    icon->setPixmap(IconPixmap("alert-triangle", adjustSz({18, 18}), QColor(240, 190, 90)));
    row->addWidget(icon);
    auto* const texts = new QVBoxLayout;
    texts->setSpacing(0);
    auto* const title = new QLabel(tr("Offline"));
    title->setProperty("cloudStatusTitle", true);
    auto* const message = new QLabel(tr("Some functionality will be limited."));
    message->setProperty("cloudStatusMessage", true);
    texts->addWidget(title);
    texts->addWidget(message);
    row->addLayout(texts);
    ui->horizontalLayout_6->addWidget(cloudStatus);
    cloudStatus->hide();
    // The notice starts hidden and can appear only where there is both a service to follow and a
    // client; elsewhere it stays hidden.
    if (const auto& follow = HelpSupportUtil::services().followLine; follow && form.Services.Client)
        follow(form.Services.Client, this, [this](bool isAlive) { SetCloudConnectionAlive(isAlive); });
}

void TUpperToolbar::SetCloudConnectionAlive(bool alive) {
    // The visibility has to change first, because FitButtons reserves room for the notice
    // according to isHidden().
    cloudStatus->setVisible(!alive);
    FitButtons();
}

void TUpperToolbar::FillHelpMenu(QMenu& menu) {
    // The menu is filled at every opening, and without this its entries would double.
    menu.clear();
    // The menu must be gone from the picture.
    menu.addAction(tr("Report Issue"), this, [this] { form.dispatch([this] { ReportIssue(&form); }); });
    AddHelpPages(menu, form.Services.Client, this);
}

// Buttons.

TButton* TUpperToolbar::Button(const QString& text) const {
    // Compares with the text on the button, in the language of the user. An unknown text gives
    // null, which EnableButton passes over.
    for (TButton* const button : buttons) {
        if (button->text() == text) return button;
    }
    return nullptr;
}

void TUpperToolbar::EnableButton(const QString& text, bool on) {
    if (TButton* const button = Button(text)) button->setEnabled(on);
}

// An empty name means there is nothing to take back or repeat. With undo as "Add Implant" the
// button is enabled and its tip reads "Undo Add Implant"; with an empty one it is disabled and
// reads "Nothing to Undo".
void TUpperToolbar::ShowUndo(const QString& undo, const QString& redo) {
    const auto show = [this](const QString& text, const QString& name, const QString& nothing) {
        TButton* const button = Button(text);
        button->setEnabled(!name.isEmpty());
        button->setToolTip(name.isEmpty() ? nothing : text + ' ' + name);
    };
    show(tr("Undo"), undo, tr("Nothing to Undo"));
    show(tr("Redo"), redo, tr("Nothing to Redo"));
}

void TUpperToolbar::settingsSelected(int page) {
    // Lives until the end of the method, so the window stays dimmed while the dialog runs.
    const auto dimming = xBackgroundOverlay::ShowScoped(&form, 0.5);
    SettingsDialog(form, page).exec();
}

void TUpperToolbar::setPatientName(const QString& name) {
    TMainToolbar::setPatientName(name);
    // Taken between the two calls: the base class has just set the name, and FitButtons is about
    // to overwrite the label's width. The value is the most that FitButtons gives the title later,
    // unless it is below the minimum.
    titleWidth = ui->titleLbl->width();
    FitButtons();
}

void TUpperToolbar::resizeEvent(QResizeEvent* event) {
    TMainToolbar::resizeEvent(event);
    FitButtons();
}

/// On small screens the buttons share what the patient's name leaves, and the name gives way to them.
void TUpperToolbar::FitButtons() {
    // isHidden() asks whether a button was hidden itself, so buttons count even before the window
    // is on screen, when isVisible() would be false for them.
    const auto shown = int(std::count_if(buttons.begin(), buttons.end(), [](TButton* b) { return !b->isHidden(); }));
    // Also guards the division by shown below.
    if (shown == 0) return;
    const int gaps = adjustWidth(120) + (cloudStatus->isHidden() ? 0 : cloudStatus->sizeHint().width());
    const int full = shown * adjustWidth(90);
    // The title gets what full buttons leave, at least 200 and at most its own width. At scale 1,
    // with 12 buttons in 1366 pixels and no notice, 1366 - 120 - 1080 = 166 is left, so the title
    // gets 200. The inner max keeps the upper limit from falling below the lower one, which
    // std::clamp does not allow.
    const int title = std::clamp(width() - gaps - full, adjustWidth(200), std::max(adjustWidth(200), titleWidth));
    for (QLabel* const label : {ui->patientNameLbl, ui->titleLbl}) label->setFixedWidth(title);
    const int room = (width() - gaps - title) / shown;
    for (TButton* const button : buttons) {
        const int text = button->fontMetrics().horizontalAdvance(button->text());
        // In that example room is 1046 / 12 = 87, and a button with a text of 40 becomes 87 wide.
        // On 1920 pixels with a title of 400, room is 116 and the same button stops at 90. A long
        // text always keeps its own width plus 8, even if the row then needs more than there is.
        button->setFixedWidth(std::clamp(room, text + 8, std::max(text + adjustWidth(20), adjustWidth(90))));
    }
}

// The mouse legend.

void TUpperToolbar::ShowHints(QWidget* window) {
    if (!hints) {  // its window took it along
        hints = new THintWidget(&form);
        hints->hide();
    }
    // Slices have their scale in that corner.
    const auto* const view = qobject_cast<TPresenterWindow*>(window);
    // Null or another kind of window gives no view, and then no padding and no legend.
    hints->setPadding(0, view && !Is3DLike(view->GetImageType()) ? adjustHeight(34) : 0);
    // What the mouse does in views of the CAD module is another thing.
    hints->MoveTo(ReadIntegerSetting("MainSettings", "ShowHint", 1) == 1 ? window : nullptr, view);
}
