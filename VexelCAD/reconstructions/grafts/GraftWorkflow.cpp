/*
 * Builds a body on the surface of a base mesh, and serves grafts, grids, volumes and guides with
 * the same design and actions. A base comes from an object of the user, from a host workflow's
 * bone, or for grids from merged objects whose undercuts were filled. Areas and shape are marked
 * on it first, then Make turns them into the body. Since the marks belong to one particular base
 * mesh, changing the base clears them together with the body made from them.
 */
#include "VexelCAD/reconstructions/grafts/GraftWorkflow.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/reconstructions/engine/FindUndercutDirection.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"

using namespace GraftWorkflow;

namespace {

// One check serves every table, because grid, volume and guide are the same part as Graft. The
// text is kept as a pointer and translated only on failure, so it has to be a literal.
Act<GraftDesign> Needs(const char* missing) {
    return [missing](GraftDesign& design, Job&) -> Status {
        if (design.Mesh(Graft)) return {};
        return Fail(Failure::Kind::BadInput, QObject::tr(missing).toStdString());
    };
}

/// With triangles that areas and thicknesses can follow. Simple bodies have none as they come.
Result<MeshPtr> Refined(const MeshPtr& mesh) {
    // Subdividing starts only at edges longer than twice the target. An edge of 1.8 is left alone,
    // while a single one of 2.5 sends the whole mesh through subdivision with a limit of 1.
    constexpr float Longest = 1;
    const auto points = mesh->Points();
    const auto isLong = [&](const ml::triangle_ids& t) {
        return std::ranges::any_of(std::array{0, 1, 2}, [&](int k) {
            return ml::length(points[t[k]] - points[t[(k + 1) % 3]]) > 2 * Longest;
        });
    };
    // The result may be the very mesh that came in, shared and not copied, so callers must not
    // change it in place.
    if (std::ranges::none_of(mesh->Triangles(), isLong)) return mesh;
    const MeshPtr fine = MakePolyData();
    return xMeshLibrary::AdaptiveSubdivide(mesh.get(), fine.get(), Longest).map([&] { return fine; });
}

Result<std::vector<GraftDesign>> Begin(const WorkflowCase&) {
    return std::vector(1, GraftDesign());
}

Result<std::vector<GraftDesign>> BeginGrid(const WorkflowCase&) {
    GraftDesign design;
    // The grid begins with step 2 and then goes on to 0 and 1, which mean the same as in the other
    // tables, so the start has to be set here.
    design.step = MergeObjects;
    return std::vector(1, design);
}

/// The grid has to come off again.
Status LieOnBlockout(GraftDesign& design, Job& job) {
    if (!design.Mesh(Roles::Model))
        return Fail(Failure::Kind::BadInput, QObject::tr("Choose an object first.").toStdString());
    if (const Status made = Blockout::Need(design, job); !made) return made;
    // Refined before the comparison below, since the stored base is a refined mesh too.
    const auto fine = Refined(design.Shared(Roles::BlockoutSurface));
    if (!fine) return tl::unexpected(fine.error());
    // Going back and forth without a change gives the same surface again, and then marks and grid
    // are kept. Only a different surface makes them useless.
    if (design.Mesh(Base) && design.Mesh(Base)->GetHash(0) == (*fine)->GetHash(0)) return {};
    // Assigns the marks alone; the shape settings, such as offset and thickness, stay for the new
    // base.
    static_cast<GraftMarks&>(design) = {};
    design.meshes[{Base, 0}] = *fine;
    return Remove(design, job);
}

}  // namespace

// Only the base carries a name of its own, that of the object or bone it was taken from.
QString GraftDesign::NameOf(const Part& part) const {
    return part.first == Base ? baseName : QString();
}

