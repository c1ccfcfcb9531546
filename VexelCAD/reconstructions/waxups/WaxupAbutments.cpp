#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"

#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/waxups/WaxupShrink.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

/// Where the surface ends, anticlockwise as seen from outside.
std::vector<ml::vec3f> BorderOf(xPolyData* surface) {
    const crowns::sheet open(surface);
    return open.At(crowns::LongestBorder(open));
}

struct made_abutment {
    abutments::Plan plan;
    xPolyDataPtr body, top;
};

Result<made_abutment> Make(const CrownDesign& design, int tooth, const abutments::Plan& channel,
                           const TAbutmentParams& params, Job& job) {
    // Its edge is finer than a crown's: that one still comes over it.
    TMilledBottomParams edge = design.BottomOf(tooth);
    edge.HorizontalOffset = 0.05f;
    edge.AngledLength = 0.1f;
    const auto inside = crowns::MakeCrownBottom(design.Mesh(Prepared, tooth), design.DirectionOf(tooth), edge, job,
                                                design.GapOf(tooth), design.seat);
    if (!inside) return tl::unexpected(inside.error());
    xPolyData* const bottom = inside->get();
    made_abutment made{channel, {}, {}};
    abutments::Plan& plan = made.plan;
    plan.direction = design.DirectionOf(tooth);
    plan.params = params;
    plan.params.ExtendTube = channel.params.ExtendTube;
    const std::vector<ml::vec3f> border = BorderOf(bottom);
    constexpr std::size_t Controls = 24;
    plan.profile.controls = {{}};
    for (std::size_t i = 0; i < Controls; ++i) plan.profile.controls[0].push_back(border[i * border.size() / Controls]);
    const float wall = design.BottomOf(tooth).MinimalThickness;
    const auto height = [&](const ml::vec3f& p) { return dot(p, plan.direction); };
    plan.params.Height = std::max(params.Height, height(std::ranges::max(bottom->Points(), {}, height)) + wall -
                                                     height(std::ranges::max(border, {}, height)));
    auto post = abutments::StartPost(plan.profile.controls[0], plan.direction, plan.params);
    if (!post) return tl::unexpected(post.error());
    plan.post = std::move(*post);
    // The wall alone goes on down to the edge, and is led out to it from there.
    abutments::Post shape = abutments::SamplePost(plan.profile.controls[0], plan.post, plan.direction, plan.params);
    shape.rings.erase(shape.rings.begin(), shape.rings.begin() + static_cast<std::ptrdiff_t>(shape.wall));
    constexpr float Below = 3;
    shape.rings.insert(shape.rings.begin(), shape.rings.front());
    for (ml::vec3f& p : shape.rings.front()) p -= plan.direction * Below;
    const xPolyDataPtr surface = abutments::MakeSurface(shape.rings, nullptr, &shape.top);
    const auto outside = crowns::MergeCrown(surface.get(), bottom, plan.direction, 1, job, design.seat);
    if (!outside) return tl::unexpected(outside.error());
    auto closed = crowns::FinishCrown(outside->get(), bottom, plan.direction, wall, job, design.seat);
    if (!closed) return tl::unexpected(closed.error());
    made.top = crowns::OutsideOf(crowns::sheet(closed->body.get()), {bottom}).ToMesh();
    made.body = std::move(closed->body);
    if (!plan.params.ExtendTube) return made;
    auto open = abutments::CutScrewAccess(made.body.get(), plan, job);
    if (!open) return tl::unexpected(open.error());
    made.body = std::move(*open);
    return made;
}

}  // namespace

const WorkflowTable& WaxupAbutments::CrownTable() {
    enum Own : int { CrownBottoms = 1, Modelled = 2, Anatomical = 3, None = -10 };
    static const WorkflowTable table = [] {
        WorkflowTable own = WaxupWorkflow::MakeTable({{InsideParts, CrownBottoms},
                                                      {Modelation, Modelled},
                                                      {MergedBridge, Anatomical},
                                                      {MillingSubtraction, 6},
                                                      {MillingEnd, 7},
                                                      {MillingDirection, 8}},
                                                     {"", QT_TR_NOOP("Next Step")});
        own.type = 9;
        own.element = "CrownBridgeWaxupAbutmentReconstruction";
        own.name = QT_TR_NOOP("Abutment Waxup");
        own.jaws = "CBWAOpposingReconstructionsMap";
        own.kind = &DesignKind::Of<WaxupBridgeDesign>();
        own.steps.at(CrownBottoms).makes.insert({Roles::Model, Antagonist, WaxupWorkflow::Waxup, ScrewAccess});
        own.steps.at(CrownBottoms).makes.insert(WaxupAbutments::Abutment);
        for (auto& [number, step] : own.steps) step.shows[WaxupAbutments::Abutment] = 1;
        WaxupBridge::OpenToScrews(own, Anatomical, None);
        return own;
    }();
    return table;
}

