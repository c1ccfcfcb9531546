#pragma once

#include <vtkImageData.h>
#include <vtkSmartPointer.h>

#include "VexelCAD/library/grafts/SegmentBone.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"

/// Between which thresholds a bone was found, as whole numbers.
struct BoneOrigin {
    int number, lower, upper;
    bool operator==(const BoneOrigin&) const = default;
};

struct BoneDesign : Design, BoneWindow {
    std::vector<BoneSeed> seeds;
    std::vector<BoneOrigin> origins;

    QString NameOf(const Part& part) const;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("BoneThresholdLower", &BoneDesign::BoneThresholdLower);
        field("BoneThresholdUpper", &BoneDesign::BoneThresholdUpper);
        field("BoneFilling", &BoneDesign::BoneFilling);
        field("MaximalNumberOfObjects", &BoneDesign::MaximalNumberOfObjects);
        field("ManualSeeds", &BoneDesign::seeds);
        field("SegmentedObjectOrigins", &BoneDesign::origins);
    }
};

/// Bones of the patient's CT as surfaces.
namespace BoneSegmentation {

/// By their numbers: what was found by values, the largest first; the jaws that a network found have four of their own.
inline constexpr Role Bone{"SegmentedObjectId", TCADObjectType{45}, "Segmented Bones"};

inline constexpr int Jaws = 11;
/// Whether that number is the upper jaw's.
constexpr bool IsUpperJaw(int number) {
    return number == Jaws + 2 || number == Jaws + 3;
}

extern const Workflow<BoneDesign> Table;

/// Those that there are. The user may have deleted some.
std::map<int, MeshPtr> BonesOf(const BoneDesign& design);

/// In place of those that were found between the same thresholds before.
Act<BoneDesign> Segment(vtkSmartPointer<vtkImageData> ct, const BoneWindow& window, const std::vector<BoneSeed>& seeds);
/// A bone as it is after a stroke of the brush, with all seeds.
Act<BoneDesign> TakeEdited(int number, const MeshPtr& bone, const std::vector<BoneSeed>& seeds);
/// A jaw with its teeth or without, in place of the same jaw that was found before.
Act<BoneDesign> TakeJaw(bool upper, bool teeth, const MeshPtr& jaw);
/// One more bone, behind the others.
Act<BoneDesign> AddBone(const MeshPtr& bone);
/// Seeds alone, for the next time that bones are looked for.
Act<BoneDesign> KeepSeeds(const std::vector<BoneSeed>& seeds);

void Register();

}  // namespace BoneSegmentation