// clang-format off
const Workflow<GraftDesign> GraftWorkflow::Table =
    Workflow<GraftDesign>(35, "BoneGraftReconstruction", QT_TR_NOOP("Bone Graft"))
        .step(0, QT_TR_NOOP("Bone Graft"), "BoneGraft").makes({Base, Graft}).shows({{Base, 1}, {Graft, 1}})
            .next(0, 1, QT_TR_NOOP("Next Step"), {Needs(QT_TR_NOOP("Bone graft has to be created first."))})
        .step(1, QT_TR_NOOP("Free Form Modeling"), "GraftModeling").shows({{Graft, 1}});

// Built on the first call and kept from then on, so references to it stay valid for the rest of
// the program.
const Workflow<GraftDesign>& GraftWorkflow::GridTable() {
    static const auto table =
        Workflow<GraftDesign>(35, "BoneGridReconstruction", QT_TR_NOOP("Bone Grid"))
            .step(MergeObjects, QT_TR_NOOP("Merge Objects"), "GridObjects").makes({Roles::Model, Roles::BlockoutSurface})
                .shows({{Roles::Model, 1}, {Roles::BlockoutSurface, 1}})
                .next(0, 0, QT_TR_NOOP("Next Step"), {LieOnBlockout})
            .step(0, QT_TR_NOOP("Bone Grid"), "BoneGraft").makes({Base, Grid}).shows({{Base, 1}, {Grid, 1}})
                .next(0, 1, QT_TR_NOOP("Next Step"), {Needs(QT_TR_NOOP("Bone graft has to be created first."))})
            .step(1, QT_TR_NOOP("Free Form Modeling"), "GraftModeling").shows({{Grid, 1}});
    return table;
}

const Workflow<GraftDesign>& GraftWorkflow::VolumeTable() {
    static const auto table =
        Workflow<GraftDesign>(-1, "SandboxVolumeReconstruction", QT_TR_NOOP("Volume Generation"))
            .step(0, QT_TR_NOOP("Volume Generation"), "BoneGraft").makes({Base, Volume}).shows({{Base, 1}, {Volume, 1}})
                .next(0, 1, QT_TR_NOOP("Next Step"), {Needs(QT_TR_NOOP("Volume has to be generated first."))})
            .step(1, QT_TR_NOOP("Free Form Modeling"), "GraftModeling").shows({{Volume, 1}});
    return table;
}

// A single step without a way onward, so nothing here checks whether the guide was made.
const Workflow<GraftDesign>& GraftWorkflow::GuideTable() {
    static const auto table =
        Workflow<GraftDesign>(-1, "RidoDidGuideBodyReconstruction", QT_TR_NOOP("Guide Body Generation"))
            .step(0, QT_TR_NOOP("Guide Body Generation"), "BoneGraft").makes({Base, Guide})
                .shows({{Base, 1}, {Guide, 1}});
    return table;
}
// clang-format on

std::unique_ptr<xReconstruction> GraftWorkflow::Open() {
    // Starts with an empty design; the base is chosen later through SetBase.
    return Guests::Open<GraftDesign>(Table, {std::make_shared<GraftDesign>()});
}

std::unique_ptr<xReconstruction> GraftWorkflow::OpenVolume() {
    return Guests::Open<GraftDesign>(VolumeTable(), {std::make_shared<GraftDesign>()});
}

std::unique_ptr<xReconstruction> GraftWorkflow::OpenOn(const Workflow<GraftDesign>& table, const MeshPtr& bone,
                                                       const QString& name, int jaw) {
    const auto design = std::make_shared<GraftDesign>();
    design->jaw = jaw;
    design->baseName = name;
    // There is no status to return here, so if refining fails the bone is used as it came. base
    // stays at -1, which marks a mesh that belongs to the host.
    if (bone) design->meshes[{Base, 0}] = Refined(bone).value_or(bone);
    return Guests::Open<GraftDesign>(table, {design});
}

