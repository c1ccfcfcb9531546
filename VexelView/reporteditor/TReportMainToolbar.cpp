/*
 * Builds the row of commands above the report and hands each click to the editor. Add makes a
 * button and notes the mode it belongs to, and editButtonSlt later goes through these notes to
 * show or hide the buttons. The toolbar holds no state of the report: the editor tells it the
 * page, the count and the title through ShowPage and ShowTitle whenever they change.
 */
#include "VexelView/reporteditor/TReportMainToolbar.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QToolButton>

#include "VexelView/reporteditor/DicomPrint.h"
#include "VexelView/reporteditor/TTemplateEditor.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

// Runs while the editor itself is still being built, so the editor may only be stored and captured
// here, not called.
TReportMainToolbar::TReportMainToolbar(TTemplateEditor& editor) : m_editor(editor), m_row(new QHBoxLayout(this)) {
    setObjectName("reportToolbar");
    setProperty("blackBackground", true);
    m_row->setContentsMargins(6, 4, 6, 4);
    m_row->setSpacing(1);
    Add("loadReportBtn", "IK_028", tr("Load"), tr("Load report"), In::Report, [&] { editor.loadReportSlot(); });
    Add("saveReportBtn", "IK_090", tr("Save"), tr("Save report"), In::Report, [&] { editor.saveAsReportSlot(); });
    Add("saveToPdfBtn", "IK_085", tr("PDF"), tr("Save to PDF"), In::Report, [&] { editor.saveToPDFSlot(); });
    Add("printBtn", "IK_128", tr("Print"), tr("Print report"), In::Report, [&] { editor.printReport(); });
    // Decided once, when the toolbar is built: a configuration that is made later adds no button
    // to this one.
    if (dicomprint::IsConfigured())
        Add("dicomPrintBtn", "IK_128", tr("Dicom"), tr("Dicom Print"), In::Report,
            [&] { dicomprint::Show(editor.Content(), editor.window()); });
    Add("saveTemplateBtn", "IK_090", tr("Save templ."), tr("Save template"), In::Template,
        [&] { editor.saveAsTemplateSlot(); });
    Add("settingsBtn", "IK_041", tr("Settings"), tr("Settings"), In::Both, [&] { editor.settingsBtnPressed(); });
    m_row->addSpacing(10);
    AddMenus();
    Add("commentBtn", "IK_007", tr("Comment"), tr("Comment"), In::Report, [&] { editor.showCommentEdit(); });
    Add("clearAllBtn", "IK_031", tr("Clear all"), tr("Clear all"), In::Template, [&] { editor.clearBtnPressed(); });
    m_row->addSpacing(10);
    Add("addPageBtn", "IK_028", tr("Add page"), tr("Add new page"), In::Both, [&] { editor.newPageBtnPressed(); });
    // This button and the two for turning pages are kept as members because ShowPage enables and
    // disables them.
    m_remove = Add("removePageBtn", "IK_228", tr("Remove"), tr("Remove this page"), In::Both,
                   [&] { editor.delPageBtnPressed(); });
    m_previous = Add("prevPageBtn", "IK_129", {}, tr("Previous page"), In::Both, [&] { editor.Turn(-1); });
    m_page = Named(new QLabel, "pageLabel");
    m_page->setAlignment(Qt::AlignCenter);
    m_page->setMinimumWidth(adjustWidth(44));
    m_row->addWidget(m_page);
    m_next = Add("nextPageBtn", "IK_130", {}, tr("Next page"), In::Both, [&] { editor.Turn(1); });
    m_row->addSpacing(10);
    Add("zoomOutBtn", "IK_075", {}, tr("Zoom out"), In::Both, [&] { editor.Zoom(-25); });
    Add("zoomInBtn", "IK_074", {}, tr("Zoom in"), In::Both, [&] { editor.Zoom(25); });
    m_title = Named(new QLabel, "reportTitle");
    m_title->setProperty("hintText", true);
    m_title->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    m_row->addWidget(m_title, 1);
    // Starts in report mode. It has to follow every Add, since it reaches only the buttons that
    // are registered by then.
    editButtonSlt(false);
}

