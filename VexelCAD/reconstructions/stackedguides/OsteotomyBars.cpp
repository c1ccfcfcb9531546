#include "VexelCAD/reconstructions/stackedguides/OsteotomyBars.h"

#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

using ml::vec3d;
using ml::vec3f;

namespace StackedGuideWorkflow {

namespace {

/// Where a bar has to end to join a sleeve's column to the guide around the ridge. None where that holds it already.
std::optional<vec3d> FindHold(const StackedGuideDesign& design, const StackedSite& site) {
    constexpr double Deep = 1.5;  // into the guide's wall
    const stacked::GuideLevels levels = LevelsOf(design);
    const vec3d &up = levels.Reduction.z, way = normalized(site.sleeve.Direction);
    const double height = dot(levels.Reduction.origin - site.sleeve.Origin, up) + levels.Platform / 2;
    const vec3d foot = site.sleeve.Origin + way * (height / dot(way, up));
    const auto near = design.Mesh(Platform)->polygon_tree()->closest(vec3f(foot));
    const vec3d out = vec3d(near.point) - foot;
    if (length(out) < site.shape.Diameter / 2 - Deep) return {};
    return vec3d(near.point) + normalized(out) * Deep;
}

std::vector<const StackedSite*> HeldSites(const StackedGuideDesign& design, const OsteotomyGuide& guide) {
    std::vector<const StackedSite*> sites;
    for (const int number : SitesOf(design, false))
        if (design.sites.at(number).create && std::ranges::count(guide.sites, number))
            sites.push_back(&design.sites.at(number));
    return sites;
}

/// None when the guide holds its support without one.
std::optional<BarPath> ProposeBar(const StackedGuideDesign& design, const OsteotomyGuide& guide, bool isStraight) {
    constexpr float Diameter = 2.6f;
    const auto sites = HeldSites(design, guide);
    if (sites.empty()) return {};
    std::vector<vec3d> places;
    for (const StackedSite* const site : sites)
        if (!isStraight || site == sites.front() || site == sites.back())
            places.push_back(site->sleeve.Origin + normalized(site->sleeve.Direction) * (site->sleeve.Height / 2));
    if (const auto hold = FindHold(design, *sites.front())) places.insert(places.begin(), *hold);
    if (sites.size() > 1)
        if (const auto hold = FindHold(design, *sites.back())) places.push_back(*hold);
    if (places.size() < 2) return {};
    BarPath path;
    for (const vec3d& place : places) {
        path.points.push_back({place.x, place.y, place.z});
        path.constraints.push_back(0);
        xParametricCrossSection& section = path.sections.emplace_back();
        section.shape = TCrossSectionShape::Circle;
        section.minorDiameter = Diameter;
    }
    return path;
}

/// What of the connector lies over the bone.
Result<xPolyDataPtr> KeepAbove(xPolyData* laid, const stacked::GuideLevels& levels, Job& job) {
    constexpr double High = 1000, Apart = 0.03;  // from the undersides of guide and columns, which it would fold
    xPolyDataPtr bar = MakePolyData();
    bar->ShallowCopy(laid);
    if (Status sound = UniteOverlaps(bar.get(), job); !sound) return tl::unexpected(sound.error());
    return stacked::KeepBetween(bar.get(), levels.Reduction, levels.Gap + Apart, High, Bar.name, job);
}

}  // namespace

std::vector<int> BarsOf(const StackedGuideDesign& design, int guide) {
    std::vector<int> numbers;
    for (const int number : BodiesOf(design, Bar))
        if (number / NextGuide == guide) numbers.push_back(number);
    return numbers;
}

Status InitializeBars(StackedGuideDesign& design, Job& job) {
    if (Status removed = RemoveBars(BodiesOf(design, Bar))(design, job); !removed) return removed;
    if (Status made = InitializeGuides(design, job); !made) return made;
    return AddBar(design.guides.front().number)(design, job);
}

Act<StackedGuideDesign> AddBar(int guide) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        const auto own = std::ranges::find(design.guides, guide, &OsteotomyGuide::number);
        if (own == design.guides.end()) return {};
        const std::vector<int> known = BarsOf(design, guide);
        const auto path = ProposeBar(design, *own, !known.empty());
        return path ? LayBar(known.empty() ? guide * NextGuide + 1 : known.back() + 1, *path)(design, job) : Status();
    };
}

Act<StackedGuideDesign> RemoveBars(const std::vector<int>& numbers) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        for (const int number : numbers) {
            design.bars.erase(number);
            design.meshes.erase({Bar, number});
        }
        return {};
    };
}

Act<StackedGuideDesign> LayBar(int number, const BarPath& path) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.bars[number] = path;
        design.Set(Bar, number, BarWorkflow::Sweep(path, vec3f(LevelsOf(design).Reduction.z)));
        return {};
    };
}

Status AttachBars(StackedGuideDesign& design, Job& job) {
    if (Status there = NeedGuide(design, job); !there) return there;
    const stacked::GuideLevels levels = LevelsOf(design);
    const MeshPtr plain = design.Shared(Platform);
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
        std::vector<xPolyData*> joined;
        for (const xPolyDataPtr& bar : bars) joined.push_back(bar.get());
        if (Status held = AttachSupports(design, BodyOf(design, guide), plain.get(), joined, levels.Gap, job); !held)
            return held;
    }
    return {};
}

}  // namespace StackedGuideWorkflow
