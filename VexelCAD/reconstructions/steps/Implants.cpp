/*
 * Finds implants by their scan bodies, changes them tooth by tooth, and checks them before the
 * workflow goes on. Find, Refine, Place and Replace differ mainly in the search they give to Look,
 * which tests the result against the other implants and stores it. Put writes a registration
 * together with its meshes, so that the two agree. Each implant found also keeps a sample of the
 * scan around it; NeedSameScan compares that with the present scan, so it has to run before
 * TakeJawScan takes new samples.
 */
#include "VexelCAD/reconstructions/steps/Implants.h"

#include <QObject>
#include <QStringList>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"
#include "VexelCAD/library/teeth/ToothOrder.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/MarkerRemoval.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"

namespace {

using ScanBodies::ImplantPtr, ScanBodies::ScannedPart;
using Search = std::function<Result<ScanBodyFit>(const ScanBody& body, xPolyData& scan, Job& job)>;

// A part without a mesh has its entry erased, or the body of the implant that stood here before
// would stay on show.
void Put(Design& design, int tooth, const xMarkerRegistration& registration) {
    design.implants[tooth] = registration;
    for (const auto& [role, part] :
         {std::pair(Roles::ScanBody, ScannedPart(*registration.implant)), {Roles::Implant, ImplantPart::Implant}}) {
        if (const MeshPtr mesh = ScanBodies::Placed(registration, part))
            design.meshes[{role, tooth}] = mesh;
        else
            design.meshes.erase({role, tooth});
    }
}

// A turn about z, as a pose with its origin at zero. Multiplied from the right it turns an implant
// about its own axis and leaves its place: 90 degrees takes x to (0, 1, 0) and y to (-1, 0, 0).
teeth::ToothPose Turned(double degrees) {
    const double c = std::cos(degrees * std::numbers::pi / 180), s = std::sin(degrees * std::numbers::pi / 180);
    return {{c, s, 0}, {-s, c, 0}, {0, 0, 1}, {}};
}

/// Where another scan body stands in the same place. The implant may have been turned since it was found, and stays so.
Result<ScanBodyFit> RefineTurned(const ScanBody& body, xPolyData& scan, const teeth::ToothPose& known) {
    constexpr int Step = 15;
    // The known turn is tried first, then up to 23 others from 15 to 345 degrees until one fits.
    // If none does, the error of the first try is returned.
    Result<ScanBodyFit> fit = body.Refine(scan, known);
    for (int angle = Step; !fit && angle < 360; angle += Step)
        if (auto other = body.Refine(scan, known * Turned(angle))) fit = other;
    if (!fit) return fit;
    // The angle of the known x axis as seen from the fit. If the fit came out 30 degrees ahead,
    // this is -30, and turning by it brings back the turn the implant had. Up to one degree the
    // fit's own turn is kept, as the finer measurement.
    const double turn = std::atan2(dot(known.x, fit->pose.y), dot(known.x, fit->pose.x)) * 180 / std::numbers::pi;
    if (std::abs(turn) > 1) fit->pose = fit->pose * Turned(turn);
    return fit;
}

/// Edits leave most of the scan in its place. Where they don't, as after smoothing, the scan body itself tells.
bool HasMoved(const xMarkerRegistration& known, xPolyData& scan) {
    constexpr float Same = 0.02f;  // mm
    const auto surface = scan.polygon_tree();
    // The reach is squared because closest is given a squared distance.
    const auto inPlace = std::ranges::count_if(
        known.scan, [&](const ml::vec3f& point) { return bool(surface->closest(point, Same * Same)); });
    // Half is enough: with 150 points kept, 75 still on the surface mean that nothing moved. An
    // empty sample counts as unmoved too.
    if (2 * inPlace >= std::ssize(known.scan)) return false;
    const auto& marker = known.implant->Mesh(ScannedPart(*known.implant));
    if (!marker) return true;
    constexpr double Near = 0.1, Parallel = 0.9998;  // mm, and the cosine of a degree
    const auto fit = RefineTurned(ScanBody(*marker, known.searchHeight), scan, *known.transform);
    // The turn isn't compared, only the place and the axis.
    return !fit || distance(fit->pose.origin, known.GetOrigin()) > Near || dot(fit->pose.z, known.GetAxis()) < Parallel;
}

// The common end of the acts that search. The design is written only by Put at the end, so a
// failure before that leaves the registered implant as it was.
Status Look(Design& design, Job& job, int tooth, xMarkerRegistration registration, const Search& search) {
    xPolyData* const scan = design.Mesh(Roles::Model);
    if (!scan) return OfTooth(tooth, {Failure::Kind::NotFound, "There is no scan of the jaw any more."});
    const auto& marker = registration.implant->Mesh(ImplantPart::Marker);
    if (!marker) return OfTooth(tooth, {Failure::Kind::BadInput, "The implant's library has no scan body."});
    const auto fit = search(ScanBody(*marker, registration.searchHeight), *scan, job);
    if (!fit) return OfTooth(tooth, fit.error());
    constexpr double Apart = 2;  // mm; implants are wider
    // The tooth itself is passed over, so its implant can be found again in the same place.
    for (const auto& [other, known] : design.implants)
        if (other != tooth && known.IsRegistered() && distance(known.GetOrigin(), fit->pose.origin) < Apart)
            return OfTooth(
                tooth,
                {Failure::Kind::BadInput,
                 QObject::tr("That scan body belongs to tooth %1 already.").arg(ToothText(other)).toStdString()});
    // An implant stays marked as imported only if it was replaced on purpose or still has the name
    // of the one before it. This has to come before Put, which overwrites that one.
    if (const auto known = design.implants.find(tooth); known != design.implants.end() && known->second.implant)
        registration.imported = registration.imported && (registration.replaced || known->second.implant->GetName() ==
                                                                                       registration.implant->GetName());
    registration.transform = fit->pose;
    registration.turnError = static_cast<float>(fit->turnError);
    // Needs the new transform, since it samples the scan around it.
    ScanBodies::Remember(registration, *scan);
    Put(design, tooth, registration);
    return {};
}

/// Two that were exchanged lie along the arch in another order than their teeth.
Status NeedOwnPlaces(Design& design) {
    std::vector<teeth::ToothPlace> places;
    ml::vec3d up;
    for (const auto& [tooth, found] : design.implants) {
        if (!found.IsRegistered()) continue;
        places.push_back({tooth, found.GetOrigin()});
        // The sum of the axes serves as the common way out of the jaw, so one tilted implant
        // hardly sways it.
        up += found.GetAxis();
    }
    xPolyData* const scan = design.Mesh(Roles::Model);
    // An order takes two implants at least.
    if (!scan || places.size() < 2) return {};
    QStringList exchanged;
    for (const int tooth : FindExchangedTeeth(scan, places, up)) exchanged << ToothText(tooth);
    if (exchanged.isEmpty()) return {};
    // The teeth are named in the question, so another set of exchanged teeth makes another
    // question.
    return design.Confirm(QObject::tr("The implants don't lie in the order of their teeth: %1. Find each by its own "
                                      "scan body.\n\nAre they in the right places all the same?")
                              .arg(exchanged.join(", "))
                              .toStdString());
}

}  // namespace

