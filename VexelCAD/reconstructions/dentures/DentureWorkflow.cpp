/*
 * Builds dentures step by step from jaw scans, from scans of worn dentures or from imported ones,
 * with a table of steps for each of the three. An outline is proposed on the scan, a plate is made
 * within it, gum grows from the plate around the teeth, and the result is finished as a base with
 * pockets or split into parts. The acts hand meshes on through the parts of the design: Plate
 * becomes Base, and Base becomes Finished or caps, pockets, top and bottom. Changing teeth later
 * keeps their former meshes as Before, and while there are such parts the gum follows the teeth
 * instead of growing anew. Copies and imports have no Plate and begin with a Base.
 */
#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"

#include <functional>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/crowns/xCrownRootDeformation.h"
#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/DropLoops.h"
#include "VexelCAD/library/dentures/BeyondScan.h"
#include "VexelCAD/library/dentures/ClosePockets.h"
#include "VexelCAD/library/dentures/FollowTeeth.h"
#include "VexelCAD/library/dentures/ScanHoles.h"
#include "VexelCAD/library/dentures/SplitDenture.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/teeth/OwnTeeth.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/dentures/DentureFiles.h"
#include "VexelCAD/reconstructions/dentures/DentureGuide.h"
#include "VexelCAD/reconstructions/dentures/ImportedDenture.h"
#include "VexelCAD/reconstructions/dentures/TeethConnectors.h"
#include "VexelCAD/reconstructions/engine/TreeGroups.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"

using namespace DentureWorkflow;
using MockupWorkflow::SetUp;
using SetupWorkflow::Body, SetupWorkflow::Gum, SetupWorkflow::OtherJaw, SetupWorkflow::Planned;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

// A tooth without a neck line is left out. The bodies are plain pointers to meshes of the design,
// so the result mustn't outlive them.
std::vector<dentures::Tooth> TeethOf(const DentureDesign& design) {
    std::vector<dentures::Tooth> teeth;
    for (SetupWorkflow::NeckLine& line : SetupWorkflow::FindNeckLines(design))
        teeth.push_back({line.tooth, design.Mesh(Body, line.tooth), std::move(line.points),
                         TeethLibraryWorkflow::DirectionOf(design, line.tooth)});
    return teeth;
}

/// What gum and teeth are to keep off, also beside the scan.
Result<MeshPtr> GroundOf(const DentureDesign& design, std::span<const dentures::Tooth> teeth, Job& job) {
    // ContinueJaw gives a null mesh where the blockout surface needs no addition, and then that
    // surface itself is the ground. Callers keep the returned pointer for as long as they use the
    // raw mesh in it.
    const MeshPtr jaw = design.Shared(Roles::BlockoutSurface);
    return dentures::ContinueJaw(jaw.get(), design.Mesh(Roles::Model), design.up, teeth, job)
        .map([&](xPolyDataPtr&& whole) { return whole ? MeshPtr(std::move(whole)) : jaw; });
}

/// Beneath them the jaw is as the program has closed it: a base may press on the true one.
Status AskAboutHoles(DentureDesign& design) {
    // Counts just the holes inside design.border, so the border has to be set before this is
    // called. Holes beside the base don't matter, and without one inside nobody is asked.
    const auto holes = dentures::HolesWithin(dentures::FindHoles(design.Mesh(Roles::Model)), design.border, design.up);
    if (holes.empty()) return {};
    const double widest = dentures::WidthOf(std::ranges::max(holes, {}, dentures::WidthOf));
    return design.Confirm(
        QObject::tr("The scan has holes where the base is to lie: %1, up to %2 mm wide. The jaw isn't "
                    "known there, and the base may press on it. Make it all the same?")
            .arg(holes.size())
            .arg(widest, 0, 'f', 1)
            .toStdString());
}

/// Gum behind the last teeth, which may stand as high, isn't part of their row.
void KeepTeeth(std::vector<ml::vec3d>& arch, const ml::vec3d& up) {
    // A point at the end goes if another one within 10 mm stands more than 2.5 mm higher. With the
    // end at height 4 and a neighbour at 7 the difference is 3, and it is dropped; with the
    // neighbour at 6 it stays. At least 12 points are left, so a flat or odd arch can't vanish.
    constexpr double Near = 10, Lower = 2.5;
    constexpr std::size_t Fewest = 12;
    for (int end = 0; end < 2; ++end) {
        const auto isGum = [&] {
            const ml::vec3d& last = arch.back();
            return std::ranges::any_of(
                arch, [&](const ml::vec3d& p) { return distance(p, last) < Near && dot(p - last, up) > Lower; });
        };
        while (arch.size() > Fewest && isGum()) arch.pop_back();
        // The second pass works on the other end, and its own reversal brings back the first
        // order.
        std::ranges::reverse(arch);
    }
}

