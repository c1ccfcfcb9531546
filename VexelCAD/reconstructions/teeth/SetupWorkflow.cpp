/*
 * Sets up teeth on the scans of one or both jaws. Begin makes a design per jaw with its scan,
 * markers and up direction. The ways to the arranging step then fill it: one of them keeps the
 * scan as gum, others take crowns of a scan segmentation or teeth of a CT, and StandMarked comes
 * last to add what is still missing. From there acts place, mirror and delete teeth, set neck
 * lines and add reference shapes, and MakeTeethLibrary turns one side of the result into a library
 * for both. Acts may meet either jaw, so those meant for one leave the other as it is.
 */
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

#include <vtkLandmarkTransform.h>
#include <vtkMatrix4x4.h>
#include <vtkNew.h>
#include <vtkPoints.h>

#include "VexelCAD/library/dies/Outline.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/models/xModelBuilder.h"
#include "VexelCAD/library/segmentation/ExtractCrown.h"
#include "VexelCAD/library/teeth/OwnTeeth.h"
#include "VexelCAD/library/teeth/StandTeeth.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/reconstructions/segmentation/ToothSegmentation.h"
#include "VexelCAD/reconstructions/steps/JawScans.h"
#include "VexelCAD/reconstructions/teeth/Standing.h"

using namespace SetupWorkflow;
using ml::vec3d;
using Roles::Model;
using teeth::RowTooth;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

bool IsIn(const Design& design, int tooth) {
    return teeth::IsUpper(tooth) == (design.jaw == xDocument::Maxilla);
}

std::vector<RowTooth> RowOf(const SetupDesign& design) {
    std::vector<teeth::PlacedMesh> placed;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Body) placed.push_back({part.second, mesh.get(), design.up});
    return teeth::RowOf(placed);
}

// The axes are brought to length 1, and the centre of the tooth serves as origin.
teeth::ToothPose StandsAt(const RowTooth& tooth) {
    return {normalized(tooth.pose.x), normalized(tooth.pose.y), normalized(tooth.pose.z), tooth.Centre()};
}

/// The way in which it comes off is its upright axis.
teeth::ToothPose StandsAt(const SetupDesign& design, const RowTooth& tooth) {
    teeth::ToothPose pose = StandsAt(tooth);
    // In directions the place of a marker holds a direction, not a point.
    const auto own = std::ranges::find(design.directions, tooth.number, &ToothMarker::tooth);
    if (own == design.directions.end()) return pose;
    pose.z = normalized(vec3d(own->place));
    // Takes from y its part along the new z, so that the axes are at right angles again. With z =
    // (0, 0.6, 0.8) and y = (0, 1, 0) this gives y = (0, 0.8, -0.6), and the cross product below x
    // = (1, 0, 0).
    pose.y = normalized(pose.y - pose.z * dot(pose.y, pose.z));
    pose.x = cross(pose.y, pose.z);
    return pose;
}

/// How a mirror image of the body was moved until it was the other one; nothing when that has another shape.
std::optional<teeth::ToothPose> FindMove(xPolyData& body, const teeth::Midline& midline, xPolyData* other) {
    const auto from = body.Points();
    // Points are paired by their index, so different counts rule out a mirror image at once.
    if (!other || other->Points().size() != from.size()) return {};
    const auto to = other->Points();
    vtkNew<vtkPoints> source, target;
    for (vtkPoints* const points : {source.Get(), target.Get()}) points->SetDataTypeToDouble();
    // Some 200 pairs are enough for the fit: 50,000 points give a step of 250. Below 400 points
    // the step is 1 and all are used.
    const std::size_t step = std::max<std::size_t>(from.size() / 200, 1);
    for (std::size_t i = 0; i < from.size(); i += step) {
        // Mirrored beforehand, since a rigid fit can turn and shift but not reflect.
        source->InsertNextPoint(midline.Mirrored(vec3d(from[i])).data());
        target->InsertNextPoint(vec3d(to[i]).data());
    }
    vtkNew<vtkLandmarkTransform> fit;
    fit->SetModeToRigidBody();
    fit->SetSourceLandmarks(source);
    fit->SetTargetLandmarks(target);
    fit->Update();
    const auto move = teeth::ToothPose::FromMatrix(fit->GetMatrix()->GetData());
    constexpr double same = 0.5;  // mm
    // Equal counts don't prove an equal shape. One pair that ends more than half a millimetre
    // apart rejects the move.
    for (vtkIdType i = 0; i < source->GetNumberOfPoints(); ++i)
        if (distance(move(vec3d(source->GetPoint(i))), vec3d(target->GetPoint(i))) > same) return {};
    return move;
}

