/*
 * Describes the plan to the automatic positioning, runs it as a job with progress and places its
 * results through the library wizard. Geometry is converted to the volume's millimetres on the way
 * in and back to volume coordinates on the way out. Results are matched by index: the i-th chosen
 * tooth, missing tooth and position belong together, and a position's size is an index into the
 * list of library sizes. The segmentation travels inside the input and is asked after the job why
 * roots are unknown. Sorting the jaw's teeth for the choice and grouping sleeves by implant
 * diameter are done here too.
 */
#include "VexelView/pages/AutomaticImplants.h"

#include <vtkImageData.h>

#include <QCoreApplication>
#include <cmath>
#include <map>
#include <set>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/library/ImplantLine.h"
#include "VexelView/library/TSTLLibraryWizard.h"
#include "VexelView/pages/ToothPlace.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/positioning/AutomaticPositioning.h"
#include "VexelView/window/TMainForm.h"
#include "ai/dialogs/xAIErrorText.h"
#include "ai/head/xBoneSegmentation2.h"
#include "ai/surfaces/SurfaceOf.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"

namespace {

// Free functions have no tr() of their own, so the texts are looked up in the translations of
// TImplantWizard.
QString Text(const char* text) {
    return QCoreApplication::translate("TImplantWizard", text);
}

/// The plan in the millimetres of the volume.
class Millimetres {
public:
    explicit Millimetres(const TRawData& volume) : m_volume(volume) {}

