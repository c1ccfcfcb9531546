/*
 * Builds a bar along a curve on the visible objects, with a cross-section and a hard or soft
 * constraint at each control point. The curve lies on m_surface, which is merged from those
 * objects and rebuilt shortly after they change. A change of the curve runs MatchKnots, which
 * keeps m_knots in step with the control points, and then Update, which turns sections and line
 * into the preview. CreateBar makes the bar again on a current surface, cuts it if asked, and adds
 * it or replaces the edited one. Update also stores an unfinished path, which the constructor
 * takes up again.
 */
#include "VexelCAD/tools/voxels/xVolumeBarConstructionWidget.h"

#include <QCursor>
#include <QMenu>
#include <QRegularExpression>

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/AddMeshes.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/curves/shape/MakeCurves.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/BarSupports.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;

namespace {

std::vector<xMeshLabel*> GetVisibleBars() {
    std::vector<xMeshLabel*> bars;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (auto* const bar = dynamic_cast<xMeshLabel*>(object.get());
            bar && bar->GetVisibility() && bar->GetType() == xVolumeBarConstructionWidget::BarType)
            bars.push_back(bar);
    return bars;
}

}  // namespace

std::function<std::optional<xParametricCrossSection>(const xParametricCrossSection&)>
    xVolumeBarConstructionWidget::EditSection;

// The swap leaves the replaced knots in the record, so the same call serves undo and redo.
void xVolumeBarUndo::OnUndo() {
    std::swap(m_tool->m_knots, m_knots);
    m_tool->Update();
}

