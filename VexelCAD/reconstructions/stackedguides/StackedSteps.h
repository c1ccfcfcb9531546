#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// A step of the sets, in the order in which they come. Next leads to the following one that the design has; new steps
/// are new rows.
struct StackedStep {
    using Condition = bool (*)(const StackedGuideDesign&);
    /// A question that the ways on ask: each answer is a way of its own.
    struct Answer {
        int choice;
        const char* label;             ///< null: the title of the step to which it leads
        Act<StackedGuideDesign> take;  ///< first of all; also tells which steps follow
        Condition when = nullptr;      ///< null: always
    };
    enum Sets { All, Reduction, Others };

    int number;  ///< as projects know it
    const char* title;
    const char* panel;
    std::set<Role> makes;
    std::map<Role, double> shows;
    std::vector<Act<StackedGuideDesign>> arrive = {}, leave = {};
    Condition when = nullptr;  ///< null: always
    Sets sets = All;
    std::vector<Answer> answers = {};  ///< none: one way
    /// Makes the workflow that stands in for the step.
    std::function<std::unique_ptr<xReconstruction>(const std::vector<StackedGuideDesign>&)> guest = {};
};

namespace StackedSteps {

const std::vector<StackedStep>& All();
/// The table of one kind of sets.
Workflow<StackedGuideDesign> MakeTable(bool isReduction);

}  // namespace StackedSteps
