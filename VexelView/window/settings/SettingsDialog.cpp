/*
 * Builds the settings dialog page by page, ties its controls to the stored settings and brings the
 * open windows up to date after OK. Small helpers create, name and place the controls, and most of
 * these are registered with `fields`. accept stores the registered ones together and then calls
 * Apply, which makes the views and objects take over the new values; reject leaves them unwritten.
 * The crosshair boxes and the tool pages stay outside this path and act at once. Object names
 * matter, because LeaveOutPlanning finds pages and controls by them.
 */
#include "VexelView/window/settings/SettingsDialog.h"

#include <QButtonGroup>
#include <QComboBox>
#include <QFrame>
#include <QGridLayout>
#include <QLabel>
#include <QSlider>
#include <QTabBar>
#include <QTabWidget>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VolumeSource.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/IconColouring.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xColorScheme.h"
#include "foundation/widgets/xError.h"
#include "stllib/chooser/GuideToolArchive.h"
#include "stllib/chooser/GuideToolEditor.h"

// These serve twice: as standard values of the two swatches and in the reset button's handler.
// They are text because BindText stores these colours as text.
static constexpr const char *GradientBottom = "41, 110, 179", *GradientTop = "8, 18, 28";

// A page is a column of groups: a heading over a grid.

static QVBoxLayout* Page() {
    // The layout sits on a new widget without a parent. The page functions return that widget
    // through parentWidget(), and the tab widget becomes its owner when the page is added.
    auto* const column = new QVBoxLayout(new QWidget);
    column->setContentsMargins(0, adjustHeight(8), 0, 0);
    column->setSpacing(adjustHeight(8));
    return column;
}

// The grid is nested in the page's layout, so whatever is placed in it becomes a child of the
// page. Callers choose rows and columns themselves.
static QGridLayout* Group(QVBoxLayout* page, const QString& title) {
    auto* const head = new QFrame;
    head->setProperty("groupHeaderFrame", true);
    auto* const row = new QHBoxLayout(head);
    row->setContentsMargins(0, adjustHeight(6), 0, adjustHeight(3));
    row->addWidget(new QLabel(title));
    page->addWidget(head);
    auto* const grid = new QGridLayout;
    grid->setHorizontalSpacing(adjustWidth(16));
    grid->setVerticalSpacing(adjustHeight(8));
    page->addLayout(grid);
    return grid;
}

// Takes two cells: the label at `column`, the control right of it. The next pair in a row
// therefore starts at column + 2. The control isn't bound yet, so that the caller can set range
// and decimals first.
template <class Control>
Control* SettingsDialog::Labelled(QGridLayout* grid, int row, int column, const char* name, const QString& text) {
    auto* const control = Named(new Control, name);
    auto* const label = new QLabel(text);
    label->setBuddy(control);
    grid->addWidget(label, row, column);
    grid->addWidget(control, row, column + 1);
    return control;
}

// Spans two columns, as much as a label with its control from Labelled, so that both kinds line up
// in one grid.
TSwitcher* SettingsDialog::Switch(QGridLayout* grid, int row, int column, const char* name, const QString& text,
                                  Key key, bool standard) {
    auto* const control = Named(new TSwitcher, name);
    control->setText(text);
    grid->addWidget(control, row, column, 1, 2);
    fields.Bind(control, key, standard);
    return control;
}

// The stored value is already shown when this returns. A range that the caller sets on the result
// cuts that value afterwards; a control that needs its limits before the value arrives has to be
// built with Labelled and bound by hand.
QDoubleSpinBox& SettingsDialog::Number(QGridLayout* grid, int row, int column, const char* name, const QString& text,
                                       const QString& unit, Key key, double standard) {
    auto* const control = Labelled<NumberBox>(grid, row, column, name, text);
    control->setSuffix(unit);
    control->setSingleStep(0.5);
    fields.Bind(control, key, standard);
    return *control;
}