xVolumeBarConstructionWidget::xVolumeBarConstructionWidget(xVolumeBar* bar)
    : m_surface(QString(), TCADObjectType::Generic, -1, 0), m_curve(&m_surface, this), m_edited(bar) {
    const auto* const begun = dynamic_cast<xUnfinishedBar*>(xDocument::GetInputMode()->GetToolData(Kind));
    // The bar to edit comes before an unfinished path. This has to be a copy: TakeSurface below
    // calls Update, and while there are no knots KeepUnfinished removes the stored data that begun
    // points to.
    const BarPath path = m_edited ? m_edited->Path : begun ? begun->Path : BarPath();
    m_preview.Add(m_shape, xColor(0.85f, 0.85f, 0.85f, 0.7f));
    m_parts.Add(m_preview, m_curve);
    m_remembered.Keep(m_params.ContactType, "ContactType");
    m_remembered.Keep(m_params.RoundedEnd, "RoundedEnd");
    m_remembered.Keep(m_params.SubtractVisibleObjects, "BooleanWithVisibleObjects");
    m_remembered.Keep(m_params.HardConstraints, "HardConstraints");
    m_remembered.Keep(m_params.BarCenterOffset, "BarCenterOffset");
    m_remembered.Keep(m_params.SplineSnap, "Snap");
    m_curve.SetEnableGaps(true);  // from one implant to the next
    // Merged at once and not through the timer, so that the surface is there when SetPath sets the
    // points at the end.
    TakeSurface(Merge(GetVisibleParts()));
    m_curve.SetShowControlPointsWhenClosed(true);
    m_curve.CurveChanged = [this] {
        MatchKnots();
        Update();
    };

    m_params.SplineMode.InvokeCallback = [this] { SetDraws(false); };
    m_params.BrushMode.InvokeCallback = [this] { SetDraws(true); };
    m_params.EditSection.InvokeCallback = [this] {
        // Starts from the first knot's section and gives the result to every knot. Update disables
        // the button while there are no knots and hides it while EditSection isn't set, so both
        // can be used here.
        const auto section = EditSection(m_knots.front().section);
        if (!section) return;
        std::vector<Knot> knots = m_knots;
        for (Knot& knot : knots) knot.section = *section;
        SetKnots(std::move(knots));
    };
    // Changes the knots that exist; MatchKnots reads the switch for points that are added later.
    m_params.HardConstraints.ChangedCallback = [this](bool hard, bool) {
        std::vector<Knot> knots = m_knots;
        for (Knot& knot : knots) knot.hard = hard;
        SetKnots(std::move(knots));
    };
    m_params.RoundedEnd.ChangedCallback = [this](bool, bool) { Update(); };
    m_params.BarOrientation.ChangedCallback = [this](float, float) { Update(); };
    m_params.ClearLastPoint.InvokeCallback = [this] {
        std::vector<vec3d> points = m_curve.GetControlPoints();
        if (points.empty()) return;
        points.pop_back();
        m_curve.Edit(std::move(points), false);
    };
    m_params.ClearAllPoints.InvokeCallback = [this] { m_curve.Edit({}, false); };
    m_params.CloseBar.ChangedCallback = [this](bool closed, bool) {
        // Update sets this switch from the curve, so the curve is edited only when the two really
        // differ.
        if (m_curve.GetClosed() != closed) m_curve.Edit(m_curve.GetControlPoints(), closed);
    };
    m_params.ContactType.ChangedCallback = [this](int, int) { UpdateFreedom(); };
    m_params.SplineSnap.ChangedCallback = [this](bool, bool) { UpdateFreedom(); };
    m_params.BarCenterOffset.ChangedCallback = [this](float, float) { Update(); };
    m_params.SmoothSplineStrength.ChangedCallback = [this](int, int) { Update(); };
    m_params.CreateBar.InvokeCallback = [this] { CreateBar(); };
    m_params.MergeAllVisible.InvokeCallback = [this] { MergeBars(); };
    m_params.MergeBarWithVolume.InvokeCallback = [this] { MergeBarsWithVolumes(); };
    m_later.setSingleShot(true);
    m_later.setInterval(20);  // many objects can come or go at once
    QObject::connect(&m_later, &QTimer::timeout, &m_params, [this] {
        // The capture collects the parts right here, before the job starts. The job then works on
        // its own list and needs neither the document nor the tool.
        m_merge.Ask([parts = GetVisibleParts()](Job&) { return Merge(parts); },
                    [this](const Mesh& merged) { TakeSurface(merged); });
    });
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);

    if (m_edited) {
        m_look.emplace(m_edited, HideObject);
        m_params.CreateBar.Label = QObject::tr("Update Bar");
    }
    UpdateFreedom();
    SetDraws(false);
    // SetPath reads a section and a constraint for each point by index, so the path has to be
    // whole. A finished bar's path lies in the bar's frame and needs its transform, while an
    // unfinished one already lies in the world.
    if (path.IsWhole()) SetPath(path, m_edited ? m_edited->GetTransform() : nullptr);
}

xVolumeBarConstructionWidget::~xVolumeBarConstructionWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
}

// Gathers the meshes and places that make up the surface, and that CreateBar can cut from a bar.
// The edited bar is left out, as it would otherwise carry or cut its own replacement; supports go
// into GetLine instead.
std::vector<xVolumeBarConstructionWidget::Placed> xVolumeBarConstructionWidget::GetVisibleParts() const {
    std::vector<Placed> parts;
    for (const auto& object : m_document->GetVisualObjects()) {
        if (!object->GetVisibility() || !object->GetMesh()->HasPointsPolys() || object.get() == m_edited ||
            object->GetType() == SupportType)
            continue;
        const auto& [mesh, place] = parts.emplace_back(MakePolyData(), vtkSmartPointer<vtkTransform>::New());
        object->GetMesh(mesh.get());
        place->SetMatrix(object->GetTransform()->GetMatrix());
    }
    return parts;
}