    ml::vec3f operator()(const VolumePoint& p) const {
        const MmPoint mm = m_volume.Convert3D_mm(p);
        return {float(mm.v[0]), float(mm.v[1]), float(mm.v[2])};
    }
    VolumePoint Back(const ml::vec3f& p) const { return m_volume.Convertmm_3D({{p.x, p.y, p.z}}); }
    std::vector<ml::vec3f> operator()(const std::vector<VolumePoint>& line) const {
        std::vector<ml::vec3f> points;
        for (const VolumePoint& p : line) points.push_back((*this)(p));
        return points;
    }
    // The mesh keeps its points in the body's own coordinates: At brings each into the plan, then
    // the conversion to millimetres follows. The points keep their order, so the triangles can be
    // copied as they are.
    positioning::Surface operator()(const TPolyObjectVTK& body) const {
        positioning::Surface surface;
        for (const ml::vec3f& p : body.Mesh().Points()) surface.points.push_back((*this)(body.At(ml::vec3d(p))));
        const auto triangles = body.Mesh().Triangles();
        surface.triangles.assign(triangles.begin(), triangles.end());
        return surface;
    }

private:
    // A reference: the volume has to outlive the converter.
    const TRawData& m_volume;
};

/// The top of a crown, to which an abutment leans.
ml::vec3f TopOf(const positioning::MissingTooth& missing) {
    // The result lies on the axis through the mean of the crown's points, as high as the highest
    // point, and so not necessarily on a cusp. With the mean at height 10 and the highest point at
    // 14, the height is 4. The axis must have length 1, or the dot product wouldn't be in
    // millimetres.
    ml::vec3f middle;
    for (const ml::vec3f& p : missing.crown.points) middle += p / float(missing.crown.points.size());
    float height = 0;
    for (const ml::vec3f& p : missing.crown.points) height = std::max(height, ml::dot(p - middle, missing.axis));
    return middle + missing.axis * height;
}

// A tooth with neither a marker nor a proposed place comes back with its number alone. It isn't
// dropped, because the caller matches teeth by their index.
positioning::MissingTooth Crown(const TMainForm& form, const TCPRCurve& curve, const QString& tooth) {
    constexpr float gum = 2, halfCrown = 4;  // mm above the ridge
    const TRawData& volume = *form.Volume();
    const auto& items = static_cast<const TItem3DCollection&>(*form.Item3DCollection);
    const int fdi = TTeethUtil::ToFdi(tooth);
    const auto place = ProposeToothPlace(volume, curve, fdi);
    const TToothMarker* const marker = items.GetToothMarker(tooth);
    positioning::MissingTooth missing;
    missing.number = fdi;
    if (!place && !marker) return missing;
    // Points from the jaw towards the crown: against z in the upper jaw, along z in the lower one.
    const ml::vec3f out(0, 0, form.IsMaxillaOrientation() ? -1 : 1);
    // A marker goes before the proposed place. Without a marker the check above has made sure that
    // there is a proposal to read.
    const VolumePoint ridge = marker ? marker->GetOrigin() : place->Platform;
    const VolumeVector along =
        curve.GetSpline()->GetCrossImageVectors(curve.GetSpline()->FindNearestPoint(ridge)).Tangent;
    missing.axis = out;
    // The tangent loses its z, which makes it perpendicular to the axis, and is then brought back
    // to length 1.
    missing.along = ml::normalized(ml::vec3f(float(along.v[0]), float(along.v[1]), 0));
    // One that was designed for the place is better than any.
    const auto* const designed = dynamic_cast<const TItem3D*>(items.FindItem(tooth, _TOOTH_OBJECT));
    missing.crown =
        designed && designed->GetPolyObjectVTK()
            ? Millimetres(volume)(*designed->GetPolyObjectVTK())
            : positioning::StandInCrown(fdi, Millimetres(volume)(ridge) + out * (gum + halfCrown), out, missing.along);
    return missing;
}

/// What stands in the jaw already.
std::vector<positioning::Standing> StandingIn(const TItem3DCollection& items, const Millimetres& mm, double zone) {
    std::vector<positioning::Standing> standing;
    for (const TObject3D* const item : items.AllItems()) {
        const auto* const pin = dynamic_cast<const TPin*>(item);
        if (!pin || pin->IsDeleted() || !pin->GetPolyObjectVTK()) continue;
        const TPolyObjectVTK& body = *pin->GetPolyObjectVTK();
        // The wider side of the bounds in x and y serves as the diameter, which takes the mesh to
        // stand along its z. The last value is the distance to keep, the new implant's zone plus
        // that of the neighbour: with a zone of 1.5, it is 1.5 from a pin and 3 from an implant.
        const ml::box3f& box = body.Mesh().Bounds();
        // Implants have a zone each, pins have none.
        standing.push_back({mm(body.Bottom()), mm(body.Top()), std::max(box.max.x - box.min.x, box.max.y - box.min.y),
                            float(pin->GetType() == _PIN_OBJECT ? zone : 2 * zone)});
    }
    return standing;
}

/// Above the implant: where the first drill of the library stops in the sleeve.
float SleeveHeight(const library::LineSize& size) {
    // The size must have a sleeve; GetSleeveGroups skips those without one before it calls this.
    const auto& sleeve = *size.Sleeve;
    // The drills are one text, separated by semicolons. Parts that aren't numbers turn into 0 and
    // are passed over like a real 0, and the first positive one decides. A drill of 20 with an
    // implant of 10, a sleeve of 5 and a reduction of 1 leaves 4; a drill of 14 would leave -2,
    // which becomes 0. If no part is positive, the sleeve's own distance is used.
    for (const QString& part : QString::fromStdString(sleeve.drillSizes).split(';'))
        if (const double drill = part.toDouble(); drill > 0)
            return std::max(0.f, float(drill - size.Length - sleeve.lSleeve - sleeve.reductionSystemSize));
    return sleeve.distanceFromImplant;
}

/// Bone by its density, as far as the images reach, and the roots in it by a network.
class BoneAndRoots : public positioning::ThresholdSegmentation {
public:
    // The base is initialised before the members, so it has its copy of the pointer by the time
    // m_image moves from the parameter. The CT is described by a pointer into the volume's image
    // array, so the volume has to stay while this is in use.
    BoneAndRoots(const TRawData& volume, vtkSmartPointer<vtkImageData> image)
        : ThresholdSegmentation(image, bone),
          m_image(std::move(image)),
          m_ct{volume.GetMainImageArray().data(), volume.GetRawDims(), volume.GetRawSpacing()} {}

