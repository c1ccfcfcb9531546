/*
 * Lays one scan on another by their surfaces, either from a given start or by searching without
 * one, and turns a missing match into a message for the user.
 */
#include <QCoreApplication>

#include "VexelCAD/library/matching/SurfaceMatch.h"
#include "VexelView/items/ItemMesh.h"
#include "VexelView/scans/ScanFit.h"

namespace scanfit {

static ml::matching::Scan ScanOf(const ItemMesh& mesh) {
    return {mesh.Points(), mesh.Triangles()};
}

// The callers just mark their texts for the translation tools, and the lookup happens here, when a
// match is missing.
static Result<Fit> Told(const std::optional<ml::matching::Match>& match, const char* why) {
    if (!match) return Fail(Failure::Kind::NoResult, QCoreApplication::translate("ScanFit", why).toStdString());
    return Fit{match->Move, match->Distance, match->Share};
}

Result<Fit> FitScan(const ItemMesh& mesh, const ItemMesh& other, const Matrix& start) {
    return Told(ml::matching::RefineMatch(ScanOf(mesh), ScanOf(other), start),
                QT_TRANSLATE_NOOP("ScanFit", "The scans don't lie on each other there. Mark the points more exactly."));
}

Result<Fit> FindScan(const ItemMesh& mesh, const ItemMesh& other, Job& job) {
    const auto match = ml::matching::FindMatch(ScanOf(mesh), ScanOf(other), job);
    // Asked first, since a cancelled search may have no match and would then be reported as scans
    // that don't belong together.
    if (job.IsCancelled()) return Cancelled();
    return Told(match, QT_TRANSLATE_NOOP("ScanFit",
                                         "The scans show too little of the same surface, or are of different jaws. "
                                         "If they belong together, mark points on both."));
}

}  // namespace scanfit
