/*
 * Holds the steps that lead from the blocked out jaw and the shaped shell to the finished pieces
 * of a stacked guide set. CreateGuides splits the shell at the levels, then pins, connectors,
 * sleeves, outline plate and cones are attached to the pieces, and texts and a final check come
 * last. Each step is an act on the design: it reads meshes by role, stores what it made, and
 * returns a failure to stop the workflow. Steps that can be visited again rebuild their meshes
 * from the settings kept in the design. After a piece has changed, Join is often run on it again,
 * since new material may stand in the way of its connections.
 */
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/stackedguides/CarriedProsthesis.h"
#include "VexelCAD/library/stackedguides/MarkLevel.h"
#include "VexelCAD/library/stackedguides/RoundLowerEdge.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/stackedguides/GuideLimits.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/PinHoleModel.h"
#include "VexelCAD/reconstructions/stackedguides/Reduction.h"
#include "VexelCAD/reconstructions/stackedguides/Wells.h"

using ml::vec3d;
using ml::vec3f;
using Roles::BlockoutSurface;
using Roles::Model;
using Kind = StackedGuideDesign::Kind;

namespace StackedGuideWorkflow {

namespace {

auto Refuse(const QString& why) {
    return Fail(Failure::Kind::BadInput, why.toStdString());
}

bool AnyIsCreated(const StackedGuideDesign& design, bool pins) {
    return std::ranges::any_of(design.sites,
                               [=](const auto& site) { return site.second.isPin == pins && site.second.create; });
}

// Null stays null, so a piece that a set doesn't have can be passed through the steps without a
// check at each.
xPolyDataPtr Copy(xPolyData* mesh) {
    if (!mesh) return nullptr;
    xPolyDataPtr copy = MakePolyData();
    copy->ShallowCopy(mesh);
    return copy;
}

/// Of pins and analogs in printed bone, and of screws in the prosthesis.
std::vector<xPolyData*> HolesIn(const StackedGuideDesign& design, const Role& piece) {
    // Prosthesis takes the wells where the design has them and the pillars otherwise, while
    // DirudProsthesis keeps to the pillars.
    const auto goesThrough = [&](const Role& role, int site) {
        if (piece == Prosthesis || piece == DirudProsthesis)
            return role == (design.hasWells && piece == Prosthesis ? Well : Pillars);
        if (!(piece == BonePiece || piece == BoneModel || piece == ReducedModel || piece == PinHoleModel::ToothModel))
            return false;
        // BonePiece is the bone before it is reduced and only gets the holes of pins. With an
        // implant at site 3 and a pin at site 8 it gets hole 8, and BoneModel gets both. Each hole
        // must belong to a known site, as at() throws otherwise.
        return role == Hole && (!(piece == BonePiece) || design.sites.at(site).isPin);
    };
    std::vector<xPolyData*> holes;
    for (const auto& [part, mesh] : design.meshes)
        if (goesThrough(part.first, part.second)) holes.push_back(mesh.get());
    return holes;
}

// A null piece means that nothing was made, and the mesh which the design already has under that
// role stays.
void SetPieces(StackedGuideDesign& design, stacked::GuidePieces pieces) {
    for (const auto& [role, piece] : {std::pair(PinGuide, &pieces.PinGuide),
                                      {Platform, &pieces.Platform},
                                      {Carrier, &pieces.Carrier},
                                      {Base, &pieces.Base},
                                      {ReducedModel, &pieces.ReducedModel}})
        if (*piece) design.Set(role, 0, std::move(*piece));
}

}  // namespace

// The holes become one body first, so the piece is cut once however many there are. The result is
// returned and not stored, which lets callers check it or work on it before it replaces anything.
Result<xPolyDataPtr> Drill(const StackedGuideDesign& design, const Role& piece, xPolyData* body, Job& job) {
    const auto holes = HolesIn(design, piece);
    const auto all = UniteAll(holes, job);
    if (!all) return tl::unexpected(all.error());
    return SolidChain(body, 1, job).Subtract(piece.name, all->get()).Take();
}

Status NeedPlane(StackedGuideDesign& design, Job&) {
    if (!design.Mesh(Plane)) return Refuse(QObject::tr("Cutting planes have to be defined first."));
    return {};
}

Status FollowPlane(StackedGuideDesign& design, Job& job) {
    constexpr double Straight = 0.99999;  // of the cosine: over the height of a jaw it is within the gap
    const vec3d off = LevelsOf(design).Reduction.z;
    TBlockoutParams& blockout = design.blockout;
    // A direction of zero length can't be normalized and means that none was set, so design.up
    // counts instead. The limit allows about 0.26 degrees, which is 0.09 sideways over a height of
    // 20.
    if (dot(off, length(blockout.UndercutDir) > 0 ? normalized(blockout.UndercutDir) : design.up) > Straight) return {};
    xPolyData* const surface = design.Mesh(BlockoutSurface);
    // The hash tells whether the surface is still the one that was made from the parameters. It
    // has to be compared before anything is made anew.
    const bool isWorked = surface->GetHash(0) != blockout.Made;
    blockout.UndercutDir = off;
    // An untouched surface is simply made again, and reads the direction that was just set. A
    // surface that was worked on is kept, and only gets its undercuts along the new direction
    // filled.
    if (!isWorked) return Blockout::Make(design, job);
    auto open = BlockOutUndercuts(surface, off, {.Offset = 0, .Retention = 0}, job);  // with the user's work
    if (!open) return tl::unexpected(open.error());
    design.Set(BlockoutSurface, 0, std::move(*open));
    return {};
}

/// The bone as it is and as it will be, with the holes for analogs and pins. Only a closed body can be printed.
Status CreateBoneModels(StackedGuideDesign& design, Job& job) {
    constexpr double High = 1000;
    xPolyData* const bone = design.Mesh(BoneBase) ? design.Mesh(BoneBase) : design.Mesh(Model);
    // Models from an earlier run go before the bone is tested, so an open bone leaves none behind
    // rather than outdated ones.
    for (const Role& role : {BonePiece, BoneModel}) design.meshes.erase({role, 0});
    if (!xMeshLibrary::IsMeshClosed(bone)) return {};
    const stacked::GuideLevels levels = LevelsOf(design);
    struct Printed {
        const Role& role;
        double high;
    };
    // Both start at levels.Model. BonePiece goes on upwards without limit, BoneModel stops at 0,
    // which is the reduction level.
    for (const auto& [role, high] : {Printed{BonePiece, High}, Printed{BoneModel, 0}}) {
        auto body = stacked::KeepBetween(bone, levels.Reduction, levels.Model, high, role.name, job);
        if (body && role == BonePiece && design.kind != Kind::Natural)
            body = stacked::MarkLevel(body->get(), levels.Reduction, job);
        if (!body) return tl::unexpected(body.error());
        body = Drill(design, role, body->get(), job);
        if (!body) return tl::unexpected(body.error());
        constexpr double Crumb = 0.05;
        // Drilling can leave loose crumbs, so small parts are dropped only after it.
        body = SolidChain(std::move(*body), 1, job).DropSmall(role.name, Crumb).Take();
        if (!body) return tl::unexpected(body.error());
        design.Set(role, 0, std::move(*body));
    }
    return {};
}

/// The supports' bodies, as they are shown. Those of pins end in the jaw.
Status MakeSupports(StackedGuideDesign& design, bool pins, Job& job) {
    const Role& role = pins ? PinSupport : SleeveSupport;
    // All bodies of this role go first, so a support that was switched off since the last run
    // doesn't stay visible.
    std::erase_if(design.meshes, [&](const auto& mesh) { return mesh.first.first == role; });
    for (const int number : SitesOf(design, pins)) {
        const StackedSite& site = design.sites.at(number);
        if (!site.create) continue;
        // A pin's support is as long as the way from its sleeve to the ground, so the clearance
        // has to be made before this. An implant's support just has the height of its sleeve.
        const double length = pins ? stacked::ReachOf(site.sleeve, site.shape, GroundOf(design)) : site.sleeve.Height;
        auto body = stacked::MakeSupport(site.sleeve, site.shape, length, 0, job);
        if (!body) return tl::unexpected(body.error());
        design.Set(role, number, std::move(*body));
    }
    return {};
}

Status InitializeAppliance(StackedGuideDesign& design, Job&) {
    if (design.isFromProsthesis && design.Mesh(Prosthesis)) design.meshes[{Appliance, 0}] = design.Shared(Prosthesis);
    return {};
}

/// With the appliance, which keeps off the jaw as far as it goes on and off.
static Result<xPolyDataPtr> JoinAppliance(const StackedGuideDesign& design, Job& job) {
    // Filling holes and uniting overlaps change the mesh they are given, so this works on a copy
    // and the chosen appliance stays as it was.
    constexpr float Gap = 0.05f;
    const std::string step = Appliance.name;
    xPolyData* const appliance = design.Mesh(Appliance);
    if (!appliance) return Refuse(QObject::tr("Prosthesis has to be selected first."));
    xPolyDataPtr whole = Copy(appliance);
    if (!xMeshLibrary::IsMeshClosed(whole.get())) {  // scanned without its inside, which isn't needed
        if (Status filled = xMeshLibrary::FillAllHoles(whole.get(), {}, job); !filled)
            return tl::unexpected(filled.error());
        // Asked a second time, because a mesh can still be open after filling, and the cuts below
        // need a body with an inside.
        if (!xMeshLibrary::IsMeshClosed(whole.get())) return Refuse(QObject::tr("Prosthesis has boundary edges."));
    }
    const auto room = stacked::Grow(design.Mesh(BlockoutSurface), Gap, job);
    if (!room) return tl::unexpected(room.error());
    if (Status sound = UniteOverlaps(whole.get(), job); !sound) return tl::unexpected(sound.error());
    // The grown jaw is cut out before the appliance is united with the shell, so the shell itself
    // isn't cut. KeepLargest then drops what the cut has split off, such as parts on the far side
    // of the jaw.
    const auto fitted = SolidChain(std::move(whole), 2, job).Subtract(step, room->get()).KeepLargest(step).Take();
    if (!fitted) return tl::unexpected(fitted.error());
    return SolidChain(design.Mesh(Shell), 2, job).Unite(step, fitted->get()).KeepLargest(step).Take();
}

/// The shell is cut into the guides, and the pins get their supports.
Status CreateGuides(StackedGuideDesign& design, Job& job) {
    xPolyData* const shell = design.Mesh(Shell);
    if (!shell) return Refuse(QObject::tr("Guide has to be created first."));
    const stacked::GuideLevels levels = LevelsOf(design);
    stacked::ShellParts parts;
    parts.Shell = shell;
    parts.Jaw = design.Mesh(BlockoutSurface);
    parts.BaseShell = design.Mesh(BoneShell);
    // The parts only hold plain pointers. This owner, like those of the inside and the rest
    // further down, is declared outside its block so that it lives until SplitShell has run.
    xPolyDataPtr pinShell;
    if (design.isFromProsthesis) {
        auto joined = JoinAppliance(design, job);
        if (!joined) return tl::unexpected(joined.error());
        pinShell = std::move(*joined);
        parts.PinShell = pinShell.get();
    }
    for (const int number : SitesOf(design, true)) {
        const GuideSleeve& sleeve = design.sites.at(number).sleeve;
        parts.Pins.emplace_back(sleeve.Origin, sleeve.Direction);
    }
    xPolyDataPtr inside, rest;
    if (!design.isReduction) {
        std::vector<vec3d> arch;
        for (const int number : SitesOf(design, false)) {
            const GuideSleeve& sleeve = design.sites.at(number).sleeve;
            // The sleeve's axis is followed to the reduction plane. An origin 6 above it gives a
            // height of -6, and an axis with a cosine of 0.5 makes that -12 along it. If the axis
            // points down both signs turn, and the same point comes out.
            const double height = dot(levels.Reduction.origin - sleeve.Origin, levels.Reduction.z);
            const double along = dot(normalized(sleeve.Direction), levels.Reduction.z);
            arch.push_back(sleeve.Origin + normalized(sleeve.Direction) * (height / along));
        }
        inside = stacked::MakeInside(arch, levels);
        parts.Inside = inside.get();
        constexpr double Apart = 0.15;  // the pin guide slides along the base there
        rest = stacked::MakeInside(arch, levels, Apart);
        parts.Rest = rest.get();
    }
    auto pieces = stacked::SplitShell(parts, levels, job);
    // The limits are only cut when the split succeeded. A failed split passes with an empty status
    // here and is dealt with right below.
    if (const Status cut = pieces ? CutLimits(*pieces, design, job) : Status(); !cut) return cut;
    if (!pieces) {
        // Cancelling is handed on as it is, or the user would be told to adjust the guide after
        // having stopped the work himself.
        if (pieces.error().kind == Failure::Kind::Cancelled) return tl::unexpected(pieces.error());
        return Refuse(
            QObject::tr("The algorithm was not able to generate guides!\tAdjust the guide or the cutting planes.") +
            '\n' + QString::fromStdString(pieces.error().text));
    }
    if (design.kind == Kind::Natural) pieces->Carrier = nullptr;                    // the prosthesis stands on the base
    if (design.isReduction) pieces->ReducedModel = Copy(design.Mesh(BoneAnatomy));  // its base stands on that
    SetPieces(design, std::move(*pieces));
    return {};
}

/// A scan ends somewhere. The jaw doesn't, and nothing may reach into it there.
static void GoOnBeneath(xPolyData& jaw, const vec3d& up) {
    constexpr double Wall = 1, Deeper = 15;  // how far up from its flat bottom it surely is upright
    const auto points = jaw.Points();
    const auto height = [&](const vec3f& p) { return dot(vec3d(p), up); };
    // The lowest point is found before any is moved. With a bottom at 10 all points under 11 go
    // down by 15, so the bottom ends at -5 and the triangles at its rim stretch into an upright
    // wall. The mesh must have at least one point.
    const double bottom = height(*std::ranges::min_element(points, {}, height));
    for (vec3f& p : points)
        if (height(p) < bottom + Wall) p -= vec3f(up * Deeper);
    jaw.PointsModified();
}

int SettingsOf(const StackedGuideDesign& design, int site) {
    // Each kind has its own range of keys, so settings made for one kind don't come up in another:
    // site 12 under a kind with the value 2 is 2012. This holds as long as site numbers stay below
    // 1000.
    constexpr int NextKind = 1000;
    return site + NextKind * static_cast<int>(design.kind);
}

/// As the user had set it when he was here before. Sizes only hold for the same sleeve.
static void Restore(StackedGuideDesign& design, int number) {
    StackedSite& site = design.sites.at(number);
    const auto known = design.supports.find(SettingsOf(design, number));
    if (known == design.supports.end()) return;
    const StackedSite& set = known->second;
    // The diameters are compared exactly, which works because an unchanged sleeve yields the very
    // same values. For another sleeve only the choice whether to make a support is taken over, and
    // the defaults stay.
    if (set.sleeve.Diameter == site.sleeve.Diameter && set.sleeveDiameter == site.sleeveDiameter)
        site.TakeSupport(set);
    else
        site.create = set.create;
}

// The jaw grows by 0.1 to all sides and is then drawn further down. A failure to grow is returned
// as it is.
Result<xPolyDataPtr> MakeClearance(xPolyData* jaw, const stacked::GuideLevels& levels, Job& job) {
    constexpr float Gap = 0.1f;
    auto room = stacked::Grow(jaw, Gap, job);
    if (room) GoOnBeneath(**room, levels.Reduction.z);
    return room;
}

Status InitializePinSupports(StackedGuideDesign& design, Job& job) {
    auto room = MakeClearance(design.Mesh(BlockoutSurface), LevelsOf(design), job);
    if (!room) return tl::unexpected(room.error());
    // The clearances come first, because the length of the pin supports is measured to what
    // GroundOf returns. In reduction sets that is the one from CreateBoneClearance.
    design.Set(Clearance, 0, std::move(*room));
    if (design.isReduction)
        if (Status made = CreateBoneClearance(design, job); !made) return made;
    for (auto& [number, site] : design.sites) {
        if (!site.isPin) continue;
        site.shape.Diameter = design.kind == Kind::Lite ? 7 : static_cast<float>(site.sleeve.Diameter);
        site.shape.Angle = design.isReduction ? 5 : 0;
        site.shape.Roundness = 0.25f;
        // Comes after the defaults, so that what the user had set before replaces them.
        Restore(design, number);
    }
    // The loop walks a copy, because PutConnector is given the very design that owns the list and
    // may change it meanwhile.
    for (const StackedConnector& known : std::vector(design.connectors))  // when the user comes here again
        if (Status put = PutConnector(known)(design, job); !put) return put;
    return MakeSupports(design, true, job);
}

/// Bodies that lie apart, as one object.
xPolyDataPtr Merge(const std::vector<xPolyDataPtr>& bodies) {
    std::vector<xPolyData*> parts;
    for (const xPolyDataPtr& body : bodies) parts.push_back(body.get());
    xPolyDataPtr all = MakePolyData();
    xMeshLibrary::MergePolys(parts, all.get(), false, false);
    return all;
}

Status AttachPinSupports(StackedGuideDesign& design, Job& job) {
    if (!AnyIsCreated(design, true)) return Refuse(QObject::tr("At least one pin has to be added!"));
    if (design.connectors.empty()) return Refuse(QObject::tr("At least one connector has to be placed."));
    const auto connectors = PlaceAll(design);
    if (!connectors) return tl::unexpected(connectors.error());
    const Held pins = HeldBy(design, true);
    // All work is done on copies, and the design gets them only after both attaching steps have
    // succeeded. The reduced model takes no part, and null makes SetPieces leave it alone.
    stacked::GuidePieces pieces{Copy(design.Mesh(PinGuide)), Copy(design.Mesh(Platform)), Copy(design.Mesh(Carrier)),
                                Copy(design.Mesh(Base)), nullptr};
    if (Status attached = stacked::AttachPins(pieces, pins.supports, GroundOf(design), LevelsOf(design), job);
        !attached)
        return attached;
    // Runs on pieces that already have their pins, and gets the supports too so that connectors
    // and pins can be fitted to each other. The bodies it returns belong to no piece and are
    // stored as one object.
    const auto locks = stacked::AttachConnectors(pieces, *connectors, pins.supports, design.Mesh(Clearance),
                                                 LevelsOf(design), job, GroundOf(design));
    if (!locks) return tl::unexpected(locks.error());
    design.Set(ConnectorPins, 0, Merge(*locks));
    SetPieces(design, std::move(pieces));
    return {};
}

float DefaultDiameter(const StackedGuideDesign& design, const StackedSite& implant) {
    constexpr float Lite = 12;
    return design.kind == Kind::Lite ? Lite : static_cast<float>(implant.sleeve.Diameter);
}

Status InitializeImplantSupports(StackedGuideDesign& design, Job& job) {
    for (auto& [number, site] : design.sites) {
        if (site.isPin) continue;
        // Reduction sets get smooth, rounded supports that lean by 5, others straight ones with
        // six notches. Earlier settings for the same sleeve then replace these values.
        site.shape.Diameter = DefaultDiameter(design, site);
        site.shape.Notches = design.isReduction ? 0 : 6;
        site.shape.Roundness = design.isReduction ? 0.25f : 0;
        site.shape.Angle = design.isReduction ? 5 : 0;
        Restore(design, number);
    }
    return MakeSupports(design, false, job);
}

Status NeedSleeve(StackedGuideDesign& design, Job&) {
    if (AnyIsCreated(design, false)) return {};
    return Refuse(QObject::tr("At least one sleeve support has to be enabled."));
}

/// Where the outline is drawn.
Status NeedProsthesis(StackedGuideDesign& design, Job&) {
    if (!design.Mesh(Prosthesis)) return Refuse(QObject::tr("Prosthesis has to be selected first."));
    return {};
}

Status NeedProsthesisDown(StackedGuideDesign& design, Job&) {
    xPolyData* const prosthesis = design.Mesh(Prosthesis);
    // Here the rule is the reverse of the one below: a natural prosthesis has to be closed, while
    // one that is to be lengthened needs an open border to start from.
    if (design.kind == Kind::Natural) {  // it isn't lengthened
        if (xMeshLibrary::IsMeshClosed(prosthesis)) return {};
        return Refuse(QObject::tr("Prosthesis has boundary edges."));
    }
    // A closed prosthesis is refused only if it needs that border at these levels.
    if (!stacked::NeedsBorder(prosthesis, LevelsOf(design)) || !xMeshLibrary::IsMeshClosed(prosthesis)) return {};
    return Refuse(QObject::tr("Prosthesis doesn't have boundary edges."));
}

Status ShowCarrierPlane(StackedGuideDesign& design, Job&) {
    design.Set(CarrierPlane, 0, RaisedPlane(design, LevelsOf(design).Carrier));
    return {};
}

xPolyDataPtr RaisedPlane(const StackedGuideDesign& design, double height) {
    constexpr double Over = 0.05;  // the guide's face, which would flicker through it
    xPolyDataPtr plane = MakePolyData();
    // The points are moved in place, and a shallow copy would share them with the cutting plane
    // and move that as well.
    plane->DeepCopy(design.Mesh(Plane));
    // A height of 5 lifts the plane by 5.05 along the normal of the reduction plane.
    const vec3f way(LevelsOf(design).Reduction.z * (height + Over));
    for (vec3f& p : plane->Points()) p += way;
    plane->PointsModified();
    return plane;
}

Status BlockOutOther(StackedGuideDesign& design, TBlockoutParams StackedGuideDesign::*params, const Role& scan,
                     const Role& surface, const Act<StackedGuideDesign>& act, Job& job) {
    // The act runs on a second design in which the other scan and surface stand where the jaw's
    // own usually are. If it fails, the real design is untouched. Afterwards only the parameters
    // and the surface are taken back, so anything else the act changes is lost.
    StackedGuideDesign other = design;
    other.blockout = design.*params;
    other.meshes[{Model, 0}] = design.Shared(scan);
    other.meshes[{BlockoutSurface, 0}] = design.Shared(surface);
    if (Status done = act(other, job); !done) return done;
    design.*params = other.blockout;
    design.meshes[{surface, 0}] = other.Shared(BlockoutSurface);
    return {};
}

Status AttachSupports(StackedGuideDesign& design, int body, xPolyData* piece, const std::vector<xPolyData*>& joined,
                      double from, Job& job) {
    // Only the sleeves held by the guide of this body are attached, so a set with several platform
    // bodies needs one call for each.
    const Held sleeves = HeldBy(design, false, GuideOf(design, {Platform, body}));
    auto whole =
        stacked::AttachSleeves(piece, sleeves.supports, joined, design.Mesh(Base), from, LevelsOf(design), job);
    if (!whole) return tl::unexpected(whole.error());
    // Stored before Join, which looks the piece up in the design by its row and body.
    design.Set(Platform, body, std::move(*whole));
    return Join(design, PieceOf(Platform), {}, job, body);
}

Status NeedOutline(StackedGuideDesign& design, Job&) {
    if (design.outline.size() < 4) return Refuse(QObject::tr("Prosthesis outline curve has to be defined."));
    return {};
}

/// The plate becomes part of the carrier guide, and in Lite sets of the guide with the sleeves.
Status AttachOutline(StackedGuideDesign& design, Job& job) {
    if (Status drawn = NeedOutline(design, job); !drawn) return drawn;
    const stacked::GuideLevels levels = LevelsOf(design);
    const double least = design.lowProfile ? 1 : 0;
    auto plate =
        stacked::MakePlate(design.outline, design.Mesh(ReducedModel), design.outlineTolerance, least, levels, job);
    if (!plate) return tl::unexpected(plate.error());
    const Held pins = HeldBy(design, true);
    // The rooms around the pins depend on the supports and the ground alone, so they are made once
    // and used for each guide in the loop.
    const auto rooms = stacked::MakeRooms(pins.supports, GroundOf(design), levels, job);
    if (!rooms) return tl::unexpected(rooms.error());
    const std::string step = "Carrier Guide Outline";
    const bool isLite = design.kind == Kind::Lite;
    // The same plate is united with each of these guides, and every guide starts from its own mesh
    // in the design.
    for (const Role& role : isLite ? std::vector{Carrier, Platform} : std::vector{Carrier}) {
        auto joined = SolidChain(design.Mesh(role), 2, job).Unite(step, plate->get()).KeepLargest(step).Take();
        if (!joined) return tl::unexpected(joined.error());
        // The plate may have covered the places where the pins and the base go, so the guide is
        // cut free of them after the union and not before.
        auto free = stacked::KeepOffBase(std::move(*joined), step, pins.supports, *rooms, design.Mesh(Base), job);
        if (!free) return tl::unexpected(free.error());
        design.Set(role, 0, std::move(*free));
    }
    return {};
}

stacked::ConnectingCone ConeOf(const StackedCone& cone) {
    return {(QObject::tr("Connecting Cone") + ' ' + QString::number(cone.number)).toStdString(), cone.place,
            cone.sizes};
}

/// What the prosthesis stands on has to pass through the carrier guide to the implants.
Status OpenCarrier(StackedGuideDesign& design, Job& job) {
    // The meshes of the cones are made anew from their stored places and sizes, because the levels
    // may have changed since they were last shown.
    for (const StackedCone& cone : design.cones)  // when the user comes here again
        design.Set(Cone, cone.number, stacked::MakeCone(ConeOf(cone), LevelsOf(design)));
    return Join(design, PieceOf(Carrier), {}, job);
}

/// Without cones both stay as they are.
Status AttachCarrierCones(StackedGuideDesign& design, Job& job) {
    if (design.cones.empty()) return {};
    if (!design.Mesh(Prosthesis)) return Refuse(QObject::tr("Prosthesis has to be selected first."));
    std::vector<stacked::ConnectingCone> cones;
    for (const StackedCone& cone : design.cones) cones.push_back(ConeOf(cone));
    // AttachCones changes both bodies in place, so it gets copies. If it fails halfway, carrier
    // and prosthesis in the design still fit each other.
    xPolyDataPtr carrier = Copy(design.Mesh(Carrier)), prosthesis = Copy(design.Mesh(Prosthesis));
    if (Status done = stacked::AttachCones(carrier, prosthesis, cones, design.conesTolerance, LevelsOf(design), job);
        !done)
        return done;
    design.Set(Carrier, 0, std::move(carrier));
    design.Set(Prosthesis, 0, std::move(prosthesis));
    return Join(design, PieceOf(Carrier), {}, job);  // a cone may stand in the way of a pillar
}

/// Raised letters leave out the holes, which stay as they are.
static Result<xPolyDataPtr> WriteAround(const std::vector<xPolyData*>& holes, SolidChain& chain,
                                        const std::string& step, xPolyData* letters, Job& job) {
    // The holes are cut from the letters and not from the finished piece, so only the new material
    // is opened. Each hole is copied and its overlaps are united first, as it takes part in a cut
    // of its own.
    SolidChain open(letters, static_cast<int>(holes.size()), job);
    for (xPolyData* const hole : holes) {
        const xPolyDataPtr way = Copy(hole);
        if (Status sound = UniteOverlaps(way.get(), job); !sound) return tl::unexpected(sound.error());
        open.Subtract(step, way.get());
    }
    const auto left = open.Take();
    return left ? chain.Unite(step, left->get()).Take() : tl::unexpected(left.error());
}

Status OpenReducedModel(StackedGuideDesign& design, Job& job) {
    // In these cases the model stays solid, and that counts as success.
    if (design.kind == Kind::Lite || !design.hasAnalogHoles) return {};
    auto open = Drill(design, ReducedModel, design.Mesh(ReducedModel), job);
    if (!open) return tl::unexpected(open.error());
    design.Set(ReducedModel, 0, std::move(*open));
    return {};
}

Status AttachTexts(StackedGuideDesign& design, Job& job) {
    for (const StackedText& text : design.texts) {
        // A text knows its piece only by object type, so the row is looked up to get the role. If
        // this set has no such piece, the text is skipped without a message.
        const auto row = std::ranges::find(Pieces(), text.piece, [](const PieceRow& one) { return one.role.type; });
        xPolyData* const piece = row == Pieces().end() ? nullptr : design.Mesh(row->role, text.Body());
        if (!piece) continue;
        const QString name = QObject::tr(Letters.name) + ' ' + QString::number(text.number % StackedText::NextBody);
        const std::string step = name.toStdString();
        // This is different from a missing piece: the piece is there but its letters are gone, and
        // passing over them would finish a guide without the text that the user had asked for.
        xPolyData* const own = design.Mesh(Letters, text.number);
        if (!own)
            return Refuse(QObject::tr("%1 went when its guide was made anew. Remove it, and add it again.").arg(name));
        const xPolyDataPtr letters = Copy(own);
        if (Status sound = UniteOverlaps(letters.get(), job); !sound) return sound;
        SolidChain chain(piece, 1, job);
        auto written = text.engraved ? chain.Subtract(step, letters.get()).Take()
                                     : WriteAround(HolesIn(design, row->role), chain, step, letters.get(), job);
        if (!written) return tl::unexpected(written.error());
        // Stored within the loop, so a second text on the same piece is written onto the result of
        // the first.
        design.Set(row->role, text.Body(), std::move(*written));
    }
    return {};
}

Status FinishPieces(StackedGuideDesign& design, Job& job) {
    // Pieces are joined once more after all other changes, each of their bodies by itself, and
    // rows without ways in this design are passed over.
    for (const PieceRow& row : Pieces())
        if (row.WaysIn(design))
            for (const int body : BodiesOf(design, row.role))
                if (Status joined = Join(design, row, {}, job, body); !joined) return joined;
    // The edge is rounded after the last join, so no later cut or union disturbs it, and before
    // the faults are sought, so the check sees the final base.
    if (xPolyData* const base = design.Mesh(Base))
        design.Set(Base, 0, stacked::RoundLowerEdge(base, LevelsOf(design), job));
    const QStringList faults = FindFaults(design);
    if (faults.isEmpty()) return {};
    // Faults don't fail the step by themselves. They are listed in one question, and the user's
    // answer decides what is returned.
    return design.Confirm((faults.join('\n') + "\n\n" + QObject::tr("Do you want to proceed anyway?")).toStdString());
}

Act<StackedGuideDesign> SetKind(int choice) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        // KindOf still sees the design as it was, and both results are assigned together. The
        // thicknesses below depend on the new kind and so have to follow this, and they overwrite
        // any that were set before.
        std::tie(design.kind, design.isCombined) = KindOf(design, choice);
        const bool lite = design.kind == Kind::Lite;  // its pins sit in sleeves of metal
        design.platformThickness = lite ? 3 : 1.25f;
        design.baseThickness = lite ? 8 : 4;
        return {};
    };
}

}  // namespace StackedGuideWorkflow