// Moves the meshes into the world in place, so the same list must not be merged twice. Without
// parts the result is an empty mesh.
xVolumeBarConstructionWidget::Mesh xVolumeBarConstructionWidget::Merge(const std::vector<Placed>& parts) {
    std::vector<vtkPolyData*> all;
    for (const auto& [mesh, place] : parts) {
        mesh->TransformPoints(place, false);
        all.push_back(mesh.get());
    }
    Mesh merged = MakePolyData();
    if (!all.empty()) ml::vtk::poly::concat(all, merged.get(), false);
    return merged;
}

// For steps that can't wait for the timer. Stopping it and dropping the running merge keeps an
// older result from replacing the surface that is merged here.
void xVolumeBarConstructionWidget::WaitForSurface() {
    if (!m_stale) return;
    m_later.stop();
    m_merge.Drop();
    TakeSurface(Merge(GetVisibleParts()));
}

BarPath xVolumeBarConstructionWidget::GetPath() const {
    BarPath path{.closed = m_curve.GetClosed(),
                 .roundedEnd = m_params.RoundedEnd.Value,
                 .contactType = m_params.ContactType.Selected,
                 .smoothStrength = m_params.SmoothSplineStrength.Value,
                 .rotation = m_params.BarOrientation.Value,
                 .centerOffset = m_params.BarCenterOffset.Value};
    // The three lists run in parallel, with one entry for each knot in the order of the curve.
    for (const Knot& knot : m_knots) {
        path.points.push_back({knot.place.x, knot.place.y, knot.place.z});
        path.constraints.push_back(knot.hard);
        path.sections.push_back(knot.section);
    }
    return path;
}

void xVolumeBarConstructionWidget::SetPath(const BarPath& path, vtkTransform* place) {
    // A stored number outside the range from Free to Tangent is brought back into it.
    m_params.SetContactTypeSelected(std::clamp<int>(path.contactType, Free, Tangent));
    m_params.SetRoundedEndEmit(path.roundedEnd, false);
    m_params.SetBarOrientationEmit(path.rotation, false);
    m_params.SetBarCenterOffsetEmit(path.centerOffset, false);
    m_params.SetSmoothSplineStrengthEmit(path.smoothStrength, false);
    std::vector<vec3d> points;
    m_knots.clear();
    for (std::size_t i = 0; i < path.points.size(); ++i) {
        vec3d& point = points.emplace_back(path.points[i].data());
        if (place) place->TransformPoint(point.data(), point.data());
        m_knots.push_back({point, path.sections[i], path.constraints[i] != 0});
    }
    UpdateFreedom();
    // The knots are filled before this, so MatchKnots finds as many knots as points and leaves
    // their sections alone.
    m_curve.SetControlPoints(std::move(points), path.closed);
}

void xVolumeBarConstructionWidget::KeepUnfinished() const {
    // The path of an edited bar already belongs to an object in the document and mustn't replace
    // an unfinished one.
    if (m_edited) return;
    const auto& input = xDocument::GetInputMode();
    if (m_knots.empty())
        input->RemoveToolData(Kind);
    else
        input->SetToolData(Kind, std::make_unique<xUnfinishedBar>(GetPath()));
}

void xVolumeBarConstructionWidget::MatchKnots() {
    const std::vector<vec3d>& points = m_curve.GetControlPoints();
    // With equal counts a point has only moved, and its knot stays at the same index. Otherwise
    // knots are found again by their exact place, the newest first. If B goes from A, B, C, then A
    // and C keep their sections, and when undo brings B back, its section is still in m_gone.
    if (points.size() != m_knots.size()) {
        std::vector<Knot> knots;
        m_gone.insert(m_gone.end(), m_knots.begin(), m_knots.end());
        for (const vec3d& place : points) {
            const auto known = std::ranges::find(m_gone.rbegin(), m_gone.rend(), place, &Knot::place);
            if (known != m_gone.rend()) {
                knots.push_back(*known);
            } else {
                // A new point takes the section of the point before it; a new first point takes
                // the last one known. Its constraint comes from the switch, not from that
                // neighbour.
                knots.push_back(!knots.empty() ? knots.back() : !m_gone.empty() ? m_gone.back() : Knot());
                knots.back().hard = m_params.HardConstraints.Value;
            }
        }
        m_knots = std::move(knots);
    }
    for (std::size_t i = 0; i < points.size(); ++i) m_knots[i].place = points[i];
}

