/*
 * Turns the labels of a scan's points into border lines around a tooth, and redraws such a line
 * along a stroke. The labels become a smoothed field between 1 and -1, whose zero lines are the
 * borders. A stroke picks the nearest border and is joined with the piece it replaces into a loop,
 * and the scan points enclosed by that loop change sides. Afterwards each tooth is reduced to one
 * piece, and the old labels return if nothing is left of the tooth.
 */
#include "VexelCAD/library/segmentation/ToothBorders.h"

#include <algorithm>
#include <limits>
#include <map>

#include "VexelCAD/library/cut/loop_selection.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/segmentation/one_piece.h"

using ml::vec3f;

namespace {

constexpr float speck = 3;  // mm

float Length(const std::vector<vec3f>& line) {
    float length = 0;
    for (std::size_t i = 1; i < line.size(); ++i) length += distance(line[i - 1], line[i]);
    return length;
}

std::size_t Nearest(const std::vector<vec3f>& line, const vec3f& to) {
    const auto nearer = [&](const vec3f& a, const vec3f& b) { return distance2(a, to) < distance2(b, to); };
    return std::min_element(line.begin(), line.end(), nearer) - line.begin();
}

/// The points from one place of the line to another, forwards.
std::vector<vec3f> Piece(const ToothBorder& line, std::size_t from, std::size_t to) {
    if (!line.closed && to < from) return {};
    // A closed line runs on past its last point: from 8 to 1 of 10 points gives 8, 9, 0, 1. Equal
    // places give that single point.
    std::vector<vec3f> piece{line.points[from]};
    while (from != to) piece.push_back(line.points[from = (from + 1) % line.points.size()]);
    return piece;
}

float MeanDistance(const std::vector<vec3f>& from, std::span<const vec3f> to) {
    float sum = 0;
    for (const vec3f& p : from) {
        float nearest = std::numeric_limits<float>::max();
        for (const vec3f& q : to) nearest = std::min(nearest, distance(p, q));
        sum += nearest / static_cast<float>(from.size());
    }
    return sum;
}

/// What the stroke replaces of the border, from the stroke's beginning to its end.
std::vector<vec3f> FindReplaced(const ToothBorder& border, std::span<const vec3f> stroke) {
    const std::size_t a = Nearest(border.points, stroke.front()), b = Nearest(border.points, stroke.back());
    std::vector<vec3f> forwards = Piece(border, a, b), backwards = Piece(border, b, a);
    std::reverse(backwards.begin(), backwards.end());
    // An empty piece, which only an open line can give, has a mean distance of 0 and would win the
    // comparison below, so it is ruled out first.
    if (forwards.empty() || backwards.empty()) return forwards.empty() ? backwards : forwards;
    return MeanDistance(forwards, stroke) < MeanDistance(backwards, stroke) ? forwards : backwards;
}

/// A click alone takes some of the border to both sides along.
std::vector<vec3f> Pull(const ToothBorder& border, const vec3f& to) {
    const std::size_t count = border.points.size(), at = Nearest(border.points, to);
    // At least 1 mm each way, and more for a click farther off: one 3 mm away takes along at least
    // 3 mm on either side, unless the line ends sooner.
    const float reach = std::max(1.f, distance(border.points[at], to));
    // The index is taken modulo count, so a step of count - 1 goes backwards: from 0 of 10 points
    // it leads to 9. An open line stops at its ends, a closed one before it comes round to where
    // it began.
    const auto walk = [&](std::size_t step) {
        std::size_t i = at;
        for (float way = 0; way < reach;) {
            const std::size_t next = (i + step) % count;
            if (next == at || (!border.closed && (step == 1 ? next == 0 : next == count - 1))) break;
            way += distance(border.points[i], border.points[next]);
            i = next;
        }
        return border.points[i];
    };
    return {walk(count - 1), to, walk(1)};
}

}  // namespace

std::vector<float> FindToothInside(xPolyData* scan, const ToothLabels& labels, int tooth) {
    if (labels.size() != scan->Points().size()) return {};
    const auto next = scan->point_point_connectivity();
    // Each round reads one array and writes the other, so the threads see only values of the round
    // before and their order plays no part.
    std::vector<float> inside(labels.size()), other(labels.size());
    for (std::size_t i = 0; i < labels.size(); ++i) inside[i] = labels[i] == tooth ? 1.f : -1.f;
    for (int round = 0; round < 4; ++round) {
        ml::alg::parallel_for(static_cast<long>(labels.size()), [&](long i) {
            float sum = inside[i];
            const auto around = (*next)[static_cast<int>(i)];
            for (const int id : around) sum += inside[id];
            other[i] = sum / static_cast<float>(around.size() + 1);
        });
        inside.swap(other);
    }
    return inside;
}

