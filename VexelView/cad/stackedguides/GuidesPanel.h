#pragma once

#include "VexelCAD/tools/params/declare.h"
#include "VexelView/cad/stackedguides/StackedPanel.h"

class PlacedList;
class QListWidget;

class StackedGuidesParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddGuide, QObject::tr("Add Guide"), 0)
    PARAM_BUTTON(RemoveLastGuide, QObject::tr("Remove Last Guide"), 1)
    PARAM_BUTTON(RemoveSelectedGuide, QObject::tr("Remove Selected Guide"), 2)
    PARAM_BUTTON(RemoveAllGuides, QObject::tr("Remove All Guides"), 3)
};

class StackedBarsParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(AddConnector, QObject::tr("Add Connector"), 0)
    PARAM_BUTTON(RemoveLastConnector, QObject::tr("Remove Last Connector"), 1)
    PARAM_BUTTON(RemoveSelectedConnector, QObject::tr("Remove Selected Connector"), 2)
    PARAM_BUTTON(RemoveAllConnectors, QObject::tr("Remove All Connectors"), 3)
};

/// Which osteotomy guides there are, which sleeves each of them holds, and in sets that aren't Lite the connectors that
/// join these. Where bars belong to the prosthesis, only these.
class GuidesPanel : public StackedPanel {
public:
    GuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);
    ~GuidesPanel() override;

private:
    using Which = std::function<bool(int row, int rows)>;
    void Remove(const QString& what, const Which& goes);
    void AddBars();
    void RemoveSome(const QString& what, const Which& goes);
    std::vector<int> Bars() const;
    void ShowBars();
    void EditBar();
    int Guide() const;
    void Take();
    void Follow();
    void ShowSites();

    StackedGuidesParams m_params;
    StackedBarsParams m_barParams;
    PlacedList* m_guides = nullptr;
    PlacedList* m_bars = nullptr;  ///< null where there are none
    QListWidget* m_sites = nullptr;
    std::vector<int> m_numbers;  ///< of the sites in the list
};
