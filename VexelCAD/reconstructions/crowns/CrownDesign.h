#pragma once

#include "VexelCAD/catalogues/TProductionCenterMaterial.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/cutback/CutBack.h"
#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/DesignKind.h"

/// Values by the numbers of their teeth.
template <class T>
struct PerTooth : std::map<int, T> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// What joins a tooth of a bridge to the next one along the arch.
struct Joint {
    int next = 0;
    bool enabled = true;
    bool colliding = false;  ///< the two pass through each other anyway
    bridges::Connector shape;
    float section = 0;    ///< mm2, as measured
    QString sectionName;  ///< of the library; empty: an ellipse
    /// Otherwise the crowns are joined where they pass through each other.
    bool HasConnector() const { return ml::length2(shape.along) > 0; }
    bool operator==(const Joint&) const = default;
};

/// Painted on the scans, where crowns are cut at them: below 0 within. Empty: everywhere.
struct CutAreas {
    std::vector<float> pontic, occlusal, approximal, approximalGingiva;
    bool operator==(const CutAreas&) const = default;
};

/// Curves along which a body was milled, one after the other.
struct MillingCurves {
    std::vector<ml::vec3f> points;
    std::vector<int> ends;  ///< behind the last point of each
    bool operator==(const MillingCurves&) const = default;
};

/// What the user has put on finished bodies: a body of its own until it becomes part of them.
struct BarAttachment {
    bool subtract = false;  ///< it is cut out of them
    bool protect = true;    ///< sculpting leaves the place alone
    bool bought = false;    ///< from the library, with what snaps onto it
    ml::vec3f axis;         ///< along which it stands, in the frame of its object
    bool operator==(const BarAttachment&) const = default;
};

/// Crowns on the prepared teeth of one jaw, and pontics between them.
struct CrownDesign : Design {
    crowns::Seat seat = crowns::Seat::Stump;  ///< of all crowns that cover prepared teeth
    TProductionCenterMaterial material;       ///< that the user chose, with its limits and usual values
    PerTooth<xMarginLine> margins;            ///< with the directions in which the crowns come off
    /// What the insides were made with; under 0 what the panel was left with, for those that aren't made yet.
    PerTooth<TMilledBottomParams> bottoms;
    PerTooth<GapDrawing> gaps;  ///< what was drawn for them
    PerTooth<int> copings;      ///< 1 for crowns without a tooth's shape
    PerTooth<int> cavities;     ///< 1 for those that fill a cavity, beside others that cover stumps
    PerTooth<int> posts;  ///< 1 where too little is left of the tooth: a post goes into its root, and carries a core
    float preservation = 0.8f;             ///< of a crown's shape, when it is merged with its margin
    bool anticipatesThickness = true;      ///< thin walls grow when the crowns are finished
    PerTooth<float> thinnest;              ///< walls of the finished crowns, as measured
    PerTooth<TCrownShrinkParams> shrinks;  ///< how far the crowns are cut back; under 0 as for the bottoms
    PerTooth<ShrinkAreas> shrinkAreas;
    PerTooth<float> leastCuts;                     ///< where the whole amount was wanted
    ml::vec3f millingDirection;                    ///< out of the teeth, against the tool; zero: not known yet
    PerTooth<MillingCurves> milled;                ///< by bodies
    PerTooth<BarAttachment> attachments;           ///< by numbers that no tooth has
    PerTooth<MillingCurves> attached;              ///< by bodies: where they met attachments
    float attachmentRoundness = 0.1f;              ///< of edges that attachments cut, in mm
    float gum = 0;                                 ///< from the gum to the pontics; below 0 they press into it
    PerTooth<Joint> joints;                        ///< by the first of both teeth
    float minimalArea = 5, currentArea = 6;        ///< of connectors, in mm2: below the first one they are too thin
    PerTooth<CutAreas> cutAreas;                   ///< under 0
    PerTooth<std::vector<ml::vec3f>> cutSurfaces;  ///< places that sculpting leaves alone
    PerTooth<int> bodies;  ///< the tooth under which the finished body is kept that this one belongs to
    QString remarks;       ///< what didn't become as it was asked for, a line each

