#include "VexelView/report/ImplantReportDialog.h"

#include <QApplication>
#include <QButtonGroup>
#include <QCheckBox>
#include <QDate>
#include <QFileDialog>
#include <QGridLayout>
#include <QImageReader>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPrintDialog>
#include <QPrinter>
#include <QPushButton>
#include <QTabWidget>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TProgressSplash.h"
#include "foundation/widgets/xError.h"

/// Dates come from the study as digits, with or without separators.
static QString ReadableDate(const QString& text) {
    for (const char* const pattern : {"yyyyMMdd", "yyyy/M/d", "yyyy-M-d"}) {
        const QDate date = QDate::fromString(text.trimmed(), pattern);
        if (date.isValid()) return date.toString(ImplantReportDialog::tr("dd/MM/yyyy"));
    }
    return text.trimmed();
}

ImplantReportDialog::ImplantReportDialog(TMainForm& form) : QDialog(&form), m_form(form) {
    setObjectName("implantReportAdvanced");
    setWindowTitle(tr("Implant Report Settings"));
    auto* const column = new QVBoxLayout(this);
    auto* const tabs = Named(new QTabWidget, "tabWidget");
    tabs->addTab(GeneralTab(), tr("General"));
    tabs->addTab(PlanningTab(), tr("Planning"));
    if (!ImplantsOf(form).empty()) tabs->addTab(DetailsTab(), tr("Implant Details"));
    column->addWidget(tabs);

    auto* const buttons = new QHBoxLayout;
    const auto button = [&](const char* name, const QString& text, auto slot) {
        auto* const added = Named(new QPushButton(text), name);
        connect(added, &QPushButton::clicked, this, slot);
        buttons->addWidget(added);
        return added;
    };
    button("saveDefaultsBtn", tr("Save Defaults"), &ImplantReportDialog::SaveDefaults)->setAutoDefault(false);
    buttons->addStretch();
    button("printButton", tr("Print..."), &ImplantReportDialog::PrintReport)->setAutoDefault(false);
    button("cancelButton", tr("Cancel"), &QDialog::reject)->setAutoDefault(false);
    button("okButton", tr("Save as PDF..."), &ImplantReportDialog::SaveReport)->setDefault(true);
    column->addLayout(buttons);
}

// The form.

QLineEdit* ImplantReportDialog::Line(QGridLayout& grid, const char* name, const QString& label, const QString& text) {
    auto* const edit = Named(new QLineEdit(text), name);
    const int row = grid.rowCount();
    auto* const caption = new QLabel(label);
    caption->setBuddy(edit);
    grid.addWidget(caption, row, 0);
    grid.addWidget(edit, row, 1);
    edit->setCursorPosition(0);
    return edit;
}

QButtonGroup* ImplantReportDialog::Choice(QGridLayout& grid, const QString& label, const QString& key, int fallback,
                                          const std::vector<std::pair<const char*, QString>>& answers) {
    auto* const group = new QButtonGroup(this);
    auto* const line = new QHBoxLayout;
    line->setSpacing(14);
    for (const auto& [name, text] : answers) {
        auto* const box = Named(new QCheckBox(text), name);
        group->addButton(box, group->buttons().size());
        line->addWidget(box);
    }
    line->addStretch();
    const int row = grid.rowCount();
    grid.addWidget(new QLabel(label), row, 0);
    grid.addLayout(line, row, 1);
    const int chosen = key.isEmpty() ? fallback : ReadIntegerSetting("ImplantReport", key, fallback);
    if (QAbstractButton* const button = group->button(chosen)) button->setChecked(true);
    if (!key.isEmpty()) m_defaults.push_back({key, group});
    return group;
}

