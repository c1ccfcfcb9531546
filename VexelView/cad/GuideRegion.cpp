/*
 * Stores the region marked on the surgical guide tool as tool data and puts it back when the tool
 * returns. When the tool is about to change away, Keep copies mode, curve and scalars into a
 * Region together with the hash of the surface. After a change to the tool, Mark compares that
 * hash with the tool's present surface: on a match the stored arrays go back as they are,
 * otherwise points or values are carried over by nearness. The same Region reads and writes itself
 * as a project element.
 */
#include "VexelView/cad/GuideRegion.h"

#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"

using namespace xSerializeLibrary;
using Tool = xDrawSurgicalGuideWidget;

namespace {

constexpr const char* elementName = "SurgicalGuideRegion";

class Region : public xSerialize {
public:
    Region() = default;
    explicit Region(Tool& tool)
        : m_surface(HashOf(tool)),
          m_mode(tool.GetArea().GetMode()),
          m_closed(tool.GetArea().GetCurve().GetClosed()),
          m_points(tool.GetArea().GetCurve().GetControlPoints()) {
        // A spline region is described by its control points, so no scalars are stored for it.
        if (m_mode == TAreaSelectionMode::Spline) return;
        m_scalars = tool.GetArea().GetScalars();
        const auto points = tool.GetSurface()->GetMesh()->Points();
        for (std::size_t i = 0; i < m_scalars.size(); ++i) {
            // Values from 1 up count as outside and are skipped. The rest are kept with their
            // positions, since indexes mean nothing on a mesh with other points.
            if (m_scalars[i] >= Far) continue;
            m_places.push_back(points[i]);
            m_values.push_back(m_scalars[i]);
        }
    }

    /// On a surface that was made anew it goes where it was, if there is one.
    void Mark(Tool& tool) const {
        // Indexes into the scalars hold only for the very same mesh, so the hash decides between
        // copying and searching by place.
        const bool same = HashOf(tool) == m_surface;
        const auto points = same ? m_points : Moved(tool);
        const auto scalars = same ? m_scalars : Remapped(tool);
        const bool spline = m_mode == TAreaSelectionMode::Spline;
        // If nothing could be carried over, the tool stays untouched, its mode included. On the
        // same surface even an empty region is set.
        if (!same && (spline ? points.empty() : scalars.empty())) return;
        tool.GetArea().SetMode(m_mode);
        if (spline)
            tool.GetArea().GetCurve().SetControlPoints(points, m_closed);
        else
            tool.GetArea().SetScalars(scalars);
    }

    bool ReadOnElement(QDomElement& child, xLoadProject*) override {
        const QString name = child.tagName();
        if (name == "Surface") return ReadArray(child, &m_surface);
        if (name == "SelectionMode") return ReadArray(child, &m_mode);
        if (name == "Closed") return ReadArray(child, &m_closed);
        if (name == "Points") return ReadArray(child, m_points);
        if (name == "Scalars") return ReadArray(child, m_scalars);
        if (name == "ScalarPoints") return ReadArray(child, m_places);
        if (name == "ScalarValues") return ReadArray(child, m_values);
        // Unknown elements count as read, so they don't make loading fail.
        return true;
    }
    QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject*) override {
        QDomElement element = document.createElement(elementName);
        parent.appendChild(element);
        WriteArray(document, element, "Surface", &m_surface, 1);
        WriteArray(document, element, "SelectionMode", &m_mode, 1);
        WriteArray(document, element, "Closed", &m_closed, 1);
        WriteArray(document, element, "Points", m_points.data(), static_cast<int>(m_points.size()));
        WriteArray(document, element, "Scalars", m_scalars.data(), static_cast<int>(m_scalars.size()));
        WriteArray(document, element, "ScalarPoints", m_places.data(), static_cast<int>(m_places.size()));
        WriteArray(document, element, "ScalarValues", m_values.data(), static_cast<int>(m_values.size()));
        return element;
    }

private:
    static constexpr float Far = 1;   ///< of all places outside, in mm
    static constexpr float Near = 2;  ///< from the old surface to the new one

