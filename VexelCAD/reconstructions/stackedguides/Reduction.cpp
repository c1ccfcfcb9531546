/*
 * Makes the parts that a set needs when bone is taken away. The bone beneath the reduction level
 * is cut out first, blocked out like a jaw, and joined with the jaw above the level into a
 * clearance, which GroundOf then offers to the supports. A bar through the sleeve supports is laid
 * as a path, swept to a mesh, and later cut to become the guide with the sleeves, next to a
 * carrier plate. The bone prosthesis is chosen first and checked and plugged later. Every step
 * reads meshes by role from the design and stores its own there, so the order of the steps
 * matters.
 */
#include "VexelCAD/reconstructions/stackedguides/Reduction.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/stackedguides/BoneProsthesis.h"
#include "VexelCAD/library/stackedguides/Bridges.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

using ml::vec3d;
using ml::vec3f;
using Roles::BlockoutSurface;
using Roles::Model;

namespace StackedGuideWorkflow {

namespace {

// Stands for no upper limit where KeepBetween shall keep everything above a level.
constexpr double High = 1000;

auto Refuse(const QString& why) {
    return Fail(Failure::Kind::BadInput, why.toStdString());
}

}  // namespace

Status CreateBoneAnatomy(StackedGuideDesign& design, Job& job) {
    const stacked::GuideLevels levels = LevelsOf(design);
    xPolyData* const bone = design.Mesh(design.Mesh(BoneBase) ? BoneBase : Model);
    // An open scan has no inside; what was made of it has.
    xPolyData* const body = xMeshLibrary::IsMeshClosed(bone) ? bone : design.Mesh(BlockoutSurface);
    // Heights count from the reduction plane along its z, so the range from levels.Model to 0 ends
    // exactly at the cut and leaves the bone that stays.
    auto left = stacked::KeepBetween(body, levels.Reduction, levels.Model, 0, BoneAnatomy.name, job);
    if (!left) return tl::unexpected(left.error());
    design.Set(BoneAnatomy, 0, std::move(*left));
    design.boneBlockout.UndercutDir = levels.Reduction.z;  // the way on which the base comes off
    return {};
}

Status BlockOutBone(StackedGuideDesign& design, const Act<StackedGuideDesign>& act, Job& job) {
    // The act sees the bone's parameters, scan and surface in the places of the jaw's own, so acts
    // written for the jaw work here unchanged. Only the parameters and the surface come back from
    // it.
    return BlockOutOther(design, &StackedGuideDesign::boneBlockout, BoneAnatomy, BoneBlockout, act, job);
}

Status NeedBoneBlockout(StackedGuideDesign& design, Job& job) {
    return BlockOutBone(design, Blockout::Need<StackedGuideDesign>, job);
}

Status NeedFixationGuide(StackedGuideDesign& design, Job&) {
    if (!design.Mesh(BoneShell)) return Refuse(QObject::tr("Guide has to be created first."));
    return {};
}

Status CreateBoneClearance(StackedGuideDesign& design, Job& job) {
    // The upper part starts 0.05 beneath the level, where the blocked out bone ends, so that the
    // two overlap when they are united instead of merely touching in one plane.
    constexpr double Overlap = 0.05;
    auto above = stacked::KeepBetween(design.Mesh(BlockoutSurface), LevelsOf(design).Reduction, -Overlap, High,
                                      BoneClearance.name, job);
    if (!above) return tl::unexpected(above.error());
    const auto whole =
        SolidChain(std::move(*above), 1, job).Unite(BoneClearance.name, design.Mesh(BoneBlockout)).Take();
    if (!whole) return tl::unexpected(whole.error());
    auto room = MakeClearance(whole->get(), LevelsOf(design), job);
    if (!room) return tl::unexpected(room.error());
    design.Set(BoneClearance, 0, std::move(*room));
    return {};
}

// BoneClearance wins once CreateBoneClearance has stored it; other sets fall back to the clearance
// of the whole jaw. Before InitializePinSupports has made either, this is null.
xPolyData* GroundOf(const StackedGuideDesign& design) {
    xPolyData* const bone = design.Mesh(BoneClearance);
    return bone ? bone : design.Mesh(Clearance);
}

Status InitializePlatformBar(StackedGuideDesign& design, Job& job) {
    constexpr double Wider = 2;
    const stacked::GuideLevels levels = LevelsOf(design);
    const vec3d& up = levels.Reduction.z;
    std::vector<vec3d> places;
    double wide = 0;
    for (const int number : SitesOf(design, false)) {
        const StackedSite& site = design.sites.at(number);
        if (!site.create) continue;
        const vec3d way = normalized(site.sleeve.Direction);
        // The sleeve's axis is followed to the platform level. With Platform at 10 and the
        // sleeve's origin 4 above the reduction plane, 6 are left to climb; if the axis leans so
        // that its cosine to up is 0.5, the point lies 12 further along it.
        const double height = levels.Platform - dot(site.sleeve.Origin - levels.Reduction.origin, up);
        places.push_back(site.sleeve.Origin + way * (height / dot(way, up)));
        // The widest support decides for the whole bar: diameters of 5 and 6 make it 8 wide, which
        // is 1 more than the larger on either side.
        wide = std::max(wide, site.shape.Diameter + Wider);
    }
    if (places.empty()) return Refuse(QObject::tr("At least one sleeve support has to be enabled."));
    // Both directions point outwards, along the line from the neighbour to the end point. A single
    // support has no neighbour, so the bar then runs along the x axis of the reduction plane. They
    // are worked out before the ends are added, as those change the size of the list.
    const vec3d first = places.size() > 1 ? normalized(places[0] - places[1]) : levels.Reduction.x;
    const vec3d last = places.size() > 1 ? normalized(places.back() - places[places.size() - 2]) : -first;
    // One support with a width of 8 thus becomes a path of three points that is 16 long.
    places.insert(places.begin(), places.front() + first * wide);
    places.push_back(places.back() + last * wide);
    BarPath path;
    for (const vec3d& place : places) {
        path.points.push_back({place.x, place.y, place.z});
        path.constraints.push_back(0);
        xParametricCrossSection& section = path.sections.emplace_back();
        section.minorDiameter = static_cast<float>(wide);
        section.majorDiameter = static_cast<float>(2 * levels.Platform);
    }
    // The first bar goes through the same act as one that is laid later, so path and mesh are
    // stored together in both cases.
    return LayPlatformBar(path)(design, job);
}

Act<StackedGuideDesign> LayPlatformBar(const BarPath& path) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.platformBar = path;
        design.Set(PlatformBar, 0, BarWorkflow::Sweep(path, vec3f(LevelsOf(design).Reduction.z)));
        return {};
    };
}

