/*
 * Combines the mesh of an object with that of a second one and puts the result into the document
 * as one undo step. A changed parameter leads to Prepare, which lends both objects a translucent
 * look, hides the last result and decides whether Apply can be pressed. Apply has Combine work in
 * world coordinates, gives the looks back and only then writes to the history. m_result links one
 * try to the next: it names the new object of the last try, which is hidden when another one
 * succeeds.
 */
#include "VexelCAD/tools/repair/xMeshBooleanWidget.h"

#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/base/OtherObjects.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"

namespace {

/// Voxels along the longest side of a mesh that is offset.
constexpr int offsetSamples = 250;

constexpr TCADObjectType Nerve{98};

/// With all that colours it, where the object is.
xPolyDataPtr Placed(const xMeshLabel& object) {
    // The transform goes into a copy, so the document's mesh keeps its own coordinates.
    xPolyDataPtr mesh = MakePolyData();
    xMeshLibrary::CopyMesh(object.GetMesh(), mesh.get(), false, false);
    for (const char* const array : {xArrayNames::Colors, xArrayNames::Texture2DCoordinates})
        xMeshLibrary::CopyArray(object.GetMesh(), mesh.get(), array);
    mesh->TransformPoints(object.GetTransform(), false);
    return mesh;
}

/// Each point of the result gets the colour of the object on whose surface it lies, as it is seen. Nothing happens when
/// neither shows colours.
void JoinColors(const std::array<const xMeshLabel*, 2>& objects, xPolyData& result) {
    std::array<xPolyDataPtr, 2> meshes;
    std::array<vtkSmartPointer<vtkUnsignedCharArray>, 2> colors;
    for (std::size_t i = 0; i < 2; ++i) {
        meshes[i] = Placed(*objects[i]);
        // An object without texture colours leaves its entry null and later gives its plain colour
        // to the points nearest to it.
        if (objects[i]->GetEnableTextureColor())
            colors[i] = TextureColors::Transfer(*meshes[i], objects[i]->GetTextureImage(), result);
    }
    if (!colors[0] && !colors[1]) return;
    std::array<std::vector<float>, 2> away;
    const auto points = result.Points();
    const auto count = static_cast<long>(points.size());
    for (std::size_t i = 0; i < 2; ++i) {
        away[i].resize(points.size());
        const auto tree = meshes[i]->polygon_tree();
        // Squared distances are enough, since they are only compared with each other.
        ml::alg::parallel_for(count, [&](long p) { away[i][p] = tree->closest(points[p]).distance2; });
    }
    vtkNew<vtkUnsignedCharArray> joined;
    joined->SetName(xArrayNames::Colors);
    joined->SetNumberOfComponents(3);
    joined->SetNumberOfTuples(count);
    for (long p = 0; p < count; ++p) {
        // The comparison serves as an index: 1 when the second object is strictly nearer,
        // otherwise 0. Squared distances of 0.04 and 0.01 give 1; equal ones, as on the line where
        // both surfaces meet, give the first object.
        const std::size_t i = away[1][p] < away[0][p];
        const QColor plain = objects[i]->GetColor().GetQColor();
        const int own[] = {plain.red(), plain.green(), plain.blue()};
        for (int k = 0; k < 3; ++k)
            joined->SetTypedComponent(
                p, k, colors[i] ? colors[i]->GetTypedComponent(p, k) : static_cast<unsigned char>(own[k]));
    }
    result.GetPointData()->AddArray(joined);
}

/// Between surfaces that nearly lie in each other, as those of a tooth and its socket, tiny hollows stay. Some touch
/// the outside along an edge, which no printer understands.
void FillSlits(xPolyData& united) {
    constexpr double Slit = 5;  // mm3
    const auto triangles = united.Triangles();
    const auto points = united.Points();
    std::vector<long long> regions(triangles.size());
    std::vector<std::pair<int, float>> sizes;
    xMeshLibrary::ExtractMeshRegions(&united, regions.data(), sizes, nullptr);
    std::map<long long, double> volumes;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const auto [a, b, c] = std::array{ml::vec3d(points[triangles[i][0]]), ml::vec3d(points[triangles[i][1]]),
                                          ml::vec3d(points[triangles[i][2]])};
        // Adds the signed volume of the tetrahedron between the triangle and the origin. Over a
        // closed region the parts outside cancel out, which leaves a positive volume where
        // triangles face outwards and a negative one for a hollow. The sum is in double because
        // far from the origin large terms cancel.
        volumes[regions[i]] += dot(a, cross(b, c)) / 6;
    }
    std::vector<int> solid;
    // Keeps bodies and large hollows. A cubic hollow with sides of 1 mm has -1 and goes, one with
    // sides of 2 mm has -8 and stays.
    for (const auto& [region, volume] : volumes)
        if (volume >= 0 || volume < -Slit) solid.push_back(static_cast<int>(region));
    if (solid.size() < volumes.size()) xMeshLibrary::ExtractMeshRegion(&united, regions.data(), solid, &united, true);
}

}  // namespace