std::vector<ToothBorder> FindToothBorders(xPolyData* scan, const ToothLabels& labels, int tooth) {
    const std::vector<float> inside = FindToothInside(scan, labels, tooth);
    if (inside.empty()) return {};
    const auto lines =
        ml::vtk::poly::make_embedded_graph(scan, std::span<const float>(inside), 0, ml::csg::classification::above);
    std::vector<ToothBorder> borders;
    for (int i = 0; i < lines.paths.size(); ++i) {
        ToothBorder border;
        for (const int id : lines.paths[i]) border.points.push_back(lines.points[id]);
        if (border.points.size() < 4 || Length(border.points) < speck) continue;
        border.closed = lines.paths[i].front() == lines.paths[i].back();
        // The doubled point goes only after the length was tested, so that test includes the
        // stretch that closes the line. The sorting below no longer does.
        if (border.closed) border.points.pop_back();
        borders.push_back(std::move(border));
    }
    std::stable_sort(borders.begin(), borders.end(),
                     [](const auto& a, const auto& b) { return Length(a.points) > Length(b.points); });
    return borders;
}

// As 1 is below 11, MakeTeethOnePiece doesn't take it for a tooth: the united teeth may stay in
// several pieces and lose only their specks.
ToothLabels UniteTeeth(const ToothLabels& labels) {
    ToothLabels teeth(labels.size());
    for (std::size_t i = 0; i < labels.size(); ++i) teeth[i] = labels[i] != 0;
    return teeth;
}

Status RedrawToothBorder(xPolyData* scan, ToothLabels& labels, int tooth, std::span<const vec3f> stroke) {
    const std::vector<ToothBorder> borders = FindToothBorders(scan, labels, tooth);
    if (borders.empty() || stroke.empty())
        return Fail(Failure::Kind::NotFound, "The tooth has no border on this scan.");
    const auto away = [&](const ToothBorder& border) {
        return distance2(border.points[Nearest(border.points, stroke.front())], stroke.front());
    };
    // A tooth can have several borders, for instance around a hole. The first point of the stroke
    // alone decides which one is meant.
    const ToothBorder& border = *std::min_element(borders.begin(), borders.end(),
                                                  [&](const auto& a, const auto& b) { return away(a) < away(b); });
    std::vector<vec3f> loop = stroke.size() == 1 ? Pull(border, stroke[0]) : std::vector(stroke.begin(), stroke.end());
    std::vector<vec3f> replaced = FindReplaced(border, loop);
    // Taken before the old border is appended, so that the stroke can be picked out of the loop
    // again further down.
    const std::size_t drawn = loop.size();
    loop.insert(loop.end(), replaced.rbegin(), replaced.rend());

    // What lies between the old border and the stroke changes sides.
    const std::vector<int> path = ml::cut::trace_loop(scan, loop, ml::cut::loop_path::step_by_step);
    const std::vector<unsigned char> sides = ml::cut::sides_of_path(scan, path, -1);
    std::vector<unsigned char> between(labels.size());
    const auto triangles = scan->Triangles();
    for (std::size_t t = 0; t < triangles.size(); ++t)
        if (sides[t] == 1)
            for (const long long id : triangles[t]) between[id] = 1;
    // The points of the old border lie on either side of it already.
    const ToothLabels before = labels;
    const auto next = scan->point_point_connectivity();
    std::map<int, int> beyond;
    for (std::size_t i = 0; i < labels.size(); ++i)
        if (between[i] && before[i] == tooth)
            for (const int id : (*next)[static_cast<int>(i)])
                if (before[id] != tooth) ++beyond[before[id]];
    // Between two teeth that is the gingiva's as soon as it reaches down there.
    int taker = 0, most = 0, all = 0;
    for (const auto& [label, count] : beyond) {
        all += count;
        if (count > most) most = count, taker = label;
    }
    // With 80 edges leading out, 69 to a neighbouring tooth and 11 to the gingiva, the gingiva
    // gets it, since 11 > 80 / 8. Below 8 edges a single one is enough, as the division gives 0.
    // Without any edges the taker stays 0.
    if (beyond[0] > all / 8) taker = 0;
    for (std::size_t i = 0; i < labels.size(); ++i)
        if (between[i]) labels[i] = static_cast<unsigned char>(before[i] == tooth ? taker : tooth);
    // Those on the stroke itself are the tooth's.
    const ml::rtree::points line(std::span<const vec3f>(loop).first(drawn));
    // The limit is a squared distance, as where ToothGround::Fix passes crownReach squared, so
    // points of the path within 0.1 mm of a stroke point count.
    for (const int id : path)
        if (between[id] && line.closest(scan->Points()[id], 0.01f)) labels[id] = static_cast<unsigned char>(tooth);
    MakeTeethOnePiece(labels, *next);
    // Asked only now, because making the teeth one piece can still change who owns a point.
    if (std::find(labels.begin(), labels.end(), tooth) != labels.end()) return {};
    labels = before;
    return Fail(Failure::Kind::NoResult, "Nothing would be left of the tooth.");
}
