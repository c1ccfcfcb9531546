#pragma once

#include <array>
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
    static constexpr TCADObjectType Angle{110}, Annotation{111}, Distance{112};

    TCADObjectType type = Distance;
    int id = -1;
    QString name{}, annotation{};
    std::vector<ml::vec3f> points{};
    std::array<float, 3> annotationPoint{};  ///< where its text stands
    xColor color{1, 0, 1};
    int viewMode = 0;
    bool visible = true, placed = false;
    std::optional<bool> finalized{};

    /// How many places it needs; 0 for types that nobody can place here.
    static std::size_t GetNumberOfPoints(TCADObjectType type);
    bool IsFinalized() const { return !points.empty() && points.size() == GetNumberOfPoints(type); }
    /// In millimetres or degrees, or what the user wrote; empty before it is finalised.
    QString GetText() const;
};

/// The measurements of the document, which its project keeps. Everybody who listens to the document's state hears of
/// changes. For the GUI thread, while the CAD module is loaded.
class xMeasures : public xSerialize {
public:
    using Event = xDocumentState::TMeasuresChangeEvent;
    /// The document keeps them beside the work of tools.
    static constexpr TTool Kind{-2};

    static const std::vector<xMeasure>& GetAll();
    /// Gives it a number, and a name that counts those of its type.
    static void Add(xMeasure measure);
    /// Replaces them all, as one step. Without a name it can't be undone: for what the hand hasn't finished.
    static void Change(std::vector<xMeasure> measures, Event event, const QString& step);

    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) override;
    bool ReadOnElement(QDomElement& element, xLoadProject* project) override;

private:
    static xMeasures& Get();

    std::vector<xMeasure> m_all;
    std::map<int, int> m_numbers;  ///< the last one that each type had; never given twice
    int m_lastId = 0;
};
