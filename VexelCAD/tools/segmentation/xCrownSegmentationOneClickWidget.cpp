#include "VexelCAD/tools/segmentation/xCrownSegmentationOneClickWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/ToolLock.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double ballRadius = 0.6, seedRadius = 0.15;
constexpr double reach = 12;  // of the mouse to a ball, in pixels before scaling

}  // namespace

xCrownSegmentationOneClickWidget::xCrownSegmentationOneClickWidget(xMeshLabel* scan)
    : xMeshEditWidget(scan), m_colors(scan) {
    m_parts.Add(m_colors, m_actors, m_numbers);
    Bind(m_params.ClearAllPoints, [this] { Clear(-1); });
    Bind(m_params.ExportSegmentations, [this] {
        if (Export) Export();
    });
    Bind(m_params.ClearCurrentCrownSeeds, [this] { Clear(m_tooth); });
    m_params.SetInvertSegmentationVisible(false);
    m_params.SetApplyVisible(false);
}

std::vector<bool> xCrownSegmentationOneClickWidget::FindOne() const {
    std::vector<bool> inside;
    for (const unsigned char label : m_labels)
        inside.push_back((label == m_tooth) != m_params.InvertSegmentation.Value);
    return inside;
}

void xCrownSegmentationOneClickWidget::SeparateOne(int tooth,
                                                   std::function<void(const std::vector<bool>& inside)> apply) {
    m_params.SetExportSegmentationsVisible(false);
    m_params.SetClearCurrentCrownSeedsVisible(false);
    m_params.SetSelectSeedsLabelVisible(false);
    m_params.SetInvertSegmentationVisible(true);
    m_params.SetApplyVisible(true);
    m_params.SetApplyEnable(false);
    const auto show = [this] {
        ToothLabels shown;
        for (const bool inside : FindOne()) shown.push_back(static_cast<unsigned char>(inside ? m_tooth : 0));
        m_colors.Show(shown);
        if (const auto& state = xDocument::GetDocumentState()) state->SceneRefresh();
    };
    m_params.InvertSegmentation.ChangedCallback = [show](bool, bool) { show(); };
    Keep = [this, show](const Marks& marks, const QString& step) {
        if (!m_separation) return;
        m_params.SetApplyEnable(false);  // what was found before belongs to other marks
        const ToolLock lock(m_toolLayer);
        const auto found = RunWithProgress(step, [&](Job& job) { return m_separation->Separate(marks, job); });
        if (!Succeeded(found, GetLabel())) return;
        SetTeeth(marks, *found);
        m_params.SetApplyEnable(std::ranges::count(m_labels, m_tooth) > 0);
        show();
    };
    Bind(m_params.Apply, [this, apply = std::move(apply)] {
        const auto last = apply;  // it may end the tool
        last(FindOne());
    });
    SetTooth(tooth);
}

void xCrownSegmentationOneClickWidget::OnStarted() {
    const xPolyDataPtr surface = MakePolyData();
    m_object->GetTransformedMesh(surface.get());
    auto made = RunWithProgress(QObject::tr("Preprocess Mesh"),
                                [&](Job& job) { return ToothSeparation::Make(surface.get(), job); });
    if (!Succeeded(made, GetLabel())) return Finish();
    m_separation = std::make_shared<const ToothSeparation>(std::move(*made));
    Refresh();
}

void xCrownSegmentationOneClickWidget::SetTeeth(const Marks& marks, const ToothLabels& labels) {
    m_marks = marks;
    m_drag = Drag::None;
    m_held = -1;
    m_labels = labels;
    m_colors.Show(labels);
    Refresh();
}

void xCrownSegmentationOneClickWidget::SetTooth(int tooth) {
    m_tooth = tooth;
    Refresh();
}

