/*
 * Builds the widgets of the report settings dialog in code and keeps those that the dialog works
 * with in Ui_implantReportAdvanced. setupUi sets up the window, calls one function for each of the
 * four tabs and puts the progress bar and the buttons below them. Widgets are created without a
 * parent and get one when their layout is placed. Two orders matter to the dialog's own code: that
 * of the tabs, and that of the answers in a group, whose positions become their numbers.
 */
#include "VexelView/report/ImplantReportForm.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QCoreApplication>
#include <QDialog>
#include <QGraphicsView>
#include <QGridLayout>
#include <QGuiApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QScreen>
#include <QSlider>
#include <QTabWidget>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Labels.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/TPButton.h"

namespace {

// A free function with a fixed context, so that the helpers, which belong to no class, and the tab
// functions find their translations under one name.
QString tr(const char* text) {
    return QCoreApplication::translate("implantReportAdvanced", text);
}

QFrame* Heading(const QString& text) {
    auto* const frame = new QFrame;
    // A dynamic property, by which a style sheet can tell this frame from others.
    frame->setProperty("groupHeaderFrame", true);
    auto* const row = new QHBoxLayout(frame);
    row->setContentsMargins(0, 0, 0, adjustHeight(2));
    row->addWidget(new QLabel(text));
    return frame;
}

// Appends a caption and a field below what the grid holds. An empty QGridLayout already counts one
// row, so the first line of a bare grid lands in row 1, just as it does under a heading in row 0.
QLineEdit* Line(QGridLayout* grid, const char* name, const QString& caption) {
    auto* const edit = Named(new QLineEdit, name);
    auto* const label = new QLabel(caption);
    label->setBuddy(edit);
    // Read once, before the label is added: adding it raises the count, and a second reading would
    // put the field one row lower.
    const int row = grid->rowCount();
    grid->addWidget(label, row, 0);
    grid->addWidget(edit, row, 1);
    return edit;
}

QGridLayout* Grid(int horizontal, int vertical) {
    auto* const grid = new QGridLayout;
    grid->setHorizontalSpacing(adjustWidth(horizontal));
    grid->setVerticalSpacing(adjustHeight(vertical));
    return grid;
}

// The size is fixed because the dialog scales its pictures to label->size(); a label that grew
// with its pixmap would change the measure for the next one.
QLabel* Picture(const char* name, QSize size) {
    auto* const label = Named(new QLabel, name);
    label->setFixedSize(adjustSz(size));
    label->setAlignment(Qt::AlignCenter);
    return label;
}

TPButton* Answer(const char* name, const QString& text, const QString& icon) {
    auto* const button = Named(new TPButton, name);
    button->setProperty("okCancelButton", true);
    button->setIcon(Icon(icon));
    button->setIconSize(adjustSz({22, 22}), false);
    button->setText(text);
    // Push buttons in a QDialog are auto-default unless told otherwise. Turning that off leaves
    // Enter to the OK button, which setupUi makes the default.
    button->setAutoDefault(false);
    return button;
}

}  // namespace