void xVolumeBarConstructionWidget::SetKnots(std::vector<Knot> knots) {
    if (knots.empty()) return;
    // Made before m_knots changes, while the tool still has the knots that OnUndo is to bring
    // back.
    auto record = std::make_unique<xVolumeBarUndo>(this);
    m_knots = std::move(knots);
    xDocument::GetUndoManager()->PushPop(this, std::move(record), GetLabel(), TUndoEvent::Refresh);
    Update();
}

// The point must be a valid index into m_knots, which the caller checks.
void xVolumeBarConstructionWidget::ShowMenu(int point) {
    auto* const menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The tool may be gone when an entry is chosen.
    const auto add = [&](const QString& text, auto change) {
        return menu->addAction(text, &m_params, [this, point, change] {
            std::vector<Knot> knots = m_knots;
            // The knots may have become fewer while the menu was open. An entry that returns
            // false, such as copying or a cancelled dialog, leaves no undo step.
            if (point < std::ssize(knots) && change(knots[point])) SetKnots(std::move(knots));
        });
    };
    const auto take = [](Knot& knot, const std::optional<xParametricCrossSection>& section) {
        if (section) knot.section = *section;
        return section.has_value();
    };
    if (EditSection)
        add(QObject::tr("Edit Cross-Section"), [take](Knot& knot) { return take(knot, EditSection(knot.section)); });
    add(QObject::tr("Copy Cross-Section"), [this](const Knot& knot) {
        m_copied = knot.section;
        return false;
    });
    add(QObject::tr("Paste Cross-Section"), [this, take](Knot& knot) {
        return take(knot, m_copied);
    })->setEnabled(m_copied.has_value());
    menu->addSeparator();
    add(m_knots[point].hard ? QObject::tr("Soft Constraint") : QObject::tr("Hard Constraint"), [](Knot& knot) {
        knot.hard = !knot.hard;
        return true;
    });
    menu->addSeparator();
    menu->addAction(QObject::tr("Remove Control Point"), &m_params, [this, point] {
        std::vector<vec3d> points = m_curve.GetControlPoints();
        if (point >= std::ssize(points)) return;
        points.erase(points.begin() + point);
        // The count is from before the removal, so a closed curve stays closed with three points
        // or more left: four become three and stay closed, three become two and open. Going
        // through the curve lets MatchKnots drop the knot.
        m_curve.Edit(std::move(points), m_curve.GetClosed() && m_knots.size() > 3);
    });
    menu->popup(QCursor::pos());
}

void xVolumeBarConstructionWidget::SetDraws(bool draws) {
    m_draws = draws;
    m_params.SetSplineModeState(!draws);
    m_params.SetBrushModeState(draws);
    m_params.SetHelp0Text(draws ? QObject::tr("Draw path: Hold LMB and drag on Surface")
                                : QObject::tr("Add point: Click on Surface with Left Mouse Button (LMB)"));
    m_params.SetHelp1Text(draws ? QObject::tr("Finish path: Release LMB")
                                : QObject::tr("Insert point: Hover Curve + LMB"));
    m_params.SetHelp2Visible(!draws);
    m_params.SetHelp3Visible(!draws);
    // The snap switch depends on the mode, and Update shows or hides it.
    Update();
}

