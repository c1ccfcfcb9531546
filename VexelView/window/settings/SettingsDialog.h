/*
 * Declares a tabbed dialog bound to one main window. Page builders each return a widget, and small
 * helpers put a control into a given grid cell, some of them together with its settings key and
 * standard value. Overriding accept() ties the work to OK, so a dialog that is cancelled does not
 * pass through it.
 */
#pragma once

#include <QDialog>

#include "VexelView/window/settings/SettingFields.h"

class QDoubleSpinBox;
class QGridLayout;
class QSlider;
class QTabWidget;
class TMainForm;
class TSwitcher;

/// The user's preferences for planning. OK stores them and shows them in the window; the shape of the crosshair changes
/// at once.
class SettingsDialog : public QDialog {
    Q_OBJECT

public:
    SettingsDialog(TMainForm& form, int page);

    void accept() override;

private:
    using Key = SettingFields::Key;
    // No parameter reveals the control's type, so callers have to name it as the template
    // argument.
    template <class Control>
    Control* Labelled(QGridLayout* grid, int row, int column, const char* name, const QString& text);
    TSwitcher* Switch(QGridLayout* grid, int row, int column, const char* name, const QString& text, Key key,
                      bool standard);
    QDoubleSpinBox& Number(QGridLayout* grid, int row, int column, const char* name, const QString& text,
                           const QString& unit, Key key, double standard);
    TButton* Swatch(QGridLayout* grid, int row, int column, const char* name, const QString& text);
    // Takes its key as text, unlike Switch and Number, which take a Key.
    void Speed(QGridLayout* grid, int row, const char* name, const QString& text, const char* key, double standard);

    QWidget* GeneralPage();
    QWidget* ImplantPage();
    QWidget* VolumePage();
    QWidget* SegmentationPage();
    QWidget* ShortcutsPage();
    void AddCrosshairs(QGridLayout* grid);
    void AddWindow(QGridLayout* grid);
    /// For projects without images.
    void LeaveOutPlanning();
    void Apply();

    // Held by reference, so the window must outlive the dialog.
    TMainForm& form;
    SettingFields fields;
    TButton *gradient3DStart, *gradient3DEnd;
    TSwitcher* useUSStyleToothMap;
    bool americanTeeth;  ///< before
    QTabWidget* settingsWidget;
};
