/*
 * Keeps one shape for each thing that can be drawn, tied to a fixed colour in the constructor, and
 * afterwards changes just the geometry. Show rebuilds the lines, their seeds and numbers together,
 * while the highlights, the section and the stumps have methods of their own and can change
 * without it. To hide something, its method gets null or an empty list and builds an empty shape.
 * View events must reach both the actors and the labels.
 */
#include "VexelCAD/tools/margins/MarginLineActors.h"

#include <vtkAppendPolyData.h>
#include <vtkPointData.h>

#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/base/ArrowShape.h"
#include "VexelCAD/tools/base/Tubes.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// Highlights multiply these, because a tube or ball of the same size would coincide with the one
// it should cover: a hovered line gets 0.05 * 1.4 = 0.07.
constexpr double seedRadius = 0.15, lineRadius = 0.05;
const xColor activeColor(0, 0, 0), otherColor(1, 0, 0), hoverColor(0.22f, 0.87f, 0.13f), unclearColor(1, 0.8f, 0),
    cutColor(1, 1, 0), textColor(1, 1, 1), stumpColor(219 / 255.f, 214 / 255.f, 165 / 255.f);

/// Beside the line, away from its tooth.
ToolLabels::Label NumberOf(const xMarginLine& line, bool active) {
    // Needs at least one point. With the centre at (0, 0, 0) and the first point at (4, 0, 0) the
    // number stands at (5.5, 0, 0).
    const vec3d first(line.points[0]), centre = ml::crest::middle_of(line.points);
    return {ToothText(line.tooth), first + normalized(first - centre) * 1.5, active ? hoverColor : textColor};
}

/// Tubes along the marked points, around the line's own.
void SetPieces(vtkPolyData* shape, const std::vector<vec3f>& line, const std::vector<unsigned char>& marked) {
    std::vector<std::vector<vec3f>> pieces;
    std::vector<vec3f> piece;
    // Runs one step past the last point, so that a run of marks reaching the end is closed as
    // well. Points beyond the end of `marked` count as unmarked, which lets it be empty.
    for (std::size_t i = 0; i <= line.size(); ++i) {
        if (i < line.size() && i < marked.size() && marked[i]) {
            piece.push_back(line[i]);
            continue;
        }
        if (!piece.empty()) {
            // The following point is added so that a single marked point still makes a tube. Of
            // five points with 1 and 2 marked, the piece is 1, 2, 3; with 4 marked it is 4, 0,
            // across the seam.
            piece.push_back(line[i % line.size()]);
            pieces.push_back(piece);
        }
        piece.clear();
    }
    shapes::SetTubes(shape, pieces, false, lineRadius * 1.4);
}

}  // namespace

MarginLineActors::MarginLineActors() {
    m_actors.Add(m_seeds, activeColor);
    m_actors.Add(m_hovered, hoverColor);
    m_actors.Add(m_line, activeColor);
    m_actors.Add(m_unclear, unclearColor);
    m_actors.Add(m_others, otherColor);
    m_actors.Add(m_hoveredLine, hoverColor);
    m_actors.Add(m_cut, cutColor);
    m_actors.Add(m_cutPoint, otherColor);
    m_actors.Add(m_stumps, stumpColor);
    m_actors.Add(m_arrows, hoverColor);
}

void MarginLineActors::Show(const std::vector<xMarginLine>& lines, std::size_t active, bool withSeeds,
                            const std::vector<unsigned char>& unclear) {
    std::vector<vec3d> seeds;
    std::vector<ToolLabels::Label> numbers;
    std::vector<std::vector<vec3f>> others;
    // Filled again just for the active line; without this the old tube would stay when `active` is
    // no index of `lines`.
    m_line->Initialize();
    for (std::size_t i = 0; i < lines.size(); ++i) {
        const xMarginLine& line = lines[i];
        if (line.IsDefined() && line.tooth > 0) numbers.push_back(NumberOf(line, i == active));
        if (i == active) {
            shapes::SetTube(m_line, line.points, true, lineRadius);
            SetPieces(m_unclear, line.points, unclear);
            // Seeds don't depend on IsDefined: they show while the line has yet to be closed.
            if (withSeeds)
                for (const vec3f& seed : line.seeds) seeds.emplace_back(seed);
        } else if (line.IsDefined()) {
            others.push_back(line.points);
        }
    }
    shapes::SetTubes(m_others, others, true, lineRadius);
    shapes::SetBalls(m_seeds, seeds, seedRadius);
    m_numbers.Show(numbers);
}

void MarginLineActors::Highlight(const vec3f* seed) {
    shapes::SetBalls(m_hovered, seed ? std::vector{vec3d(*seed)} : std::vector<vec3d>(), seedRadius * 1.1);
}

void MarginLineActors::HighlightLine(const xMarginLine* line) {
    shapes::SetTube(m_hoveredLine, line ? line->points : std::vector<vec3f>(), true, lineRadius * 1.4);
}

void MarginLineActors::ShowSection(const MarginSection& section) {
    std::vector<std::vector<vec3f>> pieces;
    // Each piece becomes a tube of its own with two points, so the pieces may come in any order
    // and needn't join.
    for (const auto& [from, to] : section.pieces) pieces.push_back({section.Place(from), section.Place(to)});
    shapes::SetTubes(m_cut, pieces, false, 0.025);
}

void MarginLineActors::ShowSectionPoint(const vec3f* point) {
    shapes::SetBalls(m_cutPoint, point ? std::vector{vec3d(*point)} : std::vector<vec3d>(), seedRadius);
}

void MarginLineActors::ShowStumps(const std::vector<Stump>& stumps) {
    constexpr float Lift = 0.03f;  // above the scan, with which it would flicker
    constexpr double Tip = 9, Length = 5;
    vtkNew<vtkAppendPolyData> surfaces, arrows;
    for (const Stump& stump : stumps) {
        const auto points = stump.surface->Points();
        // Three floats a point, in the order of the points; the surface must have normals before
        // it comes here.
        const float* const normals = stump.surface->GetPointNormalsPointer();
        vtkNew<vtkPoints> lifted;
        for (std::size_t i = 0; i < points.size(); ++i)
            lifted->InsertNextPoint((points[i] + vec3f(normals + 3 * i) * Lift).data());
        vtkNew<vtkPolyData> surface;
        surface->SetPoints(lifted);
        // Polygons and normals are shared with the stump's surface, not copied. The points are
        // new, so lifting them doesn't move the original.
        surface->SetPolys(stump.surface->GetPolys());
        surface->GetPointData()->SetNormals(stump.surface->GetPointData()->GetNormals());
        surfaces->AddInputData(surface);

        // Without a known direction the stump is still tinted but gets no arrow.
        if (length2(stump.direction) == 0) continue;
        const auto at = [&](double height) { return stump.middle + vec3d(stump.direction) * height; };
        vtkNew<vtkPolyData> arrow;
        // Runs inwards, from 9 + 5 = 14 above the middle to 9, as the crown is put on. The heights
        // hold for a direction of length 1.
        shapes::SetArrow(arrow, at(Tip + Length), at(Tip), {.start = shapes::TStartEndShape::Nothing, .unit = 0.15});
        arrows->AddInputData(arrow);
    }
    shapes::Join(m_stumps, surfaces);
    shapes::Join(m_arrows, arrows);
}

void MarginLineActors::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_actors.OnViewWidgetEvent(view, event);
    m_numbers.OnViewWidgetEvent(view, event);
}
