#include "VexelCAD/tools/models/xImplantAnalogSetupWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/teeth/ToothText.h"

void xImplantAnalogSetupWidget::SetTeeth(const std::map<int, ml::vec3d>& places, int chosen) {
    std::vector<ToolLabels::Label> labels;
    for (const auto& [tooth, place] : places)
        labels.push_back({ToothText(tooth), place, tooth == chosen ? xColor(0.22f, 0.87f, 0.13f) : xColor(1, 1, 1)});
    m_labels.Show(labels);
    xDocument::GetDocumentState()->SceneRefresh();
}
