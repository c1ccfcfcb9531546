/*
 * Gathers the plan's texts, numbers and pictures in one document under keys such as IMPLANT_0::
 * and PIN_0::. CreateImplantReport first writes the rows with their sections and density graphs,
 * then the panorama, and then uses one PlanCamera for the 3D pictures, hiding implants or pins
 * that would disturb a view. Pixel positions are read from the camera straight after the picture
 * they belong to. Progress is asked before the steps, and a refusal gives up the whole document.
 */
#include "VexelView/report/ReportDocument.h"

#include <algorithm>
#include <future>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/JawOfImplant.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/measure/TDensitySectors.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/report/PlanCamera.h"
#include "VexelView/report/PlanPictures.h"
#include "VexelView/report/ShownPlan.h"
#include "VexelView/report/TImplantReportAdvanced.h"
#include "VexelView/views/ViewLetters.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

namespace {

using Document = xVarororAzerudiDocument;
using Dimensions = TImplantReportAdvanced::Dimensions;

void Set(Document& document, const QString& key, const std::string& text) {
    document.SetData(key, QString::fromStdString(text));
}
void Set(Document& document, const QString& key, const QImage& image) {
    // A null image leaves its key unset.
    if (!image.isNull()) document.SetImage(key, &image);
}
// The document takes vectors, so a pixel is stored with three components and z 0.
void Set(Document& document, const QString& key, const QPointF& pixel) {
    const double at[3] = {pixel.x(), pixel.y(), 0};
    document.SetVector(key, at, 3);
}

QString SizeText(double diameter, double length) {
    // 4.1 and 10 become "phi 4.10 x 10.00 mm". CreatePinReport replaces the "phi", so keep the two
    // in step.
    return QStringLiteral("phi %1 x %2 mm").arg(diameter, 0, 'f', 2).arg(length, 0, 'f', 2);
}

/// Catalogue names join manufacturer and model.
QString SleeveText(const TPin& pin) {
    const QString name = pin.getSleeveName().replace("__", "/");
    // The warning goes on a second line of the same value.
    return pin.LacksSleeveSizes() ? name + '\n' + QObject::tr("Sleeve Parameters are not set!") : name;
}

// Shared by implants and pins; the flags are stored as 0 or 1.
void AddConflicts(const TPin& pin, Document& document, const QString& prefix) {
    document.SetData(prefix + "COLLISION_STATUS", pin.GetCollisionType());
    document.SetData(prefix + "NERVE_CHECKED", int(pin.IsNerveChecked()));
    document.SetData(prefix + "NERVE_PROPOSED", int(pin.GetKnownCanal() == KnownCanal::Proposed));
}

// Makes two density graphs around the implant's axis. The outer one starts at the implant's radius
// with the default thickness, the inner one starts at 0 and is as thick as the radius, so it
// covers the implant's own body.
void AddDensity(const TMainForm& form, const TImplant& implant, QSizeF size, Document& document,
                const QString& prefix) {
    const TRawData& volume = *form.Volume();
    VolumePoint bottom, top;
    implant.GetRotatePoints(bottom, top, false);
    const VolumeVector way = top - bottom;
    // The diameter is in millimetres, while the points and lengths handed to the sectors are in
    // units of the volume.
    const double radius = volume.ConvertScalar_mm_3D({implant.Diameter() / 2}).units;
    for (const bool inside : {false, true}) {
        TDensitySectors sectors(volume);
        if (inside) sectors.SetThickness(radius);
        // Read for each graph, so changed settings count from the next report on.
        sectors.InitArray(ReadIntegerSetting("BoneDensity", "sectorSizeZ", 20),
                          ReadIntegerSetting("BoneDensity", "sectorSizeR", 5),
                          ReadIntegerSetting("BoneDensity", "sectorSizeA", 36));
        // Centred halfway between the two end points, with their distance as length.
        sectors.Set3DPosition(bottom + way * 0.5, views::Unit(way), implant.Pose().Up, views::Length(way),
                              inside ? 0 : radius);
        Set(document, prefix + (inside ? "DENSITY_GRAPH_INSIDE" : "DENSITY_GRAPH_OUTSIDE"),
            sectors.GetDensityGraph(int(size.width()), int(size.height())));
    }
}

// Writes three sections across the implant, 1 mm apart along the arch, and one along it. The cuts
// are computed in parallel, but only the calling thread writes to the document.
void AddSections(const TMainForm& form, const TImplant& implant, const TCPRCurve& curve, QSizeF pixels,
                 Document& document, const QString& prefix) {
    const ImplantPlanes planes = PlanesOf(implant, curve);
    // The height follows the shape of the target, so the cut fills it without margins: 300 by 600
    // pixels show 28 by 56 mm.
    const QSizeF mm(28, 28 * pixels.height() / pixels.width());
    // The sign turns with MesialLeft, so that the numbers 0 to 2 run the same way between mesial
    // and distal for each implant.
    const double step = form.Volume()->ConvertScalar_mm_3D({planes.MesialLeft ? 1. : -1.}).units;
    const auto draw = [&form, mm, pixels](const ViewPlane& plane, const QString& left, const QString& right) {
        // The plane and words are captured by value because the caller's loop variables are gone
        // before the task ends. Only the form is a reference; it outlives the tasks, as a future
        // from std::async waits for its task when destroyed.
        return std::async(std::launch::async, [&form, plane, mm, pixels, left, right] {
            ReportPicture picture = CutPicture(form, plane, mm);
            picture.Left = left;
            picture.Right = right;
            return Drawn(picture, pixels);
        });
    };
    const QString inside = StandsInUpperJaw(implant) ? QObject::tr("Palatal") : QObject::tr("Lingual"),
                  outside = QObject::tr("Buccal");
    const QString sides[] = {QObject::tr("Distal"), QObject::tr("Mesial")};
    std::vector<std::future<QImage>> sections;
    for (int i = -1; i <= 1; ++i) {
        ViewPlane plane = planes.Across;
        plane.Origin = plane.Origin + planes.Along.Tangent * (step * i);
        const QString letters = ViewLetters(plane, TImageType::CrossSection, form);
        // Entries 2 and 3 of the letters serve as left and right. A letter other than B or L gives
        // an empty word, and that side stays without one.
        const auto word = [&](int side) {
            return letters[side] == 'B' ? outside : letters[side] == 'L' ? inside : QString();
        };
        sections.push_back(draw(plane, word(2), word(3)));
    }
    // The three sections are already running while this one is waited for. MesialLeft picks from
    // `sides` as an index: true puts "Mesial" on the left.
    Set(document, prefix + "TANGENT_VIEW",
        draw(planes.Along, sides[planes.MesialLeft], sides[!planes.MesialLeft]).get());
    for (int i = 0; i < 3; ++i)
        Set(document, prefix + QStringLiteral("CROSS_SECTION_%1").arg(i), sections[std::size_t(i)].get());
}

// Fills the row of one implant, with its sections and density graphs. The prefix must end in "::",
// as keys are simply appended to it.
void CreateDenistyReport(const TMainForm& form, const TImplant& implant, const TCPRCurve& curve, const Dimensions& room,
                         Document& document, const QString& prefix) {
    const TImplantInfo& info = implant.GetImplantInfo();
    const TAbutmentInfo abutment = implant.GetAbutmentInfo();
    const TSleeveInfo& sleeve = implant.SleeveInfo();
    // No mesh means that there is no catalogue body.
    const bool custom = !info.mesh;
    document.SetData(prefix + "NUMBER", PositionOf(implant));
    document.SetData(prefix + "NAME", implant.GetName());
    Set(document, prefix + "MANUFACTURER", info.manufacturerName);
    Set(document, prefix + "IMPLANT_SELLING_CODE", info.sellingCode);
    Set(document, prefix + "MODEL", info.modelName.empty() ? "-" : info.modelName);
    // The catalogue's name for the size is used only for an implant with a mesh; otherwise the
    // size comes from the measures.
    if (custom || info.entryName.empty())
        document.SetData(prefix + "SIZE", SizeText(implant.Diameter(), implant.Length()));
    else
        Set(document, prefix + "SIZE", info.entryName);
    // Narrower than `custom`: an implant without mesh that names a manufacturer is not marked,
    // though its size is still written from its measures.
    document.SetData(prefix + "IS_CUSTOM", int(custom && info.manufacturerName.empty()));
    Set(document, prefix + "ABUTMENT_NAME", abutment.name);
    document.SetData(prefix + "ABUTMENT_ANGLE", abutment.angle);
    Set(document, prefix + "ABUTMENT_MODEL", abutment.modelName);
    Set(document, prefix + "ABUTMENT_SELLING_CODE", abutment.sellingCode);
    document.SetData(prefix + "SLEEVE", SleeveText(implant));
    // The distance from the implant plus the sleeve's length: 9 and 5 give "14.00". Without a
    // named sleeve that has sizes the key stays unset.
    if (!sleeve.name.empty() && sleeve.HasSizes())
        document.SetData(prefix + "SLEEVE_TOP_HEIGHT",
                         QString::number(double(sleeve.distanceFromImplant + sleeve.lSleeve), 'f', 2));
    Set(document, prefix + "SLEEVE_SELLING_CODE", sleeve.sellingCode);
    AddConflicts(implant, document, prefix);
    AddSections(form, implant, curve, room.crossSection, document, prefix);
    AddDensity(form, implant, room.density, document, prefix);
}

void CreatePinReport(const TMainForm& form, const TPin& pin, QSizeF pixels, Document& document, const QString& prefix) {
    const TPinInfo& info = pin.GetPinInfo();
    document.SetData(prefix + "NUMBER", pin.GetName());
    Set(document, prefix + "MANUFACTURER", info.manufacturer);
    Set(document, prefix + "MODEL", info.model.empty() ? "-" : info.model);
    double diameter = info.diameter, length = info.length;
    // If either measure is missing, both are sought in the name. If that gives none, SIZE stays
    // unset.
    if (diameter <= 0 || length <= 0) getDiameterAndLength(info.name, diameter, length);
    if (diameter > 0 && length > 0) document.SetData(prefix + "SIZE", SizeText(diameter, length).replace("phi", "Ø"));
    document.SetData(prefix + "IS_CUSTOM", int(!info.mesh));
    document.SetData(prefix + "SLEEVE", SleeveText(pin));
    AddConflicts(pin, document, prefix);
    // `side` is level and at right angles to the pin. For a pin parallel to z the cross product
    // vanishes, and CROSS_SECTION is left out.
    const VolumeVector axis = pin.Pose().Axis, side = views::Unit(views::Cross({{0, 0, 1}}, axis));
    const double height = 30 * pixels.height() / pixels.width();
    if (views::Length(side) > 0) {
        // At right angles to both, and turned so that its z is not positive: axis (1, 0, 0) gives
        // side (0, 1, 0) and first (0, 0, 1), which is flipped to (0, 0, -1).
        const VolumeVector down = views::Unit(views::Cross(axis, side));
        Set(document, prefix + "CROSS_SECTION",
            Drawn(CutPicture(form, {pin.GetOrigin(), side, down.v[2] > 0 ? -down : down, axis}, {30, height}), pixels));
    }
    // A square of 30 mm needs a square target, so the height serves for both sides.
    Set(document, prefix + "AXIAL",
        Drawn(CutPicture(form, ViewPlane::Standard(TImageType::Axial, pin.GetOrigin()), {30, 30}),
              {pixels.height(), pixels.height()}));
}

}  // namespace