// The missing teeth are gathered first, so that one message names them together. The order along
// the arch is looked at only when none is missing.
Status ScanBodies::NeedImplants(Design& design, Job&) {
    QStringList missing;
    for (const auto& [number, tooth] : design.teeth)
        if (tooth.type != Tooth::Type::Pontic && !design.implants.Registered(number)) missing << ToothText(number);
    if (missing.isEmpty()) return NeedOwnPlaces(design);
    return Fail(
        Failure::Kind::BadInput,
        QObject::tr("The implants of these teeth haven't been found yet: %1").arg(missing.join(", ")).toStdString());
}

Status ScanBodies::NeedSameScan(Design& design, Job& job) {
    xPolyData* const scan = design.Mesh(Roles::Model);
    if (!scan) return Fail(Failure::Kind::NotFound, QObject::tr("There is no scan of the jaw any more.").toStdString());
    QStringList moved;
    for (const auto& [tooth, known] : design.implants) {
        // Asked before each tooth, because HasMoved may have to try many fits for one.
        if (job.IsCancelled()) return Cancelled();
        // Implants whose tooth is no longer in the design don't hold up the way on.
        if (design.teeth.count(tooth) && known.IsRegistered() && HasMoved(known, *scan)) moved << ToothText(tooth);
    }
    if (moved.isEmpty()) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("The scan has been moved or changed since the implants of these "
                                                     "teeth were found. Find their scan bodies again: %1")
                                             .arg(moved.join(", "))
                                             .toStdString());
}

