/*
 * Makes abutments over scanned bases and hands them on to the design of the crowns that go over
 * them. The plans in `channels` are the shared state: Make turns one into a closed body, cuts its
 * notches, takes the outside for the crown, and opens the channel last. MakeAnew stores plan and
 * meshes only when all of that went well. Notches are merely added or changed at first, and
 * CutNotches makes their abutments again. BeginCrowns then turns the tops of the abutments into
 * the prepared teeth of a new design.
 */
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"

#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/waxups/GumProfile.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/abutments/SameShape.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/waxups/EmergenceMargins.h"
#include "VexelCAD/reconstructions/waxups/Folds.h"
#include "VexelCAD/reconstructions/waxups/WaxupShrink.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

// The plan comes back along with the meshes, because Make changes its margin, height and post.
// They belong together and are stored together.
struct made_abutment {
    abutments::Plan plan;
    xPolyDataPtr body, top;
};

/// What an abutment is cut back from.
xPolyData* CrownOver(const CrownDesign& design, int tooth) {
    // Where the crown is split, its upper part alone sits over the abutment.
    xPolyData* const upper = design.Mesh(EmergenceMargins::Above, tooth);
    return upper ? upper : design.Mesh(Merged, tooth);
}

/// Widens the post where the wall over its base needs that. The top follows its wall.
void Cover(abutments::Post& post, xPolyData* base, const ml::vec3f& direction, float wall) {
    constexpr double Far = 15;
    const abutments::Frame frame(abutments::Middle(crowns::BorderOf(base)), direction);
    const auto tree = base->polygon_tree();
    // One factor for each column of points, kept from row to row. Rows above the wall find the
    // factor of the last wall row there, so the top moves out with it.
    std::vector<double> wider(post.rings.front().size(), 1);
    for (std::size_t row = 0; row < post.rings.size(); ++row)
        for (std::size_t i = 0; i < wider.size(); ++i) {
            ml::vec3f& p = post.rings[row][i];
            const ml::vec3d own = frame.In(p);
            const double radius = std::hypot(own.x, own.y);
            if (row <= post.wallEnd && radius > 0) {
                const ml::vec3d out = ml::vec3d(own.x, own.y, 0) / radius;
                // The ray comes from 15 outside and runs to the axis at the same height, so it
                // meets the outer side of the base first. `t` is the part of the way that it went.
                const ml::vec3d from(frame.Out(out * Far + ml::vec3d(0, 0, own.z))), to(frame.Out({0, 0, own.z}));
                const auto hit = tree->first_hit({from, to - from}, 0, 1);
                // A hit at 0.8 lies 3 from the axis. With a wall of 0.5 the post needs 3.5 there,
                // so a radius of 2.8 gets the factor 1.25. Below 1 it stays as it is, for the post
                // is never made narrower.
                wider[i] = hit ? std::max(1., (Far * (1 - hit.t) + wall) / radius) : 1;
            }
            p = frame.Out({own.x * wider[i], own.y * wider[i], own.z});
        }
}

/// The outside of a post whose shoulder begins at the edge. `clear`: the first rings, which run along that.
xPolyDataPtr StandWithin(std::span<const ml::vec3f> edge, const abutments::Post& post, std::ptrdiff_t clear) {
    crowns::sheet outside(
        abutments::MakeSurface({post.rings.begin() + clear, post.rings.end()}, nullptr, &post.top).get());
    const crowns::loop foot = crowns::LongestBorder(outside);
    // The sheet gets the points of the edge themselves, so that the outside ends exactly where the
    // bottom does and the two can be closed into one body.
    outside.Join(foot, outside.Add(edge));
    return outside.ToMesh();
}

