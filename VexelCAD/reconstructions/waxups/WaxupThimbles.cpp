/*
 * Turns a merged wax bridge into thimbles that stay joined, and into the outer shapes of the
 * crowns above them. TakeApart splits the Merged meshes into one part per tooth; from these come
 * the necks and walls of the thimbles, the room that is cut off the finished bodies, and the
 * Shaped meshes. The plans in the design's thimbles carry parameters and directions from step to
 * step. Begin has to fill them before a thimble can be redirected, and CutThimbles has to store
 * the shapes before Open hands them to the crowns' design.
 */
#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/thimbles/BridgeParts.h"
#include "VexelCAD/library/thimbles/Preparation.h"
#include "VexelCAD/reconstructions/abutments/SameShape.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using WaxupThimbles::Thimble;
using WaxupWorkflow::Shaped;

namespace {

constexpr TAbutmentParams Usual{.Kind = TAbutmentKind::Anatomical, .FlatTop = false, .ShrinkValue = 0.8f};

// Unchecked, like the other casts here: the steps may only be given designs that were made as
// WaxupBridgeDesign.
WaxupBridgeDesign& Own(CrownDesign& design) {
    return static_cast<WaxupBridgeDesign&>(design);
}

// Without a plan the crown's own direction counts, so a bridge can be taken apart before it has
// thimbles. Parting, room and edge all ask here and so agree on the direction.
ml::vec3f DirectionOf(const CrownDesign& design, int tooth) {
    const AbutmentPlans& known = static_cast<const WaxupBridgeDesign&>(design).thimbles;
    const auto thimble = known.find(tooth);
    return thimble == known.end() ? design.DirectionOf(tooth) : thimble->second.direction;
}

// The row follows Restored(), and callers find a tooth's part by its place in that order. Whoever
// changes the order here has to change it there, too.
Result<std::vector<thimbles::BridgePart>> TakeApart(const CrownDesign& design, Job& job) {
    std::vector<thimbles::BridgeTooth> row;
    for (const int tooth : design.Restored())
        row.push_back({tooth, design.Mesh(Merged, tooth), design.Mesh(Bottom, tooth), DirectionOf(design, tooth)});
    return thimbles::PartBridge(row, design.currentArea, job);
}

xPolyDataPtr RoomOver(const CrownDesign& design, int tooth, const thimbles::BridgePart& part) {
    return thimbles::RoomOver(design.Mesh(Thimble, tooth), part, DirectionOf(design, tooth));
}

// Parts the whole bridge even for a single tooth, as parts are found by their place in the full
// row. Each of the teeth needs a plan already, or at() throws, and must be among the restored
// ones, or partOf reads past the end.
Status MakeThimbles(CrownDesign& design, const std::vector<int>& teeth, Job& job) {
    const auto parts = TakeApart(design, job);
    if (!parts) return tl::unexpected(parts.error());
    WaxupBridgeDesign& own = Own(design);
    const std::vector<int> row = design.Restored();
    const auto partOf = [&](int tooth) -> const thimbles::BridgePart& {
        return (*parts)[std::ranges::find(row, tooth) - row.begin()];
    };
    // The plan gets the neck from the current wax before the mesh is made, so Find shows the neck
    // that the thimble was built on.
    for (const int tooth : teeth) own.thimbles.at(tooth).profile.controls = {partOf(tooth).neck};
    return MakeForEach(teeth, design, Thimble, [&](int tooth) {
        const thimbles::BridgePart& part = partOf(tooth);
        const abutments::Plan& plan = own.thimbles.at(tooth);
        return thimbles::PrepareTooth(part.crown.get(), part.neck, plan.direction, plan.params,
                                      {design.Mesh(Bottom, tooth), design.BottomOf(tooth).MinimalThickness})
            .map([&](xPolyDataPtr&& made) {
                xMeshLibrary::SmoothFolds(made.get(), job);  // narrow ones have some at their edges
                return std::move(made);
            });
    });
}

}  // namespace

