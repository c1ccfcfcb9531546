/*
 * Runs the page on which a report is put together: it fills the report from views, curves and
 * files, shows its pictures as thumbnails and keeps it in the project. The report itself lives in
 * the editor, a widget laid over the views, which is hidden while the user collects images.
 * Captured pictures pass through Take, which stamps, stores and places them; afterwards ShowImages
 * rebuilds the thumbnails and MarkShown matches them with the page. The registration at the end
 * keeps a loaded report aside until the page is first opened.
 */
#include "VexelView/reporteditor/TCustomReportsWizard.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QEvent>
#include <QFileDialog>
#include <QLabel>
#include <QPointer>
#include <QToolButton>
#include <algorithm>

#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/reporteditor/PictureAge.h"
#include "VexelView/reporteditor/ReportCapture.h"
#include "VexelView/reporteditor/ReportThumbnail.h"
#include "VexelView/reporteditor/StackDialog.h"
#include "VexelView/reporteditor/TExportCPRToolbox.h"
#include "VexelView/reporteditor/TExportStackDialog.h"
#include "VexelView/reporteditor/TTemplateEditor.h"
#include "VexelView/reporteditor/TemplateStore.h"
#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xError.h"

TCustomReportsWizard::TCustomReportsWizard(TMainForm& form)
    : m_form(form), m_editor(new TTemplateEditor(form.ViewArea())) {
    setObjectName("CustomReportsWizard");
    m_editor->hide();
    // The editor lies over the view area outside any layout, so this widget has to watch for its
    // resizes and follow them.
    form.ViewArea()->installEventFilter(this);
    QVBoxLayout* const column = page::Column(this, tr("Custom Reports"));
    AddTemplateButtons(column);
    AddImageButtons(column);
    m_images = new QVBoxLayout;
    m_images->setSpacing(6);
    column->addLayout(m_images);
    column->addStretch();
    // Header and template are set up before the signals are connected, so the first load doesn't
    // mark the project as changed.
    FillHeader();
    m_editor->loadLastUsedTemplate();
    updateTemplateCmb(m_editor->TemplateName());
    connect(m_editor, &TTemplateEditor::updateTemplates, this, &TCustomReportsWizard::updateTemplateCmb);
    connect(m_editor, &TTemplateEditor::Changed, this, &TCustomReportsWizard::OnReportChanged);
    connect(m_editor, &TTemplateEditor::ImagesReplaced, this, [this] {
        // FollowPlan redraws only if something was out of step, so the thumbnails of the replaced
        // images are rebuilt here in any case.
        FollowPlan();
        ShowImages();
    });
}

TCustomReportsWizard::~TCustomReportsWizard() = default;

QBoxLayout* TCustomReportsWizard::Row() {
    auto* const row = new QHBoxLayout;
    row->setSpacing(6);
    // The cast needs this widget's own layout to be a vertical box.
    static_cast<QVBoxLayout*>(layout())->addLayout(row);
    return row;
}

void TCustomReportsWizard::AddTemplateButtons(QBoxLayout* column) {
    page::Text(column, "label", tr("Template"));
    templateCmb = Named(new QComboBox, "templateCmb");
    templateCmb->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    column->addWidget(templateCmb);
    QBoxLayout* row = Row();
    newTemplateBtn = page::Button(row, "newTemplateBtn", tr("New"));
    editTemplateBtn = page::Button(row, "editTemplateBtn", tr("Edit"), true);
    row = Row();
    copyTemplateBtn = page::Button(row, "copyTemplateBtn", tr("Copy"));
    deleteTemplateBtn = page::Button(row, "deleteTemplateBtn", tr("Delete"));
    // The box is filled again from the editor's answer, not from the text that was chosen, so it
    // shows the template that is really in use if the editor keeps the old one.
    connect(templateCmb, &QComboBox::textActivated, this, [this](const QString& name) {
        m_editor->availTemplatesChanged(name);
        updateTemplateCmb(m_editor->TemplateName());
    });
    connect(newTemplateBtn, &QToolButton::clicked, this, [this] {
        m_editor->newTemplateBtnPressed();
        updateTemplateCmb(m_editor->TemplateName());
    });
    connect(editTemplateBtn, &QToolButton::clicked, this, &TCustomReportsWizard::editTemplate);
    connect(copyTemplateBtn, &QToolButton::clicked, this, &TCustomReportsWizard::copyTemplate);
    connect(deleteTemplateBtn, &QToolButton::clicked, this, &TCustomReportsWizard::deleteTemplate);
}

