/*
 * Takes custom abutments from registered implants to closed bodies, and on to the crowns. `Table`
 * ties the steps together with acts, each of which changes an AbutmentDesign or returns a failure.
 * They share the plan of each tooth: profile, post surface, body and stump are made from it, so
 * whoever changes a plan also has to renew the meshes that show it, and the gum when the margin
 * moves. MakeProfiles creates the plans and so comes before the rest; ShapePosts then gives them
 * their posts, from which bodies and stumps follow.
 */
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"

#include <QStringList>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/abutments/PostEdits.h"
#include "VexelCAD/library/teeth/PlaceCrowns.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelCAD/reconstructions/abutments/AbutmentLimits.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/abutments/SameShape.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"

using namespace AbutmentWorkflow;
using Roles::Model;

namespace {

constexpr float BelowGum = 0.5f;  ///< of a new margin, in mm

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

// The tooth must have a plan already, since `at` throws without one.
void ShowProfile(AbutmentDesign& design, int tooth) {
    design.Set(Profile, tooth, abutments::MakeProfileSurface(design.plans.at(tooth)));
}

// Only type 0 gets a channel mesh to look at. The plan must hold its post by now, for the outside
// is made from it.
void ShowAbutment(AbutmentDesign& design, int tooth) {
    const abutments::Plan& plan = design.plans.at(tooth);
    design.Set(Outside, tooth, abutments::MakeOutside(plan));
    if (plan.type != 0) return;
    constexpr float Height = 12;
    design.Set(Channel, tooth, MakeChannelMesh(plan, Height));
}

/// To the gum as it is around the scan body.
Status StartProfile(const AbutmentDesign& design, int tooth, abutments::Plan& plan) {
    // The margin is searched on the scan itself and not on the opened gum, so an earlier opening
    // has no influence on the result.
    const auto margin = abutments::FindMargin(design.Mesh(Model), plan.seat, NeckRadius(tooth), BelowGum);
    if (!margin) return OfTooth(tooth, margin.error());
    // Only the control rings are taken over. The last of them is the margin, which posts, crowns
    // and gum read as `controls.back()`.
    plan.profile.controls = abutments::StartProfile(plan.seat, *margin).controls;
    return {};
}

// Builds a plan for each tooth that has a registered implant; others, such as pontics, are passed
// over and get none. The scan must be in place, as new margins are found on it and the gum is cut
// from it.
Status MakeProfiles(AbutmentDesign& design, Job& job) {
    if (!design.Mesh(Model)) return Fail(Failure::Kind::NotFound, Tr("There is no scan of the jaw any more."));
    for (const auto& [tooth, type] : design.teeth) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        if (!found) continue;
        if (job.IsCancelled()) return Cancelled();
        abutments::Plan plan;
        plan.seat = {ml::vec3f(found->GetOrigin()), ml::vec3f(found->GetAxis())};
        if (const MeshPtr base = ::ScanBodies::Placed(*found, ImplantPart::Support)) {
            // With a base the abutment sits on that part, so the seat moves from the implant's
            // origin to the base. Without one it stays at the implant.
            plan.seat = abutments::SeatOn(base.get(), plan.seat);
            design.meshes[{Base, tooth}] = base;
        }
        // Taken after SeatOn, so that the direction follows the final seat. A former plan may
        // replace it below.
        plan.direction = plan.seat.axis;
        plan.type = found->implant->abutmentType.value_or(0);
        // Has to be read before ChannelFor replaces the whole channel, because it starts from the
        // default slot radius. It stays at least 0.4 below the radius of the seat: with a seat of
        // 2.0 it is 1.6 at most, and a smaller default is kept as it is.
        const float straight = std::min(plan.channel.SlotRadii, plan.seat.radius - 0.4f);
        plan.channel = ChannelFor(*found->implant, design.Mesh(Base, tooth), plan.seat);
        plan.channel.SlotRadii = straight;
        // A profile shaped earlier is used again only on exactly the same seat; after the implant
        // or base has moved, a new one is started. `former` is left filled here, since
        // TakeFormerPosts needs it later for the posts.
        if (const auto former = design.former.find(tooth);
            former != design.former.end() && former->second.seat == plan.seat) {
            plan.profile = former->second.profile;
            plan.direction = former->second.direction;
        } else if (Status started = StartProfile(design, tooth, plan); !started) {
            return started;
        }
        // Stored before ShowProfile, which looks the plan up in the design.
        design.plans[tooth] = std::move(plan);
        ShowProfile(design, tooth);
    }
    // Once after the loop, because it cuts the openings of all plans into one mesh.
    return OpenGum(design, job);
}