// Cuts the room for every crown first and judges the bridge only then, since teeth of one body
// each take something from it and a joint is weakened from both sides.
Status WaxupThimbles::CutThimbles(CrownDesign& design, Job& job) {
    auto parts = TakeApart(design, job);
    if (!parts) return tl::unexpected(parts.error());
    const std::string step = QObject::tr("Thimble").toStdString();
    const std::vector<int> row = design.Restored();
    for (std::size_t i = 0; i < row.size(); ++i) {
        constexpr double Crumb = 0.02;
        const xPolyDataPtr room = RoomOver(design, row[i], (*parts)[i]);
        const Status cut = ReworkBody(design, row[i], 2, job, [&](SolidChain& chain) {
            chain.Subtract(step, room.get()).DropSmall(step, Crumb);
        });
        if (!cut) return cut;
    }
    for (std::size_t i = 0; i < row.size(); ++i) {
        // Neighbours may share this body, so one that has come apart is reported for the first of
        // its teeth in the row.
        xPolyData* const bridge = design.Mesh(Finished, design.BodyOf(row[i]));
        if (bridge->GetNumberOfRegions() > 1)
            return OfTooth(row[i], {Failure::Kind::NoResult,
                                    QObject::tr("The bridge would fall apart. Make the wax between its teeth thicker, "
                                                "or the thimbles larger.")
                                        .toStdString()});
        for (const thimbles::Side& side : (*parts)[i].sides) {
            const double area = bridges::SectionArea(bridge, side.at, side.way);
            // Only sides that face the next tooth are measured, so a joint isn't told twice. Seen
            // from the next tooth the same joint faces backwards, the product is negative, and it
            // is skipped. The last tooth has nothing left to measure.
            if (i + 1 < row.size() &&
                dot(side.way, ml::vec3d(design.Mesh(Merged, row[i + 1])->GetPointsCenter()) - side.at) > 0 &&
                area < design.minimalArea)
                Remark(design, {row[i], row[i + 1]},
                       QObject::tr("They are joined by %1 mm² only.").arg(area, 0, 'f', 1).toStdString());
        }
        // The part's crown is moved away here, so this has to stay behind RoomOver, which still
        // needs the part.
        design.Set(Shaped, row[i], std::move((*parts)[i].crown));
    }
    return {};
}

// Compares each thimble with the finished bridge and stops at the first that differs. Places where
// the bridge may rightly differ are excused: around an open screw channel, beside the thimble's
// edge, and where a neighbour's room was cut.
Status WaxupThimbles::NeedThimbles(CrownDesign& design, Job& job) {
    constexpr float Wall = 0.1f, On = 0.01f;
    const auto parts = TakeApart(design, job);
    if (!parts) return tl::unexpected(parts.error());
    const std::vector<int> row = design.Restored();
    std::vector<xPolyDataPtr> rooms;
    // All rooms are needed before the comparison, as each tooth looks at those on both sides of
    // it.
    for (std::size_t i = 0; i < row.size(); ++i) rooms.push_back(RoomOver(design, row[i], (*parts)[i]));
    for (std::size_t i = 0; i < row.size(); ++i) {
        const AbutmentPlans& channels = Own(design).channels;
        const auto channel = channels.find(row[i]);
        const bool isOpen = channel != channels.end() && design.Mesh(ScrewAccess, row[i]);
        // Crowns beside it may have taken a little of its shoulder.
        const auto isTaken = [&](const ml::vec3f& p) {
            // Steps over the tooth itself: for i = 2 it visits 1 and 3, for i = 0 only 1, and for
            // a row of one tooth nothing.
            for (std::size_t beside = i == 0 ? 1 : i - 1; beside < std::min(row.size(), i + 2); beside += 2)
                if (const auto tree = rooms[beside]->polygon_tree();
                    tree->closest(p, On * On) || tree->hits({ml::vec3d(p), {0.3, 0.5, 0.8}}).size() % 2)
                    return true;
            return false;
        };
        // Wax that was cut back runs out beside the edge.
        xPolyData* const bridge = design.Mesh(Finished, design.BodyOf(row[i]));
        const std::vector<ml::vec3f> edge = crowns::BorderOf(design.Mesh(Thimble, row[i]));
        const auto isBeside = [&](const ml::vec3f& p) {
            constexpr float Near = 0.4f;
            // Both must hold: the bridge's surface is within 0.1 of the point, and the edge within
            // 0.4. The search in the tree comes first, as the edge is gone through point by point.
            return bridge->polygon_tree()->closest(p, Wall * Wall) &&
                   std::ranges::any_of(edge, [&](const ml::vec3f& q) { return distance(p, q) < Near; });
        };
        const Status same = NeedSameShape(row[i], design.Mesh(Thimble, row[i]), bridge, [&](const auto& p) {
            // The channel may be read only behind isOpen, which includes that one was found.
            return (isOpen && abutments::DistanceToChannel(channel->second.seat, channel->second.channel, p) < Wall) ||
                   isBeside(p) || isTaken(p);
        });
        if (!same) return same;
    }
    return {};
}

