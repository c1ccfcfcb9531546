#include "VexelView/pages/AutomaticImplants.h"

#include <vtkImageData.h>

#include <QCoreApplication>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/library/TSTLLibraryWizard.h"
#include "VexelView/pages/ToothPlace.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/positioning/AutomaticPositioning.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "stllib/collection/STLLibraryCollection.h"

namespace {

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
    positioning::Surface operator()(const TPolyObjectVTK& body) const {
        positioning::Surface surface;
        for (const ml::vec3f& p : body.Mesh().Points()) surface.points.push_back((*this)(body.At(ml::vec3d(p))));
        const auto triangles = body.Mesh().Triangles();
        surface.triangles.assign(triangles.begin(), triangles.end());
        return surface;
    }

private:
    const TRawData& m_volume;
};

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
    const ml::vec3f out(0, 0, form.IsMaxillaOrientation() ? -1 : 1);
    const VolumePoint ridge = marker ? marker->GetOrigin() : place->Platform;
    const VolumeVector along =
        curve.GetSpline()->GetCrossImageVectors(curve.GetSpline()->FindNearestPoint(ridge)).Tangent;
    missing.axis = out;
    missing.along = ml::normalized(ml::vec3f(float(along.v[0]), float(along.v[1]), 0));
    missing.crown =
        positioning::StandInCrown(fdi, Millimetres(volume)(ridge) + out * (gum + halfCrown), out, missing.along);
    return missing;
}

positioning::Input Describe(const TMainForm& form, const TCPRCurve& curve, const QStringList& teeth,
                            const std::vector<stllib::STLImplant>& sizes, const stllib::STLLibraryCollection& library) {
    const auto& items = static_cast<const TItem3DCollection&>(*form.Item3DCollection);
    const TRawData& volume = *form.Volume();
    const Millimetres mm(volume);
    positioning::Input input;
    input.jaw = form.IsMaxillaOrientation() ? TActiveJaw::Maxilla : TActiveJaw::Mandible;
    input.dentalCurve = mm(curve.GetSpline()->Points());
    for (const QString& tooth : teeth) input.missing.push_back(Crown(form, curve, tooth));
    for (const TObject3D* const item : items.AllItems()) {
        const auto* const nerve = dynamic_cast<const TNerve*>(item);
        if (nerve && !nerve->IsDeleted() && nerve->GetPolyObject())
            input.nerves.push_back({mm(nerve->GetSpline()->Points()), float(nerve->GetDiameter())});
    }
    input.nerveDistance = float(ReadFloatSetting("Implant", "Nerve_Warning_Distance", 2));
    for (const stllib::STLImplant& size : sizes) {
        input.catalogue.push_back({float(size.diameter), float(size.length)});
        if (const auto sleeve = stllib::getImplantSleeveInfo(size, &library))
            input.sleeves.push_back({float(size.diameter), float(sleeve->externalDiameter), float(sleeve->height),
                                     float(sleeve->sleeveLength)});
    }
    if (const TPin* const scan = items.FindSleeveIntersectionObject(); scan && scan->GetPolyObjectVTK())
        input.scan = mm(*scan->GetPolyObjectVTK());

    // The same voxels in the place where everything else is measured.
    constexpr double bone = 300;
    static const VolumePoint first;
    auto image = vtkSmartPointer<vtkImageData>::New();
    image->ShallowCopy(volume.Image());
    image->SetSpacing(volume.GetRawSpacing().data());
    const MmPoint origin = volume.Convert3D_mm(first);
    image->SetOrigin(origin.v);
    struct Bone : positioning::ThresholdSegmentation {
        explicit Bone(vtkSmartPointer<vtkImageData> voxels) : ThresholdSegmentation(voxels, bone), Voxels(voxels) {}
        vtkSmartPointer<vtkImageData> Voxels;
    };
    input.segmentation = std::make_shared<Bone>(image);
    return input;
}

}  // namespace

QStringList TeethWithoutImplant(const TMainForm& form) {
    const auto* const curve = qobject_cast<const TCPRCurve*>(form.GetCurrentCPR());
    if (!curve) return {};
    QStringList marked, gaps;
    const TObject3DCollection& items = *form.Item3DCollection;
    for (const QString& tooth :
         form.IsMaxillaOrientation() ? TTeethUtil::getMaxillaTeethNames() : TTeethUtil::getMandibleTeethNames()) {
        if (items.FindItem(tooth, _IMPLANT_OBJECT)) continue;
        const int fdi = TTeethUtil::ToFdi(tooth);
        if (items.FindItem(tooth, _TOOTH_MARKER_OBJECT)) marked << tooth;
        if (fdi % 10 != 8 && IsToothMissing(*form.Volume(), *curve, fdi)) gaps << tooth;
    }
    return marked.isEmpty() ? gaps : marked;
}

QStringList PlaceImplantsAutomatically(TMainForm& form, TSTLLibraryWizard& library, const QStringList& teeth) {
    const auto* const curve = qobject_cast<const TCPRCurve*>(form.GetCurrentCPR());
    if (!curve) return {};
    const std::vector<stllib::STLImplant> sizes = library.offeredSizes();
    if (sizes.empty()) return {Text("The library has no implants.")};
    const positioning::Input input = Describe(form, *curve, teeth, sizes, *library.getLibraryCollection());
    const auto found = RunWithProgress(Text("Initializing Automatic Implant Positioning"),
                                       [&](Job& job) { return positioning::AutomaticPositioning(input, job); });
    if (!found) {
        if (found.error().kind == Failure::Kind::Cancelled) return {};
        return {QString::fromStdString(found.error().text)};
    }
    const Millimetres mm(*form.Volume());
    std::map<QString, QStringList> said;  // and of which teeth
    for (std::size_t i = 0; i < found->size(); ++i) {
        const xImplantPosition& place = (*found)[i];
        const QString& tooth = teeth[int(i)];
        if (place.IsPlaced() && place.size >= 0) {
            const ml::vec3f &axis = place.implantAxis, &turn = place.referenceDir;
            library.placeImplant({tooth, mm.Back(place.TopPoint()), {{axis.x, axis.y, axis.z}}},
                                 sizes[std::size_t(place.size)], {{turn.x, turn.y, turn.z}});
        }
        if (!place.IsPlaced() || !place.reason.empty())
            said[place.reason.empty() ? Text("No implant was placed.") : QString::fromStdString(place.reason)] << tooth;
    }
    QStringList notes;
    for (const auto& [reason, about] : said) notes << about.join(", ") + ": " + reason;
    return notes;
}
