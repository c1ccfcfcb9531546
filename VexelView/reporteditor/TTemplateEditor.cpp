/*
 * Runs the report editor: it owns the one report, opens and saves templates and report files,
 * prints, and carries out the toolbar's commands. Layout mode and report mode work on the same
 * m_report, but each has its own modified flag. Edits end in OnCanvasChanged, which sets the flag
 * of the current mode, while replaced content goes through Refresh. Changing or starting a
 * template first asks through OfferToSave, and a false result from there stops the command.
 */
#include "VexelView/reporteditor/TTemplateEditor.h"

#include <QApplication>
#include <QBoxLayout>
#include <QFileDialog>
#include <QImageReader>
#include <QPrintDialog>
#include <QPrinter>
#include <algorithm>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/reporteditor/DialogForm.h"
#include "VexelView/reporteditor/ReportDefaults.h"
#include "VexelView/reporteditor/ReportPrinting.h"
#include "VexelView/reporteditor/ReportSettingsDialog.h"
#include "VexelView/reporteditor/TReportMainToolbar.h"
#include "VexelView/reporteditor/TTextEdit.h"
#include "VexelView/reporteditor/TemplateStore.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"

// Members are built in the order of the header: m_report has to stand before m_pages, which is
// bound to it.
TTemplateEditor::TTemplateEditor(QWidget* parent)
    : QWidget(parent), m_pages(new TPageTemplate(m_report)), m_toolbar(new TReportMainToolbar(*this)) {
    setObjectName("reportEditor");
    setAttribute(Qt::WA_StyledBackground);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(m_toolbar);
    column->addWidget(m_pages, 1);
    reportdefaults::Load(m_report);
    connect(&Canvas(), &PageCanvas::Changed, this, &TTemplateEditor::OnCanvasChanged);
    connect(&Canvas(), &PageCanvas::PagesChanged, this, &TTemplateEditor::updateWindowHeader);
    // A logo can be replaced in both modes; a comment opens for editing only outside layout mode.
    connect(&Canvas(), &PageCanvas::Opened, this, [this](TPageItem* item) {
        if (item->Type == PageItemType::Logo) changeLogoPressed();
        if (auto* const comment = dynamic_cast<TCommentItem*>(item); comment && !IsLayoutMode()) EditComment(*comment);
    });
    updateWindowHeader();
}

TTemplateEditor::~TTemplateEditor() = default;

// The mode at the time of the change decides which flag is set, so work on the template doesn't
// count as a change of the report.
void TTemplateEditor::OnCanvasChanged() {
    (IsLayoutMode() ? m_templateModified : m_reportModified) = true;
    updateWindowHeader();
    emit Changed();
}

void TTemplateEditor::Refresh(bool changed) {
    Canvas().Forget();
    m_pages->Fit();
    // Changed content counts as an edit in the current mode. Otherwise it is taken as freshly
    // opened and both flags are dropped.
    if (changed) return OnCanvasChanged();
    m_reportModified = m_templateModified = false;
    updateWindowHeader();
    emit Changed();
}

void TTemplateEditor::updateWindowHeader() {
    const auto& pages = m_report.Pages;
    const auto shown = [this](const TPageData& page) { return !IsLayoutMode() || !page.AutoCreated; };
    // The current page must be a valid index into the pages, as the count below runs up to this
    // iterator.
    const auto current = pages.begin() + Canvas().CurrentPage();
    // Layout mode leaves out auto-created pages. With two pages of the template, one auto-created
    // page after them and the second one shown, the toolbar reads 2/2 there and 2/3 in report
    // mode.
    m_toolbar->ShowPage(int(std::count_if(pages.begin(), current, shown)),
                        int(std::count_if(pages.begin(), pages.end(), shown)));
    QString title = m_template.isEmpty() ? tr("New template") : m_template;
    if (IsLayoutMode()) title += tr(" - template edit mode");
    // Only the template gets the star; a changed report isn't marked in the title.
    if (IsLayoutMode() && m_templateModified) title += '*';
    m_toolbar->ShowTitle(title);
}

bool TTemplateEditor::Say(const Status& status) {
    return Succeeded(status, tr("Report Editor"), this);
}

// Templates.

