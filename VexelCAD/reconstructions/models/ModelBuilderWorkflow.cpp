/*
 * Turns the scan of a jaw into a printable model with parts that come off: dies, pieces of gum,
 * analogs and the clips that hold them. The steps of Table run the functions here on a design,
 * which carries all state between them as parameters and as meshes keyed by role and number.
 * OpenGum, DefineExtrusions, MakeDies and PlaceGumClips prepare and preview single parts.
 * MakeModel then gathers the cuts, shapes the gum against them and cuts the base; FusePins and
 * FuseOcclusors add to its result, so they have to come later. A part that fails is told in the
 * design's problems while the rest goes on, but a cancelled job ends the step.
 */
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/abutments/EmergenceProfile.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/dies/GingivaSlot.h"
#include "VexelCAD/library/dies/xStumpDie.h"
#include "VexelCAD/library/dies/xStumpFixation.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/models/ModelParts.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"

using namespace ModelBuilderWorkflow;
using modelparts::Cut;
using modelparts::Note;
using Roles::Model;

namespace {

/// Half as wide as the neck of a tooth, about, and how far below the gum's edge it is opened.
constexpr float NeckRadius = 3.2f, BelowGum = 0.5f;
/// Of a replica's name, on its way into the foot. It never enters the document.
constexpr Role Letters{"StumpDieLetters", TCADObjectType::Generic, ""};

// More than a label for the user: MakeModel compares these strings to find out which part has a
// cut, and SetAnalog rebuilds one to take its problem off the list. Cuts and problems therefore
// have to get their names from here.
QString NameOf(const Role& role, int tooth) {
    return QObject::tr(role.name) + ' ' + ToothText(tooth);
}

// Meshes are keyed by role and number, so this drops a role for all teeth or pieces at once.
void Forget(ModelBuilderDesign& design, const std::set<Role>& roles) {
    std::erase_if(design.meshes, [&](const auto& mesh) { return roles.count(mesh.first.first); });
}

// For registered scan bodies; the callers check that first.
abutments::Seat SeatOf(const xMarkerRegistration& found) {
    return {ml::vec3f(found.GetOrigin()), ml::vec3f(found.GetAxis())};
}

/// Takes the scan bodies out of the scan. The model closes the gum there again, around the analogs.
Status OpenGum(ModelBuilderDesign& design, Job& job) {
    // The problems of the step before go, as do the meshes of an earlier run. Otherwise a tooth
    // that has lost its implant since would keep its analog.
    design.problems.clear();
    Forget(design, {Gum, Analog});
    // Starts as the model's own mesh. Each implant then opens the result of the one before it, so
    // that all openings end up in one mesh.
    MeshPtr gum = design.meshes.at({Model, 0});
    for (const auto& [tooth, found] : design.implants) {
        // An implant may be known for a tooth that isn't part of this design; such a one is passed
        // over.
        if (!found.IsRegistered() || !design.teeth.count(tooth)) continue;
        if (job.IsCancelled()) return Cancelled();
        const abutments::Seat seat = SeatOf(found);
        if (const MeshPtr analog = ::ScanBodies::Placed(found, ImplantPart::Analog))
            design.meshes[{Analog, tooth}] = analog;
        else
            Note(design, NameOf(Analog, tooth), {Failure::Kind::NotFound, modelparts::NoAnalog});
        // Searched in the untouched model and not in the gum opened so far, so the outcome doesn't
        // depend on the order of the teeth.
        const auto margin = abutments::FindMargin(design.Mesh(Model), seat, NeckRadius, BelowGum);
        // A margin that wasn't found takes the same path as an opening that failed, which leaves
        // one place to note both.
        auto open = margin ? abutments::OpenGum(gum.get(), seat, *margin) : tl::unexpected(margin.error());
        if (open)
            gum = MeshPtr(std::move(*open));
        else
            Note(design, NameOf(Analog, tooth), open.error());
    }
    // The pointers differ once an opening has succeeded. If none has, no Gum is stored.
    if (gum != design.meshes.at({Model, 0})) design.meshes[{Gum, 0}] = gum;
    return {};
}

/// As wide as the gum's opening, which is narrower beside neighbours.
Status DefineExtrusions(ModelBuilderDesign& design, Job& job) {
    // The smallest radius, so no extrusion gets a Diameter below 2.
    constexpr double Least = 1;
    for (const auto& [tooth, found] : design.implants) {
        // A tooth that has a shape already keeps it, so going through this step again doesn't undo
        // what the user has set.
        if (!found.IsRegistered() || !design.teeth.count(tooth) || design.extrusions.count(tooth)) continue;
        if (job.IsCancelled()) return Cancelled();
        // This adds the entry with its usual values before the margin is looked for. A tooth
        // without a margin thus still has a shape, and isn't tried again the next time.
        TMarginLineExtrusionParams& shape = design.extrusions[tooth];
        const abutments::Seat seat = SeatOf(found);
        const auto margin = abutments::FindMargin(design.Mesh(Model), seat, NeckRadius, BelowGum);
        if (!margin) continue;
        const abutments::Frame frame(seat.platform, seat.axis);
        // Also the upper limit: an opening wider than this counts as this wide.
        double radius = NeckRadius;
        for (const ml::vec3f& p : abutments::Sample(*margin)) {
            // In the frame of the seat, x and y give the distance from the implant's axis. The
            // height z of the point doesn't matter for the width.
            const ml::vec3d at = frame.In(p);
            radius = std::min(radius, std::hypot(at.x, at.y));
        }
        // The nearest point of the opening decides, less both offsets. If it lies 2.8 from the
        // axis and the offsets add up to 0.3, the diameter is 2 * 2.5 = 5. With the nearest point
        // at 1.1 it would be 2 * 0.8, so Least makes it 2.
        shape.Diameter = static_cast<float>(2 * std::max(radius - shape.ConeOffset - shape.CylinderOffset, Least));
    }
    return {};
}

/// The line's own direction, or the one that its stump has.
ml::vec3d WayOut(const ModelBuilderDesign& design, const xMarginLine& line, Job& job) {
    // A direction of zero length stands for none set.
    if (ml::length(line.direction) > 0) return ml::vec3d(line.direction);
    // A stump that can't be extracted is no error here: FindInsertDirection then gets null and has
    // to do with the line.
    const auto stump = ExtractMarginMesh(design.Mesh(Model), line, job);
    return ml::vec3d(FindInsertDirection(line, stump ? stump->get() : nullptr));
}

// The dies that could be shaped, with the base whose Up and Floor they were made for. The caller
// goes on with this same base, so sockets and model fit each other.
struct Dies {
    std::map<int, xStumpDie> made;
    std::shared_ptr<const xModelBuilder::ModelBase> base;
};

/// For the stumps of which `isWanted` holds.
Result<Dies> ShapeDies(ModelBuilderDesign& design, const std::function<bool(int tooth)>& isWanted,
                       const std::vector<Cut>& analogs, Job& job) {
    // Comes first, since each die needs the base's direction and floor. Without a base there is
    // nothing to go on with.
    auto base = modelparts::GetBase(design, analogs, job);
    if (!base) return tl::unexpected(base.error());
    Dies dies{{}, *base};
    // Built anew by each call, so it lists just the dies of this run. HasOthers takes an empty
    // list as no dies made, and FindWaysIn shapes the dies again from it.
    design.dieWays.clear();
    for (const int tooth : design.Stumps()) {
        if (!isWanted(tooth)) continue;
        if (job.IsCancelled()) return Cancelled();
        const xMarginLine& line = design.margins.at(tooth);
        auto die =
            xStumpDie::Make(line.points, WayOut(design, line, job), {dies.base->Up, dies.base->Floor}, design.die);
        if (die) {
            // Keeps the direction that the die reports, not the one that was asked for, as
            // FindWaysIn needs it to get the same way again.
            design.dieWays.push_back({tooth, abutments::Middle(line.points), ml::vec3f(die->GetDirection())});
            dies.made.emplace(tooth, std::move(*die));
        } else
            Note(design, NameOf(Die, tooth), die.error());
    }
    return dies;
}

/// What a clip holds is wider than its head by this, at least.
constexpr double WallAroundClip = 0.3;

/// In the plane of what it holds.
abutments::Frame Moved(const ModelBuilderDesign& design, int number, bool isGum, abutments::Frame bottom) {
    // The part of a move along the axis is taken off, so a clip slides sideways and never leaves
    // its bottom plane. With z = (0, 0, 1), a move of (1, 0, 2) shifts it by (1, 0, 0). This
    // relies on z having length 1.
    for (const ClipMove& move : design.clipMoves) {
        const ml::vec3d way(move.way);
        if (move.number == number && bool(move.isGum) == isGum) bottom.origin += way - bottom.z * dot(way, bottom.z);
    }
    return bottom;
}

// Clips of dies and of gum share one list, but are placed by different steps. Each step clears its
// own kind and leaves the other.
void ForgetClips(ModelBuilderDesign& design, bool isGum) {
    std::erase_if(design.clips, [=](const ClipPlace& clip) { return bool(clip.isGum) == isGum; });
}

/// The hole for the clip; null for a die that has none.
MeshPtr ClipHole(const ModelBuilderDesign& design, int tooth, const xStumpDie& die) {
    // Null isn't a failure: callers take it as a die without a clip and go on.
    if (!design.die.WithFixation) return nullptr;
    // The hole gets the user's move and the FixationOffset. MakeModel places the clip itself in
    // the same moved frame but without that offset; change one frame and the other has to follow.
    return MeshPtr(xStumpFixation::MakeHole(Moved(design, tooth, false, die.GetBottomFrame()),
                                            design.die.FixationHeight, design.die.FixationShape,
                                            design.die.FixationOffset));
}

/// A piece of gum that comes off.
struct GumPiece {
    // Counted from 1 for what the user drew, the tooth for a piece around an implant. It is the
    // key of the piece's meshes and of the moves of its clip.
    int number;
    abutments::Ring line;
    // The way it comes off: the base's up for a drawn piece, the implant's axis for one around an
    // implant.
    ml::vec3d out;
    double height = 2;                  ///< from the lowest point of the line to its bottom
    std::vector<ml::vec3f> moved = {};  ///< as MakeGingivaSlot takes them
};

/// What the user drew, and a piece around each implant that stands in none of those.
std::vector<GumPiece> FindGumPieces(ModelBuilderDesign& design, const ml::vec3d& up) {
    // How wide a margin is sought around an implant for its piece of gum, wider than the
    // NeckRadius used for the opening itself.
    constexpr float Radius = 5;
    std::vector<GumPiece> pieces;
    for (const auto& [number, slot] : design.gingivaSlots) {
        // Keeps the usual height of 2 unless one is given below.
        pieces.push_back({number, slot.points, up});
        // Piece 1 has its height at index 0. A number of 0 would become a huge index here and fail
        // the comparison, as does a piece beyond the end of the list; both keep the usual height.
        if (const auto place = static_cast<std::size_t>(number - 1); place < design.gingivaHeights.size())
            pieces.back().height = design.gingivaHeights[place];
        // The project holds one move for each seed of the line. SpreadMoves makes them moves for
        // the line's points, as PlaceGumClip reads them by the index of the point.
        if (const auto bottom = design.gingivaBottoms.find(number); bottom != design.gingivaBottoms.end())
            pieces.back().moved = SpreadMoves(slot.points, slot.seeds, bottom->second);
    }
    // Fixed before the pieces of implants are added. An implant is compared with drawn pieces
    // only, so one whose neighbour already has a piece still gets its own.
    const std::size_t drawn = pieces.size();
    // Drawn pieces come off whatever this flag says; it decides about those around implants.
    if (!design.gingiva) return pieces;
    for (const auto& [tooth, found] : design.implants) {
        if (!found.IsRegistered() || !design.teeth.count(tooth)) continue;
        const abutments::Seat seat = SeatOf(found);
        const auto isAround = [&](const GumPiece& piece) {
            return Outline::Around(piece.line, {seat.platform, seat.axis}).has_value();
        };
        // The iterators are taken afresh for each implant, since push_back below may move the
        // whole list elsewhere.
        if (std::any_of(pieces.begin(), pieces.begin() + static_cast<std::ptrdiff_t>(drawn), isAround)) continue;
        if (const auto ring = abutments::FindMargin(design.Mesh(Model), seat, Radius, 0))
            pieces.push_back({tooth, abutments::Sample(*ring), ml::vec3d(seat.axis)});
        else
            Note(design, NameOf(Gingiva, tooth), ring.error());
    }
    return pieces;
}

/// How thick gum has to be for a clip.
double ThicknessForClip(const TGingivaFixationParams& params) {
    // For a clip 4 long and a FixationMinThickness of 0.5, that is 4 + 0.3 + 0.5 = 4.8.
    return xStumpFixation::GetLength(params.FixationShape) + WallAroundClip + params.FixationMinThickness;
}

/// How far a piece of gum reaches below its line.
double DepthOf(const ModelBuilderDesign& design, const GumPiece& piece, bool isFixed) {
    // A clip may make the piece deeper than the user set it, never shallower: with a height of 2
    // and 4.8 needed for the clip it becomes 4.8.
    return isFixed ? std::max(piece.height, ThicknessForClip(design.gumFixation)) : piece.height;
}

/// Whether the line goes round an axis there.
bool StandsIn(const GumPiece& piece, const ml::vec3f& place, const ml::vec3d& axis) {
    return Outline::Around(piece.line, {place, ml::vec3f(ml::normalized(axis))}).has_value();
}

/// Those with a die too.
std::vector<int> FindStumpsIn(const ModelBuilderDesign& design, const GumPiece& piece) {
    // A stump belongs to the piece if the piece's line goes round the middle of its margin, seen
    // along the direction in which the gum comes off.
    std::vector<int> stumps = design.Stumps();
    std::erase_if(stumps, [&](int tooth) {
        return !StandsIn(piece, abutments::Middle(design.margins.at(tooth).points), piece.out);
    });
    return stumps;
}

/// Whether a piece of gum has room for a clip in its middle.
bool IsFree(const ModelBuilderDesign& design, const GumPiece& piece) {
    // Implants block the middle even if their tooth isn't among those of the design, unlike in the
    // loops that make parts for them.
    for (const auto& [tooth, found] : design.implants)
        if (found.IsRegistered() && StandsIn(piece, SeatOf(found).platform, ml::vec3d(SeatOf(found).axis)))
            return false;
    // Stumps block it with or without a die of their own.
    return FindStumpsIn(design, piece).empty();
}

/// Stumps within the piece that get no die: they stay on the model when the gum comes off.
Result<std::vector<xStumpDie>> FindStanding(const ModelBuilderDesign& design, const xModelBuilder::ModelBase& base,
                                            const GumPiece& piece) {
    std::vector<xStumpDie> standing;
    for (const int tooth : FindStumpsIn(design, piece)) {
        // A stump that has a die is left to the die's own socket, which MakeModel puts among the
        // cuts.
        if (design.Mesh(Die, tooth)) continue;
        // Shaped along the direction of the gum rather than its own, because the gum has to slide
        // off over it. The parameters of the design's dies aren't used, since this one never
        // leaves the model.
        auto stump = xStumpDie::Make(design.margins.at(tooth).points, piece.out, {base.Up, base.Floor}, {});
        // Such a stump would be lost with the gum, so this gives up the whole piece and names the
        // tooth in the reason.
        if (!stump)
            return Fail(stump.error().kind, QObject::tr("tooth %1 would come off with it: %2")
                                                .arg(ToothText(tooth))
                                                .arg(QObject::tr(stump.error().text.c_str()))
                                                .toStdString());
        standing.push_back(std::move(*stump));
    }
    return standing;
}

/// Where a clip from below holds the piece in the model.
Result<ClipPlace> PlaceGumClip(const ModelBuilderDesign& design, const xModelBuilder::ModelBase& base,
                               const GumPiece& piece) {
    // Above is how far over the clip's bottom the ray for the thickness starts. Rounding lets gum
    // pass that is exactly as thick as needed but comes out a hair thinner.
    constexpr double Above = 40, Rounding = 1e-3;
    const abutments::Frame middle{abutments::Middle(piece.line), ml::vec3f(ml::normalized(piece.out))};
    std::vector<ml::vec3d> line, below;
    double low = 0;
    for (std::size_t i = 0; i < piece.line.size(); ++i) {
        // Fills the line in the piece's own frame and finds its lowest point on the way. As low
        // starts at 0, the bottom is never measured from above the middle.
        low = std::min(low, line.emplace_back(middle.In(piece.line[i])).z);
        // The outline at the bottom of the piece. It equals the line unless the user has led the
        // bottom aside.
        below.push_back(piece.moved.empty() ? line.back() : middle.In(piece.line[i] + piece.moved[i]));
    }
    // Uses the depth of a fixed piece, as MakeGingivas does for a free one with clips on, so the
    // clip starts right at the bottom of its slot.
    const abutments::Frame bottom = Moved(
        design, piece.number, true, {middle.Out({0, 0, low - DepthOf(design, piece, true)}), ml::vec3f(middle.z)});
    const ml::vec3d place = middle.In(ml::vec3f(bottom.origin));
    // The clip needs room in both outlines, at the line and at the bottom, and the tighter one
    // decides. A move by the user can fail here too, as the place is the moved one.
    if (std::min(ml::geom::room_inside(line, place), ml::geom::room_inside(below, place)) <
        xStumpFixation::GetRadius() + WallAroundClip)
        return Fail(Failure::Kind::BadInput, QT_TR_NOOP("the gum is too narrow for it."));
    // Looks down from above onto the clip's bottom. If the surface is hit after 35 of the 40,
    // there are 5 of gum over the bottom. No hit counts as a thickness of 0 and is refused below.
    const auto surface = base.Body->polygon_tree()->first_hit({bottom.origin + bottom.z * Above, -bottom.z});
    const double thickness = surface ? Above - surface.t : 0;
    if (thickness + Rounding < ThicknessForClip(design.gumFixation))
        return Fail(Failure::Kind::BadInput, QT_TR_NOOP("the gum is too thin for it."));
    // From the bottom of the piece to the floor, measured along the clip. The height over the
    // floor is divided by the cosine of the tilt: 10 above the floor with a clip tilted by 60
    // degrees gives 10 / 0.5 = 20.
    const double height = (dot(bottom.origin, base.Up) - base.Floor) / dot(bottom.z, base.Up);
    return ClipPlace{piece.number, 1, ml::vec3f(bottom.origin), ml::vec3f(bottom.z), static_cast<float>(height)};
}

/// Puts the clip there. What is left free for it.
Result<MeshPtr> FixGum(ModelBuilderDesign& design, const xModelBuilder::ModelBase& base, const GumPiece& piece) {
    // Placed again from the present parameters instead of read from the design's clips, so it
    // works without PlaceGumClips having run.
    const auto clip = PlaceGumClip(design, base, piece);
    if (!clip) return tl::unexpected(clip.error());
    const abutments::Frame bottom{clip->bottom, clip->out};
    const auto& params = design.gumFixation;
    design.Set(Fixation, piece.number, xStumpFixation::MakeClip(bottom, clip->height, params.FixationShape));
    // Same frame, height and shape as the clip, so the two stay in line; they differ by the offset
    // alone.
    return MeshPtr(xStumpFixation::MakeHole(bottom, clip->height, params.FixationShape, params.FixationOffset));
}

// Makes two bodies along each line: the slot, which opens the model, and a narrower one, which
// cuts the gum out of the base. What the model already loses to dies, analogs and crowns is taken
// off the gum as well, so the caller has to put those cuts in before. The slots and clip holes are
// added to the cuts at the end.
Status MakeGingivas(ModelBuilderDesign& design, const xModelBuilder::ModelBase& base, std::vector<Cut>& cuts,
                    Job& job) {
    // Keeps the gum's body smaller than its slot even if the user sets no gap, so their walls
    // don't coincide. With the usual gap of 0.05 it is drawn in by 0.055.
    constexpr double Free = 0.005;
    // Held apart until all pieces are made. If they went into the cuts at once, each piece would
    // lose what the slots before it take.
    std::vector<Cut> openings;
    for (const GumPiece& piece : FindGumPieces(design, base.Up)) {
        const QString name = NameOf(Gingiva, piece.number);
        // Lets a piece give up at any point with its reason, while the loop goes on to the next.
        const auto make = [&]() -> Status {
            const bool isFixed = design.gumFixation.ApplyFixation && IsFree(design, piece);
            const double depth = DepthOf(design, piece, isFixed);
            auto slot = MakeGingivaSlot(piece.line, piece.out, depth, 0, design.gumCones, piece.moved, job);
            if (!slot) return tl::unexpected(slot.error());
            const auto inner = MakeGingivaSlot(piece.line, piece.out, depth, design.gingivaOffset + Free,
                                               design.gumCones, piece.moved, job);
            if (!inner) return tl::unexpected(inner.error());
            xPolyDataPtr gum = MakePolyData();
            // Combine writes its result into its first body, and the base serves the other pieces
            // and the model too. Hence a copy, which shares the data but can be given new ones.
            gum->ShallowCopy(base.Body.get());
            if (const Status cut = xMeshLibrary::Combine(gum.get(), inner->get(), BooleanIntersection, job); !cut)
                return cut;
            SolidChain chain(std::move(gum), static_cast<int>(cuts.size()) + 1, job);
            for (const Cut& cut : cuts) chain.Subtract(cut.name.toStdString(), cut.body.get());
            const auto standing = FindStanding(design, base, piece);
            if (!standing) return tl::unexpected(standing.error());
            SolidChain opening(std::move(*slot), static_cast<int>(standing->size()), job);
            for (const xStumpDie& stump : *standing) {
                // The gum gets a hole with the gap around a standing stump. The slot is spared by
                // the bare stump, so the model keeps it in its full size.
                chain.Subtract(name.toStdString(), stump.GetSocketMesh(design.gingivaOffset).get());
                opening.Subtract(name.toStdString(), stump.GetSocketMesh(0).get());
            }
            slot = opening.Take();
            if (!slot) return tl::unexpected(slot.error());
            if (isFixed) {
                const QString clip = NameOf(Fixation, piece.number);
                // Without a place for its clip the gum is still made, and the problem is noted
                // under the clip's name.
                if (const auto hole = FixGum(design, base, piece)) {
                    chain.Subtract(clip.toStdString(), hole->get());
                    openings.push_back({clip, *hole, false, true, design.gumFixation.FixationProtection});
                } else
                    Note(design, clip, hole.error());
            }
            // Cuts can split the gum or leave crumbs; one piece can be printed and put back, so
            // the largest is kept.
            auto made = chain.KeepLargest(name.toStdString()).Take();
            if (!made) return tl::unexpected(made.error());
            design.Set(Gingiva, piece.number, std::move(*made));
            // Reached when the gum itself has been made, so no slot is left open for a piece that
            // failed.
            openings.push_back({name, MeshPtr(std::move(*slot)), false, true});
            return {};
        };
        if (const Status made = make(); !made) {
            if (made.error().kind == Failure::Kind::Cancelled) return made;
            Note(design, name, made.error());
        }
    }
    cuts.insert(cuts.end(), openings.begin(), openings.end());
    return {};
}

/// Everything at once. What hasn't changed since the last time isn't computed again.
Status MakeModel(ModelBuilderDesign& design, Job& job) {
    design.problems.clear();
    // The dies stay, as their meshes tell below which ones are wanted.
    Forget(design, {Gingiva, Fixation});
    const std::vector<Cut> analogs = modelparts::MakeAnalogHoles(design);
    // Follows the dies that MakeDies achieved rather than those the user wants, so a die that
    // failed there leaves no empty socket.
    const auto dies = ShapeDies(
        design, [&](int tooth) { return design.Mesh(Die, tooth) != nullptr; }, analogs, job);
    if (!dies) return tl::unexpected(dies.error());
    auto stampOuts = modelparts::MakeStampOuts(design, job);
    if (!stampOuts) return tl::unexpected(stampOuts.error());

    // The order matters as far as MakeGingivas: analogs, dies with their cones and clips, and
    // crowns all have to be listed before it, since it takes them out of the gum.
    std::vector<Cut> cuts = analogs;
    for (const auto& [tooth, die] : dies->made) {
        cuts.push_back({NameOf(Die, tooth), MeshPtr(die.GetSocketMesh(design.dieOffset)), false, true});
        // The cone from MakeDies is cut out when the parameters make it reach beyond the die;
        // otherwise the socket alone is enough.
        const bool isWider = design.die.ConeHorizontalOffset > 0 || design.die.ConeAngle > 0;
        if (const MeshPtr cone = isWider ? design.Shared(Cone, tooth) : nullptr)
            cuts.push_back({NameOf(Die, tooth), cone, true, true});
        if (const MeshPtr hole = ClipHole(design, tooth, die)) {
            cuts.push_back({NameOf(Fixation, tooth), hole, false, true, design.die.FixationProtection});
            // Stands in the same moved frame as its hole.
            design.Set(Fixation, tooth,
                       xStumpFixation::MakeClip(Moved(design, tooth, false, die.GetBottomFrame()),
                                                design.die.FixationHeight, design.die.FixationShape));
        }
    }
    cuts.insert(cuts.end(), stampOuts->begin(), stampOuts->end());
    if (const Status made = MakeGingivas(design, *dies->base, cuts, job); !made) return made;

    const auto model = modelparts::GetModel(design, *dies->base, cuts, job);
    if (!model) return tl::unexpected(model.error());
    // A part without its place in the model is of no use.
    for (const Role& role : {Die, Gingiva, Fixation})
        std::erase_if(design.meshes, [&](const auto& mesh) {
            // Compares the names from NameOf. A die that could be shaped in MakeDies but no longer
            // here has no cut under its name, so its mesh goes as well.
            return mesh.first.first == role && std::ranges::none_of(cuts, [&](const Cut& cut) {
                       return cut.name == NameOf(role, mesh.first.second);
                   });
        });
    // Both start as one mesh. FusePins and FuseOcclusors later replace Model alone, so Blank still
    // has the model before them.
    design.meshes[{Model, 0}] = design.meshes[{ModelWorkflow::Blank, 0}] = *model;
    return {};
}

// Each pin joins the result of the one before. One that can't be joined is noted, and the model
// stays as it was.
Status FusePins(ModelBuilderDesign& design, Job& job) {
    design.problems.clear();
    // Goes through a copy, since the loop sets and erases entries of the design's own map.
    for (const auto& [part, pin] : std::map(design.meshes)) {
        if (part.first != Pin) continue;
        xPolyDataPtr body = MakePolyData();
        body->ShallowCopy(design.Mesh(Model));
        auto fused = SolidChain(std::move(body), 1, job).Unite("Append Support Pin", pin.get()).Take();
        if (fused)
            design.Set(Model, 0, std::move(*fused));
        else if (fused.error().kind == Failure::Kind::Cancelled)
            return Cancelled();
        else
            Note(design, NameOf(Pin, part.second), fused.error());
        // The pin goes whether it was joined or not, so no loose one is left beside the model.
        design.meshes.erase(part);
    }
    return {};
}

/// The pieces of a body, without the hollows that are closed all around: nothing could drain them.
std::vector<xPolyDataPtr> SolidPieces(xPolyData* body) {
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(body, pieces, false);
    // The surface of a hollow faces inwards, so its signed volume is negative. A block of volume 8
    // with a closed hollow of 1 comes apart into 8 and -1, and the second is dropped. Flat scraps
    // with no volume go too.
    std::erase_if(pieces, [](const xPolyDataPtr& piece) { return SignedVolume(*piece) <= 0; });
    return pieces;
}

/// The ways of dies and analogs into the model, which a plate mustn't close.
std::vector<Cut> FindWaysIn(ModelBuilderDesign& design) {
    // The dies are shaped down to this far below the middle of their line, in place of the floor
    // of a base, which isn't computed here.
    constexpr double Below = 60;
    std::vector<Cut> ways = modelparts::MakeAnalogHoles(design);
    for (const auto& [tooth, middle, out] : design.dieWays) {
        const ml::vec3d up(out);
        // MakeModel drops a die that has no place in the model, though its way may still be
        // listed.
        if (!design.Mesh(Die, tooth)) continue;
        // The die's own direction serves as up too. With the middle at 12 along it, the floor lies
        // at 12 - 60 = -48.
        if (const auto die = xStumpDie::Make(design.margins.at(tooth).points, up,
                                             {up, dot(ml::vec3d(middle), up) - Below}, design.die))
            ways.push_back({NameOf(Die, tooth), MeshPtr(die->GetSocketMesh(design.dieOffset))});
    }
    return ways;
}

/// Makes the plates one with the model. What doesn't touch it stays out, which is told.
Status FuseOcclusors(ModelBuilderDesign& design, Job& job) {
    // The same for all plates, so gathered once.
    const std::vector<Cut> ways = FindWaysIn(design);
    design.problems.clear();
    for (const auto& [part, plate] : std::map(design.meshes)) {
        if (part.first != Occlusor) continue;
        xPolyDataPtr body = MakePolyData();
        body->ShallowCopy(design.Mesh(Model));
        // Counted for each plate anew, because the model changes with each one that is joined.
        const std::size_t before = SolidPieces(body.get()).size();
        xPolyDataPtr free = MakePolyData();
        free->ShallowCopy(plate.get());
        SolidChain opened(std::move(free), static_cast<int>(ways.size()), job);
        // Taken out of the plate before it is joined: a plate that runs across a socket would
        // otherwise close it, and the die couldn't go in.
        for (const Cut& way : ways) opened.Subtract(way.name.toStdString(), way.body.get());
        const auto open = opened.Take();
        auto fused = open ? SolidChain(std::move(body), 1, job).Unite("Append Occlusor", open->get()).Take()
                          : tl::unexpected(open.error());
        if (fused) {
            // Plate and model can enclose a space between them. The body is put together again
            // from its solid pieces, which leaves such hollows out.
            const std::vector<xPolyDataPtr> pieces = SolidPieces(fused->get());
            *fused = MakePolyData();
            std::vector<xPolyData*> all;
            for (const xPolyDataPtr& piece : pieces) all.push_back(piece.get());
            xMeshLibrary::MergePolys(all, fused->get(), true, false);
            // A plate that touches the model adds no piece. If the model was one piece and is two
            // now, the plate floats beside it, so the result is refused and the model stays as
            // before.
            if (pieces.size() > before)
                fused = Fail(Failure::Kind::BadInput, QT_TR_NOOP("it doesn't reach the model."));
        }
        if (fused)
            design.Set(Model, 0, std::move(*fused));
        else if (fused.error().kind == Failure::Kind::Cancelled)
            return Cancelled();
        else
            Note(design, NameOf(Occlusor, part.second), fused.error());
        design.meshes.erase(part);
    }
    return {};
}

/// Takes over what other designs of the project know of the chosen teeth.
void TakeOver(ModelBuilderDesign& design) {
    for (const auto& one : xDocument::GetInstance()->GetReconstructions()) {
        const auto* const other = dynamic_cast<const xReconstruction*>(one.get());
        if (!other) continue;
        // Decides about the static_cast below: the designs of such a reconstruction are
        // CrownDesigns, those of others needn't be.
        const bool areCrowns = dynamic_cast<const Reconstruction<CrownDesign>*>(other);
        const auto isChosen = [&](int tooth) { return design.teeth.count(tooth) > 0; };
        for (const auto& known : other->Take()) {
            if (known->jaw != design.jaw) continue;
            const auto* const restored = areCrowns ? static_cast<const CrownDesign*>(known.get()) : nullptr;
            xPolyData &scan = *design.Mesh(Model), *const itsScan = known->Mesh(Model);
            // Scans count as the same if they have equally many points; where the points lie isn't
            // compared.
            const bool isSameScan = itsScan && itsScan->GetNumberOfPoints() == scan.GetNumberOfPoints();
            for (const auto& [tooth, found] : known->implants) {
                if (!found.IsRegistered() || !design.teeth.count(tooth)) continue;
                // If several designs know the tooth, the last one wins.
                design.implants[tooth] = found;
                // Another scan needn't show the scan bodies. The same one may have been moved.
                if (!isSameScan) ::ScanBodies::Remember(design.implants[tooth], scan);
                for (const auto& [role, part] :
                     {std::pair(Roles::ScanBody, ImplantPart::Marker), {Roles::Implant, ImplantPart::Implant}})
                    if (const MeshPtr mesh = ::ScanBodies::Placed(found, part)) design.meshes[{role, tooth}] = mesh;
            }
            // The mesh of a bridge is stored under one number but covers several teeth. For crowns
            // it is taken if any of its teeth is chosen, even if the one it is stored under isn't.
            for (const auto& [part, mesh] : known->meshes)
                if (part.first == CrownWorkflow::Finished &&
                    (isChosen(part.second) ||
                     (restored && std::ranges::any_of(restored->TeethOf(part.second), isChosen))))
                    design.meshes[{Restoration, part.second}] = mesh;
            if (!restored) continue;
            // A line still being drawn isn't taken over, as dies need a closed one.
            for (const auto& [tooth, line] : restored->margins)
                if (line.IsDefined() && isChosen(tooth)) design.margins[tooth] = line;
        }
    }
}

// The flag for the other jaw has to be set first, since TakeRemembered is told by it whether the
// jaw stands alone. TakeOver comes last and needs the scan and the teeth in place. If the scans
// can't be taken, their error is passed on.
Result<std::vector<ModelBuilderDesign>> Begin(const WorkflowCase& material) {
    auto start = TakeJawScans<ModelBuilderDesign>(material);
    if (start)
        for (ModelBuilderDesign& design : *start) {
            design.hasOtherJaw = start->size() > 1;
            ModelWorkflow::TakeRemembered(design, !design.hasOtherJaw);
            TakeOver(design);
        }
    return start;
}

bool HasTeeth(const ModelBuilderDesign& design) {
    return !design.teeth.empty();
}

/// It needs no base, and nothing is to come off it.
bool IsWholeAlready(const ModelBuilderDesign& design) {
    // An empty mesh is ruled out before it is asked whether it is closed.
    xPolyData* const scan = design.Mesh(Model);
    return design.teeth.empty() && scan && scan->HasPointsPolys() && xMeshLibrary::IsMeshClosed(scan);
}

bool HasOtherJaw(const ModelBuilderDesign& design) {
    return design.hasOtherJaw;
}

/// Teeth whose stumps can still become dies.
bool HasOthers(const ModelBuilderDesign& design) {
    // Once dies were made, this no longer leads back to the stumps, even if teeth without an
    // implant remain.
    return design.dieWays.empty() && std::ranges::any_of(design.teeth, [&](const auto& tooth) {
               return !design.implants.Registered(tooth.first);
           });
}

}  // namespace