// Finds an arch, lets ProposeOutline draw around it on the blockout surface, and leads points that
// come too near the scan's border back towards the arch. Points are appended to design.contour, so
// callers make sure that it is empty. `onTeeth` tells that the scan shows teeth, which matters
// when the arch has to be read from it.
Status Propose(DentureDesign& design, OutlineNeeds needs, Job& job, bool onTeeth = false) {
    needs.Up = design.up;
    for (const int tooth : MockupWorkflow::TeethOf(design))
        needs.Arch.emplace_back(design.Mesh(Body, tooth)->GetPointsCenter());
    // Between teeth that stand far apart only the jaw tells the way.
    constexpr double Apart = 25;
    const auto isFar = [](const ml::vec3d& a, const ml::vec3d& b) { return distance(a, b) > Apart; };
    // One gap of more than 25 mm between neighbours is enough to replace the whole arch by the
    // ridge of the scan. If no ridge is found either, the arch of the teeth stays, even an empty
    // one.
    if (needs.Arch.empty() || std::ranges::adjacent_find(needs.Arch, isFar) != needs.Arch.end())
        if (auto ridge = FindArch(design.Mesh(Roles::Model), design.up); !ridge.empty()) {
            if (onTeeth) KeepTeeth(ridge, design.up);
            needs.Arch = std::move(ridge);
        }
    // However near the outline is, it runs around the last teeth.
    const double beyond = OutlineNeeds().Around - needs.Around;
    // Both ends are lengthened along the direction of their last two points by what the outline is
    // narrower than usual. If Around is 2 mm below its default, each end moves out by 2 mm. With
    // fewer than two points there is no direction to follow.
    if (auto& arch = needs.Arch; beyond > 0 && arch.size() > 1) {
        const ml::vec3d first = arch[0] + normalized(arch[0] - arch[1]) * beyond;
        arch.push_back(arch.back() + normalized(arch.back() - arch[arch.size() - 2]) * beyond);
        arch.insert(arch.begin(), first);
    }
    // The edge is taken from the scan itself and not from the blockout surface. A closed scan has
    // none; then the rim stays empty and no point is led inwards below.
    const xPolyDataPtr rim = MakePolyData();
    xMeshLibrary::BoundaryEdges(design.Mesh(Roles::Model), rim.get());
    if (rim->HasPointsLines()) xMeshLibrary::ExtractLongestCurve(rim.get(), false);  // the others are holes
    for (const ml::vec3f& p : rim->Points()) needs.Rim.emplace_back(p);
    // The scan itself may have holes, or let one see through between teeth: an outline on it would end there.
    const auto outline = ProposeOutline(design.Mesh(Roles::BlockoutSurface), needs, job);
    // Asked before the empty outline, as a cancelled search may have none either and mustn't pass
    // for a finished one.
    if (job.IsCancelled()) return Cancelled();
    // Not an error here: the contour stays empty, and the caller decides what that means.
    if (!outline) return {};
    // Beside the scan's border a base would lie half in the air. The last teeth may stand there, too.
    constexpr float Beside = 2.5f, Inside = 7;
    constexpr double Step = 0.5, Rise = 1.5;
    const ml::rtree::points border(rim->Points());
    // Points of the arch at least 7 mm from the border, towards which the outline can be led.
    // Teeth nearer to it would draw the outline along the border instead of away from it.
    std::vector<ml::vec3d> inner;
    std::ranges::copy_if(needs.Arch, std::back_inserter(inner),
                         [&](const ml::vec3d& p) { return border.closest(ml::vec3f(p), Inside * Inside).id < 0; });
    // On a small scan no point may be that far inside, and then the whole arch has to do.
    if (inner.empty()) inner = needs.Arch;
    const auto ground = design.Mesh(Roles::BlockoutSurface)->polygon_tree();
    for (ml::vec3d p : *outline) {
        // Goes on until the point is more than 2.5 mm from the border. At most 20 steps of 0.5 mm,
        // so 10 mm, are made, which also ends the loop where the point would go to and fro.
        for (int i = 0; i < 20 && border.closest(ml::vec3f(p), Beside * Beside).id >= 0; ++i) {
            const auto tooth = std::ranges::min_element(inner, {}, [&](auto& one) { return distance(one, p); });
            // Without its part along the up direction, which has to be a unit vector, the step
            // goes sideways only; the ray below gives the height.
            const ml::vec3d way = *tooth - p, flat = way - needs.Up * dot(way, needs.Up);
            // Less than one step is left to the arch, and another would lead past it.
            if (length(flat) < Step) break;
            // From above: the nearest place may be on the side of the base that the scan stands on.
            const ml::vec3d next = p + normalized(flat) * Step;
            // Looks from 1.5 mm above the new place to 1.5 mm below it. Where the surface is
            // steeper than that, the nearest point of it is taken.
            const auto hit = ground->first_hit({next + needs.Up * Rise, -needs.Up}, 0, 2 * Rise);
            p = ml::vec3d(hit ? ml::vec3f(hit.point) : ground->closest(ml::vec3f(next)).point);
        }
        design.contour.push_back(ground->closest(ml::vec3f(p)).point);
    }
    DropLoops(design.contour, needs.Up);  // where it was led back from a torn border
    return {};
}

}  // namespace

// Unlike ProposeContour this replaces a contour that is already there, but only in the given jaw.
// Here an empty proposal is a failure, since the user has asked for this very height.
Act<DentureDesign> DentureWorkflow::ProposeContourAt(int jaw, float height, int smoothness) {
    return [=](DentureDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        design.contour.clear();
        const Status done = Propose(design, OutlineNeeds::At(height, smoothness), job, !design.teeth.empty());
        return !done || !design.contour.empty()
                   ? done
                   : Fail(Failure::Kind::NoResult, Tr("No border fits there. Choose another height."));
    };
}

// A contour that is there already is kept, so that going through the step again doesn't undo what
// the user has drawn. Where none is found this still succeeds, with an empty contour.
Status DentureWorkflow::ProposeContour(DentureDesign& design, Job& job) {
    return design.contour.empty() ? Propose(design, {}, job) : Status();
}

// As ProposeContour, for scans that show teeth: if the arch comes from the scan, its ends are
// cleared of gum by KeepTeeth.
Status DentureWorkflow::ProposeOnTeeth(DentureDesign& design, Job& job) {
    return design.contour.empty() ? Propose(design, {}, job, true) : Status();
}

Act<DentureDesign> DentureWorkflow::KeepContour(int jaw, std::vector<ml::vec3f> contour) {
    return [=](DentureDesign& design, Job&) -> Status {
        if (design.jaw == jaw) design.contour = contour;
        return {};
    };
}

// Stands before the acts that need a plate. Copies and imports never have one; for them and for
// the last steps NeedDenture asks for Base instead.
Status DentureWorkflow::NeedBase(DentureDesign& design, Job&) {
    return design.Mesh(Plate) ? Status() : Fail(Failure::Kind::BadInput, Tr("Denture bases have to be defined first."));
}