void ScanBodies::BeginOnMarkers(Design& design, const WorkflowCase& material) {
    const MeshPtr& markers = design.jaw == xDocument::Maxilla ? material.upperMarkers : material.lowerMarkers;
    // The scan with the scan bodies becomes the model, and the jaw's own waits as JawScan. Without
    // such a scan the design stays as it is.
    if (markers) design.meshes[{Roles::JawScan, 0}] = std::exchange(design.meshes[{Roles::Model, 0}], markers);
}

// JawScan keeps its entry, so a second run gives the same result. The samples are taken anew from
// the jaw's scan; those from the scan with scan bodies would make HasMoved find the implants
// moved.
Status ScanBodies::TakeJawScan(Design& design, Job&) {
    if (const MeshPtr jaw = design.Shared(Roles::JawScan)) {
        design.meshes[{Roles::Model, 0}] = jaw;
        for (auto& [tooth, found] : design.implants)
            if (found.IsRegistered()) Remember(found, *jaw);
    }
    return {};
}

QString ScanBodies::TurnErrorText(const xMarkerRegistration& registration) {
    // Tests whether an error is known, not whether it is zero: 0 gives "±0.0°", and 0.27 gives
    // "±0.3°".
    if (!registration.turnError) return {};
    return QString(QChar(0xb1)) + QString::number(*registration.turnError, 'f', 1) + QChar(0xb0);
}

// The registration must have its transform. Its former sample is dropped; when no point of the
// scan is near, the new one is empty.
void ScanBodies::Remember(xMarkerRegistration& registration, xPolyData& scan) {
    constexpr double Reach = 8;  // mm
    constexpr std::size_t Kept = 150;
    std::vector<ml::vec3f> around;
    // Five mm up the implant's axis, so that the sample takes in what stands above the implant as
    // well as what is around it.
    const ml::vec3d middle = (*registration.transform)({0, 0, 5});
    for (const ml::vec3f& point : scan.Points())
        if (distance(ml::vec3d(point), middle) < Reach) around.push_back(point);
    registration.scan.clear();
    // Thins the points evenly over their order in the scan: of 600 each fourth is kept, 0, 4, 8 up
    // to 596. With 150 or fewer all are kept.
    for (std::size_t i = 0; i < std::min(Kept, around.size()); ++i)
        registration.scan.push_back(around[i * around.size() / std::min(Kept, around.size())]);
}

bool ScanBodies::IsImplantReplaceEnabled(const xMarkerRegistration* registration) {
    return registration && registration->implant && !registration->implant->genuineLibrary &&
           !registration->implant->genuinePSALibrary;
}

MeshPtr ScanBodies::Placed(const xMarkerRegistration& registration, ImplantPart part) {
    if (!registration.IsRegistered() || !registration.implant->Mesh(part)) return nullptr;
    MeshPtr placed(MakePolyData());
    // The library's mesh is shared, so a copy is moved; moving the mesh itself would shift it for
    // each implant that uses it.
    placed->DeepCopy(registration.implant->Mesh(part).get());
    xMeshLibrary::TransformPoints(placed->GetPoints(), registration.transform->Matrix().data(), false);
    placed->PointsModified();
    // The copied normals still belong to the library's position.
    placed->ComputeNormals(false);
    return placed;
}

// Starts from an empty registration, so nothing of an earlier implant at this tooth carries over.
// The act holds copies of its arguments, since it runs after this call has returned.
Act<Design> ScanBodies::Find(int tooth, const ImplantPtr& implant, const ml::vec3d& point, float searchHeight) {
    return [=](Design& design, Job& job) -> Status {
        // A tooth that has left the design by the time the act runs is no failure.
        if (!design.teeth.count(tooth)) return {};
        xMarkerRegistration registration;
        registration.implant = implant;
        registration.point = point;
        registration.searchHeight = searchHeight;
        return Look(design, job, tooth, registration,
                    [=](const ScanBody& body, xPolyData& scan, Job& j) { return body.Find(scan, point, j); });
    };
}

Act<Design> ScanBodies::Refine(int tooth, const ImplantPtr& implant, const teeth::ToothPose& pose, float searchHeight) {
    return [=](Design& design, Job& job) -> Status {
        if (!design.teeth.count(tooth)) return {};
        // Starts from what is stored, so marks such as `replaced` outlast a new fit.
        xMarkerRegistration registration = design.implants[tooth];
        registration.implant = implant;
        registration.searchHeight = searchHeight;
        return Look(design, job, tooth, registration,
                    [=](const ScanBody& body, xPolyData& scan, Job&) { return body.Refine(scan, pose); });
    };
}