// Makes the dies for the user to look at, with cones and named replicas, and places their clips.
// The model isn't cut here: MakeModel shapes the dies again and makes their sockets, for those
// that got a mesh.
Status ModelBuilderWorkflow::MakeDies(ModelBuilderDesign& design, Job& job) {
    design.problems.clear();
    // Taken aside before Forget removes them from the design. The names are used up by one run, so
    // WithLetters has to supply them again for the next.
    std::map<int, MeshPtr> letters;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Letters) letters[part.second] = mesh;
    Forget(design, {Die, Cone, Replica, Letters});
    ForgetClips(design, false);
    design.hasNamedReplicas = design.die.ShowReplica && !letters.empty();
    // Without a line such a tooth isn't among the Stumps that ShapeDies goes through, and would be
    // left out without a word.
    for (const auto& [tooth, type] : design.teeth)
        if (const auto line = design.margins.find(tooth); !design.implants.Registered(tooth) && design.GetsDie(tooth) &&
                                                          (line == design.margins.end() || !line->second.IsDefined()))
            Note(design, NameOf(Die, tooth), {Failure::Kind::NotFound, QT_TR_NOOP("the tooth has no margin line.")});
    const auto dies = ShapeDies(
        design, [&](int tooth) { return design.GetsDie(tooth); }, modelparts::MakeAnalogHoles(design), job);
    if (!dies) return tl::unexpected(dies.error());
    for (const auto& [tooth, die] : dies->made) {
        const QString name = NameOf(Die, tooth);
        auto part = die.GetStumpDieMesh(dies->base->Body.get(), job);
        // No hole if the die has failed already, which keeps the first error, or if dies get no
        // clips.
        if (const MeshPtr hole = part ? ClipHole(design, tooth, die) : nullptr) {
            const abutments::Frame bottom = Moved(design, tooth, false, die.GetBottomFrame());
            // Listed before the width is checked, so the clip's place is known even when the die
            // turns out too narrow there.
            design.clips.push_back(
                {tooth, 0, ml::vec3f(bottom.origin), ml::vec3f(bottom.z), design.die.FixationHeight});
            // Measured at the moved place. With a FixationMinThickness of 0.5 the die needs 0.3 +
            // 0.5 = 0.8 around the clip's own radius.
            if (die.GetBottomRadius(ml::vec3f(bottom.origin)) <
                xStumpFixation::GetRadius() + WallAroundClip + design.die.FixationMinThickness)
                part = Fail(Failure::Kind::BadInput, QT_TR_NOOP("it is too narrow for a fixation."));
            else
                part = SolidChain(std::move(*part), 1, job).Subtract(name.toStdString(), hole.get()).Take();
        }
        if (part) {
            // Cone and replica are derived from the die's mesh, so both have to be made before it
            // is handed over to the design below.
            if (auto cone = die.GetStumpDieConeMesh(part->get())) design.Set(Cone, tooth, std::move(cone));
            if (design.die.ShowReplica) {
                // A tooth without letters gets a null entry here and so a replica without a name.
                // If the replica fails, the die itself is kept.
                auto replica = die.GetStumpDieReplicaMesh(part->get(), letters[tooth].get(), job);
                if (replica)
                    design.Set(Replica, tooth, std::move(*replica));
                else if (replica.error().kind == Failure::Kind::Cancelled)
                    return Cancelled();
                else
                    Note(design, NameOf(Replica, tooth), replica.error());
            }
            design.Set(Die, tooth, std::move(*part));
        } else if (part.error().kind == Failure::Kind::Cancelled)
            return Cancelled();
        else
            Note(design, name, part.error());
    }
    return {};
}

