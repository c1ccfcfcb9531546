#pragma once

#include "VexelCAD/library/bars/Pillar.h"
#include "VexelCAD/library/bars/Spacer.h"
#include "VexelCAD/reconstructions/steps/Blockout.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

/// What a provisional has over one implant.
struct ProvisionalPost {
    TSpacerParams spacer;
    TPillarTubeParams pillar;
    bool operator==(const ProvisionalPost&) const = default;
};
/// By the numbers of their teeth.
struct ProvisionalPosts : std::map<int, ProvisionalPost> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// A provisional on implants of the plan, whose margins are circles around the screws. The channels of these are among
/// the values of bridges.
struct ProvisionalDesign : WaxupBridgeDesign {
    ProvisionalPosts posts;
    bool cutPillars = true;  ///< the gum cuts them, too, and not only the bar
    bool cutOcclusal = true;
    float cutOcclusalOffset = -0.5f;  ///< from the wax to the bar, which lies below it
    float tubeThickness = 0.2f;       ///< of the wall around a channel where it leaves the wax
    TBlockoutParams blockout;

    static void Fields(auto&& field) {
        WaxupBridgeDesign::Fields(field);
        field("Pillars", &ProvisionalDesign::posts);
        field("CutPillars", &ProvisionalDesign::cutPillars);
        field("CutOcclusal", &ProvisionalDesign::cutOcclusal);
        field("CutOcclusalOffset", &ProvisionalDesign::cutOcclusalOffset);
        field("TubeThickness", &ProvisionalDesign::tubeThickness);
        field("BlockoutReconstruction", &ProvisionalDesign::blockout);
    }
};
