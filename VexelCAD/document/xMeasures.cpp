#include "VexelCAD/document/xMeasures.h"

#include <cmath>
#include <numbers>

#include "VexelCAD/document/objects/ObjectArchive.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"

using namespace xSerializeLibrary;

namespace {

/// Holds the measurements of before, or after an undo those of later.
class MeasuresUndo : public xUndoData {
public:
    MeasuresUndo(std::vector<xMeasure> measures, xMeasures::Event event)
        : m_measures(std::move(measures)), m_event(event) {}
    void OnInitialize() override {
        std::vector<xMeasure> before = xMeasures::GetAll();
        xMeasures::Change(std::exchange(m_measures, std::move(before)), m_event, {});
    }
    void OnUndo() override { OnInitialize(); }
    void OnRedo() override { OnInitialize(); }

private:
    std::vector<xMeasure> m_measures;
    xMeasures::Event m_event;
};

template <class Archive, class Measure>
void Values(Archive& a, Measure& m) {
    a.Value("Type", m.type);
    a.Value("Id", m.id);
    a.Text("Name", m.name);
    a.Text("Annotation", m.annotation);
    a.Value("ViewMode", m.viewMode);
    a.Value("Visible", m.visible);
    a.Value("MeasurePlaced", m.placed);
    a.Value("AnnotationPoint", m.annotationPoint);
    a.Value("Finalized", m.finalized);
}

}  // namespace

std::size_t xMeasure::GetNumberOfPoints(TCADObjectType type) {
    return type == Angle ? 3 : type == Distance || type == Annotation ? 2 : 0;
}

QString xMeasure::GetText() const {
    if (!IsFinalized()) return {};
    if (type == Annotation) return annotation;
    if (type == Distance) return QString::number(ml::distance(points[0], points[1]), 'f', 1) + " mm";
    const ml::vec3d a(points[1] - points[0]), b(points[2] - points[0]);
    const double angle = std::atan2(ml::length(ml::cross(a, b)), ml::dot(a, b));
    return QString::number(angle * 180 / std::numbers::pi, 'f', 1) + QObject::tr("°");
}

xMeasures& xMeasures::Get() {
    xInputMode& input = *xDocument::GetInputMode();
    if (!input.GetToolData(Kind)) input.SetToolData(Kind, std::make_unique<xMeasures>());
    return static_cast<xMeasures&>(*input.GetToolData(Kind));
}

const std::vector<xMeasure>& xMeasures::GetAll() {
    return Get().m_all;
}

void xMeasures::Add(xMeasure measure) {
    xMeasures& own = Get();
    measure.id = ++own.m_lastId;
    const int type = static_cast<int>(measure.type);
    measure.name = xDocument::GetObjectTypes().value(type) + ' ' + QString::number(++own.m_numbers[type]);
    std::vector<xMeasure> all = own.m_all;
    all.push_back(std::move(measure));
    Change(std::move(all), Event::Added, QObject::tr("Add Measure"));
}

void xMeasures::Change(std::vector<xMeasure> measures, Event event, const QString& step) {
    if (!step.isEmpty())
        return xDocument::GetUndoManager()->PushPop(xDocument::GetInstance(),
                                                    std::make_unique<MeasuresUndo>(std::move(measures), event), step);
    Get().m_all = std::move(measures);
    xDocument::GetDocumentState()->NotifyMeasuresChange(nullptr, event);
}

QDomElement xMeasures::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    if (!m_numbers.empty()) {
        QDomElement numbers =
            AppendParentNode(document, parent, "MeasuresCounterMap", static_cast<int>(m_numbers.size()));
        for (const auto& [type, number] : m_numbers)
            WriteArray(document, numbers, "MeasuresCounter", &number, 1).setAttribute("Key", type);
    }
    if (m_all.empty()) return parent;
    QDomElement list = AppendParentNode(document, parent, "Measures", static_cast<int>(m_all.size()));
    for (const xMeasure& measure : m_all) {
        QDomElement element = document.createElement("Measure");
        list.appendChild(element);
        ArchiveWriter writer(document, element, project);
        Values(writer, measure);
        writer.List("Color", std::vector{measure.color.red, measure.color.green, measure.color.blue});
        vtkNew<vtkPoints> points;
        for (const ml::vec3f& point : measure.points) points->InsertNextPoint(point.data());
        WritePoints(document, element, "Points", points, project);
    }
    return list;
}

/// One that is damaged is left out.
bool xMeasures::ReadOnElement(QDomElement& element, xLoadProject* project) {
    if (element.tagName() == "MeasuresCounter") {
        if (int number = 0; ReadArray(element, &number)) m_numbers[element.attribute("Key").toInt()] = number;
        return true;
    }
    if (element.tagName() != "Measure") return true;
    xMeasure measure;
    bool good = true;
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        ArchiveReader reader(child, project);
        Values(reader, measure);
        std::vector<float> color;
        reader.List("Color", color);
        if (color.size() == 3) measure.color = xColor(color[0], color[1], color[2]);
        good = good && reader.IsGood();
        if (child.tagName() != "Points") continue;
        vtkNew<vtkPoints> points;
        good = good && ReadPoints(child, points, project);
        for (vtkIdType i = 0; i < points->GetNumberOfPoints(); ++i) measure.points.emplace_back(points->GetPoint(i));
    }
    m_lastId = std::max(m_lastId, measure.id);
    if (good) m_all.push_back(std::move(measure));
    return true;
}
