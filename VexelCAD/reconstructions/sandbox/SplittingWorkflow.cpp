#include "VexelCAD/reconstructions/sandbox/SplittingWorkflow.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/joints/Joints.h"
#include "VexelCAD/reconstructions/engine/FindUndercutDirection.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/sandbox/NameAfterSource.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

namespace {

using namespace SplittingWorkflow;

/// Out of the side of the body on which the line lies.
ml::vec3d WayOut(const xMarginLine& line, xPolyData& body) {
    const auto tree = body.polygon_tree();
    const auto triangles = body.Triangles();
    const auto points = body.Points();
    ml::vec3f middle, around, out;
    for (const ml::vec3f& p : line.points) middle += p / static_cast<float>(line.points.size());
    for (std::size_t i = 0; i < line.points.size(); ++i) {
        const ml::vec3f& p = line.points[i];
        around += cross(p - middle, line.points[(i + 1) % line.points.size()] - middle);
        const auto& [a, b, c] = triangles[tree->closest(p).id];
        out += ml::normalized(cross(points[b] - points[a], points[c] - points[a]));
    }
    return ml::vec3d(ml::normalized(dot(around, out) < 0 ? around * -1.f : around));
}

/// The space of what comes off there, less a gap.
Result<xPolyDataPtr> MakeSlot(const ModelBuilderDesign& design, int number, float gap, Job& job) {
    const xMarginLine& line = design.gingivaSlots.at(number);
    const auto place =
        static_cast<std::size_t>(std::distance(design.gingivaSlots.begin(), design.gingivaSlots.find(number)));
    const float height = place < design.gingivaHeights.size() ? design.gingivaHeights[place] : 2;
    std::vector<ml::vec3f> moved;
    if (const auto bottom = design.gingivaBottoms.find(number); bottom != design.gingivaBottoms.end())
        moved = SpreadMoves(line.points, line.seeds, bottom->second);
    return MakeGingivaSlot(line.points, WayOut(line, *design.Mesh(Rest)), height, gap, design.gumCones, moved, job);
}

Status NeedSlots(ModelBuilderDesign& design, Job& job) {
    if (design.gingivaSlots.empty())
        return Fail(Failure::Kind::BadInput, QObject::tr("At least one slot has to be placed.").toStdString());
    return RejectAll(design, job);
}

}  // namespace

const Workflow<ModelBuilderDesign>& SplittingWorkflow::Table() {
    static const DesignKind kind = NameAfterSource(DesignKind::Of<ModelBuilderDesign>(),
                                                   {{Rest, QT_TR_NOOP("Rest")}, {Piece, QT_TR_NOOP("Split")}});
    // clang-format off
    static const auto table = [] {
        auto made = Workflow<ModelBuilderDesign>(40, "VolumeSplittingReconstruction", QT_TR_NOOP("Volume Splitting"))
            .use({Roles::Model})
            .step(0, QT_TR_NOOP("Add Slots"), "GingivaSlots").shows({{Roles::Model, 1}})
                .next(0, 1, QT_TR_NOOP("Next Step"), {NeedSlots})
            .step(1, QT_TR_NOOP("Subtract Slots"), "SubtractSlots").makes({Rest, Piece})
                .shows({{Rest, 1}, {Piece, 1}});
        made.kind = &kind;
        return made;
    }();
    // clang-format on
    return table;
}

std::vector<int> SplittingWorkflow::Left(const ModelBuilderDesign& design) {
    std::vector<int> left;
    for (const auto& [number, slot] : design.gingivaSlots)
        if (!design.Mesh(Piece, number)) left.push_back(number);
    return left;
}

Status SplittingWorkflow::RejectAll(ModelBuilderDesign& design, Job&) {
    const MeshPtr body = design.Shared(Roles::Model);
    if (!body) return Fail(Failure::Kind::NotFound, QObject::tr("The object was deleted.").toStdString());
    std::erase_if(design.meshes, [](const auto& mesh) { return mesh.first.first == Piece; });
    design.meshes[{Rest, 0}] = body;
    return {};
}

Act<ModelBuilderDesign> SplittingWorkflow::Subtract(const std::vector<int>& numbers) {
    return [=](ModelBuilderDesign& design, Job& job) -> Status {
        for (const int number : numbers) {
            const auto fail = [number](const Failure& failure) {
                return Fail(failure.kind, QObject::tr("Slot %1").arg(number).toStdString() + ": " + failure.text);
            };
            xPolyData* const body = design.Mesh(Rest);
            if (!body) return Fail(Failure::Kind::NotFound, QObject::tr("The object was deleted.").toStdString());
            const auto slot = MakeSlot(design, number, 0, job);
            if (!slot) return fail(slot.error());
            const auto smaller = MakeSlot(design, number, design.gingivaOffset, job);
            if (!smaller) return fail(smaller.error());
            auto pieces = joints::Split(body, slot->get(), smaller->get(), job);
            if (!pieces) return fail(pieces.error());
            design.Set(Rest, 0, std::move(pieces->rest));
            design.Set(Piece, number, std::move(pieces->piece));
        }
        return {};
    };
}

std::unique_ptr<xReconstruction> SplittingWorkflow::Open(const std::vector<int>& objects, const DrawnSlots& known) {
    const auto design = std::make_shared<ModelBuilderDesign>();
    if (xMeshLabel* const body = objects.empty() ? nullptr : xDocument::GetInstance()->GetMeshLabelById(objects[0])) {
        const MeshPtr mesh = PatientMesh(*body);
        design->jaw = body->GetMaxilla() ? xDocument::Maxilla : xDocument::Mandible;
        design->up = ml::vec3f(FindUndercutDirection(*mesh, body->GetMaxilla()));
        design->used[{Roles::Model, 0}] = body->GetId();
        design->gingivaSlots = known.lines;
        design->gingivaHeights = known.heights;
        design->gingivaBottoms = known.bottoms;
    }
    return Guests::Open<ModelBuilderDesign>(Table(), {design});
}
