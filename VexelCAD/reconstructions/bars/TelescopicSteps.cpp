/*
 * Builds a bar as a band around the abutments and hands it on to the steps of other bars. Open
 * lets Begin lay a margin line for each row of abutments, and the user then goes through margin
 * line, insert direction and shape. MakeBody makes the body when the margin line is left, and
 * SetShape makes it again whenever the shape changes after that. The first bar is the telescopic
 * shape itself and further ones are in its list of others, so code for all bars has to go through
 * Count and At. The last step merges band and abutments with the acts of an ordinary bar.
 */
#include "VexelCAD/reconstructions/bars/TelescopicSteps.h"

#include <numbers>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/bars/BarParts.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using Roles::Model;

namespace {

/// How far down a screw's wall begins when it comes from there: where its axis meets the bar, or as high as the bar is
/// beside the wall.
std::optional<float> FindTop(xPolyData& body, const abutments::Plan& plan, const ml::vec3d& from,
                             const TTelescopicBarParams& shape) {
    constexpr int Around = 16;
    constexpr float Far = 30;
    const ml::frame frame = ml::frame::upright(from, ml::vec3d(plan.seat.axis));
    // With an extended tube the rays go down along the outside of its wall. Otherwise the radius
    // is 0 and one ray on the axis is enough.
    const double radius = shape.ExtendTube ? plan.channel.SlotRadii + shape.TubeThickness : 0;
    std::optional<float> least;
    for (int i = 0; i < (shape.ExtendTube ? Around : 1); ++i) {
        const double angle = 2 * std::numbers::pi * i / Around;
        const ml::vec3d start(frame.Out({radius * std::cos(angle), radius * std::sin(angle), 0}));
        if (const auto hit = body.polygon_tree()->first_hit({start, frame.z * -1.}, 0, Far))
            least = std::min(least.value_or(Far), static_cast<float>(hit.t));
    }
    // Empty when no ray meets the bar within 30 mm; AddTubes then makes no tube, but still cuts
    // the channel.
    return least;
}

/// The screws have their way through it, with a wall around it also where the band is narrow.
Result<xPolyDataPtr> AddTubes(const BarDesign& design, xPolyDataPtr body, Job& job) {
    constexpr float Above = 30, Below = 2, Sunk = 0.05f;
    std::vector<xPolyDataPtr> tubes, channels;
    for (const auto& [tooth, plan] : design.abutments) {
        // Abutments of other types get neither a tube nor a channel.
        if (plan.type != 0) continue;
        for (xPolyDataPtr& part : abutments::MakeScrewChannel(plan.seat, plan.channel, Below, Above, 0.1f))
            channels.push_back(std::move(part));
        const ml::vec3d axis(plan.seat.axis), from = ml::vec3d(plan.seat.platform) + axis * Above;
        // Each bar can have its own wall thickness, so the one nearest to the implant decides.
        const TTelescopicBarParams& shape = design.telescopic.At(design.telescopic.Nearest(plan.seat.platform)).params;
        // The distance from above becomes a height over the platform: a hit after 24 mm gives 30 -
        // 24 - 0.05 = 5.95 mm. The tube ends a little below the surface of the bar, because faces
        // that coincide make a union unreliable.
        if (const auto top = FindTop(*body, plan, from, shape))
            tubes.push_back(MakeChannelMesh(plan, Above - *top - Sunk, shape.TubeThickness));
    }
    // The body moves into the chain after the loop, as FindTop still needs it there. So the tops
    // are measured on the bar without any tubes.
    SolidChain chain(std::move(body), static_cast<int>(tubes.size() + channels.size()), job);
    // All tubes are added before the first channel is cut, or a tube could close the channel of
    // its neighbour.
    for (const xPolyDataPtr& tube : tubes) chain.Unite(QObject::tr("Tube Thickness").toStdString(), tube.get());
    for (const xPolyDataPtr& channel : channels)
        chain.Subtract(QObject::tr("Screw Access").toStdString(), channel.get());
    return chain.Take();
}

/// Where the abutments come out of it the scan is open. There the band ends at their margins: below them it would reach
/// into the gum, down to the implants.
xPolyDataPtr CloseGum(const BarDesign& design) {
    constexpr float Wider = 1.05f;  // over the edge of the opening
    std::vector<ml::vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& [tooth, plan] : design.abutments) {
        const abutments::Ring margin = abutments::Sample(plan.profile.controls.back());
        const ml::vec3f middle = abutments::Middle(margin);
        // The index of the first point has to be taken before the ring is added.
        const auto first = static_cast<long long>(points.size()), count = static_cast<long long>(margin.size());
        // Moves the edge outward from the middle, from 3 mm to 3.15 mm for example, so that the
        // lid overlaps the gum and leaves no gap.
        for (const ml::vec3f& p : margin) points.push_back(middle + (p - middle) * Wider);
        points.push_back(middle);
        // A fan around the middle, which is the last point of each lid. Four points from index 0
        // on give 0 1 4, 1 2 4, 2 3 4 and 3 0 4.
        for (long long i = 0; i < count; ++i) triangles.push_back({first + i, first + (i + 1) % count, first + count});
    }
    const xPolyDataPtr lids = MakeMesh(points, triangles);
    xPolyDataPtr gum = MakePolyData();
    // Lids and scan are put into one mesh without being cut at each other. The scan has to be
    // there, which MakeBody checks first.
    xMeshLibrary::MergePolys({design.Mesh(Model), lids.get()}, gum.get(), true, false);
    return gum;
}

