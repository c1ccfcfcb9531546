/*
 * Builds the columns that hold sleeves and joins them to the pieces of a guide. AttachPins
 * finishes the base first, with a column and the bores for each pin, and only then frees the other
 * pieces from it, by way of MakeRooms and KeepOffBase. MakePlate makes the body over the bone, and
 * AttachSleeves gives a piece its implant columns and connectors. Both attaching methods unite all
 * columns before they cut bores, so that no later column closes an earlier bore.
 */
#include "VexelCAD/library/stackedguides/GuideSupports.h"

#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/models/OrientedBox.h"
#include "VexelCAD/library/models/SweepBody.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

using ml::vec3d;

namespace stacked {

namespace {

constexpr double Pi = std::numbers::pi, Radians = Pi / 180;

ml::frame FrameOf(const GuideSleeve& sleeve) {
    const SleeveAxes axes(sleeve);
    return {sleeve.Origin, axes.x, axes.y, axes.z};
}

/// Bars like the rays of a star.
Result<xPolyDataPtr> AddNotches(xPolyDataPtr body, const ml::frame& frame, const SupportShape& shape, Job& job) {
    constexpr double Inside = 0.5;  // they begin within the column
    const double radius = shape.Diameter / 2;
    SolidChain chain(std::move(body), shape.Notches, job);
    for (int i = 0; i < shape.Notches; ++i) {
        // Even steps from `NotchesRotation` on: four bars at 180 stand at 180, 270, 360 and 450
        // degrees.
        const double turn = shape.NotchesRotation * Radians + 2 * Pi * i / shape.Notches;
        const vec3d x = frame.x * std::cos(turn) + frame.y * std::sin(turn), y = cross(frame.z, x);
        const vec3d zero(dot(frame.origin, x), dot(frame.origin, y), dot(frame.origin, frame.z));
        const double half = shape.NotchesThickness / 2;
        // With a diameter of 5 and a length of 1, the bar runs from 2 to 3.5 mm off the axis. The
        // half millimetre within the column gives the union a volume to share, not just a touching
        // face.
        const Box bar{zero + vec3d(radius - Inside, -half, 0),
                      zero + vec3d(radius + shape.NotchesLength, half, shape.NotchesHeight)};
        chain.Unite("Notches", MakeBoxes({bar}, {x, y, frame.z}).get());
    }
    return chain.Take();
}

/// How high the inner end of a support reaches down.
double LowestOf(const Support& support, const ml::frame& level) {
    const vec3d z = normalized(support.Held.Sleeve.Direction);
    const vec3d end = support.Held.Sleeve.Origin + z * support.Held.Sleeve.Height;
    const double along = dot(z, level.z);
    // The end is a disc, so its rim lies lower than its middle by the radius times the sine of the
    // tilt: 1.25 mm for a diameter of 5 at 30 degrees. The max keeps rounding from putting a
    // negative number under the root.
    return dot(end - level.origin, level.z) - support.Shape.Diameter / 2 * std::sqrt(std::max(0., 1 - along * along));
}

void SubtractBores(SolidChain& chain, const std::vector<Support>& supports) {
    for (const Support& support : supports)
        for (xPolyData* const bore : support.Held.Bores) chain.Subtract("The sleeve of " + support.Held.Name, bore);
}

}  // namespace

Result<xPolyDataPtr> MakeSupport(const GuideSleeve& sleeve, const SupportShape& shape, double length, double grow,
                                 Job& job) {
    ml::frame frame = FrameOf(sleeve);
    // The outer end moves back by `grow` and `whole` adds it twice, so both ends gain: 10 mm grown
    // by 0.1 runs from -0.1 to 10.1.
    frame.origin -= frame.z * grow;
    const double radius = shape.Diameter / 2 + grow, whole = length + 2 * grow;
    // At most half the radius or the length, so that the arc leaves some flat end and some wall: a
    // roundness of 3 on a radius of 2.5 becomes 1.25.
    const double round = std::min<double>(shape.Roundness, std::min(radius, whole) / 2);
    bars::Outline outline{{0, 0}};
    outline.push_back({radius - round, 0});
    bars::AddArc(outline, {radius - round, round}, round, -Pi / 2, 0);
    // At 5 degrees, 10 mm of length widen the inner end by 0.87 mm. The outline begins and ends on
    // the axis, so that turning it gives a body without a hole.
    outline.push_back({radius + whole * std::tan(shape.Angle * Radians), whole});
    outline.push_back({0, whole});
    xPolyDataPtr body = bars::Revolve(outline, frame);
    if (shape.Notches > 0 && shape.NotchesHeight > 0 && shape.NotchesLength > 0)
        return AddNotches(std::move(body), frame, shape, job);
    return body;
}

// Works on a copy, so `body` stays as it is. A negative distance makes it narrower, which
// MarkLevel relies on. A smaller `spacing` is meant for finer sampling of the volume.
Result<xPolyDataPtr> Grow(xPolyData* body, float distance, Job& job, double spacing) {
    xPolyDataPtr grown = MakePolyData();
    xMeshLibrary::CopyMesh(body, grown.get(), false, false);
    const int samples = xVolumeLibrary::EstimateVolumeSamples(grown.get(), spacing);
    if (const auto done =
            xVolumeLibrary::MeshVolumeOffset(grown.get(), distance, true, 0, true, samples, false, {}, job);
        !done)
        return tl::unexpected(done.error());
    return grown;
}

double ReachOf(const GuideSleeve& sleeve, const SupportShape& shape, xPolyData* patient) {
    return SupportHeight(patient, sleeve) + shape.Diameter / 2;
}

// Moves the base out of `pieces` at once, and each other piece in its turn. After a failure they
// aren't whole any more, so a caller who wants to go back has to keep its own.
Status AttachPins(GuidePieces& pieces, const std::vector<Support>& pins, xPolyData* patient, const GuideLevels& levels,
                  Job& job) {
    xPolyDataPtr base = std::move(pieces.Base);
    for (const Support& pin : pins) {
        auto column = MakeSupport(pin.Held.Sleeve, pin.Shape, ReachOf(pin.Held.Sleeve, pin.Shape, patient), 0, job);
        if (!column) return tl::unexpected(column.error());
        const std::string step = "The support of " + pin.Held.Name;
        // The patient is taken out of the column before the union, so that the base gains nothing
        // that reaches into it.
        const auto over = SolidChain(std::move(*column), 2, job).Subtract(step, patient).DropSmall(step, 1).Take();
        if (!over) return tl::unexpected(over.error());
        auto united = SolidChain(std::move(base), 1, job).Unite(step, over->get()).Take();
        if (!united) return tl::unexpected(united.error());
        // Asked after each pin, so that the message names the right one, and before KeepLargest,
        // which would drop a loose column silently. It counts on a base that comes in as one
        // region.
        if ((*united)->GetNumberOfRegions() > 1)
            return Fail(Failure::Kind::BadInput, "The fixation base doesn't reach the support of " + pin.Held.Name +
                                                     ". Go back and make the guide larger there, or the base thicker.");
        base = std::move(*united);
    }
    SolidChain held(std::move(base), static_cast<int>(pins.size()) + 1, job);
    SubtractBores(held, pins);
    auto whole = held.KeepLargest("Fixation Base").Take();
    if (!whole) return tl::unexpected(whole.error());
    pieces.Base = std::move(*whole);

    const std::pair<const char*, xPolyDataPtr*> others[]{
        {"Pin Guide", &pieces.PinGuide}, {"Osteotomy Guide", &pieces.Platform}, {"Carrier Guide", &pieces.Carrier}};
    const auto rooms = MakeRooms(pins, patient, levels, job);
    if (!rooms) return tl::unexpected(rooms.error());
    for (const auto& [name, piece] : others) {
        if (!*piece) continue;
        auto free = KeepOffBase(std::move(*piece), name, pins, *rooms, pieces.Base.get(), job);
        if (!free) return tl::unexpected(free.error());
        *piece = std::move(*free);
    }
    return {};
}

// Each room is a pin's column, larger by the gap but by 0.1 mm at least, and drawn out 40 mm
// against the way out of the jaw. A piece that has lost these rooms has nothing beneath a column
// that would catch when it is lifted off.
Result<std::vector<xPolyDataPtr>> MakeRooms(const std::vector<Support>& pins, xPolyData* patient,
                                            const GuideLevels& levels, Job& job) {
    constexpr double WayOff = 40;
    constexpr double Apart = 0.1;  // printed pieces would jam otherwise
    std::vector<xPolyDataPtr> rooms;
    for (const Support& pin : pins) {
        const double length = ReachOf(pin.Held.Sleeve, pin.Shape, patient);
        const auto room = MakeSupport(pin.Held.Sleeve, pin.Shape, length, std::max(levels.Gap, Apart), job);
        if (!room) return tl::unexpected(room.error());
        auto swept = SweepBody(room->get(), levels.Reduction.z * -WayOff, job);
        if (!swept) return tl::unexpected(swept.error());
        rooms.push_back(std::move(*swept));
    }
    return rooms;
}

Result<xPolyDataPtr> KeepOffBase(xPolyDataPtr piece, const std::string& step, const std::vector<Support>& pins,
                                 const std::vector<xPolyDataPtr>& rooms, xPolyData* base, Job& job) {
    SolidChain chain(std::move(piece), 2 * static_cast<int>(pins.size()) + 2, job);
    for (const xPolyDataPtr& room : rooms) chain.Subtract(step, room.get());
    SubtractBores(chain, pins);
    // The largest part is chosen last, as any of the cuts before may split something off.
    return chain.Subtract(step, base).KeepLargest(step).Take();
}

Result<xPolyDataPtr> MakePlate(const std::vector<ml::vec3f>& outline, xPolyData* reduced, float away, double least,
                               const GuideLevels& levels, Job& job) {
    constexpr double Deep = 1000;
    const std::string step = "Carrier Guide Outline";
    xPolyDataPtr plate = MakePrism(outline, levels.Reduction, levels.Gap, levels.Carrier);
    if (!plate) return Fail(Failure::Kind::BadInput, step + ": the curve doesn't enclose an area.");
    auto room = Grow(reduced, away, job);
    // Ends the room `least` below the carrier, so that high bone can't thin the plate further:
    // with the carrier at 3 and 1 mm to keep, nothing is taken out above 2.
    if (room && least > 0) room = KeepBetween(room->get(), levels.Reduction, -Deep, levels.Carrier - least, step, job);
    if (!room) return room;
    return SolidChain(std::move(plate), 2, job).Subtract(step, room->get()).KeepLargest(step).Take();
}

Result<xPolyDataPtr> AttachSleeves(xPolyData* piece, const std::vector<Support>& sleeves,
                                   const std::vector<xPolyData*>& joined, xPolyData* base, double from,
                                   const GuideLevels& levels, Job& job) {
    constexpr double Deep = 100, High = 1000;
    // Faces that only touch or coincide would leave no sound body: on a plate columns begin within it, and else above
    // the guide's underside, beneath which is the bone.
    const double overlap = from > levels.Gap ? 0.05 : -0.02;
    const std::string step = "Sleeve Supports";
    SolidChain chain(piece, static_cast<int>(joined.size() + 3 * sleeves.size()) + 2, job);
    for (const Support& sleeve : sleeves) {
        const auto column = MakeSupport(sleeve.Held.Sleeve, sleeve.Shape, Deep, 0, job);
        if (!column) return tl::unexpected(column.error());
        const std::string own = step + ": " + sleeve.Held.Name;
        // On a plate at 3 mm the column begins at 2.95; from a height of 0 without a gap it begins
        // at 0.02.
        double low = from - overlap;
        // Only ever lowers the foot: a sleeve that ends higher than `low` doesn't shorten its
        // column.
        if (sleeve.IsWhole) low = std::min(low, LowestOf(sleeve, levels.Reduction));
        const auto cut = KeepBetween(column->get(), levels.Reduction, low, High, own, job);
        if (!cut) return tl::unexpected(cut.error());
        chain.Unite(own, cut->get());
    }
    for (xPolyData* const body : joined) chain.Unite("Connector", body);
    SubtractBores(chain, sleeves);
    // Crumbs go first, as they would count as regions below. KeepLargest in this place would drop
    // a column that isn't joined, and the check would pass without it.
    auto whole = chain.Subtract(step, base).DropSmall(step, 0.01).Take();
    if (!whole) return whole;
    if ((*whole)->GetNumberOfRegions() > 1)
        return Fail(
            Failure::Kind::BadInput,
            "The sleeve supports aren't joined to the guide. Let the connectors reach all of them, and the guide.");
    std::vector<GuideSupport> held;
    // FinishGuide gets copies in which the sleeve's diameter is that of its column; the caller's
    // supports keep theirs.
    for (const Support& sleeve : sleeves) {
        held.push_back(sleeve.Held);
        held.back().Sleeve.Diameter = sleeve.Shape.Diameter;
    }
    return FinishGuide(whole->get(), held, {}, {}, nullptr, job);  // looks whether each sleeve has its way and its wall
}

}  // namespace stacked
