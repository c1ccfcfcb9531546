#include "VexelCAD/reconstructions/steps/Implants.h"

#include <QObject>
#include <QStringList>

#include "VexelCAD/library/mesh/TransformPoints.h"

Status ScanBodies::NeedImplants(Design& design, Job&) {
    QStringList missing;
    for (const auto& [number, tooth] : design.teeth)
        if (tooth.type != Tooth::Type::Pontic && !design.implants.Registered(number))
            missing << QString::number(number);
    if (missing.isEmpty()) return {};
    return Fail(
        Failure::Kind::BadInput,
        QObject::tr("The implants of these teeth haven't been found yet: %1").arg(missing.join(", ")).toStdString());
}

MeshPtr ScanBodies::Placed(const xMarkerRegistration& registration, ImplantPart part) {
    if (!registration.IsRegistered() || !registration.implant->Mesh(part)) return nullptr;
    MeshPtr placed(MakePolyData());
    placed->DeepCopy(registration.implant->Mesh(part).get());
    xMeshLibrary::TransformPoints(placed->GetPoints(), registration.transform->Matrix().data(), false);
    placed->PointsModified();
    placed->ComputeNormals(false);
    return placed;
}
