/*
 * Turns the files that another program has written for a denture into a workflow case with a base
 * and separate teeth for each jaw. A denture without listed bodies is built from its surfaces; one
 * with them is sorted into bases and teeth. Both ways give jaws that still lie in the foreign
 * frame. These are then set upright and stacked, and each move is also applied to the jaw's pose
 * and pocket lines, so that both still fit the meshes when OriginOf keeps them for the base.
 */
#include "VexelCAD/reconstructions/dentures/ImportedDenture.h"

#include <QFile>
#include <QFileInfo>
#include <cmath>
#include <numbers>

#include "VexelCAD/io/meshes/MeshLoaders.h"
#include "VexelCAD/library/dentures/ClosePockets.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/reconstructions/dentures/ForeignDenture.h"

using ml::vec3d;
using ml::vec3f;
using teeth::ToothPose;

namespace {

constexpr float PocketGap = 0.4f;  ///< mm; no program leaves more between a tooth and its pocket

/// One jaw, still in the other program's frame.
struct Jaw {
    bool upper = false;
    xPolyDataPtr base;
    std::map<int, xPolyDataPtr> teeth;
    std::map<int, std::vector<vec3f>> pockets;
    vec3d up{0, 0, 1};
    ToothPose turn;    ///< to how the patient lies
    // Each move is multiplied from the left, so this takes a point straight from the foreign frame
    // to where it lies now.
    ToothPose placed;  ///< all that has moved it
};

Result<xPolyDataPtr> Load(const QString& path) {
    xPolyDataPtr mesh = MakePolyData();
    if (const Status loaded = xFileUtils::STLLoad(path, mesh.get(), false); !loaded)
        return tl::unexpected(loaded.error());
    return mesh;
}

// Without an origin it is the mean of the pocket's points: (0, 0, 0), (2, 0, 0) and (1, 3, 0) give
// (1, 1, 0). A tooth with neither is put far away, so that teeth with a known place win over it.
vec3f PlaceOf(const ForeignDenture::Tooth& tooth) {
    if (tooth.origin) return *tooth.origin;
    vec3f sum;
    for (const vec3f& p : tooth.pocket) sum += p;
    return tooth.pocket.empty() ? vec3f(1e9f, 0, 0) : sum / static_cast<float>(tooth.pocket.size());
}

// Needs the jaw's teeth to be filled in, as pocket lines of other numbers are left out. So are
// those with fewer than three points, which enclose nothing.
void TakeMargins(Jaw& jaw, const ForeignDenture& denture) {
    for (const ForeignDenture::Tooth& tooth : denture.teeth)
        if (jaw.teeth.count(tooth.number) && tooth.pocket.size() > 2) jaw.pockets[tooth.number] = tooth.pocket;
    // The first tooth of this jaw with a way off decides for the whole jaw; a zero one can't be
    // normalized and is passed over.
    for (const ForeignDenture::Tooth& tooth : denture.teeth)
        if (teeth::IsUpper(tooth.number) == jaw.upper && tooth.off && length(*tooth.off) > 0)
            return void(jaw.up = normalized(vec3d(*tooth.off)));
}

/// Of its surfaces. Nothing when caps, pockets and teeth don't belong together.
Result<std::optional<Jaw>> JoinSurfaces(const ForeignDenture& denture, Job& job) {
    Jaw jaw;
    // A single lower tooth makes it a lower jaw. Without teeth this is true, but then the counts
    // below don't match and no jaw is made.
    jaw.upper = std::ranges::all_of(denture.teeth, teeth::IsUpper, &ForeignDenture::Tooth::number);
    std::map<QString, xPolyDataPtr> surfaces;
    for (const auto& [name, path] : denture.surfaces) {
        auto mesh = Load(path);
        if (!mesh) return tl::unexpected(mesh.error());
        surfaces[name] = std::move(*mesh);
    }
    std::vector<xPolyDataPtr> caps, pockets;
    xMeshLibrary::ExtractMeshes(surfaces["TopCaps"].get(), caps, false);
    xMeshLibrary::ExtractMeshes(surfaces["BasePockets"].get(), pockets, false);
    // With 14 caps and 13 pockets, for example, the denture is left out without an error, and the
    // import goes on with the next.
    if (caps.empty() || caps.size() != pockets.size() || caps.size() != denture.teeth.size()) return std::nullopt;
    for (const xPolyDataPtr& cap : caps) {
        if (job.IsCancelled()) return Cancelled();
        const vec3f middle(vec3d(cap->GetCenter()));
        const auto& tooth = *std::ranges::min_element(
            denture.teeth, {}, [&](const ForeignDenture::Tooth& one) { return distance2(PlaceOf(one), middle); });
        const auto tree = cap->polygon_tree();
        // The pocket that comes closest to the cap's surface. Neighbours may touch the same cap
        // and tie, so the distance between the centres decides second.
        const auto& pocket = *std::ranges::min_element(pockets, {}, [&](const xPolyDataPtr& one) {
            float nearest = 1e9f;
            for (const vec3f& p : one->Points()) nearest = std::min(nearest, tree->closest(p).distance2);
            return std::pair(nearest, distance2(vec3f(vec3d(one->GetCenter())), middle));
        });
        auto whole = dentures::CloseTooth(cap.get(), pocket.get());
        if (!whole) return tl::unexpected(whole.error());
        jaw.teeth[tooth.number] = std::move(*whole);
    }
    const xPolyDataPtr shell = MakePolyData();
    xMeshLibrary::MergePolys({surfaces["BaseTop"].get(), surfaces["BaseBottom"].get()}, shell.get(), false, false);
    auto base = dentures::ClosePockets(shell.get(), {}, 0, job);
    if (!base) return tl::unexpected(base.error());
    jaw.base = std::move(*base);
    TakeMargins(jaw, denture);
    // The right-hand turn comes first: (1, 2, 3) of an upper jaw goes to (-1, 2, -3) and then to
    // (1, -2, -3). In a lower jaw it becomes (-1, -2, 3).
    jaw.turn = teeth::Rotation({0, 0, 1}, 180, {});
    if (jaw.upper) jaw.turn = jaw.turn * teeth::Rotation({0, 1, 0}, 180, {});
    return jaw;
}

/// Of bodies that construction infos list.
Result<std::vector<Jaw>> JoinBodies(const ForeignDenture& denture, Job& job) {
    std::vector<Jaw> jaws;
    std::map<int, xPolyDataPtr> bodies;
    for (const ForeignDenture::File& file : denture.files) {
        if (job.IsCancelled()) return Cancelled();
        std::vector<int> own;
        std::ranges::copy_if(file.teeth, std::back_inserter(own), [&](int number) {
            return std::ranges::count(denture.teeth, number, &ForeignDenture::Tooth::number) > 0;
        });
        // Bodies are kept by a single number, so a tooth must name exactly one that the denture
        // knows. A base needs at least one, as its numbers tell the jaw.
        const bool isTooth = file.type == "ProstheticTooth" && own.size() == 1,
                   isBase = file.type == "AdaptedProstheticBase" && !own.empty();
        if ((!isTooth && !isBase) || file.path.isEmpty()) continue;
        auto mesh = Load(file.path);
        if (!mesh) return tl::unexpected(mesh.error());
        if (isTooth) {
            bodies[own.front()] = std::move(*mesh);
            continue;
        }
        Jaw& jaw = jaws.emplace_back();
        jaw.upper = std::ranges::all_of(own, teeth::IsUpper);
        jaw.base = std::move(*mesh);
        jaw.turn = teeth::Rotation({0, 0, 1}, 180, {}) * file.turn.value_or(ToothPose());
    }
    // Runs after all files are loaded, since a tooth may be listed before or after its base.
    for (Jaw& jaw : jaws) {
        std::vector<xPolyData*> own;
        for (auto& [tooth, body] : bodies)
            if (teeth::IsUpper(tooth) == jaw.upper) own.push_back((jaw.teeth[tooth] = std::move(body)).get());
        // Bodies given to this jaw are null now. Left in, they would go to another base of the
        // same jaw as teeth; without them that base stays toothless and is dropped below.
        std::erase_if(bodies, [](const auto& one) { return !one.second; });
        // Must come before TakeMargins: only the default is to be turned round, not a direction
        // that a tooth tells.
        if (jaw.upper) jaw.up = -jaw.up;
        TakeMargins(jaw, denture);
        auto base = dentures::ClosePockets(jaw.base.get(), own, PocketGap, job);
        if (!base) return tl::unexpected(base.error());
        jaw.base = std::move(*base);
    }
    std::erase_if(jaws, [](const Jaw& jaw) { return jaw.teeth.empty(); });
    return jaws;
}

// The points change in place, so the mesh has to be told, and its stored normals go because they
// would still point the old way.
void Move(xPolyData& mesh, const ToothPose& by) {
    for (vec3f& p : mesh.Points()) p = vec3f(by(vec3d(p)));
    mesh.PointsModified();
    mesh.ClearNormals();
}

using Box = std::array<double, 6>;
Box BoxOf(const Jaw& jaw) {
    Box box;
    jaw.base->GetBounds(box.data());
    for (const auto& [tooth, body] : jaw.teeth) {
        double own[6];
        body->GetBounds(own);
        for (int i = 0; i < 6; ++i) box[i] = i % 2 ? std::max(box[i], own[i]) : std::min(box[i], own[i]);
    }
    return box;
}

// The way up takes only the turn, as a shift means nothing to a direction.
void Move(Jaw& jaw, const ToothPose& by) {
    Move(*jaw.base, by);
    for (auto& [tooth, body] : jaw.teeth) Move(*body, by);
    for (auto& [tooth, line] : jaw.pockets)
        for (vec3f& p : line) p = vec3f(by(vec3d(p)));
    jaw.placed = by * jaw.placed;
    jaw.up = normalized(by.Turn(jaw.up));
}

/// With its front teeth where the patient's are.
void FaceForward(Jaw& jaw) {
    double front = 0, back = 0;
    int fronts = 0, backs = 0;
    for (const auto& [tooth, body] : jaw.teeth) {
        const bool isFront = teeth::PlaceOf(tooth) <= 3;
        (isFront ? front : back) += vec3d(body->GetCenter()).y;
        ++(isFront ? fronts : backs);
    }
    // The front belongs at the lower y. Front teeth at a mean y of 20 and back teeth at -5 are
    // turned to -20 and 5. With only one kind there is nothing to compare.
    if (fronts && backs && front / fronts > back / backs) Move(jaw, teeth::Rotation({0, 0, 1}, 180, {}));
}

/// About their own middles; the upper one then lies on the lower one.
void Place(std::vector<Jaw>& jaws) {
    // Puts the lower jaw first, which the stacking below and the choice of who keeps the files
    // rely on.
    std::ranges::sort(jaws, {}, &Jaw::upper);
    for (Jaw& jaw : jaws) {
        const vec3d middle(jaw.base->GetCenter());
        // Turns first and then shifts the turned middle to the origin: if it lands at (-10, 0, 5),
        // the shift is (10, 0, -5).
        Move(jaw, jaw.turn.Moved(-jaw.turn(middle)));
        // Both are unit vectors, so the length of their cross product is the sine of the angle:
        // (1, 0, 0) against (0, 0, 1) gives 1 and a dot product of 0, thus 90 degrees. When they
        // are parallel or opposed there is no axis; opposed ones get a half turn about y instead.
        const vec3d upright(0, 0, jaw.upper ? -1 : 1), axis = cross(jaw.up, upright);
        constexpr double Same = 1e-6;
        if (const double sine = length(axis); sine > Same)
            Move(jaw, teeth::Rotation(axis, std::atan2(sine, dot(jaw.up, upright)) * 180 / std::numbers::pi, {}));
        else if (dot(jaw.up, upright) < 0)
            Move(jaw, teeth::Rotation({0, 1, 0}, 180, {}));
        FaceForward(jaw);
    }
    if (jaws.size() != 2) return;
    const Box lower = BoxOf(jaws[0]), upper = BoxOf(jaws[1]);
    // Matches the middles in x and the front edges in y, and sets the upper jaw's lowest point at
    // the height of the lower one's highest. With these at -6 and 8 it rises by 14.
    Move(jaws[1], ToothPose().Moved(
                      {(lower[0] + lower[1] - upper[0] - upper[1]) / 2, lower[2] - upper[2], lower[5] - upper[4]}));
}

// Files that can't be opened are left out rather than failing the import. Of two with the same
// name in different places the first stays.
ImportedFiles Keep(const QString& folder, const std::vector<ForeignDenture>& dentures) {
    QStringList paths = ForeignDenture::DescriptionsIn(folder);
    for (const ForeignDenture& denture : dentures) {
        for (const auto& [name, path] : denture.surfaces) paths << path;
        for (const ForeignDenture::File& file : denture.files) paths << file.path;
    }
    std::map<QString, QByteArray> files;
    for (const QString& path : paths)
        if (QFile file(path); !path.isEmpty() && file.open(QFile::ReadOnly))
            files.emplace(QFileInfo(path).fileName(), file.readAll());
    return {std::make_shared<const std::map<QString, QByteArray>>(std::move(files))};
}

}  // namespace

