/*
 * Arranges single slices into a volume with evenly spaced levels, or refuses with a reason the
 * user can read. Slices without positions first get them from their locations or numbers; then
 * they are sorted along the normal of the images and thinned if there are too many. From their
 * places comes one even gap, and each level then points to a slice, to two slices to be mixed, or
 * to none. Doubts that don't prevent opening become warnings. Later steps rely on earlier checks,
 * such as directions of unit length and places that ascend from 0.
 */
#include "VexelOpen/study/series/SliceStack.h"

#include <algorithm>
#include <numeric>

#include "VexelOpen/study/ImageDicomData.h"

namespace {

auto Refuse(const QString& why) {
    return Fail(Failure::Kind::BadInput, why.toStdString());
}

Vec RowOf(const ImageDicomData& h) {
    return {h.directionCosines[0], h.directionCosines[1], h.directionCosines[2]};
}
Vec ColumnOf(const ImageDicomData& h) {
    return {h.directionCosines[3], h.directionCosines[4], h.directionCosines[5]};
}

constexpr char check[] = " Before planning, check a known length, and that left and right are as in the patient.";

/// Places slices that only tell how far along the patient they lie.
Status StackByLocation(std::vector<Slice>& slices, QStringList& warnings) {
    const ImageDicomData& header = *slices.front().header;
    const Vec normal = NormalOf(header);
    std::size_t axis = 0;
    // Finds the patient axis that the normal follows most closely; the location is entered along
    // it and the other two coordinates stay 0. A value below 0.9999 means a tilt of more than
    // about 0.8 degrees.
    for (std::size_t a = 1; a < 3; ++a)
        if (std::abs(normal[a]) > std::abs(normal[axis])) axis = a;
    // Tilted slices are shifted against each other, nobody knows by how much.
    if (std::abs(header.gantryTilt) > 0.1 || std::abs(normal[axis]) < 0.9999)
        return Refuse(
            "The images were taken at an angle and don't tell where they lie, so the study has no true shape.");
    for (Slice& slice : slices) {
        slice.position = {};
        slice.position[axis] = *slice.header->sliceLocation;
    }
    warnings << QString("The images don't say where they lie in the patient, only how far apart.") + check;
    return {};
}

/// Places slices that don't say where they are. Of files the first number is on top; frames follow the first one.
Status StackByNumber(std::vector<Slice>& slices, QStringList& warnings) {
    const ImageDicomData& header = *slices.front().header;
    const bool hasSpacing = header.spacing[2] > 0;
    const double step = hasSpacing ? header.spacing[2] : header.sliceThickness;
    // Written as a negation so that a step that isn't a number is refused as well.
    if (!(step > 0)) return Refuse("The images don't tell how far apart they are, so the study has no true scale.");
    // Files are ordered by number first, the frames of one file by their index. A number that
    // can't be read counts as 0, and equal ones keep the order they came in.
    std::stable_sort(slices.begin(), slices.end(), [](const Slice& a, const Slice& b) {
        const int first = a.header->instanceNumber.toInt(), second = b.header->instanceNumber.toInt();
        return first != second ? first < second : a.frame < b.frame;
    });
    if (std::abs(header.gantryTilt) > 0.1)
        return Refuse(
            "The images were taken at an angle and don't tell where they lie, so the study has no true shape.");
    const bool isAlongNormal = header.dimensions[2] > 1 && header.hasPosition && !header.framesRunForwards;
    // Against the normal means downwards for axial images whose normal points to the head: with a
    // step of 0.5 mm the slices lie at 0, -0.5 and -1 mm from the origin.
    const Vec way = NormalOf(header) * (isAlongNormal ? step : -step);
    for (std::size_t i = 0; i < slices.size(); ++i) slices[i].position = header.origin + way * static_cast<double>(i);
    warnings << "The images don't say where they lie. They are stacked by their numbers, " + QString::number(step) +
                    " mm apart." + check;
    return {};
}

bool LiesStraight(const ImageDicomData& header) {
    const Vec normal = NormalOf(header);
    // The normal has length 1, so this allows a tilt of about a quarter of a degree from an axis.
    return std::max({std::abs(normal[0]), std::abs(normal[1]), std::abs(normal[2])}) > 0.99999;
}

/// The usual distance of neighbours. Positions are often rounded, so it is a mean over the ordinary gaps.
double UsualGap(const std::vector<double>& places) {
    // Needs at least two places, or there would be no gap to take the median of.
    std::vector<double> gaps(places.size() - 1);
    for (std::size_t i = 0; i < gaps.size(); ++i) gaps[i] = places[i + 1] - places[i];
    std::vector<double> sorted = gaps;
    std::nth_element(sorted.begin(), sorted.begin() + static_cast<std::ptrdiff_t>(sorted.size() / 2), sorted.end());
    // The median decides which gaps are ordinary. Places 0, 1, 2 and 5 have the gaps 1, 1 and 3;
    // the median is 1, the 3 is left out and the mean is 1. If the median is 0, no gap passes and
    // 0 is returned, which `Build` refuses.
    const double median = sorted[sorted.size() / 2];
    double sum = 0;
    int steps = 0;
    for (const double gap : gaps)
        if (gap > 0.6 * median && gap < 1.6 * median) sum += gap, ++steps;
    return steps ? sum / steps : median;
}

/// The distance that fits the whole stack, when all places are whole multiples of it.
double EvenGap(const std::vector<double>& places, double usual) {
    double steps = 0;
    // Each gap counts as a whole number of usual ones, so a hole doesn't stretch the result: 0, 1,
    // 2 and 5 make 1 + 1 + 3 = 5 steps over 5 mm, hence 1 mm. `usual` must be above 0, as it
    // divides.
    for (std::size_t i = 1; i < places.size(); ++i) steps += std::round((places[i] - places[i - 1]) / usual);
    return steps > 0 ? (places.back() - places.front()) / steps : usual;
}

constexpr double rounding = 0.055;  // mm; positions are written with one decimal at worst

SliceStack::Level LevelAt(const std::vector<double>& places, double place, double gap) {
    // `places` ascends, so the search finds the first slice at or beyond the place. Past the end
    // the last slice is taken, since a sum of gaps may overshoot it a little.
    const auto above = std::lower_bound(places.begin(), places.end(), place);
    const int second = static_cast<int>(std::min(above, places.end() - 1) - places.begin());
    const int first = std::max(0, second - 1);
    const auto distance = [&](int i) { return std::abs(places[static_cast<std::size_t>(i)] - place); };
    // With narrow gaps the fixed tolerance could swallow a real offset, so it is at most 0.3 of
    // the gap: 0.03 mm for a gap of 0.1 mm.
    const double tolerance = std::min(rounding, 0.3 * gap);
    const int nearest = distance(first) < distance(second) ? first : second;
    if (distance(nearest) <= tolerance) return {nearest, -1, 0};
    const double hole = distance(first) + distance(second);
    // Over a longer way a mixture would show bone that nobody has seen.
    if (hole > 2.5 * gap) return {};
    // The last value is the share of the second slice. With slices at 1 and 3 mm and a gap of 1
    // mm, the level at 2 mm takes half of each; with slices at 1 and 4 mm the hole of 3 mm is
    // above 2.5 gaps and the level stays empty.
    return {first, second, distance(first) / hole};
}

}  // namespace

