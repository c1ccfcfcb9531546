/*
 * Reads the table of coded healing abutments into markers and looks them up for library entries.
 * The constructor drops short rows and, unless a setting asks for them, the Vis2 family. Find then
 * links an entry to its row by keyword, and GetConversionInfo builds its text on that. The markers
 * don't change after construction, so pointers from Find hold as long as the database does.
 */
#include "VexelCAD/io/implants/xTessalyDatabase.h"

#include <QRegularExpression>
#include <algorithm>

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "foundation/settings/xIni.h"

namespace {

// One more than the highest index that Read uses, 24. Raise it along with Read, which doesn't
// check the length itself.
constexpr int Columns = 25;

xTessalyDatabase::Marker Read(const QStringList& row) {
    // Three neighbouring columns make a point: point(14) takes 14 to 16 and point(18) takes 18 to
    // 20, leaving 17 unread. Text that isn't a number becomes 0.
    const auto point = [&](int x) { return ml::vec3f(row[x].toFloat(), row[x + 1].toFloat(), row[x + 2].toFloat()); };
    return {.displayInformation = row[0],
            .libraryVersion = row[1],
            .platformSize = row[2],
            .type = row[4],
            .keyword = row[5],
            .supportFileName = row[7],
            .diameters = {row[9].toFloat(), row[10].toFloat(), row[11].toFloat()},
            .exportScanBody = row[12],
            .family = row[13],
            .matchingPoints = {point(14), point(18)},
            .baseType = row[21],
            .rotationLockDegree = row[22].toFloat(),
            .displayDiameter = row[23],
            .displayHeight = row[24]};
}

}  // namespace

xTessalyDatabase::xTessalyDatabase(const QStringList& folders) {
    const QString name = "tessaly_decoding_params/tessaly_decoding_params";
    const bool isAll = ReadIntegerSetting("Custom", "AllMarkerFamilies", 0) == 1;
    // The second suffix is tried only if the first gave no markers, be it for want of a file or
    // because every row was dropped. Rows of the two are never mixed.
    for (const char* const suffix : {".xcsv", ".csv"}) {
        for (const QStringList& row : ReadCatalogueTable(name + suffix, folders))
            if (row.size() >= Columns && (isAll || GetFamily(row[13]) != TTessalyDecodingFamily::Vis2))
                m_markers.push_back(Read(row));
        if (!m_markers.empty()) return;
    }
}

QStringList xTessalyDatabase::LibraryFolders(bool genuine) {
    QStringList folders = CatalogueTableFolders();
    for (QString& folder : folders)
        folder += genuine ? "/tessaly_cad_libraries/implants" : "/tessaly_decoding_cad_libraries_v3/implants";
    return folders;
}

const xTessalyDatabase::Marker* xTessalyDatabase::Find(const xImplantLibraryEntry* entry) const {
    if (!entry || !entry->IsCoded() || entry->keywords.isEmpty()) return nullptr;
    // The comparison is exact, including case, and the first of several rows with the same keyword
    // wins.
    const auto found = std::ranges::find(m_markers, entry->keywords.last(), &Marker::keyword);
    return found == m_markers.end() ? nullptr : &*found;
}

// Only the beginning of the name counts, with its case: "Tessaly2 A" is Tessaly2, while "tessaly2"
// is Unknown. The constructor keeps rows of an unknown family.
TTessalyDecodingFamily xTessalyDatabase::GetFamily(const QString& name) {
    for (const auto& [start, family] : {std::pair("Tessaly1", TTessalyDecodingFamily::Tessaly1),
                                        {"Tessaly2", TTessalyDecodingFamily::Tessaly2},
                                        {"Vis2-Tes", TTessalyDecodingFamily::Vis2}})
        if (name.startsWith(start)) return family;
    return TTessalyDecodingFamily::Unknown;
}

QString xTessalyDatabase::GetConversionInfo(const xImplantLibraryEntry* entry) const {
    const Marker* const marker = Find(entry);
    if (!marker) return {};
    return "\tLibrary Version: " + marker->libraryVersion + "\n\tDisplay Information: " + marker->displayInformation +
           "\n\tPlatform Size: " + marker->platformSize + "\n\tTessaly Type: " + marker->type + '\n';
}

float xTessalyDatabase::GetDisplaySize(const QString& text) {
    // The number must come first and be followed by "mm": "4.5 mm H" gives 4.5. "4.5" alone and
    // "4,5 mm" don't match, so the capture is empty and converts to 0.
    static const QRegularExpression size("^\\s*(\\d+(?:\\.\\d+)?)\\s*mm\\s*(.*)$");
    return size.match(text).captured(1).toFloat();
}
