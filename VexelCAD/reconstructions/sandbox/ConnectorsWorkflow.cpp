/*
 * Places connectors of two halves on two bodies and merges them into both. Open starts a design
 * with the bodies under the numbers 1 and 2; Add, Replace and Remove return acts that keep the
 * list of connectors and the two meshes of each in step, tied by the connector's number. Merge, on
 * the way from step 0 to 1, joins what is placed and stores one result for each body. CopyShapes
 * carries the halves between this design and its host.
 */
#include "VexelCAD/reconstructions/sandbox/ConnectorsWorkflow.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/joints/Joints.h"
#include "VexelCAD/reconstructions/engine/Guests.h"

namespace {

using namespace ConnectorsWorkflow;

// Moves a deep copy, so the connector that was passed in stays at the origin and can be placed
// again.
MeshPtr Placed(const MeshPtr& mesh, const ml::frame& place) {
    MeshPtr there(MakePolyData());
    there->DeepCopy(mesh.get());
    for (ml::vec3f& p : there->Points()) p = place.Out(ml::vec3d(p));
    return there;
}

// The connector's number is the key of both halves, so placing again under a known number replaces
// the old shapes.
void Put(ConnectorsDesign& design, const PlacedConnector& how, const NewConnector& connector, const ml::frame& place) {
    design.meshes[{Lower, how.number}] = Placed(connector.lower, place);
    design.meshes[{Upper, how.number}] = Placed(connector.upper, place);
}

Status Merge(ConnectorsDesign& design, Job& job) {
    std::vector<joints::Connector> connectors;
    // A connector counts only with both halves; one that has lost a mesh is passed over. If none
    // is left, the merge fails before the bodies are looked at.
    for (const PlacedConnector& one : design.connectors)
        if (const MeshPtr lower = design.Shared(Lower, one.number), upper = design.Shared(Upper, one.number);
            lower && upper)
            connectors.push_back({lower, upper});
    if (connectors.empty())
        return Fail(Failure::Kind::BadInput, QObject::tr("At least one connector has to be placed.").toStdString());
    xPolyData *const first = design.Mesh(Body, 1), *const second = design.Mesh(Body, 2);
    if (!first || !second)
        return Fail(Failure::Kind::NotFound, QObject::tr("An object to connect was deleted.").toStdString());
    // The results are stored only on success; after a failure the design keeps what it had.
    return joints::Connect(first, second, connectors, job).map([&](auto&& joined) {
        design.Set(Merged, 1, std::move(joined.first));
        design.Set(Merged, 2, std::move(joined.second));
    });
}

}  // namespace

QString ConnectorsDesign::NameOf(const Part& part) const {
    const QString& own = part.second == 1 ? firstName : secondName;
    if (part.first == Body) return own;
    return part.first == Merged ? own + " - " + QObject::tr("Connector") : QString();
}

// clang-format off
const Workflow<ConnectorsDesign> ConnectorsWorkflow::Table =
    Workflow<ConnectorsDesign>(41, "ConnectorsReconstruction", QT_TR_NOOP("Connectors"))
        .use({Body})
        .step(0, QT_TR_NOOP("Define Connectors"), "Connectors").makes({Lower, Upper})
            .shows({{Body, 1}, {Lower, 1}, {Upper, 1}})
            .next(0, 1, QT_TR_NOOP("Next Step"), {Merge})
        .step(1, QT_TR_NOOP("Merge Connectors"), "MergedConnectors").makes({Merged}).shows({{Merged, 1}});
// clang-format on

Act<ConnectorsDesign> ConnectorsWorkflow::Add(const NewConnector& connector, const ml::frame& place) {
    return [=](ConnectorsDesign& design, Job&) -> Status {
        // One above the highest number in use, so gaps aren't filled: after 1 and 3 comes 4.
        // Without any connector the first gets 1.
        int last = 0;
        for (const PlacedConnector& one : design.connectors) last = std::max(last, one.number);
        Put(design, design.connectors.emplace_back(PlacedConnector{last + 1, connector.scaling, ml::vec3f(place.z)}),
            connector, place);
        return {};
    };
}

Act<ConnectorsDesign> ConnectorsWorkflow::Replace(int number, const NewConnector& connector, const ml::frame& place) {
    return [=](ConnectorsDesign& design, Job&) -> Status {
        // The entry is renewed first and then handed to Put, which reads its number. An unknown
        // number changes nothing and still counts as success.
        for (PlacedConnector& one : design.connectors)
            if (one.number == number)
                Put(design, one = {number, connector.scaling, ml::vec3f(place.z)}, connector, place);
        return {};
    };
}

Act<ConnectorsDesign> ConnectorsWorkflow::Remove(const std::vector<int>& numbers) {
    return [=](ConnectorsDesign& design, Job&) -> Status {
        for (const int number : numbers) {
            // List entry and meshes go together. Add may give the number out again, and a mesh
            // left behind would then belong to the wrong connector.
            std::erase_if(design.connectors, [number](const PlacedConnector& one) { return one.number == number; });
            design.meshes.erase({Lower, number});
            design.meshes.erase({Upper, number});
        }
        return {};
    };
}

void ConnectorsWorkflow::CopyShapes(const Design& from, Design& to) {
    const auto isShape = [](const auto& mesh) { return mesh.first.first == Lower || mesh.first.first == Upper; };
    // The old shapes have to go first: inserting into the map doesn't overwrite a key that exists,
    // and removed connectors would stay. Meshes with other roles are not touched.
    std::erase_if(to.meshes, isShape);
    std::ranges::copy_if(from.meshes, std::inserter(to.meshes, to.meshes.end()), isShape);
}

std::unique_ptr<xReconstruction> ConnectorsWorkflow::Open(const std::vector<int>& objects,
                                                          const std::vector<PlacedConnector>& known,
                                                          const Design& host) {
    const auto design = std::make_shared<ConnectorsDesign>();
    design->connectors = known;
    if (!known.empty()) CopyShapes(host, *design);
    // Objects after the second are ignored. One that is no longer in the document keeps its id in
    // `used`, but its name stays empty.
    for (int i = 0; i < std::min(2, static_cast<int>(objects.size())); ++i) {
        design->used[{Body, i + 1}] = objects[i];
        if (const xMeshLabel* const body = xDocument::GetInstance()->GetMeshLabelById(objects[i]))
            (i == 0 ? design->firstName : design->secondName) = body->GetDisplayText();
    }
    return Guests::Open<ConnectorsDesign>(Table, {design});
}
