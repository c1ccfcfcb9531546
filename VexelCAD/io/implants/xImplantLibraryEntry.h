#pragma once

#include <vtkSmartPointer.h>

#include <QStringList>
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

class QDomDocument;
class QDomElement;
class vtkTransform;
class xLoadProject;
class xPolyData;
class xSaveProject;

/// The bodies that a catalogue holds for one implant.
enum class ImplantPart {
    Marker,          ///< the scan body; a flat shows how it is turned
    MarkerComplete,  ///< with its upper part, when that comes off
    Support,         ///< the base that restorations stand on
    Implant,
    Abutment,  ///< ready-made
    Screw,
    Interface,
    Analog,       ///< stands for the implant in a printed model
    Retention,    ///< what the model leaves free for the analog, where that isn't its own form
    CodedMarker,  ///< the healing abutment that told of the implant; only projects have it
};

/// An implant of a catalogue with all that screws into it, or a line of them, whose sizes are its entries. Lengths are
/// millimetres. All bodies lie in the implant's frame: its platform at the origin, its axis along +Z towards the crown.
class xImplantLibraryEntry {
public:
    /// Where its library comes from. Projects may know further ones.
    enum class TImplantLibraryEntryType : int { None = -1, Tessaly = 0, TessalyDecoding = 2, Cloud = 3 };
    enum class TGeometryType : int { Internal, Parallel, Conical };
    /// By the angle between two ways in which an abutment can sit.
    enum class TPolygonShape : int {
        Triangle = 120,
        Square = 90,
        Pentagon = 72,
        Hexagon = 60,
        Octagon = 45,
        Decagon = 36,
        Dodecagon = 30,
        Circular = 1
    };
    enum class TAbutmentConnectionType : int { None = -1, MultiUnit, Conical, Hex, Trilobe, Internal = 6, External };
    using Limit = std::optional<std::array<float, 2>>;  ///< least and most

    static constexpr int Parts = 10;

    int level = 0;  ///< 0: the library itself
    TImplantLibraryEntryType libraryType = TImplantLibraryEntryType::None;
    int libraryFilter = -1;  ///< by which it was offered; -1: by none
    QString dir;
    QStringList keywords, displayInformations;  ///< from general to special
    std::array<QString, Parts> filenames;       ///< in `dir`; empty: there is no such body
    QString implantGeometryFilename, libraryIdentifier, screwLibraryIdentifier, producer, systemName;
    TGeometryType geometryType = TGeometryType::Internal;
    bool isWithInterface = false, isWithRotationLock = false, isScrewRetained = false;
    bool supportOrientation = false, analogOffsetList = false, enableBorder = true;
    QString premillAbutmentColliderFilename;
    bool isColliderConstraint = false, exportEncrypted = false;
    bool genuineLibrary = false, genuinePSALibrary = false, tiBaseLibrary = false;  ///< the maker's own parts
    bool stockAbutment = false, closedSupport = false, interfaceAbutment = false;
    /// As the catalogue gives them, before its bodies were turned onto +Z.
    ml::vec3f axisOcclusal, registrationClickCenter, axisAsymmetric;
    std::optional<ml::vec3f> axisScrewChannel;
    std::optional<float> implantRotationStep;  ///< degrees
    std::optional<int> rotationLockCount, platformType, abutmentType, material;
    TPolygonShape polygonShape = TPolygonShape::Triangle;
    bool isPolygonShapeChosen = false;  ///< by the user; no library tells it
    std::optional<int> angulatedScrewChannelType;
    std::optional<float> angulatedScrewChannelDiameter, axisScrewChannelMaxUserAngle, axisScrewChannelMinUserAngle;
    struct Range {
        float value, least, most, step;
        bool operator==(const Range&) const = default;
    };
    /// Of the leaning screw channel's form, by the names that libraries give its values, such as "TopDiameter", and of
    /// the border around a support.
    std::map<QString, Range> screwAccess, border;
    /// What the maker allows; angles are degrees.
    Limit heightAbutmentLimit, heightAbutmentPostLimit, gingivalMarginDiameterLimit, gingivalMarginHeightLimit,
        angulationAbutmentLimit, abutmentExtrusionMaxAngulation;
    std::vector<xImplantLibraryEntry> entries;  ///< the variants of a line

    /// A library: the folder's description, plain or enciphered, without its meshes. Fails when it is damaged or names
    /// no scan body.
    static Result<xImplantLibraryEntry> Read(const QString& folder,
                                             TImplantLibraryEntryType type = TImplantLibraryEntryType::None);
    /// All bodies that it names; a body that can't be read is named in the failure.
    Status LoadMeshes();
    /// Takes one body from another library, which lies in the same frame. Nothing changes when it can't be read.
    /// Without a path there is no such body any more.
    Status Replace(ImplantPart part, const QString& path);
    /// For implants that no library here knows. The body lies in the implant's frame.
    void SetMesh(ImplantPart part, std::shared_ptr<xPolyData> mesh) {
        m_meshes[static_cast<std::size_t>(part)] = std::move(mesh);
    }
    /// Null when there is none, or before they were loaded. Copies of the entry share it: only read it.
    const std::shared_ptr<xPolyData>& Mesh(ImplantPart part) const { return m_meshes[static_cast<std::size_t>(part)]; }
    const QString& Filename(ImplantPart part) const { return filenames[static_cast<std::size_t>(part)]; }
    QString& Filename(ImplantPart part) { return filenames[static_cast<std::size_t>(part)]; }

    /// What turns the bodies from their files' coordinates upright; null when they stand already.
    vtkSmartPointer<vtkTransform> GetInitialAxisTransform() const;
    /// It can be found in a scan and carry a restoration.
    bool IsValid() const;
    bool ShouldExportVerification() const;  ///< all six limits are there to be checked
    /// Depth first, the variants before the line they belong to; null when none matches.
    const xImplantLibraryEntry* FindBySupportFilename(const QString& name) const;
    const xImplantLibraryEntry* FindByDisplayInformations(const QStringList& path) const;
    /// All that can be chosen: entries without variants.
    std::vector<const xImplantLibraryEntry*> Leaves() const;

    QString GetName() const;  ///< of the library
    QString GetDisplayInformation() const {
        return displayInformations.isEmpty() ? QString() : displayInformations.last();
    }
    QString GetImplantDisplayText() const { return displayInformations.mid(0, 3).join(" - "); }
    /// For milling partners: the library and its last two keywords.
    QString GetImplantLibraryEntryDescriptor() const;
    /// Such as "4.1mm", or "4.1x10mm" in the long form; "N/A" when the texts don't tell it.
    QString GetPlatformSize(bool shortForm) const;
    TAbutmentConnectionType GetAbutmentConnectionType() const;

    /// A coded healing abutment tells of it: its scan body is one.
    bool IsCoded() const {
        return libraryType == TImplantLibraryEntryType::Tessaly ||
               libraryType == TImplantLibraryEntryType::TessalyDecoding;
    }

    /// By what they are called and what their files are called.
    bool operator==(const xImplantLibraryEntry& other) const;

    /// The element of projects, with the meshes when there is a project to hold them. Variants aren't kept.
    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) const;
    /// False when a mesh is damaged.
    bool ReadData(const QDomElement& element, xLoadProject* project);

private:
    void ReadLibrary(const QDomElement& element);
    QString PathOf(std::size_t part) const;
    bool TakesFilename(const QString& tag, const QString& text);

    std::array<std::shared_ptr<xPolyData>, Parts> m_meshes;
};

QString GetAbutmentConnectionTypeTag(xImplantLibraryEntry::TAbutmentConnectionType type);
