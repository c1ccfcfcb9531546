/*
 * Holds pointers to the library panel's widgets, so the code that runs the panel can reach them by
 * name. The constructor builds them inside panel; the struct deletes none of them, so its pointers
 * are good only while the panel lives.
 */
#pragma once

class QFrame;
class QLabel;
class QLineEdit;
class QToolButton;
class QWidget;
class TPButton;
class TSwitcher;

namespace stllib {

class LibraryList;
class PartCard;

/// The widgets of the library panel.
struct LibraryForm {
    explicit LibraryForm(QWidget* panel);

    // The pointers have no initializers here, so a new one must be set in the constructor before
    // it is used.
    QLineEdit* lineedit_search;
    TPButton* pushbutton_last_selected;
    /// For panels that work on several implants.
    QWidget* implantStepper;
    QToolButton *previousImplantBtn, *nextImplantBtn;
    QLabel* implantName;
    TPButton* cancelXButton;

    QLabel* label_implant_selection;
    LibraryList *listwidget_manufacturer, *listwidget_implant_model, *listwidget_implant_sizes;

    QLabel* label_abutment_selection;
    LibraryList *listwidget_abutment_manufacturer, *listwidget_abutment_model, *listwidget_abutment_size;

    // The implant and abutment columns have no frame in the form; the other columns do.
    QFrame* frame_scan_abutments;
    TSwitcher* scAllAbutmentVisibiltiySwitch;
    LibraryList* listwidget_scan_abutment;
    QFrame* frame_secondary;
    LibraryList *listwidget_secondary_abutment, *listwidget_secondary_scan_abutment;
    QFrame* frame_analog_models;
    TSwitcher* modelAllVisibilitySwitch;
    LibraryList* listwidget_model;

    QFrame* frame_sleeve;
    QLabel* label_sleeve_selection;
    TSwitcher* sleeveAllVisibilitySwitcher;
    LibraryList *listwidget_sleeve_manufacturer, *listwidget_sleeve;

    PartCard *card_implant, *card_abutment, *card_scan_abutment, *card_secondary, *card_secondary_scan, *card_analog,
        *card_sleeve;

    TSwitcher* libraryStateSwitch;
    TPButton *btnApply, *btnCancel, *btnImportLocalLib, *btnManageDownloads;
};

}  // namespace stllib
