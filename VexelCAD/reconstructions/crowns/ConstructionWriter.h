#pragma once

#include <QByteArray>
#include <QDomDocument>
#include <span>
#include <vector>

#include "VexelCAD/catalogues/TProductionCenterMaterial.h"
#include "VexelCAD/library/mesh/xPolyData.h"

struct xMarkerRegistration;

enum class ConstructionFormat { ProductionMetadata, HyperDENT };

/// The XML that programs of milling partners read beside a mesh. They know teeth by their numbers, whatever numbering
/// the user has.
class ConstructionWriter {
public:
    explicit ConstructionWriter(ConstructionFormat format = ConstructionFormat::ProductionMetadata);

    QDomElement Add(QDomElement& parent, const char* name);
    /// For what only the other format tells: it doesn't get into the file.
    QDomElement Drop(const char* name) { return m_document.createElement(name); }
    void Text(QDomElement& parent, const char* name, const QString& text);
    void Point(QDomElement& parent, const char* name, const ml::vec3f& p);
    void Curve(QDomElement& parent, const char* name, std::span<const ml::vec3f> points);
    /// The edge of a seat, and around the way to a screw where one goes through it.
    void SeatEdges(QDomElement& parent, xPolyData* seat);
    /// 4x4 values, row by row. The file has them column by column.
    void Matrix(QDomElement& parent, const char* name, std::span<const double, 16> values);
    /// Which implant it is, and how its files lie in the frame of the mesh.
    void Implant(QDomElement& parent, const xMarkerRegistration& found);
    void Parameter(QDomElement& parent, const char* name, double value);
    /// The file of the mesh, which comes last.
    struct File {
        QString name;
        std::vector<int> teeth;
        const char* type;
        QString part;
        bool isScrewRetained;
        TProductionCenterMaterial material = {};  ///< left out when none was chosen
    };
    QByteArray Finish(const File& mesh);
    /// For who has written the files himself.
    QByteArray Take() const { return m_document.toByteArray(); }

    const ConstructionFormat format;
    bool waxup = false;     ///< the restoration was modelled in wax
    bool namesKit = false;  ///< makers of coded healing abutments look for the implant under names of their own

    static QString Number(double value) { return QString::number(value, 'g', 6); }

    QDomElement root;

private:
    QDomDocument m_document;
};

/// What of the body lies on `under`, which it was cut with.
xPolyDataPtr FindSeat(xPolyData* body, xPolyData* under);