// With `profile` true only the margin's diameter and height are checked, as no post is chosen yet
// on the way to the abutments. With false the heights and angles of the post count too.
template <bool profile>
Status StayWithinLimits(AbutmentDesign& design, Job&) {
    return NeedLimits(design.plans, profile,
                      [&](int tooth, const auto&) { return FindLimits(design, tooth, profile); });
}

/// What anatomical abutments are cut back from.
Status PlaceCrowns(AbutmentDesign& design, Job& job) {
    // The poses come back in the order of the sites, so index i below means the same tooth in both
    // lists.
    std::vector<teeth::CrownSite> sites;
    for (const auto& [tooth, plan] : design.plans)
        sites.push_back({tooth, abutments::Sample(plan.profile.controls.back()), plan.direction});
    const auto poses = teeth::PlaceCrowns(sites, design.Mesh(Gingiva), design.Mesh(AbutmentCrowns::Antagonist), job);
    if (!poses) return tl::unexpected(poses.error());
    for (std::size_t i = 0; i < sites.size(); ++i) {
        const auto crown = teeth::FindLibraryTooth(sites[i].tooth);
        if (!crown) return tl::unexpected(crown.error());
        // The presence of this mesh is what later makes ShapePosts and SetDirection cut the post
        // from a crown.
        design.Set(
            Restoration, sites[i].tooth,
            teeth::PlacedCrown(sites[i], (*crown)->crown.get(), (*poses)[i], design.Mesh(AbutmentCrowns::Antagonist)));
    }
    return {};
}

/// Those whose implants and profiles are as they were then.
Status TakeFormerPosts(AbutmentDesign& design, TAbutmentKind kind) {
    // Emptied at once, so that former abutments are offered a single time and don't come back when
    // posts are started again.
    AbutmentPlans former = std::exchange(design.former, {});
    for (auto& [tooth, plan] : design.plans) {
        const auto own = former.find(tooth);
        // The kind must match as well: a former waxup post isn't taken when telescopic pillars
        // were chosen now. Seat and profile have to be equal, since the post rises from that
        // margin.
        if (own == former.end() || own->second.post.empty() || own->second.params.Kind != kind ||
            own->second.seat != plan.seat || own->second.profile != plan.profile)
            continue;
        plan = own->second;
        ShowAbutment(design, tooth);
        // What is taken back leaves the list, so only abandoned abutments remain for the loop
        // below.
        former.erase(own);
    }
    // Abandoned abutments lose their notches, which KeepAbutments had copied into the design. The
    // loop runs over a copy because RemoveAll is handed `former` itself.
    for (const auto& [tooth, plan] : AbutmentPlans(former)) AbutmentNotches::RemoveAll(design, former, tooth);
    return {};
}

// Gives all teeth a fresh post first and then puts former ones over them where they still fit. In
// the other order ShapePosts would overwrite what was taken back.
Act<AbutmentDesign> StartPosts(TAbutmentKind kind) {
    return [=](AbutmentDesign& design, Job& job) -> Status {
        TAbutmentParams params;
        params.Kind = kind;
        if (kind == TAbutmentKind::Telescopic) params.Angle = 3;
        params.FlatTop = kind != TAbutmentKind::Anatomical;
        if (Status shaped = ShapePosts(params, std::nullopt)(design, job); !shaped) return shaped;
        return TakeFormerPosts(design, kind);
    };
}

// MakeAbutments, NeedPlannedShape and TurnBases all get their bodies here, so a finished body can
// be compared with what its plan gives. It uses the Base mesh that the design holds at the moment
// of the call.
Result<xPolyDataPtr> MakePlanned(const AbutmentDesign& design, int tooth, Job& job) {
    auto made = abutments::MakeAbutment(design.plans.at(tooth), design.Mesh(Base, tooth), job,
                                        AbutmentNotches::Of(design, design.plans, tooth));
    if (!made) return OfTooth(tooth, made.error());
    return made;
}

Status MakeAbutments(AbutmentDesign& design, Job& job) {
    for (const auto& [tooth, plan] : design.plans) {
        auto made = MakePlanned(design, tooth, job);
        if (!made) return tl::unexpected(made.error());
        design.Set(Abutment, tooth, std::move(*made));
    }
    return {};
}