// The button comes first and its label second, the other way round than in Labelled. Binding is
// left to the caller because some colours are stored as colours and others as text. The chosen
// colour stays in the button until the fields are stored.
TButton* SettingsDialog::Swatch(QGridLayout* grid, int row, int column, const char* name, const QString& text) {
    auto* const button = Named(new TButton, name);
    button->setFixedSize(adjustSz({27, 27}));
    button->setIconSize(button->size() * 0.66);
    // The button bears no text of its own, so a screen reader needs this name.
    button->setAccessibleName(text);
    connect(button, &TButton::clicked, button, &TButton::showColorDialogue);
    grid->addWidget(button, row, column);
    grid->addWidget(new QLabel(text), row, column + 1);
    return button;
}

// Fills three columns of the row: label, slider and the rate in words. `key` is looked up in the
// group "Volume".
void SettingsDialog::Speed(QGridLayout* grid, int row, const char* name, const QString& text, const char* key,
                           double standard) {
    auto* const slider = Labelled<QSlider>(grid, row, 0, name, text);
    slider->setOrientation(Qt::Horizontal);
    slider->setRange(1, 100);
    auto* const value = Named(new QLabel, (QByteArray(name) + "Lbl").constData());
    // The label's name is derived from the slider's: "hqRenderSpeed" gives "hqRenderSpeedLbl".
    value->setMinimumWidth(adjustWidth(60));
    value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    grid->addWidget(value, row, 2);
    const auto show = [value](int rate) { value->setText(tr("%1 fps").arg(rate)); };
    connect(slider, &QSlider::valueChanged, value, show);
    fields.Bind(slider, {"Volume", key}, standard);
    // Binding doesn't always emit valueChanged. setRange has already moved the slider from 0 to 1,
    // so a stored rate of 1 changes nothing, and without this call the label would stay empty.
    show(slider->value());
}

// Pages.

