#pragma once

#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelView/cad/crowns/ShapePanels.h"

/// The merged bars, and their files for milling. Brushes leave the abutments as they are.
class BarFinishPanel : public ShapePanel {
public:
    BarFinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent);

private:
    void ShowMeasures();
};

/// Asks for a name and writes each bar into a file of its own, with what milling partners read beside it.
void ExportBars(const CrownReconstruction& workflow, TMainForm& form, std::optional<ConstructionFormat> metadata);