/// The same where there is no room for a shoulder: the wall alone goes on down, and is led out to the edge from there.
Result<xPolyDataPtr> LeadOut(const abutments::Post& post, xPolyData* bottom, const ml::vec3f& direction, Job& job) {
    constexpr float Below = 3;
    abutments::Rings rings(post.rings.begin() + static_cast<std::ptrdiff_t>(post.wall), post.rings.end());
    // The lowest ring of the wall is there twice, and the first of the two goes down by 3. That
    // carries the wall straight on against the direction, for MergeCrown to join it to the bottom.
    rings.insert(rings.begin(), rings.front());
    for (ml::vec3f& p : rings.front()) p -= direction * Below;
    return crowns::MergeCrown(abutments::MakeSurface(rings, nullptr, &post.top).get(), bottom, direction, 1, job);
}

/// Whether what the user has shaped on the one margin stands on the other, too.
bool IsSameMargin(const abutments::Rings& before, const std::vector<ml::vec3f>& border) {
    constexpr float Same = 0.1f;
    return !before.empty() && std::ranges::all_of(before.back(), [&](const ml::vec3f& p) {
        return std::ranges::any_of(border, [&](const ml::vec3f& other) { return ml::distance(p, other) < Same; });
    });
}

/// `widens`: it follows the profile through the gum, if there is one.
Result<made_abutment> Make(const CrownDesign& design, int tooth, const abutments::Plan& channel,
                           const TAbutmentParams& params, Job& job, bool widens = true) {
    const abutments::Notches notches =
        AbutmentNotches::Of(design, static_cast<const WaxupBridgeDesign&>(design).channels, tooth);
    // Its edge is finer than a crown's: that one still comes over it.
    TMilledBottomParams edge = design.BottomOf(tooth);
    edge.HorizontalOffset = 0.05f;
    edge.AngledLength = 0.1f;
    auto base = crowns::MakeCrownBottom(design.Mesh(Prepared, tooth), design.DirectionOf(tooth), edge, job,
                                        design.GapOf(tooth), design.SeatKindOf(tooth));
    if (!base) return tl::unexpected(base.error());
    // Holds a null mesh without an error as long as nothing leads the base out. `*led` asks for
    // that from here on.
    Result<xPolyDataPtr> led;
    const AbutmentPlans& profiles = static_cast<const WaxupBridgeDesign&>(design).profiles;
    // A split crown goes before a profile: its margin through the gum is already settled.
    const bool isSplit = design.Mesh(EmergenceMargins::Above, tooth);
    if (isSplit) {
        led = EmergenceMargins::LeadOut(design, tooth, base->get(), job);
        if (!led) return tl::unexpected(led.error());
    } else if (const auto through = profiles.find(tooth); widens && through != profiles.end()) {
        constexpr float Widest = 1;  // from there on the crown goes to the gum
        led = waxups::LeadToGum(through->second.profile, base->get(), design.DirectionOf(tooth), job, Widest);
        if (!led) return tl::unexpected(led.error());
    }
    xPolyData* const bottom = *led ? led->get() : base->get();
    made_abutment made{channel, {}, {}};
    abutments::Plan& plan = made.plan;
    plan.direction = design.DirectionOf(tooth);
    plan.params = params;
    // Whether there is a channel is settled for each tooth, and not by the parameters, which may
    // be meant for many teeth at once.
    plan.params.ExtendTube = channel.params.ExtendTube;
    const std::vector<ml::vec3f> border = crowns::BorderOf(bottom);
    constexpr std::size_t Controls = 24;
    // Has to be asked before the controls are replaced below, as it compares the old ones with the
    // new border.
    const bool isShaped = !plan.post.empty() && IsSameMargin(plan.profile.controls, border);
    plan.profile.controls = {{}};
    // Spread evenly by index: of 240 border points each tenth is taken. A border with fewer than
    // 24 points gives some of them more than once.
    for (std::size_t i = 0; i < Controls; ++i) plan.profile.controls[0].push_back(border[i * border.size() / Controls]);
    const float wall = design.BottomOf(tooth).MinimalThickness;
    const auto height = [&](const ml::vec3f& p) { return dot(p, plan.direction); };
    // The post has to clear the highest point of the bottom by one wall. If that point lies at 6,
    // the highest of the border at 1 and the wall is 0.5, the height is at least 5.5, even if only
    // 4 was asked for.
    plan.params.Height = std::max(params.Height, height(std::ranges::max(bottom->Points(), {}, height)) + wall -
                                                     height(std::ranges::max(border, {}, height)));
    const bool followsCrown = params.Kind == TAbutmentKind::Anatomical;
    // An anatomical post is cut back from the crown each time. The others keep what the user has
    // shaped if the margin is still the same, and otherwise start from the parameters.
    auto post = followsCrown ? abutments::MakeAnatomicalPost(plan, CrownOver(design, tooth), bottom)
                : isShaped   ? std::move(plan.post)
                             : abutments::StartPost(plan.profile.controls[0], plan.direction, plan.params);
    if (!post) return tl::unexpected(post.error());
    plan.post = std::move(*post);
    if (!followsCrown && plan.params.ExtendTube) abutments::KeepWalls(plan, nullptr);
    abutments::Post shape = abutments::SamplePost(plan.profile.controls[0], plan.post, plan.direction, plan.params);
    const bool hasShoulder = *led || design.SeatKindOf(tooth) == crowns::Seat::Cavity;
    // Widens only the sampled rings. The plan keeps its post as it was, so that making it again
    // doesn't widen it twice.
    if (hasShoulder && !followsCrown) Cover(shape, base->get(), plan.direction, wall);
    const auto outside = followsCrown  ? StandWithin(border, shape, 1)
                         : hasShoulder ? StandWithin(border, shape, 3)
                                       : LeadOut(shape, bottom, plan.direction, job);
    if (!outside) return tl::unexpected(outside.error());
    auto closed = crowns::FinishCrown(outside->get(), bottom, plan.direction, wall, job);
    // Where the gum hardly rises over the edge there is no room for a shoulder.
    if (!closed && *led && !isSplit && !job.IsCancelled()) return Make(design, tooth, channel, params, job, false);
    if (!closed) return tl::unexpected(closed.error());
    // The list can hold nulls, for notches that have no mesh.
    if (std::ranges::any_of(notches, [](xPolyData* notch) { return notch; })) {
        constexpr float Left = 0.2f;
        const auto reaches = [&](xPolyData* notch) { return notch && !abutments::FindMeetings(bottom, notch).empty(); };
        auto cut = abutments::CutNotches(std::move(closed->body), plan, notches, job);
        if (!cut) return tl::unexpected(cut.error());
        // Two ways to fail: a notch that runs into the bottom, or one that leaves less than 0.2 of
        // the wall over it.
        if (std::ranges::any_of(notches, reaches) || crowns::FindThinnestWall(cut->get(), bottom).thickness < Left)
            return Fail(Failure::Kind::BadInput,
                        QObject::tr("A notch leaves too little of the wall. Make it thinner, or move it outwards.")
                            .toStdString());
        closed->body = std::move(*cut);
    }
    // Taken after the notches and before the channel. So the crown is fitted to the notches, but
    // finds a closed surface where the screw goes through.
    made.top = crowns::OutsideOf(crowns::sheet(closed->body.get()), {bottom}).ToMesh();
    made.body = std::move(closed->body);
    if (!plan.params.ExtendTube) return made;
    auto open = abutments::CutScrewAccess(made.body.get(), plan, job);
    if (!open) return tl::unexpected(open.error());
    made.body = WithoutFolds(std::move(*open), job);
    return made;
}

}  // namespace

