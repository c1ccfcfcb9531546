#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/tools/review/FinishedBody.h"

class QWidget;

/// With its tooth.
QString DescribeFinding(const Finding& finding);

/// An abutment or what else has no inside to be measured, for one tooth. A copy, since tools still work on the mesh.
/// `up`: the way off it.
FinishedBody TakeBody(int tooth, const ml::vec3f& up, xPolyData& mesh, const FinishedBody::Mesh& antagonist);

/// Looks through finished bodies before they leave the program. Where something is wrong it is named, and the user
/// decides. `known`: what needs no measuring.
bool MayExport(const std::vector<FinishedBody>& bodies, std::vector<Finding> known, QWidget* parent);
