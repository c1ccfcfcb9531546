/*
 * Loads the implants whose coded abutments can be recognized and reads such an abutment at a
 * clicked point of a scan. Load groups the implants that share a marker file, and the constructor
 * takes one mesh from each group. A marker's index in m_markers is thus the index of its group in
 * m_implants, which Read uses to get from the recognized shape to the implants.
 */
#include "VexelView/cad/scanbodies/TessalyMarkers.h"

#include <QObject>

#include "VexelCAD/io/implants/xTessalyDatabase.h"

using ScanBodies::ImplantPtr;

static std::vector<std::shared_ptr<xPolyData>> MarkersOf(const std::vector<std::vector<ImplantPtr>>& implants) {
    std::vector<std::shared_ptr<xPolyData>> markers;
    // No group is empty, as Load starts each one with an entry, and that entry has a marker mesh.
    for (const auto& same : implants) markers.push_back(same.front()->Mesh(ImplantPart::Marker));
    return markers;
}

TessalyMarkers::TessalyMarkers(std::shared_ptr<const xImplantsDatabase> libraries,
                               std::vector<std::vector<ImplantPtr>> implants)
    : m_libraries(std::move(libraries)), m_implants(std::move(implants)), m_markers(MarkersOf(m_implants)) {}

Result<std::shared_ptr<const TessalyMarkers>> TessalyMarkers::Load(bool genuine, Job& job) {
    using Type = xImplantLibraryEntry::TImplantLibraryEntryType;
    const auto libraries = std::make_shared<const xImplantsDatabase>(xTessalyDatabase::LibraryFolders(genuine),
                                                                     genuine ? Type::Tessaly : Type::TessalyDecoding);
    // Falls back once at most, as the second call has `genuine` false.
    if (genuine && libraries->GetImplantLibraries().empty()) return Load(false, job);
    const xTessalyDatabase table;
    std::vector<std::vector<ImplantPtr>> implants;
    for (const xImplantLibraryEntry& library : libraries->GetImplantLibraries())
        for (const xImplantLibraryEntry* const leaf : library.Leaves()) {
            if (job.IsCancelled()) return Cancelled();
            if (!table.Find(leaf)) continue;
            // The database's entry is const, so the meshes are loaded into a copy.
            const auto entry = std::make_shared<xImplantLibraryEntry>(*leaf);
            // One that is left out could be taken for another.
            if (const Status loaded = entry->LoadMeshes(); !loaded) return tl::unexpected(loaded.error());
            if (!entry->Mesh(ImplantPart::Marker)) continue;
            // The same file name in another folder counts as another abutment and starts its own
            // group.
            const auto same = std::ranges::find_if(implants, [&](const auto& known) {
                return known.front()->dir == entry->dir &&
                       known.front()->Filename(ImplantPart::Marker) == entry->Filename(ImplantPart::Marker);
            });
            if (same == implants.end())
                implants.push_back({entry});
            else
                same->push_back(entry);
        }
    if (implants.empty())
        return Fail(Failure::Kind::NotFound, QObject::tr("No coded healing abutments are installed.").toStdString());
    return std::shared_ptr<const TessalyMarkers>(new TessalyMarkers(libraries, std::move(implants)));
}

Result<ReadMarker> TessalyMarkers::Read(xPolyData& scan, const ml::vec3d& point, Job& job) const {
    const auto reading = m_markers.Read(scan, point, job);
    if (!reading) return tl::unexpected(reading.error());
    ReadMarker read{point, reading->fit, {}};
    // Each index brings its whole group: for 2 and 0, all implants of group 2 come first, then
    // those of group 0.
    for (const std::size_t marker : reading->markers)
        read.implants.insert(read.implants.end(), m_implants[marker].begin(), m_implants[marker].end());
    return read;
}
