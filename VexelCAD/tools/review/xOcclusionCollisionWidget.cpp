/*
 * Lets the user move a copy of one jaw against the other, and searches for the smallest lift at
 * which the two no longer pass through each other. The jaw itself is hidden and keeps its place
 * until Keep writes the new one, with an undo step, and finishes the tool. Moving goes through
 * UpdateTransform, which places the copy, and ResolveCollisions starts from there. Parts painted
 * on either jaw are left out of the search by WhatCounts.
 */
#include "VexelCAD/tools/review/xOcclusionCollisionWidget.h"

#include <vtkTransform.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/tools/base/OtherObjects.h"
#include "VexelCAD/views/colors/SurfaceColors.h"

using ml::vec3d;

namespace {

vec3d Middle(const xVisualObject& object) {
    vec3d middle;
    object.GetCenter(middle.data(), true);
    return middle;
}

/// Out of the other jaw. Scans stand along the axes of the patient, or of their scanner.
vec3d AwayFrom(const xMeshLabel& other, const xMeshLabel& jaw) {
    // Takes the axis along which the middles lie farthest apart, with its sign: (3, -2, 18) gives
    // (0, 0, 1), and (3, -2, -18) gives (0, 0, -1). On a tie z goes before y, and y before x.
    const vec3d way = Middle(jaw) - Middle(other);
    const double x = std::abs(way.x), y = std::abs(way.y), z = std::abs(way.z);
    if (z >= x && z >= y) return {0, 0, std::copysign(1, way.z)};
    return y >= x ? vec3d(0, std::copysign(1, way.y), 0) : vec3d(std::copysign(1, way.x), 0, 0);
}

/// The contacts lie behind it.
void SeeThrough(xVisualObject& jaw) {
    constexpr double Opacity = 0.35;
    jaw.SetOpacity(Opacity, false);
}

}  // namespace

// A later candidate replaces the one found if it is visible, or if neither is. So the last visible
// jaw wins, or the last hidden one when none is visible. Null when there is no opposite jaw.
xMeshLabel* xOcclusionCollisionWidget::FindOtherJaw(const xVisualObject& jaw) {
    xMeshLabel* found = nullptr;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (auto* const mesh = dynamic_cast<xMeshLabel*>(object.get()); mesh && AreOppositeJaws(jaw, *mesh))
            if (!found || mesh->GetVisibility() || !found->GetVisibility()) found = mesh;
    return found;
}

// The other jaw is kept by its number, -1 for none, and looked up again at each use, so one that
// was deleted meanwhile shows up as null.
xOcclusionCollisionWidget::xOcclusionCollisionWidget(xMeshLabel* jaw)
    : xMeshEditWidget(jaw),
      m_other(FindOtherJaw(*jaw) ? FindOtherJaw(*jaw)->GetId() : -1),
      m_shown(std::make_shared<xMeshLabel>(jaw, -1)),
      m_hidden(jaw, HideObject) {
    m_shown->SetPickable(false, false);
    for (params::Number<float>* const number :
         {&m_params.RotX, &m_params.RotY, &m_params.RotZ, &m_params.TransX, &m_params.TransY, &m_params.TransZ})
        number->ChangedCallback = [this](float, float) { UpdateTransform(); };
    // Turns the two switches into a side as seen from this jaw. For a tool on the upper jaw,
    // UpperJaw gives Own and LowerJaw gives Other; on a lower jaw it is the other way round.
    const auto paint = [this, upper = jaw->GetMaxilla()] {
        const bool on = m_params.UpperJaw.Value || m_params.LowerJaw.Value;
        Paint(on ? std::optional(m_params.UpperJaw.Value == upper ? Own : Other) : std::nullopt);
    };
    // The other switch goes off before paint runs, which tells the side from UpperJaw alone and so
    // needs at most one of them on.
    m_params.UpperJaw.ChangedCallback = [this, paint](bool on, bool) {
        if (on) m_params.SetLowerJawEmit(false, false);
        paint();
    };
    m_params.LowerJaw.ChangedCallback = [this, paint](bool on, bool) {
        if (on) m_params.SetUpperJawEmit(false, false);
        paint();
    };
    m_params.ToolSize.ChangedCallback = [this](float now, float) {
        for (xAreaSelectionWidget* const area : m_painted)
            if (area) area->SetToolSize(now / 2);
    };
    m_params.SetToolSizeVisible(false);
    Bind(m_params.Automatically, [this] { ResolveCollisions(); });
    Bind(m_params.Apply, [this] {
        if (IsObjectAlive()) Keep(m_shown->GetTransform()->GetMatrix());
    });
    for (const auto& other : m_document->GetVisualObjects())
        if (other->GetId() == m_other && SurfaceColors::Get())
            SurfaceColors::Get()->ShowLoose({m_shown}, SurfaceColors::By::Contacts, {other});
    if (xMeshLabel* const other = m_document->GetMeshLabelById(m_other))
        m_covering = std::make_unique<BorrowedLook>(other, SeeThrough);
    SetHint(
        QObject::tr("Move the jaw until its contacts are right, then press Apply. \"%1\" takes it back to the first "
                    "contact when it was moved too far.")
            .arg(m_params.Automatically.Label));
}

