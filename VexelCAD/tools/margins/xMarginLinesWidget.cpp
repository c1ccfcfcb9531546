/*
 * Lets the user find, correct, import and delete closed margin lines on a scan, each belonging to
 * a tooth number, with one line active at a time. Clicks place seeds, Trace turns the seeds into
 * the points of the line, and pulling in the view or in the section picture moves those points
 * directly. An edit saves the line beforehand, changes m_lines[m_active] and passes the saved
 * state to Finished, which hands the result to the Keep callback or to the undo manager. Refresh
 * then brings buttons, hint and drawing in line with the data. Mouse input in the view waits until
 * Prepare has computed the curvature.
 */
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <algorithm>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/teeth/ToothOrder.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/base/ToolLock.h"
#include "VexelCAD/tools/margins/CrownIntersection.h"
#include "VexelCAD/tools/margins/FindScanMove.h"
#include "VexelCAD/tools/margins/MarginFiles.h"
#include "VexelCAD/tools/margins/SectionPicture.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;
using ml::crest::middle_of;

namespace {

/// How far from a seed or a line the mouse may be, in pixels before scaling.
constexpr double reach = 7;
/// How long the mouse rests on the line of another tooth that is meant, in ms.
constexpr int Rest = 100;
/// How much of the line follows when it is pulled, in mm to each side.
constexpr float pulled = 1.5f;

// SetKind writes under this group and SetLines reads it back, so a blank line starts with the kind
// that was chosen last.
const char* const settings = "MarginLine";

// The modulo adds the closing piece from the last point to the first: the four corners of a square
// with side 1 give 4, not 3. An empty line gives 0.
double LengthOf(const std::vector<vec3f>& line) {
    double sum = 0;
    for (std::size_t i = 0; i < line.size(); ++i) sum += distance(line[i], line[(i + 1) % line.size()]);
    return sum;
}

/// The owner may have gone since, and may replace the callback while it runs.
template <class... Values>
void Call(std::function<void(Values...)> callback, const std::type_identity_t<Values>&... values) {
    // An owner need not set a callback, and calling an empty std::function would throw.
    if (callback) callback(values...);
}

}  // namespace

// One step of the tool's own history, used when no Keep callback is set. It holds a single line
// and trades it with the one in the tool, so the same object serves undo and redo. The tool is
// held by a bare pointer and has to outlive the step.
class xMarginLinesWidget::Undo : public xWidgetUndo {
public:
    Undo(xMarginLinesWidget* tool, xMarginLine line) : m_tool(tool), m_line(std::move(line)) {}
    // Looks the line up by its tooth, since its index may have changed after the edit. If the
    // tooth is no longer in the list, no line is changed, but the drag still ends and the display
    // is refreshed.
    void OnUndo() override {
        m_tool->m_drag = Drag::None;  // the hand may hold a point that is gone
        m_tool->m_held = -1;
        for (std::size_t i = 0; i < m_tool->m_lines.size(); ++i) {
            if (m_tool->m_lines[i].tooth != m_line.tooth) continue;
            // After the swap m_line holds the state just left. For an edit from A to B the step
            // starts with A; undo puts A into the tool and keeps B, and redo trades them back.
            std::swap(m_tool->m_lines[i], m_line);
            m_tool->m_active = i;
            break;
        }
        m_tool->ShowOther();
    }
    void OnRedo() override { OnUndo(); }

private:
    xMarginLinesWidget* const m_tool;
    xMarginLine m_line;
};

xMarginLinesWidget::xMarginLinesWidget(xMeshLabel* scan) : xMeshEditWidget(scan, false) {
    m_parts.Add(m_actors);
    m_params.RidgesConvex.IconPath = "ik_convex";
    m_params.RidgesConcave.IconPath = "ik_concave";
    m_params.RidgesManual.IconPath = "ik_contouringSpline";
    m_params.EditMarginLine.IconPath = "ik_editObject";
    m_params.SectionEdit.IconPath = "ik_sectionEdit";
    m_params.Section.Visible = false;
    // The picture is drawn from m_cut and m_inCut, so code that changes either has to emit
    // NotifySectionImageModified afterwards.
    m_params.Section.ImageFunction = [this](int width, int height) {
        return DrawSection(m_cut, m_inCut, width, height);
    };
    m_params.Section.TouchFunction = [this](const params::ImageTouch& touch) { TouchSection(touch); };
    m_params.EditAllMarginLines.IconPath = "ik_editObject";
    m_params.EditAllMarginLines.Visible = false;
    Bind(m_params.EditAllMarginLines, [this] { PullAll(); });
    m_params.Delete.IconPath = "TB_19";
    Bind(m_params.RidgesConvex, [this] { SetKind(true, false); });
    Bind(m_params.RidgesConcave, [this] { SetKind(false, false); });
    // The ridge flag is passed on unchanged, because a manual line is drawn without it and SetKind
    // stores both values.
    Bind(m_params.RidgesManual, [this] { SetKind(m_lines[m_active].ridge, true); });
    Bind(m_params.EditMarginLine, [this] { SetPulling(!m_pulling); });
    Bind(m_params.SectionEdit, [this] { SetSection(!m_params.SectionEdit.State); });
    m_params.NextIntersection.IconPath = "ik_crownIntersection";
    Bind(m_params.NextIntersection, [this] { DetectFromIntersection(); });
    m_params.Import.IconPath = "TB_26";
    Bind(m_params.Import, [this] { ChooseImport(); });
    Bind(m_params.Delete, [this] { Delete(); });
    // OnMouseMove starts the timer again with each move over another line, so it fires once the
    // mouse has rested there, not at the first touch.
    m_rest.setSingleShot(true);
    m_rest.setInterval(Rest);
    // The state is checked again when the time is up, as a drag may have begun since or Refresh
    // may have set m_hoveredLine back to -1.
    QObject::connect(&m_rest, &QTimer::timeout, [this] {
        if (m_drag == Drag::None && m_hoveredLine >= 0) ChooseOther(m_hoveredLine);
    });
    // Leaves one blank line in m_lines. Much of the code reads m_lines[m_active] without a check
    // and relies on the list not being empty.
    SetLines({});
    xDocument::GetInputMode()->xMeshLabelEventSource::Register(this);
}