Status AttachPlatformBar(StackedGuideDesign& design, Job& job) {
    constexpr double BridgeHeight = 4.2, Apart = 0.03;  // from the underside, which it would fold
    xPolyData* const laid = design.Mesh(PlatformBar);
    if (!laid) return Refuse(QObject::tr("At least one bar has to be added and defined."));
    const auto connectors = PlaceAll(design);
    if (!connectors) return tl::unexpected(connectors.error());
    const stacked::GuideLevels levels = LevelsOf(design);
    // The reduced model, grown by the tolerance, is cut from the bar and is also what the
    // connectors of both pieces are joined against.
    const auto room = stacked::Grow(design.Mesh(ReducedModel), design.outlineTolerance, job);
    if (!room) return tl::unexpected(room.error());
    // Takes a Result, so that a failed plate or bar is reported here in one place. The body is
    // stored before Join is called, because Join gets no mesh and has to find the piece in the
    // design.
    const auto join = [&](const Role& role, Result<xPolyDataPtr> body, double high) -> Status {
        if (body)
            body = stacked::JoinConnectors(std::move(*body), role.name, *connectors, high, room->get(), levels, job);
        if (!body) return tl::unexpected(body.error());
        design.Set(role, 0, std::move(*body));
        return Join(design, PieceOf(role), {}, job);
    };
    const double least = design.lowProfile ? 1 : 0;
    if (Status carrier = join(
            Carrier,
            stacked::MakePlate(design.outline, design.Mesh(ReducedModel), design.outlineTolerance, least, levels, job),
            levels.Carrier);
        !carrier)
        return carrier;
    xPolyDataPtr bar = MakePolyData();
    bar->ShallowCopy(laid);
    if (Status sound = UniteOverlaps(bar.get(), job); !sound) return sound;
    // Whatever of the bar lies under the gap is cut away: with a gap of 0.1 it begins at 0.13.
    const auto above = stacked::KeepBetween(bar.get(), levels.Reduction, levels.Gap + Apart, High, Platform.name, job);
    if (!above) return tl::unexpected(above.error());
    // Cutting out the room can split off loose bits, of which KeepLargest leaves just the main
    // body.
    return join(Platform,
                SolidChain(above->get(), 1, job).Subtract(Platform.name, room->get()).KeepLargest(Platform.name).Take(),
                BridgeHeight);
}

Act<StackedGuideDesign> SetBoneProsthesis(const MeshPtr& prosthesis) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.meshes[{BoneProsthesis, 0}] = prosthesis;
        return {};
    };
}

Status NeedBoneProsthesis(StackedGuideDesign& design, Job&) {
    if (!design.Mesh(BoneProsthesis)) return Refuse(QObject::tr("Bone Prosthesis has to be selected first."));
    return {};
}

Status FinishBoneProsthesis(StackedGuideDesign& design, Job& job) {
    xPolyData* const prosthesis = design.Mesh(BoneProsthesis);
    // Pegs can only be united with a body that has an inside, so an open prosthesis is refused
    // before any work is done.
    if (!xMeshLibrary::IsMeshClosed(prosthesis)) return Refuse(QObject::tr("Prosthesis has boundary edges."));
    std::vector<xPolyData*> holes;
    // Pins are left out here, and so are implants for which no hole mesh exists.
    for (const int number : SitesOf(design, false))
        if (xPolyData* const hole = design.Mesh(Hole, number)) holes.push_back(hole);
    auto whole = stacked::PlugIntoBone(prosthesis, holes, LevelsOf(design), job);
    if (!whole) return tl::unexpected(whole.error());
    design.Set(BoneProsthesis, 0, std::move(*whole));
    return {};
}

}  // namespace StackedGuideWorkflow
