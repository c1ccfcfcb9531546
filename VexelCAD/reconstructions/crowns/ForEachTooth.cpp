/*
 * Helpers that change the meshes of a design by tooth and turn failures into texts that name the
 * teeth. MakeForEach and ReworkBody build their results apart from the design and store them only
 * on success, so that a failed or cancelled run leaves its meshes as they were.
 */
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"

bool IsPontic(const CrownDesign& design, int tooth) {
    return design.teeth.at(tooth).type == Tooth::Type::Pontic;
}

bool IsCutBack(const CrownDesign& design, int tooth) {
    return design.Mesh(CrownWorkflow::Shrunk, tooth) && !design.ShrinkOf(tooth).SkipShrink;
}

Status MakeForEach(const std::vector<int>& teeth, CrownDesign& design, const Role& role,
                   const std::function<Result<xPolyDataPtr>(int tooth)>& make) {
    std::vector<std::optional<Result<xPolyDataPtr>>> all(teeth.size());
    // Each call writes only its own slot, so no lock is needed, but `make` mustn't change the
    // design.
    ml::alg::parallel_for(
        static_cast<long>(teeth.size()), [&](long i) { all[i] = make(teeth[i]); }, 1);
    std::optional<Failure> failure;
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        const auto& made = *all[i];
        if (made) continue;
        if (made.error().kind == Failure::Kind::Cancelled) return tl::unexpected(made.error());
        const Failure own = OfTooth(teeth[i], made.error()).value();
        // If teeth 11 and 13 fail, the text has a line for each, and the kind is that of 13, the
        // last one.
        failure = Failure{own.kind, failure ? failure->text + '\n' + own.text : own.text};
    }
    if (failure) return tl::unexpected(*failure);
    for (std::size_t i = 0; i < teeth.size(); ++i) design.Set(role, teeth[i], std::move(**all[i]));
    return {};
}

Status ReworkBody(CrownDesign& design, int tooth, int steps, Job& job, const std::function<void(SolidChain&)>& work) {
    const auto body = design.meshes.find({CrownWorkflow::Finished, design.BodyOf(tooth)});
    if (body == design.meshes.end()) return {};
    xPolyDataPtr copy = MakePolyData();
    // The chain gets a mesh object of its own, as the body has to stay when the work fails.
    copy->ShallowCopy(body->second.get());
    SolidChain chain(std::move(copy), steps, job);
    work(chain);
    auto made = chain.Take();
    if (job.IsCancelled()) return Cancelled();
    if (!made) return OfTooth(tooth, made.error());
    body->second = MeshPtr(std::move(*made));
    return {};
}

void Remark(CrownDesign& design, const std::vector<int>& teeth, const std::string& text) {
    if (!design.remarks.isEmpty()) design.remarks += '\n';
    design.remarks += TeethName(teeth) + ": " + QString::fromStdString(text);
}