namespace {

/// On the thimbles all teeth get crowns, also pontics.
std::shared_ptr<WaxupBridgeDesign> BeginCrowns(const WaxupBridgeDesign& host) {
    // Starts the design of the crowns from the bridge's: thimbles stand in as preparations, their
    // edges as margins, and the parted wax as finished shapes.
    const auto crowns = std::make_shared<WaxupBridgeDesign>();
    crowns->jaw = host.jaw;
    crowns->material = host.material;
    crowns->preservation = 1;  // they have their shapes already
    // Flush with their thimbles. Just above the shoulder a thicker wall would stand over the edge.
    crowns->bottoms[0] = {.HorizontalOffset = 0.01f, .AngledLength = 0.01f, .MinimalThickness = 0.3f};
    // The finished bridges are merged into the jaw, so the crowns' model shows what surrounds
    // them. Teeth without a body of their own under Finished add nothing.
    std::vector<xPolyData*> jaw{host.Mesh(Roles::Model)};
    for (const int tooth : host.Restored()) {
        crowns->teeth[tooth];
        if (xPolyData* const bridge = host.Mesh(Finished, tooth)) jaw.push_back(bridge);
        const MeshPtr thimble = host.Shared(Thimble, tooth);
        crowns->meshes[{Prepared, tooth}] = thimble;
        crowns->meshes[{Shaped, tooth}] = host.Shared(Shaped, tooth);
        crowns->margins[tooth] = host.ThimbleEdge(tooth);
        const auto channel = host.channels.find(tooth);
        // A crown gets a way to the screw only if that is switched on and the tooth has both a
        // plan and a mesh for it. The tolerance is set on the inserted copy, so the bridge's
        // channel keeps its own width.
        if (!host.opensCrowns || channel == host.channels.end() || !host.Mesh(ScrewAccess, tooth)) continue;
        crowns->channels.insert(*channel).first->second.channel.ExtendToleranceOffset = host.crownTolerance;
        crowns->meshes[{ScrewAccess, tooth}] = host.Shared(ScrewAccess, tooth);
    }
    xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::MergePolys(jaw, whole.get(), true, false);
    crowns->Set(Roles::Model, 0, std::move(whole));
    if (const MeshPtr other = host.Shared(Antagonist)) crowns->meshes[{Antagonist, 0}] = other;
    return crowns;
}

}  // namespace

std::unique_ptr<xReconstruction> WaxupThimbles::Open(const WorkflowTable::Designs& hosts) {
    WorkflowTable::Designs start;
    for (const auto& host : hosts) start.push_back(BeginCrowns(static_cast<const WaxupBridgeDesign&>(*host)));
    return WaxupAbutments::OpenCrowns(start);
}