namespace {

bool HasBridge(const DentureDesign& design) {
    return design.Mesh(MockupWorkflow::Merged);
}

/// Teeth as they stood when their gum was made, while the user changes them.
constexpr Role Before{"ReplaceCrownIds", TCADObjectType::Crown, "Tooth"};

// The parts under Before are the only sign of a change in progress. RememberTeeth sets them and
// LetGumFollow removes them; the conditions in the tables and AttachGingiva rely on it.
bool AreTeethChanged(const DentureDesign& design) {
    return std::ranges::any_of(design.meshes, [](const auto& one) { return one.first.first == Before; });
}

// Before and Body share a mesh after this, which is why the tables have CopyParts follow for Body.
// The loop runs over a copy of the map, as it adds to the map itself.
Status RememberTeeth(DentureDesign& design, Job& job) {
    for (const auto& [part, mesh] : std::map(design.meshes))
        if (part.first == Body) design.meshes[{Before, part.second}] = mesh;
    return SetupWorkflow::RememberNecks(design, job);
}

/// Only moved, since its gum was made.
bool IsSameTooth(const DentureDesign& design, int tooth) {
    // False for a tooth that is new, removed or has got another shape. TurnedWith needs a true
    // answer, since it compares both meshes point by point.
    return design.Mesh(Before, tooth) && design.Mesh(Body, tooth) && !SetupWorkflow::IsReplaced(design, Before, tooth);
}

/// As the tooth has turned.
ml::vec3d TurnedWith(std::span<const ml::vec3f> before, std::span<const ml::vec3f> now, const ml::vec3d& way) {
    // Three points of the mesh span a frame before and after the move; the direction is measured
    // in the first frame and rebuilt in the second. Both meshes need the same points in the same
    // order, and not all on one line. If the tooth has turned by 90 degrees from x to y, the way
    // (1, 0, 0) becomes (0, 1, 0). Shifts have no effect, because the frames consist of
    // differences.
    const std::size_t a = 0;
    const auto farthest = [&](auto&& away) {
        std::size_t best = 0;
        for (std::size_t i = 1; i < before.size(); ++i)
            if (away(before[i]) > away(before[best])) best = i;
        return best;
    };
    // The point farthest from the first gives a long first axis, so that rounding in single
    // coordinates hardly turns it.
    const std::size_t b = farthest([&](const ml::vec3f& p) { return double(distance(p, before[a])); });
    const ml::vec3d line = normalized(ml::vec3d(before[b] - before[a]));
    // The length of the cross product with a unit vector is the distance from that line. The
    // farthest point keeps the plane of the frame well defined.
    const std::size_t c = farthest([&](const ml::vec3f& p) { return length(cross(ml::vec3d(p - before[a]), line)); });
    const auto frame = [=](std::span<const ml::vec3f> points) {
        const ml::vec3d x = normalized(ml::vec3d(points[b] - points[a])),
                        z = normalized(cross(x, ml::vec3d(points[c] - points[a])));
        // Since z and x are at right angles and of length 1, their cross product is too, and no
        // further normalizing is needed.
        return std::array{x, cross(z, x), z};
    };
    const auto from = frame(before), to = frame(now);
    // The dot products are the coordinates in the old frame, used here as weights of the new axes.
    return to[0] * dot(way, from[0]) + to[1] * dot(way, from[1]) + to[2] * dot(way, from[2]);
}

/// Moved teeth keep their ways out of the gum; new ones get their own.
Status TurnDirections(DentureDesign& design, Job& job) {
    // Has to come first: the loop below reads both meshes of each tooth that is left, and
    // FindDirections then finds the new teeth without a direction.
    std::erase_if(design.directions, [&](const ToothMarker& own) { return !IsSameTooth(design, own.tooth); });
    for (ToothMarker& own : design.directions)
        own.place = ml::vec3f(TurnedWith(design.Mesh(Before, own.tooth)->Points(),
                                         design.Mesh(Body, own.tooth)->Points(), ml::vec3d(own.place)));
    return TeethConnectors::FindDirections(design, job);
}

/// What was sculpted stays. Gum grows only around teeth that are new, or have another shape.
Status LetGumFollow(DentureDesign& design, std::vector<dentures::Tooth> teeth, xPolyData* ground, Job& job) {
    // Splits the teeth in two: those that merely moved take their gum along in FollowTeeth, and
    // the others get new gum by AddGum. Base, Before and the former necks change only after all of
    // that has worked, so that a failure leaves the change open and it can be applied again.
    std::vector<dentures::MovedTooth> moved;
    std::erase_if(teeth, [&](const dentures::Tooth& tooth) {
        if (!IsSameTooth(design, tooth.number)) return false;
        moved.push_back({design.Mesh(Before, tooth.number), tooth.body});
        // Taken out of `teeth`, so that what remains there is what needs new gum.
        return true;
    });
    xPolyDataPtr gum = MakePolyData();
    // FollowTeeth works on the mesh that it gets. Other parts may share the present base, as
    // PartDenture does for Finished, so a copy is moved.
    gum->DeepCopy(design.Mesh(Base));
    dentures::FollowTeeth(*gum, ground, moved, design.GingivaThickness);
    if (!teeth.empty()) {
        auto grown = dentures::AddGum(gum.get(), ground, teeth, design, job);
        if (!grown) return tl::unexpected(grown.error());
        gum = std::move(*grown);
    }
    design.Set(Base, 0, std::move(gum));
    // Ends the change, as AreTeethChanged looks for these parts. `moved` points to their meshes,
    // so they may go only after the last use of it.
    std::erase_if(design.meshes, [](const auto& one) { return one.first.first == Before; });
    design.formerNecks.clear();
    return {};
}

}  // namespace

// Takes one of three ways: without teeth the plate itself becomes the base, after a change of
// teeth the present base follows them, and otherwise gum is grown on the plate from the start. The
// last way replaces a former base together with what was sculpted on it.
Status DentureWorkflow::AttachGingiva(DentureDesign& design, Job& job) {
    if (const Status base = NeedBase(design, job); !base) return base;
    const auto teeth = TeethOf(design);
    // The comma operator does the assignment first and then returns an empty status. Plate and
    // Base share one mesh afterwards.
    if (teeth.empty()) return design.meshes[{Base, 0}] = design.Shared(Plate), Status();
    const auto ground = GroundOf(design, teeth, job);
    if (!ground) return tl::unexpected(ground.error());
    // Without a base there is nothing that could follow, and the gum is grown anew even though
    // teeth were changed.
    if (AreTeethChanged(design) && design.Mesh(Base)) return LetGumFollow(design, teeth, ground->get(), job);
    return dentures::AddGum(design.Mesh(Plate), ground->get(), teeth, design, job).map([&](xPolyDataPtr&& whole) {
        design.Set(Base, 0, std::move(whole));
    });
}

namespace {

/// Of a denture that began as a whole one.
Status ApplyChanges(DentureDesign& design, Job& job) {
    // The counterpart of AttachGingiva for tables without a plate: gum can't be grown from the
    // start there, so the present base is always the one that follows.
    const auto teeth = TeethOf(design);
    const auto ground = GroundOf(design, teeth, job);
    return ground ? LetGumFollow(design, teeth, ground->get(), job) : tl::unexpected(ground.error());
}

/// The teeth as they come into the base: those of a bridge in one piece.
struct TeethSet {
    // If there are pieces, the bodies in `teeth` point into them, and both have to be kept
    // together. Without pieces the bodies belong to the design.
    std::vector<dentures::Tooth> teeth;
    std::vector<xPolyDataPtr> pieces;
};
// A piece goes by the number of its first tooth, and so do its margin and its finished mesh. It
// has no neck points. Only if there are no pieces are the teeth taken one by one.
TeethSet SetOf(const DentureDesign& design) {
    TeethSet set;
    for (TeethConnectors::Piece& piece : TeethConnectors::PiecesOf(design)) {
        // A bridge comes off as one: the way that one of its teeth was given last counts.
        const auto& ways = design.directions;
        // Searched from the end, because the last entry for one of its teeth is wanted. If none
        // has a direction, the piece goes along the up direction of the jaw.
        const auto last = std::find_if(ways.rbegin(), ways.rend(), [&](const ToothMarker& way) {
            return std::ranges::count(piece.teeth, way.tooth) > 0;
        });
        set.teeth.push_back(
            {piece.teeth.front(), piece.body.get(), {}, last == ways.rend() ? design.up : ml::vec3d(last->place)});
        // Moving the owning pointer doesn't move the mesh, so the raw pointer taken above stays
        // valid.
        set.pieces.push_back(std::move(piece.body));
    }
    if (set.teeth.empty()) set.teeth = TeethOf(design);
    return set;
}

// Stored flat, one marker for each point with the number of its tooth. The points of a tooth stay
// together and in the order of its line.
void KeepMargins(DentureDesign& design, const std::map<int, dentures::Curve>& lines) {
    design.capMargins.clear();
    for (const auto& [tooth, line] : lines)
        for (const ml::vec3f& p : line) design.capMargins.push_back({tooth, p});
}

Status NeedDenture(DentureDesign& design, Job&) {
    return design.Mesh(Base) ? Status() : Fail(Failure::Kind::BadInput, Tr("Denture bases have to be defined first."));
}

}  // namespace