xMeshBooleanWidget::xMeshBooleanWidget(xMeshLabel* object) : xMeshEditWidget(object) {
    m_remembered.Keep(m_params.RemoveSmallParticles, "Remove_Small_Particles");
    m_remembered.Keep(m_params.CreateNewObject, "Create_New_Object");
    m_remembered.Keep(m_params.Offset, "Offset");
    m_remembered.Keep(m_params.Roundness, "Roundness");
    SetHint(QObject::tr("Choose what to do and the other object, then press Apply."));
    Bind(m_params.Apply, [this] { Apply(); });
    const auto again = [this](auto, auto) { Prepare(); };
    for (auto* const choice : {&m_params.Operation, &m_params.ObjectB}) choice->ChangedCallback = again;
    for (auto* const number : {&m_params.Offset, &m_params.Roundness}) number->ChangedCallback = again;
    for (auto* const option : {&m_params.CreateNewObject, &m_params.RemoveSmallParticles})
        option->ChangedCallback = again;
    // The list comes first, because Prepare looks up the chosen object in it.
    ListObjects();
    Prepare();
    xDocument::GetInputMode()->xUndoManagerEventSource::Register(this);
    xInfoOverlayCAD::SetObjectDropdownItemGenerator([this](xVisualObject& other) {
        std::vector<xInfoOverlayCAD::ObjectDropdownItem> offered;
        const auto& ids = m_params.ObjectB.Items;
        const bool isListed = std::find(ids.begin(), ids.end(), other.GetId()) != ids.end();
        // The entry for object A needs a listener in OwnChosen; the present object A gets it too,
        // but with false as its last value, as does the present object B with its own entry.
        if (OwnChosen && (isListed || &other == m_object))
            offered.push_back(
                {QObject::tr("Set as Object A"), [this, id = other.GetId()] { OwnChosen(id); }, &other != m_object});
        if (isListed)
            offered.push_back({QObject::tr("Set as Object B"),
                               [this, id = other.GetId()] { m_params.SetObjectBSelectedItemEmit(id, true); },
                               &other != FindChosen(m_params.ObjectB)});
        return offered;
    });
}

xMeshBooleanWidget::~xMeshBooleanWidget() {
    // The generator holds this widget's pointer and must not outlive it.
    xInfoOverlayCAD::SetObjectDropdownItemGenerator(nullptr);
    if (const auto& input = xDocument::GetInputMode()) input->xUndoManagerEventSource::Unregister(this);
    xInfoOverlayCAD::ResetObjectInfoColors();
}

xMeshBooleanWidget::Choice xMeshBooleanWidget::GetChoice() const {
    const xMeshLabel* const other = FindChosen(m_params.ObjectB);
    return {m_params.Operation.Selected, other ? other->GetId() : -1};
}

void xMeshBooleanWidget::SetChoice(const Choice& choice) {
    // Both values are set before the one call of Prepare, so it sees the complete choice and not a
    // mix of old and new.
    m_params.SetOperationSelectedItemEmit(choice.operation, false);
    m_params.SetObjectBSelectedItemEmit(choice.other, false);
    Prepare();
}

bool xMeshBooleanWidget::IsFor(const xVisualObject& object) {
    constexpr TCADObjectType implant{22}, pin{33}, abutment{52}, secondaryAbutment{64};
    const auto parts = {implant, pin, abutment, secondaryAbutment};
    // The listed types are accepted only when they have a reconstruction, all other types at once.
    return !std::ranges::count(parts, object.GetType()) || GetReconstructionOf(object);
}

void xMeshBooleanWidget::ListObjects() {
    // Taken before the items are replaced, since afterwards the old selection may point to another
    // object.
    const xMeshLabel* const chosen = FindChosen(m_params.ObjectB);
    std::vector<int> ids;
    std::vector<QString> names;
    for (const int id : FindOtherObjects(m_object).first)
        if (const xMeshLabel& other = *m_document->GetMeshLabelById(id); IsFor(other)) {
            ids.push_back(id);
            names.push_back(other.GetDisplayText());
        }
    m_params.SetObjectBItems(std::move(ids), std::move(names));
    // Found again by its id, as its place may have changed. If it is no longer listed, max turns
    // the negative result into the first entry.
    m_params.ObjectB.Selected = chosen ? std::max(0, m_params.ObjectB.Find(chosen->GetId())) : 0;
    m_params.NotifyObjectBAllChanged();
}