QWidget* SettingsDialog::GeneralPage() {
    QVBoxLayout* const page = Page();
    QGridLayout* grid = Group(page, tr("General"));
    // Built by hand instead of with Number, because whole minutes and the maximum have to be in
    // place before the stored value is shown. With a maximum of 240, a stored 500 appears as 240.
    auto* const autosave = Labelled<NumberBox>(grid, 0, 0, "autosaveInterval", tr("Autosave interval:"));
    autosave->setDecimals(0);
    autosave->setMaximum(240);
    autosave->setSuffix(tr(" min"));
    fields.Bind(autosave, {"MainSettings", "AutoSaveInterval"}, 10);
    const QString mm = tr(" mm"), degrees = tr("°");
    Number(grid, 0, 2, "crossSectionSize", tr("Cross Section Size:"), mm, {{}, "CrossSectionSize"}, 50);
    Number(grid, 1, 0, "edtCenterlineThicknessTop", tr("Top Centerline size on 3D:"), mm,
           {"Implant", "Top_Centerline_Thickness"}, 1);
    Number(grid, 1, 2, "edtCenterlineThickness", tr("Bottom Centerline size on 3D:"), mm,
           {"Implant", "Centerline_Thickness"}, 0.5);
    Number(grid, 2, 0, "implantStepValueSetting", tr("Precise movement step:"), mm, {"ImplantStepTool", "StepValue"},
           0.25);
    Number(grid, 2, 2, "implantRotationStepValue", tr("Precise Rotation step:"), degrees,
           {"ImplantStepTool", "StepRotationValue"}, 0.2)
        .setRange(0.01, 10);  // with 0 the keys would turn nothing
    // Kept in a member because the constructor notes its state and accept compares against that to
    // decide about the restart message.
    useUSStyleToothMap = Switch(grid, 3, 0, "useUSStyleToothMap", tr("Use US style tooth chart"),
                                {"MainSettings", "UseUSToothMap"}, false);
    Switch(grid, 3, 2, "snapToImplant", tr("Snap To Implant"), {"MainSettings", "AlwaysSnapToImplant"}, false)
        ->setToolTip(tr("Always align the axis to the implant"));
    Switch(grid, 4, 0, "RefreshAll2D", tr("Refresh all 2D images while moving implants and objects"),
           {"MainSettings", "RefreshAll2D"}, true);
    Switch(grid, 4, 2, "useAllAbutmentManufacturers", tr("Show all the abutment manufacturers"),
           {{}, "ShowAllAbutmentManufacturers"}, false);
    Switch(grid, 5, 0, "showCPRScoutPlane", tr("Show CPR Scout Plane"), {{}, "Show_CPR_Scout_Plane"}, false);
    Switch(grid, 5, 2, "cbShowHints", tr("Show hint window"), {"MainSettings", "ShowHint"}, true);
    Switch(grid, 6, 0, "swMouseMode", tr("Use left mouse button instead of right for rotation in 3D"),
           {"MainSettings", "MouseMode3D"}, true);
    Switch(grid, 6, 2, "swLightGizmo", tr("Use light 3D transform gizmo"), {"Custom", "LIGHT_GIZMO_ON"}, false);
    // The minimum precedes binding, so a stored factor below 1 is shown as 1, and OK stores that.
    auto* const letters = Labelled<NumberBox>(grid, 7, 0, "infoTextScaleFactor", tr("Info Text Scale Factor:"));
    letters->setDecimals(1);
    letters->setMinimum(1);
    letters->setSingleStep(0.1);
    fields.Bind(letters, {"InfoLabel", "ScaleFactor"}, 1);
    Switch(grid, 7, 2, "showBLAngle", tr("Show BL angle"), {"Implant", "ShowBLAngle"}, false)
        ->setToolTip(tr("How far the selected implant leans, in cross-sections"));
    Switch(grid, 8, 0, "showImplantSteps", tr("Show implant step buttons"), {"ImplantStepTool", "ShowSteps"}, true);

    AddCrosshairs(Group(page, tr("Crosshair type")));
    grid = Group(page, tr("3D Window"));
    gradient3DStart = Swatch(grid, 0, 0, "gradient3DStart", tr("Background gradient bottom"));
    gradient3DEnd = Swatch(grid, 0, 2, "gradient3DEnd", tr("Background gradient top"));
    fields.BindText(gradient3DStart, {COLOR_SCHEME, "BackgroundStart"}, GradientBottom);
    fields.BindText(gradient3DEnd, {COLOR_SCHEME, "BackgroundEnd"}, GradientTop);
    auto* const reset = Named(new QPushButton(tr("Reset background gradient")), "reset3DGradient");
    // In a dialog, a push button with autoDefault would take the Enter key when it has the focus.
    // Enter is meant for OK.
    reset->setAutoDefault(false);
    // Just the swatches change here. The colours are written with the other fields on OK, so
    // Cancel also drops a reset.
    connect(reset, &QPushButton::clicked, this, [this] {
        gradient3DStart->setColorToButton(SchemeColor("BackgroundStartDefault", GradientBottom));
        gradient3DEnd->setColorToButton(SchemeColor("BackgroundEndDefault", GradientTop));
    });
    grid->addWidget(reset, 0, 4);
    AddWindow(Group(page, tr("Default Brightness/Contrast")));
    page->addStretch();
    return page->parentWidget();
}

