#include "VexelView/export/ImplantCoordinates.h"

#include <vtkMatrix4x4.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/files/WriteFile.h"

using namespace views;

namespace {

constexpr double ReferenceHeight = 29.5;  // mm above the frame's origin: where drills are measured from

VolumePoint FromScan(const ScanFrame& scan, double unit, const std::array<double, 3>& mm) {
    double inverse[16], between[4], out[4];
    vtkMatrix4x4::Invert(scan.RegistrationMatrix.data(), inverse);
    double point[4] = {0, 0, 0, 1};
    for (int a = 0; a < 3; ++a) point[a] = (mm[a] - scan.Translation[a]) / unit;
    vtkMatrix4x4::MultiplyPoint(inverse, point, between);
    vtkMatrix4x4::MultiplyPoint(scan.UserMatrix.data(), between, out);
    return {{out[0], out[1], out[2]}};
}

QString Comma(double value) {
    return QString::number(value, 'f', 10).replace('.', ',');
}

std::vector<const TImplant*> PlannedImplants(const TObject3DCollection& items) {
    std::vector<const TImplant*> implants;
    for (const TObject3D* const item : items.AllItems()) {
        const auto* const implant = dynamic_cast<const TImplant*>(item);
        if (implant && implant->GetType() == _IMPLANT_OBJECT && !implant->IsDeleted()) implants.push_back(implant);
    }
    return implants;
}

}  // namespace

int FindPlannedJaw(const TObject3DCollection& items) {
    const TCPRCurve* const curve = FindCurrentCPR(items);
    if (curve && curve->GetMaxilla_0_Mandibla() != 0) return curve->GetMaxilla_0_Mandibla();
    bool upper = false, lower = false;
    for (const TImplant* const implant : PlannedImplants(items)) {
        const int tooth = TTeethUtil::ToFdi(implant->GetToothPosition());
        if (tooth != 0) (tooth < 30 ? upper : lower) = true;
    }
    return upper - lower;
}

Status ExportImplantCoordsToTXT(const TObject3DCollection& items, const TRawData& volume, const ScanFrame& scan,
                                int jaw, const QString& path) {
    const double unit = volume.GetDataSpacing();
    const VolumePoint origin = FromScan(scan, unit, {0, 0, 0});
    const VolumeVector axes[3] = {Unit(FromScan(scan, unit, {1, 0, 0}) - origin),
                                  Unit(FromScan(scan, unit, {0, 1, 0}) - origin),
                                  Unit(FromScan(scan, unit, {0, 0, 1}) - origin)};
    const VolumePoint level = origin + axes[2] * (ReferenceHeight / unit);

    QString text = "[License]\nID=\n[Patient]\nID=" + volume.PatientId + "\nName=" + volume.PatientName +
                   "\nCase=" + volume.StudyName + '\n';
    if (jaw != 0) text += jaw < 0 ? "Type=Mandible\n" : "Type=Maxilla\n";
    const auto line = [&text](const QString& key, double value) { text += key + '=' + Comma(value) + '\n'; };
    for (const TImplant* const implant : PlannedImplants(items)) {
        const VolumePoint top = implant->GetTopOfImplantPoint(), body = implant->GetOrigin();
        const VolumeVector axis = Unit(implant->Pose().Axis);
        // An axis along the reference plane never meets it.
        const double rise = Dot(axis, axes[2]);
        const VolumePoint entry = std::abs(rise) > 1e-6 ? body + axis * (Dot(level - body, axes[2]) / rise) : body;
        text += "[Implant100" + implant->GetToothPosition() + "]\n";
        line("Length", implant->Length());
        line("Diameter", implant->Diameter());
        line("ApicalDiameter", 2.5);
        for (int a = 0; a < 3; ++a)
            line(QStringLiteral("ContactPoint") + QChar("XYZ"[a]), Dot(entry - origin, axes[a]) * unit);
        for (int a = 0; a < 3; ++a) line(QStringLiteral("Direction") + QChar("XYZ"[a]), Dot(axis, axes[a]));
        line("CrestalDistance", Length(top - entry) * unit + implant->Length());
    }
    return WriteFile(path, text.toUtf8());
}
