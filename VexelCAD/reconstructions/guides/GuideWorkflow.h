#pragma once

#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

/// A surgical guide on the scan of one jaw.
struct GuideDesign : Design {
    ml::vec3d direction;  ///< out of the jaw; the guide is put on against it
    float blockoutOffset = 0.1f, retention = 0.1f, smoothDiameter = 1;
    QString plan;  ///< what the guide was made for, as the planner describes it

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("UndercutDirection", &GuideDesign::direction);
        field("BlockoutOffset", &GuideDesign::blockoutOffset);
        field("UndercutRetention", &GuideDesign::retention);
        field("SmoothDiameter", &GuideDesign::smoothDiameter);
        field("PlannedFor", &GuideDesign::plan);
    }
};

namespace GuideWorkflow {

inline constexpr Role Undercut{"UndercutId", TCADObjectType{25}, "Undercut"};
inline constexpr Role Guide{"GuideId", TCADObjectType::Guide, "Surgical Guide"};

extern const Workflow<GuideDesign> Table;

/// Fills the undercuts of the scan anew.
Status MakeUndercut(GuideDesign& design, Job& job);

/// What the guide is to cover, as curves on the blocked-out scan.
struct Region {
    std::vector<ml::vec3f> Outline;
    std::vector<std::vector<ml::vec3f>> Openings;
};
/// Makes the guide over the region. `plan` is what the supports come from.
Act<GuideDesign> MakeGuide(const Region& region, const GuideRecipe& recipe, const QString& plan);
/// Works texts and indexes into the guide, and checks that it still holds its sleeves.
Act<GuideDesign> WorkInto(std::vector<GuideSupport> supports, std::vector<GuideText> texts,
                          std::vector<SleeveIndex> indexes);

void Register();

}  // namespace GuideWorkflow
