#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

class PlacedList;
class QListWidget;

class StackedGuidesParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddGuide, QObject::tr("Add Guide"), 0)
    PARAM_BUTTON(RemoveLastGuide, QObject::tr("Remove Last Guide"), 1)
    PARAM_BUTTON(RemoveSelectedGuide, QObject::tr("Remove Selected Guide"), 1)
    PARAM_BUTTON(RemoveAllGuides, QObject::tr("Remove All Guides"), 2)
};

/// Which osteotomy guides there are, and which sleeves each of them holds.
class GuidesPanel : public StackedPanel {
public:
    GuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~GuidesPanel() override;

private:
    void Remove(const QString& what, const std::function<bool(int row, int rows)>& goes);
    void Take();
    void Follow();
    void ShowSites();

    StackedGuidesParams m_params;
    PlacedList* m_guides;
    QListWidget* m_sites;
    std::vector<int> m_numbers;  ///< of the sites in the list
};
