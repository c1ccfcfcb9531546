/*
 * Divides the implant sites among numbered guides and makes each guide a body under the Platform
 * role. Guides are appended with rising numbers, by which their bars and bodies are found. Sites
 * are assigned first; AttachSleeves then builds each body from the same plain platform.
 */
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"

#include "VexelCAD/reconstructions/stackedguides/OsteotomyBars.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

namespace StackedGuideWorkflow {

static bool Holds(const OsteotomyGuide& guide, int site) {
    return std::ranges::count(guide.sites, site) > 0;
}

Status InitializeGuides(StackedGuideDesign& design, Job&) {
    // Leaves the bars alone; InitializeBars removes them before it calls this.
    design.guides.clear();
    design.guides.push_back({1, SitesOf(design, false)});
    return {};
}

Act<StackedGuideDesign> AddGuide() {
    return [](StackedGuideDesign& design, Job&) -> Status {
        // After 1 and 3 comes 4, so gaps stay. A number freed at the end is given again, which is
        // why RemoveGuides takes the bars along.
        OsteotomyGuide added{design.guides.empty() ? 1 : design.guides.back().number + 1, {}};
        for (const int site : SitesOf(design, false))
            if (std::ranges::none_of(design.guides, [=](const auto& other) { return Holds(other, site); }))
                added.sites.push_back(site);
        design.guides.push_back(added);
        return {};
    };
}

Act<StackedGuideDesign> RemoveGuides(const std::vector<int>& numbers) {
    return [=](StackedGuideDesign& design, Job& job) -> Status {
        for (const int number : numbers)
            if (Status removed = RemoveBars(BarsOf(design, number))(design, job); !removed) return removed;
        std::erase_if(design.guides, [&](const auto& guide) { return std::ranges::count(numbers, guide.number) > 0; });
        return {};
    };
}

Act<StackedGuideDesign> SetGuideSites(int guide, const std::vector<int>& sites) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        const auto own = std::ranges::find(design.guides, guide, &OsteotomyGuide::number);
        // Other guides aren't asked, so a site may belong to several. An unknown guide changes
        // nothing.
        if (own != design.guides.end()) own->sites = sites;
        return {};
    };
}

Status NeedGuide(StackedGuideDesign& design, Job&) {
    if (!design.guides.empty()) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("At least one guide has to be added.").toStdString());
}

Status AttachSleeves(StackedGuideDesign& design, Job& job) {
    if (Status there = NeedGuide(design, job); !there) return there;
    // Holds the plain platform while body 0 is replaced; otherwise the second guide would also get
    // the first one's sleeves.
    const MeshPtr plain = design.Shared(Platform);
    for (const OsteotomyGuide& guide : design.guides)
        if (Status held = AttachSupports(design, BodyOf(design, guide), plain.get(), {}, LevelsOf(design).Carrier, job);
            !held)
            return held;
    return {};
}

std::vector<int> BodiesOf(const StackedGuideDesign& design, const Role& role) {
    std::vector<int> numbers;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == role) numbers.push_back(part.second);
    return numbers;
}

// Goes by position: with guide 1 removed from 1, 2 and 3, guide 2 has body 0 and guide 3 keeps 3.
// The list must not be empty.
int BodyOf(const StackedGuideDesign& design, const OsteotomyGuide& guide) {
    return guide.number == design.guides.front().number ? 0 : guide.number;
}

const OsteotomyGuide* GuideOf(const StackedGuideDesign& design, const Part& part) {
    if (!(part.first == Platform)) return nullptr;
    for (const OsteotomyGuide& guide : design.guides)
        if (BodyOf(design, guide) == part.second) return &guide;
    // Given null, HeldBy takes the sites of all guides.
    return nullptr;
}

QString SitesText(const StackedGuideDesign& design, const Part& part) {
    const OsteotomyGuide* const guide = GuideOf(design, part);
    if (!guide || design.guides.size() < 2) return {};
    QStringList names;
    // Follows the arch, whatever order the guide's own list has.
    for (const int site : SitesOf(design, false))
        if (Holds(*guide, site)) names << design.sites.at(site).name;
    return names.isEmpty() ? QString() : " (" + names.join(',') + ')';
}

}  // namespace StackedGuideWorkflow
