/*
 * Gives placed meshes their own axes, moves a tooth together with those that follow it, and brings
 * neighbours back into contact. The work goes through rows of pointers into the caller's list, so
 * poses change in place and the list must not be resized meanwhile. All of it rests on one
 * convention: along a row sorted by order, the y axis of upper teeth points back and that of lower
 * teeth forward. A move first sets the poses freely and closes the contacts only at the end, which
 * can shift teeth that nobody asked to move.
 */
#include "VexelCAD/library/teeth/TeethRow.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

namespace teeth {
namespace {

using ml::cross;
using ml::dot;
using ml::vec3d;

/// Neighbours without a gap in their numbers, from the patient's left to the right.
using Row = std::vector<RowTooth*>;

// A missing number starts a new row: orders 3, 4 and 6 give one row of two teeth and one of a
// single tooth. Order 16 starts one even right after 15, which keeps the jaws apart. A number that
// comes twice also splits the row.
std::vector<Row> RowsOf(std::span<RowTooth> teeth) {
    Row all;
    for (RowTooth& tooth : teeth) all.push_back(&tooth);
    std::ranges::sort(all, {}, [](const RowTooth* tooth) { return OrderOf(tooth->number); });
    std::vector<Row> rows;
    for (RowTooth* tooth : all) {
        const int order = OrderOf(tooth->number);
        if (rows.empty() || order != OrderOf(rows.back().back()->number) + 1 || order == 16) rows.emplace_back();
        rows.back().push_back(tooth);
    }
    return rows;
}

int FromMidline(const RowTooth* tooth) {
    return PlaceOf(tooth->number);
}

vec3d Unit(const vec3d& v) {
    return ml::normalized(v);
}

/// Around a direction given in the tooth's own axes, by as many degrees as it is long.
ToothPose OwnRotation(const ToothPose& pose, const vec3d& turn, const vec3d& centre) {
    // Unit axes keep a tooth's scale out of the angle: a turn of {3, 4, 0} is 5 degrees at any
    // size.
    const vec3d axis = Unit(pose.x) * turn.x + Unit(pose.y) * turn.y + Unit(pose.z) * turn.z;
    return Rotation(axis, ml::length(axis), centre);
}

class Mover {
public:
    // Keeps a reference to `move`, which has to outlive the mover. The rows are built once and
    // serve several moves, since moving changes poses but not numbers.
    Mover(std::span<RowTooth> teeth, const ToothMove& move) : m_rows(RowsOf(teeth)), m(move) {}

    /// `side` and `amount` for the tooth itself, its mirror image or its antagonist.
    void Move(int tooth, const vec3d& amount, const std::vector<int>& following) {
        for (Row& row : m_rows)
            for (std::size_t i = 0; i < row.size(); ++i) {
                if (row[i]->number != tooth) continue;
                m_following = &following;
                switch (m.kind) {
                    case ToothMove::Kind::Shift:
                        return Shift(row, static_cast<int>(i), amount);
                    case ToothMove::Kind::Turn:
                        return Turn(row, static_cast<int>(i), amount);
                    case ToothMove::Kind::Bend:
                        return Bend(row, static_cast<int>(i), amount);
                }
            }
    }

private:
    bool Follows(const RowTooth* tooth) const { return std::ranges::count(*m_following, tooth->number) > 0; }

    void Shift(Row& row, int at, const vec3d& amount) {
        const ToothPose& pose = row[at]->pose;
        const vec3d way = Unit(pose.x) * amount.x + Unit(pose.y) * amount.y + Unit(pose.z) * amount.z;
        const bool upright = std::abs(amount.z) > std::max(std::abs(amount.x), std::abs(amount.y));
        const vec3d from = row[at]->Centre(), to = from + way;
        // All centres are noted before anything moves, because the links below have to keep their
        // former lengths.
        std::vector<vec3d> old;
        for (const RowTooth* tooth : row) old.push_back(tooth->Centre());
        row[at]->pose = pose.Moved(way);
        const int outwards = IsRight(row[at]->number) ? 1 : -1;
        for (const int step : {outwards, -outwards}) {
            double weight = 1;
            for (int i = at + step; i >= 0 && i < static_cast<int>(row.size()); i += step) {
                const bool follows = Follows(row[i]);
                // Outwards, teeth that don't follow are still dragged along, but not turned.
                // Towards the midline and beyond it they stay where they are.
                if (!follows && step != outwards) continue;
                // Like a link that is pulled.
                const vec3d before = row[i - step]->Centre();
                const double link = ml::distance(old[i], old[i - step]);
                // The tooth ends on the line from its neighbour's new place to its own old one, at
                // the old distance. With a link of 8 along x and the neighbour gone 6 sideways,
                // from (0, 0) to (0, 6), a tooth at (8, 0) comes to (6.4, 1.2).
                row[i]->pose = row[i]->pose.Moved(before + Unit(old[i] - before) * link - old[i]);
                if (!follows) continue;
                Face(*row[i], from, to, upright, weight);
                // The first follower turns by the full angle, the second by 0.9 of it, the third
                // by 0.8; dragged teeth don't use up any weight.
                weight = std::max(0.0, weight - .1);
            }
        }
    }

