#pragma once

#include <QPointer>

#include "VexelView/window/toolbar/THintWidget.h"
#include "foundation/widgets/TMainToolbar.h"

class QAction;
class QMenu;
class TMainForm;
class TPresenterWindow;

/// The planning window's main toolbar: commands for the project and the views at the left, undo, help and exit at the
/// right, the patient's name between them. It also owns the mouse legend.
class TUpperToolbar : public TMainToolbar {
    Q_OBJECT

public:
    explicit TUpperToolbar(TMainForm& form);

    /// By the text of its button: "Save", "Layout", "W/L"...
    void EnableButton(const QString& text, bool on);
    TButton* Button(const QString& text) const;
    void ShowUndo(const QString& undo, const QString& redo);  ///< names of the operations, or empty

    // The mouse legend.
    void ShowHints(QWidget* window);  ///< in this window; null: nowhere
    THintWidget* HintWidget() const { return hints; }

    /// The cloud doesn't answer: some functions are limited.
    void SetCloudConnectionAlive(bool alive);
    void setPatientName(const QString& name) override;

public slots:
    void settingsSelected(int page = 0);

    // Measurements.
    void UpdateMeasurementsMenu();
    void GenerateMeasurementMenu();
    void openAnnotation() { Measure(1); }
    void openRuler() { Measure(2); }
    void openAngle() { Measure(3); }
    void openPoly() { Measure(4); }
    void ShowVolumeMeasurement();  ///< of what the 3-D view shows
    void clearAllMeasurements();
    void clearAllExcept();
    void setBoneDensity(bool on);
    void mnuBookmarkTriggered(QAction* action);

    // Views.
    void toggleContrast(bool on);
    void toggleInfo(bool on);
    void resetView();
    void takeScreenshot(QWidget* what = nullptr);  ///< null: the whole window
    void normalCoordinates() { SetCrosshair(0); }
    void hideCoordinates() { SetCrosshair(1); }
    void showCoordinates() { SetCrosshair(2); }
    void smallCoordinates() { SetCrosshair(3); }

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    TButton* Add(const QString& icon, const QString& text, bool left);
    TButton* AddToggle(const QString& icon, const QString& text, bool left);
    void WearEdition();  ///< editions have colours of their own
    void AddCloudStatus();
    void FillHelpMenu(QMenu& menu);
    void FitButtons();
    void Measure(int mode);
    void SetCrosshair(int mode);

    TMainForm& form;
    QPointer<THintWidget> hints;
    QMenu* measurementMenu;
    QPointer<QMenu> findMenu;
    QPointer<QAction> boneDensityAction;
    QWidget* cloudStatus = nullptr;
    int titleWidth = 0;  ///< that the patient's name would like
};
