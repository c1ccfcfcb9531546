/*
 * Makes the acts that cut tooth bodies where they come too close: against the other jaw, against
 * their neighbours in the row and against a given surface. The acts put the cut bodies into the
 * design in place of the old ones and report through shared lists or a counter, which the caller
 * can read after they ran. Cutting against the other jaw needs both jaws at once, so its result is
 * made in the first call and shared with the next.
 */
#include "VexelCAD/library/bridges/CutOcclusion.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/bridges/Cuts.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

using namespace SetupWorkflow;

namespace {

using Bodies = std::map<int, MeshPtr>;

/// Those that changed. A tooth that meets several is cut by one after the other.
::Result<Bodies> CutAll(const SetupDesign& lower, const SetupDesign& upper, float offset, float roundness, Job& job) {
    Bodies changed;
    // Gives the body as cut so far, or the original. Without it a tooth that meets two others
    // would lose its first cut when the second is stored.
    const auto now = [&](const Part& part, const MeshPtr& mesh) {
        const auto found = changed.find(part.second);
        return found == changed.end() ? mesh : found->second;
    };
    for (const auto& [below, first] : lower.meshes)
        for (const auto& [above, second] : upper.meshes) {
            if (!(below.first == Body) || !(above.first == Body)) continue;
            if (job.IsCancelled()) return Cancelled();
            auto cut = bridges::CutOcclusion(now(below, first).get(), now(above, second).get(), ml::vec3f(lower.up),
                                             offset, roundness, job);
            // Asked again after the cut, so that one broken off by the user counts as a cancel and
            // not as a failure of these teeth.
            if (job.IsCancelled()) return Cancelled();
            if (!cut)
                return Fail(cut.error().kind,
                            (ToothText(below.second) + " - " + ToothText(above.second) + ": ").toStdString() +
                                cut.error().text);
            // Success without a value means that the two needed no cut.
            if (!*cut) continue;
            // The pieces come in the order of the arguments, the lower one first.
            changed[below.second] = MeshPtr(std::move((**cut)[0]));
            changed[above.second] = MeshPtr(std::move((**cut)[1]));
        }
    return changed;
}

}  // namespace

Act<SetupDesign> SetupWorkflow::CutOcclusion(const std::vector<SetupDesign>& jaws, float offset, float roundness,
                                             std::shared_ptr<QStringList> cut) {
    // Empty until the first call has succeeded. After a failure it is still empty, so a later call
    // tries anew.
    const auto bodies = std::make_shared<std::optional<Bodies>>();  // for both jaws at once
    return [=](SetupDesign& design, Job& job) -> Status {
        if (jaws.size() < 2) return {};
        if (!*bodies) {
            // The jaws may come in either order, but CutAll takes the lower one first and cuts
            // along its up direction.
            const bool lowerFirst = jaws.front().jaw == xDocument::Mandible;
            auto made = CutAll(jaws[lowerFirst ? 0 : 1], jaws[lowerFirst ? 1 : 0], offset, roundness, job);
            if (!made) return tl::unexpected(made.error());
            *bodies = std::move(*made);
            // Filled where the bodies are made, so the second jaw doesn't list the teeth again.
            for (const auto& [tooth, body] : **bodies) *cut << ToothText(tooth);
        }
        // The map holds teeth of both jaws, and the design takes those of which it has a body.
        for (const auto& [tooth, body] : **bodies)
            if (design.Mesh(Body, tooth)) design.meshes[{Body, tooth}] = body;
        return {};
    };
}

Act<SetupDesign> SetupWorkflow::CutInterdental(int jaw, float offset, float roundness, std::shared_ptr<QStringList> cut,
                                               std::shared_ptr<QStringList> refused) {
    return [=](SetupDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        const float gap = std::max(offset, 0.f);
        std::vector<int> row;
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Body && mesh) row.push_back(part.second);
        // Sorted along the arch, so that teeth next to each other in the list are neighbours.
        // Where a tooth is missing, those on both sides of the gap form a pair.
        std::ranges::sort(row, {}, teeth::OrderOf);
        for (std::size_t i = 1; i < row.size(); ++i) {
            const int tooth = row[i - 1], next = row[i];
            // Read anew for each pair: with 35, 36 and 37 the second pass gets the 36 that was
            // already cut against 35.
            xPolyData *const one = design.Mesh(Body, tooth), *const other = design.Mesh(Body, next);
            // Pairs with no surfaces within the gap are skipped and appear in neither list.
            if (one->polygon_tree()->close_pairs(*other->polygon_tree(), gap).empty()) continue;
            const ml::vec3f up(design.up);
            auto parted = bridges::CutInterdental({one, nullptr, up}, {other, nullptr, up}, gap, roundness, job);
            // Asked before the lists are filled, or a cancelled pair would be shown as refused.
            if (job.IsCancelled()) return Cancelled();
            (parted ? cut : refused)->append(ToothText(tooth) + '-' + ToothText(next));
            // A refused pair keeps its bodies and the others still get their turn.
            if (!parted) continue;
            design.Set(Body, tooth, std::move((*parted)[0]));
            design.Set(Body, next, std::move((*parted)[1]));
        }
        return {};
    };
}

Act<SetupDesign> SetupWorkflow::CutAtSurface(const Role& bodies, std::function<MeshPtr(const SetupDesign&)> surface,
                                             float offset, float roundness, std::shared_ptr<int> cut) {
    return [=](SetupDesign& design, Job& job) -> Status {
        const MeshPtr other = surface(design);
        if (!other || !other->HasPointsPolys()) return {};
        // mesh refers to the entry in the design, so assigning to it below replaces the body
        // there.
        for (auto& [part, mesh] : design.meshes) {
            if (!(part.first == bodies) || !mesh) continue;
            auto made = bridges::CutPieces(mesh.get(), other.get(), true, ml::vec3f(design.up), offset, roundness, job);
            // Ends at the first failure; bodies cut before it are already replaced in the design.
            if (!made) return tl::unexpected(made.error());
            if (!*made) continue;
            ++*cut;
            mesh = MeshPtr(std::move(**made));
        }
        return {};
    };
}
