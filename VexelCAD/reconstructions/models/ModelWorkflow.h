#pragma once

#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// A printable model of a scanned jaw.
struct ModelDesign : Design {
    float height = 5;
    bool adjustHeight = true;
    bool shell = true;
    float shellThickness = 2;
    bool drain = true;
    float drainHeight = 2;
    float drainChannels = 8;
    bool grid = false;  ///< bars across the opening below
    float gridSquareSize = 4, gridRotation = 45, gridThickness = 0.45f, gridHeight = 0.8f;
    QString text;  ///< on the wall of the base

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("ExtrusionHeight", &ModelDesign::height);
        field("AdjustExtrusionHeight", &ModelDesign::adjustHeight);
        field("Shell", &ModelDesign::shell);
        field("ShellThickness", &ModelDesign::shellThickness);
        field("Drain", &ModelDesign::drain);
        field("DrainHeight", &ModelDesign::drainHeight);
        field("DrainNumberOfChannels", &ModelDesign::drainChannels);
        field("BottomGridPattern", &ModelDesign::grid);
        field("BottomGridSquareSize", &ModelDesign::gridSquareSize);
        field("BottomGridRotation", &ModelDesign::gridRotation);
        field("BottomGridThickness", &ModelDesign::gridThickness);
        field("BottomGridHeight", &ModelDesign::gridHeight);
        field("EngravedText", &ModelDesign::text);
    }
};

namespace ModelWorkflow {

/// The finished model without its text.
inline constexpr Role Blank{"ModelShellMeshId", TCADObjectType::Model, "Model Without Text"};

extern const Workflow<ModelDesign> Table;

xModelBuilder::ModelShape ShapeOf(const ModelDesign& design, xPolyData* scan);
/// Refuses when the scan was deleted.
Status NeedsScan(Design& design, Job& job);

/// Cuts the letters out of the blank of their jaw; without letters the blank is the model again.
Act<ModelDesign> Engrave(const QString& text, const std::map<int, MeshPtr>& lettersByJaw);

void Register();

}  // namespace ModelWorkflow