// These boxes aren't registered with `fields`: a click calls the toolbar at once, and Cancel
// doesn't take it back. The mode numbers follow neither the columns nor the order of the calls, so
// each box must keep its number together with its toolbar method.
void SettingsDialog::AddCrosshairs(QGridLayout* grid) {
    auto* const choice = new QButtonGroup(this);
    const int now = ReadIntegerSetting("coordinateSystem", "displayMode", 2);
    int column = 0;
    const auto add = [&](const char* name, const QString& text, int mode, void (TUpperToolbar::*show)()) {
        auto* const box = Named(new QCheckBox(text), name);
        box->setAutoExclusive(true);
        choice->addButton(box);
        // The handler listens to clicked, which setChecked doesn't emit. Opening the dialog
        // therefore leaves the crosshair as it is.
        box->setChecked(mode == now);
        connect(box, &QCheckBox::clicked, form.UpperToolbar, show);
        grid->addWidget(box, 0, column++);
    };
    add("alwaysShowCordinatesButton", tr("Full"), 2, &TUpperToolbar::showCoordinates);
    add("smallCordinatesButton", tr("Centered"), 3, &TUpperToolbar::smallCoordinates);
    add("normalCoordinatesButton", tr("Small"), 0, &TUpperToolbar::normalCoordinates);
    add("hideCordinatesButton", tr("Invisible"), 1, &TUpperToolbar::hideCoordinates);
}

void SettingsDialog::AddWindow(QGridLayout* grid) {
    auto* const kind = Named(new QComboBox, "cmbDefaultWLType");
    // The index of the choice is what gets stored, and ShowDefaultContrast tests it for 1 and 2.
    // Reordering the entries would change the meaning of settings that users already have.
    kind->addItems({tr("Read W/L from DICOM files"), tr("Define custom W/L values"), tr("Use Auto Contrast")});
    fields.Bind(kind, {{}, "Override_DefaultWL"}, 1);
    grid->addWidget(kind, 0, 0);
    auto* const width = Labelled<WholeNumberBox>(grid, 0, 1, "edtWW", tr("WW:"));
    auto* const level = Labelled<WholeNumberBox>(grid, 0, 3, "edtWL", tr("WL:"));
    // Both boxes can be edited just with entry 1, the custom values. `kind` was bound before the
    // connection exists, so its present index has to be applied by hand once. The range comes
    // before the binding below, since a level may be negative.
    for (QSpinBox* const box : {width, level}) {
        box->setRange(-10000, 10000);
        const auto enable = [box](int index) { box->setEnabled(index == 1); };
        connect(kind, QOverload<int>::of(&QComboBox::currentIndexChanged), box, enable);
        enable(kind->currentIndex());
    }
    fields.Bind(width, {{}, "DefaultWW"}, 4000);
    fields.Bind(level, {{}, "DefaultWL"}, 1000);
    grid->setColumnStretch(5, 1);
}

