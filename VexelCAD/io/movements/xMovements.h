#pragma once

#include <memory>
#include <optional>

#include "VexelCAD/library/articulator/RecordedMotion.h"

class QDomDocument;
class QDomElement;
class xLoadProject;
class xSaveProject;

/// As projects count them.
enum class TMovementPositionType : int { None = -1, BiteFork, HabitualOcclusion, RestPosition, ScanPosition };

/// Where the marks were while the jaw stood still.
struct xPosition {
    QString id;
    TMovementPositionType type = TMovementPositionType::None;
    std::vector<ml::vec3f> points;
};

/// What a recorder of jaw movements has written about a patient.
class xMovements {
public:
    QString program, programVersion, biteForkName, biteForkId;
    QString patientFirstName, patientLastName, patientBorn, patientSex;
    int coordinateSystem = -1;  ///< 0: that of the bite fork; -1: unknown
    std::vector<xMovement> movements;
    std::vector<xPosition> positions;
    std::optional<xPosition> upperPosition;
    std::optional<articulator::HingeAxis> hinge;
    std::optional<float> bennettAngleLeft, bennettAngleRight, condylarAngleLeft, condylarAngleRight;  ///< degrees
    bool preservePositions = false;

    /// A recorder's own file, XML or JSON. Fails when it is damaged or has no movements. Moments that lack a mark are
    /// left out of all tracks.
    static Result<xMovements> Import(const QString& path);

    /// The marks while the teeth met as in the scans; null when it wasn't recorded. `system`: of the recorder.
    const xPosition* GetRest(int system) const;

    /// As projects hold it.
    void Write(QDomDocument& document, QDomElement& parent, const char* element, xSaveProject* project) const;
    static std::shared_ptr<const xMovements> Read(const QDomElement& element, xLoadProject* project);
};
