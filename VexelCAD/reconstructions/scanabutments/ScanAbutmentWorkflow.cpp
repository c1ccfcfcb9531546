/*
 * Puts the library's bodies for an implant in place and builds on them what a crown needs: a stump
 * from the support, its border as the margin, a direction, bottom parameters and a screw channel.
 * LoadFromImplantLibrary has to come before the steps that need a support, as Prepare fails
 * without one. TurnSupports repeats the placing and preparing for supports that have moved. The
 * steps share their results through the design's meshes, margins, bottoms and channels, and SeatOf
 * gives them a common origin and axis. Without a support, stump and neck come from
 * SpacerBridgeDesign.
 */
#include "VexelCAD/reconstructions/scanabutments/ScanAbutmentWorkflow.h"

#include <numbers>

#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using Roles::Support;
using ScanAbutmentWorkflow::InitializeSupportBottoms;
using ScanAbutmentWorkflow::LoadFromImplantLibrary;
using ScanAbutmentWorkflow::PlaceScrewAccesses;
using WaxupBridge::ScrewAccess;

namespace {

/// Beside the scan body and the implant itself.
const std::array<std::pair<Role, ImplantPart>, 4> LibraryParts{
    {{Support, ImplantPart::Support},
     {{"AbutmentId", TCADObjectType{16}, "Abutment"}, ImplantPart::Abutment},
     {{"ScrewId", TCADObjectType{18}, "Screw"}, ImplantPart::Screw},
     {ScanAbutmentWorkflow::Interface, ImplantPart::Interface}}};

constexpr float NoEdge = 0.01f;  ///< the narrowest that can be made

/// What stands in an implant, and carries the crown.
abutments::Seat SeatOf(const Design& design, int tooth) {
    // The tooth must have a registered implant, as it is read here without a test. Its own origin
    // and axis serve as the seat until a support is there to refine them.
    const xMarkerRegistration& implant = *design.implants.Registered(tooth);
    const abutments::Seat seat{ml::vec3f(implant.GetOrigin()), ml::vec3f(implant.GetAxis())};
    xPolyData* const support = design.Mesh(Support, tooth);
    return support ? abutments::SeatOn(support, seat) : seat;
}

Status PrepareTeeth(CrownDesign& design, const std::vector<int>& teeth, Job& job) {
    const Status prepared = MakeForEach(teeth, design, Prepared, [&](int tooth) { return design.Prepare(tooth, job); });
    if (!prepared) return prepared;
    for (const int tooth : teeth) {
        // Creates the margin if there is none yet. Just the tooth and the points are overwritten,
        // so a direction set earlier survives. The border is read from the Prepared mesh, which is
        // why the meshes are made first.
        xMarginLine& margin = design.margins[tooth];
        margin.tooth = tooth;
        margin.points = crowns::BorderOf(design.Mesh(Prepared, tooth));
    }
    return {};
}

}  // namespace

std::set<Role> ScanAbutmentWorkflow::GetLibraryRoles() {
    std::set<Role> roles;
    // Taken from the table, so a role added there is included here, too.
    for (const auto& [role, part] : LibraryParts) roles.insert(role);
    return roles;
}

Status ScanAbutmentWorkflow::LoadFromImplantLibrary(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration& implant = *design.implants.Registered(tooth);
        for (const auto& [role, part] : LibraryParts)
            if (const MeshPtr body = ScanBodies::Placed(implant, part)) design.meshes[{role, tooth}] = body;
        // The support is the one part that can't be missing, since the stump is made from it. The
        // others are left out if the library doesn't have them.
        if (!design.Mesh(Support, tooth))
            return OfTooth(tooth,
                           {Failure::Kind::BadInput,
                            QT_TR_NOOP("The implant's library has no base for crowns. Choose another implant.")});
    }
    if (Status prepared = PrepareTeeth(design, design.Crowned(), job); !prepared) return prepared;
    // Has to follow PrepareTeeth, which creates the margins: at() throws for a tooth that has
    // none.
    for (const int tooth : design.Crowned()) design.margins.at(tooth).direction = SeatOf(design, tooth).axis;
    return FindDirections(design, job);
}

Status ScanAbutmentWorkflow::InitializeSupportBottoms(CrownDesign& design, Job&) {
    PerTooth<TMilledBottomParams> bottoms;
    // UsualBottom looks up the preset under 0 in design.bottoms, so these are worked out before
    // that map is emptied and replaced.
    for (const int tooth : design.Crowned()) bottoms[tooth] = ScanAbutmentWorkflow::UsualBottom(design, tooth);
    // Merging moves over just the keys that are still free. With 11 and 12 crowned and 0, 11 and
    // 21 stored, 11 and 12 get usual values, while 0 and 21 are kept.
    bottoms.merge(design.bottoms);
    design.bottoms = std::move(bottoms);
    // Meshes made with the former parameters no longer fit.
    for (const int tooth : design.Crowned()) design.meshes.erase({Bottom, tooth});
    return {};
}

Status ScanAbutmentWorkflow::PlaceScrewAccesses(CrownDesign& design, Job& job) {
    // Runs first, because the plans looked up with at() below must exist by then.
    if (Status placed = WaxupBridge::PlaceChannels(design, job); !placed) return placed;
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        if (!found) continue;
        // The cast isn't checked, so the design passed in must really be a WaxupBridgeDesign.
        abutments::Plan& plan = static_cast<WaxupBridgeDesign&>(design).channels.at(tooth);
        const abutments::Seat seat = SeatOf(design, tooth);
        // Without a support the seat stays as it was planned. It has to be settled before
        // ChannelFor, which reads it from the plan.
        if (design.Mesh(Support, tooth)) plan.seat = seat;
        // A library that names no type counts as type 0, as in ComesOffAlone.
        plan.type = found->implant->abutmentType.value_or(0);
        const TPillarParams shape = ChannelFor(*found->implant, design.Mesh(Support, tooth), plan.seat);
        design.meshes.erase({ScrewAccess, tooth});  // it isn't where the hand has moved it
        if (Status set = WaxupBridge::SetChannel(tooth, shape, plan.type == 0, seat.axis)(design, job); !set)
            return set;
    }
    return {};
}