QWidget* SettingsDialog::ImplantPage() {
    QVBoxLayout* const page = Page();
    QGridLayout* grid = Group(page, tr("Warnings"));
    Switch(grid, 0, 0, "chkShowCollisionWarningMessage", tr("Show warnings pop-up"),
           {"Implant", "Show_Collision_Message"}, true);
    Switch(grid, 1, 0, "enableNerveWarning", tr("Nerve Warning"), {"Implant", "Enable_Nerve_Warning"}, true);
    Number(grid, 1, 2, "minDistanceFromNerve", tr("Minimum Distance From Nerve:"), tr(" mm"),
           {"Implant", "Nerve_Warning_Distance"}, 2);
    Switch(grid, 2, 0, "chkShowSecurityZone", tr("Security Zone"), {"Implant", "Security_Zone_Visible"}, true);
    Number(grid, 2, 2, "edtSecurityZone", tr("Security Zone Size:"), tr(" mm"), {"Implant", "Security_Zone_Size"}, 1.5);
    auto* const transparency = Labelled<QSlider>(grid, 3, 2, "sldSecurityZone", tr("Security Zone Transparency:"));
    transparency->setOrientation(Qt::Horizontal);
    // The range has to precede Bind, or a stored value above the slider's initial maximum of 99
    // would be cut to it.
    transparency->setRange(1, 100);
    fields.Bind(transparency, {"Implant", "Security_Zone_Transparency"}, 20);

    grid = Group(page, tr("Manufacturing"));
    int column = 0;
    // Both settings are called "Tolerance" and differ in their group alone. The column advances by
    // two, for the label and the box.
    for (const auto& [name, text, group] : {std::tuple("toleranceGuide", tr("Tolerance for Guides"), "Guides"),
                                            {"toleranceModel", tr("Tolerance for Models"), "ModelTools"}}) {
        auto* const tolerance = Labelled<NumberBox>(grid, 0, column, name, text);
        tolerance->setSingleStep(0.01);
        tolerance->setSuffix(tr(" mm"));
        fields.Bind(tolerance, {group, "Tolerance"}, 0.12);
        column += 2;
    }

    grid = Group(page, tr("Default colors"));
    int place = 0;
    // Three swatches fit in a row, and each takes two columns with its label. The eighth,
    // modelColorBtn, has place 7: row 7 / 3 = 2, column 7 % 3 * 2 = 2, with its label in column 3.
    // The order of the calls is thus the order on screen.
    const auto color = [&](const char* name, const QString& text, Key key, QColor standard) {
        fields.Bind(Swatch(grid, place / 3, place % 3 * 2, name, text), std::move(key), standard);
        ++place;
    };
    color("implantColorBtn", tr("implant color"), {"Implant", "Color"}, {0, 255, 0});
    color("nerveColorBtn", tr("nerves color"), {"Implant", "Nerve_Color"}, {255, 85, 255});
    color("prosthesisColorBtn", tr("prosthesis scan STL color"), {"Implant", "Prosthesis_Color"}, Qt::white);
    color("abutmentColorButton", tr("abutment color"), {"Implant", "Abutment_Color"}, {255, 170, 0});
    color("collisionColorButton", tr("collision color"), {"Implant", "Collision_Color"}, {253, 0, 0});
    color("teethColorBtn", tr("teeth scan STL color"), {"Implant", "Model_Color"}, {255, 170, 127});
    color("securityZoneColorBtn", tr("security zone color"), {"Implant", "Security_Zone_Color"}, {170, 255, 127});
    color("modelColorBtn", tr("model tools color"), {"ModelTools", "Color"}, {0, 0, 255});
    color("guidesColorBtn", tr("guides color"), {"Guides", "Color"}, {236, 180, 9});
    color("sleevesColorBtn", tr("sleeves color"), {"Sleeves", "Color"}, {0, 170, 0});
    color("teeth_objectColorBtn", tr("teeth color"), {"Implant", "Teeth_Color"}, Qt::white);
    page->addStretch();
    return page->parentWidget();
}

// The three speeds show frames per second and share Speed. The peeling slider is built by hand
// because it has no rate label and belongs to another group of settings.
QWidget* SettingsDialog::VolumePage() {
    QVBoxLayout* const page = Page();
    QGridLayout* const grid = Group(page, tr("3D Image"));
    Speed(grid, 0, "hqRenderSpeed", tr("High quality rendering speed"), "HighRenderQuality", 1);
    Speed(grid, 1, "lowRenderSpeed", tr("Interactive rendering speed"), "LowRenderQuality", 30);
    Speed(grid, 2, "flyRenderSpeed", tr("Fly/Perspective rendering speed"), "FlyRenderQuality", 10);
    Switch(grid, 3, 0, "useHDrender", tr("Use hardware rendering (requires restart)"), {"Volume", "USE_GPU"}, true);
    Switch(grid, 4, 0, "useDepthPeeling", tr("Use depth peeling (requires restart)"),
           {"Rendering", "USE_DEPTH_PEELING"}, true);
    auto* const peeling =
        Labelled<QSlider>(grid, 5, 0, "sldDepthPeelingQuality", tr("High quality depth peeling (requires restart)"));
    peeling->setOrientation(Qt::Horizontal);
    peeling->setRange(1, 100);
    peeling->setToolTip(tr("Left: best, right: fastest"));
    fields.Bind(peeling, {"Rendering", "DEPTH_PEELING_QUALITY"}, 50);
    page->addStretch();
    return page->parentWidget();
}

