#pragma once

#include <array>

#include "VexelCAD/library/mesh/xPolyData.h"

/// The planner can turn the images, and the plan with them. What was designed before stays where it was, and the module
/// shows images and plan as they lay then. In files all of it lies as the CT does on the disk.
namespace studyframe {

using Matrix = std::array<double, 16>;  ///< row by row
constexpr Matrix Identity{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

/// How the plan was turned since the study was read, where the images have places of its files now, and how the plan
/// lay when the designs were begun that the module shows.
void Set(const Matrix& plan, const Matrix& study, const Matrix& begun);
/// As the module shows the plan.
const Matrix& GetPlan();
/// From where the plan lies now to where the module shows it.
Matrix FromPlan();
/// From what was begun when the plan lay so to where it lies now.
Matrix ToPlan(const Matrix& begun);

/// While it lives, files get what was begun then. Without one they get what belongs to the plan as it is.
class Writing {
public:
    explicit Writing(const Matrix& begun);
    ~Writing();
    Writing(const Writing&) = delete;
    Writing& operator=(const Writing&) = delete;

private:
    const Matrix m_before;
};
const Matrix& ToFile();
ml::vec3d MovePlace(const ml::vec3d& place, const Matrix& by);
ml::vec3d MoveDirection(const ml::vec3d& direction, const Matrix& by);
ml::vec3f PlaceInFile(const ml::vec3f& place);
ml::vec3f DirectionInFile(const ml::vec3f& direction);

void Move(xPolyData& mesh, const Matrix& by);
/// The mesh itself when the matrix leaves it where it is.
std::shared_ptr<xPolyData> Moved(const std::shared_ptr<xPolyData>& mesh, const Matrix& by);

}  // namespace studyframe