void TCustomReportsWizard::AddImageButtons(QBoxLayout* column) {
    page::Text(column, "label_3", tr("Images"));
    addImagesBtn = page::Button(column, "addImagesBtn", tr("Add images"), true);
    QBoxLayout* const row = Row();
    importImagesBtn = page::Button(row, "importImagesBtn", tr("Import"));
    resetImagesBtn = page::Button(row, "resetImagesBtn", tr("Clear all"));
    m_hint = page::Text(column, "imagesHint", {});
    connect(addImagesBtn, &QToolButton::clicked, this, &TCustomReportsWizard::addNewImageClicked);
    connect(importImagesBtn, &QToolButton::clicked, this, &TCustomReportsWizard::importImageSlt);
    connect(resetImagesBtn, &QToolButton::clicked, this, &TCustomReportsWizard::clearAll);
}

void TCustomReportsWizard::FillHeader() {
    // Needs a volume: the pointer is followed without a test.
    const TRawData& volume = *m_form.Volume();
    HeaderData& header = m_editor->Content().Header;
    // A value held by the form goes before that of the volume; one that is empty or all spaces
    // counts as missing. With a blank DicomPatientName the header gets volume.PatientName.
    const auto first = [](const QString& a, const QString& b) { return a.trimmed().isEmpty() ? b : a; };
    header.PatientName = ReadableName(first(m_form.DicomPatientName, volume.PatientName));
    header.PatientId = volume.PatientId;
    header.PatientDob = ReadableDate(first(m_form.DicomBirthDate, volume.PatientDob));
    header.StudyName = volume.StudyName;
    header.StudyDate = ReadableDate(first(m_form.DicomStudyDate, volume.StudyDate));
    header.InstitutionName = volume.InstitutionName;
    header.RefPhys = ReadableName(first(m_form.DicomReferringPhysician, volume.RefPhysician));
}

// The report lies over the views.

void TCustomReportsWizard::Place() {
    // Fills the view area and comes to the front, since the views are widgets in the same area.
    m_editor->setGeometry(m_form.ViewArea()->rect());
    m_editor->raise();
}

bool TCustomReportsWizard::eventFilter(QObject* watched, QEvent* event) {
    // A hidden editor is left alone; it is placed when it is shown again. The event goes on to the
    // base class in either case.
    if (event->type() == QEvent::Resize && m_editor->isVisible()) Place();
    return TBaseWizard::eventFilter(watched, event);
}

void TCustomReportsWizard::onShow() {
    FollowPlan();
    // Brings editor, button text and controls in line with the button, as if it had been clicked.
    addNewImageClicked(addImagesBtn->isChecked());
}

void TCustomReportsWizard::onUpdate() {
    FollowPlan();
}

/// The report's pictures are of the plan as it is now, or say that they aren't.
void TCustomReportsWizard::FollowPlan() {
    // Nothing is redrawn without a volume or when Follow finds nothing to change, which keeps
    // frequent updates cheap.
    if (!m_form.Volume() || !pictureage::Follow(m_form, m_editor->Content().Images)) return;
    m_editor->Refresh(true);
    ShowImages();
}

void TCustomReportsWizard::onHide() {
    // setChecked() emits no clicked(), so addNewImageClicked doesn't run and the editor is hidden
    // by hand. With the button off, the next onShow opens on the report and not on the collecting
    // of images.
    addImagesBtn->setChecked(false);
    m_editor->hide();
}

// `on` means that the user is collecting: the report makes way for the views, and the template
// controls are locked until he comes back.
void TCustomReportsWizard::addNewImageClicked(bool on) {
    addImagesBtn->setText(on ? tr("Back to report") : tr("Add images"));
    m_editor->setVisible(!on);
    // Resizes were ignored while the editor was hidden, so its place is set anew.
    if (!on) Place();
    for (QWidget* const control : {static_cast<QWidget*>(templateCmb), static_cast<QWidget*>(newTemplateBtn),
                                   static_cast<QWidget*>(editTemplateBtn), static_cast<QWidget*>(copyTemplateBtn),
                                   static_cast<QWidget*>(deleteTemplateBtn)})
        control->setEnabled(!on);
    ShowImages();
}