    /// Turns with its sight of the tooth that went from one place to the other.
    static void Face(RowTooth& tooth, const vec3d& from, const vec3d& to, bool upright, double weight) {
        // The centre is that of the follower after its own shift. A move along the height tips it
        // about its x axis, any other spins it about its z axis.
        const vec3d centre = tooth.Centre(), normal = Unit(upright ? tooth.pose.x : tooth.pose.z);
        const auto sight = [&](const vec3d& p) {
            const vec3d v = p - centre;
            return Unit(v - normal * dot(v, normal));
        };
        const vec3d a = sight(from), b = sight(to);
        double degrees = std::atan2(dot(cross(a, b), normal), dot(a, b)) * 180 / std::numbers::pi;
        // When the sight rises by 10 degrees, the tooth tips by 5 at full weight.
        if (upright) degrees /= 2;
        tooth.pose = Rotation(normal, degrees * weight, centre) * tooth.pose;
    }

    void Turn(Row& row, int at, const vec3d& amount) {
        row[at]->pose = OwnRotation(row[at]->pose, amount, row[at]->Centre()) * row[at]->pose;
        for (const int step : {1, -1}) {
            double share = 1;
            for (int i = at + step; i >= 0 && i < static_cast<int>(row.size()); i += step) {
                if (!Follows(row[i])) continue;
                // Only followers count here: with a falloff of 0.5 the first gets half the turn
                // and the next a quarter, even if a tooth between them stays still.
                share *= m.falloff;
                const bool same = IsRight(row[i]->number) == IsRight(row[at]->number);
                const vec3d own = (same ? amount : Reflected(amount)) * share;
                row[i]->pose = OwnRotation(row[i]->pose, own, row[i]->Centre()) * row[i]->pose;
            }
        }
    }

    static void Bend(Row& row, int at, const vec3d& amount) {
        // Taken once before the loop, which changes this very pose. The tooth and all beyond it,
        // to the end of the row, swing about its centre as one stiff piece, whether they are
        // listed as following or not.
        const ToothPose swing = OwnRotation(row[at]->pose, amount, row[at]->Centre());
        const int step = IsRight(row[at]->number) ? 1 : -1;
        for (int i = at; i >= 0 && i < static_cast<int>(row.size()); i += step) row[i]->pose = swing * row[i]->pose;
    }

public:
    /// The same turn in a mirror that stands across the row.
    static vec3d Reflected(const vec3d& degrees) { return {-degrees.x, degrees.y, -degrees.z}; }

private:
    std::vector<Row> m_rows;
    const ToothMove& m;
    const std::vector<int>* m_following = nullptr;
};

std::vector<int> Each(const std::vector<int>& teeth, int (*other)(int)) {
    std::vector<int> others;
    std::ranges::transform(teeth, std::back_inserter(others), other);
    return others;
}

}  // namespace

ToothPose Rotation(const vec3d& axis, double degrees, const vec3d& centre) {
    const vec3d u = Unit(axis);
    const auto turn = [&](const vec3d& v) { return ml::turned(v, u, degrees * std::numbers::pi / 180); };
    return About({turn({1, 0, 0}), turn({0, 1, 0}), turn({0, 0, 1}), {}}, centre);
}

std::vector<RowTooth> RowOf(std::span<const PlacedMesh> teeth) {
    std::vector<vec3d> centres;
    for (const PlacedMesh& tooth : teeth) centres.push_back(ToothHull(tooth.mesh).Centre());
    std::vector<RowTooth> row;
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        // From the nearest tooth on the one side to that on the other.
        const int order = OrderOf(teeth[i].number);
        // A side without a neighbour keeps the tooth's own centre, so the last tooth of a row
        // takes its direction from one neighbour alone.
        vec3d left = centres[i], right = centres[i];
        int toLeft = 32, toRight = 32;
        for (std::size_t j = 0; j < teeth.size(); ++j) {
            const int steps = OrderOf(teeth[j].number) - order;
            if (IsUpper(teeth[j].number) != IsUpper(teeth[i].number)) continue;
            if (steps > 0 && steps < toRight) toRight = steps, right = centres[j];
            if (steps < 0 && -steps < toLeft) toLeft = -steps, left = centres[j];
        }
        const vec3d z = Unit(teeth[i].up);
        vec3d y = IsUpper(teeth[i].number) ? left - right : right - left;
        // A tooth alone in its jaw has no row to follow, so it gets a world axis that isn't nearly
        // parallel to z; otherwise nothing would be left of y after the next step.
        if (ml::length(y) < 1e-6) y = std::abs(z.x) < .9 ? vec3d{1, 0, 0} : vec3d{0, 1, 0};
        y = Unit(y - z * dot(y, z));
        const ToothPose pose{cross(y, z), y, z, centres[i]};
        row.push_back({teeth[i].number, pose, std::make_shared<ToothHull>(teeth[i].mesh, pose)});
    }
    return row;
}

