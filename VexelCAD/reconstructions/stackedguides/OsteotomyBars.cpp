/*
 * Proposes, stores and removes round bars and finally merges those of each guide into its body. A
 * bar's path in design.bars and its swept mesh share one number, and LayBar and RemoveBars keep
 * the two in step. Divided by NextGuide, that number gives the guide or holder the bar belongs to.
 * AddBar picks the next number and a line and hands both to LayBar; AttachBars comes last, as it
 * needs the finished bars and the still plain platform.
 */
#include "VexelCAD/reconstructions/stackedguides/OsteotomyBars.h"

#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/stackedguides/NaturalGuides.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/Reinforcement.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

using ml::vec3d;
using ml::vec3f;

namespace StackedGuideWorkflow {

namespace {

/// Where a bar has to end to join a sleeve's column to the guide around the ridge. None where that holds it already.
std::optional<vec3d> FindHold(const StackedGuideDesign& design, const StackedSite& site) {
    // Looks for the nearest platform surface from the sleeve's axis, at half the platform's
    // thickness. A column of diameter 6 has the limit 3 - 1.5 = 1.5: a surface 1 away needs no
    // bar, one 2 away gives an end 3.5 out.
    constexpr double Deep = 1.5;  // into the guide's wall
    const stacked::GuideLevels levels = LevelsOf(design);
    const vec3d &up = levels.Reduction.z, way = normalized(site.sleeve.Direction);
    const double height = dot(levels.Reduction.origin - site.sleeve.Origin, up) + levels.Platform / 2;
    // The height runs along up; dividing by the cosine makes it a length along the axis, which
    // must not lie flat in the plane.
    const vec3d foot = site.sleeve.Origin + way * (height / dot(way, up));
    const auto near = design.Mesh(Platform)->polygon_tree()->closest(vec3f(foot));
    const vec3d out = vec3d(near.point) - foot;
    if (length(out) < site.shape.Diameter / 2 - Deep) return {};
    return vec3d(near.point) + normalized(out) * Deep;
}

// Keeps the order of SitesOf, so that the first and last entries are the ends of the row. The
// pointers lead into design.sites and last only as long as its entries.
std::vector<const StackedSite*> HeldSites(const StackedGuideDesign& design, const OsteotomyGuide& guide) {
    std::vector<const StackedSite*> sites;
    for (const int number : SitesOf(design, false))
        if (design.sites.at(number).create && std::ranges::count(guide.sites, number))
            sites.push_back(&design.sites.at(number));
    return sites;
}

BarPath PathThrough(const std::vector<vec3d>& places, float diameter) {
    BarPath path;
    for (const vec3d& place : places) {
        path.points.push_back({place.x, place.y, place.z});
        path.constraints.push_back(0);
        xParametricCrossSection& section = path.sections.emplace_back();
        section.shape = TCrossSectionShape::Circle;
        section.minorDiameter = diameter;
    }
    return path;
}

/// None when the guide holds its support without one.
std::optional<BarPath> ProposeBar(const StackedGuideDesign& design, const OsteotomyGuide& guide, bool isStraight) {
    constexpr float Diameter = 2.6f;
    // Three sleeves with holds at both ends give five points, or four when the bar is straight.
    const auto sites = HeldSites(design, guide);
    if (sites.empty()) return {};
    std::vector<vec3d> places;
    for (const StackedSite* const site : sites)
        if (!isStraight || site == sites.front() || site == sites.back())
            places.push_back(site->sleeve.Origin + normalized(site->sleeve.Direction) * (site->sleeve.Height / 2));
    if (const auto hold = FindHold(design, *sites.front())) places.insert(places.begin(), *hold);
    // A lone sleeve is first and last at once; asking again would lead the bar back to the same
    // hold.
    if (sites.size() > 1)
        if (const auto hold = FindHold(design, *sites.back())) places.push_back(*hold);
    if (places.size() < 2) return {};
    return PathThrough(places, Diameter);
}

/// From the first connector that has no bar yet.
Result<std::vector<vec3d>> ProposeHolders(const StackedGuideDesign& design, double thick) {
    const auto connectors = PlaceAll(design);
    if (!connectors) return tl::unexpected(connectors.error());
    for (const stacked::PlacedConnector& one : *connectors) {
        const auto line = stacked::ProposeHolder(one, design.Mesh(Prosthesis), thick, LevelsOf(design));
        // A connector is taken when a holder bar starts nearer to the proposed start than the bar
        // is thick. At thickness 3, a bar starting 2 away takes it; one moved 4 away leaves it
        // free again.
        const auto isTaken = [&](const int number) {
            const auto& [x, y, z] = design.bars.at(number).points.front();
            return distance(line.front(), {x, y, z}) < thick;
        };
        if (std::ranges::none_of(BarsOf(design, ProsthesisHolder), isTaken)) return line;
    }
    // No connector is left without a bar. The empty line is no failure; AddBar then adds nothing.
    return {};
}

/// Where the screws pass the plane.
std::vector<vec3d> RingsOf(const StackedGuideDesign& design) {
    const ml::frame level = FrameOf(*design.Mesh(ReinforcementPlane), design.up);
    std::vector<vec3d> places;
    for (const int number : SitesOf(design, false)) {
        const auto own = design.channels.find(number);
        if (own == design.channels.end()) continue;
        const auto [bend, direction] = abutments::FindChannel(own->second.seat, own->second.channel);
        const vec3d way(direction), from(bend);
        // Cuts the channel's line with the plane. The quotient counts in lengths of way, which
        // needs no unit length but must not run parallel to the plane.
        places.push_back(from + way * (dot(level.origin - from, level.z) / dot(way, level.z)));
    }
    return places;
}

/// The guides' limits may have been moved since.
std::vector<vec3d> LeadToLimits(const StackedGuideDesign& design) {
    constexpr double Beyond = 10, Least = 1;
    std::vector<vec3d> line = stacked::LeadThrough(RingsOf(design), Beyond);
    if (line.size() < 2 || design.middle.size() < 2) return line;
    // Keeps an end's direction from its neighbour and changes only its length, to where the limit
    // falls along it. A limit at 6 puts the end at 6; one at 0.4, or behind the neighbour, is
    // raised to 1, so that the line doesn't fold back.
    const auto end = [&](vec3d& last, const vec3d& ring, const vec3f& limit) {
        const vec3d way = normalized(last - ring);
        last = ring + way * std::max(Least, dot(vec3d(limit) - ring, way));
    };
    end(line.front(), line[1], design.middle.front());
    end(line.back(), line[line.size() - 2], design.middle.back());
    return line;
}

/// What of the connector lies over the bone.
Result<xPolyDataPtr> KeepAbove(xPolyData* laid, const stacked::GuideLevels& levels, Job& job) {
    constexpr double High = 1000, Apart = 0.03;  // from the undersides of guide and columns, which it would fold
    xPolyDataPtr bar = MakePolyData();
    // Uniting works on the body it is given, so it gets a copy and the design keeps the whole bar.
    bar->ShallowCopy(laid);
    if (Status sound = UniteOverlaps(bar.get(), job); !sound) return tl::unexpected(sound.error());
    return stacked::KeepBetween(bar.get(), levels.Reduction, levels.Gap + Apart, High, Bar.name, job);
}

}  // namespace

// Integer division finds the owner: 101 to 199 belong to guide 1, 9801 and up to holder 98.
std::vector<int> BarsOf(const StackedGuideDesign& design, int guide) {
    std::vector<int> numbers;
    for (const int number : BodiesOf(design, BarRole(guide * NextGuide)))
        if (number / NextGuide == guide) numbers.push_back(number);
    return numbers;
}

const Role& BarRole(int number) {
    const int holder = number / NextGuide;
    return holder == ProsthesisHolder ? ProsthesisBar : holder == ReinforcementHolder ? ReinforcementBar : Bar;
}

// 0 can mean no holder because guides are numbered from 1.
int HolderIn(int step) {
    return step == ProsthesisConnectorBars       ? ProsthesisHolder
           : step == ProsthesisReinforcementBars ? ReinforcementHolder
                                                 : 0;
}

Status InitializeBars(StackedGuideDesign& design, Job& job) {
    // The bars go first: the new guide is number 1 again, and a bar 101 left over would count as
    // its own, so that AddBar would lay a straight one.
    if (Status removed = RemoveBars(BodiesOf(design, Bar))(design, job); !removed) return removed;
    if (Status made = InitializeGuides(design, job); !made) return made;
    return AddBar(design.guides.front().number)(design, job);
}

Act<StackedGuideDesign> AddBar(int guide) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        const std::vector<int> known = BarsOf(design, guide);
        // Counts on BarsOf ending with the highest number: after 101 and 102 comes 103, while
        // guide 2 begins with 201.
        const int next = known.empty() ? guide * NextGuide + 1 : known.back() + 1;
        if (guide >= ProsthesisHolder) {
            constexpr float Holding = 3, Strengthening = 2.6f;
            const bool holds = guide == ProsthesisHolder;
            const auto line = holds ? ProposeHolders(design, Holding) : LeadToLimits(design);
            if (!line) return tl::unexpected(line.error());
            if (line->empty()) return {};
            return LayBar(next, PathThrough(*line, holds ? Holding : Strengthening))(design, job);
        }
        const auto own = std::ranges::find(design.guides, guide, &OsteotomyGuide::number);
        if (own == design.guides.end()) return {};
        const auto path = ProposeBar(design, *own, !known.empty());
        return path ? LayBar(next, *path)(design, job) : Status();
    };
}

