/*
 * Fits rigid moves to recorded marks, so that a recording becomes places of the jaw in the
 * patient, an axis it opens about, or a shorter list of places. FollowJaw and FindTurn share the
 * same fit of the first three marks, so those of a recording and of its rest position have to come
 * in the same order. Fits are made in the recorder's frame, and their results are then led over to
 * the patient's. FindHingeAxis chooses one movement and one of three ways to an axis, then builds
 * the planes of the head on it.
 */
#include "VexelCAD/library/articulator/RecordedMotion.h"

#include <Eigen/Eigenvalues>
#include <QObject>
#include <set>

#include "VexelCAD/library/articulator/Placement.h"
#include "VexelCAD/library/curves/registration/FitLandmarks.h"

namespace articulator {

using ml::vec3d;
using ml::vec3f;
using teeth::ToothPose;

namespace {

constexpr std::size_t Needed = 3;  ///< marks that tell a place

// Nothing is checked here: the caller makes sure of three tracks that have a point at this moment.
std::array<vec3f, Needed> MarksAt(const xMovement& movement, std::size_t moment) {
    return {movement.tracks[0].points[moment], movement.tracks[1].points[moment], movement.tracks[2].points[moment]};
}

// The rigid move that leads `from` onto `to`, with equal weight for each mark. Both need at least
// three points; further ones are ignored.
std::optional<ToothPose> Fit(std::span<const vec3f> from, std::span<const vec3f> to) {
    constexpr std::array<float, Needed> weights{1, 1, 1};
    const auto move = ml::registration::fit_landmarks(from.first(Needed), to.first(Needed), weights,
                                                      ml::registration::freedom::rigid);
    return move ? std::optional(ToothPose::FromMatrix(move->data())) : std::nullopt;
}

double Length(const std::vector<vec3f>& way) {
    double length = 0;
    for (std::size_t i = 1; i < way.size(); ++i) length += distance(way[i - 1], way[i]);
    return length;
}

// In the patient's frame. The direction may have any length, even zero where two marks coincide;
// FindHingeAxis checks and normalizes it.
struct Axis {
    vec3d point, direction;
};

/// What the jaw turns about while its marks are still near. All moments of that way count, since each of them tells it
/// only roughly.
std::optional<Axis> FindTurn(const xMovement& movement, const ToothPose& recorder, double far) {
    // With a smaller turn the eigenvalues divided by below come close to zero, and the tremor of
    // the marks would decide where the axis lies.
    constexpr double Degrees = 1;
    const auto start = MarksAt(movement, 0);
    const auto middle = [&](std::size_t moment) {
        return (vec3d(movement.tracks[0].points[moment]) + vec3d(movement.tracks[2].points[moment])) * 0.5;
    };
    // Normal equations of all moments together: with A = R - 1 and the shift t, the sum of A^T A
    // times p is minus the sum of A^T t.
    Eigen::Matrix3d turns = Eigen::Matrix3d::Zero();
    Eigen::Vector3d ways = Eigen::Vector3d::Zero();
    double most = 0;
    for (std::size_t i = 1; i < movement.Moments(); ++i) {
        const auto move = Fit(start, MarksAt(movement, i));
        if (!move) continue;
        // A place on the axis stays: (R - 1) p = -t.
        Eigen::Matrix3d turn;
        turn << move->x.x - 1, move->y.x, move->z.x, move->x.y, move->y.y - 1, move->z.y, move->x.z, move->y.z,
            move->z.z - 1;
        const vec3d& way = move->origin;
        turns += turn.transpose() * turn;
        ways -= turn.transpose() * Eigen::Vector3d(way.x, way.y, way.z);
        // The trace of R - 1 is that of R less 3, so this is the cosine of the angle. Rounding may
        // lead it past 1, where acos gives NaN.
        most = std::max(most, std::acos(std::clamp((turn.trace() + 2) / 2, -1., 1.)) * 180 / M_PI);
        // Comes after the sums, so the moment that passes `far` still counts.
        if (distance(middle(i), middle(0)) > far) break;
    }
    if (most < Degrees) return std::nullopt;
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> solved(turns);
    const auto along = [&](int i) {
        const Eigen::Vector3d v = solved.eigenvectors().col(i);
        return vec3d(v.x(), v.y(), v.z());
    };
    // Eigenvalues come in increasing order, so the first vector is the direction that the turns
    // change least.
    const vec3d axis = along(0);
    // The equations leave open where along the axis the point lies, so that part comes from the
    // marks at the start. Only the other two parts are divided by their eigenvalues, as the first
    // is about zero.
    vec3d point = axis * dot(axis, middle(0));
    for (const int i : {1, 2}) point += along(i) * (solved.eigenvectors().col(i).dot(ways) / solved.eigenvalues()[i]);
    return Axis{recorder(point), recorder.Turn(axis)};
}

/// Through the first places of two marks.
Axis Through(const xMovementTrack& a, const xMovementTrack& b, const ToothPose& recorder) {
    const vec3d from = recorder(vec3d(a.points.front())), to = recorder(vec3d(b.points.front()));
    return {(from + to) * 0.5, to - from};
}

}  // namespace

Result<std::vector<ToothPose>> FollowJaw(const xMovement& movement, std::span<const vec3f> rest,
                                         const ToothPose& recorder) {
    constexpr double Apart = 1;  // mm; recorders are ten times as exact
    const auto fail = [&](const QString& text) {
        return Fail(Failure::Kind::BadInput, text.arg(movement.id).toStdString());
    };
    if (movement.tracks.size() < Needed || rest.size() < Needed)
        return fail(QObject::tr("The recording follows too few marks: %1"));
    std::vector<ToothPose> places;
    const ToothPose back = recorder.Inverse();
    double wrong = 0;
    for (std::size_t i = 0; i < movement.Moments(); ++i) {
        const auto marks = MarksAt(movement, i);
        const auto move = Fit(rest, marks);
        if (!move) return fail(QObject::tr("The marks of the recording lie in one place: %1"));
        double most = 0;
        for (std::size_t k = 0; k < Needed; ++k)
            most = std::max(most, distance((*move)(vec3d(rest[k])), vec3d(marks[k])));
        // The mean over the moments of the worst mark's error: 5 mm at one moment of 200 adds just
        // 0.025 mm.
        wrong += most / static_cast<double>(movement.Moments());
        // Read from the right: patient to recorder, the jaw's move there, and back to the patient.
        places.push_back(recorder * *move * back);
    }
    if (wrong > Apart)
        return fail(QObject::tr("The marks of this movement don't belong to those of the recorded bite: %1"));
    return places;
}

std::optional<HingeAxis> FindHingeAxis(const std::vector<xMovement>& movements, const ToothPose& recorder, int system,
                                       const Bite& bite, double far) {
    // Since a way must be longer than zero, a movement that stands still or has fewer than three
    // tracks is never chosen.
    const xMovement* longest = nullptr;
    double length = 0;
    for (const xMovement& one : movements)
        if (const double own = one.tracks.size() < Needed ? 0 : Length(one.tracks.front().points); own > length)
            longest = &one, length = own;
    if (!longest) return std::nullopt;
    const auto& tracks = longest->tracks;
    constexpr std::size_t WithCondyles = 5;
    std::optional<Axis> axis;
    if (system >= 0) {
        const auto side = [&](const xMovementTrack& track) {
            return dot(bite.left, recorder(vec3d(track.points.front())));
        };
        const auto [right, left] = std::ranges::minmax_element(tracks, {}, side);
        axis = Through(*right, *left, recorder);
    } else if (tracks.size() == WithCondyles) {
        axis = Through(tracks[3], tracks[4], recorder);
    } else {
        axis = FindTurn(*longest, recorder, far);
    }
    // Written this way round so that NaN is turned down, too.
    if (!axis || !(ml::length(axis->direction) > 0)) return std::nullopt;

    HingeAxis found{axis->point, normalized(axis->direction), {}, {}, {}};
    if (dot(found.direction, bite.left) < 0) found.direction = -found.direction;
    // What is left of `up` at right angles to the axis. Its length is the sine of the angle
    // between them, so the limit of 0.5 asks for more than 30 degrees.
    const vec3d up = bite.up - found.direction * dot(found.direction, bite.up);
    if (!(ml::length(up) > 0.5)) return std::nullopt;  // the jaw turned, but didn't open
    constexpr double Tilt = M_PI / 6, Below = 10;
    found.fh = {found.point, normalized(up)};
    // Left cross up points ahead, so this normal leans 30 degrees forward and its plane goes down
    // to the front.
    found.ce = {found.point,
                found.fh.normal * std::cos(Tilt) + cross(found.direction, found.fh.normal) * std::sin(Tilt)};
    found.op = {found.point - found.ce.normal * Below, found.ce.normal};
    return found;
}

std::vector<ToothPose> ThinOut(std::span<const ToothPose> places, const ml::box3d& body, double apart) {
    const vec3d& low = body.min;
    const vec3d& high = body.max;
    // No two of these corners share an edge, and they don't lie in one plane, so together they
    // tell both the shift and the turn of a body.
    const vec3d corners[]{low, {high.x, high.y, low.z}, {high.x, low.y, high.z}, {low.x, high.y, high.z}};
    std::set<std::array<long, 12>> known;
    std::vector<ToothPose> kept;
    for (const ToothPose& place : places) {
        std::array<long, 12> cell;
        // In steps of `apart`, which must not be zero: with 0.25 a corner at 60.01 gives 240.04
        // and falls together with one at 60. The first place of each cell is kept.
        for (std::size_t i = 0; i < cell.size(); ++i)
            cell[i] = std::lround(place(corners[i / 3])[static_cast<int>(i % 3)] / apart);
        if (known.insert(cell).second) kept.push_back(place);
    }
    return kept;
}

}  // namespace articulator