// Measures from the points of the teeth to the surface of the jaw and stops at the first that is
// near enough. The search takes a squared radius.
static bool ComeNear(std::span<const dentures::Tooth> teeth, xPolyData& jaw, float distance) {
    const auto tree = jaw.polygon_tree();
    return std::ranges::any_of(teeth, [&](const dentures::Tooth& tooth) {
        return std::ranges::any_of(tooth.body->Points(),
                                   [&](const ml::vec3f& p) { return bool(tree->closest(p, distance * distance)); });
    });
}

/// The shape that the denture gets in the end, while its bought teeth are still whole.
static Status KeepAnatomy(DentureDesign& design, Job& job) {
    // With the flag off FinalizeDenture doesn't come back here, so this goes just one level deep.
    // It is called only while the flag is on, so setting it to true afterwards restores it, after
    // a failure too.
    design.ToothReductionCoping = false;
    const Status made = DentureWorkflow::FinalizeDenture(design, job);
    design.ToothReductionCoping = true;
    if (made) design.meshes[{DentureGuide::Anatomy, 0}] = design.Shared(Finished);
    return made;
}

// Finds the margin of each tooth on the sculpted base, has dentures::Finish fit the base to teeth,
// ground and tool, and stores it as Finished. With ToothReductionCoping the teeth are stored as
// well, shortened where needed, and with heels to cover the whole shape is kept as Anatomy first.
Status DentureWorkflow::FinalizeDenture(DentureDesign& design, Job& job) {
    // A copy of the settings alone, so that dropping the heel offset for this run doesn't change
    // what the user has set.
    TDentureParams shape = design;
    // The offset protects the heels of ready-made teeth; without such teeth there is nothing to
    // protect.
    if (shape.ToothHeelsOffset > 0 && !DentureFiles::HasBoughtTeeth(design)) shape.ToothHeelsOffset = 0;
    const bool coversHeels = shape.ToothReductionCoping && shape.ToothHeelsOffset > 0;
    // Has to run before the rest, since it writes to Finished too, and the base with pockets has
    // to be what stays there.
    if (coversHeels)
        if (Status kept = KeepAnatomy(design, job); !kept) return kept;
    const TeethSet set = SetOf(design);
    std::map<int, dentures::Curve> margins;
    for (const dentures::Tooth& tooth : set.teeth) {
        auto margin = dentures::FindCapMargin(design.Mesh(Base), tooth);
        if (!margin) return tl::unexpected(margin.error());
        margins[tooth.number] = std::move(*margin);
    }
    // Without a value the base isn't fitted to a tool. A tool that isn't flat has roundness 1, and
    // one that is flat to 100 percent has 0.
    std::optional<xMillingTool> tool;
    if (design.anticipatesMilling)
        tool = {.Diameter = design.toolDiameter, .Roundness = design.flatTool ? 1 - design.flatPercentage / 100 : 1};
    const auto ground = GroundOf(design, set.teeth, job);
    if (!ground) return tl::unexpected(ground.error());
    auto made = dentures::Finish(design.Mesh(Base), ground->get(), set.teeth, shape, tool, job);
    if (!made) return tl::unexpected(made.error());
    design.Set(Finished, 0, std::move(made->base));
    // Cleared in each run, so that a remark on former settings or teeth doesn't stay.
    design.remarks.clear();
    // Around a tooth the base gives way by both offsets together. With 0.5 for the heels and 0.1
    // for the teeth, a tooth point within 0.6 of the ground brings the remark.
    if (coversHeels && ground->get() && ComeNear(set.teeth, **ground, shape.ToothHeelsOffset + shape.TeethOffset))
        design.remarks = QObject::tr(
            "The base reaches into the jaw where it protects the heels of bought teeth. Mill its "
            "inside to the shape of the denture model once they are glued in.");
    // The base alone is wanted then, with the teeth as part of it, so neither margins nor separate
    // teeth are stored.
    if (!design.ToothReductionCoping) return {};
    KeepMargins(design, margins);
    for (const dentures::Tooth& tooth : set.teeth) {
        // Finish returns just the teeth that it had to shorten. The others are copied, so that
        // each tooth of the set has a part of its own in the result.
        const auto shortened = made->teeth.find(tooth.number);
        xPolyDataPtr body = shortened == made->teeth.end() ? MakePolyData() : std::move(shortened->second);
        if (shortened == made->teeth.end()) body->DeepCopy(tooth.body);
        design.Set(DentureWorkflow::Tooth, tooth.number, std::move(body));
    }
    return {};
}