bool TTemplateEditor::OfferToSave() {
    const bool layout = IsLayoutMode();
    const auto cells = m_report.Cells();
    // A report is worth the question only once a cell holds an image. For a template its flag
    // alone decides.
    const bool filled = std::ranges::any_of(cells, [](const ImageCell* cell) { return cell->Image; });
    if (!(layout ? m_templateModified : m_reportModified && filled)) return true;
    const auto answer = ShowMessageGeneral(
        tr("Report Editor"),
        layout ? tr("Current template has been changed.\nSave current template?")
               : tr("Current report has been changed.\nSave current report?"),
        {{QMessageBox::Yes, tr("Save")}, {QMessageBox::Discard, tr("Discard")}, {QMessageBox::Cancel, tr("Cancel")}},
        this);
    // The save's own result is passed on: a cancelled file dialog or a failed write returns false,
    // so the caller stops and nothing is lost.
    if (answer == QMessageBox::Yes) return layout ? saveAsTemplateSlot() : saveAsReportSlot();
    return answer == QMessageBox::Discard;  // closing the question is no answer
}

bool TTemplateEditor::availTemplatesChanged(const QString& name) {
    return OfferToSave() && LoadTemplate(name);
}

bool TTemplateEditor::LoadTemplate(const QString& name) {
    // A failed load ends here, before the name, the remembered template and the flags are touched.
    if (!Say(templatestore::Load(m_report, name))) return false;
    m_template = name;
    reportdefaults::Set("LastUsedTemplate", name);
    FillLogo();
    // Layout mode shows the template as it is; editBtnPressed makes up for this step when the mode
    // ends. Refresh comes last, so that it shows the filled pages.
    if (!IsLayoutMode()) m_report.AutoPopulate();
    Refresh(false);
    return true;
}

void TTemplateEditor::loadLastUsedTemplate() {
    const QStringList names = templatestore::Names();
    const QString last = reportdefaults::Get("LastUsedTemplate");
    // The remembered template may have been deleted since, in which case the first one is opened.
    // There must be at least one name. Unlike availTemplatesChanged, this asks nothing about
    // unsaved work.
    LoadTemplate(names.contains(last) ? last : names.front());
}

void TTemplateEditor::FillLogo() {
    const QString path = reportdefaults::Get("LogoImage");
    // Looks at the first page only and fills only logos without a picture, so one that already has
    // its picture keeps it.
    for (const auto& item : m_report.Pages.front().Items)
        if (auto* const logo = dynamic_cast<TLogoItem*>(item.get()); logo && logo->Logo.isNull() && !path.isEmpty())
            logo->Logo.load(path);
}

bool TTemplateEditor::editBtnPressed(bool on) {
    // Only leaving layout mode can be refused; entering it asks nothing and returns true.
    if (!on && IsLayoutMode() && !OfferToSave()) return false;
    // After Discard the flag is still set; without this the same question would come up again the
    // next time.
    if (!on) m_templateModified = false;
    Canvas().SetLayoutMode(on);
    if (!on) m_report.AutoPopulate();
    m_toolbar->editButtonSlt(on);
    // The page shown so far may be an auto-created one, which layout mode leaves out, so both
    // directions start at the first page.
    Canvas().ShowPage(0);
    return true;
}

void TTemplateEditor::newTemplateBtnPressed() {
    // Has to come before the switch to layout mode, since the mode decides whether the report or
    // the template is offered for saving.
    if (!OfferToSave()) return;
    editBtnPressed(true);
    m_report.Clear();
    // The empty name makes the title read as a new template and leaves the save dialog without a
    // suggestion.
    m_template.clear();
    Refresh(false);
}

void TTemplateEditor::delTemplateBtnPressed() {
    if (!m_template.isEmpty()) Say(templatestore::Delete(m_template));
    // The deleted template must not be offered for saving. In report mode the question about the
    // report can still come.
    m_templateModified = false;
    availTemplatesChanged(templatestore::Names().front());
}

bool TTemplateEditor::saveAsTemplateSlot() {
    QString name = m_template;
    const QString typed = GetInputText(this, tr("Save template"), tr("File name:"), QLineEdit::Normal, name, nullptr,
                                       templatestore::IsName);
    if (typed.isEmpty()) return false;
    name = typed.trimmed();
    // Asks only before another template is overwritten. With "A" open, typing "A " is trimmed to
    // "A" and saves without a question. Any result of ShowError but 0 is taken as a no.
    if (name != m_template && QFile::exists(templatestore::PathOf(name)) &&
        xError::ShowError(tr("Template with this name already exists. Replace it?"), tr("Warning"), true, this) != 0)
        return false;
    if (!Say(templatestore::Save(m_report, name))) return false;
    m_template = name;
    m_templateModified = false;
    reportdefaults::Set("LastUsedTemplate", name);
    updateWindowHeader();
    // Sent after a successful save only, so that listeners can take up a name that may be new.
    emit updateTemplates(name);
    return true;
}

