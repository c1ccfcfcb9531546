/*
 * Lets the user move the control points of a bar and change the cross-section and constraint at
 * each. m_path is the path last given to SetPath. An edit works on a copy that goes through Take
 * to the owner's Keep, and m_path changes only when SetPath is called again. While the handles are
 * dragged, Follow builds a preview that stands in for the object until the release. SetPath has to
 * come before any editing, as the handles, the least number of points and the sections come from
 * it.
 */
#include "VexelCAD/tools/bars/xBarConstructionWidget.h"

#include <QCursor>
#include <QMenu>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

namespace {

/// Of one control point, for others.
struct Section {
    // Empty until something has been copied; the menu offers Paste only when it is set.
    std::optional<xParametricCrossSection> shape;
    int constraint = 0;
};
OfStudy<Section> copied;

}  // namespace

xBarConstructionWidget::xBarConstructionWidget(xMeshLabel* bar)
    : xMeshEditWidget(bar, false), m_handles(nullptr, false, xColor(0.2f, 0.8f, 0.2f)) {
    m_actors.Add(m_following, bar->GetColor());
    m_parts.Add(m_actors, m_handles);
    m_handles.Changed = [this] { ShowFollowing(); };
    m_handles.Released = [this] {
        ShowObject();
        // m_least is 0 until SetPath has run, so the lines below read m_up only once it has a
        // value. With m_least at 4, a release with 3 points puts the old path back on the handles,
        // and Keep isn't called.
        if (std::ssize(m_handles.GetPoints()) >= m_least) return Take(TakePoints());
        SetPath(m_path, ml::vec3f(*m_up), m_least);
        dispatch([] {
            xError::ShowError(QObject::tr("The control points with which the bar began can only be moved."),
                              QObject::tr("Remove Control Point Error"));
        });
    };
    m_params.RoundedEnd.ChangedCallback = [this](bool rounded, bool) {
        BarPath path = m_path;
        path.roundedEnd = rounded;
        Take(path);
    };
    Bind(m_params.HardConstraints, [this] { SetConstraints(true); });
    Bind(m_params.SoftConstraints, [this] { SetConstraints(false); });
    Bind(m_params.EditCrossSection, [this] { EditSections(0); });
    Bind(m_params.DeselectPoints, [this] { m_handles.Deselect(); });
    Bind(m_params.KeepDistance, [this] {
        if (KeepDistance) KeepDistance(m_params.Distance.Value);
    });
    // Off until SetPath brings a path with sections while an editor is installed.
    m_params.SetEditCrossSectionEnable(false);
}

xBarConstructionWidget::~xBarConstructionWidget() {
    // Ends a preview that is still under way, so that the object doesn't stay hidden after the
    // tool.
    ShowObject();
}

void xBarConstructionWidget::SetPath(const BarPath& path, const ml::vec3f& up, int least) {
    m_path = path;
    m_up = ml::vec3d(up);
    m_least = least;
    m_handles.SetNormal(*m_up);
    std::vector<ml::vec3d> points;
    for (const auto& point : path.points) points.emplace_back(point.data());
    // Handles that already stand at these points aren't set again, as when only a section or a
    // constraint has changed.
    if (points != m_handles.GetPoints()) m_handles.SetPoints(std::move(points));
    // m_path already has this value, so even if the switch reported the change, Take would find
    // nothing new.
    m_params.SetRoundedEndEmit(path.roundedEnd, false);
    m_params.SetEditCrossSectionEnable(!path.sections.empty() && BarSections::Get().edit);
}

void xBarConstructionWidget::ShowClearance(std::optional<float> now, float wanted) {
    m_params.SetClearanceVisible(now.has_value());
    m_params.SetDistanceVisible(now.has_value());
    m_params.SetKeepDistanceVisible(now.has_value());
    if (!now) return;
    m_params.SetDistanceEmit(wanted, false);
    // Zero and less give the second text; 0.84 is shown as 0.8 mm.
    m_params.SetClearanceText(*now > 0 ? QObject::tr("Nearest to the gingiva: %1 mm").arg(*now, 0, 'f', 1)
                                       : QObject::tr("The bar reaches into the gingiva."));
}

// Works on a copy, because m_path has to stay the path that Take compares with.
BarPath xBarConstructionWidget::TakePoints() const {
    std::vector<std::array<double, 3>> points;
    for (const ml::vec3d& p : m_handles.GetPoints()) points.push_back({p.x, p.y, p.z});
    BarPath path = m_path;
    path.Follow(points);
    return path;
}

