#pragma once

#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"

/// Tries a smile out before anything is prepared: teeth are laid out over those of the scan, joined and modelled. They
/// become a thin body that is put over the patient's own teeth, or part of a printable model of the jaw. It goes the
/// steps of a digital waxup. With photographs of the patient it begins with the design of his smile.
namespace MockupWorkflow {

using namespace DigitalWaxup;

/// What lifts off the teeth.
inline constexpr Role Overlay{"DigitalWaxupId", TCADObjectType::Crown, "Mock-up"};

/// Before the others, for those who have photographs (SmileDesign.h).
inline constexpr int Smile = 20;

extern const Workflow<SetupDesign> Table;
/// With teeth that stand already, as a guest: they are joined and modelled, and lift off the patient's own.
const WorkflowTable& OfStanding();
/// `standing`: the new teeth of all hosts.
std::unique_ptr<xReconstruction> OpenOfStanding(const WorkflowTable::Designs& hosts,
                                                const std::map<int, MeshPtr>& standing);

/// What the program of a milling partner reads beside the mesh of the mock-up, as XML: its teeth, and where it ends on
/// the patient's own.
QByteArray MakeInfo(const SetupDesign& design, const QString& meshFile);

void Register();

}  // namespace MockupWorkflow
