#pragma once

#include "VexelView/positioning/AutomaticPositioning.h"
#include "VexelView/positioning/BoneContour.h"
#include "VexelView/positioning/DentalCurve.h"
#include "VexelView/positioning/xImplantPositioningCollider.h"

namespace positioning {

/// What all teeth of one run share; they only read it.
struct Run {
    explicit Run(const Input& given)
        : input(given), curve(given.dentalCurve), sizes(given.sizes), standing(given.standing) {}

    const Input& input;
    DentalCurve curve;
    xImplantSizeRange sizes;

    xPolyDataPtr boneMesh, teethMesh;       ///< teeth may be null, and so may what comes from them
    xPolyDataPtr boneWithoutTeeth;          ///< with some room around the roots
    std::vector<xPolyDataPtr> teethPieces;  ///< the parts of teeth that lie in the bone
    xPolyDataPtr scanMesh;                  ///< may be null too
    std::shared_ptr<const ml::rtree::triangles> boneTree, teethTree, scanTree;
    /// Canals and standing implants, with the distance that new ones keep.
    std::vector<xImplantPositioningCollider> nerves;
    std::vector<Standing> standing;  ///< the implants of this run as well

    bool IsUpper() const { return input.jaw == TActiveJaw::Maxilla; }
};

/// A place on the bone where an implant may start, looking for its best pose from there.
struct SiteCandidate {
    double depth = 0;  ///< below the point of the bone that is nearest to the crown
    double width = 3, height = 0;
    Vec point;
};

/// One missing tooth. Filled step by step, in the order of the members.
struct Site {
    const MissingTooth& tooth;
    int number;  ///< in its quadrant

    // The crown and its frame: x from cheek to tongue, y along the arch, z to its top.
    xPolyDataPtr crownMesh;
    Vec toothAxisX, toothAxisY, toothAxisZ;
    Vec crownCenter, principalDir, principalDirPt;  ///< the crown's axis, and its lowest clean section
    double crownAverageRadius = 3;                  ///< along the arch
    bool crownInsideTeeth = false;
    Vec rootAxisDir;

    // Where it stands on the dental curve, and the plane across the arch there.
    int idxPrincipalDirPt = 0;
    Vec dentalPrincipalDirPt, dentalPrincipalDirPtZ;
    bool yawCorrected = false;
    Vec toothPlaneNormal, inwardDir, signedAxisX;
    Plane toothPlane;
    Vec crownTopPoint, crownTopPointOnPlane, principalDirOnPlane;

    // The bone in that plane.
    BoneContour boneContour;
    Vec closestPoint;                  ///< of the bone to the crown
    Vec dirPlaneOriginToClosestPoint;  ///< out of the bone
    bool cprOutsideOfBoneWarning = false;
    Vec depthAxis, lateralAxis;  ///< into the bone; to the inside of the arch
    Vec maxDepthPoint;
    double limitedInitialWidthUpperBound = 0;
    std::vector<SiteCandidate> siteCandidates;
    double maxCandidateDepth = 0;

    // What an implant may and may not touch.
    xPolyDataPtr anatomyWithPiece;
    xImplantPositioningCollider bone, anatomy;

    SiteCandidate selectedCandidate;
    double maxApproximateWidth = 0, maxApproximateHeight = 0;

    Site(const MissingTooth& missing) : tooth(missing), number(missing.number % 10) {}
};

/// All steps up to a site where an implant may stand. False: there is too little bone.
bool AnalyseSite(const Run& run, Site& site);

// The steps. Those that return false found too little bone for an implant.
void AnalyseCrown(const Run& run, Site& site);
void ProbeRoot(const Run& run, Site& site);
void AnchorOnCurve(const Run& run, Site& site);
bool CutBone(const Run& run, Site& site);
void CentreInBone(Site& site);
void SetImplantFrame(const Run& run, Site& site, bool insideBone);
void BoundSizes(const Run& run, Site& site);
bool FindCandidates(const Run& run, Site& site);
void SeparateRoot(const Run& run, Site& site);
/// The bone as an implant at the site finds it.
xPolyData* BoneFor(const Run& run, const Site& site);
/// The part of it that an implant under the crown can meet.
xPolyDataPtr CropBone(xPolyData* bone, const Site& site);
bool BuildColliders(const Run& run, Site& site);
bool SelectCandidate(const Run& run, Site& site);

}  // namespace positioning