QWidget* SettingsDialog::SegmentationPage() {
    QVBoxLayout* const page = Page();
    QGridLayout* const grid = Group(page, tr("Default colors"));
    // This colour is stored as text, unlike the default colours of the implant page, so it needs
    // BindText.
    fields.BindText(Swatch(grid, 0, 0, "boneThresholdColorBtn", tr("bone threshold color")),
                    {"Segmentation", "Bone_Threshold_Color"}, "0, 255, 0");
    grid->setColumnStretch(1, 1);
    page->addStretch();
    return page->parentWidget();
}

QWidget* SettingsDialog::ShortcutsPage() {
    QVBoxLayout* const page = Page();
    QGridLayout* const grid = Group(page, tr("General"));
    // The numbers are stored, not the places in the list. Entries can be rearranged, but a changed
    // number would turn a user's stored key into another one.
    const std::pair<const char*, int> keys[] = {{"SHIFT", 0}, {"CTRL", 1}, {"ALT", 2}, {"F1", 3},
                                                {"F2", 4},    {"F3", 5},   {"F4", 12}};
    int row = 0;
    // Adds one row with two key choices. The first box must hold a key; the second can be "None",
    // stored as -1. For "Hide" the settings are Hide_0 with the standard 3, shown as F1, and
    // Hide_1 with the standard -1.
    const auto add = [&](const char* name, const char* command, const QString& text, int first) {
        grid->addWidget(new QLabel(text), row, 0);
        for (const auto& [place, number, standard] : {std::tuple("First", "_0", first), {"Second", "_1", -1}}) {
            auto* const choice = Named(new QComboBox, (QByteArray("cmb") + name + place).constData());
            if (standard < 0) choice->addItem(tr("None"), -1);
            for (const auto& [key, code] : keys) choice->addItem(key, code);
            fields.BindData(choice, {"Shortcuts", QString(command) + number}, standard);
            // A negative standard marks the second box. It goes to column 3, because column 2
            // holds the plus sign. The row advances in the last call for it, after the other cells
            // are placed.
            grid->addWidget(choice, row, standard < 0 ? 3 : 1);
        }
        grid->addWidget(new QLabel("+"), row, 2);
        grid->addWidget(new QLabel(tr("+ press wheel button.")), row++, 4);
    };
    add("Hide", "Hide", tr("Hide object under the cursor:"), 3);
    add("HideAllExcept", "HideAllExcept", tr("Hide all objects except the one under the cursor:"), 12);
    add("Toggle", "Toggle", tr("Toggle transparency of the object under the cursor:"), 4);
    add("Restore", "Restore", tr("Show last hidden objects under cursors:"), 5);
    grid->setColumnStretch(5, 1);
    page->addStretch();
    return page->parentWidget();
}

/// The user's own sleeves or models, which are saved at once.
static QWidget* ToolPage(const char* name, GuideTool implants, GuideTool pins) {
    auto* const page = Named(new QTabWidget, name);
    page->setDocumentMode(true);
    page->tabBar()->setDrawBase(false);
    page->addTab(new GuideToolEditor(implants), SettingsDialog::tr("Implants"));
    page->addTab(new GuideToolEditor(pins), SettingsDialog::tr("Pins"));
    // They hold the tools of all such pages.
    auto* const archives = new QWidget;
    auto* const row = new QHBoxLayout(archives);
    row->setContentsMargins(0, 0, 0, 0);
    // `page` is the context of the connection, so the handlers end with it. They ask for
    // page->window() at the click: while this function runs, the page isn't in the dialog yet and
    // would be its own window.
    const auto add = [&](const char* name, const QString& text, auto act) {
        auto* const button = Named(new QPushButton(text), name);
        button->setAutoDefault(false);
        QObject::connect(button, &QPushButton::clicked, page, act);
        row->addWidget(button);
    };
    add("exportModelToolsBtn", SettingsDialog::tr("Export Guide Tools"),
        [page] { guidetools::Export(page->window()); });
    add("importModelToolsBtn", SettingsDialog::tr("Import Guide Tools"), [page] {
        if (!guidetools::Import(page->window())) return;
        // The search starts at the dialog, so the editors of the other tool page are reloaded too.
        // If Import returns false, the editors are left as they are.
        for (GuideToolEditor* const editor : page->window()->findChildren<GuideToolEditor*>()) editor->Reload();
    });
    page->setCornerWidget(archives);
    return page;
}

