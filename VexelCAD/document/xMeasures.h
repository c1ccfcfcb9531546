#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/io/project/xSerialize.h"
#include "VexelCAD/library/ml/vec3.h"

/// What the user measured: places in the world, in the order in which they were clicked.
struct xMeasure {
    /// The first place of an angle is its vertex.
    static constexpr TCADObjectType Angle{110}, Annotation{111}, Distance{112}, Polygon{113}, Landmark{140};
    /// Bodies. Of a plane and a tetrahedron the second place lies midway between the first and the third; a sphere has
    /// its centre, and two places on it.
    static constexpr TCADObjectType Plane{192}, Sphere{193}, Tetrahedron{194};

    TCADObjectType type = Distance;
    int id = -1;
    QString name{}, annotation{};
    std::vector<ml::vec3f> points{};
    std::array<float, 3> annotationPoint{};  ///< where its text stands
    xColor color{1, 0, 1};
    TViewMode viewMode = TViewMode::View3D;  ///< it is seen in views of that kind alone
    bool visible = true, placed = false;
    std::optional<bool> finalized{};  ///< of polygons, which have any number of places

    bool operator==(const xMeasure&) const = default;
    /// How many places the user clicks on: any number of a polygon, and none for types that nobody can place here.
    static int GetNumberOfClicks(TCADObjectType type);
    /// Takes what was clicked so far.
    void SetClicks(const std::vector<ml::vec3f>& clicks);
    /// Brings the place that lies midway there, after another one was moved.
    void Settle();
    bool IsBody() const { return type == Plane || type == Sphere || type == Tetrahedron; }
    bool IsFinalized() const;
    /// In millimetres or degrees, or what the user wrote; empty before it is finalised.
    QString GetText() const { return GetText(points); }
    /// The same where a view shows its places elsewhere, as along an arch that is laid flat.
    QString GetText(const std::vector<ml::vec3f>& places) const;
};

/// The measurements of the document, which its project keeps. Everybody who listens to the document's state hears of
/// changes. For the GUI thread, while the CAD module is loaded.
class xMeasures : public xSerialize {
public:
    using Event = xDocumentState::TMeasuresChangeEvent;
    /// The document keeps them beside the work of tools.
    static constexpr TTool Kind{-2};

    static const std::vector<xMeasure>& GetAll();
    /// Null when there is none.
    static const xMeasure* Find(int id);
    /// Gives it a number, and without a name one that counts those of its type. Returns the number.
    static int Add(xMeasure measure);
    /// Replaces them all, as one step. Without a name it can't be undone: for what the hand hasn't finished.
    static void Change(std::vector<xMeasure> measures, Event event, const QString& step);
    /// The same for one of them; without it nothing happens.
    static void Change(int id, Event event, const QString& step, const std::function<void(xMeasure&)>& change);
    /// Takes those of one kind of views along with the views, which is no step.
    static void Transform(TViewMode mode, const std::function<ml::vec3d(const ml::vec3d&)>& move);

    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& element, xLoadProject* project) override;

private:
    static xMeasures& Get();

    std::vector<xMeasure> m_all;
    std::map<int, int> m_numbers;  ///< the last one that each type had; never given twice
    int m_lastId = 0;
};
