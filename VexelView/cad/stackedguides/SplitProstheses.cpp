/*
 * Separates both prostheses of a design into teeth and base, using an object named "teeth" as the
 * reference surface. FindTeeth supplies that reference, and the meshes are then split in one job
 * that shows its progress. An empty map is a normal result that means there is nothing to split,
 * while an error comes only from the job itself.
 */
#include "VexelView/cad/stackedguides/SplitProstheses.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/envelopes/SplitClosedMeshesByReference.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/reconstructions/stackedguides/Wells.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"

using namespace StackedGuideWorkflow;

// Free objects are searched before the companions, so the free one wins when both have the name.
// The caller gets a new mesh in the label's transformed position.
static xPolyDataPtr FindTeeth(const xReconstruction& workflow) {
    std::vector<const xVisualObject*> known;
    for (const auto& object : FreeObjects::Find()) known.push_back(object.get());
    for (const xVisualObject* const own : workflow.GetCompanions()) known.push_back(own);
    for (const xVisualObject* const object : known) {
        const auto* const label = dynamic_cast<const xMeshLabel*>(object);
        if (!label || label->GetName().compare("teeth", Qt::CaseInsensitive) != 0) continue;
        xPolyDataPtr teeth = MakePolyData();
        label->GetTransformedMesh(teeth.get());
        return teeth;
    }
    return nullptr;
}

Result<std::map<Role, ProsthesisParts>> SplitProstheses(const xReconstruction& workflow,
                                                        const StackedGuideDesign& design) {
    const std::vector<Role> roles{Prosthesis, DirudProsthesis};
    std::vector<xPolyData*> whole;
    for (const Role& role : roles)
        if (xPolyData* const own = design.Mesh(role)) whole.push_back(own);
    std::map<Role, ProsthesisParts> split;
    const xPolyDataPtr teeth = FindTeeth(workflow);
    // Results are matched to roles by position, which holds only while `whole` has no gaps. If
    // just the second prosthesis existed, its parts would come first and be filed under
    // Prosthesis.
    if (!teeth || whole.size() != roles.size()) return split;
    const ml::vec3f down(-LevelsOf(design).Reduction.z);
    const auto offset = static_cast<float>(ReadFloatSetting("VADORA_PLUGIN_PROSTHESIS_SPLIT", "Offset", 0.15));
    auto parts = RunWithProgress(QObject::tr("Export Data"), [&](Job&) {
        return xMeshLibrary::SplitClosedMeshesByReference(whole, teeth.get(), down.data(), offset);
    });
    if (!parts) return tl::unexpected(parts.error());
    // One empty half in either pair discards both prostheses, so callers see two entries or none.
    for (const auto& [own, rest] : *parts)
        if (!own->HasPolys() || !rest->HasPolys()) return split;  // it is something else that has this name
    for (std::size_t i = 0; i < parts->size() && i < roles.size(); ++i)
        split[roles[i]] = {MeshPtr(std::move((*parts)[i].first)), MeshPtr(std::move((*parts)[i].second))};
    return split;
}