Status WaxupAbutments::CoverAbutments(CrownDesign& design, Job& job) {
    // The crowns have to be there as merged meshes first, since each of them is read and replaced
    // below.
    if (Status merged = NeedMerged(design, job); !merged) return merged;
    return MakeForEach(design.Crowned(), design, Merged, [&](int tooth) -> Result<xPolyDataPtr> {
        xPolyData* const bottom = design.Mesh(Bottom, tooth);
        return crowns::FinishCrown(design.Mesh(Merged, tooth), bottom, design.DirectionOf(tooth),
                                   design.BottomOf(tooth).MinimalThickness, job, design.SeatKindOf(tooth))
            .map([&](crowns::FinishedCrown&& made) {
                // FinishCrown gives a closed body with at least the minimal thickness over the
                // bottom. Without the bottom its outside is left, which is what a merged crown
                // consists of.
                return crowns::OutsideOf(crowns::sheet(made.body.get()), {bottom}).ToMesh();
            });
    });
}

/// Beside abutments, on its prepared tooth or its own base.
static void StandAsBefore(const WaxupBridgeDesign& host, int tooth, WaxupBridgeDesign& crowns) {
    for (const Role& role : {Prepared, Bottom})
        if (const MeshPtr own = host.Shared(role, tooth)) crowns.meshes[{role, tooth}] = own;
    // What the host doesn't have is left out instead of being set to a default, so the new design
    // falls back in the same way.
    const auto keep = [tooth](const auto& from, auto& to) {
        if (const auto own = from.find(tooth); own != from.end()) to.insert_or_assign(tooth, own->second);
    };
    keep(host.margins, crowns.margins);
    keep(host.bottoms, crowns.bottoms);
    keep(host.gaps, crowns.gaps);
    keep(host.copings, crowns.copings);
    keep(host.cavities, crowns.cavities);
    keep(host.posts, crowns.posts);
    if (host.ComesOffAlone(tooth)) crowns.ownBases[tooth] = 1;
}

