/*
 * Keeps bone surfaces from a CT in one design and leads from finding them through free form
 * modeling to a graft. The actions return functions that run later on the design, so they capture
 * what they need by value. Bones lie in the meshes under Bone and a number; for those found by
 * thresholds, origins holds the pair they came from, and the object list is grouped by it. Numbers
 * 11 to 14 belong to the jaws, so whatever hands out a new number has to step over them.
 */
#include "VexelCAD/reconstructions/grafts/BoneSegmentation.h"

#include <QObject>
#include <cmath>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/reconstructions/grafts/GraftWorkflow.h"

using namespace BoneSegmentation;

namespace {

// 11 and 12 are the lower jaw without and with teeth, 13 and 14 the upper one likewise.
bool IsJaw(int number) {
    return number >= Jaws && number < Jaws + 4;
}

/// Lists the bones by the thresholds between which they were found.
class BoneReconstruction : public Reconstruction<BoneDesign> {
public:
    using Reconstruction<BoneDesign>::Reconstruction;

    std::vector<xObjectsSubGroup> GetReconstructionObjects(bool withImported) const override {
        auto groups = Reconstruction<BoneDesign>::GetReconstructionObjects(withImported);
        const BoneDesign design = Take().front();
        for (const BoneOrigin& origin : design.origins) {
            xVisualObject* const bone = Find({Bone, origin.number});
            const QString name =
                QObject::tr("Segmented Objects") + QString(" (%1 - %2)").arg(origin.lower).arg(origin.upper);
            // An origin can outlive its bone, because deleting a bone leaves the entry until
            // Segment runs again and drops it.
            if (!bone) continue;
            // With the pieces that were cut off it.
            std::vector<xVisualObject*> members;
            // Objects are taken out of whatever group they are in before they are put into the new
            // one, so that none is listed twice. The condition runs once for each object, which
            // lets it collect as well as decide.
            for (auto& group : groups)
                std::erase_if(group.objects, [&](xVisualObject* object) {
                    const bool belongs = object == bone || std::ranges::count(object->GetParentIds(), bone->GetId());
                    if (belongs) members.push_back(object);
                    return belongs;
                });
            // Bones with the same thresholds share a name and therefore a group: the first one
            // creates it, the next ones are appended.
            const auto own = std::ranges::find(groups, name, &xObjectsSubGroup::name);
            auto& objects = (own == groups.end() ? *groups.insert(own, {name, {}}) : *own).objects;
            objects.insert(objects.end(), members.begin(), members.end());
        }
        // Groups that gave away all their objects would otherwise stay as bare headings.
        std::erase_if(groups, [](const xObjectsSubGroup& group) { return group.objects.empty(); });
        return groups;
    }
};

}  // namespace

QString BoneDesign::NameOf(const Part& part) const {
    const int number = part.second;
    if (!IsJaw(number)) return QObject::tr("Bone") + QString(" %1").arg(number);
    const QString jaw = IsUpperJaw(number) ? QObject::tr("Maxilla") : QObject::tr("Mandible");
    // Counted from 11, odd numbers have teeth: 14 gives 3, the maxilla with teeth, and 13 gives 2,
    // the maxilla alone.
    return (number - Jaws) % 2 ? jaw + " + " + QObject::tr("Teeth") : jaw;
}

static Status NeedsBone(BoneDesign& design, Job&) {
    if (!BonesOf(design).empty()) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("Bones have to be segmented first.").toStdString());
}

const Workflow<BoneDesign> BoneSegmentation::Table = [] {
    constexpr int Modeling = 1, Graft = 2;
    // clang-format off
    auto table = Workflow<BoneDesign>(23, "BoneSegmentationReconstruction", QT_TR_NOOP("Bone From CT"))
        .step(0, QT_TR_NOOP("Bone Segmentation"), "BoneSegmentation").makes({Bone}).shows({{Bone, 1}})
            .next(0, Modeling, QT_TR_NOOP("Next Step"), {NeedsBone})
        .step(Modeling, QT_TR_NOOP("Free Form Modeling"), "BoneModeling").shows({{Bone, 1}})
            .next(1, Graft, QT_TR_NOOP("Bone Graft"))
        .step(Graft, QT_TR_NOOP("Bone Graft"), "").guest([](const auto&) { return GraftWorkflow::Open(); });
    // clang-format on
    table.steps.at(Modeling).ends = true;
    return table;
}();