    // Bone is required, roots are a bonus. If the threshold step fails, so does the whole; if the
    // network or the surface fails, the reason is kept in m_failure and the bone is returned
    // without roots.
    Result<positioning::BoneAndTeeth> Segment(const std::vector<positioning::BoneLandmark>& landmarks, TActiveJaw jaw,
                                              Job& job) override {
        auto found = ThresholdSegmentation::Segment(landmarks, jaw, job);
        if (!found) return found;
        const auto tissues = xBoneSegmentation2::Segmentation(
            m_ct, ai::Models::OfProgram(), jaw == TActiveJaw::Maxilla ? ai::Jaw::Upper : ai::Jaw::Lower, job);
        // Asked before the error is looked at, so that a cancelled run isn't noted as a failure of
        // the network.
        if (job.IsCancelled()) return Cancelled();
        // The comma stores the reason first and then returns the bone alone.
        if (!tissues) return m_failure = tissues.error(), found;
        // A jaw without teeth has no roots.
        if (std::ranges::max(tissues->teeth) < 128) return found;
        const auto teeth = ai::SurfaceOf(tissues->grid, tissues->teeth, ml::vec3d(m_image->GetOrigin()), job);
        if (job.IsCancelled()) return Cancelled();
        if (!teeth) return m_failure = teeth.error(), found;
        found->teeth = positioning::FromPolyData(teeth->get());
        return found;
    }
    /// Why the roots aren't known.
    const std::optional<Failure>& WhyNoRoots() const { return m_failure; }

private:
    // Static, because the base's constructor gets it before the members of this object exist.
    static constexpr double bone = 300;
    const vtkSmartPointer<vtkImageData> m_image;
    const ai::Ct m_ct;
    std::optional<Failure> m_failure;
};

// Reads all that the positioning needs from the form, the settings and the library, so the job
// needs only the result. The sizes must not be empty, or the limits below would keep their
// starting values.
positioning::Input Describe(const TMainForm& form, const TCPRCurve& curve,
                            const TSelectImplantPositioning::Choice& choice,
                            const std::vector<library::LineSize>& sizes, const stllib::STLLibraryCollection& library) {
    const auto& items = static_cast<const TItem3DCollection&>(*form.Item3DCollection);
    const TRawData& volume = *form.Volume();
    const Millimetres mm(volume);
    positioning::Input input;
    input.jaw = form.IsMaxillaOrientation() ? TActiveJaw::Maxilla : TActiveJaw::Mandible;
    input.dentalCurve = mm(curve.GetSpline()->Points());
    // One entry for each chosen tooth, in the order of the choice, even where no place is known.
    for (const QString& tooth : choice.Teeth) input.missing.push_back(Crown(form, curve, tooth));
    for (const TObject3D* const item : items.AllItems()) {
        const auto* const nerve = dynamic_cast<const TNerve*>(item);
        if (nerve && !nerve->IsDeleted() && nerve->GetPolyObject())
            input.nerves.push_back({mm(nerve->GetSpline()->Points()), float(nerve->GetDiameter())});
    }
    input.nerveDistance = float(ReadFloatSetting("Implant", "Nerve_Warning_Distance", 2));
    const double zone = ReadFloatSetting("Implant", "Security_Zone_Size", 1.5);
    // Both neighbours bring a zone: 1.5 each makes 3 between two new implants.
    input.implantDistance = float(2 * zone);
    input.standing = StandingIn(items, mm, zone);
    // The limits start the wrong way round, with minima of 100 and maxima of 0, so that the first
    // size replaces them. Sizes of 3.5 x 10 and 4.5 x 8 end as widths from 3.5 to 4.5 and heights
    // from 8 to 10.
    input.sizes = {100, 0, 100, 0};
    for (const library::LineSize& size : sizes) {
        const auto diameter = float(size.Diameter), length = float(size.Length);
        // Kept in the order of sizes, because a position names its size by index.
        input.catalogue.push_back({diameter, length});
        input.sizes.minWidth = std::min(input.sizes.minWidth, diameter);
        input.sizes.maxWidth = std::max(input.sizes.maxWidth, diameter);
        input.sizes.minHeight = std::min(input.sizes.minHeight, length);
        input.sizes.maxHeight = std::max(input.sizes.maxHeight, length);
    }
    input.sleeves = GetSleeveGroups(sizes);
    if (choice.PositionAbutments) {
        // A set, so that each angle comes once and in rising order. Angles are rounded to whole
        // degrees and those that round to 0 are left out: 17.4 becomes 17, while 0.4 is dropped.
        // If none remains, abutments aren't asked for.
        std::set<int> angles;
        for (const library::LineSize& size : sizes)
            for (const auto& abutment : library.getAbutmentsForImplant(size.Implant.id))
                if (const int angle = int(std::lround(abutment.angle)); angle > 0) angles.insert(angle);
        input.abutmentAngles.assign(angles.begin(), angles.end());
        input.positionAbutments = !angles.empty();
    }
    if (const TSurface* const scan = items.FindSleeveIntersectionObject(); scan && scan->GetPolyObjectVTK())
        input.scan = mm(*scan->GetPolyObjectVTK());

    // The same voxels in the place where everything else is measured.
    static const VolumePoint first;
    // The shallow copy shares the voxels but has its own spacing and origin, so setting these
    // leaves the volume's image as it was. The origin is where the default VolumePoint lies in
    // millimetres.
    auto image = vtkSmartPointer<vtkImageData>::New();
    image->ShallowCopy(volume.Image());
    image->SetSpacing(volume.GetRawSpacing().data());
    const MmPoint origin = volume.Convert3D_mm(first);
    image->SetOrigin(origin.v);
    input.segmentation = std::make_shared<BoneAndRoots>(volume, image);
    return input;
}

}  // namespace

