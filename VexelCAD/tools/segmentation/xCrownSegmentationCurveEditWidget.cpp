/*
 * Lets the user redraw the border of a tooth on a segmented scan. SetLabels paints the teeth and
 * builds a tube and a search tree for each one's borders; hovering finds the nearest border and
 * highlights its tooth. A drag that starts near a border gathers a stroke over the scan, and its
 * end hands tooth and stroke to the Keep callback. New borders appear when SetLabels is called
 * again.
 */
#include "VexelCAD/tools/segmentation/xCrownSegmentationCurveEditWidget.h"

#include <vtkAppendPolyData.h>
#include <vtkProperty.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationOneClickWidget.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double lineRadius = 0.1;
constexpr float reach = 0.7f;  // of the mouse to a border, in mm
constexpr float spacing = 0.1f;

}  // namespace

xCrownSegmentationCurveEditWidget::xCrownSegmentationCurveEditWidget(xMeshLabel* scan)
    : xMeshEditWidget(scan, false), m_colors(scan) {
    // Borders are found on this transformed copy, so that they can be compared with picked places,
    // which are in the world.
    m_object->GetTransformedMesh(m_surface.get());
    m_parts.Add(m_colors, m_actors);
    m_actors.Add(m_drawn, xColor(0.06f, 0.87f, 0.06f));
    m_remembered.Keep(m_params.GingivaSegToothProtection, "GingivaSegToothProtection");
    m_params.SetGingivaSegToothProtectionVisible(false);
    Bind(m_params.ResetManualModifications, [this] {
        if (Reset) Reset();
    });
}

void xCrownSegmentationCurveEditWidget::SetGingivalMargin() {
    m_label = QObject::tr("Edit Gingiva Segmentation");
    m_params.SetGingivaSegToothProtectionVisible(true);
    m_params.SetHelpText(QObject::tr("You can edit the gingival margin by drawing the desired outline with the LMB."));
}

void xCrownSegmentationCurveEditWidget::SetLabels(const ToothLabels& labels, bool modified) {
    m_params.SetResetManualModificationsEnable(modified);
    m_colors.Show(labels);
    m_tooth = 0;
    std::set<int> teeth(labels.begin(), labels.end());
    teeth.erase(0);
    // Teeth that have vanished are emptied but keep their entry, because the actor numbers below
    // count on entries not being erased.
    for (auto& [tooth, line] : m_lines)
        if (!teeth.count(tooth)) line.shape->Initialize(), line.tree = {};
    for (const int tooth : teeth) {
        Line& line = m_lines[tooth];
        if (!line.shape) {
            line.shape = vtkSmartPointer<vtkPolyData>::New();
            m_actors.Add(line.shape, GetToothColor(tooth, true));
            // The entry is already in the map here, so the first tooth gets 1, the second 2. That
            // fits m_actors, where 0 is the drawn stroke.
            line.actor = m_lines.size();
        }
        std::vector<vec3f> points;
        vtkNew<vtkAppendPolyData> tubes;
        for (const ToothBorder& border : FindToothBorders(m_surface.get(), labels, tooth)) {
            points.insert(points.end(), border.points.begin(), border.points.end());
            vtkNew<vtkPolyData> tube;
            shapes::SetTube(tube, border.points, border.closed, lineRadius);
            tubes->AddInputData(tube);
        }
        line.tree = ml::rtree::points(points);
        shapes::Join(line.shape, tubes);
    }
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRepaint();
}

int xCrownSegmentationCurveEditWidget::FindTooth(const vec3f& place) const {
    // Squared like distance2, so the search starts at 0.49. Each hit narrows it: after a border at
    // 0.5 mm, the next has to be closer than 0.25 squared. The result is 0 when none is in reach.
    float nearest = reach * reach;
    int found = 0;
    for (const auto& [tooth, line] : m_lines)
        if (const auto on = line.tree.closest(place, nearest)) nearest = on.distance2, found = tooth;
    return found;
}

void xCrownSegmentationCurveEditWidget::Highlight(int tooth) {
    // Stores the new tooth and stops if it is the old one, which spares a refresh on each mouse
    // move.
    if (tooth == std::exchange(m_tooth, tooth)) return;
    for (const auto& [own, line] : m_lines) {
        const xColor color = own == tooth ? xColor(0.06f, 0.87f, 0.06f) : GetToothColor(own, true);
        m_actors.Get(line.actor)->GetProperty()->SetColor(color.red, color.green, color.blue);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xCrownSegmentationCurveEditWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    vec3d place;
    const bool on = view->Pick(x, y, {m_object->GetActor()}, place) != nullptr;
    if (!m_drawing) {
        Highlight(on ? FindTooth(vec3f(place)) : 0);
        return m_tooth != 0;
    }
    // The stroke holds at least the point set when the drag began. Places off the scan or less
    // than 0.1 from the last point are skipped, and the tube runs straight across the gap.
    if (!on || distance(m_stroke.back(), vec3f(place)) < spacing) return true;
    m_stroke.emplace_back(place);
    shapes::SetTube(m_drawn, m_stroke, false, lineRadius);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xCrownSegmentationCurveEditWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    vec3d place;
    if (keys != TModifierKeys::None || !view->IsViewMode3D() || !view->Pick(x, y, {m_object->GetActor()}, place))
        return false;
    // Fixes the tooth for the whole drag, as OnMouseMove doesn't highlight while drawing.
    Highlight(FindTooth(vec3f(place)));
    if (!m_tooth) return false;
    m_stroke = {vec3f(place)};
    return m_drawing = true;
}

// The tooth is captured at once, because hovering may change m_tooth before the dispatched call
// runs. The tube is cleared here, while the stroke's points stay for that call to copy.
bool xCrownSegmentationCurveEditWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_drawing, false)) return false;
    m_drawn->Initialize();
    xDocument::GetDocumentState()->SceneRefresh();
    // The drag has to be over before a window opens.
    if (Keep) dispatch([this, tooth = m_tooth] { Keep(tooth, std::vector(m_stroke)); });
    return true;
}

// The Down key does the same as the reset button. Repeats of a held key are ignored, so one press
// resets once.
bool xCrownSegmentationCurveEditWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys, xViewWidget*) {
    if (key != Qt::Key_Down || autoRepeat || !Reset) return false;
    dispatch([this] { Reset(); });
    return true;
}

void RegisterSegmentationTools() {
    RegisterMeshTool<xCrownSegmentationOneClickWidget>();
    RegisterMeshTool<xCrownSegmentationCurveEditWidget>();
}
