#pragma once

#include <QDialog>
#include <QStringList>
#include <optional>

#include "VexelView/pages/JawChart.h"

class QCheckBox;
class QListWidget;
class QPushButton;
class TSTLLibraryWizard;

/// Teeth of a jaw that have an implant, those that the user marked for one, and the other gaps of the arch.
struct PlannedTeeth {
    QStringList Taken, Marked, Gaps;
};

/// Asks for which teeth implants are to be positioned, and which ones may be used.
class TSelectImplantPositioning : public QDialog {
    Q_OBJECT

public:
    struct Choice {
        QStringList Teeth;
        QString Manufacturer, Model;
        bool PositionAbutments = false, GuidedImplantsOnly = false;
    };
    /// Nothing after a cancel. Teeth that were marked for an implant are chosen already.
    static std::optional<Choice> showDialog(JawboneType jaw, const PlannedTeeth& teeth,
                                            const TSTLLibraryWizard& library, QWidget* parent);

private:
    TSelectImplantPositioning(JawboneType jaw, const PlannedTeeth& teeth, const TSTLLibraryWizard& library,
                              QWidget* parent);
    void FillModels();
    void ShowReady();
    void accept() override;

    const TSTLLibraryWizard& m_library;
    Choice m_choice;
    QListWidget *m_manufacturers, *m_models;
    QCheckBox *m_abutments, *m_guided;
    QPushButton* m_ok;
};