void Ui_implantReportAdvanced::setupUi(QDialog* dialog) {
    // A name that the caller has given is kept.
    if (dialog->objectName().isEmpty()) dialog->setObjectName("implantReportAdvanced");
    dialog->setWindowTitle(tr("Implant Report Settings"));
    const QSize screen = QGuiApplication::primaryScreen()->availableSize();
    // With 1366 by 728 available and no scaling, 900 by 860 becomes 900 by 712. The choice of the
    // low layout below reads this height, so the size must be set first.
    dialog->setFixedSize(adjustSz({900, 860}).boundedTo(screen - QSize(16, 16)));
    dialog->setModal(true);
    auto* const column = new QVBoxLayout(dialog);
    column->setContentsMargins(15, 15, 15, 15);

    auto* const head = new QHBoxLayout;
    auto* const title = Named(new QLabel(dialog->windowTitle()), "label_35");
    title->setProperty("dialogTitleLabel", true);
    pushButton = Named(new TPButton, "pushButton");
    pushButton->setProperty("closeXButton", true);
    pushButton->setIconSize(adjustSz({22, 22}), false);
    pushButton->setIcon(Icon("cancel"));
    pushButton->setAutoDefault(false);
    head->addWidget(title, 1);
    head->addWidget(pushButton);
    column->addLayout(head);

    tabWidget = Named(new QTabWidget, "tabWidget");
    tabWidget->setDocumentMode(true);
    // The dialog finds Implant Details by its index 2, so a tab put in before it needs a change
    // there too.
    tabWidget->addTab(GeneralTab(), tr("General"));
    tabWidget->addTab(PlanningTab(dialog), tr("Planning"));
    // The height of 712 from the example above is less than 800, so the tab would get its lower
    // previews.
    tabWidget->addTab(DetailsTab(dialog->height() < adjustHeight(800)), tr("Implant Details"));
    tabWidget->addTab(LogoTab(), tr("Logo"));
    column->addWidget(tabWidget, 1);

    // Sits between the tabs and the buttons; the dialog hides it except while a report is being
    // made.
    progressBar = Named(new QProgressBar, "progressBar");
    progressBar->setAlignment(Qt::AlignCenter);
    column->addWidget(progressBar);
    auto* const answers = new QHBoxLayout;
    okButton = Answer("okButton", tr("OK"), "TB_18");
    printButton = Answer("printButton", tr("Print..."), "IK_128");
    cancelButton = Answer("cancelButton", tr("Cancel"), "cancel");
    okButton->setDefault(true);
    answers->addStretch();
    for (TPButton* const button : {okButton, printButton, cancelButton}) answers->addWidget(button);
    answers->addStretch();
    column->addLayout(answers);
    QObject::connect(pushButton, &QPushButton::clicked, dialog, &QDialog::reject);
}