Status MakeBody(BarDesign& design, Job& job) {
    constexpr float Edge = 0.4f;
    if (!design.Mesh(Model))
        return Fail(Failure::Kind::NotFound, QObject::tr("There is no scan of the jaw any more.").toStdString());
    const xPolyDataPtr gum = CloseGum(design);
    // The shape itself stands for the first bar, so the loop over the others begins at 1.
    auto body = bars::MakeTelescopicBar(design.telescopic, gum.get(), job);
    // Ends as soon as a union fails; the steps after it are skipped, and its error is returned
    // below.
    for (std::size_t bar = 1; body && bar < design.telescopic.Count(); ++bar) {
        const auto other = bars::MakeTelescopicBar(design.telescopic.At(bar), gum.get(), job);
        if (!other) return tl::unexpected(other.error());
        body = SolidChain(std::move(*body), 1, job)
                   .Unite(QObject::tr("Telescopic Bar").toStdString(), other->get())
                   .Take();
    }
    // Comes after all bars are united, since a tube looks for its top on the whole body.
    if (body) body = AddTubes(design, std::move(*body), job);
    if (!body) return tl::unexpected(body.error());
    xPolyDataPtr fine = MakePolyData();
    if (Status divided = xMeshLibrary::AdaptiveSubdivide(body->get(), fine.get(), Edge); !divided) return divided;
    // The design changes at the very end, so after a failure it still has the body from before.
    design.Set(BarRoles::Bar, 0, std::move(fine));
    return {};
}

/// The abutments of one bar.
struct Carriers {
    std::vector<bars::Support> supports;
    // The sum of the abutments' directions at first, then of length 1.
    ml::vec3f axis;
    float top = std::numeric_limits<float>::lowest();  ///< along that
};

/// High enough for the abutments that it covers.
std::optional<OneBar> StartBar(const BarDesign& design, const Carriers& carriers) {
    constexpr float Over = 0.3f;  // mm
    // Without a line there is no bar, and Begin leaves this row out.
    const auto line = bars::StartMargin(carriers.supports, carriers.axis, design.Mesh(Model));
    if (!line) return {};
    OneBar bar;
    bar.axis = carriers.axis;
    bar.margin = *line;
    float margin = std::numeric_limits<float>::lowest();
    for (const ml::vec3f& p : bar.margin) margin = std::max(margin, dot(p, bar.axis));
    // From the highest point of the margin line to 0.3 mm over the highest abutment: 12 + 0.3 - 5
    // gives 7.3 mm. It doesn't go below the default height, which also holds when no abutment has
    // a body, nor above 10 mm.
    bar.params.Height = std::clamp(carriers.top + Over - margin, bar.params.Height, 10.f);
    bar.topNormal = bar.axis;  // it stays when the user turns the direction
    // Needs the axis, margin line, height and normal from above, so it comes last.
    bar.top = bars::FindTop(bar);
    return bar;
}