Act<StackedGuideDesign> RemoveBars(const std::vector<int>& numbers) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        for (const int number : numbers) {
            design.bars.erase(number);
            design.meshes.erase({BarRole(number), number});
        }
        return {};
    };
}

Act<StackedGuideDesign> LayBar(int number, const BarPath& path) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        // Overwrites a bar of the same number, so new and changed bars are laid alike.
        design.bars[number] = path;
        design.Set(BarRole(number), number, BarWorkflow::Sweep(path, vec3f(LevelsOf(design).Reduction.z)));
        return {};
    };
}

Status AttachBars(StackedGuideDesign& design, Job& job) {
    if (Status there = NeedGuide(design, job); !there) return there;
    const stacked::GuideLevels levels = LevelsOf(design);
    // Kept before the loop, since the first guide's body replaces the platform while later guides
    // must still start from the plain one.
    const MeshPtr plain = design.Shared(Platform);
    // Checks all guides before changing one, so a missing bar leaves every body as it was. Only a
    // guide with exactly one sleeve, whose column already reaches into it, may go without.
    for (const OsteotomyGuide& guide : design.guides) {
        const auto sites = HeldSites(design, guide);
        if (BarsOf(design, guide.number).empty() && (sites.size() != 1 || FindHold(design, *sites.front())))
            return Fail(Failure::Kind::BadInput,
                        QObject::tr("At least one bar has to be added and defined.").toStdString());
    }
    for (const OsteotomyGuide& guide : design.guides) {
        std::vector<xPolyDataPtr> bars;
        for (const int number : BarsOf(design, guide.number)) {
            auto above = KeepAbove(design.Mesh(Bar, number), levels, job);
            if (!above) return tl::unexpected(above.error());
            bars.push_back(std::move(*above));
        }
        // These pointers only borrow; bars owns the bodies until they are joined.
        std::vector<xPolyData*> joined;
        for (const xPolyDataPtr& bar : bars) joined.push_back(bar.get());
        if (Status held = AttachSupports(design, BodyOf(design, guide), plain.get(), joined, levels.Gap, job); !held)
            return held;
    }
    return {};
}

}  // namespace StackedGuideWorkflow