void xVolumeBarConstructionWidget::FinishStroke() {
    // Emptied first, because Update shows the stroke's tube and not the bar as long as there are
    // samples.
    const std::vector<vec3d> stroke = std::exchange(m_stroke, {});
    if (stroke.size() < 2) return Update();
    vtkNew<vtkPoints> points;
    double length = 0;
    for (std::size_t i = 0; i < stroke.size(); ++i) {
        points->InsertNextPoint(stroke[i].data());
        if (i > 0) length += distance(stroke[i], stroke[i - 1]);
    }
    constexpr double Tolerance = 0.75, Near = 2;
    constexpr int Most = 24;
    std::vector<vec3d> control;
    // The ids point into the stroke, so each control point is a place that the mouse touched on
    // the surface.
    for (const long long i : xMeshLibrary::ComputeShapePreservingCurveControlIds(points, Tolerance, Most))
        control.push_back(stroke[i]);
    // A stroke closes when its ends nearly meet, but not when it is merely short. With six control
    // points, a length of 30 and ends 1.5 apart it closes, and dropping the doubled end leaves
    // five points. With a length of 8 it stays open.
    const bool closed = control.size() > 3 && length > 5 * Near && distance(control.front(), control.back()) < Near;
    if (closed) control.pop_back();
    // Back to single points, so that the new control points can be edited. The stroke's points
    // then replace the whole former curve.
    SetDraws(false);
    m_curve.Edit(std::move(control), closed);
}

// One section for each knot, in the same order, with the orientation applied to all of them alike.
std::vector<BarSection> xVolumeBarConstructionWidget::GetSections() const {
    std::vector<BarSection> sections;
    for (const Knot& knot : m_knots)
        sections.push_back({bars::MakeRing(knot.section.GetOutline(), m_params.BarOrientation.Value), knot.hard});
    return sections;
}

BarLine xVolumeBarConstructionWidget::GetLine(const std::vector<BarSection>& sections) const {
    std::vector<BarSupport> supports;
    for (const auto& object : m_document->GetVisualObjects())
        if (object->GetVisibility() && object->GetType() == SupportType)
            if (const auto support = FindBarSupport(*object)) supports.push_back(*support);
    const int contact = m_params.ContactType.Selected;
    const std::vector<vec3d>& places = m_curve.GetControlPoints();
    // A free line goes through the control points themselves. The other kinds follow the curve's
    // path on the surface and are raised above it: by the fixed offset for Center, otherwise by
    // the depth that the sections have at that place.
    if (contact == Free) return MakeFreeLine(places, sections, m_curve.GetClosed(), supports);
    const auto height = [&](const bars::Between& place) {
        return contact == Center ? m_params.BarCenterOffset.Value : bars::DepthAt(place, sections);
    };
    return MakeLineAbove(m_surface, m_curve.GetPath(false), places, height, m_curve.GetClosed(),
                         m_params.SmoothSplineStrength.Value, supports);
}

void xVolumeBarConstructionWidget::UpdateFreedom() {
    // Points may leave the surface only with free contact and snapping off.
    m_curve.SetFree(m_params.ContactType.Selected == Free && !m_params.SplineSnap.Value);
    Update();
}