// Finds the places alone and makes no meshes. MakeModel places the clips again by the same rules,
// so what is noted here would fail there too.
Status ModelBuilderWorkflow::PlaceGumClips(ModelBuilderDesign& design, Job& job) {
    design.problems.clear();
    ForgetClips(design, true);
    if (!design.gumFixation.ApplyFixation) return {};
    // The base gives the surface for the thickness and the floor for the height of each clip.
    const auto base = modelparts::GetBase(design, modelparts::MakeAnalogHoles(design), job);
    if (!base) return tl::unexpected(base.error());
    for (const GumPiece& piece : FindGumPieces(design, (*base)->Up)) {
        if (!IsFree(design, piece))
            Note(design, NameOf(Fixation, piece.number),
                 {Failure::Kind::BadInput, QT_TR_NOOP("an implant or a die takes its place.")});
        else if (const auto clip = PlaceGumClip(design, **base, piece))
            design.clips.push_back(*clip);
        else
            Note(design, NameOf(Fixation, piece.number), clip.error());
    }
    return {};
}

// The way is kept as given, and Moved takes off its part along the axis when the clip is placed.
// The list of clips still has the old place until MakeDies or PlaceGumClips runs again.
Act<ModelBuilderDesign> ModelBuilderWorkflow::MoveClip(int jaw, int number, bool isGum, const ml::vec3f& way) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        const auto known = std::ranges::find_if(
            design.clipMoves, [=](const ClipMove& move) { return move.number == number && bool(move.isGum) == isGum; });
        // Moves add up: 1 to the side and then another 0.5 make 1.5 from the middle.
        if (known == design.clipMoves.end())
            design.clipMoves.push_back({number, isGum, way});
        else
            known->way += way;
        return {};
    };
}

