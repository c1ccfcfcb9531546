/*
 * Collects from the open plan what the report needs, as texts, numbers and finished pictures.
 * ReadPlan refreshes the collision states, takes the implants and pins in report order, and has
 * one of the two Describe functions turn each into a data record. The panorama and the views of
 * the whole plan come last. Progress is reported between these steps, and a false answer drops
 * what was gathered so far.
 */
#include "VexelView/report/ReportPlan.h"

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/measure/TDensitySectors.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

using Density = TImplantReportImplantData::Density;

static QString Text(const std::string& text) {
    // Trims the ends and collapses inner white space, so a name made of blanks becomes empty and
    // counts as missing in the checks below.
    return QString::fromStdString(text).simplified();
}

static QString SizeText(double diameter, double length) {
    return QObject::tr("\u00d8 %1 x %2 mm").arg(diameter, 0, 'f', 2).arg(length, 0, 'f', 2);
}

// Samples the bone along the implant's axis, centred halfway between its two ends. Inside, the
// sampled layer is one radius thick and starts at the axis; otherwise it starts at the implant's
// surface and keeps the default thickness of TDensitySectors.
static Density Measure(const TRawData& volume, const TImplant& implant, bool inside) {
    VolumePoint bottom, top;
    implant.GetRotatePoints(bottom, top, false);
    const VolumeVector way = top - bottom;
    const double radius = volume.ConvertScalar_mm_3D({implant.Diameter() / 2}).units;
    TDensitySectors sectors(volume);
    if (inside) sectors.SetThickness(radius);
    sectors.InitArray(ReadIntegerSetting("BoneDensity", "sectorSizeZ", 20),
                      ReadIntegerSetting("BoneDensity", "sectorSizeR", 5),
                      ReadIntegerSetting("BoneDensity", "sectorSizeA", 36));
    sectors.Set3DPosition(bottom + way * 0.5, views::Unit(way), implant.Pose().Up, views::Length(way),
                          inside ? 0 : radius);
    Density density;
    // The call returns the profile and fills in the mean through its argument.
    density.Profile = sectors.GetBoneDensityFunction(density.Mean);
    density.Deviation = sectors.GetBoneDensityStatistic().Deviation;
    return density;
}

static TImplantReportImplantData Describe(const TMainForm& form, const TImplant& implant, const TCPRCurve& curve) {
    const TRawData& volume = *form.Volume();
    const TImplantInfo& info = implant.GetImplantInfo();
    const TAbutmentInfo abutment = implant.GetAbutmentInfo();
    const TSleeveInfo& sleeve = implant.SleeveInfo();
    TImplantReportImplantData data;
    data.number = PositionOf(implant);
    data.otherNumber = OtherNumber(data.number);
    data.manufacturer = Text(info.manufacturerName);
    data.model = Text(info.modelName).remove("generic ", Qt::CaseInsensitive);
    data.size = SizeText(implant.Diameter(), implant.Length());
    data.sellingCode = Text(info.sellingCode);
    data.abutmentModel = Text(abutment.modelName).remove("generic ", Qt::CaseInsensitive);
    data.abutmentName = Text(abutment.name);
    data.abutmentSellingCode = Text(abutment.sellingCode);
    data.sleeve = Text(sleeve.name);
    // Without a sleeve the height stays empty, so that no measure is given for a part that isn't
    // there.
    if (!data.sleeve.isEmpty())
        data.sleeveTopHeight = QObject::tr("%1 mm").arg(double(sleeve.distanceFromImplant + sleeve.lSleeve), 0, 'f', 2);
    data.note = implant.GetNote().trimmed();
    data.collisionStatus = implant.GetCollisionType();
    constexpr double farthest = 15;
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        const auto* const nerve = dynamic_cast<const TNerve*>(item);
        if (!nerve || nerve->IsDeleted() || !nerve->GetPolyObject()) continue;
        const double distance = implant.DistanceToCanal(*nerve);
        // Until a canal is found, the limit of 15 mm stands in for the best distance. With canals
        // at 18, 6 and 9 mm, the first is passed over, 6 is stored and 9 is no longer nearer. If
        // none is below 15, the value stays empty.
        if (distance < data.nerveDistance.value_or(farthest)) data.nerveDistance = distance;
    }
    data.outside = Measure(volume, implant, false);
    data.inside = Measure(volume, implant, true);
    VolumePoint bottom, top;
    implant.GetRotatePoints(bottom, top, false);
    // Uses the same end points as Measure, so that this length fits the density profiles.
    data.length = volume.ConvertScalar3D_mm({views::Length(top - bottom)}).mm;

    const ImplantPlanes planes = PlanesOf(implant, curve);
    const QSizeF size(28, 36);
    // The sign makes the first picture the mesial one on both sides of the jaw. With mesial on the
    // left, the three offsets along the tangent are -1, 0 and 1 mm; otherwise they are 1, 0 and
    // -1.
    const double step = volume.ConvertScalar_mm_3D({planes.MesialLeft ? 1. : -1.}).units;
    for (int i = 0; i < 3; ++i) {
        ViewPlane plane = planes.Across;
        plane.Origin = plane.Origin + planes.Along.Tangent * (step * (i - 1));
        data.crossSections[i] = CutPicture(form, plane, size);
        // The sign of the axis's z component picks the word for the tongue's side: positive gives
        // Lingual, zero or negative gives Palatal.
        data.crossSections[i].Left = implant.Pose().Axis.v[2] > 0 ? QObject::tr("Lingual") : QObject::tr("Palatal");
        data.crossSections[i].Right = QObject::tr("Buccal");
    }
    data.tangentView = CutPicture(form, planes.Along, size);
    data.tangentView.Left = planes.MesialLeft ? QObject::tr("Mesial") : QObject::tr("Distal");
    data.tangentView.Right = planes.MesialLeft ? QObject::tr("Distal") : QObject::tr("Mesial");
    data.axialView = CutPicture(form, planes.Level, {26, 26});
    data.axialView.Left = data.tangentView.Left;
    data.axialView.Right = data.tangentView.Right;
    return data;
}

