#pragma once

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelView/cad/GuideParams.h"
#include "VexelView/cad/GuideTools.h"
#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QLabel;
class QVBoxLayout;
enum class TAreaSelectionMode : int;
class xDrawSurgicalGuideWidget;
class xMeshLabel;
class xVolumeUndercutWidget;

/// The page that designs a surgical guide on a scan of the plan: first the scan's undercuts are filled, then a region
/// is marked and the guide grows on it, with a bore for each sleeve. In the end it is an object of the plan.
class TGuideWizard : public TBaseWizard {
    Q_OBJECT

public:
    TGuideWizard(TMainForm& form, xVexelCADPlanner& cad);
    ~TGuideWizard() override;

    /// Opens the step, or tells what the plan lacks for a guide.
    void Start();
    void onShow() override;
    void onHide() override;

private:
    enum class Stage { Undercut, Guide };

    void Open();
    bool GoOn(int direction);
    void Show(Stage stage);
    void GenerateUndercut();
    void CreateGuide();
    void HandOver(xPolyData& mesh);
    void ShowTools();
    bool ProposeRegion();
    void StartRegionTool(TAreaSelectionMode mode);
    void DeleteGuide();
    /// What changed in the plan since the guide in the document was made, by name.
    QStringList Outdated() const;
    void ShowOutdated();
    void FollowRegionTool(xDrawSurgicalGuideWidget* tool);
    xDrawSurgicalGuideWidget* RegionTool() const;
    xVolumeUndercutWidget* UndercutTool() const;
    xMeshLabel* Find(TCADObjectType type) const;
    xMeshLabel* Add(const QString& name, TCADObjectType type, xPolyData& mesh, const xColor& color);
    void Delete(TCADObjectType type);

    TMainForm& m_form;
    xVexelCADPlanner& m_cad;
    std::vector<PlannedSleeve> m_sleeves;
    std::unique_ptr<TGuideUndercutWidgetParams> m_undercut;
    std::unique_ptr<TGuideWidgetParams> m_guide;
    Stage m_stage = Stage::Undercut;
    QLabel *m_title, *m_notice;
    QVBoxLayout* m_items;
    QWidget *m_panel = nullptr, *m_toolsPanel = nullptr;
    std::unique_ptr<GuideTools> m_tools;
};

/// Adds the page to planning windows that have the CAD module.
void RegisterGuideDesign();
