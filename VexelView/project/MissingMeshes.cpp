/*
 * Looks for implants and pins without a mesh, gives them the one that the library has, and gathers
 * sentences for the user where it has none. Other items are passed over, and so are those that
 * already have their mesh.
 */
#include "VexelView/project/MissingMeshes.h"

#include <QCoreApplication>

#include "VexelView/items/TImplant.h"
#include "VexelView/library/PlanRecords.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "stllib/manager/STLLibraryManager.h"

QStringList FindMissingMeshes(const TObject3DCollection& items) {
    QStringList missing;
    const auto lacks = [&](const TObject3D& item, const std::string& maker, const std::string& model) {
        missing << QCoreApplication::translate("Project", "%1: the library has no %2. A plain body is shown instead.")
                       .arg(item.GetName(), QString::fromStdString(maker + ' ' + model).simplified());
    };
    for (TObject3D* const item : items.AllItems()) {
        auto* const implant = dynamic_cast<TImplant*>(item);
        auto* const pin = dynamic_cast<TPin*>(item);
        if (implant) {
            const TImplantInfo& info = implant->GetImplantInfo();
            if (info.mesh) continue;
            // One that has sizes alone is a plain body by itself.
            const bool sized = info.diameter > 0 && info.length > 0;
            if (info.fileName.empty() && sized) continue;
            if (ItemMeshPtr mesh = library::plannedMesh(assetLibrary(), info)) {
                implant->SetMesh(std::move(mesh));
                continue;
            }
            // One implant can earn both sentences: it names a file that the library lacks, and its
            // diameter or length isn't above 0 either.
            if (!info.fileName.empty()) lacks(*implant, info.manufacturerName, info.modelName);
            if (!sized)
                missing << QCoreApplication::translate(
                               "Project", "%1: its size isn't known. The body that is shown only marks its place.")
                               .arg(implant->GetName());
        } else if (pin) {
            // A copy, which gets the mesh and is then set as a whole; the pin stays untouched when
            // the library has none.
            TPinInfo info = pin->GetPinInfo();
            if (info.mesh || info.stlFile.empty()) continue;
            // The library is asked with the record of an implant, so the pin's `fileName` is
            // handed over as its `guid`.
            TImplantInfo part;
            part.guid = info.fileName;
            info.mesh = library::plannedMesh(assetLibrary(), part);
            info.mesh ? pin->SetPinInfo(info) : lacks(*pin, info.manufacturer, info.model);
        }
    }
    return missing;
}
