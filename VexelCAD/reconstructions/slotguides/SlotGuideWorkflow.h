#pragma once

#include "VexelCAD/library/joints/SlotPrism.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"

/// For bones out of which blocks are sawn.
struct SlotGuideDesign : Design {
    QString boneNames;                     ///< a line each
    int base = 0;                          ///< the bone that the guide lies on
    float offset = 0;                      ///< by which the blocks are smaller than their slots, all around
    std::vector<int> boneCuts, guideCuts;  ///< the slots that were subtracted

    QString BoneName(int bone) const;
    QString NameOf(const Part& part) const;
    QString PlaceOf(const Part& part) const { return QString::number(part.second); }
    static void Fields(auto&& field) {
        Design::Fields(field);
        field("SegmentedBoneNames", &SlotGuideDesign::boneNames);
        field("GuideBaseBone", &SlotGuideDesign::base);
        field("RidoDidSlotsOffset", &SlotGuideDesign::offset);
        field("RidoDidBoneSlotsSubtractions", &SlotGuideDesign::boneCuts);
        field("RidoDidGuideSlotsSubtractions", &SlotGuideDesign::guideCuts);
    }
};

/// Slots are placed on a bone and subtracted from it, then from the guide that is made over it.
namespace SlotGuideWorkflow {

enum Step : int {
    AddBoneCuts = 0,
    SubtractBoneSlots = 1,
    BoneGraft = 2,
    SubtractGuideSlots = 3,
    FreeFormModeling = 4,
    CustomBar = 5,
    ExportData = 6,
    Volume = 7
};

/// By their numbers, from 0.
inline constexpr Role Bone{"UncutSegmentedBoneId", TCADObjectType{45}, "Segmented Bone"};
/// Of those that were cut, what is left.
inline constexpr Role CutBone{"CutSegmentedBoneId", TCADObjectType{45}, "Segmented Bone"};
/// By their numbers, from 1, in the order in which they came.
inline constexpr Role Slot{"GingivaSlotId", TCADObjectType{175}, "RidoDid Slot"};
/// What was in a slot, by NumberOf.
inline constexpr Role BonePart{"SubtractedBonePartId", TCADObjectType{181}, "Subtracted Part"};
inline constexpr Role GuidePart{"SubtractedGuidePartId", TCADObjectType{181}, "Subtracted Guide Part"};
/// The slots as they stood when they cut. They may be moved since.
inline constexpr Role BoneCut{"BoneSubtractionSlotId", TCADObjectType{182}, "Subtraction Slot"};
inline constexpr Role GuideCut{"GuideSubtractionSlotId", TCADObjectType{182}, "Subtraction Slot"};
inline constexpr Role WholeGuide{"GuideVolumeId", TCADObjectType{165}, "RidoDid Guide"};
inline constexpr Role Guide{"GuideVolumeToMeshLabelId", TCADObjectType{165}, "RidoDid Guide"};

extern const Workflow<SlotGuideDesign> Table;

constexpr int NumberOf(int slot, int bone) {
    return 1000 * bone + slot;
}
std::vector<int> SlotsOf(const SlotGuideDesign& design);
std::vector<int> BonesOf(const SlotGuideDesign& design);

/// Surfaces with the names that the user knows them by.
using Bones = std::vector<std::pair<QString, MeshPtr>>;
/// Every closed surface of the project that no design has made.
Bones FindBones();
/// Those that the design hasn't yet. One that was changed since comes beside the old one, as "Name (modified)".
Act<SlotGuideDesign> AddBones(const Bones& bones);

/// Settles on the bones first.
Act<SlotGuideDesign> Add(const SlotPrism& slot);
Act<SlotGuideDesign> Reshape(int number, const SlotPrism& slot);
Act<SlotGuideDesign> Remove(const std::vector<int>& numbers);
Act<SlotGuideDesign> SetOffset(float offset);
Act<SlotGuideDesign> SetBase(int bone);
/// In the steps of the bones from these bones, which are cut where they meet a slot; in those of the guide from that.
Act<SlotGuideDesign> Subtract(const std::vector<int>& numbers, const std::vector<int>& bones);
/// All that the step has subtracted is back.
Status RejectAll(SlotGuideDesign& design, Job& job);

void Register();

}  // namespace SlotGuideWorkflow