QWidget* Ui_implantReportAdvanced::GeneralTab() {
    auto* const tab = Named(new QWidget, "generalTab");
    auto* const column = new QVBoxLayout(tab);
    auto* const people = new QHBoxLayout;
    people->setSpacing(adjustWidth(24));
    // The heading fills row 0 across both columns, and Line then appends from row 1.
    const auto part = [&](const QString& heading) {
        auto* const grid = Grid(10, 7);
        grid->addWidget(Heading(heading), 0, 0, 1, 2);
        people->addLayout(grid, 1);
        return grid;
    };
    QGridLayout* const patient = part(tr("Patient Information"));
    nameTxt = Line(patient, "nameTxt", tr("Name:"));
    dobTxt = Line(patient, "dobTxt", tr("Date of birth:"));
    physicianTxt = Line(patient, "physicianTxt", tr("Clinician:"));
    drugThTxt = Line(patient, "drugThTxt", tr("Drug therapies:"));
    genHealthTxt = Line(patient, "genHealthTxt", tr("General health status:"));
    // The row after the last one takes the spare height, so the five patient lines stay at the top
    // beside the six of the exam.
    patient->setRowStretch(patient->rowCount(), 1);
    QGridLayout* const exam = part(tr("Exam Information"));
    examDateTxt = Line(exam, "examDateTxt", tr("Exam date:"));
    imagesTxt = Line(exam, "imagesTxt", tr("Images:"));
    sliceThickTxt = Line(exam, "sliceThickTxt", tr("Slice thickness:"));
    descriptionTxt = Line(exam, "descriptionTxt", tr("Description:"));
    projectNameTxt = Line(exam, "projectNameTxt", tr("Project name:"));
    lastModifiedTxt = Line(exam, "lastModifiedTxt", tr("Last modified:"));
    column->addLayout(people);

    column->addWidget(Heading(tr("Style Settings")));
    auto* const style = Grid(10, 7);
    // Fills columns 0 and 1 of the given row. The template and the font size share rows 0 and 1 in
    // columns 3 and 4, with column 2 as the gap.
    const auto colour = [&](int row, const char* name, const QString& caption) {
        auto* const button = Named(new TButton, name);
        button->setFixedSize(adjustSz({30, 30}));
        button->setIconSize(adjustSz({20, 20}));
        style->addWidget(new QLabel(caption), row, 0);
        style->addWidget(button, row, 1);
        return button;
    };
    back3DColorBtn = colour(0, "back3DColorBtn", tr("3D background color:"));
    fontColorBtn = colour(1, "fontColorBtn", tr("Font color:"));
    templateCombo = Named(new QComboBox, "templateCombo");
    templateCombo->setFixedWidth(adjustWidth(180));
    fontSizeBtn = Named(new WholeNumberBox, "fontSizeBtn");
    // This is a base that TImplantReportAdvanced::createFirstPage multiplies: 30 makes its text
    // lines start at 69 before they are shrunk to fit.
    fontSizeBtn->setRange(6, 30);
    fontSizeBtn->setFixedWidth(adjustWidth(180));
    style->setColumnMinimumWidth(2, adjustWidth(20));
    style->addWidget(new QLabel(tr("3D template:")), 0, 3);
    style->addWidget(templateCombo, 0, 4);
    style->addWidget(new QLabel(tr("Font size:")), 1, 3);
    style->addWidget(fontSizeBtn, 1, 4);
    sldZoom3D = Named(new QSlider(Qt::Horizontal), "sldZoom3D");
    // The position goes unchanged into ReportLook as the zoom, so this range is also the range of
    // the zoom.
    sldZoom3D->setRange(0, 100);
    sldZoom3D->setValue(50);
    style->addWidget(new QLabel(tr("Zoom on 3D images:")), 2, 0);
    style->addWidget(sldZoom3D, 2, 1, 1, 4);
    showCollisionWarnings = Named(new QCheckBox(tr("Show collision warnings")), "showCollisionWarnings");
    style->addWidget(showCollisionWarnings, 3, 0, 1, 5);
    // An empty column takes the spare width, so the captions stay close to their controls.
    style->setColumnStretch(5, 1);
    column->addLayout(style);

    auto* const views = new QHBoxLayout;
    const auto view = [&](const char* name) {
        QLabel* const label = Picture(name, {200, 200});
        views->addWidget(label);
        return label;
    };
    frontalView = view("frontalView");
    occlusalView = view("occlusalView");
    rightView = view("rightView");
    leftView = view("leftView");
    // Takes the spare height, which keeps the four pictures at the bottom of the tab.
    column->addStretch();
    column->addLayout(views);
    return tab;
}

