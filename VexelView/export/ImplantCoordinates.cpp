/*
 * Turns the planned implants into a text file of sections and key=value lines with decimal commas,
 * and works out which jaw they are for. Both public functions take their implants from
 * PlannedImplants. Positions go from volume units to millimetres and on into the scan's frame,
 * where each implant's axis is followed to the plane at ReferenceHeight to find the contact point.
 */
#include "VexelView/export/ImplantCoordinates.h"

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/files/WriteFile.h"

using ml::vec3d;
using views::Unit;

namespace {

constexpr double ReferenceHeight = 29.5;  // mm above the frame's origin: where drills are measured from

QString Comma(double value) {
    return QString::number(value, 'f', 10).replace('.', ',');
}

std::vector<const TImplant*> PlannedImplants(const TObject3DCollection& items) {
    std::vector<const TImplant*> implants;
    for (const TObject3D* const item : items.AllItems()) {
        const auto* const implant = dynamic_cast<const TImplant*>(item);
        // The class alone doesn't decide: the type must be _IMPLANT_OBJECT too. The pointers still
        // belong to the collection.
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
        // Numbers from 11 to 28 count as upper, 31 to 48 as lower; 0 says nothing about the jaw.
        if (tooth != 0) (tooth < 30 ? upper : lower) = true;
    }
    // Teeth in both jaws cancel out to 0, the same answer as for none.
    return upper - lower;
}

Status ExportImplantCoordsToTXT(const TObject3DCollection& items, const TRawData& volume, const ExportFrame& scan,
                                int jaw, const QString& path) {
    QString text = "[License]\nID=\n[Patient]\nID=" + volume.PatientId + "\nName=" + volume.PatientName +
                   "\nCase=" + volume.StudyName + '\n';
    if (jaw != 0) text += jaw < 0 ? "Type=Mandible\n" : "Type=Maxilla\n";
    const auto line = [&text](const QString& key, double value) { text += key + '=' + Comma(value) + '\n'; };
    for (const TImplant* const implant : PlannedImplants(items)) {
        const auto inScan = [&](const VolumePoint& p) { return scan.Point(vec3d(volume.Convert3D_mm(p).v)); };
        const vec3d top = inScan(implant->GetTopOfImplantPoint()), body = inScan(implant->GetOrigin());
        // Of length 1, so that the factor below is in mm. With body.z at 20 and axis.z at 0.5 the
        // factor is 19, and 20 + 19 * 0.5 = 29.5 is the reference height. A negative factor goes
        // back along the axis.
        const vec3d axis = scan.Direction(vec3d(Unit(implant->Pose().Axis).v));
        // An axis along the reference plane never meets it.
        const vec3d entry = std::abs(axis.z) > 1e-6 ? body + axis * ((ReferenceHeight - body.z) / axis.z) : body;
        text += "[Implant100" + implant->GetToothPosition() + "]\n";
        line("Length", implant->Length());
        line("Diameter", implant->Diameter());
        line("ApicalDiameter", 2.5);
        for (int a = 0; a < 3; ++a) line(QStringLiteral("ContactPoint") + QChar("XYZ"[a]), entry[a]);
        for (int a = 0; a < 3; ++a) line(QStringLiteral("Direction") + QChar("XYZ"[a]), axis[a]);
        // The way between contact point and top, plus the implant's length: 6 mm and 10 mm give
        // 16.
        line("CrestalDistance", distance(top, entry) + implant->Length());
    }
    return WriteFile(path, text.toUtf8());
}