std::vector<std::vector<vec3d>> ChainsOf(std::span<const RowTooth> teeth) {
    // The rows need teeth they could change, so they are built over a copy.
    std::vector<RowTooth> own(teeth.begin(), teeth.end());
    std::vector<std::vector<vec3d>> chains;
    for (const Row& row : RowsOf(own)) {
        chains.emplace_back();
        for (const RowTooth* tooth : row) chains.back().push_back(tooth->Centre());
    }
    return chains;
}

void MoveTooth(std::span<RowTooth> teeth, const ToothMove& move) {
    Mover mover(teeth, move);
    const bool turns = move.kind != ToothMove::Kind::Shift;
    const auto both = [&](int tooth, const vec3d& amount, const std::vector<int>& following) {
        std::vector<int> here = following, there;
        if (move.mirrored) {
            // Followers across the midline get their share from the mirrored move; left in here,
            // they would move twice.
            std::erase_if(here, [&](int other) { return IsRight(other) != IsRight(tooth); });
            there = Each(here, &MirroredNumber);
        }
        mover.Move(tooth, amount, here);
        if (move.mirrored)
            mover.Move(MirroredNumber(tooth), turns ? Mover::Reflected(amount) : vec3d{amount.x, -amount.y, amount.z},
                       there);
    };
    both(move.tooth, move.amount, move.following);
    if (move.opposing) {
        // Its axes along the row and out of the gum point the other way.
        const vec3d amount =
            turns ? Mover::Reflected(move.amount) : vec3d{move.amount.x, -move.amount.y, -move.amount.z};
        // The antagonist goes through the same path, so with mirroring on, four teeth are moved,
        // each with its followers.
        both(AntagonistOf(move.tooth), amount, Each(move.following, &AntagonistOf));
    }
    CloseContacts(teeth);
}

void CloseContacts(std::span<RowTooth> teeth) {
    for (Row& row : RowsOf(teeth)) {
        // The tooth nearest to the midline stays put, and each further one is set against a
        // neighbour that already has its final place. Going the other way round would open
        // contacts just closed.
        const auto first = std::ranges::min_element(row, {}, &FromMidline) - row.begin();
        for (const int step : {1, -1})
            for (auto i = first + step; i >= 0 && i < static_cast<long>(row.size()); i += step) {
                const RowTooth& fixed = *row[i - step];
                RowTooth& moved = *row[i];
                // Points from the fixed tooth to the next one in walking direction, whichever way
                // the jaw's y axis runs.
                const vec3d along = fixed.pose.y * (step * (IsUpper(fixed.number) ? -1 : 1));
                // A tooth that was drawn past its neighbour comes back to its own side.
                const vec3d line = moved.Centre() - fixed.Centre();
                // Less than 0.2 of the way outwards means more than about 78 degrees off the row.
                // A tooth 4 mm on the wrong side is put 4 mm out on the right one, and one on the
                // same spot 1 mm out, so that `away` has a direction.
                if (dot(line, Unit(along)) < .2 * ml::length(line) || ml::length(line) < 1e-3)
                    moved.pose = moved.pose.Moved(Unit(along) * std::max(1.0, ml::length(line)) - line);
                const vec3d away = Unit(moved.Centre() - fixed.Centre());
                moved.pose = moved.pose.Moved(away * WayToContact(*fixed.hull, fixed.pose, *moved.hull, moved.pose));
            }
    }
}

// Pushes the moved teeth as one block out of the standing teeth of their jaw, so their places
// among each other stay the same. Each round undoes only the deepest overlap and then measures
// anew: of 0.3 and 0.1, the 0.3 goes first. Gaps aren't closed, and after 150 rounds some overlap
// may remain.
void FreeTeeth(std::span<RowTooth> teeth, std::span<const int> moved) {
    const auto moves = [&](const RowTooth& tooth) { return std::ranges::count(moved, tooth.number) > 0; };
    constexpr double touch = 1e-4;
    for (int round = 0; round < 150; ++round) {
        vec3d way;
        double most = touch;
        for (const RowTooth& own : teeth)
            for (const RowTooth& other : teeth) {
                if (!moves(own) || moves(other) || IsUpper(own.number) != IsUpper(other.number)) continue;
                const vec3d line = own.Centre() - other.Centre();
                // Centres on the same spot give no direction to push in.
                if (ml::length(line) > 25 || ml::length(line) < 1e-3) continue;
                const double over = WayToContact(*other.hull, other.pose, *own.hull, own.pose);
                if (over > most) most = over, way = Unit(line) * over;
            }
        if (most <= touch) return;
        for (RowTooth& tooth : teeth)
            if (moves(tooth)) tooth.pose = tooth.pose.Moved(way);
    }
}

}  // namespace teeth