int xCrownSegmentationOneClickWidget::FindClick(int x, int y, const xViewWidget* view) const {
    double nearest = reach * view->GetPixelRatio();
    int found = -1;
    vec3d place;
    if (!view->Pick(x, y, {m_object->GetActor()}, place)) return found;
    for (std::size_t i = 0; i < m_marks.size(); ++i) {
        // What lies behind the surface can't be meant.
        if (!m_marks[i].IsClick() || distance(vec3d(m_marks[i].place), place) > 4) continue;
        const vec3d at = view->WorldToDisplay(vec3d(m_marks[i].place));
        const double away = std::hypot(at.x - x, at.y - y);
        if (away < nearest) nearest = away, found = static_cast<int>(i);
    }
    return found;
}

bool xCrownSegmentationOneClickWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (m_drag == Drag::None) {
        const int held = FindClick(x, y, view);
        if (held != std::exchange(m_held, held)) Refresh();
        return held >= 0;
    }
    vec3d place;
    if (m_drag == Drag::Removes || !view->Pick(x, y, {m_object->GetActor()}, place)) return true;
    if (m_drag == Drag::Paints || m_drag == Drag::Wipes)
        Paint(vec3f(place));
    else
        m_marks[m_held].place = vec3f(place);
    Refresh();
    return true;
}

bool xCrownSegmentationOneClickWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    vec3d place;
    if (!view->IsViewMode3D() || !m_separation || !view->Pick(x, y, {m_object->GetActor()}, place)) return false;
    m_before = m_marks;
    m_held = FindClick(x, y, view);
    const bool plain = keys == TModifierKeys::None;
    if (m_held >= 0 && (plain || keys == TModifierKeys::Alt)) {
        m_drag = plain ? Drag::Moves : Drag::Removes;
        return true;
    }
    if (plain) {
        const auto isOwn = [this](const ToothMark& mark) { return mark.IsClick() && mark.tooth == m_tooth; };
        if (m_tooth == 0 || std::any_of(m_marks.begin(), m_marks.end(), isOwn)) return false;
        m_held = static_cast<int>(m_marks.size());
        m_marks.push_back({m_tooth, vec3f(place), 0});
        m_drag = Drag::Adds;
    } else if (keys == TModifierKeys::Alt) {
        m_drag = Drag::Wipes;
    } else if (keys == TModifierKeys::Shift || (keys == TModifierKeys::Control && m_tooth)) {
        m_painted = keys == TModifierKeys::Shift ? 0 : m_tooth;
        m_drag = Drag::Paints;
    } else {
        return false;
    }
    if (m_drag != Drag::Adds) Paint(vec3f(place));
    Refresh();
    return true;
}

bool xCrownSegmentationOneClickWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    const Drag drag = std::exchange(m_drag, Drag::None);
    if (drag == Drag::None) return false;
    if (drag == Drag::Moves && m_marks == m_before) {
        if (ToothChosen) dispatch([this, chosen = ToothChosen, tooth = m_marks[m_held].tooth] { chosen(tooth); });
        return true;
    }
    if (drag == Drag::Removes) m_marks.erase(m_marks.begin() + m_held);
    m_held = -1;
    Changed(drag == Drag::Adds      ? QObject::tr("Point Added")
            : drag == Drag::Moves   ? QObject::tr("Point Moved")
            : drag == Drag::Removes ? QObject::tr("Point Removed")
                                    : QObject::tr("Crown Seeds"));
    return true;
}

/// Whose seeds and crown the brush would cover most of there; 0: nobody's. A point of a crown counts as two seeds.
int xCrownSegmentationOneClickWidget::FindTooth(const vec3f& place) const {
    const float radius = m_params.BrushDiameter.Value / 2;
    std::map<int, int> votes;
    for (const ToothMark& mark : m_marks)
        if (mark.tooth && distance(mark.place, place) < radius + mark.radius) ++votes[mark.tooth];
    if (m_labels.size() == m_object->GetMesh()->Points().size())
        for (const int id :
             m_object->GetMesh()->point_tree()->within(ToOwn(vec3d(place)), static_cast<float>(ToOwn(radius))))
            if (m_labels[id]) votes[m_labels[id]] += 2;
    const auto most = std::ranges::max_element(votes, {}, [](const auto& vote) { return vote.second; });
    return most == votes.end() ? 0 : most->first;
}