Act<GraftDesign> GraftWorkflow::SetBase(const xMeshLabel& object) {
    // Everything is read from the object now, and the action keeps no reference to it, so it can
    // run later regardless of what becomes of the object.
    return [id = object.GetId(), name = object.GetDisplayText(), upper = object.GetMaxilla(),
            mesh = PatientMesh(object)](GraftDesign& design, Job& job) -> Status {
        // Choosing the same object again must not cost the user the marks and the graft.
        if (design.base == id) return {};
        static_cast<GraftMarks&>(design) = {};
        design.base = id;
        design.baseName = name;
        design.jaw = upper ? xDocument::Maxilla : xDocument::Mandible;
        const auto fine = Refined(mesh);
        if (!fine) return tl::unexpected(fine.error());
        design.meshes[{Base, 0}] = *fine;
        return Remove(design, job);
    };
}

Act<GraftDesign> GraftWorkflow::Merge(const std::vector<const xMeshLabel*>& objects) {
    std::vector<int> ids;
    std::vector<MeshPtr> bodies;
    QStringList names;
    for (const xMeshLabel* const object : objects) {
        ids.push_back(object->GetId());
        bodies.push_back(PatientMesh(*object));
        names << object->GetDisplayText();
    }
    // The first object decides the jaw for all of them; an empty list counts as lower.
    const bool upper = !objects.empty() && objects.front()->GetMaxilla();
    return [=](GraftDesign& design, Job& job) -> Status {
        design.merged = ids;
        design.baseName = names.join(" + ");
        design.jaw = upper ? xDocument::Maxilla : xDocument::Mandible;
        // The blockout was computed for the former model, so it goes with it. LieOnBlockout asks
        // for a new one on the way to the next step and only then replaces the base.
        design.meshes.erase({Roles::Model, 0});
        design.meshes.erase({Roles::BlockoutSurface, 0});
        // Choosing nothing is allowed and leaves the design without a model, which LieOnBlockout
        // then reports.
        if (bodies.empty()) return {};
        if (bodies.size() == 1) {
            design.meshes[{Roles::Model, 0}] = bodies[0];
        } else {
            std::vector<xPolyData*> all;
            // Plain pointers suffice, because the captured bodies keep the meshes alive until the
            // union is done.
            for (const MeshPtr& body : bodies) all.push_back(body.get());
            auto united = UniteAll(all, job);
            if (!united) return tl::unexpected(united.error());
            design.Set(Roles::Model, 0, std::move(*united));
        }
        // Has to come last, as it is derived from the finished model.
        design.up = FindUndercutDirection(*design.Mesh(Roles::Model), upper);
        return {};
    };
}

Act<GraftDesign> GraftWorkflow::Mark(const GraftShape& shape, const GraftMarks& marks) {
    return [=](GraftDesign& design, Job&) -> Status {
        // Only these two parts of the design are overwritten; base, names and meshes stay.
        static_cast<GraftShape&>(design) = shape;
        static_cast<GraftMarks&>(design) = marks;
        return {};
    };
}

Act<GraftDesign> GraftWorkflow::Make(const Role& role, const std::vector<MeshPtr>& areas,
                                     const std::vector<GraftHole>& holes) {
    return [=](GraftDesign& design, Job& job) -> Status {
        // The design itself is passed for its settings, so Mark has to run before. On failure the
        // body made earlier stays in place.
        return MakeBoneGraft(design.Mesh(Base), areas, design, holes, job).map([&](xPolyDataPtr&& made) {
            design.Set(role, 0, std::move(made));
        });
    };
}

// Clears a grid, volume or guide as well, since they share the part. It succeeds even if there is
// nothing to remove.
Status GraftWorkflow::Remove(GraftDesign& design, Job&) {
    design.meshes.erase({Graft, 0});
    return {};
}

// Volume and guide are registered as guests only. Graft and grid can also be started by
// themselves, each with its own first design.
void GraftWorkflow::Register() {
    Guests::Register<GraftDesign>(VolumeTable());
    Guests::Register<GraftDesign>(GuideTable());
    Workflows::Register<GraftDesign>(
        Table, "BoneGraft", QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from segmentation</ul>"), Begin);
    Workflows::Register<GraftDesign>(GridTable(), "BoneGraft",
                                     QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from segmentation</ul>"),
                                     BeginGrid);
}
