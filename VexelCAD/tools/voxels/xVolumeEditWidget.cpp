/*
 * Lets a closed mesh be edited as voxels and turns the result back into a mesh. OnStarted samples
 * the object into a temporary volume, remembers the untouched values in m_original and starts a
 * first brush; the buttons then run other tools on that volume in a second tool layer. Nothing
 * reaches the object until the destructor, where TakeOver compares the volume with m_original and
 * replaces the mesh in one undo step. The temporary volume and the pieces split from it are
 * removed afterwards.
 */
#include "VexelCAD/tools/voxels/xVolumeEditWidget.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/tools/base/CarryColors.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/voxels/xVolumeFillHoles2DWidget.h"
#include "VexelCAD/tools/voxels/xVolumeMorphologyOperationsWidget.h"
#include "VexelCAD/tools/voxels/xVolumeSmoothWidget.h"
#include "VexelCAD/tools/voxels/xVolumeSplitToComponentsWidget.h"
#include "foundation/widgets/xError.h"

using ml::vec3f;

namespace {

constexpr TToolLayer innerLayer = TToolLayer::Second;
/// In mm. Larger bodies get coarser voxels, so that there are never more than this many along a side.
constexpr double voxel = 0.15;
// The first bounds the estimate, the other two the result once the resolution is applied: an
// estimate of 400 at resolution 2 gives 600, not 800.
constexpr int mostVoxels = 400, fewestVoxels = 10, finestVoxels = 600;
constexpr float room = 10;  ///< to grow, in mm

}  // namespace

// Hides the object while its volume stands in for it, and ties each button to the tool it starts.
// The entries in m_tools point to the buttons in m_params, so those must stay where they are.
xVolumeEditWidget::xVolumeEditWidget(xMeshLabel* object) : xMeshEditWidget(object) {
    m_hidden.emplace(object, HideObject);
    const auto add = [this](params::Button& button, void (xVolumeEditParams::*show)(bool), TTool tool,
                            const char* icon) {
        button.IconPath = icon;
        // Tools without an icon keep their text, or their button would be blank.
        button.IconOnly = !button.IconPath.isEmpty();
        m_tools.push_back({&button, show, tool});
        Bind(button, [this, &button] { StartTool(button); });
    };
    using Params = xVolumeEditParams;
    add(m_params.Add, &Params::SetAddState, TTool{28}, "ik_add");
    add(m_params.Remove, &Params::SetRemoveState, TTool{29}, "ik_remove");
    add(m_params.Smooth, &Params::SetSmoothState, TTool{27}, "ik_smooth");
    add(m_params.Fill, &Params::SetFillState, TTool{30}, "ik_fill");
    add(m_params.Scrape, &Params::SetScrapeState, TTool{34}, "ik_scrape");
    add(m_params.Paint, &Params::SetPaintState, TTool{32}, "ik_paint");
    add(m_params.Erase, &Params::SetEraseState, TTool{33}, "ik_erase");
    add(m_params.SmoothVolume, &Params::SetSmoothVolumeState, xVolumeSmoothWidget::Kind, "ik_smoothWhole_128");
    add(m_params.Morphology, &Params::SetMorphologyState, xVolumeMorphologyOperationsWidget::Kind,
        "ik_boundaryExtension_128");
    add(m_params.FillHoles, &Params::SetFillHolesState, xVolumeFillHoles2DWidget::Kind, "ik_fillHoles_128");
    add(m_params.Split, &Params::SetSplitState, xVolumeSplitToComponentsWidget::Kind, "ik_splitIsolatedComponents_128");
    add(m_params.Deform, &Params::SetDeformState, TTool{31}, "ik_local_deformation");
    add(m_params.Paint2D, &Params::SetPaint2DState, TTool{88}, "");
    add(m_params.Erase2D, &Params::SetErase2DState, TTool{89}, "");
    add(m_params.HUBrush, &Params::SetHUBrushState, TTool{106}, "");
    add(m_params.Brush, &Params::SetBrushState, TTool{143}, "");
    add(m_params.Draw, &Params::SetDrawState, TTool{139}, "");
    add(m_params.Shape, &Params::SetShapeState, TTool{142}, "");
    add(m_params.Spline, &Params::SetSplineState, TTool{145}, "");
    add(m_params.Edit, &Params::SetEditState, TTool{140}, "");
    add(m_params.Threshold, &Params::SetThresholdState, TTool{144}, "");
    add(m_params.DeleteRegion, &Params::SetDeleteRegionState, TTool{148}, "");
    add(m_params.Interpolate, &Params::SetInterpolateState, TTool{141}, "");
    // Must be the layer that StartTool uses, so that the running tool's parameters appear within
    // this panel.
    m_params.Inner.ToolLayer = innerLayer;
    m_params.Inner.Inline = true;
    m_params.Inner.Margin = 0;
    Bind(m_params.Apply, [this] { Finish(); });
    // Apply and Cancel both just finish; this flag alone tells TakeOver to drop the changes, so it
    // has to be set first.
    Bind(m_params.Cancel, [this] {
        m_cancelled = true;
        Finish();
    });
    SetHint(QObject::tr("Choose a brush and stroke over the body. Apply keeps what you made."));
}

