/*
 * Turns the implants and pins of a plan into the axes, diameters, outlines and bores from which a
 * guide is built, placed in the coordinates of the CAD document. FindSites picks the items of one
 * jaw, and the name list, the places and the full descriptions all start from it, so they agree on
 * choice and order. For a full description, Describe gathers the meshes and sizes of one site, and
 * FollowBores reshapes the support where the library asks for a custom one. Sites without a usable
 * sleeve make the whole request fail. The supports refer to bores that their PlannedSleeve keeps,
 * so keep both together.
 */
#include "VexelView/cad/guides/GuideSupports.h"

#include "VexelCAD/library/curves/shape/Polygon2D.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/JawOfImplant.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

namespace {

// In mm, and it counts on both sides: a seat 5 wide needs a support of at least 5 + 2 * 1 = 7. It
// is also the lower limit for the wall that FollowBores reads from the settings.
constexpr double LeastWall = 1;  ///< around a sleeve
constexpr int Unnamed = 100;     ///< numbers above are no teeth

/// What sits in the guide, at its widest.
float SeatWidth(const TSleeveInfo& sleeve) {
    // The hexagon counts only when there is a lip, and by its size without the sign: with
    // dExternal 5 and dHexagon -6.5 the seat is 6.5 wide with a lip and 5 without.
    return std::max(sleeve.dExternal, sleeve.lLip > 0 ? std::abs(sleeve.dHexagon) : 0);
}

/// Gives the support the shape of what is cut out of it.
void FollowBores(PlannedSleeve& planned) {
    const GuideSleeve& sleeve = planned.Support.Sleeve;
    // Takes the part along the axis out of Across, so that x is square to z: for z = (0, 0, 1) and
    // Across = (0.6, 0, 0.8) x is (1, 0, 0). Across must not run along the axis, or nothing is
    // left to normalize.
    const ml::vec3d z = normalized(sleeve.Direction), x = normalized(sleeve.Across - z * dot(sleeve.Across, z));
    const ml::vec3d y = cross(z, x);
    vtkNew<vtkPoints> across;
    double radius = 0;
    for (const xPolyDataPtr& bore : planned.Bores)
        for (const ml::vec3f& p : bore->Points()) {
            const ml::vec3d away = ml::vec3d(p) - sleeve.Origin;
            // Height along the axis is dropped, so all bores fall into one plane and the outline
            // covers them at every depth.
            const double at[3]{dot(away, x), dot(away, y), 0};
            across->InsertNextPoint(at);
            radius = std::max(radius, std::hypot(at[0], at[1]));
        }
    planned.Support.Outline = vtkSmartPointer<vtkPoints>::New();
    // The hull fills hollows between the bores, so the support follows their outer shape only.
    xMeshLibrary::GrahamScanConvexHull2D(across, planned.Support.Outline);
    planned.Support.Wall = std::max(ReadFloatSetting("Guides", "CustomSupportOffset", 3), LeastWall);
    // A circle around the axis that holds the outline and its wall. With the farthest point at 4
    // mm and a wall of 3 it is 14 wide; a setting of 0.5 is raised to 1 and gives 10.
    planned.Support.Sleeve.Diameter = 2 * (radius + planned.Support.Wall);
}

/// What is cut out of a guide for the sleeve.
std::unique_ptr<TPolyObjectVTK> MakeBore(const TPin& pin, solids::GuidePart part, std::optional<double> tolerance) {
    // The pin makes the part first, and a given tolerance then replaces only its mesh. Without a
    // tolerance the pin's own mesh stays, and a part that the pin doesn't have comes back as null.
    auto bore = pin.MakeGuide(part);
    if (bore && tolerance)
        bore->SetMesh(
            solids::Guide(pin.SleeveInfo(), {.Tolerance = *tolerance, .IsPin = pin.GetType() == _PIN_OBJECT}, part));
    return bore;
}

// The order matters: the bores must be complete before the support refers to them, and the
// support's axis must be known before FollowBores measures from it. Number stays 0 for a pin;
// GuideSupports then gives it one.
PlannedSleeve Describe(const TPin& pin, const TRawData& volume, const SleeveTolerance& tolerance) {
    PlannedSleeve planned;
    planned.IsPin = pin.GetType() == _PIN_OBJECT;
    // A missing part stays null here, and PlanBodies::Add skips it later.
    const auto look = [&](const TPolyObjectVTK* part) { return part ? planmesh::InCad(*part, volume) : nullptr; };
    if (const auto* const implant = dynamic_cast<const TImplant*>(&pin)) {
        planned.Number = TTeethUtil::ToFdi(implant->GetName());
        planned.ConnectionSides = implant->GetImplantInfo().connectionSides;
        planned.Abutment = look(implant->GetPartPolyObject(_ABUTMENT_OBJECT));
        planned.AbutmentAxis = look(implant->GetCenterlines()[0]);
        planned.ImplantAxis = look(implant->GetCenterlines()[1]);
    }
    planned.Body = planmesh::InCad(pin, volume);
    planned.Sleeve = look(pin.GetSleevePolyObject());
    planned.SeatDiameter = SeatWidth(pin.SleeveInfo());
    planned.LeastDiameter = planned.SeatDiameter + 2 * LeastWall;
    planned.SleeveMaker = QString::fromStdString(pin.SleeveInfo().manufacturer);
    const TSleeveInfo& sleeve = pin.SleeveInfo();
    planned.SleeveName = QString::fromStdString(sleeve.model.empty() ? sleeve.name : sleeve.model);
    if (const auto hole =
            pin.MakeModelTool(planned.IsPin ? solids::ModelPart::BottomExtrusion : solids::ModelPart::AnalogExtrusion))
        planned.Hole = planmesh::InCad(*hole, volume);
    using enum solids::GuidePart;
    // A library's own mesh is all that the sleeve needs.
    const bool whole = pin.SleeveInfo().negativeMesh != nullptr;
    // Keep the collar before the body: PlanBodies takes the first bore for the upper one and the
    // rest for lower ones.
    for (const auto part : whole ? std::vector{Extrusion} : std::vector{Collar, Body})
        if (const auto bore = MakeBore(pin, part, planned.IsPin ? tolerance.pins : tolerance.implants))
            planned.Bores.push_back(planmesh::InCad(*bore, volume));

    if (const auto support = pin.MakeGuide(Support)) {
        const ml::vec3d top = planmesh::InCad(support->Top(), volume);
        const ml::vec3d bottom = planmesh::InCad(support->Bottom(), volume);
        const ml::box3f& box = support->Mesh().Bounds();
        planned.Column = planmesh::InCad(*support, volume);
        // The axis points from the top of the column to its bottom. Its width is taken from the
        // mesh before it is placed, and raised where the wall would get too thin: 6 becomes 7 when
        // LeastDiameter is 7. Up is a direction and is converted without the volume that points
        // need.
        planned.Support.Sleeve = {top, normalized(bottom - top), planmesh::InCad(pin.Pose().Up),
                                  std::max(double(box.max.x - box.min.x), planned.LeastDiameter), length(bottom - top)};
    }
    planned.Support.Name = pin.GetDisplayText().toStdString();
    for (const auto& bore : planned.Bores) planned.Support.Bores.push_back(bore.get());
    // Last, because it replaces the diameter set above by one that is measured from the bores.
    if (pin.SleeveInfo().customSupport) FollowBores(planned);
    return planned;
}

/// Whether a library's sleeve is wider than the sizes by which its seat is cut.
bool IsWiderThanItsSeat(const TSleeveInfo& sleeve) {
    // With a negative mesh the bore doesn't come from the sizes, so there is nothing to compare.
    if (!sleeve.mesh || sleeve.negativeMesh) return false;
    constexpr float Slack = 0.05f;
    const ml::vec3f size = sleeve.mesh->Bounds().max - sleeve.mesh->Bounds().min;
    // Only x and y count, not z. For a seat of 5 mm a mesh 5.04 wide passes and one 5.1 wide
    // doesn't.
    return std::max(size.x, size.y) > SeatWidth(sleeve) + Slack;
}

std::vector<const TPin*> FindSites(const TMainForm& form, bool upper) {
    std::vector<const TPin*> sites;
    // Items of the other jaw are collected first and then skipped. The cast to TPin below lets
    // implants through as well as pins.
    const auto others = sources::InOtherJaw(static_cast<const TItem3DCollection&>(*form.Item3DCollection), upper);
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        const auto* const pin = dynamic_cast<const TPin*>(item);
        if (pin && !pin->IsDeleted() && pin->IsVisible() && pin->GetPolyObjectVTK() && !others.count(pin))
            sites.push_back(pin);
    }
    return sites;
}

}  // namespace