static TImplantReportPinData Describe(const TMainForm& form, const TPin& pin) {
    const TPinInfo& info = pin.GetPinInfo();
    TImplantReportPinData data;
    data.number = pin.GetName();
    data.manufacturer = Text(info.manufacturer);
    data.model = Text(info.model);
    double diameter = info.diameter, length = info.length;
    // If either measure is missing, both are sought in the pin's name. Should that fail too, the
    // size stays empty instead of showing zeros.
    if (diameter <= 0 || length <= 0) getDiameterAndLength(info.name, diameter, length);
    if (diameter > 0 && length > 0) data.size = SizeText(diameter, length);
    data.sleeve = pin.getSleeveName();
    const VolumeVector axis = pin.Pose().Axis;
    const VolumeVector side = views::Unit(views::Cross({{0, 0, 1}}, axis));
    // A pin parallel to z has no cross product to give the picture a horizontal direction, so its
    // cross-section stays empty.
    if (views::Length(side) > 0) {
        const VolumeVector down = views::Unit(views::Cross(axis, side));
        // The vector is flipped where needed so that its z component isn't positive, which keeps
        // the picture upright whichever way the pin points.
        data.crossSection = CutPicture(form, {pin.GetOrigin(), side, down.v[2] > 0 ? -down : down, axis}, {36, 36});
    }
    data.axialView = CutPicture(form, ViewPlane::Standard(TImageType::Axial, pin.GetOrigin()), {36, 36});
    return data;
}

std::optional<ReportPlan> ReadPlan(TMainForm& form, const ReportProgress& progress) {
    const TCPRCurve& curve = *FindCurrentCPR(*form.Item3DCollection);
    // Describe reads each implant's collision type, so the check has to run before the loops
    // below.
    if (auto* const items = dynamic_cast<TItem3DCollection*>(form.Item3DCollection.get()))
        items->CheckForImplantCollisions(nullptr, false, TItem3DCollection::Check::Silent);
    const std::vector<TImplant*> implants = ImplantsOf(form);
    const std::vector<TPin*> pins = PinsOf(form);
    ReportPlan plan;
    for (const TImplant* const implant : implants) {
        // Implants take the first 60 percent: with four of them the calls report 0, 15, 30 and 45.
        // The division is reached only when there is at least one implant.
        if (!progress(int(60 * plan.implants.size() / implants.size()))) return {};
        plan.implants.push_back(Describe(form, *implant, curve));
    }
    for (const TPin* const pin : pins) {
        if (!progress(60)) return {};
        plan.pins.push_back(Describe(form, *pin));
    }
    plan.panorama = PanoramaPicture(form, curve);
    if (!progress(65)) return {};
    // Gets the same ordered list that plan.implants was built from, so that results given per
    // implant can be matched by index.
    plan.views = ViewsOfPlan(form, implants, curve.GetMaxilla_0_Mandibla());
    if (!progress(90)) return {};
    return plan;
}
