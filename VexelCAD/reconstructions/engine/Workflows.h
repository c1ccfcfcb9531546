#pragma once

#include "VexelCAD/catalogues/TProductionCenterMaterial.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"

struct StackedPlan;

/// What a new workflow begins with, as the user chose it.
struct WorkflowCase {
    QString name;
    std::map<int, Tooth> teeth;
    MeshPtr lowerJaw, upperJaw;                 ///< scans, where they lie in the patient; null when none was chosen
    MeshPtr prosthesis = {};                    ///< to make something of
    bool isUpper = false;                       ///< where no scan tells the jaw
    TProductionCenterMaterial production = {};  ///< for designs that have a material
    std::optional<TMilledBottomParams> preSet = {};  ///< for the insides of crowns, in place of the usual values
    std::map<int, ml::vec3f> markers = {};           ///< where the plan marks teeth, by their numbers
    std::map<int, MeshPtr> standing = {};            ///< teeth that the plan has
    MeshPtr lowerMarkers = {}, upperMarkers = {};    ///< scans of the same jaws with scan bodies on the implants
    ToothImplants implants = {};                     ///< of the plan, with their abutments
    std::optional<int> setup = {};     ///< the workflow whose arranged teeth are offered; without it the last one
    std::vector<int> companions = {};  ///< objects of the project that are to be seen, too
    std::shared_ptr<const StackedPlan> stackedPlan = {};  ///< pins and implants, for guides that stack
    MeshPtr upperProsthesis = {};                         ///< the upper jaw's, where each jaw may have one of its own
    bool lowerHasBar = false, upperHasBar = false;  ///< the jaw's scan shows a finished bar, over which it is made
};

/// A workflow that the program knows.
struct WorkflowEntry {
    const WorkflowTable* table;
    /// The first design, or one for each jaw; or what the case lacks.
    std::function<Result<WorkflowTable::Designs>(const WorkflowCase&)> begin;
    const char* design;       ///< among which it is offered: the name of its picture
    const char* description;  ///< in rich text, untranslated
    std::function<std::unique_ptr<xReconstruction>(const WorkflowTable&)> make;
};

/// The workflows that were registered, in that order. Projects can hold them, and "Add" offers them.
namespace Workflows {

void Register(WorkflowEntry entry);
const std::vector<WorkflowEntry>& GetAll();

template <class D>
void Register(const Workflow<D>& table, const char* design, const char* description,
              std::function<Result<std::vector<D>>(const WorkflowCase&)> begin) {
    Register({&table,
              [begin](const WorkflowCase& material) {
                  return begin(material).map([](const std::vector<D>& own) {
                      WorkflowTable::Designs designs;
                      for (const D& d : own) designs.push_back(std::make_shared<D>(d));
                      return designs;
                  });
              },
              design, description, [](const WorkflowTable& t) { return std::make_unique<Reconstruction<D>>(t); }});
}

/// The name, or the first of "name 1", "name 2" and so on that no other workflow bears.
QString GetUnusedName(const QString& name);

/// Puts a new one into the document, selected and at its first step; or tells what is missing. `undo`: the user can
/// take it back until he leaves that step.
Result<xReconstruction*> Add(const WorkflowEntry& entry, const WorkflowCase& material, bool undo = false);

}  // namespace Workflows