Vec NormalOf(const ImageDicomData& header) {
    const Vec normal = Cross(RowOf(header), ColumnOf(header));
    const double length = Length(normal);
    // Directions that are zero or parallel have no normal. The z axis stands in, which avoids a
    // division by zero.
    return length > 0 ? normal * (1 / length) : Vec{0, 0, 1};
}

// Directions may differ by 0.001 in each component, pixel sizes by a thousandth of those of `a`,
// so rounding in the headers doesn't split a series. Sizes in pixels must be equal.
bool SameShape(const ImageDicomData& a, const ImageDicomData& b) {
    const auto near = [](double x, double y, double tolerance) { return std::abs(x - y) <= tolerance; };
    for (std::size_t i = 0; i < 6; ++i)
        if (!near(a.directionCosines[i], b.directionCosines[i], 1e-3)) return false;
    return a.dimensions[0] == b.dimensions[0] && a.dimensions[1] == b.dimensions[1] &&
           a.samplesPerPixel == b.samplesPerPixel && near(a.spacing[0], b.spacing[0], 1e-3 * a.spacing[0]) &&
           near(a.spacing[1], b.spacing[1], 1e-3 * a.spacing[1]);
}

Result<SliceStack> SliceStack::Build(std::vector<Slice> slices, int maxSlices) {
    if (slices.size() < 2) return Refuse("Series must contain more then one image!");
    const ImageDicomData& header = *slices.front().header;
    if (header.samplesPerPixel != 1) return Refuse("Colour images can't be opened as a volume.");
    // Because of this check the first header can speak for the whole series in what follows.
    for (const Slice& slice : slices)
        if (!SameShape(header, *slice.header) || slice.header->framesTurn)
            return Refuse("The images of this series differ in size or direction, so they aren't one volume.");
    const double width = header.spacing[0], height = header.spacing[1];
    if (!(width > 1e-3 && height > 1e-3 && width < 100 && height < 100))
        return Refuse("The images don't tell how large their pixels are, so the study has no true scale.");
    const Vec row = RowOf(header), column = ColumnOf(header), normal = NormalOf(header);
    // With both directions near length 1 and at right angles, the normal measures distances in
    // millimetres.
    if (std::abs(Length(row) - 1) > 0.01 || std::abs(Length(column) - 1) > 0.01 || std::abs(Dot(row, column)) > 0.01)
        return Refuse("The images don't tell how they lie in the patient.");

    SliceStack stack;
    // A file with several frames counts as placed only if it tells the position of its frames; one
    // position for the whole file isn't enough.
    const bool placed = std::all_of(slices.begin(), slices.end(), [](const Slice& s) {
        return s.header->hasPosition && (s.header->dimensions[2] < 2 || !s.header->framePositions.empty());
    });
    const bool located = std::all_of(slices.begin(), slices.end(), [](const Slice& s) {
        return s.header->sliceLocation && s.header->dimensions[2] < 2;
    });
    if (!placed) {
        // Locations are preferred to numbers, as they give real distances. If a single slice lacks
        // its location, the whole stack goes by number.
        const auto stackUp = located ? StackByLocation : StackByNumber;
        if (Status stacked = stackUp(slices, stack.warnings); !stacked) return tl::unexpected(stacked.error());
    } else if (!header.hasDirections) {
        stack.warnings << QString("The images don't say in which direction they lie in the patient.") + check;
    }
    std::size_t every = 1;
    std::stable_sort(slices.begin(), slices.end(),
                     [&](const Slice& a, const Slice& b) { return Dot(a.position, normal) < Dot(b.position, normal); });
    // With 1000 slices and a limit of 400, `every` becomes 1000 / 400 + 1 = 3, and the slices 0,
    // 3, up to 999 remain, 334 in all. A limit of 0 or less means none. This has to follow the
    // sort, or the slices kept wouldn't be evenly spread.
    if (maxSlices > 0 && slices.size() > static_cast<std::size_t>(maxSlices)) {
        every = slices.size() / static_cast<std::size_t>(maxSlices) + 1;
        // Works in place, because the slice that is read never lies before the one that is
        // written.
        for (std::size_t i = 0; i * every < slices.size(); ++i) slices[i] = slices[i * every];
        slices.resize((slices.size() + every - 1) / every);
    }

    std::vector<double> places;
    // Places are millimetres along the normal from the first slice, so they begin with 0 and
    // ascend.
    for (const Slice& slice : slices) places.push_back(Dot(slice.position - slices.front().position, normal));
    const double usual = UsualGap(places);
    if (!(places.back() > 1e-3) || !(usual > 1e-3)) return Refuse("All images of this series lie at the same place.");
    // At a usual gap of 0.5 mm, slices closer than 0.05 mm are taken as doubles, for instance two
    // scans mixed in one series.
    for (std::size_t i = 1; i < places.size(); ++i)
        if (places[i] - places[i - 1] < 0.1 * usual)
            return Refuse("Several images of this series lie at the same place, so they aren't one volume.");

    const double gap = EvenGap(places, usual);
    if (every > 1)
        stack.warnings << QString(
                              "The series has more than %1 images. Only every %2 is opened, so the slices are %3 mm "
                              "apart.")
                              .arg(maxSlices)
                              .arg(every == 2   ? "other one"
                                   : every == 3 ? QString("third one")
                                                : QString("%1th one").arg(every))
                              .arg(gap, 0, 'g', 3);

    // A stack 5 mm long with a gap of 1 mm has 6 levels, as both ends count. The number stays a
    // double until it is checked, since a wrong position far away could exceed an int.
    const double count = std::floor(places.back() / gap + 0.5) + 1;
    if (count > 20'000 || count > 20.0 * static_cast<double>(places.size()))
        return Refuse("Most images between the first and the last are missing.");
    bool isMixed = false, isHollow = false;
    for (int i = 0; i < static_cast<int>(count); ++i) {
        stack.levels.push_back(LevelAt(places, i * gap, gap));
        isMixed = isMixed || stack.levels.back().second >= 0;
        isHollow = isHollow || stack.levels.back().first < 0;
    }
    if (isMixed) stack.warnings << "Different slice spacing - the image may appear distorted.";
    if (isHollow)
        stack.warnings
            << "Rearranging data due to missing slices/strange position data - the image may appear distorted.";

    // A tilted gantry moves each slice aside by the same way; anything else is no stack.
    const Vec way = slices.back().position - slices.front().position;
    for (std::size_t i = 0; i < slices.size(); ++i) {
        // Each slice should lie on the line from the first to the last, in proportion to its
        // place. It may be off by one pixel, or by 0.11 mm where the pixels are smaller.
        const Vec expected = slices.front().position + way * (places[i] / places.back());
        if (Length(slices[i].position - expected) > std::max({width, height, 2 * rounding}))
            return Refuse("The images of this series don't lie in one line, so they aren't one volume.");
    }
    // Some scanners keep their tilt out of the directions. Images that were computed anew may really be straight.
    const bool isLeaning = Length(Cross(way, normal)) > 0.02 * Length(way);
    // The other sign, `isLeaning`, needs the way through the stack to be more than about 1.1
    // degrees off the normal. Either one is enough for the warning, but only if the images give
    // positions and directions of their own.
    const bool wasTilted = std::abs(header.gantryTilt) > 1 && header.imageType.startsWith("ORIGINAL");
    if (placed && header.hasDirections && LiesStraight(header) && (isLeaning || wasTilted))
        stack.warnings << QString("The images say that they lie straight, but the scanner seems to have been tilted.") +
                              check;
    stack.origin = slices.front().position;
    // The third step follows the way through the stack and not the normal, which keeps the
    // sideways shift of a tilted gantry. If the way is (0, 2, 10) over 10 mm and the gap 0.5 mm,
    // the step is (0, 0.1, 0.5).
    stack.steps = {row * width, column * height, way * (gap / places.back())};
    // Moved last, since the origin above is still read from the first slice.
    stack.slices = std::move(slices);
    return stack;
}