// Files and paper.

static QString Desktop() {
    return QDir::homePath() + "/Desktop";
}

bool TTemplateEditor::saveAsReportSlot() {
    const QString last = reportdefaults::Get("LoadReportPath");
    const QString path = dialogform::AskForFile(this, tr("Save report"), last.isEmpty() ? Desktop() : last,
                                                tr("Reports (*.rpt)"), ".rpt");
    if (path.isEmpty()) return false;
    xVarororAzerudiDocument document;
    m_report.SaveToXML(document, true);
    if (!Say(document.SaveCXml(path))) return false;
    // Loading uses the same setting, so the next file dialog for opening starts at the report
    // saved here.
    reportdefaults::Set("LoadReportPath", path);
    // Cleared only after the write succeeded: a cancelled or failed save leaves the report marked
    // as changed.
    m_reportModified = false;
    updateWindowHeader();
    return true;
}

void TTemplateEditor::loadReportSlot() {
    const QString path = QFileDialog::getOpenFileName(this, tr("Open report"), reportdefaults::Get("LoadReportPath"),
                                                      tr("Reports (*.rpt)"));
    if (path.isEmpty()) return;
    const auto document = xVarororAzerudiDocument::LoadAuto(path);
    // The cast drops the bool of Say, so that a void function can report and return in one
    // statement.
    if (!document) return (void)Say(tl::unexpected(document.error()));
    // Checked before the open report is touched: a readable file of another kind leaves it as it
    // was.
    if (!document->TagExists("PAGES"))
        return (void)Say(Fail(Failure::Kind::BadFile, tr("This file holds no report.").toStdString()));
    if (!m_report.Images.Items().empty() &&
        xError::ShowError(tr("The report that is open now will be replaced, with all its images."), tr("Open report"),
                          true, this) != 0)
        return;
    m_report.LoadFromXML(*document, true);
    emit ImagesReplaced();
    reportdefaults::Set("LoadReportPath", path);
    Refresh(true);
    // Refresh(true) has set the flag of the current mode, but in report mode the content now
    // equals the file. Refresh(false) would not do instead, as it would also forget unsaved
    // changes of the template.
    m_reportModified = false;
}

void TTemplateEditor::saveToPDFSlot() {
    const QString last = reportdefaults::Get("PdfFolder");
    const QString path =
        dialogform::AskForFile(this, tr("Save as PDF"), last.isEmpty() ? Desktop() : last, tr("PDF (*.pdf)"), ".pdf");
    if (path.isEmpty()) return;
    reportdefaults::Set("PdfFolder", QFileInfo(path).absolutePath());
    QApplication::setOverrideCursor(Qt::WaitCursor);
    const Status saved = SaveReportPdf(m_report, path);
    // The normal cursor has to be back before Say can open a message, which would otherwise appear
    // under the wait cursor.
    QApplication::restoreOverrideCursor();
    Say(saved);
}

void TTemplateEditor::printReport() {
    QPrinter printer(QPrinter::HighResolution);
    printer.setFullPage(true);
    printer.setPageLayout(PaperOf(m_report));
    const int count = int(m_report.Pages.size());
    QPrintDialog dialog(&printer, this);
    dialog.setOption(QAbstractPrintDialog::PrintPageRange);
    dialog.setMinMax(1, count);
    if (dialog.exec() != QDialog::Accepted) return;
    const bool range = printer.printRange() == QPrinter::PageRange && printer.fromPage() > 0;
    // The dialog counts pages from 1, PrintPages from 0. With 3 pages a range of 2 to 9 becomes 2
    // to 3 and is passed as 1 and 2; a range of 5 to 9 ends up as 5 to 3 and prints nothing.
    const int first = range ? printer.fromPage() : 1, last = range ? std::min(printer.toPage(), count) : count;
    if (first <= last) Say(PrintPages(m_report, printer, first - 1, last - 1));
}

void TTemplateEditor::settingsBtnPressed() {
    ReportSettingsDialog dialog(*this);
    dialog.exec();
}