std::shared_ptr<WaxupBridgeDesign> WaxupAbutments::BeginCrowns(const WaxupBridgeDesign& host) {
    const auto crowns = std::make_shared<WaxupBridgeDesign>();
    crowns->step = CrownTable().steps.begin()->first;
    crowns->jaw = host.jaw;
    crowns->teeth = host.teeth;
    crowns->material = host.material;
    crowns->channels = host.channels;
    for (const Role& role : {Roles::Model, Antagonist, WaxupWorkflow::Waxup})
        if (const auto scan = host.meshes.find({role, 0}); scan != host.meshes.end()) crowns->meshes.insert(*scan);
    for (const auto& [tooth, plan] : host.channels)
        for (const Role& role : {WaxupAbutments::Abutment, ScrewAccess, WaxupAbutments::Top}) {
            const auto own = host.meshes.find({role, tooth});
            if (own == host.meshes.end()) continue;
            const bool top = role == WaxupAbutments::Top;
            crowns->meshes[{top ? Prepared : role, tooth}] = own->second;
            if (top) crowns->margins[tooth] = {.tooth = tooth, .points = BorderOf(own->second.get())};
            if (top) crowns->margins[tooth].direction = host.DirectionOf(tooth);
        }
    return crowns;
}

namespace {

std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts)
        start.push_back(WaxupAbutments::BeginCrowns(static_cast<const WaxupBridgeDesign&>(*host)));
    return Guests::Open<CrownDesign>(WaxupAbutments::CrownTable(), start);
}

}  // namespace

Act<CrownDesign> WaxupAbutments::Shape(const TAbutmentParams& params, std::optional<int> tooth) {
    return [=](CrownDesign& crowns, Job& job) -> Status {
        auto& design = static_cast<WaxupBridgeDesign&>(crowns);
        for (auto& [number, plan] : design.channels) {
            if (tooth && number != *tooth) continue;
            auto made = Make(design, number, plan, params, job);
            if (job.IsCancelled()) return Cancelled();
            if (!made) return Fail(made.error().kind, ToothName(number) + ": " + made.error().text);
            plan = std::move(made->plan);
            design.Set(Abutment, number, std::move(made->body));
            design.Set(Top, number, std::move(made->top));
        }
        return {};
    };
}

void WaxupAbutments::AddSteps(WorkflowTable& bridge, int channels) {
    enum Own : int { Abutments = 9, WaxupAbutments = 12 };
    const auto any = &Workflow<CrownDesign>::Any;
    auto& ways = bridge.steps.at(channels).ways;
    const auto add = [&](const char* label, TAbutmentKind kind, float angle) {
        ways.push_back(
            {static_cast<int>(ways.size()), Abutments, label, {any(Shape({.Kind = kind, .Angle = angle}))}, {}});
    };
    add(QT_TR_NOOP("Custom/Robotic Abutments"), TAbutmentKind::Waxup, 5);
    add(QT_TR_NOOP("Telescopic Pillars"), TAbutmentKind::Telescopic, 3);
    auto& shape = bridge.steps[Abutments];
    shape.title = QT_TR_NOOP("Abutments");
    shape.panel = "WaxupAbutments";
    shape.makes = {Abutment, Top};
    shape.shows = {{Roles::Model, 1}, {Merged, 0.3}, {Abutment, 1}};
    shape.ways = {{0, WaxupAbutments, QT_TR_NOOP("Next Step"), {}, {}}};
    auto& crowns = bridge.steps[WaxupAbutments];
    crowns.title = QT_TR_NOOP("Crowns");
    crowns.guest = Open;
}

void WaxupAbutments::Register() {
    Guests::Register<CrownDesign>(CrownTable());
}