namespace {

/// Where the base ends on the jaw.
dentures::Curve BorderOf(const DentureDesign& design) {
    // MakeBase leaves the path of the user here. Copies and imports have none, and for them the
    // longest edge of the underside of the base is taken; shorter ones belong to holes.
    if (!design.border.empty()) return design.border;
    const xPolyDataPtr edge = MakePolyData();
    xMeshLibrary::BoundaryEdges(dentures::TakeBottom(design.Mesh(Base), design.up).get(), edge.get());
    if (edge->HasPointsLines()) xMeshLibrary::ExtractLongestCurve(edge.get(), false);
    const auto points = edge->Points();
    return {points.begin(), points.end()};
}

/// Where teeth touch they would become one cap.
void KeepApart(TeethSet& set) {
    // PartTeeth changes the meshes that it gets, so it works on copies and the teeth of the design
    // stay as they are. The number and direction of each tooth go with it.
    std::vector<xPolyDataPtr> own;
    std::vector<teeth::PlacedMesh> row;
    for (dentures::Tooth& tooth : set.teeth) {
        own.push_back(MakePolyData());
        own.back()->DeepCopy(tooth.body);
        tooth.body = own.back().get();
        row.push_back({tooth.number, tooth.body, tooth.up});
    }
    teeth::PartTeeth(row);
    // The former pieces may be released only now, after their meshes were copied. From here on the
    // set owns what its teeth point to.
    set.pieces = std::move(own);
}

// Splits the base twice: around the whole teeth for CapsWhole and PocketsWhole, and around teeth
// shortened to keep off the ground for the parts that are shown. If no tooth had to be shortened,
// the first result serves for both. Nothing is stored before both splits have worked.
Status PartDenture(DentureDesign& design, Job& job) {
    TeethSet set = SetOf(design);
    // Teeth of a bridge are meant to share one cap, so only single teeth are parted.
    if (!HasBridge(design)) KeepApart(set);
    const dentures::Curve border = BorderOf(design);
    xPolyData *const base = design.Mesh(Base), *const jaw = design.Mesh(Roles::BlockoutSurface);
    auto whole = dentures::Split(base, jaw, set.teeth, border, job);
    if (!whole) return tl::unexpected(whole.error());
    const auto ground = GroundOf(design, set.teeth, job);
    if (!ground) return tl::unexpected(ground.error());
    const auto shortened = dentures::ShortenTeeth(set.teeth, ground->get(), design, job);
    if (!shortened) return tl::unexpected(shortened.error());
    // The bodies now point into `shortened`, which has to live until the second split is done.
    for (dentures::Tooth& tooth : set.teeth)
        if (const auto own = shortened->find(tooth.number); own != shortened->end()) tooth.body = own->second.get();
    // The empty parts are only a placeholder without an error; the first result takes their place
    // below.
    auto parts = shortened->empty() ? Result<dentures::Parts>(dentures::Parts())
                                    : dentures::Split(base, jaw, set.teeth, border, job);
    if (!parts) return tl::unexpected(parts.error());
    // Moves out just caps and pockets. Top, bottom and margins stay in `whole`, from where they
    // are taken over if there is no second split.
    design.Set(CapsWhole, 0, std::move(whole->caps));
    design.Set(PocketsWhole, 0, std::move(whole->pockets));
    if (shortened->empty()) {
        parts = std::move(whole);
        design.meshes[{Caps, 0}] = design.Shared(CapsWhole);
        design.meshes[{Pockets, 0}] = design.Shared(PocketsWhole);
    } else {
        design.Set(Caps, 0, std::move(parts->caps));
        design.Set(Pockets, 0, std::move(parts->pockets));
    }
    design.Set(Top, 0, std::move(parts->top));
    design.Set(Bottom, 0, std::move(parts->bottom));
    // Nothing is cut off the base itself on this way, so the sculpted base stands as the finished
    // one.
    design.meshes[{Finished, 0}] = design.Shared(Base);
    design.topMargin = std::move(parts->topMargin);
    KeepMargins(design, parts->capMargins);
    return {};
}

/// The teeth of a denture, and its base with a smooth ridge where they were.
Status TakeCopy(DentureDesign& design, Job& job) {
    // Teeth and base both come from this one scan, and the underside of the base later stands for
    // the jaw, so no side may be missing.
    if (!xMeshLibrary::IsMeshClosed(design.Mesh(Roles::Model)))
        return Fail(Failure::Kind::BadInput,
                    Tr("The scan of the denture has to show it from all sides, without holes."));
    if (const Status taken = SetupWorkflow::TakeOwnTeeth(design, job); !taken) return taken;
    // Filled in a copy: Gum keeps the openings where the teeth were taken out, while Base has to
    // be solid.
    xPolyDataPtr base = MakePolyData();
    base->DeepCopy(design.Mesh(Gum));
    constexpr float Edge = 0.5f;
    if (const Status closed = xMeshLibrary::FillAllHoles(base.get(), {.edgeLength = Edge, .taut = true}, job); !closed)
        return closed;
    design.Set(Base, 0, std::move(base));
    return {};
}

/// Nobody has scanned the jaw itself: the side of the base that lies on it stands for that.
Status NeedJaw(DentureDesign& design, Job& job) {
    // Makes the surface once and keeps it afterwards. It needs Base, so it can only run when that
    // is there.
    if (design.Mesh(Roles::BlockoutSurface)) return {};
    // The underside takes the place of the scan in a copy only. The design keeps its own Model and
    // gets nothing but the finished surface.
    DentureDesign bare = design;
    bare.Set(Roles::Model, 0, dentures::TakeBottom(design.Mesh(Base), design.up));
    if (Status made = ::Blockout::Make(bare, job); !made) return made;
    design.meshes[{Roles::BlockoutSurface, 0}] = bare.Shared(Roles::BlockoutSurface);
    return {};
}

/// What the denture of a jaw has to leave room for.
std::vector<MeshPtr> OthersOf(const DentureDesign& own, const std::vector<DentureDesign>& designs) {
    // Bases and teeth of the other jaw come first. The scan of that jaw counts only if no such
    // part exists, as it may still show what a new denture replaces.
    std::vector<MeshPtr> others;
    for (const DentureDesign& design : designs)
        for (const auto& [part, mesh] : design.meshes)
            if (design.jaw != own.jaw && (part.first == Base || part.first == Body)) others.push_back(mesh);
    if (const MeshPtr scan = own.Shared(OtherJaw); scan && others.empty()) others.push_back(scan);
    return others;
}

/// Only jaws with chosen teeth get a denture; without any all that have a scan do.
Result<WorkflowTable::Designs> Begin(const WorkflowCase& material, int step) {
    return SetupWorkflow::Begin(material).map([&](const std::vector<SetupDesign>& setups) {
        WorkflowTable::Designs designs;
        for (const SetupDesign& setup : setups) {
            // With teeth chosen in one jaw alone the other one is skipped; with none chosen at all
            // no jaw is.
            if (setup.teeth.empty() && !material.teeth.empty()) continue;
            const auto own = std::make_shared<DentureDesign>();
            // The assignment below overwrites the whole SetupDesign part, so the blockout settings
            // that a denture begins with are put aside and then put back.
            const TBlockoutParams blockout = own->blockout;
            static_cast<SetupDesign&>(*own) = setup;
            own->blockout = blockout;
            // Gum gives way, a bar doesn't: nothing goes over its undercuts, and there has to be a gap.
            if (own->jaw == xDocument::Maxilla ? material.upperHasBar : material.lowerHasBar)
                own->blockout = {.Retention = 0, .MinimalThickness = blockout.MinimalThickness};
            own->step = step;
            // These parts are what offers the way "Teeth From Smile Setup" in the table.
            for (const auto& [tooth, mesh] : MockupWorkflow::FindSetupTeeth(own->jaw, material.setup))
                own->meshes[{SetUp, tooth}] = mesh;
            designs.push_back(own);
        }
        return designs;
    });
}

Result<WorkflowTable::Designs> Start(const WorkflowCase& material) {
    if (!material.lowerJaw || !material.upperJaw)
        return Fail(Failure::Kind::BadInput, Tr("Upper and lower jaws have to be selected."));
    return Begin(material, DentureWorkflow::Blockout);
}

/// The dentures that are worn stand for the scans of their jaws.
Result<WorkflowTable::Designs> StartCopy(const WorkflowCase& material) {
    // Works on a copy of the case. A jaw without a scanned denture keeps its own scan.
    WorkflowCase own = material;
    if (material.prosthesis) own.lowerJaw = material.prosthesis;
    if (material.upperProsthesis) own.upperJaw = material.upperProsthesis;
    return Begin(own, CopyCrownSegmentation);
}

/// Solid bases and the teeth on them, which another program has designed.
Result<WorkflowTable::Designs> StartImport(const WorkflowCase& material) {
    // Makes a design for each imported base that has teeth, with the parts that the first steps
    // would otherwise make. The underside of the base stands for the scan, so that later steps
    // find a Model.
    WorkflowTable::Designs designs;
    const xTeethDatabase known(xTeethDatabase::Folders());
    for (const auto& [jaw, base] : {std::pair(xDocument::Mandible, material.prosthesis),
                                    std::pair(xDocument::Maxilla, material.upperProsthesis)}) {
        if (!base) continue;
        const DentureOrigin& origin = OriginOf(base);
        const xTeethLibrary* library = known.GetTeethLibrary(origin.library, false);
        // If the library named in the import isn't known here, the usual one is taken; if there is
        // none either, the teeth stay without a source.
        if (!library) library = known.GetUsualLibrary();
        const auto own = std::make_shared<DentureDesign>();
        own->isImported = true;
        own->placed = origin.placed;
        own->importedFiles = origin.files;
        own->step = TeethPlacement;
        own->jaw = jaw;
        // Up points away from the jaw towards the teeth, so it is turned round for the maxilla.
        own->up = {0, 0, jaw == xDocument::Maxilla ? -1. : 1.};
        // Base and Gum share the imported mesh. Acts that change Base put a new mesh there, so Gum
        // stays as imported.
        own->meshes[{Base, 0}] = own->meshes[{Gum, 0}] = base;
        own->Set(Roles::Model, 0, dentures::TakeBottom(base.get(), own->up));
        for (const auto& [tooth, body] : material.standing) {
            if (teeth::IsUpper(tooth) != (jaw == xDocument::Maxilla)) continue;
            // The index operator adds an empty entry, which marks the tooth as chosen.
            own->teeth[tooth];
            own->meshes[{Body, tooth}] = body;
            if (library) own->sources[tooth] = library->guid;
        }
        if (Status kept = SetupWorkflow::SetNeckLines(jaw, origin.pockets)(*own, Job::Silent()); !kept)
            return tl::unexpected(kept.error());
        // A base to which no tooth belongs is left out, and if that holds for all of them the
        // import fails below.
        if (!own->teeth.empty()) designs.push_back(own);
    }
    if (designs.empty()) return Fail(Failure::Kind::NotFound, Tr("There are no dentures to import!"));
    return designs;
}

/// What they are to keep off; and gum up to those that stood in shallow pockets, which are closed now.
Status HoldTeeth(DentureDesign& design, Job& job) {
    // AddGum needs the blockout surface as its ground, and an import comes without one.
    if (const Status made = NeedJaw(design, job); !made) return made;
    auto teeth = TeethOf(design);
    // A tooth that meets the base already stands in it and needs no more gum. If that is so for
    // all of them, the base isn't touched.
    std::erase_if(teeth, [&](const dentures::Tooth& tooth) { return Meet(tooth.body, design.Mesh(Base)); });
    if (teeth.empty()) return {};
    return dentures::AddGum(design.Mesh(Base), design.Mesh(Roles::BlockoutSurface), teeth, design, job)
        .map([&](xPolyDataPtr&& whole) { design.Set(Base, 0, std::move(whole)); });
}

std::unique_ptr<xReconstruction> Make(const WorkflowTable& table) {
    return std::make_unique<Reconstruction<SetupDesign>>(table);
}

std::unique_ptr<xReconstruction> OpenSegmentation(const std::vector<DentureDesign>& hosts) {
    return SetupWorkflow::OpenSegmentation({hosts.begin(), hosts.end()});
}

Workflow<DentureDesign> ByTooth(Workflow<DentureDesign> table) {
    table.byTooth = true;
    return table;
}

/// What belongs to no tooth is in the tree of objects by its jaw.
const char* GroupOf(const Role& role, const Design& design) {
    // These two serve for aligning and get no group by jaw.
    if (role == SetupWorkflow::ReferencePlane || role == SetupWorkflow::ReferenceLine) return nullptr;
    return design.jaw == xDocument::Maxilla ? QT_TR_NOOP("Maxilla") : QT_TR_NOOP("Mandible");
}

bool HasSeveralTeeth(const DentureDesign& design) {
    return MockupWorkflow::TeethOf(design).size() > 1;
}

}  // namespace