// Pictures.

void TCustomReportsWizard::Take(std::vector<TListItem> images) {
    if (images.empty()) return;
    Report& report = m_editor->Content();
    // Several pictures taken together form a stack with a number of its own; 0 marks a picture
    // that stands alone.
    const int stack = images.size() > 1 ? report.Images.NewStack() : 0;
    // Described once, before the loop, so that the pictures of one stack carry the same plan.
    const QString plan = pictureage::Describe(m_form);
    for (TListItem& image : images) {
        image.Stack = stack;
        image.Plan = plan;
        // Must come before the move in the next line, which empties `image`.
        SavePicture(image);
        report.Images.AddImage(std::move(image));
    }
    // Only after the whole set is in the list, so that the page is filled once with all of it.
    report.AutoPopulate();
    m_editor->Refresh(true);
    ShowImages();
}

/// Clinics that collect the pictures get them as files too.
void TCustomReportsWizard::SavePicture(const TListItem& image) {
    // The folder is set only while ExportCurve runs, so other pictures aren't written to files.
    if (m_folder.isEmpty()) return;
    QString name = image.Caption().replace(' ', '_');
    if (image.Stack > 0) {
        QDir(m_folder).mkpath("Stack");
        // Sections are named by their distance in whole millimetres: 12.4 gives
        // Stack/stack-12.png.
        name = "Stack/stack-" + QString::number(image.DistanceFromStart.value_or(0), 'f', 0);
    }
    if (!image.Picture.save(m_folder + '/' + name + ".png")) {
        m_form.ReportError(tr("The images can't be written to %1.").arg(m_folder));
        // Without a folder the rest of the set is skipped here, so one failure gives one message
        // and not one for each picture. The report still gets them all.
        m_folder.clear();
    }
}

void TCustomReportsWizard::ExportToXML(TPresenterWindow& window) {
    // A panoramic view is exported along its curve instead of being captured as it stands.
    if (window.GetImageType() == TImageType::CPR) return ExportCurve();
    if (Is3DLike(window.GetImageType())) m_form.ClearSelection();  // its handles are no part of the plan
    auto item = capture::View(m_form, *window.MainWidget());
    if (!item) return m_form.ShowInfo(tr("There is no image in this view."));
    // Read now, because `item` is moved from below and the message needs the caption afterwards.
    const QString caption = item->Caption();
    std::vector<TListItem> one;
    one.push_back(std::move(*item));
    Take(std::move(one));
    m_form.ShowInfo(tr("Added to the report: ") + caption);
}

void TCustomReportsWizard::ExportStackToXML(TPresenterWindow& window) {
    // With a current curve, cross sections go the same way as the panorama. Otherwise they are
    // planned as a plain stack in the dialog below.
    if (window.GetImageType() == TImageType::CrossSection && FindCurrentCPR(*m_form.Item3DCollection))
        return ExportCurve();
    // One stack dialog at a time: an earlier one goes before the new one is made.
    delete m_stackDialog;
    auto* const dialog =
        new TExportStackDialog(m_form, *window.MainWidget(), [this](auto images) { Take(std::move(images)); });
    m_stackDialog = dialog;
    // The dialog isn't modal and outlives this call, so it deletes itself when it is closed and
    // hands its images over through the callback.
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->show();
    // Moved after show(), when its height is settled: 8 pixels in from the main window's lower
    // left corner.
    dialog->move(m_form.mapToGlobal(m_form.rect().bottomLeft()) + QPoint(8, -8 - dialog->height()));
}

void TCustomReportsWizard::ExportCurve() {
    const TCPRCurve* const curve = FindCurrentCPR(*m_form.Item3DCollection);
    // A curve needs at least two points to have a course. The test covers a missing curve and a
    // missing spline first, so the calls after it are sound.
    if (!curve || !curve->GetSpline() || curve->GetSpline()->Count() < 2) {
        xError::ShowError(tr("There is no panoramic curve yet."), tr("Report"), false, &m_form);
        return;
    }
    if (ReadIntegerSetting("Custom", "SaveReportImages", 0) != 0) {
        const QString last = ReadStringSetting("ReportEditor", "SaveReportImagesFolder", QDir::homePath() + "/Desktop");
        // If the user cancels, the folder is empty: the export goes on, but its pictures go into
        // the report alone. The stored folder is then left as it was.
        m_folder = QFileDialog::getExistingDirectory(&m_form, tr("Select target folder"), last);
        if (!m_folder.isEmpty()) WriteStringSetting("ReportEditor", "SaveReportImagesFolder", m_folder);
    }
    TExportCPRToolbox(m_form, *curve, [this](auto images) { Take(std::move(images)); }).exec();
    // exec() returns after the toolbox is closed. Clearing the folder here ends the writing of
    // files, so a later Take from a view leaves none.
    m_folder.clear();
}