    /// Empty when the new surface is another one than the old.
    std::vector<ml::vec3d> Moved(const Tool& tool) const {
        const auto surface = tool.GetSurface()->GetMesh()->polygon_tree();
        std::vector<ml::vec3d> moved;
        for (const ml::vec3d& p : m_points) {
            // The limit is a squared distance, 4 for 2 mm. One control point without surface in
            // reach drops the whole curve, as a curve with gaps would mark something else.
            const auto place = surface->closest(ml::vec3f(p), Near * Near);
            if (!place) return {};
            moved.emplace_back(place.point);
        }
        return moved;
    }
    std::vector<float> Remapped(const Tool& tool) const {
        // Both lists are read from the project separately. With unequal lengths, known.id could
        // point past the end of m_values.
        if (m_places.empty() || m_places.size() != m_values.size()) return {};
        const ml::rtree::points places(m_places);
        const auto points = tool.GetSurface()->GetMesh()->Points();
        std::vector<float> scalars(points.size(), Far);
        long marked = 0;
        for (std::size_t i = 0; i < points.size(); ++i)
            if (const auto known = places.closest(points[i], Far * Far)) {
                // Takes the value of the nearest stored point within 1 mm. A new point 0.4 mm from
                // one with -0.5 gets -0.5, while one 1.5 mm from any keeps 1 and is outside.
                scalars[i] = m_values[known.id];
                marked += scalars[i] < 0;
            }
        // Negative values are the inside. If none came over, the result is empty, by which Mark
        // knows that the region found no place here.
        return marked ? scalars : std::vector<float>();
    }
    static unsigned long long HashOf(const Tool& tool) { return tool.GetSurface()->GetMesh()->GetHash(0); }

    unsigned long long m_surface = 0;
    TAreaSelectionMode m_mode = TAreaSelectionMode::Spline;
    bool m_closed = false;
    std::vector<ml::vec3d> m_points;
    std::vector<float> m_scalars;
    std::vector<ml::vec3f> m_places;  ///< the points with these values, by which it finds its place on others
    std::vector<float> m_values;
};

}  // namespace

void GuideRegion::Register() {
    // The name has to be the one that WriteData gives its element. The new Region starts with its
    // defaults and is filled by ReadOnElement, child by child.
    xInputMode::RegisterToolData(elementName, [] { return std::make_unique<Region>(); });
}

GuideRegion::GuideRegion(xInputMode& input) : m_input(input) {
    static_cast<xToolChangeEventSource&>(m_input).Register(this);
}

GuideRegion::~GuideRegion() {
    // The event source holds a pointer to this object, so it has to be taken back before the
    // object goes.
    static_cast<xToolChangeEventSource&>(m_input).Unregister(this);
}

void GuideRegion::Keep() {
    auto* const tool = dynamic_cast<Tool*>(m_input.GetToolWidget());
    if (!tool) return;
    const bool marked = tool->GetArea().IsSelectionValid() || !tool->GetArea().GetCurve().GetControlPoints().empty();
    // With nothing marked, the stored region is removed too, so one that the user erased doesn't
    // come back with the tool.
    marked ? m_input.SetToolData(Tool::Kind, std::make_unique<Region>(*tool)) : m_input.RemoveToolData(Tool::Kind);
}

void GuideRegion::OnToolBeginChange(IxToolChangeEvent*, TTool, TTool before, TToolLayer) {
    // Runs at the beginning of the change, while the old tool widget can still be asked for its
    // region.
    if (before == Tool::Kind) Keep();
}

void GuideRegion::OnToolEndChange(IxToolChangeEvent*, TTool now, TTool, TToolLayer layer) {
    auto* const tool = now == Tool::Kind ? dynamic_cast<Tool*>(m_input.GetToolWidget(layer)) : nullptr;
    // Both can be null: the tool when another one was started, the region when none was kept.
    if (const auto* const region = dynamic_cast<Region*>(m_input.GetToolData(Tool::Kind)); tool && region)
        region->Mark(*tool);
}