/// Where the user would mark the antagonists on the jaw's own scan.
std::vector<ToothMarker> FindAntagonists(const SetupDesign& design, const std::vector<ToothMarker>& markers) {
    std::vector<ToothMarker> places;
    xPolyData* const scan = design.Mesh(Model);
    if (!scan || !scan->HasPointsPolys()) return places;
    const auto tree = scan->polygon_tree();
    constexpr double overlap = 4, farthest = 40;  // mm
    // The ray starts 4 mm beyond the mark, on its up side, and runs back against up, so it also
    // finds a surface that reaches a little past the mark. With up = (0, 0, 1) and a mark at z =
    // 10 it goes from 14 down to -26. A mark whose ray hits nothing gives no place.
    for (const ToothMarker& marker : markers)
        if (const auto hit =
                tree->first_hit({vec3d(marker.place) + normalized(design.up) * overlap, -design.up}, 0, farthest))
            places.push_back({teeth::AntagonistOf(marker.tooth), ml::vec3f(hit.point)});
    return places;
}

/// Who parts the teeth of one jaw needn't part those of the other one.
Status TakeTeethOfAny(SetupDesign& design, Job& job) {
    // The cast to a reference throws if the guest is of another kind, so this act belongs on the
    // way out of the crown segmentation.
    const auto& guest = dynamic_cast<const Reconstruction<SegmentationDesign>&>(*design.guest);
    const auto hasCrown = [](const SegmentationDesign& jaw) {
        return std::ranges::any_of(jaw.meshes,
                                   [](const auto& mesh) { return mesh.first.first == SegmentationWorkflow::Crown; });
    };
    // With crowns in the other jaw alone, this one keeps its scan. With none in either,
    // TakeOwnTeeth runs and reports that there is no crown.
    const bool onlyOther = !hasCrown(guest.TakeJaw(design.jaw)) && std::ranges::any_of(guest.Take(), hasCrown);
    return onlyOther ? SetupWorkflow::KeepScan(design, job) : SetupWorkflow::TakeOwnTeeth(design, job);
}

/// The points of a scan that show teeth, of which there are bodies. Bone around their roots faces them.
ToothLabels FindOn(xPolyData& scan, const std::map<int, MeshPtr>& teeth) {
    constexpr float Near = 0.8f;  // mm: about two voxels of a CT
    // One label per point of the scan, 0 where no tooth is shown.
    ToothLabels labels(scan.Points().size());
    if (!scan.HasPointNormals()) scan.ComputeNormals(false);
    const auto* const normals = reinterpret_cast<const ml::vec3f*>(scan.GetPointNormalsPointer());
    // Teeth come in rising numbers, so a point near two of them ends up with the higher one.
    for (const auto& [number, tooth] : teeth) {
        const auto tree = tooth->polygon_tree();
        const auto places = tooth->Points();
        ml::alg::parallel_for(
            long(labels.size()),
            [&, number = number](long i) {
                // Runs in parallel without a lock: a call writes only the label of its own point.
                const auto hit = tree->closest(scan.Points()[i]);
                if (!hit || hit.distance2 > Near * Near) return;
                const auto [a, b, c] = tooth->Triangles()[hit.id];
                // The cross product is the normal of the nearest triangle. A positive product with
                // the normal of the scan means that both surfaces face the same way.
                if (dot(cross(places[b] - places[a], places[c] - places[a]), normals[i]) > 0)
                    labels[i] = static_cast<unsigned char>(number);
            },
            1024);
    }
    return labels;
}