void TCustomReportsWizard::importImageSlt() {
    const QString path = QFileDialog::getOpenFileName(&m_form, tr("Open Image"), QDir::homePath(),
                                                      tr("Image Files (*.png *.jpg *.jpeg *.bmp)"));
    // Empty when the user cancels, which is no error.
    if (path.isEmpty()) return;
    if (!m_editor->Content().Images.ImportImage(path)) {
        xError::ShowError(tr("This file holds no image."), tr("Error"), false, &m_form);
        return;
    }
    m_editor->Refresh(true);
    ShowImages();
}

void TCustomReportsWizard::clearAll() {
    if (xError::ShowError(tr("All images will be removed from the report."), tr("Clear all"), true, &m_form) != 0)
        return;
    // The loop below takes the last item until none is left, so it relies on RemoveImage
    // shortening Images.Items().
    Report& report = m_editor->Content();
    while (!report.Images.Items().empty()) report.RemoveImage(*report.Images.Items().back());
    m_editor->Refresh(true);
    ShowImages();
}

void TCustomReportsWizard::ShowImages() {
    for (ReportThumbnail* const thumbnail : m_thumbnails) {
        // Deletion waits for the event loop, so the old thumbnails are hidden at once and don't
        // stand beside the new ones until then.
        thumbnail->hide();
        thumbnail->deleteLater();
    }
    m_thumbnails.clear();
    TImageList& images = m_editor->Content().Images;
    int last = 0;
    for (const auto& image : images.Items()) {
        // One thumbnail for a run of sections with the same stack number. Stacks 0, 3, 3, 3, 0
        // give three thumbnails, as 0 is never joined. Sections of a stack have to lie side by
        // side in the list for this.
        if (image->Stack > 0 && image->Stack == last) continue;
        last = image->Stack;
        // Empty for a picture that stands alone, hence the 1 as least count below and the separate
        // case on removal.
        const auto stack = images.StackOf(*image);
        auto* const thumbnail = new ReportThumbnail(*image, std::max(1, int(stack.size())));
        // Put in at the top, so the latest picture comes first.
        m_images->insertWidget(0, thumbnail);
        m_thumbnails.push_back(thumbnail);
        connect(thumbnail, &ReportThumbnail::Dropped, this, [=, this](const QPoint& at) { Drop(*thumbnail, at); });
        connect(thumbnail, &ReportThumbnail::StackAsked, this, [=, this] {
            // The dialog writes the choice into the items themselves. Afterwards the project is
            // marked as changed, whether or not something was toggled.
            StackDialog(stack, &m_form).exec();
            OnReportChanged();
        });
        connect(
            thumbnail, &ReportThumbnail::Removed, this,
            [=, this, &report = m_editor->Content(), only = image.get()] {
                // A lone picture is removed by its own pointer, a stack section by section. Both
                // were captured when the thumbnail was made, which holds because the thumbnails
                // are rebuilt when the list changes.
                if (stack.empty()) report.RemoveImage(*only);
                for (const TListItem* const section : stack) report.RemoveImage(*section);
                m_editor->Refresh(true);
                ShowImages();
            },
            Qt::QueuedConnection);
    }
    m_hint->setText(addImagesBtn->isChecked()
                        ? tr("Press the right mouse button in a view and choose \"Add To Report\".")
                    : m_thumbnails.empty() ? tr("The report has no images yet. Add some from the views.")
                                           : tr("Drag images onto the page."));
    MarkShown();
}