// Null meshes are left out. The map sorts by number, and both Segment and AddBone rely on the last
// entry having the highest.
std::map<int, MeshPtr> BoneSegmentation::BonesOf(const BoneDesign& design) {
    std::map<int, MeshPtr> bones;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Bone && mesh) bones[part.second] = mesh;
    return bones;
}

Act<BoneDesign> BoneSegmentation::Segment(vtkSmartPointer<vtkImageData> ct, const BoneWindow& window,
                                          const std::vector<BoneSeed>& seeds) {
    return [=](BoneDesign& design, Job& job) -> Status {
        // Runs before anything is changed, so a failed or cancelled search leaves the earlier
        // bones, seeds and thresholds as they were.
        auto bones = SegmentBone(ct, window, seeds, job);
        if (!bones) return tl::unexpected(bones.error());
        static_cast<BoneWindow&>(design) = window;
        design.seeds = seeds;
        // Rounded so that thresholds can be compared exactly: 299.6 and 300.4 both become 300 and
        // count as the same.
        const BoneOrigin own{0, static_cast<int>(std::lround(window.BoneThresholdLower)),
                             static_cast<int>(std::lround(window.BoneThresholdUpper))};
        // Removes the bones of an earlier search with the same thresholds, including any edited
        // since, and forgets origins whose bone is gone. This has to come before numbering, so
        // that the freed numbers can be used again.
        std::erase_if(design.origins, [&](const BoneOrigin& origin) {
            const bool same = origin.lower == own.lower && origin.upper == own.upper;
            if (same) design.meshes.erase({Bone, origin.number});
            return same || !design.Mesh(Bone, origin.number);
        });
        int number = 0;
        for (const auto& [known, bone] : BonesOf(design))
            if (!IsJaw(known)) number = known;
        for (xPolyDataPtr& bone : *bones) {
            // Goes on after the highest number that is not a jaw's. With 10 as the highest, the
            // next would be 11, so it moves on to 15.
            for (++number; IsJaw(number);) ++number;
            design.Set(Bone, number, std::move(bone));
            design.origins.push_back({number, own.lower, own.upper});
        }
        return {};
    };
}

Act<BoneDesign> BoneSegmentation::KeepSeeds(const std::vector<BoneSeed>& seeds) {
    return [=](BoneDesign& design, Job&) -> Status { return design.seeds = seeds, Status(); };
}

Act<BoneDesign> BoneSegmentation::TakeEdited(int number, const MeshPtr& bone, const std::vector<BoneSeed>& seeds) {
    return [=](BoneDesign& design, Job& job) -> Status {
        // The origin stays, so an edited bone is still listed under its thresholds.
        design.meshes[{Bone, number}] = bone;
        return KeepSeeds(seeds)(design, job);
    };
}

Act<BoneDesign> BoneSegmentation::TakeJaw(bool upper, bool teeth, const MeshPtr& jaw) {
    return [=](BoneDesign& design, Job&) -> Status {
        // The same jaw may be there in its other form. Taking the upper jaw with teeth stores 14
        // and erases 13, so both never overlap in the design.
        design.meshes.erase({Bone, Jaws + 2 * upper + !teeth});
        design.meshes[{Bone, Jaws + 2 * upper + teeth}] = jaw;
        return {};
    };
}

Act<BoneDesign> BoneSegmentation::AddBone(const MeshPtr& bone) {
    return [=](BoneDesign& design, Job&) -> Status {
        constexpr int first = Jaws + 4;  // those before may be found anew
        const auto known = BonesOf(design);
        // With bones 1 to 3 the new one becomes 15, with 17 as the highest it becomes 18. It gets
        // no origin, so Segment never replaces it.
        design.meshes[{Bone, known.empty() ? first : std::max(first, known.rbegin()->first + 1)}] = bone;
        return {};
    };
}

void BoneSegmentation::Register() {
    Workflows::Register({&Table,
                         [](const WorkflowCase&) -> Result<WorkflowTable::Designs> {
                             return WorkflowTable::Designs{std::make_shared<BoneDesign>()};
                         },
                         "BoneFromCT", "",
                         [](const WorkflowTable& table) { return std::make_unique<BoneReconstruction>(table); }});
}
