/*
 * Gives library entries their bodies and finds entries in the tree that a line and its variants
 * form. Every mesh read here goes through LoadUpright, which turns it by the entry's own
 * axisOcclusal, so that field must be set before LoadMeshes or Replace runs. Both collect their
 * results first and write m_meshes only on success. The searches and Leaves walk down `entries`
 * recursively and return pointers into those vectors, which last only as long as the vectors stay
 * unchanged.
 */
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"

#include <vtkTransform.h>

#include <QDir>
#include <algorithm>
#include <cmath>

#include "VexelCAD/io/meshes/LibraryMesh.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace {

// Cleaning comes first because a trailing slash would leave no file name: "libs/abc/" gives "abc".
QString LastPart(const QString& path) {
    return QFileInfo(QDir::cleanPath(path)).fileName();
}

// Null stands for "nothing to turn", either because the axis leans less than a millionth of its
// height or because it is too short to have a direction. An axis of (0, 0, -1) has no sideways
// part but fails z > 0, so it still gets a turn.
vtkSmartPointer<vtkTransform> InitialAxisTransform(const ml::vec3f& axis) {
    constexpr float Up[] = {0, 0, 1};
    const bool isUpright = axis.z > 0 && std::hypot(axis.x, axis.y) < 1e-6f * axis.z;
    if (isUpright || ml::length(axis) < 1e-6f) return nullptr;
    const auto turn = vtkSmartPointer<vtkTransform>::New();
    constexpr float Sideways[] = {1, 0, 0};
    xMathLibrary::Vector2VectorTransformation(axis.data(), Up, Sideways, turn.Get());
    return turn;
}

// The turn changes the mesh in place, so it must be applied just once, right after reading. A
// failed load passes through with its error.
Result<std::shared_ptr<xPolyData>> LoadUpright(const QString& path, const ml::vec3f& axis) {
    auto mesh = xFileUtils::LibraryMeshLoad(path);
    if (const auto upright = InitialAxisTransform(axis); mesh && upright) (*mesh)->TransformPoints(upright, false);
    return mesh;
}

// Compares the last `count` items, which must not exceed the length of either list. Joining with
// line breaks keeps the borders between items, so "a b" doesn't equal "a", "b". A count of 0 is no
// match, as otherwise empty tails would fit everything.
bool EndsAlike(const QStringList& all, const QStringList& path, int count) {
    return count > 0 && all.mid(all.size() - count)
                                .join('\n')
                                .compare(path.mid(path.size() - count).join('\n'), Qt::CaseInsensitive) == 0;
}

}  // namespace

vtkSmartPointer<vtkTransform> xImplantLibraryEntry::GetInitialAxisTransform() const {
    return InitialAxisTransform(axisOcclusal);
}

/// Coded healing abutments lie beside the libraries of what is under them.
QString xImplantLibraryEntry::PathOf(std::size_t part) const {
    // With a `dir` of "x/implants/abc" the scan body is looked for in "x/markers/abc". If no file
    // is there, or for any other part, the name is taken within `dir`; an absolute name, as
    // Replace may store, stays as it is.
    const bool isMarker = part == static_cast<std::size_t>(ImplantPart::Marker) ||
                          part == static_cast<std::size_t>(ImplantPart::MarkerComplete);
    const QString beside = QDir::cleanPath(dir + "/../../markers/" + LastPart(dir)) + '/' + filenames[part];
    if (libraryType == TImplantLibraryEntryType::TessalyDecoding && isMarker && QFile::exists(beside)) return beside;
    return QDir(dir).filePath(filenames[part]);
}

Status xImplantLibraryEntry::LoadMeshes() {
    // Work on a copy, so that a failure halfway leaves the entry as it was. Slots already filled
    // are kept, which lets a second call read just what is absent.
    auto loaded = m_meshes;
    for (std::size_t i = 0; i < filenames.size(); ++i) {
        if (loaded[i] || filenames[i].isEmpty()) continue;
        const auto mesh = LoadUpright(PathOf(i), axisOcclusal);
        if (!mesh) return tl::unexpected(mesh.error());
        loaded[i] = *mesh;
    }
    m_meshes = std::move(loaded);
    return {};
}

