#pragma once

#include <QDialog>
#include <map>

#include "VexelView/cad/workflows/QuickPicks.h"
#include "VexelView/cad/workflows/SourceScans.h"
#include "VexelView/scene/ViewTypes.h"

class JawChart;
class MaterialChooser;
class ObjectsPreview;
class QBoxLayout;
class QLabel;
class QLineEdit;
class QPushButton;
class QStackedWidget;
class QToolButton;

/// Asks for a design, for the way to it, and then for the teeth and scans that it begins with; and puts the new
/// workflow into the document. It stays open until that worked.
class TAddNewReconstructionWidget : public QDialog {
    Q_OBJECT

public:
    /// Where the new workflow is: on the page that asked, or on one of its own. _NOT_DEFINED_TYPE when the user
    /// cancelled.
    static TLayoutType Run(TMainForm& form, xDocument& document);

private:
    using Kind = SourceScans::Kind;
    struct Source {
        QWidget* row;
        QComboBox* list;
    };

    TAddNewReconstructionWidget(TMainForm& form, xDocument& document);
    QWidget* MakeDesigns();
    QWidget* MakeChoices();
    void AddTeeth(QBoxLayout& row);
    void AddSources(QBoxLayout& row);
    void AddSource(QBoxLayout& column, const char* name, const QString& text, Kind kind);
    void AddTeethLibraries(QBoxLayout& column);

    void ChooseDesign(const ReconstructionDesign& design);
    void ChooseWay(const QuickPick& chosen);
    void BackToDesigns();
    void Describe(const QString& title, const QString& picture, const QString& about);
    void Import(Kind kind);
    /// A scan is for one thing only.
    void KeepApart(Kind changed);
    /// -1: none, or it isn't asked for.
    int Chosen(Kind kind) const;
    void ShowScans();
    /// A click gives a tooth the chosen kind, or takes it away again.
    void Click(int tooth);
    void ShowTeeth();
    /// Tells what is missing, and asks about what was left out.
    bool Validate();
    QString FindMissing() const;
    void Add();

    TMainForm& m_form;
    xDocument& m_document;
    const std::vector<ReconstructionDesign> m_designs;
    QuickPick m_chosen{};  ///< without a way until the user has come so far
    SourceScans m_scans;
    std::map<Kind, Source> m_sources;
    std::map<int, Tooth> m_teeth;
    std::vector<JawChart*> m_charts;
    QStackedWidget *m_pages, *m_steps;
    QWidget* m_body;
    QToolButton *btnCrown, *btnPontic, *libraryBack, *modifyWorkflowBtn;
    QLabel *lblDescription, *reconstructionTypeLbl, *largePreview, *workflowDescription;
    QLineEdit* leReconstructionName;
    QWidget* frmTeethLibrary;
    QComboBox* cmbTeethLibrary;
    MaterialChooser* wdgMaterials;
    ObjectsPreview* m_preview;
    QPushButton* btnOk;
};