Act<ModelBuilderDesign> ModelBuilderWorkflow::SetAnalog(int tooth,
                                                        const std::shared_ptr<const xImplantLibraryEntry>& implant) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        const auto found = design.implants.find(tooth);
        if (found == design.implants.end()) return {};
        found->second.implant = implant;
        // Remembered once, however often the user changes the choice.
        if (!std::ranges::count(design.analogsChosen, tooth)) design.analogsChosen.push_back(tooth);
        QStringList problems = design.problems.split('\n', Qt::SkipEmptyParts);
        // Has to read exactly like the noted line, name and text, to be found. Other problems stay
        // on the list.
        problems.removeAll(NameOf(Analog, tooth) + ": " + QObject::tr(modelparts::NoAnalog));
        design.problems = problems.join('\n');
        // An implant without an analog takes the old mesh away, as that belongs to the choice
        // before.
        if (const MeshPtr analog = ::ScanBodies::Placed(found->second, ImplantPart::Analog))
            design.meshes[{Analog, tooth}] = analog;
        else
            design.meshes.erase({Analog, tooth});
        return {};
    };
}

// Replaces all pins, those of an earlier call included. Each jaw gets its own half of the same
// pins, picked by whether it is the Maxilla.
Act<ModelBuilderDesign> ModelBuilderWorkflow::SetPins(const std::vector<SupportPin>& pins) {
    return [=](ModelBuilderDesign& design, Job& job) -> Status {
        design.problems.clear();
        design.pins = pins;
        Forget(design, {Pin});
        // Pins are numbered from 1, so the one at index 0 is stored and noted as 1.
        for (int i = 0; i < static_cast<int>(pins.size()); ++i) {
            auto half = MakeSupportPin(pins[i], design.Mesh(Model), design.jaw == xDocument::Maxilla, job);
            if (half)
                design.Set(Pin, i + 1, std::move(*half));
            else if (half.error().kind == Failure::Kind::Cancelled)
                return Cancelled();
            else
                Note(design, NameOf(Pin, i + 1), half.error());
        }
        return {};
    };
}

