#pragma once

#include <QPointer>
#include <map>

#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QComboBox;
class QVBoxLayout;
class TFreeformToolsPalette;
class TModelEditPanel;
class xMeshLabel;

/// The page that edits surfaces of the plan with the CAD module's tools. The plan gets them when the user applies the
/// changes; until then they are copies. The rest of the plan can be shown around them.
class TSTLEditWizard : public TBaseWizard {
    Q_OBJECT

public:
    TSTLEditWizard(TMainForm& form, xVexelCADPlanner& cad);
    ~TSTLEditWizard() override;

    /// Opens the step for a surface. Others can be chosen there.
    void Edit(TImplant& object);

private:
    struct Copy {
        QPointer<TImplant> Original;
        unsigned long long Hash;
    };

    void Open();
    void Close();
    bool GoOn(int direction);
    void AddActiveWidget(int id);
    bool PutBack();

    TMainForm& m_form;
    xVexelCADPlanner& m_cad;
    QPointer<TImplant> m_edited;
    std::map<int, Copy> m_copies;  ///< by the numbers of their objects
    QComboBox* m_chooser;
    QVBoxLayout* m_items;
    TFreeformToolsPalette* m_palette = nullptr;
    TModelEditPanel* m_panel = nullptr;
};

/// Adds the page to planning windows that have the CAD module, and the way to it to the page of the scans.
void RegisterSurfaceEditing();
