/*
 * Runs the dialog in which the report is set up, and turns its answers into a PDF file or a print.
 * The constructor fills the widgets from the plan, the volume and the saved settings, and then
 * connects their signals. Changes to the look start a timer that redraws the previews, while notes
 * go straight into the plan. OK and Print both end in Make, which builds the plan's pictures,
 * gathers the widgets' contents with Settings and passes the finished report to a function that
 * saves or prints it.
 */
#include "VexelView/report/ImplantReportDialog.h"

#include <QApplication>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDateTime>
#include <QFileDialog>
#include <QGraphicsView>
#include <QImageReader>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPrintDialog>
#include <QPrinter>
#include <QProgressBar>
#include <QSlider>
#include <QSpinBox>
#include <QTabWidget>
#include <QTimer>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/pages/ChartPage.h"
#include "VexelView/pages/TTeethView.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/report/PlanCamera.h"
#include "VexelView/report/T3DImplantPreviewWidget.h"
#include "VexelView/report/TImplantReportAdvanced.h"
#include "VexelView/views/VolumeTemplate.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/Labels.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/xError.h"
#include "stllib/chooser/MeshPicture.h"

namespace {

// The default lies beside the program's own folder and serves until a logo has been chosen.
QString LogoFile() {
    return ReadStringSetting("ReportLogo", "ReportLogoFile",
                             QCoreApplication::applicationDirPath() + "/../Resources/implantReportLogo.png");
}

// Runs of white space become one space and the ends are trimmed, so a maker's name of blanks
// counts as empty in FillTexts.
QString Text(const std::string& text) {
    return QString::fromStdString(text).simplified();
}

}  // namespace

ImplantReportDialog::ImplantReportDialog(TMainForm& form)
    : QDialog(&form, Qt::FramelessWindowHint), m_form(form), m_plan(form) {
    // Creates the widgets that m_ui points to, so it has to come before the functions that fill
    // them.
    m_ui.setupUi(this);
    setFileStylesheet("settings_stylesheet.txt", this);
    m_ui.progressBar->hide();
    // Runs before the note fields are connected: otherwise setting the general notes would mark
    // the volume as modified as soon as the dialog opens.
    FillTexts();
    FillTeethMap();
    implantReportLoadDefaults();
    FillLook();
    ShowLogo();

    connect(m_ui.okButton, &QPushButton::clicked, this, &ImplantReportDialog::implantReportSettingsDlgOK);
    connect(m_ui.printButton, &QPushButton::clicked, this, &ImplantReportDialog::Print);
    // While a report is being made the progress bar is visible, and the flag makes the progress
    // callback in Make return false; the dialog stays open. At other times the click closes it.
    connect(m_ui.cancelButton, &QPushButton::clicked, this, [this] {
        m_canceled = true;  // a report that is being made
        if (!m_ui.progressBar->isVisible()) reject();
    });
    connect(m_ui.saveDefaultsBtn, &QPushButton::clicked, this, &ImplantReportDialog::implantReportSaveDefaultsPressed);
    connect(m_ui.changeLogoBtn, &QPushButton::clicked, this, [this] { changeLogoPressed(); });
    connect(m_ui.implantDetailsText, &QPlainTextEdit::textChanged, this,
            &ImplantReportDialog::saveImplantReportCommentChanged);
    connect(m_ui.generalNotes, &QPlainTextEdit::textChanged, this, &ImplantReportDialog::saveImplantReportGeneralNotes);

    // A start while the timer runs begins the 150 ms anew, so dragging the slider gives one redraw
    // after it rests instead of one for every step.
    auto* const refresh = new QTimer(this);
    refresh->setSingleShot(true);
    refresh->setInterval(150);
    connect(refresh, &QTimer::timeout, this, &ImplantReportDialog::RefreshPreviews);
    const auto later = [refresh] { refresh->start(); };
    connect(m_ui.sldZoom3D, &QSlider::valueChanged, refresh, later);
    connect(m_ui.templateCombo, qOverload<int>(&QComboBox::currentIndexChanged), refresh, later);
    // Slots run in the order in which they were connected, so the colour dialogue is called before
    // the redraw is scheduled. RefreshPreviews doesn't use the font colour, whose button therefore
    // starts no timer.
    connect(m_ui.back3DColorBtn, &QToolButton::clicked, m_ui.back3DColorBtn, &TButton::showColorDialogue);
    connect(m_ui.back3DColorBtn, &QToolButton::clicked, refresh, later);
    connect(m_ui.fontColorBtn, &QToolButton::clicked, m_ui.fontColorBtn, &TButton::showColorDialogue);
    // The first previews are drawn from the event loop, after the constructor has returned.
    later();
}