SettingsDialog::SettingsDialog(TMainForm& window, int page)
    : QDialog(&window, Qt::Dialog | Qt::FramelessWindowHint), form(window) {
    setObjectName("settingsDialog");
    setWindowTitle(tr("Settings"));
    auto* const column = Named(new QVBoxLayout(this), "verticalLayout_2");
    column->setContentsMargins(16, 16, 16, 16);
    // `role` is the name of a property that is set to true, not a value. autoDefault is switched
    // off so that Enter stays with the OK button, which is made the default further down.
    const auto button = [this](const char* name, const char* role, const char* icon, auto answer) {
        auto* const made = Named(new TPButton, name);
        made->setProperty(role, true);
        made->setIconSize(adjustSz({22, 22}), false);
        made->setIcon(Icon(icon));
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, answer);
        return made;
    };
    auto* const head = new QHBoxLayout;
    auto* const title = Named(new QLabel(windowTitle()), "label_101");
    title->setProperty("dialogTitleLabel", true);
    head->addWidget(title, 1);
    head->addWidget(button("cancelXButton", "closeXButton", "IKD_32_01_a", &SettingsDialog::reject));
    column->addLayout(head);

    settingsWidget = Named(new QTabWidget, "settingsWidget");
    settingsWidget->setDocumentMode(true);
    settingsWidget->tabBar()->setDrawBase(false);
    settingsWidget->addTab(Named(GeneralPage(), "settingsGeneralTab"), tr("General"));
    settingsWidget->addTab(Named(ImplantPage(), "implantTab"), tr("Implants"));
    settingsWidget->addTab(Named(VolumePage(), "settings3DTab"), tr("3D Settings"));
    settingsWidget->addTab(ToolPage("sleeveImplantPinTab", GuideTool::ImplantSleeve, GuideTool::PinSleeve),
                           tr("Sleeves"));
    settingsWidget->addTab(ToolPage("modelImplantPinTab", GuideTool::ImplantModel, GuideTool::PinModel), tr("Models"));
    settingsWidget->addTab(Named(SegmentationPage(), "segmentationTab"), tr("Segmentation"));
    settingsWidget->addTab(Named(ShortcutsPage(), "shortcutsTab"), tr("Shortcuts"));
    // `page` counts the full set of tabs, so it must be applied before LeaveOutPlanning can remove
    // some. Index 6 means the shortcuts with or without images.
    settingsWidget->setCurrentIndex(page);
    column->addWidget(settingsWidget, 1);
    if (!window.Volume()->HasImages()) LeaveOutPlanning();
    // The stored value is shown by now. accept needs this starting state to tell whether the user
    // changed it.
    americanTeeth = useUSStyleToothMap->isChecked();

    auto* const answers = new QHBoxLayout;
    answers->setContentsMargins(0, 10, 0, 0);
    TPButton* const ok = button("okButton", "okCancelButton", "TB_18_a", &SettingsDialog::accept);
    TPButton* const cancel = button("cancelButton", "okCancelButton", "IKD_32_01_a", &SettingsDialog::reject);
    ok->setText(tr("OK"));
    ok->setDefault(true);
    cancel->setText(tr("Cancel"));
    answers->addStretch();
    answers->addWidget(ok);
    answers->addWidget(cancel);
    answers->addStretch();
    column->addLayout(answers);
}

