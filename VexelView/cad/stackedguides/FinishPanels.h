#pragma once

#include "VexelView/cad/stackedguides/StackedPanel.h"

class QListWidget;

/// The finished pieces, by the names that their files get.
std::vector<std::pair<Role, QString>> GuidesToExport(const StackedGuideDesign& design);

/// All tools for one of the guides: they mend, cut, sculpt, and put texts on.
class EditGuidesPanel : public StackedPanel {
public:
    EditGuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);

private:
    void Edit(int row);

    std::vector<Role> m_guides;
    QListWidget* m_list;
    QWidget* m_tools = nullptr;
};

class ExportGuidesPanel : public StackedPanel {
public:
    ExportGuidesPanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form, QWidget* parent);

private:
    void Write();
};