Act<Design> ScanBodies::Place(int tooth, const ImplantPtr& implant, const ScanBodyFit& fit, float searchHeight) {
    return [=](Design& design, Job& job) -> Status {
        if (!design.teeth.count(tooth)) return {};
        xMarkerRegistration registration = design.implants[tooth];
        registration.implant = implant;
        registration.searchHeight = searchHeight;
        // The search hands back the agreed fit without looking at the scan. Look still needs a
        // scan and a scan body in the library, and still refuses a place that belongs to another
        // tooth.
        return Look(design, job, tooth, registration, [=](const ScanBody&, xPolyData&, Job&) { return fit; });
    };
}

Act<Design> ScanBodies::Replace(int tooth, const ImplantPtr& implant) {
    return [=](Design& design, Job& job) -> Status {
        const xMarkerRegistration* const known = design.implants.Registered(tooth);
        if (!IsImplantReplaceEnabled(known)) return {};
        xMarkerRegistration registration = *known;
        registration.implant = implant;
        // Set before Look, which then lets an imported implant keep its mark though its name
        // changes.
        registration.replaced = true;
        const auto& told = known->implant->Mesh(ImplantPart::CodedMarker);
        if (known->implant->IsCoded() || told) {  // the scan shows no scan body
            const auto under = std::make_shared<xImplantLibraryEntry>(*implant);
            // The new implant takes over the body that was really scanned, so that HasMoved and
            // the removal of markers go on comparing the scan with that. It goes into a copy,
            // because the library entry is shared and const. The transform stays, and nothing is
            // searched.
            under->SetMesh(ImplantPart::CodedMarker, told ? told : known->implant->Mesh(ImplantPart::Marker));
            registration.implant = under;
            Put(design, tooth, registration);
            return {};
        }
        return Look(design, job, tooth, registration,
                    [pose = *known->transform](const ScanBody& body, xPolyData& scan, Job&) {
                        return RefineTurned(body, scan, pose);
                    });
    };
}

Act<Design> ScanBodies::Rotate(int tooth, double angle) {
    return [=](Design& design, Job&) -> Status {
        const xMarkerRegistration* const known = design.implants.Registered(tooth);
        if (!known) return {};
        xMarkerRegistration turned = *known;
        // Turns add up: twice 15 degrees makes 30. The origin, the axis and the sample of the scan
        // stay, so NeedSameScan doesn't take this for a move.
        turned.transform = *known->transform * Turned(angle);
        Put(design, tooth, turned);
        return {};
    };
}

Act<Design> ScanBodies::SetPolygonShape(int tooth, xImplantLibraryEntry::TPolygonShape shape) {
    return [=](Design& design, Job&) -> Status {
        if (!design.implants.Registered(tooth)) return {};
        // Changes a copy, as other teeth may share the same library entry.
        const auto implant = std::make_shared<xImplantLibraryEntry>(*design.implants[tooth].implant);
        implant->polygonShape = shape;
        implant->isPolygonShapeChosen = true;
        design.implants[tooth].implant = implant;
        return {};
    };
}

// The meshes go with the registration, or the bodies would stay on show without an implant.
// Deleting what isn't there succeeds.
Act<Design> ScanBodies::Delete(int tooth) {
    return [=](Design& design, Job&) -> Status {
        design.implants.erase(tooth);
        design.meshes.erase({Roles::ScanBody, tooth});
        design.meshes.erase({Roles::Implant, tooth});
        return {};
    };
}

Act<Design> ScanBodies::SetType(int tooth, Tooth::Type type) {
    return [=](Design& design, Job& job) -> Status {
        const auto known = design.teeth.find(tooth);
        if (known == design.teeth.end()) return {};
        known->second.type = type;
        if (type != Tooth::Type::Pontic) return {};
        // Runs with the new type already set, so this tooth counts as a pontic here: of two teeth
        // with one pontic, making the other a pontic too gives the failure.
        if (std::ranges::all_of(design.teeth, [](const auto& one) { return one.second.type == Tooth::Type::Pontic; }))
            return Fail(Failure::Kind::BadInput, QObject::tr("One tooth at least needs an implant.").toStdString());
        return Delete(tooth)(design, job);
    };
}