// Without images, the planning pages and controls have nothing to work on. removeTab doesn't
// delete a page, so the closures in `fields` still find their controls when everything is stored.
// The names must match those given when the pages are built, because the results of findChild are
// used unchecked.
void SettingsDialog::LeaveOutPlanning() {
    for (const char* const page :
         {"implantTab", "settings3DTab", "sleeveImplantPinTab", "modelImplantPinTab", "segmentationTab"})
        settingsWidget->removeTab(settingsWidget->indexOf(findChild<QWidget*>(page)));
    for (const char* const control :
         {"edtCenterlineThicknessTop", "edtCenterlineThickness", "implantStepValueSetting", "implantRotationStepValue",
          "crossSectionSize", "RefreshAll2D", "showImplantSteps", "showCPRScoutPlane", "snapToImplant",
          "useAllAbutmentManufacturers", "showBLAngle", "cbShowHints", "cmbDefaultWLType", "edtWW", "edtWL"})
        findChild<QWidget*>(control)->setEnabled(false);
}

// The order matters: Store writes the settings before Apply makes the program read them. The
// message about the tooth chart is information only, and the new choice is stored all the same.
void SettingsDialog::accept() {
    if (useUSStyleToothMap->isChecked() != americanTeeth) {
        xError::ShowError(tr("Please restart the application for Tooth Numbering System changes to take effect!"), {},
                          false, this);
    }
    fields.Store();
    Apply();
    QDialog::accept();
}

/// A contrast that the user has set by hand stays unless the default is another one now.
static void ShowDefaultContrast(TMainForm& form) {
    TRawData& volume = *form.Volume();
    const VolumeSettings settings = VolumeSettings::Read();
    // Starting from the present values makes choice 0 fall through: nothing differs, and the
    // function returns. With choice 1 and a default of 3000/500, a volume at 4000/1000 gets the
    // new pair. A width below 1 is never applied.
    int width = volume.WindowWidth, level = volume.WindowLevel;
    if (settings.OverrideDefaultWL == 1) width = settings.DefaultWW, level = settings.DefaultWL;
    if (settings.OverrideDefaultWL == 2) volume.CalcAutoContrastValues(width, level);
    if (width < 1 || (width == volume.WindowWidth && level == volume.WindowLevel)) return;
    volume.WindowWidth = width, volume.WindowLevel = level;
    form.Control3DCollection->SetContrastWL(width, level);
}

// Relies on the settings being stored already. The 3D window, its volume, the image data, the
// hints and the project can each be absent, so each is tested before its use. Drawing comes last,
// after everything has taken over its new values.
void SettingsDialog::Apply() {
    if (TPresenterWindow3D* const space = form.LayoutManager->Get3DWindow()) {
        space->MainWidget()->ResetBackgroundColor();
        if (xVolumeVTK* const volume = space->MainWidget()->GetViewVolume()) volume->ReadSettings();
    }
    if (form.Volume()) ShowDefaultContrast(form);
    for (auto* const view : form.findChildren<VtkPictureWidget*>()) view->Refresh();  // also those of the CAD module
    if (THintWidget* const hints = form.UpperToolbar->HintWidget()) form.UpperToolbar->ShowHints(hints->parentWidget());
    // Bodies take sizes and colours from the settings when they are built.
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        // An implant is loaded from the state that it has just saved. It keeps its data but is
        // built again, now with the new sizes and colours. Deleted implants and other kinds of
        // objects are passed over.
        if (item->GetType() == _IMPLANT_OBJECT && !item->IsDeleted()) item->LoadUndoRedoState(*item->SaveUndoState(0));
    }
    if (form.Project) form.Project->StartAutosave();
    form.SetIsSceneChanged();
    form.Draw();
}