QToolButton* TReportMainToolbar::Add(const char* name, const char* icon, const QString& text, const QString& hint,
                                     In mode, std::function<void()> act) {
    auto* const button = Named(new QToolButton, name);
    button->setIcon(ThemedIcon(icon));
    button->setIconSize(adjustSz({26, 26}));
    button->setText(text);
    button->setToolTip(hint);
    button->setAccessibleName(hint);
    // A button without text shows its icon alone; the hint is then its only wording, which is why
    // it also serves as the accessible name.
    button->setToolButtonStyle(text.isEmpty() ? Qt::ToolButtonIconOnly : Qt::ToolButtonTextUnderIcon);
    // A click leaves the keyboard focus where it was; only the Tab key brings it here.
    button->setFocusPolicy(Qt::TabFocus);
    // The menu buttons pass nullptr, which makes an empty function: they need no click handler, as
    // InstantPopup opens their menu.
    if (act) connect(button, &QToolButton::clicked, this, std::move(act));
    m_row->addWidget(button);
    m_buttons.emplace_back(button, mode);
    return button;
}

void TReportMainToolbar::AddMenus() {
    QToolButton* const content = Add("addContentBtn", "IK_131", tr("Content"), tr("Add content"), In::Both, nullptr);
    auto* const items = new QMenu(content);
    // The type is copied into each action's lambda, because the loop variable is gone when the
    // user picks an entry.
    for (const auto& [text, type] : {std::pair{tr("Add logo"), PageItemType::Logo},
                                     {tr("Add image"), PageItemType::Image},
                                     {tr("Add comment"), PageItemType::Comment},
                                     {tr("Add header"), PageItemType::Header},
                                     {tr("Add stack"), PageItemType::CrossSection}})
        items->addAction(text, this, [this, type = type] { m_editor.AddItem(type); });
    content->setMenu(items);
    content->setPopupMode(QToolButton::InstantPopup);

    QToolButton* const measures =
        Add("annotationsBtn", "IK_020", tr("Measure"), tr("Annotations"), In::Report, nullptr);
    auto* const kinds = new QMenu(measures);
    // Unlike the content entries, these add nothing at once: they set a tool on the canvas, with
    // which the user goes on.
    for (const auto& [text, type] : {std::pair{tr("Add annotation"), _ANNOTATION_OBJECT},
                                     {tr("Add distance"), _DISTANCE_OBJECT},
                                     {tr("Add angle"), _ANGLE_OBJECT}})
        kinds->addAction(text, this, [this, type = type] { m_editor.Canvas().SetTool(type); });
    measures->setMenu(kinds);
    measures->setPopupMode(QToolButton::InstantPopup);
}

void TReportMainToolbar::editButtonSlt(bool edit) {
    // With edit true, a Template button gives true == true and shows, a Report button false ==
    // true and hides.
    for (const auto& [button, mode] : m_buttons) button->setVisible(mode == In::Both || (mode == In::Template) == edit);
}

void TReportMainToolbar::ShowPage(int page, int count) {
    // The page counts from 0: page 0 of 3 reads 1/3, with Previous disabled and Next enabled. A
    // single page can't be removed.
    m_page->setText(QStringLiteral("%1/%2").arg(page + 1).arg(count));
    m_previous->setEnabled(page > 0);
    m_next->setEnabled(page + 1 < count);
    m_remove->setEnabled(count > 1);
}

void TReportMainToolbar::ShowTitle(const QString& title) {
    // The title is cut to a quarter of the present width, but not below 60 pixels; the tooltip
    // keeps it whole.
    m_title->setText(fontMetrics().elidedText(title, Qt::ElideRight, std::max(60, width() / 4)));
    m_title->setToolTip(title);
}