// Members are destroyed before the base class deletes the child widgets. The scene belongs to
// m_teeth, so the view lets go of it here, while both exist. The preview widget is null if no
// implant was shown, which delete accepts.
ImplantReportDialog::~ImplantReportDialog() {
    delete reportPreviewWidget;  // while the volume is there
    m_ui.graphicsView->setScene(nullptr);
}

// What the plan and the settings tell.

void ImplantReportDialog::FillTexts() {
    const TRawData& volume = *m_form.Volume();
    const auto fill = [](QLineEdit* edit, const QString& text) {
        edit->setText(text);
        // Shows a long text from its start instead of its end.
        edit->setCursorPosition(0);
    };
    // What the form holds wins over the volume; a text of blanks counts as absent.
    const auto first = [](const QString& a, const QString& b) { return a.trimmed().isEmpty() ? b : a; };
    fill(m_ui.nameTxt, ReadableName(first(m_form.DicomPatientName, volume.PatientName)));
    fill(m_ui.dobTxt, ReadableDate(first(m_form.DicomBirthDate, volume.PatientDob)));
    fill(m_ui.physicianTxt, ReadableName(first(m_form.DicomReferringPhysician, volume.RefPhysician)));
    fill(m_ui.examDateTxt, ReadableDate(first(m_form.DicomStudyDate, volume.StudyDate)));
    fill(m_ui.imagesTxt, QString::number(volume.GetRawDims()[2]));
    fill(m_ui.sliceThickTxt, QString::number(volume.GetRawSpacing()[2]) + " mm");
    fill(m_ui.projectNameTxt, m_form.ProjectName());
    const auto file = xProjectFileUtil::GetRealPathBasedOnSuffix(
        xProjectFileUtil::GetPrPath(m_form.ProjectFolder(), m_form.ProjectName()));
    // The file's date is used for a plan without unsaved changes; a modified plan, or one without
    // a file, gets the present time.
    const QDateTime saved =
        m_form.IsModified() || !file ? QDateTime::currentDateTime() : QFileInfo(*file).lastModified();
    fill(m_ui.lastModifiedTxt, saved.toString(tr("dd/MM/yyyy")));

    const std::vector<TImplant*> implants = ImplantsOf(m_form);
    // The maker is taken from the first implant, and the user can edit the field.
    const QString maker = implants.empty() ? QString() : Text(implants.front()->GetImplantInfo().manufacturerName);
    fill(m_ui.implantTypeTxt, maker.isEmpty() ? tr("Custom") : maker);
    m_ui.noOfImplantsTxt->setText(QString::number(implants.size()));
    m_ui.generalNotes->setPlainText(volume.GeneralNotes);
    // Replaces the caption given in setupUi, so that it names the thickness from the settings: 2,
    // the value when none is saved, reads as "2 mm thickness".
    m_ui.densityMap->button(0)->setText(tr("Bone density outside the implant volume") + " (" +
                                        QString::number(ReadFloatSetting("BoneDensity", "thickness", 2)) + " mm " +
                                        tr("thickness") + ")");
    m_ui.densityMap->button(0)->setChecked(true);
}

// Pairs settings with their button groups. Loading, saving and Settings() walk this one list, so a
// key changed here changes both in the saved settings and in the report's document.
static std::vector<std::pair<const char*, QButtonGroup*>> Defaults(const Ui_implantReportAdvanced& ui) {
    return {{"ImmediateLoading", ui.immediateLoading},
            {"TypeOfGuide", ui.typeOfGuide},
            {"TypeOfFixation", ui.typeOfFixation},
            {"IsFlaplessSurgery", ui.flapless},
            {"IsBoneRegeneration", ui.boneRegeneration},
            {"IsSinusGraft", ui.sinusGraft},
            {"IsNasalGraft", ui.nasalGraft}};
}

