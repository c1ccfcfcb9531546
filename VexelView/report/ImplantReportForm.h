/*
 * Declares bare pointers to the widgets of a settings dialog with general, planning, implant
 * detail and logo groups. The one public entry is setupUi, and the private helpers return a page
 * widget each. The struct has no constructor or destructor, so in a plain local instance the
 * pointers start without a value, and destroying it deletes no widget.
 */
#pragma once

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QDialog;
class QGraphicsView;
class QGridLayout;
class QLabel;
class QLineEdit;
class QPlainTextEdit;
class QProgressBar;
class QPushButton;
class QSlider;
class QSpinBox;
class QTabWidget;
class QVBoxLayout;
class QWidget;
class TButton;
class TClickLabel;
class TPButton;

/// The widgets of "Implant Report Settings". They hold no values yet, and do nothing by themselves.
struct Ui_implantReportAdvanced {
    TPButton *pushButton, *okButton, *printButton, *cancelButton;
    QTabWidget* tabWidget;
    QProgressBar* progressBar;

    // General.
    QLineEdit *nameTxt, *dobTxt, *physicianTxt, *drugThTxt, *genHealthTxt;
    QLineEdit *examDateTxt, *imagesTxt, *sliceThickTxt, *descriptionTxt, *projectNameTxt, *lastModifiedTxt;
    TButton *back3DColorBtn, *fontColorBtn;
    QComboBox* templateCombo;
    QSpinBox* fontSizeBtn;
    QSlider* sldZoom3D;
    QCheckBox* showCollisionWarnings;
    QLabel *frontalView, *occlusalView, *rightView, *leftView;

    // Planning. Each group's buttons are numbered as settings and reports code the answers.
    QLineEdit* implantTypeTxt;
    QLabel* noOfImplantsTxt;
    // A QButtonGroup is no widget: it keeps the ids and the exclusive choice but draws nothing, so
    // the buttons themselves still need a place in a layout.
    QButtonGroup *immediateLoading, *typeOfGuide, *typeOfFixation, *densityMap, *boneRegeneration, *flapless,
        *sinusGraft, *nasalGraft;
    QPlainTextEdit* generalNotes;
    QPushButton* saveDefaultsBtn;

    // Implant details.
    QGraphicsView* graphicsView;
    QWidget* implantMeasuresPreview;
    QLabel *implantManufacturer, *implantDiameter, *implantLength, *label_implant_preview;
    QLabel *abutmentManufacturer, *label_abutment_preview, *sleeveName, *label_sleeve_preview;
    QPlainTextEdit* implantDetailsText;

    // Logo.
    TPButton* changeLogoBtn;
    TClickLabel* logoLabel;

    void setupUi(QDialog* dialog);

private:
    QWidget* GeneralTab();
    QWidget* PlanningTab(QDialog* dialog);
    QWidget* DetailsTab(bool low);
    QWidget* LogoTab();
};