void TTemplateEditor::changeLogoPressed() {
    QStringList patterns;
    // The filter offers just the formats that Qt can read here, including those of installed
    // plugins.
    for (const QByteArray& format : QImageReader::supportedImageFormats()) patterns << "*." + format;
    const QString path = QFileDialog::getOpenFileName(this, tr("Open File"), reportdefaults::Get("LogoImage"),
                                                      tr("Images (") + patterns.join(' ') + ")");
    if (path.isEmpty()) return;
    const QImage picture(path);
    // The picture is decoded before its path is remembered, so an unreadable file doesn't become
    // the default logo.
    if (picture.isNull()) return (void)Say(Fail(Failure::Kind::BadFile, tr("This file holds no image.").toStdString()));
    reportdefaults::Set("LogoImage", path);
    // Replaces pictures that are already there, which FillLogo would leave alone.
    for (const auto& item : m_report.Pages.front().Items)
        if (auto* const logo = dynamic_cast<TLogoItem*>(item.get())) logo->Logo = picture;
    Canvas().update();
    OnCanvasChanged();
}

// Pages.

void TTemplateEditor::AddItem(PageItemType type) {
    TPageItem* const item = m_report.AddItem(Canvas().CurrentPage(), type);
    // No item means that the report refused a second header or logo; every type but the header
    // gets the text about the logo.
    if (!item) {
        const bool header = type == PageItemType::Header;
        xError::ShowError(header ? tr("Header already exists in this template. First remove existing header.")
                                 : tr("Logo already exists in this template. First remove existing logo."),
                          tr("Error"), false, this);
        return;
    }
    // A new logo comes without a picture and takes the remembered one here; for other types this
    // changes nothing on logos that are filled.
    FillLogo();
    Canvas().update();
    OnCanvasChanged();
}

void TTemplateEditor::showCommentEdit() {
    const auto find = [this]() -> TCommentItem* {
        for (const auto& item : m_report.Pages[std::size_t(Canvas().CurrentPage())].Items)
            if (auto* const comment = dynamic_cast<TCommentItem*>(item.get())) return comment;
        return nullptr;
    };
    // AddItem doesn't return the item, so the page is searched again. This relies on the new
    // comment landing on the current page.
    if (!find()) AddItem(PageItemType::Comment);
    EditComment(*find());
}

void TTemplateEditor::EditComment(TCommentItem& comment) {
    TTextEdit editor(comment.Html, m_report.Look, window());
    if (editor.exec() != QDialog::Accepted) return;
    // The dialog works on its own text, so Cancel leaves the comment as it was.
    comment.Html = editor.Html();
    Canvas().update();
    OnCanvasChanged();
}

void TTemplateEditor::newPageBtnPressed() {
    m_report.AddPage(int(m_report.Pages.size()) - 1);
    // The size is read anew after the page was added: with two pages before, AddPage gets index 1
    // and the canvas shows index 2.
    Canvas().ShowPage(int(m_report.Pages.size()) - 1);
    OnCanvasChanged();
}

void TTemplateEditor::delPageBtnPressed() {
    const auto& items = m_report.Pages[std::size_t(Canvas().CurrentPage())].Items;
    if (m_report.Pages.size() < 2) return;
    // A page that holds only shared items, or none, is removed without a question.
    if (std::ranges::any_of(items, [](const auto& item) { return !item->IsShared(); }) &&
        xError::ShowError(tr("This page will be removed with all that is on it."), tr("Remove page"), true, this) != 0)
        return;
    m_report.RemovePage(Canvas().CurrentPage());
    // The same index may now stand for another page, so it has to be shown again.
    Canvas().ShowPage(Canvas().CurrentPage());
    OnCanvasChanged();
}

void TTemplateEditor::clearBtnPressed() {
    const int page = Canvas().CurrentPage();
    if (xError::ShowError(tr("All items of this page will be removed."), tr("Clear all"), true, this) != 0) return;
    // Goes through a copy of the list, because RemoveItem takes items out of the original while
    // the loop runs.
    for (const auto& item : std::vector(m_report.Pages[std::size_t(page)].Items)) m_report.RemoveItem(page, *item);
    Canvas().Forget();
    OnCanvasChanged();
}

void TTemplateEditor::Turn(int pages) {
    // The mode is passed along because auto-created pages don't count in layout mode, as in
    // updateWindowHeader.
    Canvas().ShowPage(m_report.PageBeside(Canvas().CurrentPage(), pages, IsLayoutMode()));
}

void TTemplateEditor::Zoom(int percent) {
    // SetZoom keeps the limits: at 600 percent a step of 25 changes nothing, nor does one of -25
    // at 50.
    m_pages->SetZoom(m_pages->Zoom() + percent);
}
