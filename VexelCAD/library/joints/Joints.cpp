/*
 * Joins two bodies through connectors, and cuts a body into a piece and a rest, all by boolean
 * operations on closed meshes. Connect decides from shared volumes which half belongs to which
 * body, trims each half and unites it with its own. Split and CutOut both intersect the body with
 * the smaller slot for the piece and subtract the full slot for the rest, but differ in what they
 * accept and clean away. Boolean operations overwrite their first mesh, so they are given copies
 * of the caller's bodies.
 */
#include "VexelCAD/library/joints/Joints.h"

#include <QObject>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/SignedVolume.h"
#include "VexelCAD/library/mesh/concat.h"

namespace {

xPolyDataPtr CopyOf(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    copy->ShallowCopy(mesh);
    return copy;
}

/// The volume that they share: 0 when they don't meet.
double Overlap(xPolyData* a, xPolyData* b, Job& job) {
    const xPolyDataPtr shared = CopyOf(a);
    // A failed or cancelled intersection also counts as no overlap, which is why Connect asks
    // whether the job was cancelled before it blames the connector.
    if (!xMeshLibrary::Combine(shared.get(), b, BooleanIntersection, job) || !shared->HasPointsPolys()) return 0;
    const double own = a->ComputeVolume(), common = shared->ComputeVolume();
    // Contact that is tiny next to the first mesh counts as none: for a half of 2000 mm3, anything
    // under 0.002 mm3.
    return common < own * 1e-6 ? 0 : common;
}

std::vector<xPolyDataPtr> PiecesOf(xPolyData* body) {
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(body, pieces, true);
    return pieces;
}

xPolyDataPtr WithoutSplinters(xPolyDataPtr body) {
    constexpr double Splinter = 2.5;  // mm3
    const auto pieces = PiecesOf(body.get());
    std::vector<vtkPolyData*> kept;
    for (const xPolyDataPtr& piece : pieces) {
        const double volume = SignedVolume(*piece);
        // A negative volume marks the inner surface of a hollow, which has to stay or the hollow
        // would be filled in. The first piece stays whatever its size, so something is left.
        // Volumes of 900, -3, 1.2 and 2.5 lose just the 1.2.
        if (kept.empty() || volume < 0 || volume >= Splinter) kept.push_back(piece.get());
    }
    if (kept.size() == pieces.size()) return body;
    xPolyDataPtr rest = MakePolyData();
    ml::vtk::poly::concat(kept, rest.get(), true);
    return rest;
}

std::ptrdiff_t CountHollows(xPolyData* body) {
    return std::ranges::count_if(PiecesOf(body), [](const auto& piece) { return SignedVolume(*piece) < 0; });
}

}  // namespace

Result<std::pair<xPolyDataPtr, xPolyDataPtr>> joints::Connect(xPolyData* first, xPolyData* second,
                                                              std::span<const Connector> connectors, Job& job) {
    const int steps = static_cast<int>(connectors.size());
    SolidChain a(first, steps, job), b(second, steps, job);
    for (std::size_t i = 0; i < connectors.size(); ++i) {
        const QString name = QObject::tr("Connector %1").arg(i + 1);
        xPolyData *own = connectors[i].lower.get(), *other = connectors[i].upper.get();
        const auto reach = [&](xPolyData* half, xPolyData* body) { return Overlap(half, body, job); };
        // An assignment is as good as its weaker half, hence the minimum. Overlaps of 120 and 0
        // one way give 0, and 80 and 60 the other way give 60, so the halves are swapped. The
        // bodies as they came in are measured, not the growing chains, so earlier connectors have
        // no influence.
        const double straight = std::min(reach(own, first), reach(other, second)),
                     crossed = std::min(reach(own, second), reach(other, first));
        if (job.IsCancelled()) return Cancelled();
        if (straight <= 0 && crossed <= 0)
            return Fail(Failure::Kind::BadInput,
                        QObject::tr("%1 doesn't reach both objects. Move it there.").arg(name).toStdString());
        if (crossed > straight) std::swap(own, other);
        // Each half loses what lies in the opposite body, which keeps that body free. The cut may
        // leave loose parts of the half, so the largest alone is united with its own body.
        for (auto& [chain, half, free] : {std::tuple(&a, own, second), {&b, other, first}}) {
            const auto part =
                SolidChain(half, 2, job).Subtract(name.toStdString(), free).KeepLargest(name.toStdString()).Take();
            if (!part) return tl::unexpected(part.error());
            chain->Unite(name.toStdString(), part->get());
        }
    }
    auto one = a.Take();
    if (!one) return tl::unexpected(one.error());
    auto two = b.Take();
    if (!two) return tl::unexpected(two.error());
    return std::pair(std::move(*one), std::move(*two));
}

