#pragma once

class TMainForm;
class xDocument;

/// What is planned, as objects of the CAD project. The imports tell when there is nothing to take.
namespace PlanImport {

bool HasTeeth(const TMainForm& form);
/// The plan's teeth as a waxup of each jaw.
void TeethAsWaxup(TMainForm& form, xDocument& document);
/// Implants with their abutments, once.
void Implants(TMainForm& form, xDocument& document);

}  // namespace PlanImport
