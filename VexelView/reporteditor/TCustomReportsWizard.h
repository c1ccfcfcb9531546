#pragma once

#include <QPointer>

#include "VexelView/reporteditor/pages/TImageList.h"
#include "VexelView/window/pagehost/IxReportPage.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QBoxLayout;
class QComboBox;
class QLabel;
class QToolButton;
class QVBoxLayout;
class ReportThumbnail;
class TExportStackDialog;
class TMainForm;
class TTemplateEditor;
class xVarororAzerudiDocument;

/// The page on which the user puts his own reports together: templates, and the pictures that he took of the views.
/// Beside it lies the report itself.
class TCustomReportsWizard : public TBaseWizard, public IxReportPage {
    Q_OBJECT

public:
    explicit TCustomReportsWizard(TMainForm& form);
    ~TCustomReportsWizard() override;

    void onShow() override;
    void onHide() override;
    void onUpdate() override;
    void ExportToXML(TPresenterWindow& window) override;
    void ExportStackToXML(TPresenterWindow& window) override;

    /// The report as the project keeps it.
    void SaveReport(xVarororAzerudiDocument& document) const;
    void LoadReport(const xVarororAzerudiDocument& document);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QBoxLayout* Row();
    void AddTemplateButtons(QBoxLayout* column);
    void AddImageButtons(QBoxLayout* column);
    void updateTemplateCmb(const QString& current);
    void addNewImageClicked(bool on);
    void editTemplate(bool on);
    void copyTemplate();
    void deleteTemplate();
    void importImageSlt();
    void clearAll();
    void Take(std::vector<TListItem> images);
    void ExportCurve();
    void SavePicture(const TListItem& image);
    void FillHeader();
    void ShowImages();
    void FollowPlan();
    void MarkShown();
    void Drop(const ReportThumbnail& thumbnail, const QPoint& global);
    void OnReportChanged();
    void Place();

    TMainForm& m_form;
    TTemplateEditor* m_editor;
    QComboBox* templateCmb;
    QToolButton *newTemplateBtn, *editTemplateBtn, *copyTemplateBtn, *deleteTemplateBtn;
    QToolButton *importImagesBtn, *addImagesBtn, *resetImagesBtn;
    QLabel* m_hint;
    QVBoxLayout* m_images;
    std::vector<ReportThumbnail*> m_thumbnails;
    QString m_folder;  ///< where the pictures of an export go as files; empty: nowhere
    QPointer<TExportStackDialog> m_stackDialog;
    bool m_loading = false;
};

/// Adds the page to planning windows, and the report to their projects.
void RegisterCustomReports();