Result<xPolyDataPtr> ScanAbutmentDesign::Prepare(int tooth, Job&) const {
    xPolyData* const support = Mesh(Support, tooth);
    if (!support)
        return Fail(Failure::Kind::NotFound,
                    QT_TR_NOOP("Nothing stands on its implant. Go back to the scan bodies, and on from there."));
    return abutments::MakeBaseStump(support, SeatOf(*this, tooth));
}

MeshPtr ScanAbutmentDesign::StumpOf(int tooth) const {
    xPolyData* const support = Mesh(Support, tooth);
    // Both are needed: the stump is made from the support, and SeatOf reads the implant.
    if (!support || !implants.Registered(tooth)) return SpacerBridgeDesign::StumpOf(tooth);
    // Unlike Prepare, this passes the tooth's direction on to the stump.
    return MeshPtr(abutments::MakeBaseStump(support, SeatOf(*this, tooth), DirectionOf(tooth)));
}

Result<std::vector<ml::vec3f>> ScanAbutmentDesign::NeckOf(int tooth) const {
    constexpr float BelowGum = 0.5f;
    if (!Mesh(Support, tooth)) return SpacerBridgeDesign::NeckOf(tooth);
    // The ring is searched on the model around the seat. It is turned into points only if it was
    // found; otherwise the failure is passed on unchanged.
    return abutments::FindMargin(Mesh(Roles::Model), SeatOf(*this, tooth), AbutmentWorkflow::NeckRadius(tooth),
                                 BelowGum)
        .map([](const abutments::Ring& ring) { return abutments::Sample(ring); });
}

bool ScanAbutmentDesign::ComesOffAlone(int tooth) const {
    const xMarkerRegistration* const found = implants.Registered(tooth);
    return found && Mesh(Support, tooth) && found->implant->abutmentType.value_or(0) == 0;
}

Status ScanAbutmentWorkflow::TurnSupports(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        const xMarkerRegistration* const implant = design.implants.Registered(tooth);
        xPolyData* const before = design.Mesh(Support, tooth);
        const MeshPtr support = implant ? ScanBodies::Placed(*implant, ImplantPart::Support) : nullptr;
        // Points are compared exactly, so the slightest move counts, while supports that stayed
        // put cost no new stump. Teeth that had no support before aren't given one here.
        if (!before || !support || std::ranges::equal(before->Points(), support->Points())) continue;
        for (const auto& [role, part] : LibraryParts)
            if (const MeshPtr body = ScanBodies::Placed(*implant, part)) design.meshes[{role, tooth}] = body;
        // Replaces the stump and the margin's points, but not the margin's direction.
        if (Status prepared = PrepareTeeth(design, {tooth}, job); !prepared) return prepared;
        // A bottom that was never made isn't made now. One that exists is made again with the
        // parameters it has.
        if (!design.Mesh(Bottom, tooth)) continue;
        if (Status made = MakeBottoms(design.BottomOf(tooth), tooth)(design, job); !made) return made;
    }
    return {};
}

bool ScanAbutmentWorkflow::AllowsBorder(const CrownDesign& design, int tooth) {
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    // A tooth without an implant has no library to forbid the border.
    return !found || found->implant->enableBorder;
}

bool ScanAbutmentWorkflow::HasBorder(const TMilledBottomParams& params) {
    // One width above NoEdge is enough. The comparison is strict, so what WithoutBorder returns
    // counts as having none.
    return std::max({params.HorizontalOffset, params.AngledLength, params.VerticalOffset}) > NoEdge;
}

TMilledBottomParams ScanAbutmentWorkflow::WithoutBorder(TMilledBottomParams params) {
    // Set to the narrowest width instead of zero; the angle and the other parameters stay.
    params.HorizontalOffset = params.AngledLength = params.VerticalOffset = NoEdge;
    return params;
}

TMilledBottomParams ScanAbutmentWorkflow::UsualBottom(const CrownDesign& design, int tooth) {
    constexpr float Degree = std::numbers::pi_v<float> / 180;
    TMilledBottomParams params;
    params.HorizontalOffset = 0.05f;
    params.VerticalOffset = 0.1f;
    // The preset replaces the parameters as a whole, so the two values above count only when
    // nothing is stored under 0.
    if (const auto preSet = design.bottoms.find(0); preSet != design.bottoms.end()) params = preSet->second;
    const xMarkerRegistration* const found = design.implants.Registered(tooth);
    if (!found) return params;
    params.Offset = 0;  // the base's own body holds the room for the cement
    const auto& border = found->implant->border;
    // A value that the implant's library gives wins over the preset, and one that it lacks leaves
    // the preset in place. With 0.2 preset and 0.3 in the library, Horizontal ends up as 0.3.
    const auto take = [&](const char* name, float& value, float unit) {
        if (const auto own = border.find(name); own != border.end()) value = own->second.value * unit;
    };
    take("Horizontal", params.HorizontalOffset, 1);
    // The library has degrees and the parameters take radians: 45 becomes about 0.785.
    take("Angle", params.Angle, Degree);
    take("Angled", params.AngledLength, 1);
    take("Vertical", params.VerticalOffset, 1);
    // Comes last, so that a forbidden border overrules the widths from the library: the 0.3 would
    // end up as 0.01.
    return AllowsBorder(design, tooth) ? params : WithoutBorder(params);
}