// The order matters. The inner tool ends first, so that it no longer works on the volume; then the
// object is shown again, and TakeOver reads the volume and its pieces before they are removed. If
// OnStarted failed there is no volume and nothing to do.
xVolumeEditWidget::~xVolumeEditWidget() {
    const auto& input = xDocument::GetInputMode();
    if (m_volume < 0 || !input) return;
    input->ResetTool(innerLayer, false);
    m_hidden.reset();
    TakeOver();
    for (xVolumeLabel* const piece : GetPieces()) RemoveObject(piece);
    if (xVolumeLabel* const volume = GetVolume()) RemoveObject(volume);
}

// Pieces are recognised by having the edited volume among their parents, so other volumes in the
// document are left alone.
std::vector<xVolumeLabel*> xVolumeEditWidget::GetPieces() const {
    std::vector<xVolumeLabel*> pieces = GetVolumeLabels();
    std::erase_if(pieces, [this](const xVolumeLabel* volume) {
        return std::ranges::find(volume->GetParentIds(), m_volume) == volume->GetParentIds().end();
    });
    return pieces;
}

// The mesh is sampled in its own coordinates and the volume then gets the object's transform, so
// both lie in the same place and can later be compared point by point without converting.
void xVolumeEditWidget::OnStarted() {
    const auto volume = std::make_shared<xVolumeLabel>(QObject::tr("Volume of %1").arg(m_object->GetDisplayText()),
                                                       m_object->GetType(), m_document->GetFirstAvailableObjectId());
    const bool made = Compute([&](xPolyData& mesh, Job& job) -> Status {
        if (!xMeshLibrary::IsMeshClosed(&mesh))
            return Fail(
                Failure::Kind::BadInput,
                QObject::tr("Only a closed body can be edited as a volume. Fill its holes first.").toStdString());
        const double usual = xVolumeLibrary::EstimateVolumeSamples(&mesh, ToOwn(voxel), mostVoxels);
        // An estimate of 200 at resolution 1.5 gives 300 samples, and one of 4 at resolution 1 is
        // raised to 10.
        const int samples = std::clamp(static_cast<int>(std::lround(usual * m_resolution)), fewestVoxels, finestVoxels);
        const auto filled = xVolumeLibrary::MeshVolumeOffset(&mesh, volume->GetVolume(), 0, true,
                                                             static_cast<float>(ToOwn(room)), samples, {}, job);
        if (!filled) return tl::unexpected(filled.error());
        // Volumes are positive inside.
        auto* const values = static_cast<float*>(volume->GetVolume()->GetScalarPointer());
        ml::alg::parallel_for(static_cast<long>(volume->GetVolume()->GetNumberOfPoints()),
                              [&](long i) { values[i] = -values[i]; });
        return {};
    });
    // The volume has not entered the document yet, so there is nothing to remove.
    if (!made) return Finish();
    // Has to be a deep copy taken before any tool runs: with shared values HasChanged would never
    // see a difference.
    m_original->DeepCopy(volume->GetVolume());
    volume->SetTransform(m_object->GetTransform());
    volume->SetColor(m_object->GetColor(), false);
    volume->Reconstruct();
    volume->SetDisableSave(true);
    m_volume = volume->GetId();
    m_document->AddVisualObject(volume, false);
    // Tools that go by the selection, not by the property StartTool passes, find the volume this
    // way.
    xSelection only;
    only.Add(volume.get());
    m_document->SetSelection(only, nullptr, false);
    xDocument::GetDocumentState()->SceneRepaint();
    StartTool(m_params.Add);
}

