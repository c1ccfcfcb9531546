#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/segmentation/FoundTeeth.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// The teeth of one scanned jaw. Those that the user wants are in `teeth`, whether they are marked yet or not.
struct SegmentationDesign : Design {
    std::vector<ToothMark> marks;
    FoundTeeth found;         ///< by the marks
    ToothLabels modified;     ///< what was found, with redrawn borders; empty without any
    ToothLabels united;       ///< all teeth as 1, where the border of the gingiva was redrawn; empty otherwise
    bool gingiva = false;     ///< is taken out too
    bool keepCrowns = false;  ///< beside the gingiva
    bool choosesMode = true;  ///< the user says which of them are taken out
    bool scanColors = false;  ///< go with the crowns and the gingiva, where the scan has any

    /// Empty while the teeth are still looked for.
    const ToothLabels& Labels() const { return modified.empty() ? found.Get() : modified; }
    ToothLabels United() const;
    /// The teeth that were found on the scan.
    std::vector<int> Found() const;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("Seeds", &SegmentationDesign::marks);
        field("Segmentation", &SegmentationDesign::found);
        field("ModifiedSegmentation", &SegmentationDesign::modified);
        field("GingivaSegmentation", &SegmentationDesign::united);
        field("ExtractGingiva", &SegmentationDesign::gingiva);
        field("KeepSegmentedCrowns", &SegmentationDesign::keepCrowns);
        field("CanManuallyChangeEditMode", &SegmentationDesign::choosesMode);
        field("PreserveTextures", &SegmentationDesign::scanColors);
    }
};

/// Separates the teeth of a scan, corrects their borders, and takes the crowns and the gingiva out as objects.
namespace SegmentationWorkflow {

enum Step : int { Result = 1, Borders = 2, GingivaBorder = 3, Marks = 4 };

inline constexpr Role Crown{"SegmentedCrownId", TCADObjectType{95}, "Crown"};
inline constexpr Role Gingiva{"SegmentedGingivaId", TCADObjectType{197}, "Gingiva"};

extern const Workflow<SegmentationDesign> Table;

/// What they show is found by whoever needs it: the panel in the background, or the way to the next step.
Act<SegmentationDesign> SetMarks(int jaw, std::vector<ToothMark> marks);
/// The border of the tooth, or with number 1 that of all teeth towards the gingiva, runs along the stroke now. With
/// `protectTeeth` the gingiva gets nothing of the teeth that were separated.
Act<SegmentationDesign> RedrawBorder(int jaw, int tooth, std::vector<ml::vec3f> stroke, bool protectTeeth = false);
/// As they follow from the marks, or those of the gingiva as they follow from the teeth.
Act<SegmentationDesign> ResetBorders(int jaw, bool gingiva);

/// What becomes of the teeth in a jaw when one is dragged to another place: it moves step by step and pushes its
/// neighbours along; who would leave the jaw is gone. The new number of each tooth; 0: gone.
std::map<int, int> ShiftTeeth(const std::vector<int>& teeth, int from, int to);
Act<SegmentationDesign> Renumber(std::map<int, int> numbers);

/// From the patient's right to the left, 1 to 16 in either jaw, and back.
int PlaceOf(int tooth);
int ToothAt(int place, int jaw);

/// For who goes on although no jaw has a tooth.
Status NoCrown();

/// What the user wanted last time.
void Recall(SegmentationDesign& design);
void Remember(const SegmentationDesign& design);

/// Stands in for a step of another workflow, for the teeth of each host on its scan.
std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts);

void Register();

}  // namespace SegmentationWorkflow