// clang-format off
/// From the sculpted gum on. `under`: what the teeth stand on while they are changed.
static Workflow<DentureDesign> WithEnd(Workflow<DentureDesign> table, const Role& under) {
    // Shared by all three tables, which have to bring the steps Gingiva and InsertDirection. From
    // Gingiva the way leads to Finalize or back to the teeth, and after a change it joins the
    // usual way again at InsertDirection, with TurnDirections in place of a plain search for
    // directions. Teeth that are joined in a bridge can't be changed any more. DentureGuide adds
    // its own way at Finalize.
    return ByTooth(DentureGuide::AddTo(table.from(Gingiva)
            .next(0, Finalize, QT_TR_NOOP("Next Step"))
            .next(1, TeethReplace, QT_TR_NOOP("Modify Teeth Placement"), {RememberTeeth, MockupWorkflow::CopyParts({Body})})
                .when(std::not_fn(HasBridge))
        .step(TeethReplace, QT_TR_NOOP("Teeth Placement"), "MockupPlacement").makes({Before}).shows({{under, 1}, {Body, 1}})
            .next(0, InsertDirection, QT_TR_NOOP("Next Step"), {TurnDirections})
        .step(Finalize, QT_TR_NOOP("Finalize"), "DentureFinalize").shows({{Base, 1}, {Body, 1}})
            .next(0, FinalizedRegular, QT_TR_NOOP("Regular Denture"), {NeedDenture, FinalizeDenture})
            .next(1, FinalizedZer4Urivoda, QT_TR_NOOP("Zer4Urivoda"), {NeedDenture, PartDenture})
        .step(FinalizedRegular, QT_TR_NOOP("Regular Denture"), "DentureFinalized").makes({Finished, DentureWorkflow::Tooth, DentureGuide::Anatomy})
            .shows({{Finished, 1}, {DentureWorkflow::Tooth, 1}, {DentureGuide::Anatomy, 0}})
        .step(FinalizedZer4Urivoda, QT_TR_NOOP("Zer4Urivoda"), "DentureParts")
            .makes({Caps, Pockets, Top, Bottom, CapsWhole, PocketsWhole, Finished})
            .shows({{Caps, 1}, {Pockets, 1}, {Top, 1}, {Bottom, 1}})));
}