Status xImplantLibraryEntry::Replace(ImplantPart part, const QString& path) {
    // An empty path gives a successful result holding a null mesh, so clearing a body takes the
    // same way as replacing it. Mesh and file name change together, after the last step that can
    // fail.
    const auto mesh = path.isEmpty() ? Result<std::shared_ptr<xPolyData>>() : LoadUpright(path, axisOcclusal);
    if (!mesh) return tl::unexpected(mesh.error());
    m_meshes[static_cast<std::size_t>(part)] = *mesh;
    Filename(part) = path;
    return {};
}

// Goes by file names and not by meshes, so it can be asked before LoadMeshes.
bool xImplantLibraryEntry::IsValid() const {
    return !Filename(ImplantPart::Marker).isEmpty() && !Filename(ImplantPart::Support).isEmpty();
}

// Tests whether the limits are given, not what they hold: a limit of 0 to 0 counts as there.
bool xImplantLibraryEntry::ShouldExportVerification() const {
    return heightAbutmentLimit && heightAbutmentPostLimit && gingivalMarginDiameterLimit && gingivalMarginHeightLimit &&
           angulationAbutmentLimit && abutmentExtrusionMaxAngulation;
}

const xImplantLibraryEntry* xImplantLibraryEntry::FindBySupportFilename(const QString& name) const {
    // Without this an empty name would match the first entry that has no support file.
    if (name.isEmpty()) return nullptr;
    for (const xImplantLibraryEntry& entry : entries)
        if (const auto* const found = entry.FindBySupportFilename(name)) return found;
    // Folders and case don't count, but the suffix does: "a/Base.stl" finds "base.STL", not
    // "base.ply".
    return LastPart(Filename(ImplantPart::Support)).compare(LastPart(name), Qt::CaseInsensitive) == 0 ? this : nullptr;
}

const xImplantLibraryEntry* xImplantLibraryEntry::FindByDisplayInformations(const QStringList& path) const {
    for (const xImplantLibraryEntry& entry : entries)
        if (const auto* const found = entry.FindByDisplayInformations(path)) return found;
    // The emptiness test must stay in front of first(). The first step has to be the name of the
    // library's folder.
    if (path.isEmpty() || path.first().compare(GetName(), Qt::CaseInsensitive) != 0) return nullptr;
    // The path may or may not repeat its first step in the keywords. For the path Lib, A, 4.1 and
    // the keywords X, A, 4.1, three items differ at X, but the last two agree and the entry
    // matches. Failing both, the path must equal the beginning of the displayed texts.
    const int words = keywords.size(), steps = path.size();
    const bool matches =
        EndsAlike(keywords, path, std::min(words, steps)) || EndsAlike(keywords, path, std::min(words, steps - 1)) ||
        displayInformations.mid(0, steps).join('\n').compare(path.join('\n'), Qt::CaseInsensitive) == 0;
    return matches ? this : nullptr;
}

std::vector<const xImplantLibraryEntry*> xImplantLibraryEntry::Leaves() const {
    if (entries.empty()) return {this};
    std::vector<const xImplantLibraryEntry*> leaves;
    for (const xImplantLibraryEntry& entry : entries)
        for (const auto* const leaf : entry.Leaves()) leaves.push_back(leaf);
    return leaves;
}

QString xImplantLibraryEntry::GetName() const {
    return LastPart(dir);
}

bool xImplantLibraryEntry::operator==(const xImplantLibraryEntry& other) const {
    return keywords == other.keywords && displayInformations == other.displayInformations &&
           filenames == other.filenames && libraryIdentifier == other.libraryIdentifier &&
           screwLibraryIdentifier == other.screwLibraryIdentifier;
}