Act<ModelBuilderDesign> ModelBuilderWorkflow::AddOcclusor(const OcclusorBodies& bodies) {
    return [=](ModelBuilderDesign& design, Job& job) -> Status {
        // The first free number, so a plate added after one was removed can take its place.
        int number = 1;
        while (design.Mesh(Occlusor, number)) ++number;
        xPolyDataPtr plate = MakePolyData();
        // Both jaws' designs share these bodies, and UniteOverlaps changes the mesh that it is
        // given. So each works on a full copy.
        plate->DeepCopy((design.jaw == xDocument::Maxilla ? bodies.upper : bodies.lower).get());
        if (const Status united = UniteOverlaps(plate.get(), job); !united) return united;
        design.Set(Occlusor, number, std::move(plate));
        // Kept with the lower jaw alone, or it would show up twice. It has the number of its
        // plate, by which RemoveOcclusors finds it.
        if (bodies.others && design.jaw == xDocument::Mandible) design.meshes[{OcclusorPart, number}] = bodies.others;
        return {};
    };
}

Act<ModelBuilderDesign> ModelBuilderWorkflow::RemoveOcclusors(bool onlyLast) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        // Stays 0 if there is no plate; as plates are numbered from 1, nothing is removed then
        // when the last one is asked for.
        int last = 0;
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Occlusor) last = std::max(last, part.second);
        std::erase_if(design.meshes, [&](const auto& mesh) {
            const auto& [role, number] = mesh.first;
            return (role == Occlusor || role == OcclusorPart) && (!onlyLast || number == last);
        });
        return {};
    };
}