// Stumps are made from the plan and not from the finished mesh. A body changed by hand would no
// longer match the stump its crown is built on, so the way to the crowns is refused then.
Status NeedPlannedShape(AbutmentDesign& design, Job& job) {
    for (const auto& [tooth, plan] : design.plans) {
        const auto planned = MakePlanned(design, tooth, job);
        if (!planned) return tl::unexpected(planned.error());
        if (Status same = NeedSameShape(tooth, design.Mesh(Abutment, tooth), planned->get()); !same) return same;
    }
    return {};
}

// Compares point by point and exactly. If either is null the answer is false, so a base that the
// design doesn't hold yet counts as moved.
bool IsSamePlace(xPolyData* a, xPolyData* b) {
    return a && b && std::ranges::equal(a->Points(), b->Points());
}

Status MakeStumps(AbutmentDesign& design, Job& job) {
    for (const auto& [tooth, plan] : design.plans) {
        auto stump =
            abutments::MakeStump(plan, design.Mesh(Base, tooth), AbutmentNotches::Of(design, design.plans, tooth), job);
        if (!stump) return OfTooth(tooth, stump.error());
        design.Set(Stump, tooth, std::move(*stump));
    }
    return {};
}

// Copies the results out of the guest, which must still be open, into the design's own meshes, for
// the next step shows them from there.
Status TakeCrowns(AbutmentDesign& design, Job&) {
    for (const auto& [tooth, crown] : AbutmentCrowns::Finished(*design.guest, design.jaw))
        design.meshes[{Crown, tooth}] = crown;
    design.bridges = AbutmentCrowns::Bridges(*design.guest, design.jaw);
    for (const auto& [tooth, layer] : AbutmentCrowns::Layers(*design.guest, design.jaw))
        design.meshes[{Layer, tooth}] = layer;
    return {};
}

}  // namespace

Result<std::vector<AbutmentDesign>> AbutmentWorkflow::Begin(const WorkflowCase& material) {
    // Checked before any scan is taken, with a message of its own.
    if (material.teeth.empty()) return Fail(Failure::Kind::BadInput, Tr("Choose the teeth that get an abutment."));
    auto start = TakeToothScans<AbutmentDesign>(material, AbutmentCrowns::Antagonist);
    if (start)
        for (AbutmentDesign& design : *start) {
            ::ScanBodies::BeginOnMarkers(design, material);
            // Pontics have no implant to carry them, so at least one tooth must be something else.
            // A pontic alone is refused; beside an abutment it passes.
            if (std::ranges::all_of(design.teeth, [](const auto& t) { return t.second.type == Tooth::Type::Pontic; }))
                return Fail(Failure::Kind::BadInput, Tr("A bridge needs an abutment in its jaw."));
        }
    return start;
}