/// `inRows`: each row of teeth gets a bar of its own, along its own abutments.
void Begin(BarDesign& design, bool inRows) {
    constexpr float Beside = 0.8f;  // mm
    for (const auto& [tooth, plan] : design.abutments) design.up += plan.direction;
    design.up = normalized(design.up);
    std::vector<std::vector<int>> rows;
    int last = 0;
    for (const int tooth : design.Restored()) {
        // Neighbours differ by 1 in their order. After 3 and 4, a tooth with 6 begins another row,
        // as 6 - 4 isn't below 2. Without `inRows` all teeth stay in the first row.
        const bool isNext = !rows.empty() && (!inRows || teeth::OrderOf(tooth) - last < 2);
        last = teeth::OrderOf(tooth);
        if (!isNext) rows.emplace_back();
        // A tooth without an abutment keeps its row together, but carries nothing.
        if (design.abutments.count(tooth)) rows.back().push_back(tooth);
    }
    std::vector<OneBar> all;
    for (const std::vector<int>& row : rows) {
        Carriers own;
        for (const int tooth : row) {
            const abutments::Plan& plan = design.abutments.at(tooth);
            own.axis += plan.direction;
            const abutments::Ring ring = abutments::Sample(plan.profile.controls.back());
            bars::Support& support = own.supports.emplace_back(bars::Support{abutments::Middle(ring), 0});
            // The support reaches from the middle to the farthest point of the margin and 0.8 mm
            // beyond: 3 mm become 3.8.
            for (const ml::vec3f& p : ring)
                support.radius = std::max(support.radius, distance(p, support.place) + Beside);
        }
        // A row without abutments has no direction that could be normalized, so it takes that of
        // the whole design.
        own.axis = inRows && !row.empty() ? normalized(own.axis) : design.up;
        // Needs a loop of its own, because heights can be measured only when the axis of the row
        // is final.
        for (const int tooth : row)
            if (xPolyData* const body = design.Mesh(BarRoles::Abutment, tooth))
                for (const ml::vec3f& p : body->Points()) own.top = std::max(own.top, dot(p, own.axis));
        if (auto bar = StartBar(design, own)) all.push_back(std::move(*bar));
    }
    // Gives the shape a direction even if no bar could be started; otherwise the first bar
    // replaces it.
    static_cast<OneBar&>(design.telescopic).axis = design.up;
    if (all.empty()) return;
    static_cast<OneBar&>(design.telescopic) = all.front();
    design.telescopic.others.assign(all.begin() + 1, all.end());
}

}  // namespace

Act<BarDesign> TelescopicBar::SetShape(const TelescopicShape& plan) {
    // Captures a copy of the shape, since the act may run after the caller's own is gone.
    return [=](BarDesign& design, Job& job) -> Status {
        design.telescopic = plan;
        design.up = plan.Up();
        return design.Mesh(BarRoles::Bar) ? MakeBody(design, job) : Status();
    };
}

// clang-format off
void TelescopicBar::AddSteps(Workflow<BarDesign>& bar) {
    // The acts are copied from the ordinary bar, whose steps have to be in the table before this
    // is called.
    const auto merge = bar.steps.at(BarWorkflow::BarModelation).ways.front().acts;
    bar.step(MarginLine, QT_TR_NOOP("Margin Line"), "TelescopicBarMarginLine")
            .makes({Model, BarRoles::Abutment, BarRoles::Room, BarRoles::Base, CrownWorkflow::ScrewAccess})
            .shows({{Model, 1}, {BarRoles::Abutment, 1}, {WaxupWorkflow::Waxup, 0.5}})
            .next(0, InsertDirection, QT_TR_NOOP("Next Step"), {MakeBody})
        .step(InsertDirection, QT_TR_NOOP("Insert Direction"), "TelescopicBarInsertDirection").makes({BarRoles::Bar})
            .shows({{Model, 1}, {BarRoles::Abutment, 1}, {BarRoles::Bar, 0.75}})
            .next(0, Shape, QT_TR_NOOP("Next Step"))
        .step(Shape, QT_TR_NOOP("Telescopic Bar"), "TelescopicBar")
            .shows({{Model, 1}, {BarRoles::Abutment, 1}, {BarRoles::Bar, 1}})
            .next(0, BarWorkflow::FreeFormModeling, QT_TR_NOOP("Finish Bar"));
    auto& shape = bar.steps.at(Shape);
    shape.ways.front().acts = merge;
    shape.makes = BarParts::GetPlaced();
    for (const Role& role : shape.makes) shape.shows[role] = 1;
}
// clang-format on

std::unique_ptr<xReconstruction> TelescopicBar::Open(std::vector<BarDesign> start, const WorkflowTable& table,
                                                     bool inRows) {
    WorkflowTable::Designs designs;
    for (BarDesign& design : start) {
        design.step = MarginLine;
        // Lays the bars within the design before it is moved into its shared pointer.
        Begin(design, inRows);
        designs.push_back(std::make_shared<BarDesign>(std::move(design)));
    }
    return Guests::Open<CrownDesign>(table, designs);
}
