/*
 * Splits merged crowns at a traced line and leads the undersides of their abutments up to it.
 * Trace keeps the part above the line as the mesh Above, and whether that mesh exists is the only
 * sign that a crown is split. LeadOut reads the line back from its border, and Need looks for it
 * on the teeth that TeethOf picks.
 */
#include "VexelCAD/reconstructions/waxups/EmergenceMargins.h"

#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/waxups/GumProfile.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"

using namespace CrownWorkflow;

std::vector<int> EmergenceMargins::TeethOf(const Design& design) {
    std::vector<int> teeth;
    const auto& own = static_cast<const WaxupBridgeDesign&>(design);
    // A tooth with a gum profile is left out, since its abutment already has a shape to follow
    // through the gum.
    for (const auto& [tooth, plan] : own.channels)
        if (own.TakesAbutment(tooth) && design.Mesh(Merged, tooth) && !design.Mesh(GumSteps::Profile, tooth))
            teeth.push_back(tooth);
    return teeth;
}

bool EmergenceMargins::IsFor(const xReconstruction& workflow, int tooth) {
    return std::ranges::any_of(workflow.Take(),
                               [&](const auto& design) { return std::ranges::count(TeethOf(*design), tooth) > 0; });
}

Result<xPolyDataPtr> EmergenceMargins::LeadOut(const CrownDesign& design, int tooth, xPolyData* inside, Job& job) {
    xPolyData* const above = design.Mesh(Above, tooth);
    // Null is no failure here; callers have to check for both.
    if (!above) return xPolyDataPtr();
    const ml::vec3f direction = design.DirectionOf(tooth);
    const auto profile =
        waxups::TakeCrownProfile(crowns::BorderOf(above), design.Mesh(Merged, tooth), inside, direction);
    if (!profile) return tl::unexpected(profile.error());
    return waxups::LeadToGum(*profile, inside, direction, job);
}

Act<CrownDesign> EmergenceMargins::Trace(const xMarginLine& line) {
    return [=](CrownDesign& design, Job& job) -> Status {
        xPolyData* const crown = design.Mesh(Merged, line.tooth);
        if (!crown) return {};  // it's of the other jaw
        // Goes before anything else can return, so that neither an undefined line nor a failed cut
        // leaves the part from an earlier line behind.
        design.meshes.erase({Above, line.tooth});
        if (!line.IsDefined()) return {};
        xMarginLine own = line;
        // The split has to follow the same direction as LeadOut, whatever direction the line came
        // with.
        own.direction = design.DirectionOf(line.tooth);
        auto above = ExtractMarginMesh(crown, own, job);
        if (!above) return OfTooth(line.tooth, above.error());
        design.Set(Above, line.tooth, std::move(*above));
        // A trial whose mesh is dropped: a line to which no underside can be led is reported while
        // the user traces it, not when the abutment is made.
        const auto led = LeadOut(design, line.tooth, design.Mesh(Bottom, line.tooth), job);
        return led ? Status() : OfTooth(line.tooth, led.error());
    };
}

Status EmergenceMargins::Need(CrownDesign& design, Job&) {
    for (const int tooth : TeethOf(design))
        if (!design.Mesh(Above, tooth))
            return OfTooth(tooth, {Failure::Kind::BadInput,
                                   QObject::tr("Emergence margins have to be defined first.").toStdString()});
    return {};
}