/// Those of the CT, with their roots.
Status TakeCtTeeth(SetupDesign& design, Job& job) {
    const auto& guest = dynamic_cast<const Reconstruction<ToothDesign>&>(*design.guest);
    std::map<int, MeshPtr> own;
    // A CT may show both jaws and bodies that are no teeth; what stays are the tooth numbers of
    // this jaw.
    for (const auto& [number, tooth] : ToothSegmentation::TeethOf(guest.Take().front()))
        if (number < ToothSegmentation::FirstCustom && IsIn(design, number)) own[number] = tooth;
    // Makes the whole scan the gum first. That is the result for a jaw without teeth in the CT,
    // and what remains when no gum can be cut out below.
    if (const Status kept = SetupWorkflow::KeepScan(design, job); !kept || own.empty()) return kept;
    for (const auto& [number, tooth] : own) {
        design.meshes[{Body, number}] = tooth;
        design.teeth[number];
    }
    // A copy, because FindOn may compute normals on it and the mesh in the design may be shared.
    const xPolyDataPtr scan = MakePolyData();
    scan->DeepCopy(design.Mesh(Model));
    const ToothLabels labels = FindOn(*scan, own);
    if (std::ranges::any_of(labels, [](auto label) { return label != 0; }))
        if (auto gum = ExtractGingiva(scan.get(), labels)) design.Set(Gum, 0, std::move(*gum));
    return {};
}

}  // namespace

// clang-format off
const Workflow<SetupDesign> SetupWorkflow::Table =
    Workflow<SetupDesign>(48, "TeethSetupReconstruction", QT_TR_NOOP("Teeth Setup"), "TeethSetupJaws")
        .use({OtherJaw})
        .step(Markers, QT_TR_NOOP("Set Teeth Markers"), "TeethMarkers").shows({{Model, 1}, {Planned, 1}})
            .next(0, Arrange, QT_TR_NOOP("Teeth Setup"), {KeepScan, StandMarked})
            .next(1, Segmentation, QT_TR_NOOP("Crown Segmentation"))
            .next(2, CtTeeth, QT_TR_NOOP("Tooth Segmentation"))
        .step(Segmentation, QT_TR_NOOP("Crown Segmentation"), "").shows({{Model, 1}}).guest(OpenSegmentation)
            .next(0, Arrange, QT_TR_NOOP("Teeth Setup"), {TakeTeethOfAny, StandMarked})
        .step(CtTeeth, QT_TR_NOOP("Tooth Segmentation"), "").shows({{Model, 1}})
            .guest([](const std::vector<SetupDesign>&) { return ToothSegmentation::Open(); })
            .next(0, Arrange, QT_TR_NOOP("Teeth Setup"), {TakeCtTeeth, StandMarked})
        .step(Arrange, QT_TR_NOOP("Teeth Setup"), "TeethSetup").makes({Body, Gum, ReferencePlane, ReferenceLine})
            .shows({{Gum, 1}, {Body, 1}, {ReferencePlane, 0.75}, {ReferenceLine, 1}});
// clang-format on

Status SetupWorkflow::TakeOwnTeeth(SetupDesign& design, Job&) {
    // Turns the crowns of the segmentation into bodies of this jaw and the rest of its scan into
    // the gum.
    const auto& guest = dynamic_cast<const Reconstruction<SegmentationDesign>&>(*design.guest);
    const SegmentationDesign own = guest.TakeJaw(design.jaw);
    std::vector<teeth::PlacedMesh> found;
    for (const auto& [part, mesh] : own.meshes) {
        if (!(part.first == SegmentationWorkflow::Crown)) continue;
        // Copied, so that later work on the bodies doesn't reach the meshes of the guest.
        xPolyDataPtr body = MakePolyData();
        body->DeepCopy(mesh.get());
        body->ClearNormals();
        // The raw pointer is taken before body is moved into the design. PartTeeth needs it below,
        // when the crowns are complete.
        found.push_back({part.second, body.get(), design.up});
        design.Set(Body, part.second, std::move(body));
        design.teeth[part.second];
    }
    teeth::PartTeeth(found);
    if (found.empty()) return SegmentationWorkflow::NoCrown();
    // Gum that can't be cut out doesn't fail the step; the teeth are there without it.
    if (auto gum = ExtractGingiva(design.Mesh(Model), own.Labels())) design.Set(Gum, 0, std::move(*gum));
    return {};
}