xMarginLinesWidget::~xMarginLinesWidget() {
    // The input mode may be gone before the tool is, and then there is nothing to unregister from.
    if (const auto& input = xDocument::GetInputMode()) input->xMeshLabelEventSource::Unregister(this);
}

void xMarginLinesWidget::OnStarted() {
    // The scan is taken with its transform applied, so that its points, the picked places and the
    // lines can be compared directly.
    m_object->GetTransformedMesh(m_surface.get());
    if (!Prepare()) return Finish();
    ShowOther();
}

// Computes the curvature that snapping and tracing work on. When the run fails or is cancelled it
// returns false and sets no detection; both callers then end the tool.
bool xMarginLinesWidget::Prepare() {
    const ToolLock lock(m_toolLayer);
    auto made = RunWithProgress(QObject::tr("Compute Curvature"),
                                [this](Job& job) { return xMarginLineDetection::Make(m_surface.get(), job); });
    if (!Succeeded(made, GetLabel())) return false;
    m_detection.emplace(std::move(*made));
    return true;
}

// Brings the copied surface up to date after the scan was changed or moved. The call arrives
// deferred, so the object may be gone by then, or the tool may not have its first detection yet.
// The lines themselves stay as they are.
void xMarginLinesWidget::FollowScan() {
    if (!IsObjectAlive() || !m_detection) return;
    const xPolyDataPtr now = MakePolyData();
    m_object->GetTransformedMesh(now.get());
    // Most news is of colours, or of the same mesh set again.
    if (std::ranges::equal(now->Points(), m_surface->Points()) &&
        std::ranges::equal(now->Triangles(), m_surface->Triangles()))
        return;
    m_surface->DeepCopy(now.get());
    // With m_detection empty the mouse handlers return early, so nobody snaps to the old curvature
    // while the new one is computed. The stumps go too, as they were cut from the old surface and
    // their cache looks at the line alone.
    m_detection.reset();
    m_stumps.clear();
    m_drag = Drag::None;
    if (!Prepare()) return Finish();
    ShowOther();
}

// New points and a new transform both alter the transformed surface, so both events lead to the
// same comparison in FollowScan.
void xMarginLinesWidget::OnMeshLabelMeshEndModified(IxMeshLabelEvent*, xMeshLabel* label) {
    if (label == m_object) dispatch([this] { FollowScan(); });
}

void xMarginLinesWidget::OnMeshLabelTransformModified(IxMeshLabelEvent*, xMeshLabel* label) {
    if (label == m_object) dispatch([this] { FollowScan(); });
}

// Replaces the lines by those of the owner. The active line, a running drag and the hint survive
// if nothing differs, which is the case when the owner sends back an edit it has just received
// through Keep.
void xMarginLinesWidget::SetLines(std::vector<xMarginLine> lines) {
    if (lines.empty()) lines.emplace_back();
    // A new line is looked for as the last one was.
    for (xMarginLine& line : lines) {
        // Lines with seeds or points keep the kind they were made with. For a blank one the stored
        // ridge setting wins, while a manual flag that is already set stays set even if the stored
        // value is 0.
        if (!line.seeds.empty() || line.IsDefined()) continue;
        line.ridge = ReadIntegerSetting(settings, "Ridge", 1) != 0;
        line.manual = line.manual || ReadIntegerSetting(settings, "LandmarksManual", 0) != 0;
    }
    // The owner answers each edit; what the hand is doing meanwhile goes on.
    if (lines == m_lines) return;
    const auto sameTooth = [](const xMarginLine& a, const xMarginLine& b) { return a.tooth == b.tooth; };
    // Has to be compared before the lines are moved over. The active index means the same tooth
    // only if the teeth are the same in the same order; index 2 of three lines would lie past the
    // end of a new list with one.
    const bool sameTeeth = std::equal(lines.begin(), lines.end(), m_lines.begin(), m_lines.end(), sameTooth);
    m_lines = std::move(lines);
    // m_before and m_held belong to the former lines, so a drag can't go on with them.
    m_drag = Drag::None;
    m_params.SetEditAllMarginLinesVisible(m_lines.size() > 1);
    if (!sameTeeth) m_active = 0;
    ShowOther();
}

// A tooth without a line leaves the choice as it was. The owner isn't told, unlike in ChooseOther.
void xMarginLinesWidget::SetTooth(int tooth) {
    const auto isIt = [=](const xMarginLine& line) { return line.tooth == tooth; };
    const auto found = std::find_if(m_lines.begin(), m_lines.end(), isIt);
    if (found != m_lines.end()) Choose(found - m_lines.begin());
}

void xMarginLinesWidget::Choose(std::size_t line) {
    // Choosing the active line again must not end its pulling mode, so that case leaves before
    // m_pulling is set.
    if (line >= m_lines.size() || line == m_active) return;
    m_active = line;
    // Pulling goes over to the next line only in the mode for all lines. Refresh takes it back if
    // that line isn't defined.
    m_pulling = m_pullsAll;
    ShowOther();
}

// For a choice made in the view, which the owner has to follow. The tooth is copied at once, so a
// later change of the active line doesn't alter the message.
void xMarginLinesWidget::ChooseOther(int line) {
    Choose(line);
    if (ToothChosen) dispatch([this, tooth = GetLine().tooth] { Call(ToothChosen, tooth); });
}

