/*
 * Cuts bodies along drawn lines and keeps the results as meshes in the design, keyed by role and
 * number. NeedSlots leads from drawing to subtracting: it puts the bodies back to Whole and builds
 * Drawn previews of the slots. Subtract then takes slot numbers one after another, and Cut
 * replaces a body's Whole or Rest with a new Rest, plus a Piece and its Slot. Left reads the
 * progress from the Piece meshes, so they must stay in step with the cuts. Body numbers are
 * multiples of Apart and pieces add the slot number, so slot numbers must stay below Apart.
 */
#include "VexelCAD/reconstructions/sandbox/SplittingWorkflow.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/joints/Joints.h"
#include "VexelCAD/reconstructions/engine/FindUndercutDirection.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

namespace {

using namespace SplittingWorkflow;

/// Out of the side of the body on which the line lies.
ml::vec3d WayOut(const xMarginLine& line, xPolyData& body) {
    // The cross products around the middle add up to a vector square to the loop, but its sign
    // depends on which way round the line was drawn. The summed normals of the nearest triangles
    // settle that: if the two sums point apart, the first is flipped.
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
    // Heights are stored by place in the map, not by number: with slots 1 and 4, slot 4 is at
    // place 1 and takes gingivaHeights[1]. A slot beyond the end of that list gets 2.
    const auto place =
        static_cast<std::size_t>(std::distance(design.gingivaSlots.begin(), design.gingivaSlots.find(number)));
    const float height = place < design.gingivaHeights.size() ? design.gingivaHeights[place] : 2;
    std::vector<ml::vec3f> moved;
    if (const auto bottom = design.gingivaBottoms.find(number); bottom != design.gingivaBottoms.end())
        moved = SpreadMoves(line.points, line.seeds, bottom->second);
    return MakeGingivaSlot(line.points, WayOut(line, *design.Mesh(Roles::Model)), height, gap, design.gumCones, moved,
                           job);
}

Status NeedSlots(ModelBuilderDesign& design, Job& job) {
    if (design.gingivaSlots.empty())
        return Fail(Failure::Kind::BadInput, QObject::tr("At least one slot has to be placed.").toStdString());
    if (const Status whole = RejectAll(design, job); !whole) return whole;
    // RejectAll leaves Drawn meshes alone. Without this, the preview of a slot that has since been
    // removed would stay.
    std::erase_if(design.meshes, [](const auto& mesh) { return mesh.first.first == Drawn; });
    for (const auto& [number, line] : design.gingivaSlots)
        // Whoever subtracts one that can't be made is told why.
        if (auto slot = MakeSlot(design, number, 0, job)) design.Set(Drawn, number, std::move(*slot));
    // Failures of single slots are dropped above, so a cancelled job has to be asked for here, or
    // it would pass as success.
    return job.IsCancelled() ? Status(Cancelled()) : Status();
}

/// As the body is called, with what became of it there.
QString NameOf(const Design& design, const Part& part) {
    // Drawn meshes are numbered by slot alone, so no body can be worked out from them.
    if (part.first == Drawn) return {};
    // Integer division drops the slot number: piece 2003 belongs to body 2000, and the remainder 3
    // ends up in its name.
    const auto source = design.used.find({Roles::Model, part.second / Apart * Apart});
    const xVisualObject* const body =
        source == design.used.end() ? nullptr : xDocument::GetInstance()->GetVisualObjectById(source->second);
    if (!body) return {};
    const QString name = body->GetDisplayText();
    if (part.first == Rest) return name + ' ' + QObject::tr("Rest");
    if (part.first != Piece && part.first != Slot) return name;
    return QString("%1 %2 %3")
        .arg(name, part.first == Piece ? QObject::tr("Split") : QObject::tr("Slot"))
        .arg(part.second % Apart);
}

/// False when the slot misses the body.
Result<bool> Cut(ModelBuilderDesign& design, int body, int number, xPolyData& slot, xPolyData& smaller, Job& job) {
    // The first slot finds the body under Whole, later ones find what is left under Rest, so the
    // cuts add up.
    const MeshPtr whole = design.Shared(Whole, body), mesh = whole ? whole : design.Shared(Rest, body);
    if (!mesh) return false;
    // Bounds come as minimum and maximum for each axis in turn. Boxes that are apart on one axis
    // can't meet, so the split is skipped.
    const double *const a = mesh->GetBounds(), *const b = slot.GetBounds();
    for (const int axis : {0, 2, 4})
        if (a[axis] > b[axis + 1] || b[axis] > a[axis + 1]) return false;
    auto pieces = joints::Split(mesh.get(), &slot, &smaller, job);
    if (!pieces) return tl::unexpected(pieces.error());
    // Nothing is changed until the split has succeeded, so after an error the body keeps its
    // former mesh. Whole has to go, as the next cut would prefer it to the new Rest.
    design.meshes.erase({Whole, body});
    design.Set(Rest, body, std::move(pieces->rest));
    design.Set(Piece, body + number, std::move(pieces->piece));
    // Copied, because the caller passes the same slot on to the next body.
    const MeshPtr space = MakePolyData();
    space->DeepCopy(&slot);
    design.meshes[{Slot, body + number}] = space;
    return true;
}

}  // namespace