std::shared_ptr<WaxupBridgeDesign> WaxupAbutments::BeginCrowns(const WaxupBridgeDesign& host) {
    const auto crowns = std::make_shared<WaxupBridgeDesign>();
    crowns->jaw = host.jaw;
    crowns->teeth = host.teeth;
    crowns->material = host.material;
    crowns->preservation = 1;  // they have their shapes already
    crowns->channels = host.channels;
    crowns->profiles = host.profiles;
    for (const Role& role : {Roles::Model, Antagonist, WaxupWorkflow::Waxup})
        if (const MeshPtr scan = host.Shared(role)) crowns->meshes[{role, 0}] = scan;
    // Both roles go to the same place, and the later one wins: a split crown hands on its upper
    // part instead of the whole.
    for (const int tooth : host.Restored())
        for (const Role& role : {Merged, EmergenceMargins::Above})
            if (const MeshPtr shaped = host.Shared(role, tooth))
                crowns->meshes[{WaxupWorkflow::Shaped, tooth}] = shaped;
    // Changes the plan of the crowns alone. The host keeps its channel, so the abutment stays open
    // beneath a closed crown.
    for (const auto& [tooth, closed] : host.closedCrowns) crowns->channels[tooth].params.ExtendTube = false;
    for (const auto& [tooth, plan] : host.channels)
        for (const Role& role : {WaxupAbutments::Abutment, ScrewAccess, WaxupAbutments::Top}) {
            const MeshPtr own = host.Shared(role, tooth);
            if (!own || (role == ScrewAccess && host.closedCrowns.count(tooth))) continue;
            // To the crown, the top of an abutment is a prepared tooth, and the border of that top
            // is its margin. The direction comes after the line, which is assigned as a whole.
            const bool top = role == WaxupAbutments::Top;
            crowns->meshes[{top ? Prepared : role, tooth}] = own;
            if (top) crowns->margins[tooth] = {.tooth = tooth, .points = crowns::BorderOf(own.get())};
            if (top) crowns->margins[tooth].direction = host.DirectionOf(tooth);
        }
    // Crowned teeth without an abutment stand on what they had in the host.
    for (const int tooth : host.Crowned())
        if (!host.Mesh(WaxupAbutments::Top, tooth)) StandAsBefore(host, tooth, *crowns);
    return crowns;
}

namespace {

// Plan and meshes change only at the end, so a failure leaves the tooth as it was.
Status MakeAnew(CrownDesign& design, int tooth, abutments::Plan& plan, const TAbutmentParams& params, Job& job) {
    auto made = Make(design, tooth, plan, params, job);
    // Asked first, so that an interrupted job isn't reported as a failure of this tooth.
    if (job.IsCancelled()) return Cancelled();
    if (!made) return OfTooth(tooth, made.error());
    plan = std::move(made->plan);
    design.Set(WaxupAbutments::Abutment, tooth, std::move(made->body));
    design.Set(WaxupAbutments::Top, tooth, std::move(made->top));
    return {};
}

}  // namespace