// Changes the kind of the active line and makes it the start for blank lines. Seeds move to the
// nearest edge of the new kind before the line is traced again; for a manual line they stay where
// they are.
void xMarginLinesWidget::SetKind(bool ridge, bool manual) {
    WriteIntegerSetting(settings, "Ridge", ridge);
    WriteIntegerSetting(settings, "LandmarksManual", manual);
    const xMarginLine before = GetLine();
    m_pulling = false;
    m_lines[m_active].ridge = ridge;
    m_lines[m_active].manual = manual;
    if (!manual && m_detection)
        for (vec3f& seed : m_lines[m_active].seeds) seed = m_detection->Snap(seed, {}, ridge);
    // A line that was imported or found from a crown has points but no seeds. Trace clears the
    // points first, so it would wipe such a line out.
    if (!before.seeds.empty()) Trace();
    Finished(before, manual ? QObject::tr("Landmark Design") : ridge ? QObject::tr("Convex") : QObject::tr("Concave"));
    Refresh();
}

void xMarginLinesWidget::SetPulling(bool on) {
    if (on && !GetLine().IsDefined())
        xError::ShowError(QObject::tr("Margin line has to be detected first!"), QObject::tr("Margin line error"));
    // MayEdit comes last, so that its question appears only when pulling is switched on for a line
    // that can be pulled.
    m_pulling = on && GetLine().IsDefined() && MayEdit();
    m_pullsAll = false;
    Refresh();
}

// Turns on pulling for whichever line is chosen. Lines still missing bring up a message but don't
// block the mode: if the active one isn't defined, Refresh clears m_pulling while m_pullsAll
// stays, and Choose turns pulling on at the next line.
void xMarginLinesWidget::PullAll() {
    const auto isDefined = [](const xMarginLine& line) { return line.IsDefined(); };
    if (!std::all_of(m_lines.begin(), m_lines.end(), isDefined))
        xError::ShowError(QObject::tr("Some margin lines need to be detected first!"),
                          QObject::tr("Margin line error"));
    m_pulling = m_pullsAll = !GetLine().IsDefined() || MayEdit();
    Refresh();
}

// Asks before an imported line is changed. A yes is kept for the study and covers its other
// imported lines; after a no the question comes again at the next try.
bool xMarginLinesWidget::MayEdit() {
    static OfStudy<bool> agreed;  // by the doctor of one patient
    if (!GetLine().imported || *agreed) return true;
    *agreed = xError::ShowError(QObject::tr("Margins editing could be in contrast with doctor's prescription! Are you "
                                            "sure to proceed anyway?"),
                                QObject::tr("Warning"), true, true) == 0;
    return *agreed;
}

// Refresh does the rest: it cuts the section at m_section, or switches the mode off again if the
// line isn't defined.
void xMarginLinesWidget::SetSection(bool on) {
    m_params.SetSectionEditState(on);
    m_params.SetSectionVisible(on);
    Refresh();
}

void xMarginLinesWidget::MoveSection(std::size_t point) {
    m_section = point;
    // m_inCut is a position in the former cut and means nothing in the new one.
    m_inCut = {};
    m_cut = CutAcrossMargin(m_surface.get(), GetLine(), m_section);
    m_actors.ShowSection(m_cut);
    // Without any pieces the cut has no usable middle, so the point is hidden.
    m_actors.ShowSectionPoint(m_cut.pieces.empty() ? nullptr : &m_cut.middle);
    emit m_params.NotifySectionImageModified();
    xDocument::GetDocumentState()->SceneRefresh();
}

// Goes to the point of the line nearest to the given place. Beyond 3 mm, or when the line has no
// points, the section stays where it is.
void xMarginLinesWidget::MoveSection(const vec3f& near) {
    const std::vector<vec3f>& points = GetLine().points;
    const auto nearer = [&](const vec3f& a, const vec3f& b) { return distance2(a, near) < distance2(b, near); };
    const auto nearest = std::min_element(points.begin(), points.end(), nearer);
    if (nearest != points.end() && distance(*nearest, near) < 3) MoveSection(nearest - points.begin());
}

void xMarginLinesWidget::TouchSection(const params::ImageTouch& touch) {
    using Kind = params::ImageTouch::Kind;
    constexpr float Hand = 0.25f;
    const std::size_t count = GetLine().points.size();
    if (m_cut.pieces.empty() || m_section >= count) return;
    const double scale = SectionHeight / touch.height;
    // Turns the picture's coordinates into those of the cut, with the point of the line at the
    // origin. The picture's full height stands for SectionHeight, and y is negated because it runs
    // downwards in the picture.
    const std::array<float, 2> at{static_cast<float>(touch.x * scale), static_cast<float>(-touch.y * scale)};
    if (touch.kind == Kind::Wheel && m_drag == Drag::None) {
        // Adding count keeps a step backwards from going below zero: at point 0 of 200, one step
        // back gives (0 + 200 - 1) % 200 = 199, the neighbour across the closing piece.
        MoveSection((m_section + count + touch.steps) % count);
    } else if (touch.kind == Kind::Press && m_drag == Drag::None) {
        // The line is taken hold of only within 0.25 of the origin, where its point stands. The
        // question about an imported line comes before the drag begins.
        if (std::hypot(at[0], at[1]) > Hand || !MayEdit()) return;
        m_before = GetLine();
        m_drag = Drag::Cut;
    } else if (touch.kind == Kind::Move && m_drag == Drag::Cut) {
        PullInSection(at);
    } else if (touch.kind == Kind::Release && m_drag == Drag::Cut) {
        m_drag = Drag::None;
        Finished(m_before, QObject::tr("Selection Curve"));
        Refresh();
    }
}

// Pulls the line at m_section to the nearest place in the cut. It starts from m_before each time,
// not from the last result, so the moves of one drag don't add up and going back to the start
// undoes the pull.
void xMarginLinesWidget::PullInSection(const std::array<float, 2>& to) {
    m_inCut = m_cut.FindNearest(to);
    const vec3f place = m_cut.Place(m_inCut);
    m_lines[m_active].points = PullMarginLine(m_before.points, m_section, place, pulled, m_surface.get());
    emit m_params.NotifySectionImageModified();
    Refresh();
    m_actors.ShowSectionPoint(&place);
}

