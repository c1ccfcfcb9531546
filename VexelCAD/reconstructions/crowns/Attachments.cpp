/*
 * Keeps the attachments that the user places on crowns, and makes them part of the finished bodies
 * or cuts them out. Each has a number, under which `attachments` holds how it is to be used and
 * `meshes` its body and, where given, housing and matrix. AddAttachment gives out the number,
 * SubtractAttachments tries each one on every finished body and removes those that went in, and
 * NeedNoAttachments asks about what is left. The acts are bound to a jaw and leave a design of the
 * other one as it is, without an error.
 */
#include "VexelCAD/reconstructions/crowns/Attachments.h"

#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

using namespace CrownWorkflow;

namespace {

// AddAttachment pairs these by index with its own list of meshes, so both have to keep the same
// order.
constexpr std::array Parts{Attachment, AttachmentHousing, AttachmentMatrix};

// Erasing what isn't there does nothing, so an unknown number or a missing housing is no error. It
// changes both maps, so nobody may be walking through either of them meanwhile.
void Remove(CrownDesign& design, int number) {
    for (const Role& role : Parts) design.meshes.erase({role, number});
    design.attachments.erase(number);
}

/// Those that the user has deleted among the objects don't count.
std::vector<int> Standing(const CrownDesign& design) {
    std::vector<int> numbers;
    for (const auto& [number, how] : design.attachments)
        if (design.Mesh(Attachment, number)) numbers.push_back(number);
    return numbers;
}

// `ends` holds for each line the index behind its last point, counted over all points so far.
// Lines of 3 and 2 points give 3 and 5, and one of 4 that is added later gives 9.
void Keep(MillingCurves& known, xPolyData* curves) {
    const auto lines = curves->Lines();
    for (int i = 0; i < lines.size(); ++i) {
        for (const long long id : lines[i]) known.points.push_back(curves->Points()[id]);
        known.ends.push_back(static_cast<int>(known.points.size()));
    }
}

/// What the body has on the attachment's surface now.
void Protect(CrownDesign& design, int body, xPolyData* made, xPolyData* attachment) {
    constexpr float Same = 0.01f;
    const auto tree = attachment->polygon_tree();
    // The search takes the squared distance. Points are added to those of earlier attachments on
    // the same body.
    for (const ml::vec3f& p : made->Points())
        if (tree->closest(p, Same * Same)) design.cutSurfaces[body].push_back(p);
}

/// Whether the body took it over.
bool Join(CrownDesign& design, int number, int body, AttachmentReport& report, Job& job) {
    // A false with an entry in `refused` means that it can't be done, one without that the two
    // don't meet. SubtractAttachments tells them apart by this.
    const BarAttachment how = design.attachments.at(number);
    xPolyData* const attachment = design.Mesh(Attachment, number);
    const std::vector<int> teeth = design.TeethOf(body);
    const xPolyDataPtr inside = design.InsideOf(teeth);
    const QString name = QObject::tr("%1 with attachment %2").arg(TeethName(teeth)).arg(number);
    // Only what is added may not reach the inside, where the crown has to fit. A crown without an
    // inside has nothing to check.
    if (!how.subtract && inside->HasPointsPolys() &&
        !inside->polygon_tree()->close_pairs(*attachment->polygon_tree(), 0).empty()) {
        report.refused << name + ": " + QObject::tr("it would reach the inside.");
        return false;
    }
    const xPolyDataPtr fine = MakePolyData();  // the body gets its triangles
    constexpr float Longest = 0.4f;
    // Where it can't be subdivided, the attachment is used with the triangles it has.
    if (!xMeshLibrary::AdaptiveSubdivide(attachment, fine.get(), Longest)) fine->ShallowCopy(attachment);
    auto made = milling::Attach(design.Mesh(Finished, body), fine.get(), how.subtract, design.attachmentRoundness,
                                inside.get(), job);
    if (!made) report.refused << name + ": " + QString::fromStdString(made.error().text);
    // An empty result isn't a failure and is left without a message.
    if (!made || !*made) return false;
    Keep(design.attached[body], (*made)->curves.get());
    if (how.protect) Protect(design, body, (*made)->body.get(), attachment);
    if (!(*made)->isRounded) report.sharp << name;
    // Only a cut can take away from the minimal thickness, so this is reported for each tooth
    // whose shell it touches, but doesn't prevent the cut.
    for (const int tooth : teeth)
        if (xPolyData* const shell = design.Mesh(MinimalThickness, tooth);
            shell && how.subtract && !shell->polygon_tree()->close_pairs(*attachment->polygon_tree(), 0).empty())
            report.thinned << ToothText(tooth);
    // Last, as the body is moved away here and Protect still needs it.
    design.Set(Finished, body, std::move((*made)->body));
    return true;
}

}  // namespace

