#pragma once

#include <QDomDocument>
#include <optional>

#include "VexelCAD/document/drawing/xCameraInterface.h"
#include "VexelCAD/document/xISelection.h"
#include "VexelCAD/document/xReconstructionBase.h"
#include "VexelCAD/document/xToolBase.h"
#include "VexelCAD/io/project/TMode.h"
#include "VexelCAD/library/ml/buffer.h"
#include "foundation/Result.h"

class xVisualObject;

/// Everything of the document that a project holds.
class DocumentContent {
public:
    std::vector<std::shared_ptr<xVisualObject>> objects;
    std::vector<std::unique_ptr<xReconstructionBase>> reconstructions;
    xSelection selection;
    xReconstructionsSelection reconstructionsSelection;
    TMode mode = TMode::CAD_UNKNOWN;
    /// Of the workflow step that was open; type and step are -1 without one.
    struct ActiveStep {
        QString title;
        int type = -1, step = -1;
    } activeStep;
    struct Camera {
        std::array<double, 3> focalPoint{}, position{}, viewUp{};
        double viewAngle = 0, distance = 0, parallelScale = 0;
    };
    std::optional<Camera> camera;

    /// The "Tool" attribute of their elements tells whose they are.
    ToolData toolData;

    /// The highest number that an object or a reconstruction has, or 0.
    int GetLastObjectId() const;
    int GetLastReconstructionId() const;

    /// Blocks go to the project, the rest below the root.
    void Write(QDomDocument& document, QDomElement& root, xSaveProject* project) const;
    /// Into an empty content. After a failure it holds what was read so far.
    Status Read(const QDomDocument& document, xLoadProject* project);

private:
    bool ReadElement(QDomElement& element, xLoadProject* project);
    bool ReadObjects(const QDomElement& element, xLoadProject* project);
    bool ReadReconstructions(const QDomElement& element, xLoadProject* project);
    bool ReadToolData(const QDomElement& element, xLoadProject* project);
    void Keep(std::vector<QDomElement>& list, const QDomElement& element);

    /// Elements of a newer or larger program, written back with their blocks.
    std::vector<QDomElement> m_unknown, m_unknownObjects, m_unknownToolData;
    int m_lastUnknownId = 0;
    QDomDocument m_keeper;
    ml::buffer<char> m_blocks;
};