Status WaxupAbutments::ForgetNotches(CrownDesign& crowns, Job&) {
    for (auto& [tooth, plan] : static_cast<WaxupBridgeDesign&>(crowns).channels) plan.notches.clear();
    return {};
}

// Makes the whole abutment again from its own parameters instead of cutting the stored body.
// Notches are thus cut from a full wall each time, and going through this step twice doesn't cut
// deeper. If one fails, those before it stay made.
Status WaxupAbutments::CutNotches(CrownDesign& crowns, Job& job) {
    for (auto& [tooth, plan] : static_cast<WaxupBridgeDesign&>(crowns).channels)
        if (!plan.notches.empty())
            if (Status made = MakeAnew(crowns, tooth, plan, plan.params, job); !made) return made;
    return {};
}

Status WaxupAbutments::NeedShapes(CrownDesign& crowns, Job&) {
    constexpr float Wall = 0.1f;
    for (const auto& [tooth, plan] : static_cast<WaxupBridgeDesign&>(crowns).channels) {
        if (!crowns.Mesh(WaxupAbutments::Top, tooth)) continue;
        // Next to the channel the top is closed and the body is open, so points nearer to it than
        // 0.1 may differ. Without a channel no point is let off.
        const auto isOpen = [&, &plan = plan](const ml::vec3f& p) {
            return plan.params.ExtendTube && abutments::DistanceToChannel(plan.seat, plan.channel, p) < Wall;
        };
        const Status same = NeedSameShape(tooth, crowns.Mesh(WaxupAbutments::Top, tooth),
                                          crowns.Mesh(WaxupAbutments::Abutment, tooth), isOpen);
        if (!same) return same;
    }
    return {};
}

Status WaxupAbutments::PlanTelescopes(CrownDesign& crowns, Job& job) {
    // Still needed without screws: it gives each crowned tooth the plan, with seat and margin,
    // that the abutments are made from.
    if (Status placed = WaxupBridge::PlaceChannels(crowns, job); !placed) return placed;
    for (auto& [tooth, plan] : static_cast<WaxupBridgeDesign&>(crowns).channels) {
        plan.params.ExtendTube = false;
        // PlaceChannels has just put a channel there, which would otherwise still be shown and
        // handed on.
        crowns.meshes.erase({ScrewAccess, tooth});
    }
    return {};
}

bool WaxupAbutments::IsTelescopic(const Design& design) {
    // One telescope is enough. Without any plans the answer is no.
    return std::ranges::any_of(static_cast<const WaxupBridgeDesign&>(design).channels,
                               [](const auto& plan) { return plan.second.params.Kind == TAbutmentKind::Telescopic; });
}

std::unique_ptr<xReconstruction> WaxupAbutments::Open(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts) start.push_back(BeginCrowns(static_cast<const WaxupBridgeDesign&>(*host)));
    return OpenCrowns(start);
}

std::unique_ptr<xReconstruction> WaxupAbutments::OpenCrowns(const WorkflowTable::Designs& start) {
    return Guests::Open<CrownDesign>(Guests::Get("CrownBridgeWaxupAbutmentReconstruction"), start);
}

Act<CrownDesign> WaxupAbutments::Shape(const TAbutmentParams& params, std::optional<int> tooth) {
    return [=](CrownDesign& crowns, Job& job) -> Status {
        auto& design = static_cast<WaxupBridgeDesign&>(crowns);
        for (auto& [number, plan] : design.channels)
            if (tooth ? number == *tooth : design.TakesAbutment(number)) {
                abutments::Plan anew = plan;
                // With an empty post Make can't keep the old shape and starts from the parameters.
                // All this happens on a copy, so a failure leaves the plan with its rings and
                // pulls. Teeth made before that keep their new abutments.
                anew.post.clear();
                anew.pulled.clear();
                if (Status made = MakeAnew(crowns, number, anew, params, job); !made) return made;
                plan = std::move(anew);
            }
        return {};
    };
}