// clang-format off
const Workflow<AbutmentDesign> AbutmentWorkflow::Table = [] {
    Workflow<AbutmentDesign> table(2, "CustomAbutmentReconstruction", QT_TR_NOOP("Custom Abutment"));
    table.pontics = true;
    table.markers = true;
    // The order within a list of acts matters. Limits are checked before anything is built on the
    // profile, and PlaceCrowns stands before StartPosts, because ShapePosts cuts an anatomical
    // post only where it finds a crown. StartPosts reads the margins, so they must be settled by
    // then.
    table.step(Step::ScanBodies, QT_TR_NOOP("Scan Bodies"), "ScanBodies").makes({Roles::ScanBody, Roles::Implant, Roles::JawScan})
            .shows({{Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}})
            .next(0, EmergenceProfiles, QT_TR_NOOP("Emergence Profile"),
                  {::ScanBodies::NeedImplants, ::ScanBodies::NeedSameScan, ::ScanBodies::RemoveMarkersFromAntagonist,
                   ::ScanBodies::TakeJawScan, MakeProfiles})
            .next(1, ModelSetup, QT_TR_NOOP("Model Setup"), {ModelWorkflow::NeedsScan, ::ScanBodies::TakeJawScan})
        .step(EmergenceProfiles, QT_TR_NOOP("Edit Emergence Profile"), "EmergenceProfiles")
            .makes({Gingiva, Base, Profile}).shows({{Gingiva, 0.5}, {Base, 1}, {Profile, 1}})
            .next(0, Abutments, QT_TR_NOOP("Custom/Robotic Abutments"), {StayWithinLimits<true>, OpenGum, StartPosts(TAbutmentKind::Waxup)})
            .next(1, Abutments, QT_TR_NOOP("Telescopic Pillars"), {StayWithinLimits<true>, OpenGum, StartPosts(TAbutmentKind::Telescopic)})
            .next(2, Abutments, QT_TR_NOOP("Anatomical Abutments"),
                  {StayWithinLimits<true>, OpenGum, PlaceCrowns, StartPosts(TAbutmentKind::Anatomical)})
            .next(3, ImplantCrowns, QT_TR_NOOP("Anatomical Crowns"), {StayWithinLimits<true>, OpenGum})
        .step(ImplantCrowns, QT_TR_NOOP("Crowns"), "").shows({{AbutmentCrowns::Antagonist, 0}})
            .guest(AbutmentCrowns::OpenOnImplants)
            .next(0, FinishedCrowns, QT_TR_NOOP("Next Step"), {TakeCrowns})
        .step(Abutments, QT_TR_NOOP("Abutments"), "Abutments").makes({Gingiva, Outside, Channel, Restoration, Notch})
            .shows({{Gingiva, 0.5}, {Outside, 1}, {Channel, 0.5}, {Restoration, 0.2}, {Notch, 0.5}})
            .next(0, Finished, QT_TR_NOOP("Next Step"), {StayWithinLimits<false>, OpenGum, MakeAbutments})
        .step(Finished, QT_TR_NOOP("Free Form Modeling"), "AbutmentFinish").makes({Gingiva, Abutment})
            .shows({{Gingiva, 1}, {Abutment, 1}})
            .next(0, Crowns, QT_TR_NOOP("Crowns"), {NeedPlannedShape, MakeStumps})
        .step(Crowns, QT_TR_NOOP("Crowns"), "").makes({Stump}).shows({{AbutmentCrowns::Antagonist, 0}})
            .guest(AbutmentCrowns::Open)
            .next(0, FinishedCrowns, QT_TR_NOOP("Next Step"), {TakeCrowns})
        .step(FinishedCrowns, QT_TR_NOOP("Free Form Modeling"), "AbutmentFinish").makes({Crown, Layer})
            .shows({{Gingiva, 1}, {Abutment, 1}, {Crown, 1}, {Layer, 1}})
        .step(ModelSetup, QT_TR_NOOP("Model Setup"), "");
    table.steps.at(ModelSetup).guest = SetUpModel;
    return table;
}();
// clang-format on

float AbutmentWorkflow::NeckRadius(int tooth) {
    constexpr float Usual = 3.5f;
    const auto known = teeth::FindLibraryTooth(tooth);
    if (!known) return Usual;
    const double* const box = (*known)->crown->GetBounds();
    constexpr double Neck = 0.8;  // of the crown's width
    return static_cast<float>(Neck * (box[1] - box[0] + box[3] - box[2]) / 4);
}

// Of the meshes only scan bodies and implants go along; gum, bases and abutments stay with the
// host.
std::unique_ptr<xReconstruction> AbutmentWorkflow::SetUpModel(const WorkflowTable::Designs& hosts) {
    return ModelBuilderWorkflow::SetUp(hosts, [](const Design& host, ModelBuilderDesign& model) {
        model.teeth = host.teeth;
        model.implants = host.implants;
        for (const auto& [part, mesh] : host.meshes)
            if (part.first == Roles::ScanBody || part.first == Roles::Implant) model.meshes[part] = mesh;
    });
}

Act<AbutmentDesign> AbutmentWorkflow::SetPlan(int tooth, const abutments::Plan& plan) {
    return [=](AbutmentDesign& design, Job&) -> Status {
        // A tooth without a plan is left alone without a failure, so this can't add an abutment.
        if (!design.plans.count(tooth)) return {};
        design.plans[tooth] = plan;
        // Before there is a post the profile is what shows the plan, afterwards the outer shape.
        // The gum isn't opened here: the ways on from both steps run OpenGum again.
        plan.post.empty() ? ShowProfile(design, tooth) : ShowAbutment(design, tooth);
        return {};
    };
}