// Button numbers count from 0 in the order of the answers. A saved -1, which is what checkedId()
// gives for an open question, finds no button and leaves the group open.
void ImplantReportDialog::implantReportLoadDefaults() {
    // What the clinician never answered stays open: the report speaks of an operation.
    for (const auto& [key, group] : Defaults(m_ui))
        if (QAbstractButton* const chosen = group->button(ReadIntegerSetting("ImplantReport", key, -1)))
            chosen->setChecked(true);
    m_ui.showCollisionWarnings->setChecked(ReadIntegerSetting("ImplantReport", "ShowCollisionWarnings", 1) != 0);
}

// Stores the planning answers alone; the check box for collision warnings is saved by SaveLook.
void ImplantReportDialog::implantReportSaveDefaultsPressed() {
    for (const auto& [key, group] : Defaults(m_ui)) WriteIntegerSetting("ImplantReport", key, group->checkedId());
}

void ImplantReportDialog::FillLook() {
    m_ui.templateCombo->setIconSize(adjustSz({60, 50}));
    for (const QString& name : VolumeTemplate::StandardNames()) {
        // Declared inside the loop, so no thumbnail carries over from the template before. The
        // result of Load is ignored, and the name is listed even if it fails.
        VolumeTemplate look;
        (void)look.Load(VolumeTemplate::StandardPath(name));
        m_ui.templateCombo->addItem(QPixmap::fromImage(look.Thumbnail), name);
        // One thumbnail is enough to make the box taller; without any it keeps its normal height.
        if (!look.Thumbnail.isNull()) m_ui.templateCombo->setFixedHeight(adjustHeight(50));
    }
    // findText gives -1 for a name that isn't in the list, and the first entry is then taken.
    const int chosen = m_ui.templateCombo->findText(ReadStringSetting("ImplantReport", "Template", "Bones"));
    m_ui.templateCombo->setCurrentIndex(std::max(0, chosen));
    m_ui.fontColorBtn->setColorToButton(ReadColorSetting("ImplantReport", "FontColor", Qt::black));
    m_ui.back3DColorBtn->setColorToButton(ReadColorSetting("ImplantReport", "BackColor", Qt::black));
    m_ui.sldZoom3D->setValue(int(ReadFloatSetting("ImplantReport", "ZOOM_3D", 50)));
    // The font size lives in the ReportLogo section, not with the settings above; SaveLook writes
    // it to the same place.
    m_ui.fontSizeBtn->setValue(ReadIntegerSetting("ReportLogo", "BaseFontSize", 10));
}

ReportLook ImplantReportDialog::Look() const {
    return {m_ui.templateCombo->currentText(), m_ui.back3DColorBtn->getColor(), m_ui.sldZoom3D->value()};
}

// Make calls this before the report is built, so the look is remembered even if the user cancels
// or the report fails.
void ImplantReportDialog::SaveLook() const {
    const ReportLook look = Look();
    WriteFloatSetting("ImplantReport", "ZOOM_3D", look.Zoom);
    WriteColorSetting("ImplantReport", "FontColor", m_ui.fontColorBtn->getColor());
    WriteColorSetting("ImplantReport", "BackColor", look.Background);
    WriteStringSetting("ImplantReport", "Template", look.VolumeTemplate);
    WriteIntegerSetting("ImplantReport", "ShowCollisionWarnings", m_ui.showCollisionWarnings->isChecked());
    WriteIntegerSetting("ReportLogo", "BaseFontSize", m_ui.fontSizeBtn->value());
}

void ImplantReportDialog::RefreshPreviews() {
    // Made at the first redraw and kept for the later ones, which just give it a new look.
    if (!m_camera) m_camera = std::make_unique<PlanCamera>(m_form);
    const ReportLook look = Look();
    m_camera->SetLook(look.VolumeTemplate, look.Background, look.Zoom);
    // A 1 from the curve is passed on as 1 and anything else as -1, the two codes that InJaw
    // takes.
    const int jaw = FindCurrentCPR(*m_form.Item3DCollection)->GetMaxilla_0_Mandibla() == 1 ? 1 : -1;
    // A picture of 400 by 300 in a label of 200 by 200 becomes 200 by 150.
    const auto show = [](QLabel* label, const QImage& picture) {
        label->setPixmap(
            QPixmap::fromImage(picture.scaled(label->size(), Qt::KeepAspectRatio, Qt::SmoothTransformation)));
    };
    show(m_ui.frontalView, m_camera->Frontal());
    show(m_ui.occlusalView, m_camera->Occlusal(jaw, InJaw(ImplantsOf(m_form), jaw)));
    show(m_ui.rightView, m_camera->Side(1));
    show(m_ui.leftView, m_camera->Side(-1));
}