xMeshLabel* xMeshBooleanWidget::FindTarget() const {
    const auto operation = static_cast<BooleanOperationType>(m_params.Operation.Selected);
    // Relies on the order of the enum: Merge, Subtract and Intersect (0 to 2) change object B, the
    // two after them change the tool's own object. The items of the combo box and the codes in
    // Combine follow the same order.
    return operation <= BooleanOperationType::Intersect ? FindChosen(m_params.ObjectB) : m_object;
}

void xMeshBooleanWidget::Prepare() {
    // The old looks have to end before new ones are borrowed, or the translucent look would be
    // taken for the object's own.
    m_looks.clear();
    const auto translucent = [](xVisualObject& object) {
        object.SetVisibility(true, false);
        object.SetOpacity(0.8, false);
    };
    xInfoOverlayCAD::ResetObjectInfoColors();
    xMeshLabel *const other = FindChosen(m_params.ObjectB), *const result = m_document->GetMeshLabelById(m_result);
    for (const auto& [object, color] : {std::pair(m_object, xColor(0, 1, 0)), {other, xColor(1, 0, 0)}}) {
        if (!object) continue;
        m_looks.push_back(std::make_unique<BorrowedLook>(object, translucent));
        xInfoOverlayCAD::SetObjectInfoColor(*object, color);
    }
    // The last result would cover the two objects, unless it has itself become object B.
    if (result && result != other) m_looks.push_back(std::make_unique<BorrowedLook>(result, HideObject));
    const xMeshLabel* const target = FindTarget();
    // Only the target must not be a Nerve; as the other operand it is allowed.
    m_params.SetApplyEnable(other && target && target->GetType() != Nerve);
    xDocument::GetDocumentState()->SceneRepaint();
}

/// The history knows the objects' own looks.
void xMeshBooleanWidget::OnUndoManagerUndoRedoStart(IxUndoManagerEvent*, TUndoManager) {
    m_looks.clear();
    // The list is made anew later, when the step has changed the document. By then the object
    // itself may be gone, hence the check first.
    dispatch([this] {
        if (!IsObjectAlive()) return;
        ListObjects();
        // While the last result exists it stays in view and Apply waits for a change. Once it is
        // undone, both objects are shown for another try.
        if (m_document->GetMeshLabelById(m_result))
            m_params.SetApplyEnable(false);
        else
            Prepare();
    });
}

// Expects own in world coordinates and may change it; the other object is copied and brought there
// here. The order matters: offset, boolean, slits, rounding, small parts and colours each work on
// what the step before has left.
Status xMeshBooleanWidget::Combine(xPolyData& own, xMeshLabel* other, xPolyData* result, Job& job) const {
    const auto operation = static_cast<BooleanOperationType>(m_params.Operation.Selected);
    const xPolyDataPtr theirs = MakePolyData(), curves = MakePolyData();
    xMeshLibrary::CopyMesh(other->GetMesh(), theirs.get(), false, false);
    xMeshLibrary::CopyArray(other->GetMesh(), theirs.get(), xArrayNames::Colors);
    theirs->TransformPoints(other->GetTransform(), false);
    const bool surface = operation == BooleanOperationType::CutWithSurface;
    std::vector<std::pair<int, int>> rim;
    if (surface) xMeshLibrary::BoundaryEdges(theirs.get(), rim);
    // Decided before the offset, which may change the mesh. A closed sphere has no boundary edges
    // and counts as a body, an open sheet has a rim and doesn't.
    const bool body = surface && rim.empty();  // what is behind its surface is inside of it
    if (m_params.Offset.Value > 0) {
        // The offset goes to the other mesh for a surface cut and to own for the rest. So a
        // Subtract with 0.1 mm takes away a part grown by that much, which leaves a gap around it.
        xPolyData* const grown = surface ? theirs.get() : &own;
        if (const Status done =
                xMeshLibrary::MeshOffsetViaDistanceMap(grown, m_params.Offset.Value, grown, false, offsetSamples, job);
            !done)
            return done;
    }
    // Only an open sheet is turned round. A closed body keeps its orientation and is intersected
    // instead.
    if (surface && !body) theirs->ReversePolys();
    // A difference depends on the order of its operands. Subtract takes own from theirs, so theirs
    // goes first; RemoveIntersections has the same code but keeps own first.
    const bool from = operation == BooleanOperationType::Subtract;
    constexpr TBoolean codes[] = {BooleanUnion, BooleanDifference, BooleanIntersection, BooleanDifference,
                                  BooleanCutWithSurface};
    const auto [done, why] = xMeshLibrary::Boolean(
        from ? theirs.get() : &own, from ? &own : theirs.get(), result, curves.get(),
        body ? BooleanIntersection : codes[m_params.Operation.Selected], false, {}, false, true, nullptr, true, 1, job);
    // Asked before the result, so that a cancelled run isn't reported as a failure.
    if (job.IsCancelled()) return Cancelled();
    if (!done) return Fail(Failure::Kind::NoResult, why.toStdString());
    // The boolean can succeed and still be empty, as when two objects to be intersected lie apart.
    if (!result->HasPointsPolys())
        return Fail(Failure::Kind::NoResult, QObject::tr("Selected objects are not properly aligned!").toStdString());
    if (operation == BooleanOperationType::Merge) FillSlits(*result);
    // The curves come from the boolean above; without lines there is no seam to round.
    if (m_params.Roundness.Value > 0 && curves->HasPointsLines())
        if (const Status rounded = xMeshLibrary::RoundMeshAlongCurves(result, curves.get(), m_params.Roundness.Value,
                                                                      nullptr, nullptr, job);
            !rounded)
            return rounded;
    if (m_params.RemoveSmallParticles.Value) xMeshLibrary::ExtractBiggestMesh(result, result, nullptr, true);
    // Colours belong to the points of the final mesh, so this comes after the steps that may
    // change them. It measures to the objects as they are in the document, without the offset.
    JoinColors({m_object, other}, *result);
    return {};
}