xOcclusionCollisionWidget::~xOcclusionCollisionWidget() {
    if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
}

// The copy isn't added to the document, so the view's events are passed on to it here.
void xOcclusionCollisionWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    xMeshEditWidget::OnViewWidgetEvent(view, event);
    m_shown->OnViewWidgetEvent(view, event);
}

// Starts painting on one side, or ends it when there is none. An area is made when its side is
// first chosen and then kept, so what was painted survives a change of sides and counts in the
// search.
void xOcclusionCollisionWidget::Paint(std::optional<Side> side) {
    xMeshLabel* const other = m_document->GetMeshLabelById(m_other);
    if (side && !m_painted[*side] && other) {
        xAreaSelectionWidget* const area = m_painted[*side] = m_parts.Own(std::make_unique<xAreaSelectionWidget>(
            *side == Own ? m_shown.get() : other, this, TAreaSelectionMode::Brush));
        area->SetToolSize(m_params.ToolSize.Value / 2);
    }
    for (const Side one : {Own, Other}) {
        if (!m_painted[one]) continue;
        // Without a side the comparison is false for both, which puts both areas to rest.
        m_parts.SetActive(m_painted[one], one == side);
        if (one != side) m_painted[one]->OnLeave(nullptr);  // takes its brush along
    }
    m_params.SetToolSizeVisible(side.has_value());
    // The jaw that isn't painted would cover the other: the copy is hidden while the other jaw is
    // painted, and the other jaw while the copy is.
    m_shown->SetVisibility(side != Other, false);
    // The former look has to end before the next begins. Assigned directly, the new one would be
    // made first and the old one's end would come after it.
    m_covering = nullptr;
    if (other && side != Other)
        m_covering = std::make_unique<BorrowedLook>(other, side ? BorrowedLook::Change(HideObject) : SeeThrough);
    xDocument::GetDocumentState()->SceneRepaint();
}

// Gives the jaw without its painted points, which have values below 0. The whole mesh is used when
// nothing is painted, or when the number of values doesn't match its points, as the mask would
// then belong to another mesh.
xPolyDataPtr xOcclusionCollisionWidget::WhatCounts(xPolyData& jaw, Side side) const {
    xPolyDataPtr left = MakePolyData();
    const std::vector<float> painted = m_painted[side] ? m_painted[side]->GetScalars() : std::vector<float>();
    std::vector<int> counts;
    for (const float value : painted) counts.push_back(value >= 0);
    if (static_cast<vtkIdType>(counts.size()) == jaw.GetNumberOfPoints() && std::ranges::count(counts, 0))
        xMeshLibrary::ExtractMeshFromMask(&jaw, left.get(), counts.data(), 1);
    else
        left->ShallowCopy(&jaw);
    return left;
}

