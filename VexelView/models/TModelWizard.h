#pragma once

#include <QPointer>

#include "VexelCAD/library/ml/vec3.h"
#include "VexelView/items/TPin.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class ModelPanel;
class QListWidget;
class QToolButton;
class TMainForm;

/// The page that makes a printable model from a scan of the plan, with holes for the analogs of its implants.
class TModelWizard : public TBaseWizard {
    Q_OBJECT

public:
    explicit TModelWizard(TMainForm& form, QWidget* parent = nullptr);

    void onShow() override;
    void onUpdate() override;

    /// Makes the model from what the page shows. A model that this page made from the same scan before is replaced.
    void CreateModel();

private:
    TSurface* Surface() const;
    void SetDirectionFromView();

    TMainForm& m_form;
    ModelPanel* m_panel;
    bool m_named = false;  ///< the patient's name was offered as the text
    QListWidget* lstAnalogs;
    QToolButton* btnCreateModel;
    std::vector<QPointer<TSurface>> m_surfaces;
    std::vector<QPointer<TPin>> m_analogs;
    struct Made {
        QPointer<TSurface> Scan, Model;
    };
    std::vector<Made> m_made;
    ml::vec3d m_up;  ///< without a length: as the scan's rim lies
};

/// Adds the page to planning windows.
void RegisterModels();