// Ordering by owner keeps the keys in order even after their meshes are gone, and a new mesh at an
// old address doesn't find the old entry. A base not seen before gets an empty one.
DentureOrigin& OriginOf(const MeshPtr& base) {
    static std::map<std::weak_ptr<xPolyData>, DentureOrigin, std::owner_less<>> known;
    std::erase_if(known, [](const auto& one) { return one.first.expired(); });
    return known[base];
}

Result<WorkflowCase> ImportDenture(const QString& folder, Job& job) {
    std::vector<Jaw> jaws;
    // A later denture replaces an earlier one of the same jaw, so at most one lower and one upper
    // jaw reach Place.
    const auto add = [&jaws](Jaw&& jaw) {
        std::erase_if(jaws, [&](const Jaw& known) { return known.upper == jaw.upper; });
        jaws.push_back(std::move(jaw));
    };
    const std::vector<ForeignDenture> dentures = ForeignDenture::Read(folder);
    for (const ForeignDenture& denture : dentures) {
        if (denture.files.empty()) {
            auto joined = JoinSurfaces(denture, job);
            if (!joined) return tl::unexpected(joined.error());
            if (*joined) add(std::move(**joined));
            continue;
        }
        auto joined = JoinBodies(denture, job);
        if (!joined) return tl::unexpected(joined.error());
        for (Jaw& jaw : *joined) add(std::move(jaw));
    }
    if (jaws.empty())
        return Fail(Failure::Kind::NotFound, QObject::tr("There are no dentures to import!").toStdString());
    Place(jaws);
    WorkflowCase made;
    made.name = ForeignDenture::NameOf(folder);
    for (Jaw& jaw : jaws) {
        MeshPtr& base = jaw.upper ? made.upperProsthesis : made.prosthesis;
        base = std::move(jaw.base);
        // The base must be in the case by now, as its mesh is the key. Only the first jaw keeps
        // the files, so that they aren't held twice.
        OriginOf(base) = {
            &jaw == &jaws.front() ? Keep(folder, dentures) : ImportedFiles(), jaw.placed, std::move(jaw.pockets), {}};
        for (auto& [tooth, body] : jaw.teeth) {
            made.teeth[tooth];
            made.standing[tooth] = std::move(body);
        }
    }
    return made;
}