bool xCrownSegmentationOneClickWidget::OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    vec3d place;
    if (keys != TModifierKeys::Control || !view->IsViewMode3D() || !view->Pick(x, y, {m_object->GetActor()}, place))
        return xMeshEditWidget::OnMouseRightBeginDrag(x, y, keys, view);
    if (const int tooth = FindTooth(vec3f(place)); tooth && ToothChosen)
        dispatch([this, chosen = ToothChosen, tooth] { chosen(tooth); });
    return true;
}

bool xCrownSegmentationOneClickWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::Shift) return xMeshEditWidget::OnMouseWheel(steps, keys, view);
    const auto& size = m_params.BrushDiameter;
    m_params.SetBrushDiameterEmit(size.Clamped(size.Value + static_cast<float>(steps) * size.Step), true);
    return true;
}

bool xCrownSegmentationOneClickWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if ((key != Qt::Key_Left && key != Qt::Key_Right) || m_drag != Drag::None || !Step) return false;
    Step(key == Qt::Key_Right ? 1 : -1);
    return true;
}

void xCrownSegmentationOneClickWidget::Paint(const vec3f& place) {
    const float radius = m_params.BrushDiameter.Value / 2;
    if (m_drag == Drag::Wipes) {
        std::erase_if(m_marks, [&](const ToothMark& mark) {
            return !mark.IsClick() && distance(mark.place, place) < radius + mark.radius;
        });
        return;
    }
    const auto covers = [&](const ToothMark& mark) {
        return mark.tooth == m_painted && mark.radius >= radius && distance(mark.place, place) < radius / 2;
    };
    if (std::none_of(m_marks.begin(), m_marks.end(), covers)) m_marks.push_back({m_painted, place, radius});
}

/// Of one tooth its painted seeds; -1: all there is.
void xCrownSegmentationOneClickWidget::Clear(int tooth) {
    std::erase_if(m_marks,
                  [=](const ToothMark& mark) { return tooth < 0 || (!mark.IsClick() && mark.tooth == tooth); });
    Changed(tooth < 0 ? m_params.ClearAllPoints.Label : m_params.ClearCurrentCrownSeeds.Label);
}

void xCrownSegmentationOneClickWidget::Changed(const QString& step) {
    Refresh();
    // The drag has to be over before a window opens.
    if (Keep) dispatch([this, step] { Keep(Marks(m_marks), step); });
}

void xCrownSegmentationOneClickWidget::Refresh() {
    std::map<int, std::vector<vec3d>> places;  // painted seeds by their tooth, clicks by 100 more
    std::vector<ToolLabels::Label> numbers;
    for (std::size_t i = 0; i < m_marks.size(); ++i) {
        const ToothMark& mark = m_marks[i];
        places[mark.tooth + 100 * mark.IsClick()].emplace_back(mark.place);
        if (mark.IsClick()) numbers.push_back({NameTooth(mark.tooth), vec3d(mark.place), xColor(1, 1, 1)});
    }
    bool fresh = false;
    for (const auto& [what, all] : places) {
        auto& shape = m_shapes[what];
        if (shape) continue;
        shape = vtkSmartPointer<vtkPolyData>::New();
        m_actors.Add(shape, what == 0 ? xColor(0.1f, 0.1f, 0.1f) : GetToothColor(what % 100, true));
        fresh = true;
    }
    for (const auto& [what, shape] : m_shapes) {
        const bool held =
            m_held >= 0 && m_held < static_cast<int>(m_marks.size()) && what == m_marks[m_held].tooth + 100;
        shapes::SetBalls(shape, places[what], what < 100 ? seedRadius : held ? ballRadius * 1.3 : ballRadius);
        shape->Modified();
    }
    m_numbers.Show(numbers);
    m_params.SetClearAllPointsEnable(!m_marks.empty());
    m_params.SetExportSegmentationsEnable(!m_marks.empty());
    SetHint(m_tooth == 0 ? QObject::tr("Choose a tooth in the chart.")
                         : QObject::tr("Click on the middle of tooth %1.").arg(NameTooth(m_tooth)));
    if (const auto& state = xDocument::GetDocumentState()) fresh ? state->SceneRepaint() : state->SceneRefresh();
}
