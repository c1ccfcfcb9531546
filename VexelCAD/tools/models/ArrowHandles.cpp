/*
 * Shows named arrows in space that the user turns by their ends or chooses by a click. Show
 * replaces the list, Draw rebuilds the meshes and labels from it, and the mouse methods change it
 * between press and release. Chosen arrows turn together, and `Turned` reports the result once, on
 * release.
 */
#include "VexelCAD/tools/models/ArrowHandles.h"

#include <vtkAppendPolyData.h>
#include <vtkProperty.h>

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/base/ArrowShape.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

namespace {

/// Above its start, in mm: where an arrow begins, its end, which the mouse drags, and its name.
constexpr double Begin = 7, End = 14, Name = 17;

}  // namespace

ArrowHandles::ArrowHandles() {
    // Seen along its way, an arrow would get hardly any light.
    m_actors.Add(m_arrows, xColor(0.22f, 0.87f, 0.13f))->GetProperty()->SetAmbient(0.6);
    m_actors.Add(m_chosenArrows, xColor(1, 1, 0))->GetProperty()->SetAmbient(0.6);
}

void ArrowHandles::Show(std::vector<Arrow> arrows) {
    m_all = std::move(arrows);
    // `m_held` is an index into the list just replaced, so it is dropped. Choices go by number and
    // survive for arrows that are still there.
    m_held.reset();
    std::erase_if(m_chosen, [this](int number) { return !std::ranges::count(m_all, number, &Arrow::number); });
    Draw();
}

void ArrowHandles::Draw() {
    vtkNew<vtkAppendPolyData> arrows, chosen;
    std::vector<ToolLabels::Label> labels;
    for (const Arrow& arrow : m_all) {
        vtkNew<vtkPolyData> shape;
        shapes::SetArrow(shape, arrow.start + arrow.out * Begin, arrow.start + arrow.out * End,
                         {.unit = 0.25, .selection = m_all.size() > 1});
        (m_chosen.count(arrow.number) ? chosen : arrows)->AddInputData(shape);
        labels.push_back({arrow.name, arrow.start + arrow.out * Name});
    }
    shapes::Join(m_arrows, arrows);
    shapes::Join(m_chosenArrows, chosen);
    m_labels.Show(labels);
    xDocument::GetDocumentState()->SceneRefresh();
}

std::optional<std::size_t> ArrowHandles::Find(int x, int y, const xViewWidget* view) const {
    for (std::size_t i = 0; i < m_all.size(); ++i) {
        const auto at = [&](double above) { return view->WorldToDisplay(m_all[i].start + m_all[i].out * above); };
        // The handle reaches from the arrow's beginning up to its name, with 10 pixels around it.
        // Where two overlap, the first in the list wins.
        if (DisplayDistance(at(Begin), at(Name), x, y) < 10 * view->GetPixelRatio()) return i;
    }
    return {};
}

bool ArrowHandles::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    m_held = view->IsViewMode3D() ? Find(x, y, view) : std::nullopt;
    m_moved = false;
    return m_held.has_value();
}

/// The arrow's end stays as far from its start, on the side from which it is looked at.
bool ArrowHandles::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!m_held) return false;
    Arrow& arrow = m_all[*m_held];
    const vec3d sight = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    // The mouse is taken at the depth of the start, and what remains along the sight is removed.
    vec3d aside = view->DisplayToWorld(x, y, &arrow.start) - arrow.start;
    aside -= sight * dot(aside, sight);
    // At 7 mm aside this is 0.5, and the arrow leans towards the viewer by √0.75 = 0.87. From 14
    // mm on it is 1 and the arrow lies flat in the screen; the cap keeps the root below real.
    const double far = std::min(length(aside) / End, 1.);
    const vec3d before = arrow.out;
    arrow.out = normalized((length(aside) > 0 ? normalized(aside) * far : vec3d()) - sight * std::sqrt(1 - far * far));
    // The other chosen arrows get the same change of direction, then are brought back to length 1.
    if (m_chosen.count(arrow.number))
        for (Arrow& other : m_all)
            if (m_chosen.count(other.number) && other.number != arrow.number)
                other.out = normalized(other.out + arrow.out - before);
    m_moved = true;
    Draw();
    return true;
}

bool ArrowHandles::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!m_held) return false;
    const int held = m_all[*std::exchange(m_held, std::nullopt)].number;
    if (!m_moved) {
        // A click without a move toggles the choice: erase returns 0 if the arrow was not chosen,
        // and then it is inserted. A lone arrow cannot be chosen.
        if (m_all.size() > 1 && !m_chosen.erase(held)) m_chosen.insert(held);
        Draw();
        return true;
    }
    std::vector<Arrow> turned;
    // The same set that OnMouseMove turned: the held arrow alone, or all chosen ones if it is
    // among them.
    for (const Arrow& arrow : m_all)
        if (arrow.number == held || (m_chosen.count(held) && m_chosen.count(arrow.number))) turned.push_back(arrow);
    if (Turned) Turned(turned);
    return true;
}
