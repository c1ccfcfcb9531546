#pragma once

#include <QDialog>
#include <map>
#include <vector>

#include "VexelCAD/document/drawing/ObjectTypes.h"
#include "VexelCAD/reconstructions/engine/Design.h"
#include "VexelView/scene/ViewTypes.h"

class QComboBox;
class QLabel;
class QLineEdit;
class QListWidget;
class QToolButton;
class QVBoxLayout;
class JawChart;
class MaterialChooser;
class TImplant;
class TMainForm;
class xDocument;

/// Offers the designs that the program knows, for the teeth and scans that the user chooses, and puts the new workflow
/// into the document. It stays open until that worked.
class TAddNewReconstructionWidget : public QDialog {
    Q_OBJECT

public:
    /// Where the new workflow is: on the page that asked, or on one of its own. _NOT_DEFINED_TYPE when the user
    /// cancelled.
    static TLayoutType Run(TMainForm& form, xDocument& document);

private:
    TAddNewReconstructionWidget(TMainForm& form, xDocument& document);
    void AddQuickPicks(QVBoxLayout& column);
    /// Adds those that aren't known yet.
    void FindScans();
    /// A list of the scans, and a button that brings another one, as an object of this type.
    QComboBox* AddSource(QVBoxLayout& column, const char* name, TCADObjectType type);
    void Import(QComboBox& source, TCADObjectType type);
    void ChooseFitting(QComboBox& source, bool upper) const;
    /// A click gives a tooth the chosen kind, or takes it away again.
    void Click(int tooth);
    void ShowTeeth();
    void ShowPictures();
    void ShowDesign();
    /// Tells what is missing, and asks about what was left out.
    bool Validate();
    void Add();

    struct Scan {
        QString name;
        std::function<MeshPtr()> mesh;
        double facing;               ///< up for a lower jaw, down for an upper one
        const void* source;          ///< the object that it is
        TImplant* object = nullptr;  ///< when it is one of the plan
    };

    static bool Shows(const Scan& scan, bool upper);

    TMainForm& m_form;
    xDocument& m_document;
    std::vector<Scan> m_scans;
    std::map<int, Tooth> m_teeth;
    std::vector<JawChart*> m_charts;
    QToolButton *btnCrown, *btnPontic;
    QListWidget* lstDesigns;
    QLabel* lblDescription;
    QLineEdit* edtName;
    QWidget* frmMaterial;
    QComboBox *cmbLowerJaw, *cmbUpperJaw, *cmbWaxup;
    MaterialChooser* wdgMaterials;
};