std::unique_ptr<xReconstruction> SetupWorkflow::OpenSegmentation(const std::vector<SetupDesign>& hosts) {
    WorkflowTable::Designs jaws;
    for (const SetupDesign& host : hosts) {
        // Copies just the Design part of the host, so clearing its teeth doesn't touch the setup.
        const auto jaw = std::make_shared<Design>(host);
        jaw->teeth.clear();  // any tooth may be taken
        jaws.push_back(jaw);
    }
    return SegmentationWorkflow::Open(jaws);
}

vec3d SetupWorkflow::FindUp(const Design& design) {
    // A direction shorter than 0.5 counts as not found. Then the bite direction is sought from a
    // plain guess, down for the upper jaw and up for the lower one.
    const vec3d up = xModelBuilder::FindUp(design.Mesh(Model));
    return FindBiteDirection(design.Mesh(Model),
                             ml::length(up) < 0.5 ? vec3d(0, 0, design.jaw == xDocument::Maxilla ? -1 : 1) : up);
}

Result<std::vector<SetupDesign>> SetupWorkflow::Begin(const WorkflowCase& material) {
    // Checked before any scan is taken, so a tooth without a scan of its jaw is named to the user
    // and not left out silently.
    for (const auto& [number, kind] : material.teeth)
        if (!(teeth::IsUpper(number) ? material.upperJaw : material.lowerJaw))
            return Fail(
                Failure::Kind::BadInput,
                QObject::tr("Tooth %1 needs a scan of its jaw. Choose one.").arg(ToothText(number)).toStdString());
    return TakeJawScans<SetupDesign>(material).map([&material](std::vector<SetupDesign> designs) {
        for (SetupDesign& design : designs) {
            design.step = Markers;
            const bool upper = design.jaw == xDocument::Maxilla;
            // The opposing scan is kept beside the own one, since PlaceTeeth stands teeth in bite
            // with it.
            if (const MeshPtr& other = upper ? material.lowerJaw : material.upperJaw)
                design.meshes[{OtherJaw, 0}] = other;
            for (const auto& [number, place] : material.markers)
                if (IsIn(design, number)) design.markers.push_back({number, place});
            for (const auto& [number, tooth] : material.standing)
                if (IsIn(design, number)) design.meshes[{Planned, number}] = tooth;
            // Needs the scan that TakeJawScans has put into the design.
            design.up = FindUp(design);
        }
        return designs;
    });
}

Status SetupWorkflow::KeepScan(SetupDesign& design, Job&) {
    // The gum becomes the same mesh as the scan, not a cut one. FindNeckLines recognises this by
    // the equal hash.
    const MeshPtr scan = design.Shared(Model);
    if (!scan) return Fail(Failure::Kind::NotFound, Tr("There is no scan of the jaw any more."));
    design.meshes[{Gum, 0}] = scan;
    return {};
}

Status SetupWorkflow::StandMarked(SetupDesign& design, Job& job) {
    std::set<int> wanted;
    // Goes over a copy of the map, as the loop adds bodies to the original.
    for (const auto& [part, mesh] : std::map(design.meshes)) {
        // A body that is already there, say from the segmentation, goes before the planned one.
        if (!(part.first == Planned) || design.Mesh(Body, part.second)) continue;
        design.meshes[{Body, part.second}] = mesh;
        design.teeth[part.second];
    }
    // Teeth of the design and marked ones are put together, and the set removes doubles.
    // StandMissing gets them all, also those that have a body by now.
    for (const auto& [number, kind] : design.teeth) wanted.insert(number);
    for (const ToothMarker& marker : design.markers) wanted.insert(marker.tooth);
    return StandMissing(design, wanted, job);
}

Act<SetupDesign> SetupWorkflow::SetMarkers(int jaw, TeethMarks marks) {
    return [=](SetupDesign& design, Job&) -> Status {
        // Who marks the jaw itself knows better than the other one.
        constexpr std::size_t Enough = 3;
        if (design.jaw == jaw) {
            // Has to be read before the next line overwrites the markers.
            const bool knew = design.markers.size() >= Enough;
            static_cast<TeethMarks&>(design) = marks;
            // Guides derived from the other jaw go when the own marks reach three: a change from 2
            // to 3 clears them, one from 3 to 4 doesn't.
            if (!knew && marks.markers.size() >= Enough) design.guides.clear();
        } else if (design.markers.empty() && !design.teeth.empty()) {
            // The other jaw gets guides only while it has no marks of its own but has teeth to
            // place.
            design.guides = FindAntagonists(design, marks.markers);
        }
        return {};
    };
}