QWidget* ImplantReportDialog::GeneralTab() {
    auto* const tab = Named(new QWidget, "generalTab");
    auto* const columns = new QHBoxLayout(tab);
    columns->setSpacing(28);
    const auto part = [&](const QString& title) {
        auto* const grid = new QGridLayout;
        auto* const heading = new QLabel("<b>" + title + "</b>");
        grid->addWidget(heading, 0, 0, 1, 2);
        grid->setVerticalSpacing(8);
        grid->setHorizontalSpacing(12);
        columns->addLayout(grid, 1);
        return grid;
    };
    const TRawData& volume = *m_form.Volume();
    const auto first = [](const QString& a, const QString& b) { return a.trimmed().isEmpty() ? b : a; };

    QGridLayout& patient = *part(tr("Patient Information"));
    nameTxt = Line(patient, "nameTxt", tr("Name:"), ReadableName(first(m_form.DicomPatientName, volume.PatientName)));
    dobTxt =
        Line(patient, "dobTxt", tr("Date of birth:"), ReadableDate(first(m_form.DicomBirthDate, volume.PatientDob)));
    physicianTxt = Line(patient, "physicianTxt", tr("Clinician:"),
                        ReadableName(first(m_form.DicomReferringPhysician, volume.RefPhysician)));
    genHealthTxt = Line(patient, "genHealthTxt", tr("General health status:"), {});
    drugThTxt = Line(patient, "drugThTxt", tr("Drug therapies:"), {});
    logoLabel = Named(new QLabel, "logoLabel");
    logoLabel->setFixedSize(200, 60);
    auto* const changeLogo = Named(new QPushButton(tr("Change Logo Image")), "changeLogoBtn");
    changeLogo->setAutoDefault(false);
    connect(changeLogo, &QPushButton::clicked, this, &ImplantReportDialog::changeLogoPressed);
    const int last = patient.rowCount();
    patient.addWidget(changeLogo, last, 0);
    patient.addWidget(logoLabel, last, 1);
    patient.setRowStretch(last + 1, 1);
    ShowLogo();

    QGridLayout& exam = *part(tr("Exam Information"));
    projectNameTxt = Line(exam, "projectNameTxt", tr("Project name:"), m_form.ProjectName());
    examDateTxt =
        Line(exam, "examDateTxt", tr("Exam date:"), ReadableDate(first(m_form.DicomStudyDate, volume.StudyDate)));
    imagesTxt = Line(exam, "imagesTxt", tr("Images:"), QString::number(volume.GetRawDims()[2]));
    sliceThickTxt =
        Line(exam, "sliceThickTxt", tr("Slice thickness:"), QString::number(volume.GetRawSpacing()[2]) + " mm");
    descriptionTxt = Line(exam, "descriptionTxt", tr("Description:"), {});
    lastModifiedTxt =
        Line(exam, "lastModifiedTxt", tr("Last modified:"), QDate::currentDate().toString(tr("dd/MM/yyyy")));
    exam.setRowStretch(exam.rowCount(), 1);
    return tab;
}

