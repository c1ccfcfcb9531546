#pragma once

#include <QPointer>
#include <map>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QComboBox;
class QVBoxLayout;
class TFreeformToolsPalette;
class TModelEditPanel;
class xMeshLabel;

/// The page that edits surfaces of the plan with the CAD module's tools. The plan gets them when the user applies the
/// changes; until then they are copies. What tools added becomes a surface of the plan then, and what was deleted goes.
/// The rest of the plan can be shown around them.
class TSTLEditWizard : public TBaseWizard, private IxObjectsChangeEvent {
    Q_OBJECT

public:
    TSTLEditWizard(TMainForm& form, xVexelCADPlanner& cad);
    ~TSTLEditWizard() override;

    /// Opens the step for a surface, with one of the tools when it is named. Others can be chosen there. `back`: the
    /// page that follows.
    void Edit(TSurface& object, TTool tool = TTool::None, TLayoutType back = _WIZARD_IMPORT_DATA);

private:
    struct Copy {
        QPointer<TSurface> Original;  ///< null for the plan's other parts, which are only looked at
        unsigned long long Hash;
    };
    struct Changes {
        std::vector<std::pair<TSurface*, xPolyDataPtr>> Edited;
        std::vector<TSurface*> Deleted;
        std::vector<std::pair<const xMeshLabel*, xPolyDataPtr>> Added;
        bool IsEmpty() const { return Edited.empty() && Deleted.empty() && Added.empty(); }
    };

    void Open();
    void Close();
    bool GoOn(int direction);
    bool MayLeave();
    void GoBack();
    void AddActiveWidget(int id);
    /// Lists what can be edited now. When the chosen object is gone, another one is chosen.
    void UpdateChooser();
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;
    void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty property) override;
    Changes FindChanges() const;
    /// Of the guide that this was made of: parts and copies of a guide grow old with it.
    QString SourcesOf(const xMeshLabel& made) const;
    bool PutBack();

    TMainForm& m_form;
    xVexelCADPlanner& m_cad;
    QPointer<TSurface> m_edited;
    TTool m_tool = TTool::None;  ///< to begin with
    TLayoutType m_back = _WIZARD_IMPORT_DATA;
    bool m_settled = false;        ///< the plan has the changes, or the user doesn't want them
    std::map<int, Copy> m_copies;  ///< by the numbers of their objects
    QComboBox* m_chooser;
    QVBoxLayout* m_items;
    TFreeformToolsPalette* m_palette = nullptr;
    TModelEditPanel* m_panel = nullptr;
};

/// Adds the page to planning windows that have the CAD module, and the way to it to the page of the scans.
void RegisterSurfaceEditing();