Act<ModelBuilderDesign> ModelBuilderWorkflow::SetDieDirection(const ml::vec3f& way, std::optional<int> only) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        // Out of the upper jaw means down, out of the lower one up. A way with z = 0.8 would lead
        // into the upper jaw, as 0.8 * -1 < 0, so its lines keep their direction. A way with z = 0
        // is accepted for both.
        const bool leadsIn = way.z * (design.jaw == xDocument::Maxilla ? -1.f : 1.f) < 0;
        for (auto& [tooth, line] : design.margins)
            if (!leadsIn && (!only || tooth == *only)) line.direction = way;
        return {};
    };
}

// Has to run before MakeDies, which takes the letters and drops them from the design.
Act<ModelBuilderDesign> ModelBuilderWorkflow::WithLetters(const std::map<int, MeshPtr>& letters) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        for (const auto& [tooth, mesh] : letters)
            if (design.teeth.count(tooth)) design.meshes[{Letters, tooth}] = mesh;
        return {};
    };
}

Act<ModelBuilderDesign> ModelBuilderWorkflow::SetAnalogParams(std::optional<int> only,
                                                              const TAnalogLibraryEntryParams& params) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        for (const auto& [tooth, found] : design.implants) {
            if (!design.teeth.count(tooth) || (only && tooth != *only)) continue;
            // Which of both sets the gap depends on the library. The other one wasn't shown.
            const TAnalogLibraryEntryParams before = design.analogs.Of(tooth);
            TAnalogLibraryEntryParams now = params;
            // A negative Offset means that the user was shown the XYOffset. With 0.08 and -1 given
            // and a step of 2 known before, the tooth gets 0.08 and keeps the 2.
            if (params.Offset < 0)
                now.Offset = before.Offset;
            else
                now.XYOffset = before.XYOffset;
            design.analogs[tooth] = {now};
        }
        return {};
    };
}