QWidget* ImplantReportDialog::PlanningTab() {
    auto* const tab = Named(new QWidget, "tab");
    auto* const grid = new QGridLayout(tab);
    grid->setVerticalSpacing(10);
    grid->setHorizontalSpacing(16);
    const std::vector<TImplant*> implants = ImplantsOf(m_form);
    grid->addWidget(new QLabel(tr("Number of implants:")), 0, 0);
    grid->addWidget(Named(new QLabel(QString::number(implants.size())), "noOfImplantsTxt"), 0, 1);
    const QString maker =
        implants.empty() ? QString() : QString::fromStdString(implants.front()->GetImplantInfo().manufacturerName);
    implantTypeTxt = Line(*grid, "implantTypeTxt", tr("Implants type:"), maker.isEmpty() ? tr("Custom") : maker);

    const QString yes = tr("Yes"), no = tr("No"), later = tr("To be evaluated during the surgery");
    immediateLoading =
        Choice(*grid, tr("Immediate loading:"), "ImmediateLoading", 0,
               {{"immediateLoadYesBtn", yes}, {"immediateLoadNoBtn", no}, {"immediateLoadEvalBtn", later}});
    typeOfGuide = Choice(*grid, tr("Type of guide:"), "TypeOfGuide", 1,
                         {{"typeOfGuideTeethBtn", tr("Teeth supported")},
                          {"typeOfGuideMucosaBtn", tr("Soft tissues supported")},
                          {"typeOfGuideBoneBtn", tr("Bone supported")},
                          {"typeOfGuideCustomBtn", tr("Custom")}});
    typeOfFixation = Choice(*grid, tr("Type of fixation:"), "TypeOfFixation", 0,
                            {{"typeOfFixationVestibular", tr("Fixation Pins")},
                             {"typeOfFixationScrews", tr("Fixation screws")},
                             {"typeOfFixationOther", tr("Other")},
                             {"typeOfFixationNone", tr("None")}});
    flapless = Choice(*grid, tr("Flapless surgery:"), "IsFlaplessSurgery", 0,
                      {{"flaplessYesBtn", yes}, {"flaplessNoBtn", no}});
    boneRegeneration =
        Choice(*grid, tr("Bone regeneration:"), "IsBoneRegeneration", 1,
               {{"boneRegenerateYesBtn", yes}, {"boneRegenerateNoBtn", no}, {"boneRegenerateLoadEvalBtn", later}});
    sinusGraft = Choice(*grid, tr("Add Sinus Graft/Lift:"), "IsSinusGraft", 1,
                        {{"rbtSinusGraftYes", yes}, {"rbtSinusGraftNo", no}});
    nasalGraft = Choice(*grid, tr("Add Nasal Graft/Lift:"), "IsNasalGraft", 1,
                        {{"rbtNasalGraftYes", yes}, {"rbtNasalGraftNo", no}});
    const QString outside = tr("Bone density outside the implant volume") +
                            QStringLiteral(" (%1 mm ").arg(ReadFloatSetting("BoneDensity", "thickness", 2)) +
                            tr("thickness") + ")";
    densityPlace = Choice(*grid, tr("Show density bone map:"), {}, 1,
                          {{"insideImplVolume", tr("Inside the implant volume")}, {"outsideImplVolume", outside}});

    generalNotes = Named(new QPlainTextEdit(m_form.Volume()->GeneralNotes), "generalNotes");
    generalNotes->setTabChangesFocus(true);
    connect(generalNotes, &QPlainTextEdit::textChanged, this, [this] {
        m_form.Volume()->GeneralNotes = generalNotes->toPlainText();
        m_form.Volume()->SetModified(true);
    });
    const int row = grid->rowCount();
    grid->addWidget(new QLabel(tr("General notes:")), row, 0, Qt::AlignTop);
    grid->addWidget(generalNotes, row, 1);
    grid->setColumnStretch(1, 1);
    return tab;
}

QWidget* ImplantReportDialog::DetailsTab() {
    auto* const tab = Named(new QWidget, "detailsTab");
    auto* const grid = new QGridLayout(tab);
    grid->setHorizontalSpacing(16);
    auto* const list = Named(new QListWidget, "implantList");
    auto* const note = Named(new QPlainTextEdit, "implantDetailsText");
    const std::vector<TImplant*> implants = ImplantsOf(m_form);
    for (const TImplant* const implant : implants) list->addItem(PositionOf(*implant));
    list->setFixedWidth(120);
    note->setTabChangesFocus(true);
    grid->addWidget(new QLabel(tr("Select the implant and write the correspondent note.")), 0, 0, 1, 2);
    grid->addWidget(list, 1, 0);
    grid->addWidget(note, 1, 1);
    connect(list, &QListWidget::currentRowChanged, note, [=](int row) {
        const QSignalBlocker blocker(note);
        note->setPlainText(implants[std::size_t(row)]->GetNote());
    });
    connect(note, &QPlainTextEdit::textChanged, list, [=] {
        TImplant& implant = *implants[std::size_t(list->currentRow())];
        implant.SetNote(note->toPlainText());
        implant.SetModified(true);
    });
    list->setCurrentRow(0);
    return tab;
}

void ImplantReportDialog::SaveDefaults() {
    for (const auto& [key, group] : m_defaults) WriteIntegerSetting("ImplantReport", key, group->checkedId());
}

void ImplantReportDialog::changeLogoPressed() {
    QStringList patterns;
    for (const QByteArray& format : QImageReader::supportedImageFormats()) patterns << "*." + format;
    const QString path = QFileDialog::getOpenFileName(this, tr("Open File"), QDir::homePath() + "/Desktop",
                                                      tr("Images (") + patterns.join(' ') + ")");
    if (path.isEmpty()) return;
    WriteStringSetting("ReportLogo", "ReportLogoFile", path);
    ShowLogo();
}