// Overlapping parts are united in a deep copy, so the mesh that was passed in stays unchanged.
Result<MeshPtr> CrownWorkflow::MakeSolid(const MeshPtr& body, Job& job) {
    if (!body || !xMeshLibrary::IsMeshClosed(body.get()))
        return Fail(Failure::Kind::BadInput, QObject::tr("An attachment has to be a closed body.").toStdString());
    MeshPtr solid(MakePolyData());
    solid->DeepCopy(body.get());
    if (Status united = UniteOverlaps(solid.get(), job); !united) return tl::unexpected(united.error());
    return solid;
}

Act<CrownDesign> CrownWorkflow::AddAttachment(int jaw, const PlacedAttachment& placed) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        const auto body = MakeSolid(placed.body, job);
        if (!body) return tl::unexpected(body.error());
        // Clears out what the user has deleted before a number is chosen, so that those no longer
        // count. The loop goes over a copy of the map, because Remove erases from the original.
        const std::vector<int> standing = Standing(design);
        for (const auto& [number, how] : PerTooth<BarAttachment>(design.attachments))
            if (!std::ranges::count(standing, number)) Remove(design, number);
        constexpr int Last = 48;
        // One above the highest, without filling gaps: after 1 and 3 comes 4. Tooth numbers are
        // skipped, so 10 is followed by 19 and 20 by 29, and after 40 comes 49, which is too high.
        int number = design.attachments.empty() ? 1 : design.attachments.rbegin()->first + 1;
        while (teeth::IsToothNumber(number)) ++number;
        if (number > Last) return Fail(Failure::Kind::BadInput, QObject::tr("There are too many.").toStdString());
        design.attachments[number] = placed.how;
        const std::array meshes{*body, placed.housing, placed.matrix};
        for (std::size_t i = 0; i < Parts.size(); ++i)
            if (meshes[i]) design.meshes[{Parts[i], number}] = meshes[i];
        return {};
    };
}

// Without `lastBought` all of them go. With it only the newest of that kind goes, which is the one
// with the highest number: of 1 bought, 2 not and 3 bought, false removes 2 and true removes 3.
Act<CrownDesign> CrownWorkflow::RemoveAttachments(int jaw, std::optional<bool> lastBought) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (design.jaw != jaw) return {};
        std::vector<int> numbers = Standing(design);
        std::ranges::reverse(numbers);
        for (const int number : numbers) {
            if (lastBought && design.attachments.at(number).bought != *lastBought) continue;
            Remove(design, number);
            if (lastBought) break;
        }
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::RemoveAttachment(int jaw, int number) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (design.jaw == jaw) Remove(design, number);
        return {};
    };
}

// The caller shares the report to read it afterwards, and it must not be null.
Act<CrownDesign> CrownWorkflow::SubtractAttachments(int jaw, float roundness,
                                                    std::shared_ptr<AttachmentReport> report) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        // Has to be set before the first Join, which reads it from the design.
        design.attachmentRoundness = roundness;
        // Gathered beforehand, since Join puts new bodies into the same map.
        std::vector<int> bodies;
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Finished) bodies.push_back(part.second);
        for (const int number : Standing(design)) {
            const auto refused = report->refused.size();
            bool joined = false;
            for (const int body : bodies) {
                // Join stands on the right of |=, so it runs for each body even after one has
                // taken the attachment: it may reach into several crowns. Each one meets the body
                // as the earlier attachments have left it.
                joined |= Join(design, number, body, *report, job);
                // The bodies changed so far are already in the design when this returns.
                if (job.IsCancelled()) return Cancelled();
            }
            // One crown that takes it is enough for it to go, even if another refused. Refused by
            // some and taken by none, it stays with the messages from Join. Only if the count of
            // those hasn't grown did it touch nothing.
            if (joined) {
                report->cut << QString::number(number);
                Remove(design, number);
            } else if (report->refused.size() == refused) {
                report->apart << QString::number(number);
            }
        }
        return {};
    };
}

Status CrownWorkflow::NeedNoAttachments(CrownDesign& design, Job&) {
    if (Standing(design).empty()) return {};
    return design.Confirm(QObject::tr("There are attachments that didn't become part of the crowns, as they weren't "
                                      "finalized. Go on without them?")
                              .toStdString());
}
