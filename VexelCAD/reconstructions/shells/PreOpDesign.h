#pragma once

#include "VexelCAD/library/segmentation/ToothSeparation.h"
#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"
#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"

/// What takes the place of a tooth, and where its shape comes from.
enum class ShellTooth : int { LibraryCrown = 0, LibraryPontic = 1, SegmentedCrown = 6, SegmentedPontic = 7, Skip = 8 };

inline bool IsSegmented(ShellTooth kind) {
    return kind == ShellTooth::SegmentedCrown || kind == ShellTooth::SegmentedPontic;
}
inline bool IsPonticKind(ShellTooth kind) {
    return kind == ShellTooth::LibraryPontic || kind == ShellTooth::SegmentedPontic;
}

/// Crowns for teeth that aren't prepared yet.
struct PreOpDesign : ShellDesign {
    ToothLabels labels;          ///< of the scan
    PerTooth<int> kinds;         ///< as ShellTooth
    AbutmentPlans preparations;  ///< virtual ones; only their parameters count. Without one a crown stands on the neck

    ShellTooth KindOf(int tooth) const {
        const auto known = kinds.find(tooth);
        return known == kinds.end() ? ShellTooth::Skip : static_cast<ShellTooth>(known->second);
    }
    Result<xPolyDataPtr> Prepare(int tooth, Job& job) const override;

    static void Fields(auto&& field) {
        ShellDesign::Fields(field);
        field("Segmentation", &PreOpDesign::labels);
        field("ToothTypes", &PreOpDesign::kinds);
        field("Abutments", &PreOpDesign::preparations);
    }
};
