#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"

/// Teeth of the patient's CT, with their roots, by their numbers.
struct ToothDesign : Design {
    QString custom;  ///< names of teeth that have no place in a jaw's chart, a line each; their numbers follow from it

    /// The jaw whose chart the user had before him last.
    enum class Shown : int { Neither, Maxilla, Mandible } shown = Shown::Neither;

    QString PlaceOf(const Part& part) const;
    static void Fields(auto&& field) {
        Design::Fields(field);
        field("CustomTeeth", &ToothDesign::custom);
        field("JawSelection", &ToothDesign::shown);
    }
};

namespace ToothSegmentation {

inline constexpr Role SegmentedTooth{"SegmentedToothId", TCADObjectType{130}, "Segmented Tooth"};

extern const Workflow<ToothDesign> Table;

inline constexpr int FirstCustom = 133;
/// The names of custom teeth by their numbers.
std::map<int, QString> CustomTeeth(const ToothDesign& design);
/// Names one more, or with an empty name takes it away.
Act<ToothDesign> NameCustom(int number, const QString& name);

/// Of both jaws, and custom ones.
std::map<int, MeshPtr> TeethOf(const ToothDesign& design);

/// In place of those that the jaw had.
Act<ToothDesign> TakeJaw(bool upper, const std::map<int, MeshPtr>& teeth);
/// In place of those with the same numbers; null: that one goes.
Act<ToothDesign> TakeTeeth(const std::map<int, MeshPtr>& teeth);
/// The new number of each tooth; 0: it goes.
Act<ToothDesign> Renumber(const std::map<int, int>& numbers);

/// With the teeth that the project has already, if any.
ToothDesign OfProject();
/// Stands in for a step of another workflow, with the teeth that the project has already.
std::unique_ptr<xReconstruction> Open();

void Register();

}  // namespace ToothSegmentation
