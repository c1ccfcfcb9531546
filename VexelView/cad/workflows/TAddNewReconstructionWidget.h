#pragma once

#include <QDialog>
#include <map>

#include "VexelView/cad/workflows/QuickPicks.h"
#include "VexelView/cad/workflows/SourceScans.h"
#include "VexelView/scene/ViewTypes.h"

class FurtherObjects;
class JawChart;
class MaterialChooser;
class ObjectsPreview;
class PictureSlots;
class QBoxLayout;
class QGridLayout;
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
    /// What whoever opens it knows already.
    struct Known {
        QString design = {};            ///< the key of the only one that is offered
        std::optional<int> setup = {};  ///< the workflow whose arranged teeth it goes on from
        QString workflow = {};          ///< the element of the only one that is offered
    };
    /// Where the new workflow is: on the page that asked, or on one of its own. _NOT_DEFINED_TYPE when the user
    /// cancelled.
    static TLayoutType Run(TMainForm& form, xDocument& document, const Known& known);
    static TLayoutType Run(TMainForm& form, xDocument& document) { return Run(form, document, Known()); }

private:
    using Kind = SourceScans::Kind;
    /// One thing to choose, with its name above it.
    struct Cell {
        QWidget* widget;
        bool offered = true;
    };

    TAddNewReconstructionWidget(TMainForm& form, xDocument& document, const Known& known);
    QWidget* MakeDesigns();
    QWidget* MakeChoices();
    void AddTeeth(QBoxLayout& row);
    void AddSources(QBoxLayout& row);
    QBoxLayout* AddCell(const char* name, const QString& text);
    void AddSource(const char* name, const QString& text, Kind kind);
    void FillTeethLibraries();
    void ChooseTeethLibrary();
    void FillSetups();
    void Offer(const QWidget* inside, bool offered);
    bool IsOffered(const QWidget* inside) const;
    /// Those that the way asks for stand in two columns.
    void ArrangeCells();

    void ChooseDesign(const ReconstructionDesign& design);
    void ChooseWay(const QuickPick& chosen);
    void BackToDesigns();
    void Describe(const QString& title, const QString& picture, const QString& about);
    void Import(Kind kind);
    /// Jaws and teeth out of the scans, for the user to correct. Without any scan he is asked for some first. Teeth
    /// that he chose stay.
    void Recognize();
    bool ImportJaws();
    void FindScans();
    /// The scan of a design brings its teeth along.
    void TakeTeeth(Kind jaw);
    /// A scan is for one thing only.
    void KeepApart(Kind changed);
    void KeepWaxupsApart();
    /// -1: none, or it isn't asked for.
    int Chosen(Kind kind) const;
    void ShowScans();
    /// A click gives a tooth the chosen kind, or takes it away again.
    void Click(int tooth);
    Tooth ClickedKind() const;
    void ShowTeeth();
    /// Ways that always have the same teeth leave the user's choice for the others as it is.
    void TakeTeethOf(const ReconstructionWay& way);
    /// Tells what is missing, and asks about what was left out.
    bool Validate();
    struct Missing {
        QString text;
        std::vector<QWidget*> fields;
    };
    Missing FindMissing() const;
    void Outline(const std::vector<QWidget*>& fields);
    /// Whether teeth of that jaw were chosen.
    bool StandAny(bool above) const;
    void Add();

    TMainForm& m_form;
    xDocument& m_document;
    const std::vector<ReconstructionDesign> m_designs;
    QuickPick m_chosen{};  ///< without a way until the user has come so far
    SourceScans m_scans;
    const Known m_known;
    QGridLayout* m_grid;
    std::vector<Cell> m_cells;
    std::map<Kind, QComboBox*> m_sources;
    std::map<int, Tooth> m_teeth, m_found;              ///< the chosen ones; and what the last search chose
    std::optional<std::map<int, Tooth>> m_chosenTeeth;  ///< while the way has its own
    std::vector<JawChart*> m_charts;
    QStackedWidget *m_pages, *m_steps;
    QWidget* m_body;
    QToolButton *btnCrown, *btnPontic, *libraryBack, *modifyWorkflowBtn;
    QLabel *lblDescription, *reconstructionTypeLbl, *largePreview, *workflowDescription, *lblRecognized;
    QLineEdit* leReconstructionName;
    QComboBox *cmbTeethLibrary, *cmbSelectSmileSetup;
    FurtherObjects* m_further;
    PictureSlots* wdgImage;
    MaterialChooser* wdgMaterials;
    ObjectsPreview* m_preview;
    QPushButton *btnOk, *btnOkAI;
};