// Each group ends with the most demanding values of its sizes: the widest sleeve, the longest one
// and the smallest distance from the implant. Two sizes of diameter 4 with sleeves 5 and 6 wide at
// distances 4 and 2 give one group, 6 wide at distance 2. Sizes without a sleeve add nothing.
std::vector<xSleeveGroup> GetSleeveGroups(const std::vector<library::LineSize>& sizes) {
    constexpr float same = 0.05f;
    std::vector<xSleeveGroup> groups;
    for (const library::LineSize& size : sizes) {
        if (!size.Sleeve) continue;
        const auto& sleeve = *size.Sleeve;
        // The hexagon counts by its absolute value, and the wider of it and the round outside is
        // the room needed.
        const xSleeveGroup own{float(size.Diameter), std::max(sleeve.dExternal, std::abs(sleeve.dHexagon)),
                               SleeveHeight(size), sleeve.lSleeve};
        // Compared with the diameter that opened the group, which later members don't change, so a
        // group can't creep: after 4.00, a 4.04 joins, but a 4.08 opens its own.
        const auto group = std::ranges::find_if(groups, [&](const xSleeveGroup& known) {
            return std::abs(known.implantDiameter - own.implantDiameter) < same;
        });
        if (group == groups.end()) {
            groups.push_back(own);
            continue;
        }
        group->maxDiameter = std::max(group->maxDiameter, own.maxDiameter);
        group->minDistanceFromImplant = std::min(group->minDistanceFromImplant, own.minDistanceFromImplant);
        group->maxLength = std::max(group->maxLength, own.maxLength);
    }
    std::ranges::sort(groups, {}, &xSleeveGroup::implantDiameter);
    return groups;
}

// A tooth gets into one list at most, and the order of the checks decides: an implant hides a
// marker, and a marker hides a gap. Without a panoramic curve no gaps are reported, and a tooth
// that fits none of the checks is left out.
PlannedTeeth FindPlannedTeeth(const TMainForm& form) {
    const auto* const curve = qobject_cast<const TCPRCurve*>(form.GetCurrentCPR());
    PlannedTeeth teeth;
    const TObject3DCollection& items = *form.Item3DCollection;
    for (const QString& tooth :
         form.IsMaxillaOrientation() ? TTeethUtil::getMaxillaTeethNames() : TTeethUtil::getMandibleTeethNames()) {
        if (items.FindItem(tooth, _IMPLANT_OBJECT))
            teeth.Taken << tooth;
        else if (items.FindItem(tooth, _TOOTH_MARKER_OBJECT))
            teeth.Marked << tooth;
        else if (curve && IsToothMissing(*form.Volume(), *curve, TTeethUtil::ToFdi(tooth)))
            teeth.Gaps << tooth;
    }
    return teeth;
}