Act<SetupDesign> SetupWorkflow::PlaceTeeth(LibraryTeeth teeth, QString library) {
    return [=](SetupDesign& design, Job&) -> Status {
        teeth::JawRoom room{.up = design.up, .scan = design.Mesh(Model)};
        // Teeth about to be exchanged are handed over apart from those that stay, so that the new
        // ones can go by their places.
        for (const RowTooth& tooth : RowOf(design))
            (teeth.count(tooth.number) ? room.replaced : room.standing).push_back(tooth);
        for (const ToothMarker& marker : design.markers)
            if (!design.Mesh(Body, marker.tooth)) room.marks.push_back({marker.tooth, ml::vec3d(marker.place)});
        // A guide counts only for a tooth with neither a mark of its own nor a body.
        for (const ToothMarker& guide : design.guides)
            if (!std::ranges::count(design.markers, guide.tooth, &ToothMarker::tooth) &&
                !design.Mesh(Body, guide.tooth))
                room.marks.push_back({guide.tooth, ml::vec3d(guide.place)});
        std::map<int, xPolyData*> fresh;
        // The given teeth may belong to both jaws, and this design takes its own.
        for (const auto& [number, tooth] : teeth)
            if (IsIn(design, number)) fresh[number] = tooth->pontic.get();
        const auto stood = teeth::StandInBite(fresh, room, design.Mesh(OtherJaw));
        // Nothing in the design has changed up to here, so a failure leaves it as it was.
        if (!stood) return tl::unexpected(stood.error());
        for (const RowTooth& tooth : *stood) {
            design.Set(Body, tooth.number, teeth::PlacedTooth(teeth.at(tooth.number)->pontic.get(), tooth.pose));
            design.teeth[tooth.number];
            // The old source and neck places belonged to the body that was just replaced. With an
            // empty library name the tooth stays without a source.
            design.sources.erase(tooth.number);
            std::erase_if(design.necks, [&](const teeth::NeckPlace& place) { return place.tooth == tooth.number; });
            if (!library.isEmpty()) design.sources[tooth.number] = library;
        }
        return {};
    };
}

Act<SetupDesign> SetupWorkflow::DeleteTeeth(std::vector<int> teeth) {
    return [=](SetupDesign& design, Job&) -> Status {
        // Erasing a tooth that isn't there does nothing, so one list can go to both jaws.
        for (const int tooth : teeth) {
            design.teeth.erase(tooth);
            design.meshes.erase({Body, tooth});
        }
        return {};
    };
}

Result<teeth::Midline> SetupWorkflow::FindMidline(const SetupDesign& design) {
    return teeth::FindMidline(RowOf(design));
}

Act<SetupDesign> SetupWorkflow::MirrorTeeth(int jaw, bool fromRight, const teeth::Midline& plane) {
    return [=](SetupDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        // The row is taken once before the loop, so bodies set below aren't mirrored back. From
        // the right, 14 gives a new 24 and replaces one that stood there; a tooth without a
        // partner on the chosen side stays.
        for (const RowTooth& tooth : RowOf(design)) {
            if (teeth::IsRight(tooth.number) != fromRight) continue;
            const int other = teeth::MirroredNumber(tooth.number);
            design.Set(Body, other, teeth::MirroredBody(design.Mesh(Body, tooth.number), plane));
            design.teeth[other];
        }
        return {};
    };
}