void TCustomReportsWizard::MarkShown() {
    const Report& report = m_editor->Content();
    for (ReportThumbnail* const thumbnail : m_thumbnails) {
        // The thumbnail holds a copy of its item, so the live one is looked up by name. It may be
        // gone already, and then the thumbnail is left as it is.
        const TListItem* const item = report.Images.LookupImageByXMLName(thumbnail->Item().XmlName);
        if (!item) continue;
        const std::vector<TListItem*> stack = report.Images.StackOf(*item);
        bool shown = false;
        QRectF part;
        for (const ImageCell* const cell : report.Cells()) {
            // For a stack, a cell with any of its sections counts as shown.
            if (cell->Image != item && std::ranges::find(stack, cell->Image) == stack.end()) continue;
            // Maps the cell's rectangle on the page back into the picture, which gives the visible
            // part in pixels. If several cells show the item, the first with a usable part
            // decides.
            if (cell->Image == item && part.isNull()) part = cell->ToPage().inverted().mapRect(cell->Rect);
            shown |= cell->Image != nullptr;
        }
        thumbnail->SetShown(shown, part);
    }
}

void TCustomReportsWizard::Drop(const ReportThumbnail& thumbnail, const QPoint& global) {
    PageCanvas& canvas = m_editor->Canvas();
    // The thumbnail reports a global position because it and the canvas are different widgets. A
    // drop counts only on the part of the canvas that can be seen, not where it is scrolled out of
    // sight or covered.
    const QPoint place = canvas.mapFromGlobal(global);
    if (!m_editor->isVisible() || !canvas.rect().contains(place) || !canvas.visibleRegion().contains(place)) return;
    TImageList& images = m_editor->Content().Images;
    std::vector<TListItem*> dropped = images.StackOf(thumbnail.Item());
    // Of a stack only the chosen sections are dropped: with 3 of 8 selected, the canvas gets 3.
    std::erase_if(dropped, [](const TListItem* one) { return !one->Selected; });
    // A lone picture isn't found through StackOf, and its Selected flag plays no part, so it is
    // looked up by name and dropped alone.
    if (thumbnail.Item().Stack == 0) dropped = {images.LookupImageByXMLName(thumbnail.Item().XmlName)};
    canvas.Drop(place, dropped);
}

// Templates.

void TCustomReportsWizard::updateTemplateCmb(const QString& current) {
    // Clearing and filling change the current entry several times; none of that should reach a
    // listener.
    const QSignalBlocker quiet(templateCmb);
    templateCmb->clear();
    templateCmb->addItems(templatestore::Names());
    // A name that isn't in the store gives -1, which leaves the box without a choice.
    templateCmb->setCurrentIndex(templateCmb->findText(current));
    editTemplateBtn->setChecked(m_editor->IsLayoutMode());
    // While the layout is edited, images can't be added, imported or cleared.
    for (QToolButton* const button : {importImagesBtn, addImagesBtn, resetImagesBtn})
        button->setEnabled(!m_editor->IsLayoutMode());
}

void TCustomReportsWizard::editTemplate(bool on) {
    m_editor->editBtnPressed(on);
    // Also sets the Edit button to the mode that the editor is really in, should it not have
    // followed the click.
    updateTemplateCmb(m_editor->TemplateName());
}

void TCustomReportsWizard::copyTemplate() {
    const QString name = GetInputText(&m_form, tr("Copy template"), tr("New template name:"), QLineEdit::Normal, {},
                                      nullptr, templatestore::IsName)
                             .trimmed();
    // Covers both a cancelled question and a blank name.
    if (name.isEmpty()) return;
    if (templatestore::Names().contains(name)) {
        xError::ShowError(tr("Template with this name already exists"), tr("Error"), false, &m_form);
        return;
    }
    // The stored template is copied and the editor stays with the one it has; the copy only joins
    // the list.
    if (const Status copied = templatestore::Copy(templateCmb->currentText(), name); !copied)
        m_form.ReportError(QString::fromStdString(copied.error().text));
    updateTemplateCmb(m_editor->TemplateName());
}

void TCustomReportsWizard::deleteTemplate() {
    // Any answer but 0 keeps the template.
    if (xError::ShowError(tr("This will delete current template. Proceed?"), tr("Warning"), true, &m_form) != 0) return;
    m_editor->delTemplateBtnPressed();
    updateTemplateCmb(m_editor->TemplateName());
}

// The project.

static constexpr const char* Tag = "CUSTOM_REPORT";

void TCustomReportsWizard::OnReportChanged() {
    MarkShown();
    // Loading a project raises the same signal as the user's changes do. m_loading keeps a project
    // that was just opened from counting as modified.
    if (!m_loading && m_form.Volume()) m_form.Volume()->SetModified(true);
}