// Cuts the stump out of the scan for each defined line and shows it with its insertion direction.
// A running drag is left out, since the line changes with each move.
void xMarginLinesWidget::ShowStumps() {
    if (!ShowsStumps || !m_detection || m_drag != Drag::None) return;
    std::vector<MarginLineActors::Stump> shown;
    for (const xMarginLine& line : m_lines) {
        if (!line.IsDefined()) continue;
        Stump& stump = m_stumps[line.tooth];
        // The points serve as the key of the cache: a stump is cut again only when its line has
        // changed. A failed cut is stored as null with the same key, so it isn't tried again on
        // each refresh.
        if (stump.line != line.points) {
            auto cut = ExtractMarginMesh(m_surface.get(), line);
            stump = {line.points, cut ? std::move(*cut) : nullptr, {}, {}};
            stump.direction = FindInsertDirection(line, stump.surface.get());
            if (stump.surface)
                stump.best = crowns::FindInsertionDirection(stump.surface.get(), stump.direction).value_or(vec3f());
        }
        // A direction that came with the line, such as an imported axis, goes before the computed
        // one.
        if (stump.surface)
            shown.push_back({stump.surface.get(), middle_of(line.points),
                             length2(line.direction) > 0 ? line.direction : stump.best});
    }
    m_actors.ShowStumps(shown);
    xDocument::GetDocumentState()->SceneRefresh();
}

// Tells whether the active line seems to have changed places with another in the row. Only lines
// whose stump ShowStumps has cut take part, which is why CheckTooth calls that first. The upward
// direction is the sum of the stumps' directions.
bool xMarginLinesWidget::IsElsewhereInRow() const {
    std::vector<teeth::ToothPlace> places;
    vec3d up;
    for (const xMarginLine& line : m_lines) {
        const auto stump = m_stumps.find(line.tooth);
        if (!line.IsDefined() || stump == m_stumps.end() || !stump->second.surface) continue;
        places.push_back({line.tooth, middle_of(line.points)});
        up += vec3d(stump->second.direction);
    }
    const std::vector<int> exchanged = FindExchangedTeeth(m_surface.get(), places, up);
    return std::ranges::count(exchanged, GetLine().tooth) > 0;
}

// Warns when a newly closed line seems to lie on the wrong tooth: its middle is close to that of
// another line, or its place in the row doesn't fit its number. Close means less than half the
// mean radius; with a radius of 4 mm, middles 1.5 mm apart bring the warning and 2.5 mm apart
// don't.
void xMarginLinesWidget::CheckTooth() {
    const xMarginLine& line = GetLine();
    if (!line.IsDefined() || line.tooth == 0) return;
    const vec3d own = middle_of(line.points);
    double radius = 0;
    for (const vec3f& p : line.points) radius += distance(vec3d(p), own) / static_cast<double>(line.points.size());
    const auto isSame = [&](const xMarginLine& other) {
        return &other != &line && other.IsDefined() && distance(middle_of(other.points), own) < radius / 2;
    };
    ShowStumps();
    if (std::none_of(m_lines.begin(), m_lines.end(), isSame) && !IsElsewhereInRow()) return;
    // Deferred, so that the window doesn't open inside the handler of the mouse release. The tooth
    // is copied because the line may be gone by then.
    dispatch([tooth = line.tooth] {
        xError::ShowError(QObject::tr("Detected margin line doesn't overlap with the corresponding %1 tooth number.")
                              .arg(ToothText(tooth)),
                          QObject::tr("Margin Detection Warning"));
    });
}

void xMarginLinesWidget::Delete() {
    const xMarginLine before = GetLine();
    xMarginLine& line = m_lines[m_active];
    // Clears the imported mark and the direction along with seeds and points, so the next line for
    // this tooth starts without the question in MayEdit. Tooth and kind are put back below.
    line = {};
    line.tooth = before.tooth;
    line.ridge = before.ridge;
    line.manual = before.manual;
    m_pulling = false;
    Finished(before, QObject::tr("Delete"));
    Refresh();
}

// Reads the margin files of a folder and lays their lines onto the scan. Files for teeth without a
// line here are ignored. It takes over all wanted lines or none: nothing is changed until each of
// them has been found to lie on the scan.
Status xMarginLinesWidget::Import(const QString& folder) {
    constexpr float Near = 0.3f, Spacing = 0.1f;  // from the scan, on average; and along the line
    const auto stored = ReadMarginFiles(folder);
    if (!stored) return tl::unexpected(stored.error());
    std::vector<StoredMargin> wanted;
    for (const StoredMargin& margin : *stored) {
        const auto isIt = [&](const xMarginLine& line) { return line.tooth == margin.tooth; };
        if (std::any_of(m_lines.begin(), m_lines.end(), isIt)) wanted.push_back(margin);
    }
    if (wanted.empty())
        return Fail(Failure::Kind::NotFound,
                    QObject::tr("The folder holds no margin line of the prepared teeth.").toStdString());

    // Moves a stored line by the given transform, drops each point onto the surface and returns
    // the line with its mean distance before the drop. Points 0.1 and 0.3 mm away give 0.05 + 0.15
    // = 0.2, which is below Near and accepted.
    const auto place = [&](const StoredMargin& margin, vtkTransform* move) {
        xMarginLine line{.tooth = margin.tooth, .imported = true};
        if (margin.axis) {
            move->TransformNormal(margin.axis->data(), line.direction.data());
            line.direction = normalized(line.direction);
        }
        const std::vector<vec3f> even = ml::crest::resample_closed(margin.points, Spacing);
        // A line without points starts at Near, so the strict comparison below refuses it.
        float away = even.empty() ? Near : 0;
        for (const vec3f& p : even) {
            vec3f moved;
            move->TransformPoint(p.data(), moved.data());
            const auto on = m_surface->polygon_tree()->closest(moved);
            away += std::sqrt(on.distance2) / static_cast<float>(even.size());
            line.points.push_back(on.point);
        }
        return std::pair(line, away);
    };
    // Tries the scan's own transform first. Assigning another one later only changes this pointer,
    // not the transform of the object.
    vtkSmartPointer<vtkTransform> move = m_object->GetTransform();
    // The first line stands for the whole folder here. Written with a negation, the test also
    // sends a distance that isn't a number to the search.
    if (!(place(wanted[0], move).second < Near)) {
        const ToolLock lock(m_toolLayer);
        const auto found = RunWithProgress(QObject::tr("Import Margin Lines"),
                                           [&](Job& job) { return FindScanMove(folder, m_surface.get(), job); });
        // If the search fails for another reason than cancelling, the scan's transform stays in
        // use and the check below names the tooth that doesn't fit.
        if (found)
            move = *found;
        else if (found.error().kind == Failure::Kind::Cancelled)
            return tl::unexpected(found.error());
    }
    std::vector<xMarginLine> lines;
    for (const StoredMargin& margin : wanted) {
        const auto [line, away] = place(margin, move);
        if (!(away < Near))
            return Fail(Failure::Kind::BadInput, QObject::tr("The margin line of tooth %1 doesn't lie on this scan.")
                                                     .arg(ToothText(line.tooth))
                                                     .toStdString());
        lines.push_back(line);
    }
    TakeOver(lines, QObject::tr("Import Margin Lines"));
    return {};
}