std::vector<NeckLine> SetupWorkflow::FindNeckLines(const SetupDesign& design) {
    std::vector<NeckLine> lines;
    // On a whole scan it would be the neighbours' crowns that reach a tooth.
    xPolyData *gum = design.Mesh(Gum), *const scan = design.Mesh(Model);
    // Equal hashes mean that the gum is still the whole scan, as KeepScan leaves it. The lines are
    // then found without gum.
    if (gum && scan && gum->GetHash(0) == scan->GetHash(0)) gum = nullptr;
    // Two poses are in use: the line is sought along the tooth's own axes, while the result
    // carries the one turned to the direction in which it comes off.
    for (const RowTooth& tooth : RowOf(design))
        lines.push_back(
            {tooth.number, StandsAt(design, tooth),
             teeth::FindNeckLine(tooth.number, design.Mesh(Body, tooth.number), StandsAt(tooth), gum, design.necks)});
    return lines;
}

Act<SetupDesign> SetupWorkflow::SetNeckLines(int jaw, std::map<int, std::vector<ml::vec3f>> lines) {
    return [=](SetupDesign& design, Job&) -> Status {
        for (const auto& [tooth, line] : lines) {
            // Null for the other jaw too, so that lines for it are passed over along with those
            // for teeth without a body.
            xPolyData* const body = design.jaw == jaw ? design.Mesh(Body, tooth) : nullptr;
            if (!body) continue;
            // The former places of the tooth go first, or the old and the new line would mix.
            std::erase_if(design.necks, [tooth = tooth](const teeth::NeckPlace& p) { return p.tooth == tooth; });
            const auto places = teeth::KeepNeckLine(tooth, body, line);
            design.necks.insert(design.necks.end(), places.begin(), places.end());
        }
        return {};
    };
}

bool SetupWorkflow::IsReplaced(const SetupDesign& design, const Role& before, int tooth) {
    xPolyData *const old = design.Mesh(before, tooth), *const now = design.Mesh(Body, tooth);
    // Compares the triangles and not the points: a tooth that was moved or reshaped with the same
    // triangles is not replaced, one from another mesh is. Where either body is missing the answer
    // is no.
    return old && now && !std::ranges::equal(old->Triangles(), now->Triangles());
}

std::function<bool(const SetupDesign&)> SetupWorkflow::HasReplaced(const Role& before) {
    return [before](const SetupDesign& design) {
        return std::ranges::any_of(design.teeth,
                                   [&](const auto& tooth) { return IsReplaced(design, before, tooth.first); });
    };
}

Status SetupWorkflow::RememberNecks(SetupDesign& design, Job&) {
    // The first half of a pair with KeepNecks. It has to run while the old bodies are in place,
    // because it stores the points of their lines, each with its tooth.
    design.formerNecks.clear();
    for (const NeckLine& line : FindNeckLines(design))
        for (const ml::vec3f& p : line.points) design.formerNecks.push_back({line.tooth, p});
    return {};
}

Act<SetupDesign> SetupWorkflow::KeepNecks(const Role& before) {
    return [before](SetupDesign& design, Job& job) -> Status {
        std::map<int, std::vector<ml::vec3f>> lines;
        // Only replaced teeth get their old line back. Its points keep their stored order, and
        // with it the course of the line.
        for (const ToothMarker& place : design.formerNecks)
            if (IsReplaced(design, before, place.tooth)) lines[place.tooth].push_back(place.place);
        return SetNeckLines(design.jaw, std::move(lines))(design, job);
    };
}

void ToothSources::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QStringList all;
    // Gives entries such as "11=Name;21=Name", which Read takes apart again.
    for (const auto& [tooth, library] : *this) all << QString("%1=%2").arg(tooth).arg(library);
    xSerializeLibrary::WriteString(document, parent, name, all.join(';'));
}

void ToothSources::Read(const QDomElement& element) {
    QString all;
    // Returns before clearing, so a failed read leaves the entries as they are.
    if (!xSerializeLibrary::ReadString(element, all)) return;
    clear();
    // Splits at the first equals sign only: "11=A=B" gives tooth 11 and the library "A=B".
    for (const QString& one : all.split(';', Qt::SkipEmptyParts))
        (*this)[one.section('=', 0, 0).toInt()] = one.section('=', 1);
}

QString SetupDesign::PlaceOf(const Part& part) const {
    // Planes and lines are counted 1, 2, 3, so their number must not be shown as a tooth.
    const bool counted = part.first == ReferencePlane || part.first == ReferenceLine;
    return counted ? QString::number(part.second) : ToothText(part.second);
}