void xVolumeBarConstructionWidget::Update() {
    // While a stroke is being drawn, a thin tube along it takes the place of the bar, which isn't
    // computed then.
    if (m_stroke.empty()) {
        const std::vector<BarSection> sections = GetSections();
        const auto bar = bars::MakeBar(GetLine(sections), sections, m_params.RoundedEnd.Value);
        if (bar->HasPointsPolys()) bar->ComputeNormals(false);
        // Copied into m_shape, which the preview has shown since the constructor, so the actor
        // needn't be replaced.
        m_shape->ShallowCopy(bar.get());
    } else {
        shapes::SetTube(m_shape, std::vector<vec3f>(m_stroke.begin(), m_stroke.end()), false, 0.5);
    }
    const auto isRound = [](const Knot& knot) { return knot.section.shape == TCrossSectionShape::Circle; };
    // Turning a circle about its centre changes nothing, so the orientation is offered once a knot
    // has another shape. Without knots it is hidden too.
    m_params.SetBarOrientationVisible(!std::ranges::all_of(m_knots, isRound));
    m_params.SetEditSectionVisible(EditSection != nullptr);
    m_params.SetEditSectionEnable(!m_knots.empty());
    const int contact = m_params.ContactType.Selected;
    KeepUnfinished();
    const std::size_t points = m_curve.GetControlPoints().size(), bars = GetVisibleBars().size();
    // Set without its callback, since the switch follows the curve here and shouldn't edit it
    // again.
    m_params.SetCloseBarEmit(m_curve.GetClosed(), false);
    // A closed bar has no ends to round.
    m_params.SetRoundedEndEnable(!m_curve.GetClosed());
    m_params.SetSplineSnapVisible(contact == Free && !m_draws);
    m_params.SetBarCenterOffsetVisible(contact == Center);
    m_params.SetSmoothSplineStrengthVisible(contact != Free);
    m_params.SetClearLastPointEnable(points > 0);
    m_params.SetClearAllPointsEnable(points > 0);
    m_params.SetCreateBarEnable(points > 1);
    m_params.SetMergeAllVisibleEnable(bars > 1);
    m_params.SetMergeBarWithVolumeEnable(bars > 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xVolumeBarConstructionWidget::AddBar(xPolyData* mesh, const QString& name, const BarPath& path) {
    // The next number follows the highest one at the end of a name that contains the given name.
    // After "Bar 2" and "Merged Bar 3" a plain bar becomes "Bar 4", because both names contain
    // "Bar". A name without a number counts as 0.
    int last = 0;
    const QRegularExpression number("(\\d+)$");
    for (const auto& object : m_document->GetVisualObjects())
        if (object->GetType() == BarType && object->GetName().contains(name))
            last = std::max(last, number.match(object->GetName()).captured(1).toInt());
    const auto bar = std::make_shared<xVolumeBar>(name + " " + QString::number(last + 1), BarType,
                                                  m_document->GetFirstAvailableObjectId(), mesh, path);
    constexpr short Editing = 5;
    bar->SetObjectEditingFlags(Editing);
    m_document->AddVisualObject(bar, true);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xVolumeBarConstructionWidget::ReplaceBar(xPolyData* mesh) {
    const auto held = std::make_shared<BarPath>(GetPath());
    // The knots lie in the world, but a finished bar keeps its path in its own frame.
    for (auto& point : held->points) m_edited->GetInverseTransform()->TransformPoint(point.data(), point.data());
    // The path and held trade places on each call: the first puts the new path into the bar, undo
    // brings the old one back, and redo swaps again. The record shares held with the direct call
    // below.
    const auto swap = [bar = m_edited, held] { std::swap(bar->Path, *held); };
    m_look.reset();
    const auto& history = xDocument::GetUndoManager();
    const xUndoStep step(history.get(), QObject::tr("Edit Bar"), TUndoEvent::Refresh);
    history->Add(m_edited, std::make_unique<xMeshLabelUpdateUndo>(m_edited, mesh, true));
    swap();
    history->Add(m_edited, std::make_unique<xLambdaExecuteUndo>(swap));
    Finish();
}

void xVolumeBarConstructionWidget::CreateBar() {
    // The line is measured on the surface, so changes that still wait for the timer must be in it
    // first.
    WaitForSurface();
    const std::vector<BarSection> sections = GetSections();
    const BarLine line = GetLine(sections);
    // Collected before the job starts, so that the job works on copies and can move them into the
    // world in place.
    const std::vector<Placed> others =
        m_params.SubtractVisibleObjects.Value ? GetVisibleParts() : std::vector<Placed>();
    xPolyDataPtr bar;
    const Status made = RunWithProgress(QObject::tr("Volume Bar Conversion"), [&](Job& job) -> Status {
        bar = bars::MakeBar(line, sections, m_params.RoundedEnd.Value);
        // The bar's own overlaps are united before anything is cut from it.
        if (const Status sound = UniteOverlaps(bar.get(), job); !sound) return sound;
        for (const auto& [other, place] : others) {
            other->TransformPoints(place, false);
            if (const Status cut = xMeshLibrary::Combine(bar.get(), other.get(), BooleanDifference, job); !cut)
                return cut;
        }
        constexpr double Speck = 2.5;
        // Cutting can leave small loose pieces. An uncut bar isn't filtered.
        if (!others.empty())
            if (const auto left = xMeshLibrary::FilterSmallParticles(bar.get(), Speck, false, false, {}); !left)
                return tl::unexpected(left.error());
        // The visible objects may have taken the whole bar away, which is reported as a failure
        // and not added as an empty object.
        if (bar->HasPointsPolys()) return {};
        return Fail(Failure::Kind::NoResult, QObject::tr("Nothing remains of the bar.").toStdString());
    });
    if (!Succeeded(made, QObject::tr("Custom Bar Error"))) return;
    if (m_edited) return ReplaceBar(bar.get());
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Create Bar"));
    // Taken before the curve is emptied, since that empties the knots too. Both changes are in one
    // undo step, so undo brings the curve back as it takes the bar away.
    const BarPath path = GetPath();
    m_curve.Edit({}, false);
    AddBar(bar.get(), "Bar", path);
}

void xVolumeBarConstructionWidget::MergeBars() {
    const auto merged = MakePolyData();
    std::vector<xPolyDataPtr> meshes;
    // Plain pointers for UniteAll; the vector above owns the meshes, which hold each bar moved to
    // its place.
    std::vector<xPolyData*> all;
    for (const xMeshLabel* const bar : GetVisibleBars()) {
        all.push_back(meshes.emplace_back(MakePolyData()).get());
        bar->GetTransformedMesh(all.back());
    }
    const Status done = RunWithProgress(QObject::tr("Merging All Visible Bars"), [&](Job& job) -> Status {
        const auto one = UniteAll(all, job);
        // A cancelled job is passed on as such, so that it isn't reported as a failed merge.
        if (!one && one.error().kind == Failure::Kind::Cancelled) return Cancelled();
        if (!one) return Fail(Failure::Kind::NoResult, QObject::tr("Failed to merge all visible bars!").toStdString());
        merged->ShallowCopy(one->get());
        return {};
    });
    // The merged bar gets an empty path, as no single curve describes it.
    if (Succeeded(done, QObject::tr("Custom Bar Error"))) AddBar(merged.get(), "Merged Bar", {});
}

void xVolumeBarConstructionWidget::MergeBarsWithVolumes() {
    const std::vector<xVolumeLabel*> labels = RequireSelectedVolumes();
    if (labels.empty()) return;
    const std::vector<xMeshLabel*> bars = GetVisibleBars();
    // Opened before the merge, so that one undo takes back both the changed volumes and the
    // deleted bars. The bars are deleted only after the merge has succeeded.
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Merge Bars To Volume"));
    if (!MergeIntoVolumes(labels, bars, QObject::tr("Merging Bars With Volume"))) return;
    m_document->DeleteVisualObjects({bars.begin(), bars.end()}, true);
}

bool xVolumeBarConstructionWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys,
                                               xViewWidget* view) {
    if (!m_draws) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    vec3d place;
    constexpr double Step = 0.3;
    // Without a stroke the move is left to others. A stroke that passes over a gap in the surface
    // goes on, and its next sample is joined straight to the last one.
    if (m_stroke.empty() || !view->Pick(x, y, {m_surface.GetActor()}, place)) return !m_stroke.empty();
    // Samples that are closer than this to the last one are skipped, which keeps the stroke short.
    if (distance(place, m_stroke.back()) < Step) return true;
    m_stroke.push_back(place);
    Update();
    return true;
}

bool xVolumeBarConstructionWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Also needed for single points, since the press has to meet the surface as it is now.
    WaitForSurface();
    if (!m_draws) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    vec3d place;
    if (!view->IsViewMode3D() || keys != TModifierKeys::None || !view->Pick(x, y, {m_surface.GetActor()}, place))
        return false;
    m_stroke = {place};
    return true;
}

bool xVolumeBarConstructionWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_draws) return xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    if (m_stroke.empty()) return false;
    vec3d place;
    // The end is added whatever its distance from the last sample, so the stroke reaches the place
    // of the release.
    if (view->Pick(x, y, {m_surface.GetActor()}, place)) m_stroke.push_back(place);
    FinishStroke();
    return true;
}