// The result is also empty when there is no panoramic curve to work along.
QStringList PlaceImplantsAutomatically(TMainForm& form, TSTLLibraryWizard& library,
                                       const TSelectImplantPositioning::Choice& choice) {
    const auto* const curve = qobject_cast<const TCPRCurve*>(form.GetCurrentCPR());
    if (!curve) return {};
    const stllib::STLLibraryCollection& all = *library.getLibraryCollection();
    const std::vector<library::LineSize> sizes =
        library::SizesOfLine(assetLibrary(), all, choice.Manufacturer, choice.Model, choice.GuidedImplantsOnly);
    if (sizes.empty()) return {Text("No available implants found in database.")};
    // The plan is described before the job starts, and the same input is used again below for the
    // tops of the crowns.
    const positioning::Input input = Describe(form, *curve, choice, sizes, all);
    const auto found = RunWithProgress(Text("Initializing Automatic Implant Positioning"),
                                       [&](Job& job) { return positioning::AutomaticPositioning(input, job); });
    if (!found) {
        if (found.error().kind == Failure::Kind::Cancelled) return {};
        return {QString::fromStdString(found.error().text)};
    }
    const Millimetres mm(*form.Volume());
    // Keyed by the reason, so that teeth with the same trouble share one note, such as "36, 37: No
    // implant was placed."
    std::map<QString, QStringList> said;  // and of which teeth
    for (std::size_t i = 0; i < found->size(); ++i) {
        const xImplantPosition& place = (*found)[i];
        const QString& tooth = choice.Teeth[int(i)];
        // A position can carry a reason although it was placed, and then the implant is placed and
        // the remark is passed on. One that wasn't placed and gives no reason gets the general
        // text.
        if (!place.IsPlaced() || !place.reason.empty())
            said[place.reason.empty() ? Text("No implant was placed.") : QString::fromStdString(place.reason)] << tooth;
        if (!place.IsPlaced()) continue;
        const ml::vec3f &axis = place.implantAxis, &turn = place.referenceDir;
        const stllib::STLImplant& size = sizes[std::size_t(place.size)].Implant;
        std::optional<TSTLLibraryWizard::Abutment> abutment;
        if (choice.PositionAbutments) {
            // An angle without a part in the library doesn't hold up the implant: it is placed
            // without an abutment and the tooth is noted.
            if (const auto part = library::AbutmentOfAngle(all, size, place.abutmentAngle))
                abutment = {*part, mm.Back(TopOf(input.missing[i]))};
            else
                said[Text("The library has no abutment of %1° for the implant.").arg(place.abutmentAngle)] << tooth;
        }
        const Status placed = library.placeImplant({tooth, mm.Back(place.TopPoint()), {{axis.x, axis.y, axis.z}}}, size,
                                                   {{turn.x, turn.y, turn.z}}, abutment);
        // A failure here concerns this tooth alone; the loop goes on with the next one.
        if (!placed) said[QString::fromStdString(placed.error().text)] << tooth;
    }
    QStringList notes;
    // The cast holds because Describe always puts a BoneAndRoots into the input. This note comes
    // first, since it concerns all the implants.
    if (const auto& why = static_cast<const BoneAndRoots&>(*input.segmentation).WhyNoRoots())
        notes << Text("The roots of the other teeth weren't found, check how far the implants are from them: %1")
                     .arg(xAIErrorText::GetMessage(*why));
    for (const auto& [reason, about] : said) notes << about.join(", ") + ": " + reason;
    return notes;
}