void xBarConstructionWidget::ShowFollowing() {
    const xPolyDataPtr bar = Follow ? Follow(TakePoints()) : nullptr;
    // Without a usable mesh, whatever was in view last stays there.
    if (!bar || !bar->HasPointsPolys()) return;
    bar->ComputeNormals(false);
    m_following->ShallowCopy(bar.get());
    // Only the first preview of a drag hides the object. m_hidden records that this tool hid it,
    // so ShowObject never shows an object that was hidden by others.
    if (!std::exchange(m_hidden, true)) m_object->SetVisibility(false, false);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xBarConstructionWidget::ShowObject() {
    // The flag is cleared even when the object is gone, but then its visibility isn't touched.
    if (!std::exchange(m_hidden, false) || !IsObjectAlive()) return;
    m_following->Initialize();
    m_object->SetVisibility(true, false);
}

// Passes on only real changes, so an edit that leaves the path as it was makes no step. m_path
// isn't written here: that is left to the owner's SetPath.
void xBarConstructionWidget::Take(const BarPath& path) {
    if (path == m_path) return;
    // What keeps it may end this tool.
    dispatch([this, path] {
        if (Keep) Keep(path);
    });
}

void xBarConstructionWidget::SetConstraints(bool hard) {
    BarPath path = m_path;
    const std::set<int>& chosen = m_handles.GetSelected();
    // With point 2 alone selected, all points change; with 2 and 5 selected, only these two do.
    for (std::size_t i = 0; i < path.constraints.size(); ++i)
        if (chosen.size() < 2 || chosen.contains(static_cast<int>(i))) path.constraints[i] = hard;
    Take(path);
}

void xBarConstructionWidget::ChangeSection(std::size_t point, const Choose& choose) {
    const auto chosen = choose ? choose(m_path.sections[point]) : std::nullopt;
    if (!chosen || point >= m_path.sections.size()) return;
    BarPath path = m_path;
    for (std::size_t i = 0; i < path.sections.size(); ++i)
        if (chosen->forAll || i == point) {
            // The flag belongs to the place on the bar and not to the chosen shape, so it outlives
            // the replacement.
            const bool maxilla = path.sections[i].maxilla;
            path.sections[i] = chosen->section;
            path.sections[i].maxilla = maxilla;
        }
    Take(path);
}

void xBarConstructionWidget::EditSections(std::size_t first) {
    const auto& edit = BarSections::Get().edit;
    BarPath path = m_path;
    BarSections::FindBeside beside;
    // Holds its own copies of Beside and of the path as it was before the edit; what the editor
    // does to path.sections doesn't reach it.
    if (Beside) beside = [find = Beside, path](std::size_t section) { return find(path, section); };
    // The editor changes path.sections in place, so the comparison with m_path shows whether there
    // is anything to keep.
    if (edit && edit(path.sections, first, beside) && !(path == m_path)) Take(path);
}

void xBarConstructionWidget::ShowMenu(std::size_t point) {
    // popup returns at once, so the menu can't live on the stack; it deletes itself when it is
    // closed.
    auto* const menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The tool may be gone when an entry is chosen.
    const auto choose = [&](const QString& text, const Choose& how) {
        // `how` is copied into the action, as the reference ends with this call. Qt cuts the
        // connection when its context, m_params, is destroyed along with the tool, so `this` isn't
        // used after that.
        menu->addAction(text, &m_params, [=, this] { ChangeSection(point, how); })->setEnabled(how != nullptr);
    };
    const auto change = [&](const QString& text, const std::function<void(BarPath&)>& how) {
        return menu->addAction(text, &m_params, [=, this] {
            // Taken when the entry is chosen, not when the menu opens, so the change builds on the
            // latest path.
            BarPath path = m_path;
            how(path);
            Take(path);
        });
    };
    const BarSections& sections = BarSections::Get();
    menu->addAction(QObject::tr("Edit Cross-Section"), &m_params, [=, this] { EditSections(point); })
        ->setEnabled(bool(sections.edit));
    menu->addSeparator();
    choose(QObject::tr("Load From File"), sections.fromFile);
    choose(QObject::tr("Load From Library"), sections.fromLibrary);
    menu->addAction(QObject::tr("Save To Library"), &m_params, [this, point] {
        if (const auto& save = BarSections::Get().save) save(m_path.sections[point]);
    });
    menu->addSeparator();
    change(m_path.constraints[point] ? QObject::tr("Soft Constraint") : QObject::tr("Hard Constraint"),
           [=](BarPath& path) { path.constraints[point] = !path.constraints[point]; });
    menu->addSeparator();
    change(QObject::tr("Apply To All"), [=](BarPath& path) {
        // A vector's assign mustn't be given a reference to one of its own elements, hence the
        // temporary copies here and in the next line.
        path.sections.assign(path.sections.size(), xParametricCrossSection(path.sections[point]));
        path.constraints.assign(path.constraints.size(), int{path.constraints[point]});
    });
    menu->addAction(QObject::tr("Copy"), &m_params, [this, point] {
        *copied = {m_path.sections[point], m_path.constraints[point]};
    });
    if (copied->shape)
        change(QObject::tr("Paste"), [=](BarPath& path) {
            // As in ChangeSection, the place keeps its own flag.
            const bool maxilla = path.sections[point].maxilla;
            path.sections[point] = *copied->shape;
            path.sections[point].maxilla = maxilla;
            path.constraints[point] = copied->constraint;
        });
    menu->popup(QCursor::pos());
}

bool xBarConstructionWidget::OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (xMeshEditWidget::OnMouseRightBeginDrag(x, y, keys, view)) return true;
    // -1 stands for no point; outside 3D views none is looked for.
    m_pressed = view->IsViewMode3D() ? m_handles.PointAt(x, y, view) : -1;
    return m_pressed >= 0;
}

bool xBarConstructionWidget::OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Taking the point resets it, so one press opens at most one menu. A press that hit a handle
    // uses up the release too, even when the path has no section for that point.
    const int point = std::exchange(m_pressed, -1);
    if (point < 0) return xMeshEditWidget::OnMouseRightEndDrag(x, y, keys, view);
    if (point < std::ssize(m_path.sections)) ShowMenu(static_cast<std::size_t>(point));
    return true;
}

void RegisterBarTools() {
    // Given no title, so this call doesn't offer the tool in the edit panels.
    RegisterMeshTool<xBarConstructionWidget>();
}