// Puts finished lines in place of the present ones, each as an undo step of its own. Each tooth
// must have a line in m_lines: SetTooth ignores an unknown one, and the line of the active tooth
// would be overwritten instead.
void xMarginLinesWidget::TakeOver(const std::vector<xMarginLine>& lines, const QString& step) {
    const int chosen = GetLine().tooth;
    for (const xMarginLine& line : lines) {
        SetTooth(line.tooth);
        // The new line has to be in place before Finished, which compares the active line with the
        // former one.
        const xMarginLine before = std::exchange(m_lines[m_active], line);
        Finished(before, step);
    }
    SetTooth(chosen);
    Refresh();
}

// Takes lines that FindOthers offers for teeth still open here, if each of their points lies
// within 0.05 mm of this scan. Lines already defined aren't replaced. False means that nothing
// fitted and the caller should look elsewhere.
bool xMarginLinesWidget::ImportFromOthers() {
    constexpr float Near = 0.05f;  // the same scan, then
    std::vector<xMarginLine> found;
    for (const xMarginLine& other : FindOthers ? FindOthers() : std::vector<xMarginLine>()) {
        const auto isNew = [&](const xMarginLine& own) { return own.tooth == other.tooth && !own.IsDefined(); };
        const auto isOn = [&](const vec3f& p) { return m_surface->polygon_tree()->closest(p, Near * Near).id >= 0; };
        if (std::any_of(m_lines.begin(), m_lines.end(), isNew) &&
            std::all_of(other.points.begin(), other.points.end(), isOn))
            found.push_back(other);
    }
    TakeOver(found, QObject::tr("Import Margin Lines"));
    return !found.empty();
}

// Goes from the least effort to the most: lines from FindOthers, then the folder the scan was
// imported from, then a folder the user picks. Cancelling ends the search. Finding no line beside
// the scan passes silently to the dialog, while other failures are shown first.
void xMarginLinesWidget::ChooseImport() {
    constexpr const char* group = "ImportMarginLines";
    if (ImportFromOthers()) return;
    const QString beside = QFileInfo(m_object->GetImportPath()).path();
    if (!m_object->GetImportPath().isEmpty()) {
        const Status done = Import(beside);
        if (done || done.error().kind == Failure::Kind::Cancelled) return;
        if (done.error().kind != Failure::Kind::NotFound) Succeeded(done, QObject::tr("Import Margin Lines"));
    }
    const QString folder = QFileDialog::getExistingDirectory(
        QApplication::activeWindow(), QObject::tr("Select Margin Lines Import Folder"),
        ReadStringSetting(group, "Path", m_object->GetImportPath().isEmpty() ? QDir::homePath() : beside));
    if (folder.isEmpty()) return;
    // Stored before the import, so the dialog opens there again even if this folder turns out not
    // to fit.
    WriteStringSetting(group, "Path", folder);
    Succeeded(Import(folder), QObject::tr("Import Margin Lines"));
}

/// Those of the design. Before it has any, others in the project may stand on the scan.
std::vector<xMeshLabel*> xMarginLinesWidget::FindCrowns() const {
    std::vector<xMeshLabel*> crowns;
    if (CrownOf)
        for (const xMarginLine& line : m_lines)
            if (xMeshLabel* const own = CrownOf(line.tooth)) crowns.push_back(own);
    if (!crowns.empty()) return crowns;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (auto* const mesh = dynamic_cast<xMeshLabel*>(object.get());
            mesh && mesh->GetType() == TCADObjectType::Crown)
            crowns.push_back(mesh);
    return crowns;
}

