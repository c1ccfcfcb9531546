/*
 * Hands the surfaces that a workflow made to the plan, and finds them there again by type and a
 * number derived from the workflow. `ToPlan` first gathers all surfaces with their names and
 * teeth, and changes the plan's items only when that has worked. Then it deletes what the same
 * workflow gave before, hides surfaces that a new one largely repeats, and adds the new ones under
 * the type and number that `FindGiven` looks for next time.
 */
#include "VexelView/cad/workflows/ToPlan.h"

#include <QTimer>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/models/PlanModel.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/xError.h"

namespace {

/// Whether most of the surface also belongs to the made one: shown together they would flicker.
bool IsPartOf(xPolyData& surface, xPolyData& made) {
    const auto points = surface.Points();
    constexpr std::size_t samples = 20;
    std::size_t shared = 0;
    // Takes 20 points spread evenly by index: of 1000 points these are 0, 50, 100 and so on to
    // 950. Below 20 points some are taken more than once. At least 11 must have a vertex of the
    // made surface within 0.05; an empty surface has none and is no part.
    for (std::size_t i = 0; i < samples && !points.empty(); ++i) {
        const ml::vec3f& p = points[i * points.size() / samples];
        const auto near = [&](const ml::vec3f& q) { return ml::length(p - q) < 0.05f; };
        shared += std::ranges::any_of(made.Points(), near);
    }
    return shared > samples / 2;
}

}  // namespace

int PlanNumber(const xReconstruction& workflow) {
    // Shifting a 64-bit hash by 33 leaves 31 bits, which fit an int. A hash of 0 falls back to the
    // id.
    return workflow.GetHash() ? static_cast<int>(workflow.GetHash() >> 33) : workflow.GetId();
}

QList<TObject3D*> FindGiven(const xReconstruction& workflow, const TMainForm& form, int type) {
    return form.Item3DCollection->FindCADItems(type, PlanNumber(workflow));
}

MeshPtr InPlan(const xReconstruction& workflow, const MeshPtr& mesh) {
    return studyframe::Moved(mesh, studyframe::ToPlan(PlanLink::Of(workflow).transform));
}

void ToPlan(const xReconstruction& workflow, TMainForm& form, const std::vector<std::pair<Role, QString>>& what,
            const QString& done, bool tellsJaw) {
    xDocument::GetInputMode()->ResetTools(false);  // some hand over their work when they end
    // Taken only after the tools have ended, or the work they hand over would be missed.
    const auto designs = workflow.Take();
    struct Surface {
        MeshPtr mesh;
        QString name;
        QString tooth;      ///< as the user calls it; empty: of the jaw
        QStringList teeth;  ///< of its jaw
        QString jaw;
    };
    std::vector<Surface> surfaces;
    const auto& place = workflow.GetTable().kind->place;
    // Part number 0 stands for the whole jaw and gets no tooth name. For others the table's own
    // wording goes before the plain tooth text.
    const auto nameOf = [&](const Part& part, const Design& design) {
        return !part.second ? QString() : place ? place(design, part) : ToothText(part.second);
    };
    const bool takesPieces = workflow.GetTable().steps.size() == 1;  // later steps leave the pieces behind
    for (const auto& [role, name] : what) {
        for (const auto& design : designs) {
            QStringList teeth;
            for (const auto& [tooth, kind] : design->teeth) teeth << ToothText(tooth);
            const QString jaw = design->jaw == xDocument::Maxilla ? QObject::tr("Upper") : QObject::tr("Lower");
            for (const auto& [part, mesh] : design->meshes)
                if (part.first == role && mesh && mesh->HasPointsPolys())
                    surfaces.push_back({InPlan(workflow, mesh), name, nameOf(part, *design), teeth, jaw});
        }
        for (const xMeshLabel* const piece : workflow.GetChildObjects(role))
            if (takesPieces)
                surfaces.push_back({InPlan(workflow, PatientMesh(*piece)), piece->GetDisplayText(), {}, {}, {}});
        // Checked after each role, but only the first can fail here: once it gave a surface the
        // list stays filled, so later roles may add nothing.
        if (surfaces.empty())
            return (void)xError::ShowError(QObject::tr("There is no scan of the jaw any more."), workflow.GetName());
    }

    constexpr int type = static_cast<int>(Roles::Model.type);
    for (TObject3D* const before : FindGiven(workflow, form, type)) form.Item3DCollection->DeleteItem(before);
    // Collected after the deletion, so it holds none of the deleted items, and before the new
    // surfaces are added, so these cannot hide one another.
    const auto others = planmesh::All(form);
    for (const auto& [mesh, name, tooth, teeth, jaw] : surfaces) {
        for (TSurface* const other : others)
            if (const xPolyDataPtr surface = planmesh::InPatient(*other, *form.Volume());
                surface && IsPartOf(*surface, *mesh))
                form.SetItemVisibility(other, false);
        // The tooth goes first, then the free name for a "Model", then the jaw if wanted. An empty
        // text leaves the display text untouched.
        const QString text = !tooth.isEmpty()  ? name + ' ' + tooth
                             : name == "Model" ? planmodel::FindFreeName(form, teeth)
                             : tellsJaw        ? name + ' ' + jaw
                                               : QString();
        planmesh::Add(form, *mesh, name, planmesh::ColorOf(name), [&, &name = name](TSurface& given) {
            given.SetCADItem(type, PlanNumber(workflow), false);
            given.Record.Sources = PlanLink::Of(workflow).sources;
            if (!text.isEmpty() && text != name) given.SetDisplayText(text);
        });
    }
    form.OnChangeItemCount();
    form.ShowInfo(done);
}

bool AskToSaveSegmentation(TMainForm& form) {
    const int answer =
        xError::ShowError(QObject::tr("Do you want to save the changes before exiting the segmentation module?"),
                          QObject::tr("Save Segmentation Project?"), true, &form, true);
    // Saving waits for the event loop, so the caller can first put the teeth into the plan.
    if (answer == 0) QTimer::singleShot(0, &form, [&form] { form.SaveProjectFile(); });
    return answer == 0 || answer == 1;
}
