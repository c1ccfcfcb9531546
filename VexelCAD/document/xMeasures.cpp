/*
 * Keeps a project's measures, turns clicks into their points, works out their texts, and saves and
 * loads them. The list lives as tool data in the input mode and is sorted by id, which undo
 * depends on. Edits change a copy of the whole list and hand it to Change. With a step name this
 * makes a MeasuresUndo, which calls Change again without a name to store the list and notify.
 */
#include "VexelCAD/document/xMeasures.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "VexelCAD/document/objects/ObjectArchive.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"

using namespace xSerializeLibrary;

namespace {

/// Holds those that a step changed, as they were before it, or after an undo as they were later. Others may have gone
/// on meanwhile.
class MeasuresUndo : public xUndoData {
public:
    // Keeps only the differences between the wanted list and the current one. Going from 1, 2, 3
    // to 1, a changed 2 and 4, it holds the new 2, the 4, and an empty entry for 3, which means
    // that 3 is to be removed.
    MeasuresUndo(const std::vector<xMeasure>& wanted, xMeasures::Event event) : m_event(event) {
        const std::vector<xMeasure>& now = xMeasures::GetAll();
        for (const xMeasure& measure : wanted)
            if (std::ranges::find(now, measure) == now.end()) m_others[measure.id] = measure;
        for (const xMeasure& measure : now)
            if (std::ranges::count(wanted, measure.id, &xMeasure::id) == 0) m_others[measure.id] = std::nullopt;
    }
    // Exchanges what it holds with what the list has under the same ids, so a second run reverses
    // the first.
    void OnInitialize() override {
        std::vector<xMeasure> all = xMeasures::GetAll();
        for (auto& [id, other] : m_others) {
            // The binary search needs the list to be sorted by id.
            auto place = std::ranges::lower_bound(all, id, {}, &xMeasure::id);
            std::optional<xMeasure> before;
            if (place != all.end() && place->id == id) {
                before = std::move(*place);
                // Gives the place after the removed measure, so the insert below keeps the order.
                place = all.erase(place);
            }
            if (other) all.insert(place, std::move(*other));
            // Empty if the list had none, so that the next run removes what this one added.
            other = std::move(before);
        }
        // Without a step name, or Change would make another undo record instead of storing the
        // list.
        xMeasures::Change(std::move(all), m_event, {});
    }
    void OnUndo() override { OnInitialize(); }
    void OnRedo() override { OnInitialize(); }

private:
    std::map<int, std::optional<xMeasure>> m_others;
    xMeasures::Event m_event;
};

/// Of the outline's shadow on the plane in which that is largest; and the way around.
std::pair<double, double> MeasureOutline(const std::vector<ml::vec3f>& corners) {
    // Adds up the cross products of triangles fanned out from the first corner; the sum's length
    // is twice the area. A square with side 2 gives 0 + 4 + 4 + 0 = 8, so the area is 4 and the
    // way around 8.
    ml::vec3d twice;
    double around = 0;
    // There has to be at least one corner.
    const ml::vec3d first(corners.front());
    for (std::size_t i = 0; i < corners.size(); ++i) {
        // The remainder leads from the last corner back to the first and so closes the outline.
        const ml::vec3d a(corners[i]), b(corners[(i + 1) % corners.size()]);
        twice += cross(a - first, b - first);
        around += distance(a, b);
    }
    return {ml::length(twice) / 2, around};
}

// Serves both writing and reading, so the names agree. A name changed here no longer matches
// projects that were saved before.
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

// A polygon takes any number of clicks and ends by its finalized flag. Types that aren't listed
// give 0 and so don't count as finalized.
int xMeasure::GetNumberOfClicks(TCADObjectType type) {
    if (type == Polygon) return std::numeric_limits<int>::max();
    if (type == Landmark) return 1;
    if (type == Distance || type == Annotation) return 2;
    return type == Angle || type == Plane || type == Sphere || type == Tetrahedron ? 3 : 0;
}

void xMeasure::SetClicks(const std::vector<ml::vec3f>& clicks) {
    points = clicks;
    if ((type != Plane && type != Tetrahedron) || points.size() < 2) return;
    // Makes room for an extra point between the first two clicks. Clicks at x = 0, 4 and 10 become
    // 0, 4, 4, 10 and, after Settle, 0, 2, 4, 10.
    points.insert(points.begin() + 1, points[1]);
    Settle();
}

// Puts the extra point back in the middle of its neighbours, as is needed after one of them has
// moved.
void xMeasure::Settle() {
    if ((type == Plane || type == Tetrahedron) && points.size() > 2) points[1] = (points[0] + points[2]) * 0.5f;
}

bool xMeasure::IsFinalized() const {
    if (type == Polygon) return finalized.value_or(false) && points.size() > 1;
    // Counts as 1 for the extra point, so a plane is complete with 3 + 1 = 4 points.
    const bool midway = type == Plane || type == Tetrahedron;
    return !points.empty() && static_cast<int>(points.size()) == GetNumberOfClicks(type) + midway;
}

// `places` must have as many entries as the measure's own points, since only the latter are
// checked before the indexing below.
QString xMeasure::GetText(const std::vector<ml::vec3f>& places) const {
    if (!IsFinalized() || IsBody()) return {};
    if (type == Annotation) return annotation;
    if (type == Landmark) return name;
    const auto millimetres = [](double length) { return QString::number(length, 'f', 1) + " mm"; };
    if (type == Distance) return millimetres(ml::distance(places[0], places[1]));
    if (type == Polygon) {
        const auto [area, around] = MeasureOutline(places);
        // The text from millimetres ends in mm, so the sign behind it turns an area of 4 into 4.0
        // mm².
        return QObject::tr("Area: ") + millimetres(area) + "²\n" + QObject::tr("Perimeter: ") + millimetres(around);
    }
    // The angle lies at places[0], between the directions to the other two.
    const ml::vec3d a(places[1] - places[0]), b(places[2] - places[0]);
    // An arm without length has no direction, so there is no angle to show.
    if (ml::length2(a) == 0 || ml::length2(b) == 0) return {};
    // Gives 0 to 180 degrees and stays accurate near both ends, where an arc cosine loses digits.
    // Arms (1, 0, 0) and (1, 1, 0) give atan2(1, 1), which is 45.0°.
    const double angle = std::atan2(ml::length(ml::cross(a, b)), ml::dot(a, b));
    return QString::number(angle * 180 / std::numbers::pi, 'f', 1) + QObject::tr("°");
}

// Creates the list on first use. Only an xMeasures may be stored under Kind, as the cast doesn't
// check the type.
xMeasures& xMeasures::Get() {
    xInputMode& input = *xDocument::GetInputMode();
    if (!input.GetToolData(Kind)) input.SetToolData(Kind, std::make_unique<xMeasures>());
    return static_cast<xMeasures&>(*input.GetToolData(Kind));
}

// This is the live list, whose content the next Change replaces, so editors copy it first.
const std::vector<xMeasure>& xMeasures::GetAll() {
    return Get().m_all;
}

// The pointer holds only until the list changes.
const xMeasure* xMeasures::Find(int id) {
    const auto found = std::ranges::find(GetAll(), id, &xMeasure::id);
    return found == GetAll().end() ? nullptr : &*found;
}

int xMeasures::Add(xMeasure measure) {
    xMeasures& own = Get();
    // Undo doesn't turn the counters back, so a new measure can't get the id of one that an undo
    // record still holds. With 2 counted for a type, the next unnamed measure gets number 3; a
    // named one uses up no number.
    const int id = measure.id = ++own.m_lastId, type = static_cast<int>(measure.type);
    if (measure.name.isEmpty())
        measure.name = xDocument::GetObjectTypes().value(type) + ' ' + QString::number(++own.m_numbers[type]);
    std::vector<xMeasure> all = own.m_all;
    // The new id is the highest, so the list stays sorted.
    all.push_back(std::move(measure));
    Change(std::move(all), Event::Added, QObject::tr("Add Measure"));
    return id;
}

// The measures have to be sorted by id, with no id twice.
void xMeasures::Change(std::vector<xMeasure> measures, Event event, const QString& step) {
    if (!step.isEmpty())
        return xDocument::GetUndoManager()->PushPop(xDocument::GetInstance(),
                                                    std::make_unique<MeasuresUndo>(std::move(measures), event), step);
    Get().m_all = std::move(measures);
    xDocument::GetDocumentState()->NotifyMeasuresChange(nullptr, event);
}

// `change` gets a copy and must leave the id alone, as the order and the undo records rest on it.
// An unknown id is ignored, and if nothing differs afterwards there is neither an undo step nor an
// event.
void xMeasures::Change(int id, Event event, const QString& step, const std::function<void(xMeasure&)>& change) {
    std::vector<xMeasure> all = GetAll();
    const auto found = std::ranges::find(all, id, &xMeasure::id);
    if (found == all.end()) return;
    change(*found);
    if (*found != *Find(id)) Change(std::move(all), event, step);
}

void xMeasures::Transform(TViewMode mode, const std::function<ml::vec3d(const ml::vec3d&)>& move) {
    std::vector<xMeasure> all = GetAll();
    // With no measure in this view mode, nothing is stored or notified.
    if (std::ranges::count(all, mode, &xMeasure::viewMode) == 0) return;
    for (xMeasure& measure : all) {
        if (measure.viewMode != mode) continue;
        for (ml::vec3f& point : measure.points) point = ml::vec3f(move(ml::vec3d(point)));
        // The text's position isn't among the points, so it is moved separately.
        const ml::vec3f text(move(ml::vec3d(measure.annotationPoint.data())));
        measure.annotationPoint = {text.x, text.y, text.z};
    }
    // Applied directly, without an undo step.
    Change(std::move(all), Event::Completed, {});
}

QDomElement xMeasures::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) {
    // Written even when there are no measures left, so that the numbering of names goes on after
    // loading. The last id isn't written, as reading finds it from the measures.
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
        // A counter that can't be read is skipped and its type keeps the number it had.
        if (int number = 0; ReadArray(element, &number)) m_numbers[element.attribute("Key").toInt()] = number;
        return true;
    }
    // Other elements are passed over without counting as an error.
    if (element.tagName() != "Measure") return true;
    xMeasure measure;
    bool good = true;
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        // A reader covers a single child, so all names are tried on each. One bad child is enough
        // to leave the whole measure out.
        ArchiveReader reader(child, project);
        Values(reader, measure);
        std::vector<float> color;
        reader.List("Color", color);
        // A list of any other length leaves the measure's colour as it was.
        if (color.size() == 3) measure.color = xColor(color[0], color[1], color[2]);
        good = good && reader.IsGood();
        if (child.tagName() != "Points") continue;
        vtkNew<vtkPoints> points;
        good = good && ReadPoints(child, points, project);
        for (vtkIdType i = 0; i < points->GetNumberOfPoints(); ++i) measure.points.emplace_back(points->GetPoint(i));
    }
    // A negative or taken id is replaced by one above the highest so far: after 1 and 2, another 2
    // becomes 3.
    if (measure.id < 0 || std::ranges::count(m_all, measure.id, &xMeasure::id)) measure.id = m_lastId + 1;
    m_lastId = std::max(m_lastId, measure.id);
    // Inserted by id, as the elements may come in another order.
    if (good) m_all.insert(std::ranges::lower_bound(m_all, measure.id, {}, &xMeasure::id), std::move(measure));
    return true;
}