QStringList GuideSites(const TMainForm& form, bool upper) {
    QStringList names;
    for (const TPin* const pin : FindSites(form, upper)) names << pin->GetDisplayText();
    return names;
}

std::vector<std::pair<QString, ml::vec3d>> GuidePlaces(const TMainForm& form, bool upper) {
    std::vector<std::pair<QString, ml::vec3d>> places;
    for (const TPin* const pin : FindSites(form, upper))
        if (const auto support = pin->MakeGuide(solids::GuidePart::Support))
            places.emplace_back(pin->GetDisplayText(), planmesh::InCad(support->Top(), *form.Volume()));
    return places;
}

Result<std::vector<PlannedSleeve>> GuideSupports(TMainForm& form, bool upper, const QStringList& leftOut,
                                                 const SleeveTolerance& tolerance) {
    // All sites are looked at before anything fails, so that one message can name every site
    // concerned. If both lists have entries, the missing sleeves are reported first. When all
    // sites are left out the result is an empty list and no failure.
    std::vector<PlannedSleeve> found;
    QStringList without, wider;
    for (const TPin* const pin : FindSites(form, upper)) {
        // Sites are told apart by their displayed text alone, so two with the same text are left
        // out together.
        if (leftOut.contains(pin->GetDisplayText())) continue;
        if (!pin->HasSleeve())
            without << pin->GetDisplayText();
        else if (IsWiderThanItsSeat(pin->SleeveInfo()))
            wider << pin->GetDisplayText();
        else
            found.push_back(Describe(*pin, *form.Volume(), tolerance));
        // Zero can't stay, since it means "All" in the sleeve list of GuideTools. A pin found
        // second gets 100 + 2 = 102. When the current site added nothing, the last entry already
        // has its number and is left as it is.
        if (!found.empty() && !found.back().Number) found.back().Number = Unnamed + static_cast<int>(found.size());
    }
    if (!without.isEmpty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Sleeve Parameters are not set! A guide needs them for: %1. Choose a sleeve for each, "
                                "or leave them out.")
                        .arg(without.join(", "))
                        .toStdString());
    if (!wider.isEmpty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("The sleeves of these are wider than the library says, and would stand too high in a "
                                "guide: %1. Choose others, or leave them out.")
                        .arg(wider.join(", "))
                        .toStdString());
    return found;
}

bool IsForUpperJaw(const TMainForm& form, const TSurface& scan) {
    bool upper = false, lower = false;
    for (const TObject3D* const item : form.Item3DCollection->AllItems())
        if (const auto* const implant = dynamic_cast<const TImplant*>(item);
            implant && !implant->IsDeleted() && implant->IsVisible() && implant->GetPolyObjectVTK())
            (StandsInUpperJaw(*implant) ? upper : lower) = true;
    // Implants decide only when they all stand in one jaw; with none, or some in both, the scan
    // has to. Pins have no say.
    if (upper != lower) return upper;
    // A scan that faces down is taken for the upper jaw: z = -0.9 gives true and 0.9 false. Below
    // 0.1 in size, as with 0.05, the direction says too little and the form's orientation is used.
    const double up = planmesh::Facing(scan.GetPolyObjectVTK()->Mesh()).z;
    return std::abs(up) < 0.1 ? form.IsMaxillaOrientation() : up < 0;
}

std::vector<GuideSupport> SupportsOf(const std::vector<PlannedSleeve>& sleeves) {
    std::vector<GuideSupport> supports;
    for (const PlannedSleeve& planned : sleeves) supports.push_back(planned.Support);
    return supports;
}