static QImage Logo() {
    return QImage(ReadStringSetting("ReportLogo", "ReportLogoFile", ""));
}

void ImplantReportDialog::ShowLogo() {
    const QImage logo = Logo();
    logoLabel->setPixmap(logo.isNull() ? QPixmap()
                                       : QPixmap::fromImage(logo.scaled(logoLabel->size(), Qt::KeepAspectRatio,
                                                                        Qt::SmoothTransformation)));
}

// The report.

ReportAnswers ImplantReportDialog::Answers() const {
    const auto chosen = [](const QButtonGroup* group) {
        return group->checkedButton() ? group->checkedButton()->text() : QString();
    };
    ReportAnswers answers;
    answers.patientName = nameTxt->text();
    answers.dateOfBirth = dobTxt->text();
    answers.doctorName = physicianTxt->text();
    answers.drugTherapy = drugThTxt->text();
    answers.generalHealth = genHealthTxt->text();
    answers.examDate = examDateTxt->text();
    answers.numberOfImages = imagesTxt->text().toInt();
    answers.sliceThickness = sliceThickTxt->text();
    answers.description = descriptionTxt->text();
    answers.projectName = projectNameTxt->text();
    answers.lastModified = lastModifiedTxt->text();
    answers.implantType = implantTypeTxt->text();
    answers.immediateLoading = chosen(immediateLoading);
    answers.typeOfGuide = chosen(typeOfGuide);
    answers.typeOfFixation = chosen(typeOfFixation);
    answers.flaplessSurgery = chosen(flapless);
    answers.boneRegeneration = chosen(boneRegeneration);
    answers.sinusGraft = chosen(sinusGraft);
    answers.nasalGraft = chosen(nasalGraft);
    answers.notes = generalNotes->toPlainText();
    answers.logo = Logo();
    answers.showBoneDensity = m_form.BoneDensityShown;
    answers.densityInside = densityPlace->checkedId() == 0;
    return answers;
}

std::optional<TImplantReportAdvanced> ImplantReportDialog::MakeReport() {
    TProgressSplash progress(tr("Implant Report"), this);
    progress.SetCancelEnabled(true);
    std::optional<ReportPlan> plan = ReadPlan(m_form, [&](int percent) {
        progress.setValue(percent);
        QApplication::processEvents();  // the cancel button
        return !progress.IsCanceled();
    });
    progress.setValue(100);
    if (!plan) return {};
    return std::optional<TImplantReportAdvanced>(std::in_place, std::move(*plan), Answers());
}

void ImplantReportDialog::SaveReport() {
    const QString folder = ReadStringSetting("ImplantReport", "LastDirectory", QDir::homePath() + "/Desktop");
    QString path = QFileDialog::getSaveFileName(this, tr("Implant Report"), folder, tr("PDF files (*.pdf)"));
    if (path.isEmpty()) return;
    if (QFileInfo(path).suffix().isEmpty()) path += ".pdf";
    WriteStringSetting("ImplantReport", "LastDirectory", QFileInfo(path).absolutePath());
    const auto report = MakeReport();
    if (!report) return;
    if (const Status saved = report->SavePdf(path); !saved) {
        xError::ShowError(QString::fromStdString(saved.error().text), tr("Implant Report Error"), false, this);
        return;
    }
    accept();
}

void ImplantReportDialog::PrintReport() {
    QPrinter printer(QPrinter::HighResolution);
    printer.setPageLayout({QPageSize(QPageSize::A4), QPageLayout::Landscape, {}});
    printer.setFullPage(true);
    if (QPrintDialog(&printer, this).exec() != QDialog::Accepted) return;
    const auto report = MakeReport();
    if (!report) return;
    if (const Status printed = report->Print(printer); !printed) {
        xError::ShowError(QString::fromStdString(printed.error().text), tr("Implant Report Error"), false, this);
        return;
    }
    accept();
}
