#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/sandbox/ConnectorsWorkflow.h"
#include "VexelCAD/reconstructions/sandbox/SplittingWorkflow.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"

/// What was placed on objects is there again when the same ones are chosen for the tool.
struct SandboxDesign : Design, DrawnSlots {
    std::vector<int> chosen;  ///< the objects that the next tool is for
    std::vector<int> split, connected;
    std::vector<PlacedConnector> connectors;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("ChosenObjects", &SandboxDesign::chosen);
        field("SplitObjects", &SandboxDesign::split);
        field("GingivaSlots", &SandboxDesign::lines);
        field("GingivaSlotHeights", &SandboxDesign::heights);
        field("GingivaSlotBottoms", &SandboxDesign::bottoms);
        field("ConnectedObjects", &SandboxDesign::connected);
        field("PlacedConnectors", &SandboxDesign::connectors);
    }
};

/// One object gets rid of its undercuts.
struct SandboxBlockoutDesign : Design {
    ml::vec3d up;  ///< out of the gum
    TBlockoutParams blockout;
    QString source;

    QString NameOf(const Part& part) const;
    static void Fields(auto&& field) {
        Design::Fields(field);
        field("UpDirection", &SandboxBlockoutDesign::up);
        field("BlockoutParams", &SandboxBlockoutDesign::blockout);
        field("SourceName", &SandboxBlockoutDesign::source);
    }
};

/// A hub, from which whatever the project has is worked on with one tool after another.
namespace SandboxWorkflow {

/// Also the choices that lead there.
enum Step : int {
    Hub = 0,
    Boolean = 1,
    CrownRootMerge = 3,
    MergedTeeth = 4,
    Primitives = 5,
    BlockoutStep = 7,
    Text = 8,
    Alignment = 9,
    MergeTeeth = 10,
    VolumeSplitting = 11,
    CreateModel = 12,
    EditObject = 13,
    CustomBar = 14,
    Contouring = 15,
    EditAsVolume = 17,
    Connectors = 18,
    CarveObject = 19,
    VolumeFromContact = 20
};

extern const Workflow<SandboxDesign> Table;

/// For the tool that is opened next. What was placed on objects before the user went back counts, too.
Act<SandboxDesign> Choose(const std::vector<int>& objects);

void Register();

}  // namespace SandboxWorkflow