void ImplantReportDialog::changeLogoPressed(QString fileName) {
    if (fileName.isEmpty()) {
        QStringList patterns;
        // Builds a filter such as "*.bmp *.png" from the formats that Qt can read on this machine.
        for (const QByteArray& format : QImageReader::supportedImageFormats()) patterns << "*." + format;
        fileName = QFileDialog::getOpenFileName(this, tr("Open File"), QDir::homePath() + "/Desktop",
                                                tr("Images (") + patterns.join(' ') + ")");
    }
    // A name that is still empty means that the file dialog was canceled; the saved logo stays.
    if (fileName.isEmpty()) return;
    WriteStringSetting("ReportLogo", "ReportLogoFile", fileName);
    ShowLogo();
}

void ImplantReportDialog::ShowLogo() {
    QPixmap logo(LogoFile());
    // Larger logos are reduced and smaller ones keep their size. Where the room is 820 by 620, a
    // logo of 1640 by 620 becomes 820 by 310.
    const QSize room = adjustSz({820, 620});
    if (logo.width() > room.width() || logo.height() > room.height())
        logo = logo.scaled(room, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    m_ui.logoLabel->setPixmap(logo);
}

// The implants, one by one.

void ImplantReportDialog::FillTeethMap() {
    m_teeth = std::make_unique<TTeethView>(JawboneType::Mandible);
    chartpage::FollowCurve(*m_teeth, m_form);
    chartpage::ShowItems(*m_teeth, m_form, _IMPLANT_OBJECT);
    m_ui.graphicsView->setScene(m_teeth.get());
    connect(m_teeth.get(), &JawChart::objectLeftClick, this, &ImplantReportDialog::ShowImplant);
    const std::vector<TImplant*> implants = ImplantsOf(m_form);
    // Without a selected implant there is nothing to attach a note to; ShowImplant enables the
    // field.
    m_ui.implantDetailsText->setEnabled(false);
    // Tab 2 is Implant Details, by the order in setupUi. The first visit shows the first implant,
    // unless one has been chosen already. The list is copied into the handler, because the local
    // one ends with this method.
    if (!implants.empty())
        connect(m_ui.tabWidget, &QTabWidget::currentChanged, this, [this, implants](int tab) {
            if (tab == 2 && !reportSelectedImplant) ShowImplant(implants.front());
        });
}

// Called by a click on the map or by the first visit to the tab. The cast turns away null and
// objects that aren't implants, and the implant shown before then stays.
void ImplantReportDialog::ShowImplant(TObject3D* object) {
    auto* const implant = dynamic_cast<TImplant*>(object);
    if (!implant) return;
    reportSelectedImplant = implant;
    const TImplantInfo& info = implant->GetImplantInfo();
    m_ui.implantManufacturer->setText(PositionOf(*implant) + ": " + Text(info.manufacturerName) + "/" +
                                      Text(info.modelName));
    m_ui.implantDiameter->setText(QString::number(implant->Diameter()));
    m_ui.implantLength->setText(QString::number(implant->Length()));
    // Made for the first implant and reused for the others. The layout gives it a parent, yet the
    // destructor deletes it before the parent would.
    if (!reportPreviewWidget) {
        reportPreviewWidget = new T3DImplantPreviewWidget(m_form);
        m_ui.implantMeasuresPreview->layout()->addWidget(reportPreviewWidget);
    }
    reportPreviewWidget->SetPreviewImplant(implant);

    const QColor metal(0x9f, 0xb4, 0xc8);
    // The mesh is written as STL, read back as triangles and drawn at the label's size. A missing
    // or unreadable part clears the label, so that the picture of the implant shown before doesn't
    // stay.
    const auto picture = [&](QLabel* label, const TPolyObjectVTK* body) {
        const auto triangles =
            body ? stllib::readStl(body->Mesh().ToStl()) : Result<std::vector<stllib::StlTriangle>>();
        label->setPixmap(body && triangles ? QPixmap::fromImage(stllib::drawPart(*triangles, label->size(), metal))
                                           : QPixmap());
    };
    picture(m_ui.label_implant_preview, implant->GetPolyObjectVTK());
    const TAbutmentInfo abutment = implant->GetAbutmentInfo();
    m_ui.abutmentManufacturer->setText(
        abutment.IsEmpty()
            ? tr("None")
            : QStringLiteral("%1/%2 - %3 - ")
                      .arg(Text(abutment.manufacturerName), Text(abutment.modelName), Text(abutment.name)) +
                  tr("Angle: %1").arg(abutment.angle, 0, 'f', 0));
    picture(m_ui.label_abutment_preview, implant->GetPartPolyObject(_ABUTMENT_OBJECT));
    // A__B is shown as A/B, and A[CUSTOM] as CUSTOM/A[CUSTOM]. A name such as A__B__C splits into
    // three and is shown as it is.
    const QStringList sleeve = implant->getSleeveName().split("__");
    m_ui.sleeveName->setText(implant->getSleeveName().isEmpty()              ? tr("None")
                             : sleeve.size() == 2                            ? sleeve.join('/')
                             : implant->getSleeveName().endsWith("[CUSTOM]") ? "CUSTOM/" + implant->getSleeveName()
                                                                             : implant->getSleeveName());
    picture(m_ui.label_sleeve_preview, implant->GetSleevePolyObject());

    // reportSelectedImplant is set by now, so without the blocker setPlainText would run
    // saveImplantReportCommentChanged and mark an implant as modified that was merely looked at.
    const QSignalBlocker quiet(m_ui.implantDetailsText);
    m_ui.implantDetailsText->setEnabled(true);
    m_ui.implantDetailsText->setPlainText(implant->GetNote());
}

// Runs whenever the text changes and writes to the implant itself, so closing the dialog with
// Cancel doesn't undo it.
void ImplantReportDialog::saveImplantReportCommentChanged() {
    if (!reportSelectedImplant) return;
    reportSelectedImplant->SetNote(m_ui.implantDetailsText->toPlainText());
    reportSelectedImplant->SetModified(true);
}

// Like an implant's note, this goes straight into the plan's data and outlasts a cancel.
void ImplantReportDialog::saveImplantReportGeneralNotes() {
    m_form.Volume()->GeneralNotes = m_ui.generalNotes->toPlainText();
    m_form.Volume()->SetModified(true);
}

// The report.

xVarororAzerudiDocument ImplantReportDialog::Settings() const {
    // TImplantReportAdvanced::createFirstPage reads keys such as DoctorName and ExamDate by the
    // same spelling, so a key has to be changed in both places.
    xVarororAzerudiDocument document;
    const std::pair<const char*, const QLineEdit*> texts[] = {
        {"PatientName", m_ui.nameTxt},        {"DOB", m_ui.dobTxt},
        {"ProjectName", m_ui.projectNameTxt}, {"DoctorName", m_ui.physicianTxt},
        {"DrugTherapy", m_ui.drugThTxt},      {"GeneralHealth", m_ui.genHealthTxt},
        {"Description", m_ui.descriptionTxt}, {"ExamDate", m_ui.examDateTxt},
        {"NumberOfImages", m_ui.imagesTxt},   {"SliceThickness", m_ui.sliceThickTxt},
        {"ImplantType", m_ui.implantTypeTxt}, {"LastModified", m_ui.lastModifiedTxt}};
    for (const auto& [key, edit] : texts) document.SetData(key, edit->text());
    document.SetData("NoOfImplants", m_ui.noOfImplantsTxt->text());
    document.SetData("ShowCollisionWarnings", int(m_ui.showCollisionWarnings->isChecked()));
    for (const auto& [key, group] : Defaults(m_ui)) {
        const QAbstractButton* const answer = group->checkedButton();
        // An open question leaves its key out of the document, and the first page can then print a
        // blank instead of a No.
        if (!answer) continue;
        // Answers take three forms: guide and fixation go as the words on the button, loading and
        // regeneration as its number, with 0 for yes, 1 for no and 2 for undecided, and the rest
        // as 1 or 0.
        if (group == m_ui.typeOfGuide || group == m_ui.typeOfFixation)
            document.SetData(key, answer->text());
        else if (group == m_ui.immediateLoading || group == m_ui.boneRegeneration)
            document.SetData(key, group->checkedId());
        else
            document.SetData(key, int(group->checkedId() == 0));  // here 1 is yes, while the defaults count buttons
    }
    document.SetData("FontSize", m_ui.fontSizeBtn->value());
    document.SetData("FontColor", m_ui.fontColorBtn->getColor().name());
    // The button's number is the value: 0 for outside the implant volume, 1 for inside.
    document.SetData("ShowDensityBoneMapInside", m_ui.densityMap->checkedId());
    document.SetData("ShowBoneDensity", int(m_form.BoneDensityShown));
    // Findings about the plan stand before the general notes, which come last.
    QStringList overview = sources::MarkOutdated(*m_form.Item3DCollection);
    if (const auto* const plan = qobject_cast<TItem3DCollection*>(m_form.Item3DCollection.get()))
        overview += plan->FindMisplacedNerves();
    overview << m_ui.generalNotes->toPlainText();
    document.SetData("PlanningOverview", overview.join('\n'));
    // Notes are filed under the implant's name, as Make does with the pictures. The collision
    // findings, if there are any, go above the note.
    for (const TImplant* const implant : ImplantsOf(m_form)) {
        QStringList note{implant->GetNote()};
        if (const QString findings = implant->GetCollisionStatus(); !findings.isEmpty()) note.prepend(findings);
        document.SetData("ImplantNotes::" + implant->GetName(), note.join('\n'));
    }
    return document;
}

void ImplantReportDialog::Make(const std::function<Status(const TImplantReportAdvanced&)>& use) {
    if (!sources::MayLeave(m_form)) return;
    SaveLook();
    m_canceled = false;
    m_ui.progressBar->setValue(0);
    // Has to be visible before the work starts: the cancel button tells by it whether to stop a
    // report or to close the dialog.
    m_ui.progressBar->show();
    // processEvents below handles clicks during the work, so an enabled button could start a
    // second report inside the first.
    for (QPushButton* const button : {m_ui.okButton, m_ui.printButton}) button->setEnabled(false);
    const auto plan = CreateImplantReport(m_form, Look(), [this](int percent) {
        m_ui.progressBar->setValue(percent);
        QApplication::processEvents();  // the cancel button
        return !m_canceled;
    });
    // Without a plan, as after a cancel, `use` isn't called and this keeps its initial value.
    Status done;
    if (plan) {
        xVarororAzerudiDocument settings = Settings();
        // A widget of its own for the captures, so that the one in the dialog keeps the implant
        // that the user chose.
        T3DImplantPreviewWidget preview(m_form);
        for (const TImplant* const implant : ImplantsOf(m_form)) {
            preview.SetPreviewImplant(implant);
            const QImage picture = preview.CaptureImage({450, 450});
            settings.SetImage("ImplantScreenshot::" + implant->GetName(), &picture);
        }
        done = use(TImplantReportAdvanced(settings, *plan));
        m_ui.progressBar->setValue(100);
    }
    m_ui.progressBar->hide();
    for (QPushButton* const button : {m_ui.okButton, m_ui.printButton}) button->setEnabled(true);
    if (!done) xError::ShowError(QString::fromStdString(done.error().text), tr("Implant Report Error"), false, this);
    // After a cancel or a failure the dialog stays open with its answers, and the user can try
    // again.
    if (plan && done) accept();
}

void ImplantReportDialog::implantReportSettingsDlgOK() {
    const QString folder = ReadStringSetting("ImplantReport", "LastDirectory", QDir::homePath() + "/Desktop");
    QString path = QFileDialog::getSaveFileName(this, tr("Implant Report"), folder, tr("PDF files (*.pdf)"));
    if (path.isEmpty()) return;
    // "plan" becomes "plan.pdf", while "plan.v2" already has a suffix and keeps its name.
    if (QFileInfo(path).suffix().isEmpty()) path += ".pdf";
    // Remembered before the report is made, so the next file dialog starts here even after a
    // cancel.
    WriteStringSetting("ImplantReport", "LastDirectory", QFileInfo(path).absolutePath());
    Make([&](const TImplantReportAdvanced& report) { return report.SavePdf(path); });
}

void ImplantReportDialog::Print() {
    QPrinter printer(QPrinter::HighResolution);
    // Set before the print dialog opens, so that it starts from A4 landscape. With the full page
    // the coordinates begin at the paper's edge, not at the margins.
    printer.setPageLayout({QPageSize(QPageSize::A4), QPageLayout::Landscape, {}});
    printer.setFullPage(true);
    if (QPrintDialog(&printer, this).exec() == QDialog::Accepted)
        Make([&](const TImplantReportAdvanced& report) { return report.Print(printer); });
}