Act<ModelBuilderDesign> ModelBuilderWorkflow::SetExtrusion(std::optional<int> only,
                                                           const TMarginLineExtrusionParams& params) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        for (auto& [tooth, shape] : design.extrusions) {
            if (only && tooth != *only) continue;
            // The diameter fits the gum of one tooth, as DefineExtrusions measured it. When a
            // shape is set for all teeth, each keeps its own.
            const float diameter = only ? params.Diameter : shape.Diameter;
            shape = {params};
            shape.Diameter = diameter;
        }
        return {};
    };
}

Act<ModelBuilderDesign> ModelBuilderWorkflow::SetGingivaSlots(int jaw, const std::vector<xMarginLine>& lines,
                                                              const std::vector<float>& heights,
                                                              const std::vector<std::vector<ml::vec3f>>& bottoms) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        design.gingivaSlots.clear();
        design.gingivaBottoms.clear();
        // Heights stay a plain list in the order of the lines, while slots and bottoms are keyed
        // by number. FindGumPieces reads them with number - 1.
        design.gingivaHeights = heights;
        for (const xMarginLine& slot : lines) {
            const int number = static_cast<int>(design.gingivaSlots.size()) + 1;
            design.gingivaSlots[number] = slot;
            // Needs an entry for each line, if only an empty one. Empty ones aren't stored, and
            // FindGumPieces then leaves the bottom straight below the line.
            if (!bottoms[number - 1].empty()) design.gingivaBottoms[number] = bottoms[number - 1];
        }
        return {};
    };
}

Act<ModelBuilderDesign> ModelBuilderWorkflow::SetMargin(const xMarginLine& line) {
    return [=](ModelBuilderDesign& design, Job&) -> Status {
        if (!design.teeth.count(line.tooth)) return {};
        design.margins[line.tooth] = line;
        // A line that isn't finished but has seeds is kept, so the user can go on drawing. One
        // without seeds amounts to removing it.
        if (!line.IsDefined() && line.seeds.empty()) design.margins.erase(line.tooth);
        return {};
    };
}