// The piece and the rest are both cut from the untouched body. What lies in the slot but outside
// the smaller one ends up in neither, and that is the gap. An empty piece means that the slot
// misses the body, an empty rest that it swallows it; both fail with the same reason.
Result<joints::Pieces> joints::Split(xPolyData* body, xPolyData* slot, xPolyData* smaller, Job& job) {
    const std::string why = QObject::tr("It doesn't cut the object in two.").toStdString();
    xPolyDataPtr piece = CopyOf(body);
    if (Status cut = xMeshLibrary::Combine(piece.get(), smaller, BooleanIntersection, job); !cut)
        return tl::unexpected(cut.error());
    if (!piece->HasPointsPolys()) return Fail(Failure::Kind::BadInput, why);
    auto whole = SolidChain(std::move(piece), 1, job).DropSmall(QObject::tr("Piece").toStdString(), 0.01).Take();
    if (!whole) return tl::unexpected(whole.error());
    xPolyDataPtr left = CopyOf(body);
    if (Status cut = xMeshLibrary::Combine(left.get(), slot, BooleanDifference, job); !cut)
        return tl::unexpected(cut.error());
    if (!left->HasPointsPolys()) return Fail(Failure::Kind::BadInput, why);
    auto rest = SolidChain(std::move(left), 1, job).DropSmall(QObject::tr("Rest").toStdString(), 0.01).Take();
    if (!rest) return tl::unexpected(rest.error());
    return Pieces{std::move(*whole), std::move(*rest)};
}

Result<joints::Pieces> joints::CutOut(xPolyData* body, xPolyData* slot, xPolyData* smaller, Job& job) {
    const auto fail = [](Failure::Kind kind, const char* why) { return Fail(kind, QObject::tr(why).toStdString()); };
    const double *const a = body->GetBounds(), *const b = slot->GetBounds();
    bool meet = true;
    // Bounds come as minimum and maximum for each axis, so the boxes have to overlap on all three.
    // Boxes that merely touch don't meet, and the intersection is then skipped.
    for (const int axis : {0, 2, 4}) meet = meet && a[axis] < b[axis + 1] && b[axis] < a[axis + 1];
    xPolyDataPtr piece = CopyOf(body);
    if (meet)
        if (Status cut = xMeshLibrary::Combine(piece.get(), smaller, BooleanIntersection, job); !cut)
            return tl::unexpected(cut.error());
    if (!meet || !piece->HasPointsPolys()) return fail(Failure::Kind::NotFound, "It misses the object.");
    auto rest = SolidChain(body, 1, job).Subtract(QObject::tr("Rest").toStdString(), slot).Take();
    if (!rest) return tl::unexpected(rest.error());
    // When the piece has practically the full volume of the smaller slot, the slot may lie wholly
    // within the body. If the rest then has more hollows than before, the piece sits in a closed
    // cavity and can't come out. For a slot of 500 mm3 this is tested above 499.5. Hollows that
    // the body had already don't count against it.
    const bool isWhole = piece->ComputeVolume() > smaller->ComputeVolume() * 0.999;
    if (isWhole && CountHollows(rest->get()) > CountHollows(body))
        return fail(Failure::Kind::BadInput, "It doesn't reach out of the object.");
    return Pieces{WithoutSplinters(std::move(piece)), WithoutSplinters(std::move(*rest))};
}