// From the blockout to the sculpted gum, with WithEnd for the rest. The teeth come from the
// library, the planner or a smile setup, and may be joined before the base is outlined; both ways
// meet at DentureBase with a proposed contour. Whether gum is grown or follows changed teeth is
// chosen at GingivalAttachments by AreTeethChanged.
const Workflow<DentureDesign> DentureWorkflow::Table = WithEnd(
    Workflow<DentureDesign>(14, "DentureReconstruction", QT_TR_NOOP("Denture"))
        .use({OtherJaw})
        .step(DentureWorkflow::Blockout, QT_TR_NOOP("Blockout"), "DentureBlockout").makes({Roles::BlockoutSurface})
            .shows({{Roles::Model, 1}, {Roles::BlockoutSurface, 0.6}})
            .next(0, TeethSetup, QT_TR_NOOP("Next Step"), {::Blockout::Need<DentureDesign>})
        .step(TeethSetup, QT_TR_NOOP("Teeth Landmark"), "MockupLandmarks").shows({{Roles::Model, 1}, {Planned, 1}, {SetUp, 0}})
            .next(0, TeethPlacement, QT_TR_NOOP("Teeth From Library"), {SetupWorkflow::KeepScan, MockupWorkflow::StandLibrary})
            .next(1, TeethPlacement, QT_TR_NOOP("Teeth From Planner"), {SetupWorkflow::KeepScan, MockupWorkflow::StandTeeth(Planned)})
                .when(MockupWorkflow::Has(Planned))
            .next(2, TeethPlacement, QT_TR_NOOP("Teeth From Smile Setup"), {SetupWorkflow::KeepScan, MockupWorkflow::StandTeeth(SetUp)})
                .when(MockupWorkflow::Has(SetUp))
        .step(TeethPlacement, QT_TR_NOOP("Teeth Placement"), "MockupPlacement")
            .makes({Body, Gum, SetupWorkflow::ReferencePlane, SetupWorkflow::ReferenceLine})
            .shows({{Gum, 1}, {Body, 1}, {SetupWorkflow::ReferencePlane, 0.75}, {SetupWorkflow::ReferenceLine, 1}})
            .next(0, DentureBase, QT_TR_NOOP("Fully Anatomical"), {ProposeContour})
            .next(1, Connectors, QT_TR_NOOP("Connectors")).when(HasSeveralTeeth)
        .step(Connectors, QT_TR_NOOP("Connectors"), "").shows({{Gum, 1}}).guest(TeethConnectors::Open)
            .next(0, Bridge, QT_TR_NOOP("Next Step"), {TeethConnectors::Join})
        .step(Bridge, QT_TR_NOOP("Free Form Modeling"), "DentureBridge").makes({MockupWorkflow::Merged})
            .shows({{Gum, 1}, {MockupWorkflow::Merged, 1}})
            .next(0, DentureBase, QT_TR_NOOP("Next Step"), {ProposeContour})
        .step(DentureBase, QT_TR_NOOP("Denture Base"), "DentureBase").makes({Plate})
            .shows({{Roles::BlockoutSurface, 1}, {Plate, 1}, {Body, 0.5}})
            .next(0, InsertDirection, QT_TR_NOOP("Next Step"), {NeedBase, TeethConnectors::FindDirections})
        .step(InsertDirection, QT_TR_NOOP("Teeth Insert Direction"), "TeethLibraryInsertDirections").shows({{Plate, 1}, {Body, 1}})
            .next(0, GingivalAttachments, QT_TR_NOOP("Next Step"))
            .next(12, GingivalAttachments, QT_TR_NOOP("Existing Gingival Attachments"), {SetupWorkflow::KeepNecks(Before)})
                .when(SetupWorkflow::HasReplaced(Before))
        .step(GingivalAttachments, QT_TR_NOOP("Gingival Attachment"), "TeethLibraryGingivalAttachments").shows({{Plate, 1}, {Body, 1}})
            .next(0, Gingiva, QT_TR_NOOP("Next Step"), {AttachGingiva}).when(std::not_fn(AreTeethChanged))
            .next(1, Gingiva, QT_TR_NOOP("Apply Changes"), {AttachGingiva}).when(AreTeethChanged)
        .step(Gingiva, QT_TR_NOOP("Gingiva Wax Sculpt"), "DentureGingiva").makes({Base}).shows({{Base, 1}, {Body, 1}}), Plate);

/// The steps of those that begin with a whole denture, whose teeth stand on its base. `ready`: before the first of them.
static Workflow<DentureDesign> WithRest(Workflow<DentureDesign> table, const std::vector<Act<DentureDesign>>& ready = {}) {
    // Bridge and the direct way from TeethPlacement both lead to InsertDirection. Whoever goes by
    // the connectors misses the acts of the direct way, so `ready` has to repeat them.
    return WithEnd(table
        .step(Bridge, QT_TR_NOOP("Free Form Modeling"), "DentureBridge").makes({MockupWorkflow::Merged})
            .shows({{Base, 1}, {MockupWorkflow::Merged, 1}})
            .next(0, InsertDirection, QT_TR_NOOP("Next Step"), ready)
        .step(Connectors, QT_TR_NOOP("Connectors"), "").shows({{Base, 1}}).guest(TeethConnectors::Open)
            .next(0, Bridge, QT_TR_NOOP("Next Step"), {TeethConnectors::Join})
        .step(InsertDirection, QT_TR_NOOP("Teeth Insert Direction"), "TeethLibraryInsertDirections")
            .shows({{Base, 1}, {Body, 1}})
            .next(0, Gingiva, QT_TR_NOOP("Next Step")).when(std::not_fn(AreTeethChanged))
            .next(1, Gingiva, QT_TR_NOOP("Apply Changes"), {ApplyChanges}).when(AreTeethChanged)
        .step(Gingiva, QT_TR_NOOP("Gingiva Wax Sculpt"), "DentureGingiva").shows({{Base, 1}, {Body, 1}}), Base);
}

// TakeCopy makes Base out of the segmented scan, and NeedJaw makes the blockout surface out of
// Base, so they have to run in this order.
const Workflow<DentureDesign> DentureWorkflow::CopyTable = WithRest(
    Workflow<DentureDesign>(14, "DentureCopyReconstruction", QT_TR_NOOP("Denture From Copy"))
        .use({OtherJaw})
        .step(CopyCrownSegmentation, QT_TR_NOOP("Crown Segmentation"), "").shows({{Roles::Model, 1}}).guest(OpenSegmentation)
            .next(0, TeethPlacement, QT_TR_NOOP("Next Step"), {TakeCopy})
        .step(TeethPlacement, QT_TR_NOOP("Teeth Placement"), "MockupPlacement")
            .makes({Roles::BlockoutSurface, Body, Gum, Base, SetupWorkflow::ReferencePlane, SetupWorkflow::ReferenceLine})
            .shows({{Base, 1}, {Body, 1}, {SetupWorkflow::ReferencePlane, 0.75}, {SetupWorkflow::ReferenceLine, 1}})
            .next(0, InsertDirection, QT_TR_NOOP("Fully Anatomical"), {NeedJaw, TeethConnectors::FindDirections})
            .next(1, Connectors, QT_TR_NOOP("Connectors")).when(HasSeveralTeeth),
    {NeedJaw, TeethConnectors::FindDirections});

// Begins with the teeth already in place. The way to the guide skips sculpting and finalizing, so
// its acts do in one go what those steps would: hold the teeth, find their directions and make the
// bodies.
const Workflow<DentureDesign> DentureWorkflow::ImportTable = WithRest(
    Workflow<DentureDesign>(14, "DentureImportReconstruction", QT_TR_NOOP("Denture From Import"))
        .step(TeethPlacement, QT_TR_NOOP("Teeth Placement"), "MockupPlacement")
            .makes({Roles::Model, Roles::BlockoutSurface, Body, Gum, Base, SetupWorkflow::ReferencePlane, SetupWorkflow::ReferenceLine})
            .shows({{Base, 1}, {Body, 1}, {SetupWorkflow::ReferencePlane, 0.75}, {SetupWorkflow::ReferenceLine, 1}})
            .next(0, InsertDirection, QT_TR_NOOP("Fully Anatomical"), {HoldTeeth, TeethConnectors::FindDirections})
            .next(1, Connectors, QT_TR_NOOP("Connectors")).when(HasSeveralTeeth)
            .next(GuideFromImport, DentureGuide::BiteSplint, QT_TR_NOOP("Denture Guide"),
                  {HoldTeeth, TeethConnectors::FindDirections, DentureGuide::MakeBodies}),
    {HoldTeeth, TeethConnectors::FindDirections});
