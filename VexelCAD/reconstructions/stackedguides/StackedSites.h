#pragma once

#include <QDomDocument>
#include <map>

#include "VexelCAD/catalogues/BarPath.h"
#include "VexelCAD/library/stackedguides/AbutmentIndex.h"
#include "VexelCAD/library/stackedguides/ConnectingCones.h"
#include "VexelCAD/library/stackedguides/GuideConnectors.h"
#include "VexelCAD/reconstructions/engine/Design.h"

/// An implant or a pin of the plan, and the support that a stacked guide gets for it.
struct StackedSite {
    QString name, sleeveMaker, sleeveModel;  ///< as the plan has them
    bool isPin = false;
    GuideSleeve sleeve;
    float sleeveDiameter = 0;  ///< of what is cut out for it, at its widest
    bool create = true;
    bool parametric = false;  ///< a round hole in place of what the sleeve's library cuts out
    float holeDiameter = 0;   ///< of that
    stacked::SupportShape shape;

    /// As it was chosen for another one, or for this one before.
    void TakeSupport(const StackedSite& other);
    bool operator==(const StackedSite&) const = default;
};

/// By their numbers: an implant's tooth, and above 100 for pins.
struct StackedSites : std::map<int, StackedSite> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// What joins the guides, as the user put it there.
struct StackedConnector {
    int number = 0;
    TBRGPluginConnectorParams::Size size = TBRGPluginConnectorParams::Large;
    ml::vec3d near;  ///< a place beside the jaw
    bool operator==(const StackedConnector&) const = default;
};

/// On the carrier guide, for the prosthesis.
struct StackedCone {
    int number = 0;
    ml::vec3d place;
    stacked::TVadoraPluginConnectingConeParams sizes;
    bool operator==(const StackedCone&) const = default;
};

/// Through which the implants of these sites are drilled.
struct OsteotomyGuide {
    int number = 1;
    std::vector<int> sites = {};
    bool operator==(const OsteotomyGuide&) const = default;
};
struct OsteotomyGuides : std::vector<OsteotomyGuide> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// Laid by the user, by their numbers.
struct BarPaths : std::map<int, BarPath> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
};

/// In the carrier guide. Its mesh tells where it stands.
struct StackedIndex {
    int number = 0;
    TVadoraPluginAbutmentIndexParams sizes;
    bool operator==(const StackedIndex&) const = default;
};

/// On one of the pieces; its letters are a body of their own until the pieces are finished.
struct StackedText {
    static constexpr int NextBody = 1000;  ///< of the same piece: the number tells to which one it belongs
    int number = 0;
    int Body() const { return number / NextBody; }
    TCADObjectType piece{};
    bool engraved = true;
    bool operator==(const StackedText&) const = default;
};

/// What is planned, for a jaw.
struct StackedPlan {
    StackedSites sites;
    std::optional<int> kind = {};  ///< of guides, if the user was asked before: see StackedGuideWorkflow::KindOf
    std::map<Part, MeshPtr> bodies;  ///< of the roles in StackedGuideWorkflow.h
    ToothImplants implants;
    /// Pins count on with each change of the plan: here they get the numbers back that they have in a design.
    StackedPlan NumberedLike(const StackedSites& known) const;
    float pinTolerance = 0.12f, sleeveTolerance = 0;  ///< between sleeves and the holes that are among the bodies
};
