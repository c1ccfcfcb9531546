#pragma once

#include <QDialog>

#include "VexelView/report/TImplantReportAdvanced.h"

class QButtonGroup;
class QGridLayout;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class TMainForm;

/// "Implant Report Settings": asks what the plan doesn't tell, and makes the report.
class ImplantReportDialog : public QDialog {
    Q_OBJECT

public:
    explicit ImplantReportDialog(TMainForm& form);

    ReportAnswers Answers() const;

private:
    QWidget* GeneralTab();
    QWidget* PlanningTab();
    QWidget* DetailsTab();
    QLineEdit* Line(QGridLayout& grid, const char* name, const QString& label, const QString& text);
    /// One of several answers. With a key, the user's defaults choose it.
    QButtonGroup* Choice(QGridLayout& grid, const QString& label, const QString& key, int fallback,
                         const std::vector<std::pair<const char*, QString>>& answers);
    void changeLogoPressed();
    void ShowLogo();
    void SaveDefaults();
    /// Nothing when the user cancelled it.
    std::optional<TImplantReportAdvanced> MakeReport();
    void SaveReport();
    void PrintReport();

    TMainForm& m_form;
    std::vector<std::pair<QString, QButtonGroup*>> m_defaults;
    QLineEdit *nameTxt, *dobTxt, *physicianTxt, *genHealthTxt, *drugThTxt, *projectNameTxt, *examDateTxt, *imagesTxt,
        *sliceThickTxt, *descriptionTxt, *lastModifiedTxt, *implantTypeTxt;
    QButtonGroup *immediateLoading, *typeOfGuide, *typeOfFixation, *flapless, *boneRegeneration, *sinusGraft,
        *nasalGraft, *densityPlace;
    QPlainTextEdit* generalNotes;
    QLabel* logoLabel;
};