// clang-format on

std::vector<DentureDesign> DentureWorkflow::Take(const xReconstruction& workflow) {
    // The cast is only valid for workflows of the tables here, whose start functions create
    // DentureDesign objects. The result holds copies, so changing them doesn't change the
    // workflow.
    std::vector<DentureDesign> own;
    for (const auto& design : workflow.Take()) own.push_back(static_cast<const DentureDesign&>(*design));
    return own;
}

// A jaw that isn't part of the workflow gives an empty design, so callers have to look whether it
// has the mesh they need.
DentureDesign DentureWorkflow::TakeJaw(const xReconstruction& workflow, int jaw) {
    for (DentureDesign& design : Take(workflow))
        if (design.jaw == jaw) return std::move(design);
    return {};
}

Status DentureWorkflow::Change(xReconstruction& workflow, const QString& what, const Act<DentureDesign>& act) {
    return workflow.Change(what, {Workflow<DentureDesign>::Any(act)});
}

// Keeps settings, contour and path in the design, asks about holes in the scan, and makes the
// plate from the blockout surface. The lambda holds its own copies of everything, as it may run
// after the caller's values are gone, and it passes over the other jaw.
Act<DentureDesign> DentureWorkflow::MakeBase(int jaw, const TDentureParams& shape, std::vector<ml::vec3f> contour,
                                             std::vector<ml::vec3f> path) {
    return [=](DentureDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        static_cast<TDentureParams&>(design) = shape;
        design.contour = contour;
        design.border = path;
        // Comes after the border was set, since only holes within it count, and before the long
        // computation.
        if (Status agreed = AskAboutHoles(design); !agreed) return agreed;
        auto made = dentures::MakeBase(design.Mesh(Roles::BlockoutSurface), {{path}}, shape, job);
        if (!made) return tl::unexpected(made.error());
        // Where undercuts may hold it, it is pressed over them. On gum it may press a little, too.
        constexpr float Least = 0.01f;
        // KeepOff changes its mesh, so it gets a copy. If it doesn't succeed, the plate as first
        // made is used.
        xPolyDataPtr exact = MakePolyData();
        exact->DeepCopy(made->get());
        // With an offset of 0 a gap of 0.01 is still kept, while an offset of 0.1 is used as it
        // is. If undercuts are allowed, KeepOff isn't called at all.
        const bool isFree = !design.blockout.AllowUndercuts &&
                            KeepOff(exact.get(), design.Mesh(Roles::Model), std::max(shape.Offset, Least), job);
        // A cancelled KeepOff mustn't look like one that found no solution, or the plate would be
        // replaced although the user has stopped.
        if (job.IsCancelled()) return Cancelled();
        design.Set(Plate, 0, std::move(isFree ? exact : *made));
        return {};
    };
}

// Removes the plate alone. A base with gum that was made from it stays, but NeedBase stops the way
// forward until there is a new plate.
Act<DentureDesign> DentureWorkflow::DeleteBase(int jaw) {
    return [jaw](DentureDesign& design, Job&) -> Status {
        if (design.jaw == jaw) design.meshes.erase({Plate, 0});
        return {};
    };
}

// Replaces the scan in each design that has one, and passes over those without.
Act<DentureDesign> DentureWorkflow::ReplaceOtherJaw(MeshPtr scan) {
    return [=](DentureDesign& design, Job&) -> Status {
        xPolyData* const standing = design.Mesh(OtherJaw);
        if (!standing) return {};
        constexpr double Over = 0.3;
        // Compares the boxes around the old and the new scan. A ratio below 0.3 suggests that they
        // aren't in the same place, and the user has to agree.
        if (BoundingBoxIntersectionRatio(standing, scan.get()) < Over)
            if (const Status agreed =
                    design.Confirm(Tr("The scan lies elsewhere in the patient. Contacts are only right once it is "
                                      "matched to the bite. Do you want to proceed anyway?"));
                !agreed)
                return agreed;
        design.meshes[{OtherJaw, 0}] = scan;
        return {};
    };
}

// Tests the base of each design against bases and teeth of the other jaw, or against its scan if
// there are none. A jaw is listed once, however many parts it meets.
std::vector<int> DentureWorkflow::FindIntersections(const std::vector<DentureDesign>& designs) {
    std::vector<int> jaws;
    for (const DentureDesign& design : designs)
        for (const MeshPtr& other : OthersOf(design, designs))
            if (design.Mesh(Base) && Meet(design.Mesh(Base), other.get())) {
                jaws.push_back(design.jaw);
                break;
            }
    return jaws;
}

// `designs` is captured by value, so the cut goes by the state of the other jaw at the time of the
// call. Each cut starts from the base that the one before has left; an empty result means that
// there was nothing to cut.
Act<DentureDesign> DentureWorkflow::CutIntersection(int jaw, const std::vector<DentureDesign>& designs, float gap) {
    return [=](DentureDesign& design, Job& job) -> Status {
        if (design.jaw != jaw || !design.Mesh(Base)) return {};
        for (const MeshPtr& other : OthersOf(design, designs)) {
            auto cut = dentures::CutFree(design.Mesh(Base), other.get(), gap, job);
            if (!cut) return tl::unexpected(cut.error());
            if (*cut) design.Set(Base, 0, std::move(**cut));
        }
        return {};
    };
}

// Makes the three workflows known, each with its table and its start function, and the groups of
// their objects in the tree. The tables are passed by address, so they have to live as long as the
// program, which they do as namespace constants.
void DentureWorkflow::Register() {
    for (const auto* const table : {&Table, &CopyTable, &ImportTable}) TreeGroups::Register(table->element, GroupOf);
    TeethConnectors::Register();
    Workflows::Register({&Table, Start, "Denture",
                         QT_TR_NOOP("<b>TEETH LIBRARY</b> workflow that includes:<ul><li>Denture based on teeth "
                                    "library</ul>"),
                         Make});
    Workflows::Register({&CopyTable, StartCopy, "Denture",
                         QT_TR_NOOP("<b>SEGMENTATION BASED</b> workflow that includes:<ul><li>Denture based on "
                                    "segmented or teeth library crowns</ul>It needs scans of the dentures that the "
                                    "patient has, from all sides."),
                         Make});
    Workflows::Register({&ImportTable, StartImport, "Denture",
                         QT_TR_NOOP("<b>DENTURE GUIDE</b> workflow<ul><li>Dentures that another program has written "
                                    "into a folder</ul>"),
                         Make});
}