// The dialog is passed for the button groups alone: a QButtonGroup is no widget, gets no parent
// from a layout and so needs an owner.
QWidget* Ui_implantReportAdvanced::PlanningTab(QDialog* dialog) {
    auto* const tab = Named(new QWidget, "tab");
    auto* const grid = Grid(15, 10);
    tab->setLayout(grid);
    implantTypeTxt = Line(grid, "implantTypeTxt", tr("Implants type:"));
    noOfImplantsTxt = Named(new QLabel, "noOfImplantsTxt");
    // Kept in a variable for both cells, because the count grows with the first widget that is
    // added.
    const int second = grid->rowCount();
    grid->addWidget(new QLabel(tr("Number of implants:")), second, 0);
    grid->addWidget(noOfImplantsTxt, second, 1);

    // Makes a row with an exclusive group: checking one box clears the others, although check
    // boxes usually stand alone. A group starts with nothing checked, which counts as not
    // answered.
    const auto choice = [&](const QString& caption, const std::vector<std::pair<const char*, QString>>& answers,
                            int perLine = 3) {
        auto* const group = new QButtonGroup(dialog);
        auto* const boxes = Grid(16, 5);
        for (const auto& [name, text] : answers) {
            // The count before adding gives 0, 1, 2 and so on. Saved defaults hold these numbers
            // and Settings() takes 0 for yes, so reordering the answers changes the meaning of
            // what was saved.
            const int number = group->buttons().size();
            auto* const box = Named(new QCheckBox(text), name);
            group->addButton(box, number);
            // With two to a line, answer 3 goes to row 1, column 1.
            boxes->addWidget(box, number / perLine, number % perLine);
        }
        // The column after the last box takes the spare width and keeps the boxes to the left.
        boxes->setColumnStretch(perLine, 1);
        const int row = grid->rowCount();
        grid->addWidget(new QLabel(caption), row, 0, Qt::AlignTop);
        grid->addLayout(boxes, row, 1);
        return group;
    };
    const QString yes = tr("Yes"), no = tr("No"), later = tr("To be evaluated during the surgery");
    immediateLoading =
        choice(tr("Immediate loading:"),
               {{"immediateLoadYesBtn", yes}, {"immediateLoadNoBtn", no}, {"immediateLoadEvalBtn", later}});
    typeOfGuide = choice(tr("Type of guide:"),
                         {{"typeOfGuideTeethBtn", tr("Teeth supported")},
                          {"typeOfGuideMucosaBtn", tr("Soft tissues supported")},
                          {"typeOfGuideBoneBtn", tr("Bone supported")},
                          {"typeOfGuideCustomBtn", tr("Custom")}},
                         2);
    typeOfFixation = choice(tr("Type of fixation:"),
                            {{"typeOfFixationVestibular", tr("Fixation Pins")},
                             {"typeOfFixationScrews", tr("Fixation screws")},
                             {"typeOfFixationOther", tr("Other")},
                             {"typeOfFixationNone", tr("None")}},
                            2);
    // Outside must stay first: FillTexts relabels and checks button 0, and the number goes to the
    // report, where 1 means inside.
    densityMap = choice(tr("Show density bone map:"), {{"outsideImplVolume", tr("Outside the implant volume (1mm)")},
                                                       {"insideImplVolume", tr("Inside the implant volume")}});
    boneRegeneration =
        choice(tr("Bone regeneration:"),
               {{"boneRegenerateYesBtn", yes}, {"boneRegenerateNoBtn", no}, {"boneRegenerateLoadEvalBtn", later}});
    // These three questions have no undecided answer; Settings() turns them into 1 or 0, which
    // leaves no room for a third.
    flapless = choice(tr("Flapless surgery:"), {{"flaplessYesBtn", yes}, {"flaplessNoBtn", no}});
    sinusGraft = choice(tr("Add Sinus Graft/Lift:"), {{"rbtSinusGraftYes", yes}, {"rbtSinusGraftNo", no}});
    nasalGraft = choice(tr("Add Nasal Graft/Lift:"), {{"rbtNasalGraftYes", yes}, {"rbtNasalGraftNo", no}});

    generalNotes = Named(new QPlainTextEdit, "generalNotes");
    // The Tab key moves on to the next field instead of writing a tab into the notes.
    generalNotes->setTabChangesFocus(true);
    saveDefaultsBtn = Named(new QPushButton(tr("Save Defaults")), "saveDefaultsBtn");
    saveDefaultsBtn->setAutoDefault(false);
    // The heading, the notes and the button take three rows from here, and the middle one gets the
    // spare height.
    const int last = grid->rowCount();
    grid->addWidget(Heading(tr("General notes:")), last, 0, 1, 2);
    grid->addWidget(generalNotes, last + 1, 0, 1, 2);
    grid->addWidget(saveDefaultsBtn, last + 2, 0);
    grid->setRowStretch(last + 1, 1);
    grid->setColumnStretch(1, 1);
    return tab;
}