// Finds lines where crowns cut the scan. Each crown gives its longest curve; curves already used
// by another tooth are dropped, and the rest are given out to the active tooth and to teeth with
// neither line nor seeds.
void xMarginLinesWidget::DetectFromIntersection() {
    std::vector<xPolyDataPtr> crowns;
    // The crowns are copied with their transforms applied before the run starts, so the job
    // doesn't touch the objects of the document.
    for (xMeshLabel* const crown : FindCrowns()) crown->GetTransformedMesh(crowns.emplace_back(MakePolyData()).get());
    using Edges = std::vector<CrownEdge>;
    const ToolLock lock(m_toolLayer);
    const auto found = RunWithProgress(QObject::tr("Detect Intersection Curve"), [&](Job& job) -> Result<Edges> {
        Edges all;
        for (const xPolyDataPtr& crown : crowns) {
            if (job.IsCancelled()) return Cancelled();
            const auto curves = FindCrownIntersections(m_surface.get(), crown.get());
            if (!curves) return tl::unexpected(curves.error());
            if (curves->empty()) continue;
            const auto& longest = *std::ranges::max_element(*curves, {}, LengthOf);  // others are at its neighbours
            // The second value points from the middle of the curve to the centre of the crown.
            all.push_back({longest, vec3f(vec3d(crown->GetPointsCenter()) - middle_of(longest))});
        }
        return all;
    });
    // Other failures go on as an empty list of edges and end in the message below.
    if (!found && found.error().kind == Failure::Kind::Cancelled) return;
    // Of several crowns that one belongs to the tooth which stands at its points, or where no other line is.
    const xMarginLine before = GetLine();
    Edges own, others;
    for (const CrownEdge& edge : found.value_or(Edges())) {
        const auto isNear = [&](const vec3f& place) {
            return std::ranges::any_of(edge.line, [&](const vec3f& p) { return distance(p, place) < 2; });
        };
        const auto isOther = [&](const xMarginLine& line) {
            return &line != &GetLine() && line.IsDefined() && isNear(line.points.front());
        };
        // A closed line whose first point lies within 2 mm of the edge already owns it. For the
        // rest, an edge counts as own if all seeds lie that near; without seeds, each remaining
        // edge does.
        if (std::ranges::any_of(m_lines, isOther)) continue;
        (std::ranges::all_of(before.seeds, isNear) ? own : others).push_back(edge);
    }
    // What was clicked for other teeth stays.
    std::vector<int> teeth;
    for (const xMarginLine& line : m_lines)
        if (&line != &GetLine() && !line.IsDefined() && line.seeds.empty()) teeth.push_back(line.tooth);
    const bool isClear = own.size() == 1;
    // With one own edge the active tooth is settled. Otherwise the own edges become the ones to be
    // given out, the active tooth joins the candidates, and edges away from its seeds are dropped.
    // Two crowns and no seeds, for instance, leave both edges in others.
    if (!isClear) {
        teeth.push_back(before.tooth);
        std::swap(own, others);
    }
    std::vector<xMarginLine> lines;
    const auto take = [&](int tooth, const CrownEdge& edge) {
        // Such a line has no seeds, so a click can't trace it anew; it is corrected by pulling or
        // in the section.
        lines.push_back({.tooth = tooth, .points = edge.line, .ridge = before.ridge});
    };
    if (isClear) take(before.tooth, own.front());
    const std::vector<int> owners = FindTeethOfCrowns(m_surface.get(), others, teeth);
    for (std::size_t i = 0; i < owners.size(); ++i) take(owners[i], others[i]);
    if (lines.empty()) {
        xError::ShowError(
            others.empty()
                ? QObject::tr("The algorithm was not able to detect an adequate intersection curve!")
                : QObject::tr("Several crowns stand on the scan. Click on the edge of this tooth's preparation first."),
            QObject::tr("Margin line error"));
        return;
    }
    TakeOver(lines, QObject::tr("Detect From Intersection"));
    m_pulling = m_pullsAll;
    Refresh();
}

// Finds what the mouse means: a seed, a point of the active line, the section's point or another
// line. Nothing counts unless the scan itself is hit. Distance is measured in pixels on the
// screen, 7 at a pixel ratio of 1 and 14 at 2.
xMarginLinesWidget::Under xMarginLinesWidget::Find(int x, int y, const xViewWidget* view) const {
    Under under;
    vec3d place;
    under.surface = view->Pick(x, y, {m_object->GetActor()}, place) != nullptr;
    if (!under.surface) return under;
    under.place = vec3f(place);
    const double most = reach * view->GetPixelRatio();
    // What lies behind the surface can't be meant.
    const auto nearest = [&](const std::vector<vec3f>& points, double& least) {
        int found = -1;
        for (std::size_t i = 0; i < points.size(); ++i) {
            if (distance(points[i], under.place) > 2) continue;
            const vec3d at = view->WorldToDisplay(vec3d(points[i]));
            const double away = std::hypot(at.x - x, at.y - y);
            if (away < least) least = away, found = static_cast<int>(i);
        }
        return found;
    };
    double least = most;
    // Seeds can't be taken while pulling, so that the line beneath them can be.
    if (!m_pulling) under.seed = nearest(GetLine().seeds, least);
    least = most;
    under.point = nearest(GetLine().points, least);
    if (m_params.SectionEdit.State && m_section < GetLine().points.size() && !m_cut.pieces.empty()) {
        least = most;
        // The list has a single entry, so index 0 means that the section's point was hit.
        under.section = nearest({GetLine().points[m_section]}, least) == 0;
    }
    for (std::size_t i = 0; i < m_lines.size(); ++i)
        if (i != m_active && nearest(m_lines[i].points, least) >= 0) under.other = static_cast<int>(i);
    return under;
}

// A manual seed stays where it was clicked; others move to an edge of the wanted kind, with the
// line of sight as a guide. Callers have to make sure that m_detection is there.
vec3f xMarginLinesWidget::Seed(const vec3f& place, const xViewWidget* view) const {
    const xMarginLine& line = GetLine();
    const vec3f sight(view->GetCamera()->GetDirectionOfProjection());
    return line.manual ? place : m_detection->Snap(place, sight, line.ridge);
}

