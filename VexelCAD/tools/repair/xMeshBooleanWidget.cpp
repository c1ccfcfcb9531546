#include "VexelCAD/tools/repair/xMeshBooleanWidget.h"

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/envelopes/MeshOffsetViaDistanceMap.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/base/OtherObjects.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"

namespace {

/// Voxels along the longest side of a mesh that is offset.
constexpr int offsetSamples = 250;

}  // namespace

xMeshBooleanWidget::xMeshBooleanWidget(xMeshLabel* object) : xMeshEditWidget(object) {
    auto [ids, names] = FindOtherObjects(object);
    m_params.SetObjectBItems(std::move(ids), std::move(names));
    m_params.SetApplyEnable(!m_params.ObjectB.Items.empty());

    m_remembered.Keep(m_params.RemoveSmallParticles, "Remove_Small_Particles");
    m_remembered.Keep(m_params.CreateNewObject, "Create_New_Object");
    m_remembered.Keep(m_params.Offset, "Offset");
    m_remembered.Keep(m_params.Roundness, "Roundness");
    SetHint(QObject::tr("Choose what to do and the other object, then press Apply."));
    Bind(m_params.Apply, [this] { Apply(); });
    m_params.ObjectB.ChangedCallback = [this](int, int) { ShowBoth(); };
    ShowBoth();
    xInfoOverlayCAD::SetObjectDropdownItemGenerator([this](xVisualObject& other) {
        std::vector<xInfoOverlayCAD::ObjectDropdownItem> offered;
        const auto& ids = m_params.ObjectB.Items;
        if (std::find(ids.begin(), ids.end(), other.GetId()) != ids.end())
            offered.push_back({QObject::tr("Set as Object B"),
                               [this, id = other.GetId()] { m_params.SetObjectBSelectedItemEmit(id, true); }});
        return offered;
    });
}

xMeshBooleanWidget::~xMeshBooleanWidget() {
    xInfoOverlayCAD::SetObjectDropdownItemGenerator(nullptr);
}

void xMeshBooleanWidget::ShowBoth() {
    m_looks.clear();
    const auto translucent = [](xVisualObject& object) {
        object.SetVisibility(true, false);
        object.SetOpacity(0.8, false);
    };
    for (xMeshLabel* const object : {m_object, FindChosen(m_params.ObjectB)})
        if (object) m_looks.push_back(std::make_unique<BorrowedLook>(object, translucent));
    xDocument::GetDocumentState()->SceneRepaint();
}

Status xMeshBooleanWidget::Combine(xPolyData& own, xMeshLabel* other, xPolyData* result, Job& job) const {
    const auto operation = static_cast<BooleanOperationType>(m_params.Operation.Selected);
    const xPolyDataPtr theirs = MakePolyData(), curves = MakePolyData();
    xMeshLibrary::CopyMesh(other->GetMesh(), theirs.get(), false, false);
    xMeshLibrary::CopyArray(other->GetMesh(), theirs.get(), xArrayNames::Colors);
    theirs->TransformPoints(other->GetTransform(), false);
    const bool surface = operation == BooleanOperationType::CutWithSurface;
    if (m_params.Offset.Value > 0) {
        xPolyData* const grown = surface ? theirs.get() : &own;
        if (const Status done =
                xMeshLibrary::MeshOffsetViaDistanceMap(grown, m_params.Offset.Value, grown, false, offsetSamples, job);
            !done)
            return done;
    }
    if (surface) theirs->ReversePolys();
    const bool from = operation == BooleanOperationType::Subtract;
    constexpr TBoolean codes[] = {BooleanUnion, BooleanDifference, BooleanIntersection, BooleanDifference,
                                  BooleanCutWithSurface};
    const auto [done, why] =
        xMeshLibrary::Boolean(from ? theirs.get() : &own, from ? &own : theirs.get(), result, curves.get(),
                              codes[m_params.Operation.Selected], false, {}, false, true, nullptr, true, 1, job);
    if (job.IsCancelled()) return Cancelled();
    if (!done) return Fail(Failure::Kind::NoResult, why.toStdString());
    if (!result->HasPointsPolys())
        return Fail(Failure::Kind::NoResult, QObject::tr("Selected objects are not properly aligned!").toStdString());
    if (m_params.Roundness.Value > 0 && curves->HasPointsLines())
        if (const Status rounded = xMeshLibrary::RoundMeshAlongCurves(result, curves.get(), m_params.Roundness.Value,
                                                                      nullptr, nullptr, job);
            !rounded)
            return rounded;
    if (m_params.RemoveSmallParticles.Value) xMeshLibrary::ExtractBiggestMesh(result, result, nullptr, true);
    return {};
}

void xMeshBooleanWidget::Apply() {
    xMeshLabel* const other = FindChosen(m_params.ObjectB);
    if (!other || !IsObjectAlive()) return;
    const xPolyDataPtr result = MakePolyData();
    if (!Compute([&](xPolyData& mesh, Job& job) {
            mesh.TransformPoints(m_object->GetTransform(), false);
            return Combine(mesh, other, result.get(), job);
        }))
        return;
    const auto operation = static_cast<BooleanOperationType>(m_params.Operation.Selected);
    const bool toOther = operation <= BooleanOperationType::Intersect;
    xMeshLabel *const target = toOther ? other : m_object, *const tool = toOther ? m_object : other;
    xUndoManager& history = *xDocument::GetUndoManager();
    m_looks.clear();
    {
        const xUndoStep step(&history, QObject::tr("Boolean"));
        const auto hide = [&](xMeshLabel* object) {
            history.Add(object, std::make_unique<xVisualObjectVisibleUndo>(object, false, nullptr));
        };
        if (m_params.CreateNewObject.Value) {
            result->TransformPoints(target->GetInverseTransform(), false);
            xMeshLabel* const part = AddPart(target, result.get(), QObject::tr("Boolean"));
            if (operation == BooleanOperationType::Merge)
                for (const int id : tool->GetParentIds()) part->AppendParentId(id);
            hide(target);
        } else {
            history.Add(target, std::make_unique<xMeshLabelUpdateUndo>(target, result.get(), true));
            // It may have been hidden before this tool.
            history.Add(target, std::make_unique<xVisualObjectVisibleUndo>(target, true, nullptr));
        }
        hide(tool);
    }
    xDocument::GetDocumentState()->SceneRepaint();
    Finish();
}