// A low tab cuts the map and the measures preview from 260 to 225 and the part pictures from 150
// to 120, which leaves more height for the notes.
QWidget* Ui_implantReportAdvanced::DetailsTab(bool low) {
    auto* const tab = Named(new QWidget, "detailsTab");
    auto* const column = new QVBoxLayout(tab);
    auto* const hint =
        Named(new QLabel(tr("Select the implant number on the map and write the correspondent note. ")), "label_26");
    hint->setWordWrap(true);
    column->addWidget(hint);
    auto* const map = new QHBoxLayout;
    graphicsView = Named(new QGraphicsView, "graphicsView");
    graphicsView->setFixedWidth(adjustWidth(300));
    graphicsView->setMinimumHeight(adjustHeight(low ? 225 : 260));
    // Scroll bars would take room from the map, whose width is fixed.
    graphicsView->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    graphicsView->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    // Starts out empty. Its layout has to exist from here on, because ShowImplant adds the 3D
    // preview to layout() and makes none itself.
    implantMeasuresPreview = Named(new QWidget, "implantMeasuresPreview");
    implantMeasuresPreview->setFixedSize(adjustSz({290, low ? 225 : 260}));
    (new QVBoxLayout(implantMeasuresPreview))->setContentsMargins(2, 2, 2, 2);
    map->addWidget(graphicsView);
    map->addStretch();
    map->addWidget(implantMeasuresPreview);
    column->addLayout(map);

    auto* const parts = Grid(30, 5);
    // Long names wrap instead of widening their column.
    const auto text = [&](const char* name, int row, int col, int columns = 1) {
        auto* const label = Named(new QLabel, name);
        label->setWordWrap(true);
        parts->addWidget(label, row, col, 1, columns);
        return label;
    };
    // The implant takes two of the four columns, since its diameter and length stand side by side;
    // the abutment and the sleeve take one each.
    parts->addWidget(Heading(tr("Implant")), 0, 0, 1, 2);
    parts->addWidget(Heading(tr("Abutment")), 0, 2);
    parts->addWidget(Heading(tr("Sleeve")), 0, 3);
    implantManufacturer = text("implantManufacturer", 1, 0, 2);
    abutmentManufacturer = text("abutmentManufacturer", 1, 2);
    sleeveName = text("sleeveName", 1, 3);
    // These two captions never change after this, so no member keeps them.
    text("implantDiameter1", 2, 0)->setText(tr("Diameter"));
    text("implantLength1", 2, 1)->setText(tr("Length"));
    implantDiameter = text("implantDiameter", 3, 0);
    implantLength = text("implantLength", 3, 1);
    const QSize size(220, low ? 120 : 150);
    label_implant_preview = Picture("label_implant_preview", size);
    label_abutment_preview = Picture("label_abutment_preview", size);
    label_sleeve_preview = Picture("label_sleeve_preview", size);
    parts->addWidget(label_implant_preview, 4, 0, 1, 2);
    parts->addWidget(label_abutment_preview, 4, 2);
    parts->addWidget(label_sleeve_preview, 4, 3);
    // Shares of 1, 1, 2 and 2 aim at equal widths for the three parts: of 840 pixels, spacing
    // aside, 140 + 140, 280 and 280.
    for (int i = 0; i < 4; ++i) parts->setColumnStretch(i, i < 2 ? 1 : 2);
    column->addLayout(parts);

    column->addWidget(Heading(tr("Notes:")));
    implantDetailsText = Named(new QPlainTextEdit, "implantDetailsText");
    implantDetailsText->setTabChangesFocus(true);
    // The one stretch in this column, so the notes get the height that the previews leave.
    column->addWidget(implantDetailsText, 1);
    return tab;
}

QWidget* Ui_implantReportAdvanced::LogoTab() {
    auto* const tab = Named(new QWidget, "logoTab");
    auto* const column = new QVBoxLayout(tab);
    changeLogoBtn = Named(new TPButton, "changeLogoBtn");
    changeLogoBtn->setText(tr("Change Logo Image"));
    changeLogoBtn->setAutoDefault(false);
    logoLabel = Named(new TClickLabel, "logoLabel");
    logoLabel->setFrameShape(QFrame::Panel);
    logoLabel->setAlignment(Qt::AlignCenter);
    // With the Ignored policy the pixmap's size plays no part in the layout, so a logo of 820 by
    // 620 can't press the other widgets out of a smaller dialog.
    logoLabel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    column->addWidget(changeLogoBtn, 0, Qt::AlignLeft);
    column->addWidget(logoLabel, 1);
    return tab;
}
