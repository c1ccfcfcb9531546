#pragma once

#include <QWidget>

#include "VexelView/reporteditor/TPageTemplate.h"
#include "VexelView/reporteditor/pages/Report.h"
#include "foundation/Result.h"

class TReportMainToolbar;

/// The editor of a report and of its templates: toolbar and page. It lies over the views of the planning window.
class TTemplateEditor : public QWidget {
    Q_OBJECT

public:
    explicit TTemplateEditor(QWidget* parent);
    ~TTemplateEditor() override;

    Report& Content() { return m_report; }
    PageCanvas& Canvas() const { return m_pages->Canvas(); }
    /// Shows the report, whose pages or pictures others have changed.
    void Refresh(bool changed);

    // Templates.
    /// Empty: a new one, which has none yet.
    QString TemplateName() const { return m_template; }
    void SetTemplateName(const QString& name) { m_template = name; }
    bool IsLayoutMode() const { return Canvas().IsLayoutMode(); }
    /// Asks to save what would be lost. False: the user goes on with what he has.
    bool availTemplatesChanged(const QString& name);
    /// Opens the one that was used last.
    void loadLastUsedTemplate();
    /// Arranges the places instead of what is in them. False when the user stays with that.
    bool editBtnPressed(bool on);
    void newTemplateBtnPressed();
    /// Deletes the one that is open.
    void delTemplateBtnPressed();
    bool saveAsTemplateSlot();

    // The report.
    bool saveAsReportSlot();
    void loadReportSlot();
    void saveToPDFSlot();
    void printReport();
    void settingsBtnPressed();
    /// Asks for the clinic's picture, and puts it on the pages.
    void changeLogoPressed();

    // Pages.
    void AddItem(PageItemType type);
    void showCommentEdit();
    void newPageBtnPressed();
    void delPageBtnPressed();
    void clearBtnPressed();
    void Turn(int pages);
    void Zoom(int percent);

signals:
    void Changed();
    void ImagesReplaced();
    void updateTemplates(const QString& current);

private:
    /// Asks to save the template while it is edited, else the report. False: the user goes on with what he has.
    bool OfferToSave();
    bool LoadTemplate(const QString& name);
    void EditComment(TCommentItem& comment);
    void OnCanvasChanged();
    void updateWindowHeader();
    bool Say(const Status& status);
    void FillLogo();

    Report m_report;
    TPageTemplate* m_pages;
    TReportMainToolbar* m_toolbar;
    QString m_template;
    bool m_templateModified = false, m_reportModified = false;
};
