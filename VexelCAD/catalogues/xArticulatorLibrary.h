#pragma once

#include <QStringList>
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "VexelCAD/library/teeth/ToothPose.h"
#include "foundation/Result.h"

class QDomDocument;
class QDomElement;
class xLoadProject;
class xPolyData;
class xSaveProject;

/// The models of articulators whose parts and settings are known. Libraries name theirs.
enum class TArticulatorVersion : int {
    Unknown = -1,
    AmannGirrbachArtexCRAverage,
    AmannGirrbachArtexCRIndividual,
    AmannGirrbachArtexCRStandard,
    GammaDentalSLIndividualIncisalGuidance,
    PanadentWhipMixPSHIndividual,
    PanadentWhipMixPSHStandard,
    SAMSAM3Adjustable,
    SAMSAM3Standard,
    IvoclarStratos300Individual
};

/// What can be set on articulators. Those of the right side follow those of the left.
enum class TArticulatorMovement : int {
    Retrusion,
    BennettAngleLeft,
    BennettAngleRight,
    ImmediateSideshiftLeft,
    ImmediateSideshiftRight,
    CondylarAngleLeft,
    CondylarAngleRight,
    BennettInsertLeft,
    BennettInsertRight,
    CondylarInsertLeft,
    CondylarInsertRight,
    IncisalTableInclination,
    IncisalTableAngleLeft,
    IncisalTableAngleRight,
    IncisalTableRotation,
    OpeningOfBite
};

/// A mechanical articulator. Lengths are mm, angles degrees. Its origin lies between the condyles, +X leads to the
/// right one, +Y to the incisal needle and +Z up. Workflows keep a copy as the user has set it, placed in the patient.
class xArticulatorLibrary {
public:
    struct Part {
        QString type;  ///< such as "CondylarGuideLeft"; tells how it moves
        QString filename;
        std::shared_ptr<xPolyData> mesh;  ///< null before it was loaded
    };
    struct Setting {
        TArticulatorMovement movement;
        const char *section, *label, *unit;
        float value = 0, least = 0, most = 0;
        QStringList inserts{};  ///< one of them is built in; empty: a number is set
        QString insert{};
    };
    struct Range {
        float value = 0, least = 0, most = 0;
    };
    QString folder, name;
    TArticulatorVersion version = TArticulatorVersion::Unknown;
    std::map<QString, float> lengths;  ///< by their names in files
    std::map<QString, ml::vec3d> pivots;
    std::map<QString, Range> ways;  ///< how far the jaw can move, by their names in files
    std::vector<Setting> settings;  ///< those of this model, in the order in which the user sees them
    std::vector<Part> parts;
    teeth::ToothPose place;         ///< in the patient
    teeth::ToothPose initialPlace;  ///< where it was put before the user moved it
    /// Of the lower and the upper scan, what doesn't count when they meet: for each point below 0 there.
    std::array<std::vector<float>, 2> excluded;

    /// The folder's description, without meshes.
    static Result<xArticulatorLibrary> Read(const QString& folder);
    /// One for each subfolder; those without a description are passed over, with a line in the log.
    static std::vector<xArticulatorLibrary> Find(const QStringList& folders = Folders());
    static QStringList Folders();

    /// Fails when no part can be read; single ones may be missing.
    Status LoadMeshes();
    /// As projects hold it, with its meshes.
    void Write(QDomDocument& document, QDomElement& parent, const char* element, xSaveProject* project) const;
    /// Null when the element has no parts.
    static std::shared_ptr<const xArticulatorLibrary> Read(const QDomElement& element, xLoadProject* project);

    /// Where the part stands as the articulator is set.
    teeth::ToothPose GetPose(const Part& part) const { return GetPose(part, GetOpened()); }
    /// The same with its lower member elsewhere.
    teeth::ToothPose GetPose(const Part& part, const teeth::ToothPose& lower) const;
    /// The lower member's, which turns about the condyles until the needle rests on its table again.
    teeth::ToothPose GetOpened() const;
    static bool IsLower(const Part& part);
    /// Whether it is built in.
    bool IsShown(const Part& part) const;
    /// The insert's word in the part's name, such as "Blue"; empty for other parts.
    static QString InsertOf(const Part& part);

    const Setting* Find(TArticulatorMovement movement) const;
    /// 0 for what can't be set. `isRight`: the one of the right side in its place.
    double Get(TArticulatorMovement movement, bool isRight = false) const;
    /// 0 when it isn't known.
    double Length(const char* length) const;
    /// Left, right and in front: the plane in which the teeth meet.
    std::array<ml::vec3d, 3> GetArticulationPlane() const;
    /// Where the front teeth meet: in that plane, as far from the condyles as these are from each other.
    ml::vec3d GetIncisalPoint() const;

private:
    ml::vec3d Pivot(const char* offset) const;
    bool IsOneOf(std::initializer_list<int> versions) const;

    bool m_isPacked = false;  ///< the meshes lie in a project beside the description
};