xMarginLine WaxupBridgeDesign::ThimbleEdge(int tooth) const {
    xPolyData* const thimble = Mesh(Thimble, tooth);
    if (!thimble) return {};
    xMarginLine edge{.tooth = tooth, .points = crowns::BorderOf(thimble)};
    // The leading colons pick this file's function, which knows the thimble's direction. Without
    // them the member of the same name would be called, which gives the crown's.
    edge.direction = ::DirectionOf(*this, tooth);
    return edge;
}

Act<CrownDesign> WaxupThimbles::Shape(const TAbutmentParams& params, std::optional<int> tooth) {
    return [=](CrownDesign& design, Job& job) -> Status {
        std::vector<int> teeth = design.Restored();
        if (tooth) std::erase_if(teeth, [&](int one) { return one != *tooth; });
        for (const int one : teeth) {
            // Has to be read before the plan is looked up with [], which creates a missing one.
            // After that DirectionOf would find the new plan and return its unset direction
            // instead of the crown's.
            const ml::vec3f direction = DirectionOf(design, one);
            abutments::Plan& plan = Own(design).thimbles[one];
            plan.params = params;
            plan.direction = direction;
        }
        // A tooth that this design doesn't restore leaves the list empty, and that is a success
        // with nothing done.
        return teeth.empty() ? Status() : MakeThimbles(design, teeth, job);
    };
}

Status WaxupThimbles::Begin(CrownDesign& design, Job& job) {
    // Without the old plans each thimble starts from its crown's direction again, not from one the
    // user chose.
    Own(design).thimbles.clear();
    return Shape(Usual)(design, job);
}

// Replaces the Merged meshes from which TakeApart works, so it has to run before the thimbles are
// made. Teeth without a ShrinkBase keep theirs.
Status WaxupThimbles::TakeShrunk(CrownDesign& design, Job& job) {
    constexpr float Room = 0.6f;  // mm, for a crown over the wall of its thimble
    std::vector<int> teeth = design.Restored();
    std::erase_if(teeth, [&](int tooth) { return !design.Mesh(ShrinkBase, tooth); });
    return MakeForEach(teeth, design, Merged, [&](int tooth) {
        return crowns::CutBack(design.Mesh(ShrinkBase, tooth), design.Mesh(Bottom, tooth), design.DirectionOf(tooth),
                               design.BottomOf(tooth).MinimalThickness + Room, design.ShrinkOf(tooth),
                               design.AreasOf(tooth), job)
            .map([](crowns::CutBackCrown&& cut) { return std::move(cut.outside); });
    });
}

Act<CrownDesign> WaxupThimbles::Redirect(int tooth, const ml::vec3f& direction) {
    return [=](CrownDesign& design, Job& job) -> Status {
        const auto plan = Own(design).thimbles.find(tooth);
        // Without a thimble there is nothing to turn, which isn't an error. Otherwise the
        // direction is brought to length 1 and only this tooth's mesh is made anew.
        if (plan == Own(design).thimbles.end()) return {};
        plan->second.direction = ml::normalized(direction);
        return MakeThimbles(design, {tooth}, job);
    };
}

std::optional<abutments::Plan> WaxupThimbles::Find(const xReconstruction& workflow, int tooth) {
    for (const auto& design : workflow.Take()) {
        const AbutmentPlans& known = static_cast<const WaxupBridgeDesign&>(*design).thimbles;
        if (const auto plan = known.find(tooth); plan != known.end()) return plan->second;
    }
    return {};
}

Act<CrownDesign> WaxupThimbles::OpenCrowns(bool open, float tolerance) {
    // Only keeps the choice. BeginCrowns reads it when the crowns' design is set up.
    return [=](CrownDesign& design, Job&) -> Status {
        Own(design).opensCrowns = open;
        Own(design).crownTolerance = tolerance;
        return {};
    };
}

std::pair<bool, float> WaxupThimbles::AreCrownsOpen(const xReconstruction& workflow) {
    // Holds the designs while one is read through a reference. There has to be at least one, and
    // the first speaks for all.
    const auto designs = workflow.Take();
    const auto& design = static_cast<const WaxupBridgeDesign&>(*designs.front());
    return {design.opensCrowns, design.crownTolerance};
}
