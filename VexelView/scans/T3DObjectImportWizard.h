#pragma once

#include <QPointer>

#include "VexelView/items/TSurface.h"
#include "VexelView/scans/ScanImport.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QComboBox;
class QToolButton;
class QVBoxLayout;
class T3DObjectWidget;

/// The page of the surfaces in the plan: import, another place, deletion.
class T3DObjectImportWizard : public TBaseWizard {
    Q_OBJECT

public:
    T3DObjectImportWizard(TMainForm& form, T3DObjectMatchingWizard& matching, doublescan::SeriesReader read,
                          QWidget* parent = nullptr);

    /// Gives a surface of the plan another place.
    void Match(TSurface& object) { m_import.importSTLObject(&object); }
    /// A button for what another module does with the selected surface.
    void AddAction(const char* name, const QString& text, std::function<void(TSurface&)> act);

    void onShow() override { onUpdate(); }
    void onUpdate() override;
    void onCustomEvent(std::any event) override;

private:
    void Select(const T3DObjectWidget* tile);
    void DeleteSelected();
    void MatchToAnother();

    TMainForm& m_form;
    T3DObjectMatchingWizard& m_matching;
    ScanImport m_import;
    QComboBox* patientFilesCmb;  ///< surfaces that were imported with the patient
    QVBoxLayout *listwidget_objects, *m_actions;
    std::vector<T3DObjectWidget*> m_tiles;
    QPointer<TSurface> m_selected;
    QToolButton *btnMatchingDicom, *btnMatchingSTL, *btnDelete;
    std::vector<QToolButton*> m_added;
};
