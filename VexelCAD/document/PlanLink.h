#pragma once

#include <QString>

#include "VexelCAD/io/StudyFrame.h"

class xReconstructionBase;
class xVisualObject;

/// What ties a workflow to the plan. It goes with the project.
struct PlanLink {
    studyframe::Matrix transform = studyframe::GetPlan();  ///< how the plan lay when the workflow was begun
    QString sources;                                       ///< what it is made of there, see plan::Sources
    QString agreed;  ///< the same when the user went on with it though it had changed

    bool isTold = false;  ///< its panels tell what changed, so that going on needs no question

    const QString& ToGoOn() const { return agreed.isEmpty() ? sources : agreed; }

    static PlanLink& Of(const xReconstructionBase& workflow);
    /// Of the workflow that has made the object. Free ones lie as the plan does now.
    static const studyframe::Matrix& TransformOf(const xVisualObject& object);
};
