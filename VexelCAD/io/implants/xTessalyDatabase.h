#pragma once

#include <QStringList>
#include <array>
#include <vector>

#include "VexelCAD/io/implants/CatalogueTable.h"
#include "VexelCAD/library/ml/vec3.h"

class xImplantLibraryEntry;

/// By the form of their codes.
enum class TTessalyDecodingFamily : int { Unknown = -1, Tessaly1, Tessaly2, Vis2 };

/// What is known of each coded healing abutment, by the last keyword of its entry in the library.
class xTessalyDatabase {
public:
    struct Marker {
        QString displayInformation, libraryVersion, platformSize, type, keyword, supportFileName;
        std::array<float, 3> diameters;  ///< mm
        QString exportScanBody;          ///< the file of the scan body that stands for it in exports
        QString family;
        std::array<ml::vec3f, 2> matchingPoints;  ///< on its rim, in the implant's frame
        QString baseType;
        float rotationLockDegree;
        QString displayDiameter, displayHeight;
    };

    /// Empty when no folder has the table.
    explicit xTessalyDatabase(const QStringList& folders = CatalogueTableFolders());
    /// Of the implants that lie under coded healing abutments. `genuine`: only those with the maker's own parts.
    static QStringList LibraryFolders(bool genuine = false);

    const std::vector<Marker>& GetMarkers() const { return m_markers; }
    /// Null for any other implant.
    const Marker* Find(const xImplantLibraryEntry* entry) const;

    static TTessalyDecodingFamily GetFamily(const QString& name);
    /// A block of lines for exports; empty for any other implant.
    QString GetConversionInfo(const xImplantLibraryEntry* entry) const;
    /// The millimetres with which a text such as "4.5 mm" begins, or 0.
    static float GetDisplaySize(const QString& text);

private:
    std::vector<Marker> m_markers;
};
