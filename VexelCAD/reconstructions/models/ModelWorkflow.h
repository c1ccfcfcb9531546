#pragma once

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
        field("EngravedText", &ModelDesign::text);
    }
};

namespace ModelWorkflow {

/// The finished model without its text.
inline constexpr Role Blank{"ModelShellMeshId", TCADObjectType::Model, "Model Without Text"};

extern const Workflow<ModelDesign> Table;

/// Cuts the letters out of the blank of their jaw; without letters the blank is the model again.
Act<ModelDesign> Engrave(const QString& text, const std::map<int, MeshPtr>& lettersByJaw);

void Register();

}  // namespace ModelWorkflow