bool xMarginLinesWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D() || !m_detection) return false;
    const Under under = Find(x, y, view);
    xMarginLine& line = m_lines[m_active];
    if (m_drag == Drag::Section) {
        if (under.surface) MoveSection(under.place);
        return true;
    }
    if (m_drag == Drag::Cut) {
        // Measured along the two axes of the cut, a place on the scan gets the same coordinates as
        // a touch in the picture, so PullInSection serves both.
        const vec3f from = under.place - m_cut.middle;
        if (under.surface) PullInSection({dot(from, m_cut.away), dot(from, m_cut.up)});
        return true;
    }
    if (m_drag == Drag::None) {
        const bool isSection = m_params.SectionEdit.State;
        // The index refers to the points while pulling or in the section mode and to the seeds
        // otherwise. The highlight below has to pick the same list.
        const int held = isSection   ? (under.section ? static_cast<int>(m_section) : -1)
                         : m_pulling ? under.point
                                     : under.seed,
                  other = under.seed >= 0 ? -1 : under.other;
        // While a line isn't closed yet, the next click belongs to it.
        other >= 0 && GetLine().IsDefined() ? m_rest.start() : m_rest.stop();
        // Nothing new lies under the mouse, so no redraw is needed. The timer above has been
        // started or stopped by then.
        if (held == m_held && other == m_hoveredLine) return under.surface;
        m_hoveredLine = other;
        m_actors.HighlightLine(other < 0 ? nullptr : &m_lines[other]);
        m_held = held;
        m_actors.Highlight(held < 0 ? nullptr : m_pulling || isSection ? &line.points[held] : &line.seeds[held]);
        xDocument::GetDocumentState()->SceneRefresh();
        return under.surface;
    }
    // Off the scan the line keeps its last shape and the drag goes on. A seed marked for removal
    // waits for the release.
    if (!under.surface || m_drag == Drag::Removes) return true;
    if (m_drag == Drag::Seed) {
        line.seeds[m_held] = Seed(under.place, view);
        Trace();
    } else {
        // Pulled from the line as it was at the press, so that the moves don't add up.
        line.points = PullMarginLine(m_before.points, m_held, under.place, pulled, m_surface.get());
    }
    Refresh();
    return true;
}

/// A closed line is corrected beside it. Farther away it would be drawn over to another stump.
bool xMarginLinesWidget::IsOfOtherTooth(const vec3f& place) const {
    constexpr float Beside = 2.5f;
    const auto isNear = [&](const vec3f& p) { return distance2(p, place) < Beside * Beside; };
    // One that doesn't go around its own stump yet needs clicks on the other side.
    return m_lines.size() > 1 && GetLine().IsDefined() && std::ranges::none_of(GetLine().points, isNear) &&
           m_detection->FindDoubt(GetLine()).text.empty();
}

/// False when it isn't clear whose that is.
bool xMarginLinesWidget::BeginNextLine() {
    const auto isOpen = [](const xMarginLine& line) { return !line.IsDefined(); };
    // With exactly one open line the click can only be meant for that one. With none or several
    // the user has to choose, and the caller adds no seed.
    if (std::ranges::count_if(m_lines, isOpen) != 1) {
        SetHint(QObject::tr("This place is far from the line of tooth %1. Choose the tooth that it belongs to.")
                    .arg(ToothText(GetLine().tooth)));
        return false;
    }
    Choose(static_cast<std::size_t>(std::ranges::find_if(m_lines, isOpen) - m_lines.begin()));
    // The press saved the former line, but the edit now concerns this one. Without the new copy,
    // Finished would compare the lines of two teeth.
    m_before = GetLine();
    m_isNext = true;
    return true;
}

// Decides what a press takes hold of. In the section mode that is the section or its point;
// otherwise seeds come first, then another line, then the pulled line, and last a new seed. Each
// drag starts from the copy in m_before.
bool xMarginLinesWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Otherwise the timer could switch to another line after the press.
    m_rest.stop();
    if (!view->IsViewMode3D() || !m_detection) return false;
    const Under under = Find(x, y, view);
    xMarginLine& line = m_lines[m_active];
    m_before = line;
    if (m_params.SectionEdit.State && under.other < 0) {
        if (!under.surface || keys != TModifierKeys::None) return false;
        if (under.section) {
            if (!MayEdit()) return false;
            m_drag = Drag::Cut;
            return true;
        }
        m_drag = Drag::Section;
        MoveSection(under.place);
        return true;
    }
    if (under.seed >= 0) {
        m_held = under.seed;
        // With CTRL the seed is only marked; it goes when the button is released.
        m_drag = keys == TModifierKeys::Control ? Drag::Removes : Drag::Seed;
        return true;
    }
    if (!under.surface || keys != TModifierKeys::None) return false;
    if (under.other >= 0) {
        ChooseOther(under.other);
        return true;
    }
    if (m_pulling) {
        if (under.point < 0 || !MayEdit()) return false;
        m_held = under.point;
        m_drag = Drag::Line;
        return true;
    }
    if (IsOfOtherTooth(under.place) && !BeginNextLine()) return true;
    // Fetched again because BeginNextLine may have changed the active line, while the reference
    // above still means the former one.
    xMarginLine& own = m_lines[m_active];
    // A click would throw away a line that was imported.
    if (own.IsDefined() && own.seeds.empty()) return false;
    const vec3f seed = Seed(under.place, view);
    // The seed goes between its neighbours along the line rather than to the end, since the order
    // of the seeds is handed on to the trace.
    const std::size_t at = FindPlaceOfSeed(own, seed);
    own.seeds.insert(own.seeds.begin() + static_cast<std::ptrdiff_t>(at), seed);
    m_held = static_cast<int>(at);
    // The new seed is in the hand at once and can be moved until the button is released.
    m_drag = Drag::Seed;
    Trace();
    Refresh();
    return true;
}