/// All that a report writes, from below one tag to below another.
static void CopyReport(const xVarororAzerudiDocument& from, const QString& source, xVarororAzerudiDocument& to,
                       const QString& target) {
    QStringList tags{"IMAGES", "OBJECTS", "INFO", "HEADER", "LOGO", "PAGES"};
    // Pages are counted from 0 up to the first gap: with PAGE_0, PAGE_1 and PAGE_3 only the first
    // two are copied.
    for (int i = 0; from.TagExists(source + QStringLiteral("PAGE_%1").arg(i)); ++i)
        tags << QStringLiteral("PAGE_%1").arg(i);
    for (const QString& tag : qAsConst(tags))
        if (from.TagExists(source + tag)) to.CopyBranch(target + tag, from, source + tag);
}

void TCustomReportsWizard::SaveReport(xVarororAzerudiDocument& document) const {
    // The report writes its tags at the top level, so it gets a document of its own, and the
    // branches are then copied below the project's tag. LoadReport goes the same way back.
    xVarororAzerudiDocument report;
    m_editor->Content().SaveToXML(report, true);
    CopyReport(report, {}, document, QString(Tag) + "::");
    // CopyReport doesn't carry this tag, so it is written and read by itself.
    document.SetData(QString(Tag) + "::TEMPLATE_NAME", m_editor->TemplateName());
}

void TCustomReportsWizard::LoadReport(const xVarororAzerudiDocument& document) {
    // Stays set until the editor and the thumbnails have been refreshed, since each of those steps
    // may report a change.
    m_loading = true;
    if (document.TagExists(Tag)) {
        xVarororAzerudiDocument report;
        CopyReport(document, QString(Tag) + "::", report, {});
        m_editor->Content().LoadFromXML(report, true);
        QString name;
        document.GetData(QString(Tag) + "::TEMPLATE_NAME", name);
        // Deleting the template deletes the file of that name.
        m_editor->SetTemplateName(templatestore::IsName(name) ? name : QString());
    } else {
        // A project without a report must not keep the one before it: images and pages are
        // emptied, and then header and template are set up as for a new page.
        m_editor->Content().Images.ClearAll();
        m_editor->Content().Clear();
        FillHeader();
        m_editor->loadLastUsedTemplate();
    }
    m_editor->Refresh(false);
    updateTemplateCmb(m_editor->TemplateName());
    ShowImages();
    m_loading = false;
}

void RegisterCustomReports() {
    RegisterPlannerPart("custom reports", 85, [](TMainForm& form) {
        // Shared by the callbacks below, which run long after this function has returned. The
        // QPointer is null before the page is made and again once it is destroyed.
        const auto page = std::make_shared<QPointer<TCustomReportsWizard>>();
        // A report that nobody looks at stays as the project has it.
        const auto opened = std::make_shared<xVarororAzerudiDocument>();
        form.MainTabWidget->addPage({.layout = _WIZARD_CUSTOM_REPORTS,
                                     .tab = TabWidgetTab::DataExport,
                                     .make =
                                         [&form, page, opened] {
                                             *page = new TCustomReportsWizard(form);
                                             // Hands over the report that was put aside when the
                                             // project was opened. It is cleared afterwards, as
                                             // from then on the page holds the report.
                                             if (opened->TagExists(Tag)) (*page)->LoadReport(*opened);
                                             opened->Clear();
                                             return page->data();
                                         },
                                     .back = _WIZARD_REPORTS_EXPORT,
                                     .view = _3D_CROSS_CPR});
        // Without a project there is nothing to save to or load from, but the page itself still
        // works.
        if (!form.Project) return;
        form.Project->KeptByPages.push_back({[page](xVarororAzerudiDocument& document) {
                                                 if (*page) (*page)->SaveReport(document);
                                             },
                                             [page, opened](const xVarororAzerudiDocument& document) {
                                                 // An open page takes the report at once. Otherwise
                                                 // only its branch is put aside; what an earlier
                                                 // project left there is cleared first, even if the
                                                 // new one has no report.
                                                 if (*page) return (*page)->LoadReport(document);
                                                 opened->Clear();
                                                 if (document.TagExists(Tag)) opened->CopyBranch(Tag, document, Tag);
                                             }});
    });
}