const Workflow<ModelBuilderDesign>& SplittingWorkflow::Table() {
    // Static, since the table keeps a pointer to it.
    static const DesignKind kind = [] {
        DesignKind made = DesignKind::Of<ModelBuilderDesign>();
        made.name = NameOf;
        return made;
    }();
    // clang-format off
    static const auto table = [] {
        auto made = Workflow<ModelBuilderDesign>(40, "VolumeSplittingReconstruction", QT_TR_NOOP("Volume Splitting"))
            .use({Roles::Model})
            .step(0, QT_TR_NOOP("Add Slots"), "GingivaSlots").shows({{Roles::Model, 1}})
                .next(0, 1, QT_TR_NOOP("Next Step"), {NeedSlots})
            .step(1, QT_TR_NOOP("Subtract Slots"), "SubtractSlots").makes({Whole, Rest, Piece, Drawn, Slot})
                .shows({{Whole, 1}, {Rest, 1}, {Piece, 1}, {Drawn, 0.5}});
        made.kind = &kind;
        return made;
    }();
    // clang-format on
    return table;
}

std::vector<int> SplittingWorkflow::Left(const ModelBuilderDesign& design) {
    std::vector<int> left;
    for (const auto& [number, slot] : design.gingivaSlots)
        if (std::ranges::none_of(design.meshes, [number](const auto& mesh) {
                // A piece of any body counts: with piece 3 or 1003 present, slot 3 is done, even
                // if it missed the other bodies.
                return mesh.first.first == Piece && mesh.first.second % Apart == number;
            }))
            left.push_back(number);
    return left;
}

Status SplittingWorkflow::RejectAll(ModelBuilderDesign& design, Job&) {
    if (!design.Mesh(Roles::Model))
        return Fail(Failure::Kind::NotFound, QObject::tr("The object was deleted.").toStdString());
    std::erase_if(design.meshes, [](const auto& mesh) {
        const Role& role = mesh.first.first;
        return role == Rest || role == Piece || role == Slot;
    });
    // The cuts aren't reversed; the bodies are fetched anew from those in use, and one without a
    // mesh is left out.
    for (const auto& [part, id] : design.used)
        if (const MeshPtr body = design.Shared(part.first, part.second)) design.meshes[{Whole, part.second}] = body;
    return {};
}

Act<ModelBuilderDesign> SplittingWorkflow::Subtract(const std::vector<int>& numbers) {
    // The numbers are captured by value, so the act doesn't depend on the caller's vector. When a
    // slot fails, this act doesn't undo those cut before it.
    return [=](ModelBuilderDesign& design, Job& job) -> Status {
        for (const int number : numbers) {
            const auto fail = [number](const Failure& failure) {
                return Fail(failure.kind, QObject::tr("Slot %1").arg(number).toStdString() + ": " + failure.text);
            };
            if (!design.Mesh(Roles::Model))
                return Fail(Failure::Kind::NotFound, QObject::tr("The object was deleted.").toStdString());
            const auto slot = MakeSlot(design, number, 0, job);
            if (!slot) return fail(slot.error());
            // Built from the same line with gingivaOffset as the gap. The split gets both shapes,
            // while the full one is kept as Slot.
            const auto smaller = MakeSlot(design, number, design.gingivaOffset, job);
            if (!smaller) return fail(smaller.error());
            bool isCut = false;
            // The first error is held back until the bodies have been tried, and counts only if
            // none of them was cut.
            std::optional<Failure> problem;
            for (const auto& [part, id] : design.used) {
                const auto cut = Cut(design, part.second, number, **slot, **smaller, job);
                // Asked before the result is looked at, so that a cancelled split isn't taken for
                // a problem of the slot.
                if (job.IsCancelled()) return Cancelled();
                if (cut) isCut = isCut || *cut;
                // Others may just touch it, and stay as they are.
                else if (!problem)
                    problem = cut.error();
            }
            if (!isCut)
                return fail(problem.value_or(
                    Failure{Failure::Kind::BadInput, QObject::tr("It misses all objects.").toStdString()}));
        }
        return {};
    };
}

std::unique_ptr<xReconstruction> SplittingWorkflow::Open(const std::vector<int>& objects, const DrawnSlots& known) {
    const auto design = std::make_shared<ModelBuilderDesign>();
    // With no objects, or when the first isn't found as a mesh label, the design stays empty and
    // the workflow opens all the same.
    if (xMeshLabel* const body = objects.empty() ? nullptr : xDocument::GetInstance()->GetMeshLabelById(objects[0])) {
        const MeshPtr mesh = PatientMesh(*body);
        design->jaw = body->GetMaxilla() ? xDocument::Maxilla : xDocument::Mandible;
        design->up = ml::vec3f(FindUndercutDirection(*mesh, body->GetMaxilla()));
        // Three objects get 0, 1000 and 2000, which leaves room for the slot numbers in between.
        for (std::size_t i = 0; i < objects.size(); ++i)
            design->used[{Roles::Model, Apart * static_cast<int>(i)}] = objects[i];
        design->gingivaSlots = known.lines;
        design->gingivaHeights = known.heights;
        design->gingivaBottoms = known.bottoms;
    }
    return Guests::Open<ModelBuilderDesign>(Table(), {design});
}
