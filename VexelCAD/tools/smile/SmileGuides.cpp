/*
 * Turns a list of guides into actors and measure labels. Guide i owns slot i of the shapes, and a
 * slot once made is reused by later calls, emptied when the list gets shorter. Every change goes
 * through Show: the two setters store their flag, switch the plane actors and run Show again over
 * the guides kept from the last call.
 */
#include "VexelCAD/tools/smile/SmileGuides.h"

#include <vtkProperty.h>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/tools/base/Tubes.h"

using Type = xSmileDesignHelperPrimitive::TPrimitiveType;

SmileGuides::SmileGuides() {
    m_lines.SetViewMode(TViewMode::SmileDesign);
    m_labels.SetViewMode(TViewMode::SmileDesign);
}

void SmileGuides::Show(const std::vector<xSmileDesignHelperPrimitive>& guides, int hovered) {
    constexpr double Radius = 0.12, Handle = 0.6;
    constexpr float PlaneOpacity = 0.25f;
    const std::size_t before = m_shapes.size();
    // The order of adding fixes the actor numbers used for colouring below: lines before balls,
    // and planes apart. The guide at index 2 has line actors 4 and 5 and plane actor 2.
    while (m_shapes.size() < guides.size()) {
        Shape& shape = *m_shapes.emplace_back(std::make_unique<Shape>());
        m_lines.Add(shape.lines, {1, 1, 1});
        m_lines.Add(shape.balls, {1, 1, 1});
        m_planes.Add(shape.planes, {1, 1, 1, PlaneOpacity})->SetVisibility(m_visible && m_edited);
    }
    std::vector<ToolLabels::Label> labels;
    for (std::size_t i = 0; i < m_shapes.size(); ++i) {
        const Shape& shape = *m_shapes[i];
        const bool shown = m_visible && i < guides.size() && guides[i].visible;
        // Planes are rebuilt only where a guide differs from the one shown before. The setters
        // pass the stored list itself, so then nothing differs and the planes stay as they are.
        const bool isOther = i >= m_guides.size() || i >= guides.size() || !(m_guides[i] == guides[i]);
        const auto lines = shown ? guides[i].GetLines() : std::vector<std::vector<ml::vec3f>>();
        shapes::SetTubes(shape.lines, lines, false, static_cast<int>(i) == hovered ? 2 * Radius : Radius);
        const bool handles = shown && m_edited && guides[i].type == Type::Curve;
        shapes::SetBalls(shape.balls,
                         handles ? std::vector<ml::vec3d>(guides[i].points.begin(), guides[i].points.end())
                                 : std::vector<ml::vec3d>(),
                         Handle);
        if (isOther) {
            // This asks for the guide's own visibility and leaves out m_visible, which the plane
            // actors follow. Planes emptied for m_visible would not come back when it is set
            // again, as the guide would be unchanged.
            if (i < guides.size() && guides[i].visible)
                shape.planes->ShallowCopy(guides[i].MakePlanes().get());
            else
                shape.planes->Initialize();
        }
        for (vtkPolyData* const one : {shape.lines.Get(), shape.balls.Get(), shape.planes.Get()}) one->Modified();
        if (!shown) continue;
        const auto& [red, green, blue] = guides[i].color;
        for (vtkActor* const actor : {m_lines.Get(2 * i), m_lines.Get(2 * i + 1), m_planes.Get(i)})
            actor->GetProperty()->SetColor(red, green, blue);
        if (guides[i].type != Type::ProportionGrid) continue;
        const auto number = [](float width) { return QString::number(width, 'f', 1); };
        // The two widths stand at the ends of the third and fourth line, so GetLines has to give a
        // proportion grid at least four.
        labels.push_back({number(guides[i].scaling[0]), ml::vec3d(lines[2].back())});
        labels.push_back({number(guides[i].scaling[1]), ml::vec3d(lines[3].back())});
    }
    // Stored only after the loop, which compares with the previous list.
    if (&guides != &m_guides) m_guides = guides;
    m_labels.Show(labels);
    xScene* const scene = xDocumentContext::Get().scene;
    if (!scene || before == m_shapes.size()) return;
    for (xView* const view : scene->GetViews()) OnViewWidgetEvent(view, TViewEvent::Repaint);
}

void SmileGuides::SetEdited(bool edited) {
    m_edited = edited;
    m_planes.SetVisibility(m_visible && edited);
    Show(m_guides);
}

void SmileGuides::SetVisibility(bool visible) {
    m_visible = visible;
    m_planes.SetVisibility(visible && m_edited);
    Show(m_guides);
}

void SmileGuides::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_lines.OnViewWidgetEvent(view, event);
    m_planes.OnViewWidgetEvent(view, event);
    m_labels.OnViewWidgetEvent(view, event);
}