std::optional<xVarororAzerudiDocument> CreateImplantReport(TMainForm& form, const ReportLook& look,
                                                           const ReportProgress& progress) {
    const TCPRCurve& curve = *FindCurrentCPR(*form.Item3DCollection);
    const Dimensions room = TImplantReportAdvanced::getDimensionsInPixels();
    const ShownPlan shown(form);
    const std::vector<TImplant*> implants = ImplantsOf(form);
    const std::vector<TPin*> pins = PinsOf(form);
    // The index is that of the full list, and all later pictures must use the same one to land in
    // the same row.
    const auto implantKey = [](std::size_t i) { return QStringLiteral("IMPLANT_%1::").arg(i); };
    const auto pinKey = [](std::size_t i) { return QStringLiteral("PIN_%1::").arg(i); };
    Document document;
    document.SetData("PATIENT_NAME", form.Volume()->PatientName);
    document.SetData("REF_PHYSICIAN", form.Volume()->RefPhysician);
    document.SetData("IMPLANT_COUNT", int(implants.size()));
    document.SetData("PIN_COUNT", int(pins.size()));
    document.SetData("TYPE", curve.GetMaxilla_0_Mandibla());

    const std::size_t steps = 2 * (implants.size() + pins.size()) + 7;
    std::size_t done = 0;
    // Whole percent, counted up with each call and staying below 95: two implants and a pin make
    // 13 steps, reported as 0, 7, 14 and so on. A new step needs its call here and its share in
    // `steps`.
    const auto next = [&] { return progress(int(95 * done++ / steps)); };
    for (std::size_t i = 0; i < implants.size(); ++i) {
        if (!next()) return {};
        CreateDenistyReport(form, *implants[i], curve, room, document, implantKey(i));
    }
    for (std::size_t i = 0; i < pins.size(); ++i) {
        if (!next()) return {};
        CreatePinReport(form, *pins[i], room.crossSection, document, pinKey(i));
    }
    if (!next()) return {};
    Set(document, "CPR_IMAGE", Drawn(PanoramaPicture(form, curve), room.axial));

    PlanCamera camera(form);
    // Has to come before the first picture, so that all of them share the look.
    camera.SetLook(look.VolumeTemplate, look.Background, look.Zoom);
    Set(document, "FRONTAL", camera.Frontal());
    if (!next()) return {};
    Set(document, "RIGHT", camera.Side(1));
    if (!next()) return {};
    Set(document, "LEFT", camera.Side(-1));

    // 0 is turned into -1 because the other jaw is found by changing the sign, which 0 doesn't
    // have. TYPE above keeps the curve's own value.
    const int jaw = curve.GetMaxilla_0_Mandibla() == 0 ? -1 : curve.GetMaxilla_0_Mandibla();
    const std::vector<TImplant*> near = InJaw(implants, jaw), far = InJaw(implants, -jaw);
    {
        // Lives only in this block, so the charts below choose for themselves what is hidden.
        const ShownPlan::Without others(far);
        if (!next()) return {};
        Set(document, "OCCUSAL", camera.Occlusal(jaw, near));
    }
    // One chart of implants for each jaw that has some.
    const auto chart = [&](int side, const std::vector<TImplant*>& shown, const std::vector<TImplant*>& others,
                           const char* key) {
        const ShownPlan::Without away(others), guides(pins);
        Set(document, key, camera.Occlusal(side, shown, PlanCamera::kChart));
        // Runs over all implants and not over `shown`, because the key needs the index in the full
        // list: if only the third is shown, its key is still IMPLANT_2::.
        for (std::size_t i = 0; i < implants.size(); ++i) {
            if (std::ranges::find(shown, implants[i]) == shown.end()) continue;
            const QString scheme = implantKey(i) + "PLANNING_SCHEME::";
            Set(document, scheme + "IMPLANT_POSITION", camera.PixelOf(implants[i]->GetPolyObjectVTK()->Top()));
            // Set only for implants on the second chart; the others lack the key.
            if (side != jaw) document.SetData(scheme + "OPPOSITE", 1);
        }
    };
    if (!next()) return {};
    chart(jaw, near, far, "PLANNING_SCHEME::IMAGE");
    // The curve's own jaw gets its chart even without implants, the opposite one only when it has
    // some.
    if (!far.empty()) chart(-jaw, far, near, "PLANNING_SCHEME::IMAGE_OPPOSITE");
    if (!next()) return {};
    if (!pins.empty()) {
        const ShownPlan::Without away(implants);
        Set(document, "PLANNING_SCHEME::IMAGE_PIN", camera.Occlusal(jaw, pins, PlanCamera::kChart));
        // All positions on the chart are read before the next loop turns the camera, so the two
        // loops can't be merged.
        for (std::size_t i = 0; i < pins.size(); ++i)
            Set(document, pinKey(i) + "PLANNING_SCHEME::PIN_POSITION", camera.PixelOf(pins[i]->GetOrigin()));
        for (std::size_t i = 0; i < pins.size(); ++i) {
            if (!next()) return {};
            Set(document, pinKey(i) + "3D_VIEW", camera.Towards(pins[i]->GetOrigin(), pins[i]->Pose().Axis));
            Set(document, pinKey(i) + "3D_VIEW_PIN_POSITION", camera.PixelOf(pins[i]->GetOrigin()));
        }
    }
    // Holds until the end, so the pins are missing from all the implants' own views.
    const ShownPlan::Without guides(pins);
    for (std::size_t i = 0; i < implants.size(); ++i) {
        if (!next()) return {};
        // Looks along the normal of the plane that follows the arch, so the implant is seen from
        // the side.
        const ViewPlane plane = PlanesOf(*implants[i], curve).Along;
        Set(document, implantKey(i) + "3D_VIEW", camera.Towards(plane.Origin, plane.Normal));
        Set(document, implantKey(i) + "3D_VIEW_IMPLANT_POSITION", camera.PixelOf(implants[i]->GetOrigin()));
    }
    return document;
}