int SetupWorkflow::LastReference(const SetupDesign& design, const Role& kind) {
    // 0 means that there is none, and the first one added gets 1.
    int last = 0;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == kind) last = std::max(last, part.second);
    return last;
}

Result<xPolyDataPtr> SetupWorkflow::MakeReferencePlane(const std::vector<vec3d>& places) {
    vec3d middle, normal;
    // Needs at least one point; the middle is their mean.
    for (const vec3d& p : places) middle += p / static_cast<double>(places.size());
    for (std::size_t i = 0; i < places.size(); ++i) {
        const vec3d part = cross(places[i] - middle, places[(i + 1) % places.size()] - middle);
        // Adds up the normals of the triangles between the middle and two successive points. Those
        // that point the other way are turned, so they don't cancel out when the points were set
        // in a crossing order.
        normal += dot(part, normal) < 0 ? -part : part;
    }
    // The length is twice the area that was summed up. For (0, 0, 0), (3, 0, 0) and (0, 3, 0) it
    // is 3 + 3 + 3 = 9; for points in a line it is near 0 and gives no direction.
    if (length(normal) < 1) return Fail(Failure::Kind::BadInput, Tr("The points lie in a line. Choose others."));
    normal = normalized(normal);
    constexpr double half = 50;  // mm
    // The helper axis changes to y when the normal lies close to x, where the cross product would
    // nearly vanish. Both x and y end up 50 mm long, which makes a square of 100 mm.
    const vec3d x = normalized(cross(std::abs(normal.x) < .9 ? vec3d(1, 0, 0) : vec3d(0, 1, 0), normal)) * half;
    const vec3d y = cross(normal, x);
    vtkNew<vtkPoints> corners;
    // The corners go round the square, so that both triangles face along the normal.
    for (const vec3d& corner : {-x - y, x - y, x + y, y - x}) corners->InsertNextPoint((middle + corner).data());
    xPolyDataPtr plane = MakePolyData();
    plane->SetPoints(corners);
    plane->SetPolys(ml::vtk::memory::make_polys(std::vector<ml::triangle_ids>{{0, 1, 2}, {0, 2, 3}}));
    plane->ComputeNormals(false);
    return plane;
}

Act<SetupDesign> SetupWorkflow::AddReferencePlane(int jaw, std::vector<vec3d> places) {
    return [=](SetupDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        // A failure of MakeReferencePlane passes through map as it is, and no number is used up.
        return MakeReferencePlane(places).map([&](xPolyDataPtr plane) {
            design.Set(ReferencePlane, LastReference(design, ReferencePlane) + 1, std::move(plane));
        });
    };
}

Act<SetupDesign> SetupWorkflow::AddReferenceLine(int jaw, std::vector<vec3d> places) {
    return [=](SetupDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        // Needs at least one point. Only the first and the last count, those between them have no
        // effect.
        const vec3d from = places.front(), along = places.back() - from;
        if (length(along) < 1) return Fail(Failure::Kind::BadInput, Tr("The points lie too close. Choose others."));
        constexpr double Radius = 1;  // mm
        // Equal radii at the height 0 and at the full length give a rod of even thickness between
        // the two points.
        const std::array<std::array<double, 2>, 2> profile{{{Radius, 0}, {Radius, length(along)}}};
        design.Set(ReferenceLine, LastReference(design, ReferenceLine) + 1,
                   MakeRoundBody({ml::vec3f(from), ml::vec3f(normalized(along))}, profile));
        return {};
    };
}

Act<SetupDesign> SetupWorkflow::DuplicateLastReference(int jaw, const Role& kind) {
    return [=](SetupDesign& design, Job&) -> Status {
        const int last = LastReference(design, kind);
        // The copy lies exactly on its original, under the next number.
        if (design.jaw != jaw || !last) return {};
        xPolyDataPtr copy = MakePolyData();
        copy->DeepCopy(design.Mesh(kind, last));
        design.Set(kind, last + 1, std::move(copy));
        return {};
    };
}

Act<SetupDesign> SetupWorkflow::RemoveLastReference(int jaw, const Role& kind) {
    return [=](SetupDesign& design, Job&) -> Status {
        // Without a reference the number is 0, which the acts above don't give out, so nothing is
        // erased.
        if (design.jaw == jaw) design.meshes.erase({kind, LastReference(design, kind)});
        return {};
    };
}