// Goes through all tools and not just the chosen one, because the state of the previous button has
// to be switched off as well.
void xVolumeEditWidget::StartTool(const params::Button& button) {
    if (!GetVolume()) return;
    for (const Inner& inner : m_tools) {
        (m_params.*inner.show)(inner.button == &button);
        if (inner.button != &button) continue;
        auto parameters = std::make_unique<xObject>();
        parameters->SetProperty("VolumeLabel", m_volume);
        xDocument::GetInputMode()->SetTool(inner.tool, std::move(parameters), innerLayer);
    }
}

// Sampling blurs the mesh slightly even where nobody worked. Vertices whose surrounding voxels are
// all unchanged are therefore moved back onto the old surface `before`, while the edited places
// keep the new shape.
xPolyDataPtr xVolumeEditWidget::GetSurface(const xVolumeLabel& volume, xPolyData& before) const {
    xPolyDataPtr surface = MakePolyData();
    xMeshLibrary::CopyMesh(volume.GetMesh(), surface.get(), false, false);
    vtkImageData* const now = volume.GetVolume();
    const int *const size = now->GetDimensions(), *const sizeBefore = m_original->GetDimensions();
    // On a grid of another size the same index means another place, so the values can't be
    // compared and the surface stays as reconstructed.
    if (!std::equal(size, size + 3, sizeBefore)) return surface;
    const auto* const values = static_cast<const float*>(now->GetScalarPointer());
    const auto* const original = static_cast<const float*>(m_original->GetScalarPointer());
    const vec3f origin(now->GetOrigin()), spacing(now->GetSpacing());
    const auto tree = before.polygon_tree();
    const auto points = surface->Points();
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        // The lower corner of the cell around the vertex. With origin -10 and spacing 0.2, a
        // coordinate of 3.5 gives 67.5 and so 67. The limit of size - 2 keeps the upper corner
        // within the grid.
        int low[3];
        for (int axis = 0; axis < 3; ++axis)
            low[axis] =
                std::clamp(static_cast<int>((points[i][axis] - origin[axis]) / spacing[axis]), 0, size[axis] - 2);
        // The bits of the number choose the corner: 5 is one step along x and z and none along y.
        // One changed value is enough to leave the vertex alone.
        for (int corner = 0; corner < 8; ++corner) {
            const long at =
                low[0] + corner % 2 + size[0] * (low[1] + corner / 2 % 2 + 1L * size[1] * (low[2] + corner / 4));
            if (values[at] != original[at]) return;
        }
        // Within one voxel the nearest point is taken for the same surface; anything farther off
        // would distort the mesh.
        if (const auto near = tree->closest(points[i]); near && distance(near.point, points[i]) < spacing.x)
            points[i] = near.point;
    });
    surface->PointsModified();
    return surface;
}

// The count is compared first, since memcmp would otherwise read past the smaller volume.
// Comparing bytes relies on both holding floats.
bool xVolumeEditWidget::HasChanged(const xVolumeLabel& volume) const {
    vtkImageData* const now = volume.GetVolume();
    const long count = m_original->GetNumberOfPoints();
    return now->GetNumberOfPoints() != count ||
           std::memcmp(now->GetScalarPointer(), m_original->GetScalarPointer(), count * sizeof(float)) != 0;
}

// Does nothing after Cancel, without a change, or when the object or the volume is gone. An empty
// result leaves the object as it was and shows a message instead.
void xVolumeEditWidget::TakeOver() {
    const xVolumeLabel* const volume = GetVolume();
    if (m_cancelled || !volume || !IsObjectAlive() || !HasChanged(*volume)) return;
    xPolyData& before = *m_object->GetMesh();
    const xPolyDataPtr surface = GetSurface(*volume, before);
    if (!surface->HasPointsPolys()) {
        // The title is fetched now, because this runs from the destructor and the message may
        // outlive the widget.
        qv::dispatch(m_object, [title = GetLabel()] {
            xError::ShowError(QObject::tr("Nothing of the object would be left. It stays as it was."), title);
        });
        return;
    }
    CarryColors(&before, surface.get());
    std::vector<xPolyDataPtr> pieces;
    // Built before the object is updated, as `before` refers to its own mesh and is no copy.
    for (const xVolumeLabel* const piece : GetPieces()) pieces.push_back(GetSurface(*piece, before));
    xUndoManager& history = *xDocument::GetUndoManager();
    const xUndoStep step(&history, GetLabel(), TUndoEvent::Refresh);
    history.Add(m_object, std::make_unique<xMeshLabelUpdateUndo>(m_object, surface.get()));
    for (const xPolyDataPtr& piece : pieces) AddPart(m_object, piece.get(), QObject::tr("Split"));
}