bool xMarginLinesWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    // The drag has to be marked as over first, because Refresh doesn't bring the stumps up to date
    // while one runs.
    const Drag drag = std::exchange(m_drag, Drag::None);
    if (drag == Drag::None) return false;
    // Moving the section changes no line, so there is nothing to record.
    if (drag == Drag::Section) return true;
    if (drag == Drag::Cut) {
        Finished(m_before, QObject::tr("Selection Curve"));
        Refresh();
        return true;
    }
    if (drag == Drag::Removes) {
        xMarginLine& line = m_lines[m_active];
        line.seeds.erase(line.seeds.begin() + m_held);
        Trace();
    }
    m_held = -1;
    Finished(m_before, drag == Drag::Line ? QObject::tr("Correct Margin Line") : QObject::tr("Margin Line Detection"));
    // Checked only when this edit closed the line, so that later corrections don't repeat the
    // warning.
    if (!m_before.IsDefined()) CheckTooth();
    // Its owner hears of the other tooth after the edit, which he would undo otherwise.
    if (std::exchange(m_isNext, false)) ChooseOther(static_cast<int>(m_active));
    Refresh();
    return true;
}

// Computes the points of the active line anew from its seeds. They are cleared first, so a failed
// search leaves the line open with its seeds kept, and the hint tells why.
void xMarginLinesWidget::Trace() {
    xMarginLine& line = m_lines[m_active];
    line.points.clear();
    if (line.seeds.empty() || !m_detection) return;
    if (auto found =
            line.manual ? DrawMarginLine(m_surface.get(), line.seeds) : m_detection->Trace(line.seeds, line.ridge))
        line.points = std::move(*found);
    else
        SetHint(QString::fromStdString(found.error().text));
}

// Records an edit that is already in the active line; the caller passes the state before it. A
// click that changed nothing leaves no step. With Keep set the owner gets a copy of the new line,
// otherwise the former line goes into an undo step.
void xMarginLinesWidget::Finished(const xMarginLine& before, const QString& step) {
    const xMarginLine& now = GetLine();
    if (now == before) return;
    if (Keep)
        // The drag has to be over before a window opens.
        dispatch([this, now, step] { Call(Keep, now, step); });
    else
        xDocument::GetUndoManager()->PushPop(this, std::make_unique<Undo>(this, before), step, TUndoEvent::Refresh);
}

// Derives the panel, the hint and the drawing from the active line and the modes. It also corrects
// modes that no longer fit: neither pulling nor the section can go on without a defined line.
void xMarginLinesWidget::Refresh() {
    const xMarginLine& line = GetLine();
    m_pulling = m_pulling && line.IsDefined();
    m_params.SetRidgesConvexState(line.ridge && !line.manual);
    m_params.SetRidgesConcaveState(!line.ridge && !line.manual);
    m_params.SetRidgesManualState(line.manual);
    m_params.SetEditMarginLineState(m_pulling);
    m_params.SetEditMarginLineEnable(line.IsDefined());
    m_params.SetEditAllMarginLinesState(m_pullsAll);
    m_params.SetNextIntersectionVisible(!FindCrowns().empty());
    if (m_params.SectionEdit.State && !line.IsDefined()) {
        m_params.SetSectionEditState(false);
        m_params.SetSectionVisible(false);
    }
    if (!m_params.SectionEdit.State) {
        m_actors.ShowSection({});
        m_actors.ShowSectionPoint(nullptr);
    } else if (m_drag != Drag::Cut) {
        // A new trace may have fewer points: with 80 left, section 120 moves to 79. While the
        // section's point is being pulled the cut isn't renewed, because the hand's position is
        // measured in it.
        MoveSection(std::min(m_section, line.points.size() - 1));
    }
    m_params.SetSectionEditEnable(line.IsDefined());
    m_params.SetDeleteEnable(!line.seeds.empty() || line.IsDefined());
    // A manual line needs no edge.
    const MarginDoubt doubt = line.manual || !m_detection ? MarginDoubt() : m_detection->FindDoubt(line);
    const QString doubts = QString::fromStdString(doubt.text);
    // The first case that fits sets the hint. An open line with seeds fits none of the last ones,
    // so the reason set by Trace stays visible.
    if (m_params.SectionEdit.State)
        SetHint(
            QObject::tr("Drag along the line to move the section. Drag the red point, here or in the picture, to "
                        "correct the line; over the picture the wheel goes along it."));
    else if (m_pulling)
        SetHint(doubts + ' ' + QObject::tr("Drag the line to where the preparation ends."));
    else if (line.imported)
        SetHint(QObject::tr("The line was imported. Edit it, or delete it to find another one.") + ' ' + doubts);
    else if (line.IsDefined() && line.seeds.empty())
        SetHint(QObject::tr("The line is closed. Edit it, or delete it to find another one.") + ' ' + doubts);
    else if (line.IsDefined())
        SetHint((doubts.isEmpty() ? QObject::tr("The line is closed.") : doubts) + ' ' +
                QObject::tr("Drag its points, or click where it leaves the edge."));
    else if (line.seeds.empty())
        SetHint(QObject::tr("Click on the edge of the preparation."));
    m_actors.Show(m_lines, m_active, !m_pulling, doubt.unclear);
    // Undo or a new list may have shortened the seeds, so the index is checked before it is used.
    const bool held = m_drag == Drag::Seed && m_held >= 0 && m_held < static_cast<int>(line.seeds.size());
    m_actors.Highlight(held ? &line.seeds[m_held] : nullptr);
    // Forgetting the line under the mouse also keeps the timer from choosing by an outdated index.
    m_hoveredLine = -1;
    m_actors.HighlightLine(nullptr);
    // Deferred, as cutting stumps takes its own time. ShowStumps looks at m_drag again, since a
    // new drag may have begun.
    if (ShowsStumps && m_drag == Drag::None) dispatch([this] { ShowStumps(); });
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMarginLinesWidget::ShowOther() {
    // The hint may still speak of the line before, and only a search tells why a line doesn't close.
    SetHint(QObject::tr("The line isn't closed yet. Click further points along the edge."));
    // Has to come after the hint above, which Refresh replaces whenever it has something better to
    // say about the line.
    Refresh();
}

void RegisterMarginTools() {
    RegisterMeshTool<xMarginLinesWidget>();
}
