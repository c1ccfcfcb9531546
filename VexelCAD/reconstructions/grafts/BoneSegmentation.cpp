#include "VexelCAD/reconstructions/grafts/BoneSegmentation.h"

#include <QObject>

using namespace BoneSegmentation;

static Status NeedsBone(BoneDesign& design, Job&) {
    if (!BonesOf(design).empty()) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("Bones have to be segmented first.").toStdString());
}

// clang-format off
const Workflow<BoneDesign> BoneSegmentation::Table =
    Workflow<BoneDesign>(23, "BoneSegmentationReconstruction", QT_TR_NOOP("Bone From CT"))
        .step(0, QT_TR_NOOP("Bone Segmentation"), "BoneSegmentation").makes({Bone}).shows({{Bone, 1}})
            .next(0, 1, QT_TR_NOOP("Next Step"), {NeedsBone})
        .step(1, QT_TR_NOOP("Free Form Modeling"), "BoneModeling").shows({{Bone, 1}});
// clang-format on

std::map<int, MeshPtr> BoneSegmentation::BonesOf(const BoneDesign& design) {
    std::map<int, MeshPtr> bones;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Bone && mesh) bones[part.second] = mesh;
    return bones;
}

Act<BoneDesign> BoneSegmentation::Segment(vtkSmartPointer<vtkImageData> ct, const BoneWindow& window,
                                          const std::vector<BoneSeed>& seeds) {
    return [=](BoneDesign& design, Job& job) -> Status {
        auto bones = SegmentBone(ct, window, seeds, job);
        if (!bones) return tl::unexpected(bones.error());
        static_cast<BoneWindow&>(design) = window;
        design.seeds = seeds;
        std::erase_if(design.meshes,
                      [](const auto& mesh) { return mesh.first.first == Bone && mesh.first.second < Jaws; });
        for (std::size_t i = 0; i < bones->size(); ++i)
            design.Set(Bone, static_cast<int>(i) + 1, std::move((*bones)[i]));
        return {};
    };
}

Act<BoneDesign> BoneSegmentation::KeepSeeds(const std::vector<BoneSeed>& seeds) {
    return [=](BoneDesign& design, Job&) -> Status { return design.seeds = seeds, Status(); };
}

Act<BoneDesign> BoneSegmentation::TakeEdited(int number, const MeshPtr& bone, const std::vector<BoneSeed>& seeds) {
    return [=](BoneDesign& design, Job& job) -> Status {
        design.meshes[{Bone, number}] = bone;
        return KeepSeeds(seeds)(design, job);
    };
}

Act<BoneDesign> BoneSegmentation::TakeJaw(bool upper, bool teeth, const MeshPtr& jaw) {
    return [=](BoneDesign& design, Job&) -> Status {
        design.meshes[{Bone, Jaws + 2 * upper + teeth}] = jaw;
        return {};
    };
}

Act<BoneDesign> BoneSegmentation::AddBone(const MeshPtr& bone) {
    return [=](BoneDesign& design, Job&) -> Status {
        constexpr int first = Jaws + 4;  // those before may be found anew
        const auto known = BonesOf(design);
        design.meshes[{Bone, known.empty() ? first : std::max(first, known.rbegin()->first + 1)}] = bone;
        return {};
    };
}

void BoneSegmentation::Register() {
    Workflows::Register<BoneDesign>(
        Table, "BoneFromCT", "",
        [](const WorkflowCase&) -> Result<std::vector<BoneDesign>> { return std::vector(1, BoneDesign()); });
}
