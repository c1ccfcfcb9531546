/*
 * Places teeth along a dental arch and moves a row of them when one is dragged. FitArch lays a
 * mean arch through the known teeth, first by turning and scaling it as a whole, then by spreading
 * what is still missing over the neighbours. MoveArch turns a drag into wanted moves per tooth,
 * and either bends the arch through them or swings it as a rigid whole. SpreadMoves serves both:
 * from the few moves that are given it finds those of the rest.
 */
#include "VexelCAD/library/teeth/ArchShape.h"

#include <vtkLandmarkTransform.h>
#include <vtkMatrix4x4.h>
#include <vtkNew.h>
#include <vtkPoints.h>

#include <Eigen/Dense>
#include <algorithm>
#include <cmath>
#include <complex>

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/generic/CrownForm.h"

namespace teeth {
namespace {

using ml::cross;
using ml::dot;
using ml::vec3d;

/// Sixteen places in a plane, the incisors at the middle, x to the patient's left and y to the back.
std::vector<std::complex<double>> MeanArch(bool upper) {
    // The arch is the curve x = width * t, y = depth * t^2.4, walked in small steps from the
    // middle to one side.
    const double width = upper ? 28 : 26, depth = upper ? 50 : 47;
    std::vector<std::complex<double>> places(16);
    double way = 0, next = 0, t = 0;
    std::complex<double> at;
    for (int place = 1; place <= 8; ++place) {
        const double half = generic_teeth::CrownForm::Of(place, upper).width / 2;
        // Half a crown is added before a tooth is placed and half after it, so `next` is the
        // length of the curve up to its centre. Crowns 8 and 6 mm wide would stand at 4 and 11 mm.
        next += half;
        while (way < next) {
            t += .002;
            const std::complex<double> on(width * t, depth * std::pow(t, 2.4));
            way += std::abs(on - at);
            at = on;
        }
        // The two incisors at the middle get the indices 7 and 8, the last molars 0 and 15. The
        // negative conjugate mirrors x and keeps y.
        places[8 - place] = at;
        places[7 + place] = -std::conj(at);
        next += half;
    }
    return places;
}

/// Turns one direction onto another.
ToothPose Turning(const vec3d& from, const vec3d& to) {
    const vec3d a = ml::normalized(from), b = ml::normalized(to), axis = cross(a, b);
    const double c = dot(a, b);
    // Opposite directions share no definite axis, and 1 + c below would come close to 0, so
    // nothing is turned then.
    if (c < -.999) return {};
    const auto turn = [&](const vec3d& v) { return v * c + cross(axis, v) + axis * (dot(axis, v) / (1 + c)); };
    return {turn({1, 0, 0}), turn({0, 1, 0}), turn({0, 0, 1}), {}};
}

// Turns about a point instead of the origin: the shift makes up for where the turn alone would
// take `from`, so that it ends exactly at `to`.
ToothPose About(const ToothPose& turn, const vec3d& from, const vec3d& to) {
    return turn.Moved(to - turn.Turn(from));
}

/// Of one jaw, from the patient's left to the right.
std::vector<RowTooth*> Arch(std::span<RowTooth> teeth, bool upper) {
    // The pointers lead to the caller's own teeth, so a new pose set through them is the result.
    std::vector<RowTooth*> arch;
    for (RowTooth& tooth : teeth)
        if (IsUpper(tooth.number) == upper) arch.push_back(&tooth);
    std::ranges::sort(arch, {}, [](const RowTooth* tooth) { return OrderOf(tooth->number); });
    return arch;
}

// Each tooth goes by its own move and turns as the line between its neighbours does. The arch must
// not be empty; MoveArch keeps to that by calling this just for rows with a held tooth.
void Bend(const std::vector<RowTooth*>& arch, std::span<const std::optional<vec3d>> held, bool scales) {
    const std::vector<vec3d> moves = SpreadMoves(held);
    // The centres are taken down beforehand, because the loop changes poses and the next tooth
    // still needs its neighbour's old place.
    std::vector<vec3d> old;
    for (const RowTooth* tooth : arch) old.push_back(tooth->Centre());
    const std::size_t last = arch.size() - 1;
    for (std::size_t i = 0; i <= last; ++i) {
        // At the ends of the row the tooth itself stands in for the missing neighbour. A single
        // tooth has no line to follow and is merely shifted.
        const std::size_t a = i ? i - 1 : i, b = std::min(i + 1, last);
        const vec3d was = old[b] - old[a], is = was + moves[b] - moves[a];
        ToothPose turn = last ? Turning(was, is) : ToothPose();
        if (last && scales) {
            // Teeth grow with the space between their neighbours: 14 mm that become 21 give a
            // factor of 1.5. The limits keep them from vanishing or swelling when teeth are
            // dragged close together or far apart.
            const double size = std::clamp(ml::length(is) / std::max(ml::length(was), 1e-6), .5, 2.);
            for (vec3d* const axis : {&turn.x, &turn.y, &turn.z}) *axis = *axis * size;
        }
        arch[i]->pose = About(turn, old[i], old[i] + moves[i]) * arch[i]->pose;
    }
}

/// As closely as the arch can come to it without changing its shape.
void Swing(const std::vector<RowTooth*>& arch, std::span<const std::optional<vec3d>> held) {
    vtkNew<vtkPoints> from, to;
    for (vtkPoints* const points : {from.Get(), to.Get()}) points->SetDataTypeToDouble();
    // Just the held teeth enter the fit, anchors with their own centre as goal. As one rigid
    // motion has to serve them all, they may end a little beside their goals.
    for (std::size_t i = 0; i < arch.size(); ++i) {
        if (!held[i]) continue;
        const vec3d centre = arch[i]->Centre();
        from->InsertNextPoint(centre.data());
        to->InsertNextPoint((centre + *held[i]).data());
    }
    vtkNew<vtkLandmarkTransform> fit;
    fit->SetModeToRigidBody();
    fit->SetSourceLandmarks(from);
    fit->SetTargetLandmarks(to);
    fit->Update();
    const ToothPose swing = ToothPose::FromMatrix(fit->GetMatrix()->GetData());
    for (RowTooth* const tooth : arch) tooth->pose = swing * tooth->pose;
}

}  // namespace

// Teeth don't stand at one height. FitArch takes this off the known teeth before it averages their
// height, and adds it again for the places it returns.
double RiseOf(int number) {
    switch (PlaceOf(number)) {
        case 1:
            return IsUpper(number) ? .7 : 0;
        case 3:
            return .45;
        case 4:
            return .2;
        default:
            return 0;
    }
}

std::vector<vec3d> SpreadMoves(std::span<const std::optional<vec3d>> held) {
    const auto n = static_cast<Eigen::Index>(held.size());
    std::vector<vec3d> moves(held.size());
    // Without a held link the equations below would have no single solution, as any common shift
    // costs nothing.
    if (std::ranges::none_of(held, [](const auto& move) { return move.has_value(); })) return moves;
    // It bends as little as possible, and beyond the held links it rather stays straight than goes on to bend.
    constexpr double stretch = .05, hold = 1e8;
    Eigen::MatrixXd energy = Eigen::MatrixXd::Zero(n, n), goal = Eigen::MatrixXd::Zero(n, 3);
    // The first term grows with the difference between neighbours, the second with the bend at
    // each inner link. One held link thus takes the others along unchanged, and five links held at
    // 0 and 2 mm at their ends move by 0, 0.5, 1, 1.5 and 2.
    for (Eigen::Index i = 0; i + 1 < n; ++i) {
        Eigen::VectorXd edge = Eigen::VectorXd::Zero(n), corner = edge;
        edge[i] = 1, edge[i + 1] = -1;
        energy += stretch * edge * edge.transpose();
        if (i == 0) continue;
        corner[i - 1] = corner[i + 1] = 1, corner[i] = -2;
        energy += corner * corner.transpose();
    }
    for (Eigen::Index i = 0; i < n; ++i)
        if (const auto& move = held[static_cast<std::size_t>(i)]) {
            energy(i, i) += hold;
            for (int axis = 0; axis < 3; ++axis) goal(i, axis) = hold * (*move)[axis];
        }
    const Eigen::MatrixXd found = energy.ldlt().solve(goal);
    for (Eigen::Index i = 0; i < n; ++i) {
        const auto& move = held[static_cast<std::size_t>(i)];
        // The large weight brings the held links very near to their goal; they are returned
        // exactly as given.
        moves[static_cast<std::size_t>(i)] = move ? *move : vec3d(found(i, 0), found(i, 1), found(i, 2));
    }
    return moves;
}

// Needs at least one known tooth, and teeth of a single jaw, since the first one decides which
// mean arch is used.
std::vector<vec3d> FitArch(std::span<const ToothPlace> known, const vec3d& up) {
    const vec3d z = ml::normalized(up);
    const auto flat = [&](const vec3d& v) { return v - z * dot(v, z); };
    // When `up` lies close to the x axis, too little of that would be left in the plane, so z
    // takes its place.
    const vec3d x = ml::normalized(std::abs(z.x) < .9 ? flat({1, 0, 0}) : flat({0, 0, 1}));
    const vec3d back = flat({0, 1, 0}), y = ml::normalized(back - x * dot(back, x));
    const auto mean = MeanArch(IsUpper(known.front().number));

    // In the plane of the arch a complex factor turns and scales at once.
    const double count = static_cast<double>(known.size());
    std::complex<double> from, to;
    double height = 0;
    const auto in = [&](const vec3d& p) { return std::complex<double>(dot(p, x), dot(p, y)); };
    // Both sets are centred on their mean first, which leaves turn and scale to be found alone.
    for (const auto& [number, place] : known) {
        from += mean[OrderOf(number) % 16] / count;
        to += in(place) / count;
        height += (dot(place, z) - RiseOf(number)) / count;
    }
    // The least squares answer for one complex factor: the sum of conj(own) times the goal,
    // divided by the sum of the squared lengths.
    std::complex<double> factor;
    double size = 0;
    for (const auto& [number, place] : known) {
        const auto own = mean[OrderOf(number) % 16] - from;
        factor += std::conj(own) * (in(place)-to);
        size += std::norm(own);
    }
    constexpr double apart = 10;  // mm; nearer places don't tell how the arch lies
    // A single tooth has a size of 0, and nothing could be divided by it. Below the limit the arch
    // keeps its direction and scale.
    factor = size < apart * apart ? 1 : factor / size;
    // Limits the scale and keeps the turn: a factor of length 1.6 is shortened to 1.3 in the same
    // direction.
    factor *= std::clamp(std::abs(factor), .75, 1.3) / std::abs(factor);

    std::vector<vec3d> places;
    const int first = IsUpper(known.front().number) ? 0 : 16;
    for (int i = 0; i < 16; ++i) {
        const auto p = to + factor * (mean[i] - from);
        places.push_back(x * p.real() + y * p.imag() + z * (height + RiseOf(NumberOf(first + i))));
    }
    std::vector<std::optional<vec3d>> held(16);
    // What the scaled arch still lacks at the known teeth; after it is spread, the arch goes right
    // through them.
    for (const auto& [number, place] : known) held[OrderOf(number) % 16] = place - places[OrderOf(number) % 16];
    // What a few neighbours lack to the mean arch says nothing of its other end.
    constexpr int reach = 4;  // teeth
    // Teeth more than four places from all known ones are held where the mean arch has them. With
    // the two middle incisors known, those are the indices 0 to 2 and 13 to 15.
    for (int i = 0; i < 16 && size < apart * apart; ++i)
        if (std::ranges::all_of(known,
                                [i](const ToothPlace& own) { return std::abs(OrderOf(own.number) % 16 - i) > reach; }))
            held[i] = vec3d();
    const std::vector<vec3d> moves = SpreadMoves(held);
    for (std::size_t i = 0; i < places.size(); ++i) places[i] += moves[i];
    return places;
}

void MoveArch(std::span<RowTooth> teeth, const ArchMove& move) {
    const std::vector<RowTooth*> arch = Arch(teeth, IsUpper(move.tooth)), other = Arch(teeth, !IsUpper(move.tooth));
    // The dragged tooth is looked at after the anchors, so its move counts even if it is listed
    // among them.
    std::vector<std::optional<vec3d>> held, facing(other.size());
    for (const RowTooth* tooth : arch) {
        held.emplace_back();
        if (std::ranges::count(move.anchors, tooth->number)) held.back() = vec3d();
        if (tooth->number == move.tooth) held.back() = move.way;
    }
    if (move.opposing) {
        // The moves are spread over this jaw first, so that the facing teeth follow their
        // antagonists and not just the dragged tooth. Those without an antagonist in the row stay
        // free and are carried along.
        const std::vector<vec3d> moves = SpreadMoves(held);
        for (std::size_t i = 0; i < other.size(); ++i)
            for (std::size_t j = 0; j < arch.size(); ++j)
                if (AntagonistOf(other[i]->number) == arch[j]->number) facing[i] = moves[j];
    }
    // A row without a held tooth is left as it is, such as the other jaw when it isn't to follow.
    // `scales` matters for bending alone.
    for (const auto& [row, moves] : {std::pair(&arch, &held), std::pair(&other, &facing)})
        if (std::ranges::any_of(*moves, [](const auto& way) { return way.has_value(); }))
            move.rigid ? Swing(*row, *moves) : Bend(*row, *moves, move.scales);
}

}  // namespace teeth