// Without a tooth, all plans get the same parameters. Earlier work on the posts concerned is
// replaced.
Act<AbutmentDesign> AbutmentWorkflow::ShapePosts(const TAbutmentParams& params, std::optional<int> tooth) {
    return [=](AbutmentDesign& design, Job&) -> Status {
        for (auto& [number, plan] : design.plans) {
            if (tooth && *tooth != number) continue;
            plan.params = params;
            // The height in `params` isn't used. It starts from the default and is raised to what
            // HeightOver asks for above the base: if the default were 5 and the base needed 6, the
            // post would get 6.
            plan.params.Height = TAbutmentParams().Height;
            xPolyData* const base = design.Mesh(Base, number);
            if (base) plan.params.Height = std::max(plan.params.Height, abutments::HeightOver(base, plan));
            xPolyData* const crown = design.Mesh(Restoration, number);
            // A crown to cut back decides for the anatomical post, whatever `params.Kind` says.
            // The last ring of the profile carries the post otherwise.
            auto post = crown ? abutments::MakeAnatomicalPost(plan, crown, base)
                              : abutments::StartPost(plan.profile.controls.back(), plan.direction, plan.params);
            if (!post) return OfTooth(number, post.error());
            plan.post = std::move(*post);
            // Comes after the post is in the plan, as it is handed the plan and not the post.
            // Posts cut from a crown got the base already when they were made.
            if (!crown) abutments::KeepWalls(plan, base);
            ShowAbutment(design, number);
        }
        return {};
    };
}

Act<AbutmentDesign> AbutmentWorkflow::SetDirection(int tooth, const ml::vec3f& direction) {
    return [=](AbutmentDesign& design, Job& job) -> Status {
        const auto found = design.plans.find(tooth);
        if (found == design.plans.end()) return {};
        abutments::Plan& plan = found->second;
        // The old direction is kept because TurnPost needs both to know how far to turn.
        const ml::vec3f before = std::exchange(plan.direction, direction);
        // An anatomical post isn't turned but cut back from the crown anew, with the parameters it
        // has.
        if (design.Mesh(Restoration, tooth)) return ShapePosts(plan.params, tooth)(design, job);
        abutments::TurnPost(plan.profile.controls.back(), before, direction, plan.params.Kind, plan.post);
        ShowAbutment(design, tooth);
        return {};
    };
}

// The line is copied into the act, so the caller's may be gone when it runs.
Act<AbutmentDesign> AbutmentWorkflow::TraceMargin(int tooth, const std::vector<ml::vec3f>& line) {
    return [=](AbutmentDesign& design, Job& job) -> Status {
        const auto found = design.plans.find(tooth);
        if (found == design.plans.end()) return {};
        abutments::Plan& plan = found->second;
        // The line is checked against the seat before the plan is touched, so one that can't be
        // used leaves the profile as it was.
        const auto margin = abutments::TakeMargin(line, plan.seat);
        if (!margin) return OfTooth(tooth, margin.error());
        plan.profile.controls = abutments::StartProfile(plan.seat, *margin).controls;
        ShowProfile(design, tooth);
        return OpenGum(design, job);
    };
}

// Finds the margin on the scan again, as MakeProfiles does for a new tooth, and drops the traced
// one.
Act<AbutmentDesign> AbutmentWorkflow::SkipMargin(int tooth) {
    return [=](AbutmentDesign& design, Job& job) -> Status {
        const auto found = design.plans.find(tooth);
        if (found == design.plans.end()) return {};
        if (Status started = StartProfile(design, tooth, found->second); !started) return started;
        ShowProfile(design, tooth);
        return OpenGum(design, job);
    };
}

Act<AbutmentDesign> AbutmentWorkflow::KeepAbutments(const std::vector<AbutmentDesign>& before) {
    return [=](AbutmentDesign& design, Job&) -> Status {
        // There is one design for each jaw, and only the one of the same jaw has plans that belong
        // here.
        for (const AbutmentDesign& own : before) {
            if (own.jaw != design.jaw) continue;
            // The plans are put aside and not into `plans`: MakeProfiles and TakeFormerPosts take
            // from them what still fits. Notches go along now, and those of abutments that don't
            // return are removed there.
            design.former = own.plans;
            for (const auto& [part, mesh] : own.meshes)
                if (part.first == Notch) design.meshes[part] = mesh;
        }
        return {};
    };
}

