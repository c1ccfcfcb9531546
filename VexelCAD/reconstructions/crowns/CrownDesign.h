#pragma once

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/cutback/CutBack.h"
#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/reconstructions/engine/DesignKind.h"

/// Values by the numbers of their teeth.
template <class T>
struct PerTooth : std::map<int, T> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// Crowns on the prepared teeth of one jaw.
struct CrownDesign : Design {
    PerTooth<xMarginLine> margins;  ///< with the directions in which the crowns come off
    /// What the insides were made with; under 0 what the panel was left with, for those that aren't made yet.
    PerTooth<TMilledBottomParams> bottoms;
    PerTooth<GapDrawing> gaps;             ///< what was drawn for them
    float preservation = 0.8f;             ///< of a crown's shape, when it is merged with its margin
    PerTooth<float> thinnest;              ///< walls of the finished crowns, as measured
    PerTooth<TCrownShrinkParams> shrinks;  ///< how far the crowns are cut back; under 0 as for the bottoms
    PerTooth<ShrinkAreas> shrinkAreas;
    PerTooth<float> leastCuts;   ///< where the whole amount was wanted
    ml::vec3f millingDirection;  ///< out of the teeth, against the tool; zero: not known yet

    /// The teeth that get a crown, without pontics.
    std::vector<int> Crowned() const;
    TMilledBottomParams BottomOf(int tooth) const;
    GapDrawing GapOf(int tooth) const;
    TCrownShrinkParams ShrinkOf(int tooth) const;
    ShrinkAreas AreasOf(int tooth) const;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("MarginLines", &CrownDesign::margins);
        field("BottomParams", &CrownDesign::bottoms);
        field("CementGaps", &CrownDesign::gaps);
        field("PreservationIndex", &CrownDesign::preservation);
        field("ThinnestWalls", &CrownDesign::thinnest);
        field("CrownShrinks", &CrownDesign::shrinks);
        field("AreaScalars", &CrownDesign::shrinkAreas);
        field("LeastCuts", &CrownDesign::leastCuts);
        field("MillingDirection", &CrownDesign::millingDirection);
    }
};