    /// The teeth that get a crown, without pontics.
    std::vector<int> Crowned() const;
    /// With pontics, along the arch.
    std::vector<int> Restored() const;
    /// Those that pontics join with the tooth, along the arch and with itself; none when it isn't restored.
    std::vector<int> BridgeOf(int tooth) const;
    /// Of a finished body, which is kept under one of them.
    std::vector<int> TeethOf(int body) const;
    int BodyOf(int tooth) const;
    /// A finished body is called by all its teeth.
    QString PlaceOf(const Part& part) const;
    /// Out of the gum. Pontics stand like the prepared teeth of their bridge.
    ml::vec3f DirectionOf(int tooth) const;
    TMilledBottomParams BottomOf(int tooth) const;
    /// What the outside of its crown is led to: a core stands on its margin.
    crowns::Seat OutsideSeatOf(int tooth) const { return posts.count(tooth) ? crowns::Seat::Stump : SeatKindOf(tooth); }
    crowns::Seat SeatKindOf(int tooth) const { return cavities.count(tooth) ? crowns::Seat::Cavity : seat; }
    GapDrawing GapOf(int tooth) const;
    TCrownShrinkParams ShrinkOf(int tooth) const;
    ShrinkAreas AreasOf(int tooth) const;
    /// What that tooth's crown is made for: what the margin line encloses of the scan, unless it stands on something
    /// else.
    virtual Result<xPolyDataPtr> Prepare(int tooth, Job& job) const;
    /// The same as it counts for the way in which the crown comes off.
    virtual MeshPtr StumpOf(int tooth) const;
    /// Where its crown comes out of the gum, by which one from the library gets its place.
    virtual Result<std::vector<ml::vec3f>> NeckOf(int tooth) const { return margins.at(tooth).points; }
    /// The inside of that tooth's crown may go on from its edge, as it does through the gum around an implant.
    virtual Result<xPolyDataPtr> LeadOn(int /*tooth*/, xPolyDataPtr inside, Job&) const { return inside; }
    /// Crowns that were just merged end at their teeth, unless gum was modelled around them.
    virtual Status KeepGum(const std::vector<int>& /*teeth*/, Job&) { return {}; }
    /// Where a crown of its own ends that it will carry, with the way off; without points when it carries none.
    virtual xMarginLine ThimbleEdge(int /*tooth*/) const { return {}; }
    /// Also in a bridge: what it sits on is glued into it, and comes from below.
    virtual bool ComesOffAlone(int /*tooth*/) const { return false; }
    /// Where a body sits on these teeth; empty when it has only pontics.
    xPolyDataPtr InsideOf(const std::vector<int>& teeth) const;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("BottomType", &CrownDesign::seat);
        field("ProductionCenterMaterial", &CrownDesign::material);
        field("MarginLines", &CrownDesign::margins);
        field("BottomParams", &CrownDesign::bottoms);
        field("CementGaps", &CrownDesign::gaps);
        field("OffsetCopings", &CrownDesign::copings);
        field("Cavities", &CrownDesign::cavities);
        field("PostCores", &CrownDesign::posts);
        field("PreservationIndex", &CrownDesign::preservation);
        field("AnticipateMinimalThickness", &CrownDesign::anticipatesThickness);
        field("ThinnestWalls", &CrownDesign::thinnest);
        field("CrownShrinks", &CrownDesign::shrinks);
        field("AreaScalars", &CrownDesign::shrinkAreas);
        field("LeastCuts", &CrownDesign::leastCuts);
        field("MillingDirection", &CrownDesign::millingDirection);
        field("MillingSubtractionExternalCurves", &CrownDesign::milled);
        field("BarAttachments", &CrownDesign::attachments);
        field("AttachmentExternalCurves", &CrownDesign::attached);
        field("CutRoundness", &CrownDesign::attachmentRoundness);
        field("PonticOffset", &CrownDesign::gum);
        field("Connectors", &CrownDesign::joints);
        field("MinimalArea", &CrownDesign::minimalArea);
        field("CurrentArea", &CrownDesign::currentArea);
        field("CutAreas", &CrownDesign::cutAreas);
        field("CutSurfaces", &CrownDesign::cutSurfaces);
        field("UnitBridges", &CrownDesign::bodies);
        field("Remarks", &CrownDesign::remarks);
    }
};

/// As the user calls several teeth in a row: "35-37". `name` calls one of them.
QString TeethName(const std::vector<int>& teeth, QString (*name)(int tooth) = ToothText);