void xMeshBooleanWidget::Apply() {
    xMeshLabel* const other = FindChosen(m_params.ObjectB);
    if (!other || !IsObjectAlive()) return;
    const xPolyDataPtr result = MakePolyData();
    // When this fails or is cancelled, nothing below runs: the document, the looks and m_result
    // stay as they are.
    if (!Compute([&](xPolyData& mesh, Job& job) {
            mesh.TransformPoints(m_object->GetTransform(), false);
            return Combine(mesh, other, result.get(), job);
        }))
        return;
    const auto operation = static_cast<BooleanOperationType>(m_params.Operation.Selected);
    xMeshLabel *const target = FindTarget(), *const tool = target == other ? m_object : other;
    xUndoManager& history = *xDocument::GetUndoManager();
    // Must come before the history is written, or it would record the borrowed looks as the
    // objects' own.
    m_looks.clear();
    // Reset in any case, because a result that replaces the target leaves no new object to hide
    // next time.
    xMeshLabel* const before = m_document->GetMeshLabelById(std::exchange(m_result, -1));
    {
        // Its scope gathers the changes below into one step, so one undo takes back the mesh and
        // the visibilities together.
        const xUndoStep step(&history, QObject::tr("Boolean"));
        const auto hide = [&](xMeshLabel* object) {
            history.Add(object, std::make_unique<xVisualObjectVisibleUndo>(object, false, nullptr));
        };
        if (m_params.CreateNewObject.Value) {
            // The result is in the world, while the new part is made in the coordinates of the
            // target.
            result->TransformPoints(target->GetInverseTransform(), false);
            xMeshLabel* const part = AddPart(target, result.get(), QObject::tr("Boolean"));
            // The part is made from the target; if only the other object shows texture colours,
            // the joined ones would otherwise stay unseen.
            if (tool->GetEnableTextureColor()) part->SetEnableTextureColor(true, false);
            if (operation == BooleanOperationType::Merge)
                for (const int id : tool->GetParentIds()) part->AppendParentId(id);
            hide(target);
            m_result = part->GetId();
        } else {
            history.Add(target, std::make_unique<xMeshLabelUpdateUndo>(target, result.get(), true));
            // It may have been hidden before this tool.
            history.Add(target, std::make_unique<xVisualObjectVisibleUndo>(target, true, nullptr));
        }
        hide(tool);
        // A former result that took part in this operation is left out: as the tool it is hidden
        // already, as the target it has been dealt with above.
        if (before && before != target && before != tool) hide(before);  // it was a try
    }
    ListObjects();
    // The same operation isn't applied twice; a changed parameter allows it again through Prepare.
    m_params.SetApplyEnable(false);
    xDocument::GetDocumentState()->SceneRepaint();
}