Act<SetupDesign> SetupWorkflow::RemoveAllReferences(int jaw, const Role& kind) {
    return [=](SetupDesign& design, Job&) -> Status {
        if (design.jaw == jaw) std::erase_if(design.meshes, [&](const auto& own) { return own.first.first == kind; });
        return {};
    };
}

Result<bool> SetupWorkflow::FindFullerSide(std::span<const int> teeth) {
    // Indexed by quadrant, 1 to 4; index 0 stays unused.
    std::array<int, 5> count{};
    for (const int tooth : teeth) ++count[teeth::QuadrantOf(tooth)];
    constexpr int enough = 7;
    // One quadrant with seven teeth will do, whichever it is. Seven spread over two quadrants
    // won't.
    if (*std::ranges::max_element(count) < enough)
        return Fail(Failure::Kind::BadInput, Tr("Left or right arch teeth have to be segmented."));
    // Quadrants 1 and 4 are the right side. On a tie the right one wins.
    return count[1] + count[4] >= count[2] + count[3];
}

Result<OwnLibrary> SetupWorkflow::MakeTeethLibrary(const std::vector<SetupDesign>& designs, Job& job) {
    std::vector<RowTooth> all;
    std::map<int, teeth::ToothPose> stand;
    std::map<int, xPolyData*> bodies;
    std::map<int, std::vector<ml::vec3f>> necks;
    std::vector<int> numbers;
    // Gathers both jaws first, since the side and the midline are judged over all teeth together.
    for (const SetupDesign& design : designs) {
        for (NeckLine& line : FindNeckLines(design)) necks[line.tooth] = std::move(line.points);
        for (const RowTooth& tooth : RowOf(design)) {
            all.push_back(tooth);
            stand[tooth.number] = StandsAt(design, tooth);
            bodies[tooth.number] = design.Mesh(Body, tooth.number);
            numbers.push_back(tooth.number);
        }
    }
    const auto fuller = FindFullerSide(numbers);
    // Asked even when the user chose a side. It also ends the call when there are no designs,
    // before front() is used below.
    if (!fuller) return tl::unexpected(fuller.error());
    const auto midline = teeth::FindMidline(all);
    if (!midline) return tl::unexpected(midline.error());
    const double chosen = designs.front().mirrorNormal.x;
    // The sign of x in the mirror normal is the chosen side, positive for right. 0 means no
    // choice, and the fuller side is taken.
    const bool right = chosen != 0 ? chosen > 0 : *fuller;
    OwnLibrary own;
    for (const RowTooth& tooth : all) {
        if (job.IsCancelled()) return Cancelled();
        if (teeth::IsRight(tooth.number) != right) continue;
        const int other = teeth::MirroredNumber(tooth.number);
        const teeth::ToothPose& stands = stand.at(tooth.number);
        auto made = teeth::MakeLibraryTooth(tooth.number, bodies[tooth.number], stands, necks[tooth.number]);
        if (!made) return tl::unexpected(made.error());
        // The mirrored tooth has to be made first, as the next line moves the original away.
        own.teeth[other] = std::make_shared<const teeth::LibraryTooth>(teeth::MirroredTooth(*made));
        own.teeth[tooth.number] = std::make_shared<const teeth::LibraryTooth>(std::move(*made));
        own.library.teeth.push_back({tooth.number, stands});
        const auto beside = bodies.find(other);
        // When the body opposite is a mirror image that was moved, the library tooth stands where
        // that body does. With another shape or no body, value_or gives the identity, and it
        // stands at the plain mirrored place.
        const auto move = FindMove(*bodies[tooth.number], *midline, beside == bodies.end() ? nullptr : beside->second);
        own.library.teeth.push_back({other, move.value_or(teeth::ToothPose()) * midline->Mirrored(stands)});
        job.Report(static_cast<double>(own.teeth.size()) / static_cast<double>(all.size() + 1));
    }
    return own;
}

void SetupWorkflow::Register() {
    Workflows::Register<SetupDesign>(
        Table, "TeethSetup",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation</ul>"), Begin);
}