// Works through the teeth whose base no longer lies where the implant puts it; teeth without
// implant or base are skipped. The base is swapped between two calls of MakePlanned, and that
// order carries the whole method.
Status AbutmentWorkflow::TurnBases(AbutmentDesign& design, Job& job) {
    for (const auto& [tooth, plan] : design.plans) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        const MeshPtr base = found ? ::ScanBodies::Placed(*found, ImplantPart::Support) : nullptr;
        if (!base || IsSamePlace(base.get(), design.Mesh(Base, tooth))) continue;
        // An empty post with a crown means that the crown sits on the implant directly. There is
        // no abutment to make anew between them, so the turn is refused.
        if (plan.post.empty() && design.Mesh(Crown, tooth))
            return OfTooth(tooth, {Failure::Kind::BadInput,
                                   QT_TR_NOOP("The crown was made for the base as it stands. Turn the implant in a "
                                              "step before the crown.")});
        xPolyData* const finished = design.Mesh(Abutment, tooth);
        if (finished) {
            // Must run while the old base is still in the design. Only then does a difference from
            // the finished body come from work by hand and not from the turn. If the planned body
            // can't be made, the user is asked as well.
            const auto before = MakePlanned(design, tooth, job);
            if (!before || !NeedSameShape(tooth, finished, before->get())) {
                const QString lost =
                    QObject::tr("Tooth %1: the abutment is made anew. What was changed on it by hand will be lost.");
                // A refusal ends here, before this tooth's base is replaced, so its base and
                // abutment still belong together.
                if (Status agreed = design.Confirm(lost.arg(ToothText(tooth)).toStdString()); !agreed) return agreed;
            }
        }
        design.meshes[{Base, tooth}] = base;
        if (!finished) continue;
        // The same call as above, now with the new base in the design.
        auto made = MakePlanned(design, tooth, job);
        if (!made) return tl::unexpected(made.error());
        design.Set(Abutment, tooth, std::move(*made));
    }
    return {};
}

// The plans are handed over beside the design though they are its own, because functions on
// notches take them apart, as RemoveAll does with `former`.
Act<AbutmentDesign> AbutmentWorkflow::ChangeNotches(
    const std::function<void(Design& design, AbutmentPlans& plans)>& change) {
    return [=](AbutmentDesign& design, Job&) -> Status {
        change(design, design.plans);
        return {};
    };
}

abutments::FlatTop AbutmentWorkflow::StartFlatTop(const abutments::Plan& plan, xPolyData* crown) {
    constexpr float Wider = 1;
    const abutments::Ring margin = abutments::Sample(plan.profile.controls.back());
    const ml::vec3f middle = abutments::Middle(margin);
    float radius = 0, least = 1e9f, most = -1e9f;
    // Adds up to the mean distance of the margin's points from their middle. With `Wider` the
    // plane reaches 1 mm past that.
    for (const ml::vec3f& p : margin) radius += distance(p, middle) / static_cast<float>(margin.size());
    if (crown)
        for (const ml::vec3f& p : crown->Points()) {
            // Heights count from the middle of the margin along the direction of the plan, so a
            // tilted crown is measured along its own way off.
            const float height = dot(p - middle, plan.direction);
            least = std::min(least, height), most = std::max(most, height);
        }
    // A crown from 1 to 9 mm above the margin gives a plane at 5. Without points `least` stays
    // above `most`, and the planned height is used.
    const float height = most > least ? (least + most) / 2 : plan.params.Height;
    return {middle + plan.direction * height, plan.direction, radius + Wider, 0};
}

Result<MeshPtr> AbutmentWorkflow::OpenAround(const AbutmentDesign& design, MeshPtr jaw) {
    // Each opening is cut into the result of the one before, so the last mesh has them all. The
    // first failure names its tooth and gives no mesh.
    for (const auto& [tooth, plan] : design.plans) {
        auto open = abutments::OpenGum(jaw.get(), plan.seat, plan.profile.controls.back());
        if (!open) return OfTooth(tooth, open.error());
        jaw = MeshPtr(std::move(*open));
    }
    return jaw;
}

Status AbutmentWorkflow::OpenGum(AbutmentDesign& design, Job&) {
    // Starts from the scan each time and not from the present gum, so a margin that moved leaves
    // no old hole behind.
    const MeshPtr scan = design.Shared(Model);
    if (!scan) return Fail(Failure::Kind::NotFound, Tr("There is no scan of the jaw any more."));
    auto gum = OpenAround(design, scan);
    if (!gum) return tl::unexpected(gum.error());
    // Runs only after all openings are cut, since it works on the edges they leave.
    for (const auto& [tooth, plan] : design.plans)
        *gum = abutments::LeadToMargin(gum->get(), plan.seat, plan.profile.controls.back());
    // Stored under tooth 0, as the gum belongs to the whole jaw. It is replaced only when nothing
    // failed, so a failure keeps the former one.
    design.meshes[{Gingiva, 0}] = std::move(*gum);
    return {};
}

void AbutmentWorkflow::Register() {
    Workflows::Register<AbutmentDesign>(Table, "CustomAbutment",
                                        QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with scan bodies on its "
                                                   "implants<li>Scan of the other jaw, for the bite</ul>"),
                                        Begin);
}