// Starts from the jaw's stored place each time, so the parameters are totals and don't add up from
// call to call.
void xOcclusionCollisionWidget::UpdateTransform() {
    if (!IsObjectAlive()) return;
    const vec3d middle = Middle(*m_object);
    vtkNew<vtkTransform> place;
    // Makes each step act after those before it, along the world's axes. The jaw's middle goes to
    // the origin for the turns and back afterwards; otherwise a jaw at (0, 50, 0) turned by 90
    // degrees about z would swing to (-50, 0, 0).
    place->PostMultiply();
    place->SetMatrix(m_object->GetTransform()->GetMatrix());
    place->Translate((-middle).data());
    place->RotateX(m_params.RotX.Value);
    place->RotateY(m_params.RotY.Value);
    place->RotateZ(m_params.RotZ.Value);
    place->Translate(middle.data());
    place->Translate(m_params.TransX.Value, m_params.TransY.Value, m_params.TransZ.Value);
    m_shown->SetMatrix(place->GetMatrix());
    if (SurfaceColors::Get()) SurfaceColors::Get()->Follow();
    xDocument::GetDocumentState()->SceneRefresh();
}

/// From where the user has moved the jaw, and only along the bite: the jaws keep their places beside each other.
void xOcclusionCollisionWidget::ResolveCollisions() {
    xMeshLabel* const other = m_document->GetMeshLabelById(m_other);
    if (!IsObjectAlive() || !other) return;
    const vec3d away = AwayFrom(*other, *m_object);
    vtkNew<vtkMatrix4x4> start, place, back;
    start->DeepCopy(m_shown->GetTransform()->GetMatrix());
    const double* const before = m_object->GetTransform()->GetMatrix()->GetData();
    // Tells whether the user has moved the copy at all, which decides below what it means when
    // nothing collides.
    const bool isMoved = !std::equal(before, before + 16, start->GetData());
    vtkMatrix4x4::Invert(other->GetTransform()->GetMatrix(), back);
    // Writes into place, which the search and the final Keep share: the start, shifted by that
    // many millimetres along the bite, with its rotation untouched.
    const auto moved = [&](double by) {
        place->DeepCopy(start);
        for (int i = 0; i < 3; ++i) place->SetElement(i, 3, place->GetElement(i, 3) + by * away[i]);
    };
    const bool parted = Compute([&](xPolyData& mesh, Job& job) -> Status {
        constexpr double Most = 20, Exact = 1e-3;  // mm
        const xPolyDataPtr own = WhatCounts(mesh, Own), theirs = WhatCounts(*other->GetMesh(), Other);
        const auto collides = [&](double by) {
            moved(by);
            vtkNew<vtkMatrix4x4> onOther;
            // Takes the jaw into the world and from there into the other jaw's coordinates, so
            // that neither mesh has to be transformed.
            vtkMatrix4x4::Multiply4x4(back, place, onOther);
            return xMeshLibrary::AreColliding(own.get(), onOther, theirs.get());
        };
        double low = 0, high = Most;
        // The test has just set place to the start. If the user moved the jaw there, that is a
        // result to keep; if not, there is nothing to do, and the user is told.
        if (!collides(low))
            return isMoved ? Status()
                           : Fail(Failure::Kind::NoResult,
                                  QObject::tr("The jaws don't pass through each other.").toStdString());
        if (collides(high))
            return Fail(Failure::Kind::NoResult,
                        QObject::tr("The jaws pass through each other even %1 mm apart.").arg(Most).toStdString());
        // The jaws collide at low and not at high, and each round keeps that while it halves the
        // gap. From 20 mm it takes 15 rounds to get below 0.001; for an overlap of 2 mm, high ends
        // just above 2.
        while (high - low > Exact) {
            if (job.IsCancelled()) return Cancelled();
            const double middle = (low + high) / 2;
            (collides(middle) ? low : high) = middle;
        }
        // The last place tried may be one that collides, so the free end is set once more.
        moved(high);
        return {};
    });
    if (parted) Keep(place);
}

// The undo step is made before the matrix changes, since it has to hold the former place. Finish
// comes last, after the jaw has its new one.
void xOcclusionCollisionWidget::Keep(vtkMatrix4x4* place) {
    xDocument::GetUndoManager()->PushPop(m_object, std::make_unique<xVisualObjectTransformUndo>(m_object),
                                         QObject::tr("Transform"));
    m_object->SetMatrix(place);
    xDocument::GetDocumentState()->SceneRepaint();
    Finish();
}