Act<CrownDesign> WaxupAbutments::Reshape(int tooth, const abutments::Plan& shaped) {
    return [=](CrownDesign& crowns, Job& job) -> Status {
        AbutmentPlans& plans = static_cast<WaxupBridgeDesign&>(crowns).channels;
        const auto known = plans.find(tooth);
        if (known == plans.end()) return {};
        // Seat, channel and notches stay those of the design. Only what can be shaped comes from
        // outside, and it is stored once the abutment could be made.
        abutments::Plan plan = known->second;
        plan.post = shaped.post;
        plan.pulled = shaped.pulled;
        plan.flatTops = shaped.flatTops;
        Status made = MakeAnew(crowns, tooth, plan, shaped.params, job);
        if (made) known->second = std::move(plan);
        return made;
    };
}

// The tooth must have a plan, or `at` throws.
abutments::FlatTop WaxupAbutments::StartFlatTop(const WaxupBridgeDesign& design, int tooth) {
    return AbutmentWorkflow::StartFlatTop(design.channels.at(tooth), CrownOver(design, tooth));
}

Act<CrownDesign> WaxupAbutments::OpenCrown(int tooth, bool open) {
    return [=](CrownDesign& crowns, Job&) -> Status {
        auto& design = static_cast<WaxupBridgeDesign&>(crowns);
        if (open)
            design.closedCrowns.erase(tooth);
        else if (design.channels.count(tooth))
            design.closedCrowns[tooth] = 1;
        return {};
    };
}

Act<CrownDesign> WaxupAbutments::AddNotch(int tooth, const TAbutmentNotchParams& params, const ml::vec3f& side) {
    return [=](CrownDesign& crowns, Job&) -> Status {
        AbutmentPlans& plans = static_cast<WaxupBridgeDesign&>(crowns).channels;
        xPolyData* const top = crowns.Mesh(Top, tooth);
        if (!top || !plans.count(tooth)) return {};
        AbutmentNotches::Add(crowns, plans, tooth, params, side);
        const abutments::Plan& plan = plans.at(tooth);
        // Add puts the new one at the end of the list, hence the last index.
        xPolyData* const notch =
            crowns.Mesh(AbutmentNotches::Notch, AbutmentDesign::NotchKey(tooth, plan.notches.size() - 1));
        // Where the base is wide the wall stands farther out than it was planned.
        const ml::vec3d up(plan.direction), middle(notch->GetPointsCenter());
        // From the axis straight out to the middle of the notch: what runs along the axis is taken
        // off. `middle - out` is then the point on the axis at the height of the notch.
        ml::vec3d out = middle - ml::vec3d(plan.seat.platform);
        out -= up * dot(out, up);
        const double away = length(out);
        constexpr double Farthest = 15;
        const auto wall = top->polygon_tree()->first_hit({middle - out, out / away}, 0, Farthest);
        // The notch moves outwards only. If no wall is met, or it lies no farther out than the
        // middle of the notch, it stays where it is.
        if (!wall || wall.t <= away) return {};
        // With the middle at 2.5 and the wall at 3.5 the factor is 0.4, which moves each point by
        // 1.
        for (ml::vec3f& p : notch->Points()) p += ml::vec3f(out * ((wall.t - away) / away));
        // The points were written in place, which the mesh can't notice by itself.
        notch->PointsModified();
        return {};
    };
}

Act<CrownDesign> WaxupAbutments::ChangeNotches(const std::function<void(Design&, AbutmentPlans&)>& change) {
    return [=](CrownDesign& crowns, Job&) -> Status {
        // Gets the design as well as the plans, since a notch is an entry in its plan and a mesh
        // in the design. The abutment itself changes with CutNotches.
        change(crowns, static_cast<WaxupBridgeDesign&>(crowns).channels);
        return {};
    };
}