/// Takes back a drag, or else opens a control point's menu.
bool xVolumeBarConstructionWidget::OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (xWidget::OnMouseRightBeginDrag(x, y, keys, view)) return true;
    if (!m_stroke.empty()) {
        m_stroke.clear();
        Update();
        return true;
    }
    // The point is remembered at the press, and its menu opens at the release.
    m_pressed = view->IsViewMode3D() ? m_curve.FindControlPoint(x, y, view) : -1;
    return m_pressed >= 0;
}

bool xVolumeBarConstructionWidget::OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const int point = std::exchange(m_pressed, -1);
    if (point < 0) return xWidget::OnMouseRightEndDrag(x, y, keys, view);
    // The knots may have changed between press and release.
    if (point < std::ssize(m_knots)) ShowMenu(point);
    return true;
}

// A merge that is still running has outdated parts and is dropped. The timer starts over with each
// change, so a burst of them leads to one merge, and m_stale tells WaitForSurface not to wait for
// it.
void xVolumeBarConstructionWidget::Changed() {
    m_stale = true;
    m_merge.Drop();
    m_later.start();
}

void xVolumeBarConstructionWidget::TakeSurface(const Mesh& merged) {
    m_stale = false;
    // Tests against m_surface as it is at the moment of the call: the old surface before
    // UpdateMesh, the new one after it. If no closest point is found, the place counts as loose.
    const auto isLoose = [this](const vec3d& place) {
        constexpr double Near = 0.75;
        vec3d on;
        return m_surface.FindClosestPointOnMesh(place.data(), on.data(), true) < 0 || distance(on, place) > Near;
    };
    std::vector<vec3d> points = m_curve.GetControlPoints(), floating;
    // Points that were off the old surface already, such as free ones, are noted so that they
    // aren't taken for lost. A point 0.2 from the old surface and 3 from the new one goes; one
    // that was 3 from the old one stays.
    std::ranges::copy_if(points, std::back_inserter(floating), isLoose);
    m_surface.UpdateMesh(merged.get(), false);
    if (std::exchange(m_hidden, false)) {
        // Points that lay only on what is hidden now go.
        const auto isLeft = [&](const vec3d& place) { return isLoose(place) && !std::ranges::count(floating, place); };
        if (std::erase_if(points, isLeft) > 0) {
            // Here the count is from after the removal; fewer than three points can't stay closed.
            const bool closed = m_curve.GetClosed() && points.size() > 2;
            m_curve.Edit(std::move(points), closed);
        }
    }
    Update();
}

void xVolumeBarConstructionWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    // The tool holds a plain pointer to the edited bar and can't go on without it. Any other
    // arrival or removal makes the surface outdated.
    if (m_edited && event == TVisualObjectEvent::Removed && m_edited->GetId() == id) return Finish();
    Changed();
}

void xVolumeBarConstructionWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                                           TVisualObjectProperty property) {
    // Other properties, such as a colour, don't alter the merged surface.
    if (property != TVisualObjectProperty::Visibility && property != TVisualObjectProperty::Mesh) return;
    // What undo and redo hide was there when the points were set.
    if (property == TVisualObjectProperty::Visibility && object && !object->GetVisibility() &&
        !xDocument::GetUndoManager()->IsUndoRedoInvoked())
        m_hidden = true;
    Changed();
}