// clang-format off
const Workflow<ModelBuilderDesign> ModelBuilderWorkflow::Table =
    Workflow<ModelBuilderDesign>(24, "ModelBuilderReconstruction", QT_TR_NOOP("Model Builder"))
        .use({Restoration})
        .step(ModelEdit, QT_TR_NOOP("Model Edit"), "ModelEdit").shows({{Model, 1}})
            .next(0, BoundaryExtrude, QT_TR_NOOP("Boundary Extrude"), {ModelWorkflow::NeedsScan}).when(std::not_fn(IsWholeAlready))
            .next(1, AddText, QT_TR_NOOP("Add Text"), {MakeModel}).when(IsWholeAlready)
        .step(BoundaryExtrude, QT_TR_NOOP("Boundary Extrude"), "ModelShape").shows({{Model, 1}})
            .next(0, ScanBodies, QT_TR_NOOP("Implant Analogs"), {ModelWorkflow::NeedsScan}).when(HasTeeth)
            .next(1, StumpSlots, QT_TR_NOOP("Stump Slots"), {ModelWorkflow::NeedsScan, ::ScanBodies::NeedSameScan, OpenGum}).when(HasTeeth)
            .next(2, AddText, QT_TR_NOOP("Add Text"), {ModelWorkflow::NeedsScan, ::ScanBodies::NeedSameScan, OpenGum, MakeModel})
            .next(3, GingivaSlots, QT_TR_NOOP("Gingiva Slots"), {ModelWorkflow::NeedsScan, ::ScanBodies::NeedSameScan, OpenGum})
        .step(ScanBodies, QT_TR_NOOP("Scan Bodies"), "ScanBodies").makes({Roles::ScanBody, Roles::Implant})
            .shows({{Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}})
            .next(0, ImplantExtrusions, QT_TR_NOOP("Next Step"), {::ScanBodies::NeedSameScan, OpenGum, DefineExtrusions})
        .step(ImplantExtrusions, QT_TR_NOOP("Implant Extrusions"), "ImplantExtrusions").makes({Gum, Analog})
            .shows({{Gum, 0.5}, {Analog, 1}})
            .next(0, ImplantAnalogs, QT_TR_NOOP("Next Step"))
        .step(ImplantAnalogs, QT_TR_NOOP("Implant Analogs"), "ModelAnalogs")
            .shows({{Gum, 0.5}, {Analog, 1}, {Roles::Implant, 1}})
            .next(0, StumpSlots, QT_TR_NOOP("Stump Slots")).when(HasOthers)
            .next(1, AddText, QT_TR_NOOP("Add Text"), {MakeModel})
            .next(2, GingivaSlots, QT_TR_NOOP("Gingiva Slots"))
        .step(GingivaSlots, QT_TR_NOOP("Gingiva Slots"), "GingivaSlots").shows({{Model, 1}})
            .next(0, StumpSlots, QT_TR_NOOP("Stump Slots")).when(HasOthers)
            .next(1, AddText, QT_TR_NOOP("Add Text"), {MakeModel})
            .next(2, GingivaFixations, QT_TR_NOOP("Gingiva Fixations"), {PlaceGumClips})
        .step(GingivaFixations, QT_TR_NOOP("Gingiva Fixations"), "GingivaFixations").shows({{Model, 0.5}})
            .next(0, StumpSlots, QT_TR_NOOP("Stump Slots")).when(HasOthers)
            .next(1, AddText, QT_TR_NOOP("Add Text"), {MakeModel})
        .step(StumpSlots, QT_TR_NOOP("Stump Slots"), "StumpSlots").shows({{Model, 1}})
            .next(0, DetachableDies, QT_TR_NOOP("Next Step"), {MakeDies})
        .step(DetachableDies, QT_TR_NOOP("Detachable Dies"), "StumpDies").makes({Die, Cone, Replica})
            .shows({{Model, 0.3}, {Die, 1}, {Cone, 0.5}, {Replica, 1}, {Analog, 0.5}})
            .next(0, AddText, QT_TR_NOOP("Add Text"), {MakeModel})
            .next(1, DieGingivaSlots, QT_TR_NOOP("Gingiva Slots"))
            .next(2, Review, QT_TR_NOOP("Review"), {MakeModel})
            .next(3, SupportPins, QT_TR_NOOP("Support Pins"), {MakeModel}).when(HasOtherJaw)
            .next(4, Occlusors, QT_TR_NOOP("Occlusor"), {MakeModel}).when(HasOtherJaw)
        .step(DieGingivaSlots, QT_TR_NOOP("Gingiva Slots"), "GingivaSlots").shows({{Model, 1}})
            .next(0, AddText, QT_TR_NOOP("Add Text"), {MakeModel})
            .next(1, GingivaFixations, QT_TR_NOOP("Gingiva Fixations"), {PlaceGumClips})
            .next(2, Review, QT_TR_NOOP("Review"), {MakeModel})
            .next(3, SupportPins, QT_TR_NOOP("Support Pins"), {MakeModel}).when(HasOtherJaw)
            .next(4, Occlusors, QT_TR_NOOP("Occlusor"), {MakeModel}).when(HasOtherJaw)
        .step(AddText, QT_TR_NOOP("Add Text"), "ModelText").makes({ModelWorkflow::Blank, Gingiva, Fixation})
            .shows({{Model, 1}, {Die, 1}, {Gingiva, 1}, {Fixation, 1}})
            .next(0, Review, QT_TR_NOOP("Review"))
            .next(1, SupportPins, QT_TR_NOOP("Support Pins")).when(HasOtherJaw)
            .next(2, Occlusors, QT_TR_NOOP("Occlusor")).when(HasOtherJaw)
        .step(SupportPins, QT_TR_NOOP("Support Pins"), "SupportPins").makes({Pin})
            .shows({{Model, 1}, {Die, 1}, {Gingiva, 1}, {Fixation, 1}, {Pin, 1}})
            .next(0, Review, QT_TR_NOOP("Next Step"), {FusePins})
        .step(Occlusors, QT_TR_NOOP("Occlusor"), "Occlusors").makes({Occlusor, OcclusorPart})
            .shows({{Model, 1}, {Die, 1}, {Gingiva, 1}, {Fixation, 1}, {Occlusor, 1}, {OcclusorPart, 1}})
            .next(0, Review, QT_TR_NOOP("Next Step"), {FuseOcclusors})
        .step(Review, QT_TR_NOOP("Review"), "ModelReview")
            .shows({{Model, 1}, {Die, 1}, {Gingiva, 1}, {Fixation, 1}, {OcclusorPart, 1}});
// clang-format on

std::unique_ptr<xReconstruction> ModelBuilderWorkflow::SetUp(
    const WorkflowTable::Designs& hosts,
    const std::function<void(const Design& host, ModelBuilderDesign& model)>& take) {
    // Starts a model from designs that are already open, one for each jaw of the hosts, instead of
    // from the scans of a case.
    WorkflowTable::Designs start;
    for (const auto& host : hosts) {
        const auto model = std::make_shared<ModelBuilderDesign>();
        model->step = ModelEdit;
        model->jaw = host->jaw;
        // Shared with the host, not copied. A host without a Model mesh makes at throw.
        model->meshes[{Model, 0}] = host->meshes.at({Model, 0});
        model->hasOtherJaw = hosts.size() > 1;
        // The caller fills in what the host knows once jaw and scan are set, and before the
        // remembered settings are taken.
        take(*host, *model);
        ModelWorkflow::TakeRemembered(*model, !model->hasOtherJaw);
        start.push_back(model);
    }
    return Guests::Open<ModelBuilderDesign>(Table, start);
}

// Begin is the way in from a case; SetUp is the one from other designs. Both lead into the same
// Table.
void ModelBuilderWorkflow::Register() {
    Workflows::Register<ModelBuilderDesign>(
        Table, "AnalogsModel",
        QT_TR_NOOP("<b>Requirements:<ul><li>Scan of each jaw that gets a model<li>Teeth with an implant or a prepared "
                   "stump, if they are to get an analog or a die that comes out</ul>"),
        Begin);
}
