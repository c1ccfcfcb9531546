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
        if (m_mode != TAreaSelectionMode::Spline) m_scalars = tool.GetArea().GetScalars();
    }

    void Mark(Tool& tool) const {
        if (HashOf(tool) != m_surface) return;
        tool.GetArea().SetMode(m_mode);
        if (m_mode == TAreaSelectionMode::Spline)
            tool.GetArea().GetCurve().SetControlPoints(m_points, m_closed);
        else
            tool.GetArea().SetScalars(m_scalars);
    }

    bool ReadOnElement(QDomElement& child, xLoadProject*) override {
        const QString name = child.tagName();
        if (name == "Surface") return ReadArray(child, &m_surface);
        if (name == "SelectionMode") return ReadArray(child, &m_mode);
        if (name == "Closed") return ReadArray(child, &m_closed);
        if (name == "Points") return ReadArray(child, m_points);
        if (name == "Scalars") return ReadArray(child, m_scalars);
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
        return element;
    }

private:
    static unsigned long long HashOf(const Tool& tool) { return tool.GetSurface()->GetMesh()->GetHash(0); }

    unsigned long long m_surface = 0;
    TAreaSelectionMode m_mode = TAreaSelectionMode::Spline;
    bool m_closed = false;
    std::vector<ml::vec3d> m_points;
    std::vector<float> m_scalars;
};

}  // namespace

void GuideRegion::Register() {
    xInputMode::RegisterToolData(elementName, [] { return std::make_unique<Region>(); });
}

GuideRegion::GuideRegion(xInputMode& input) : m_input(input) {
    static_cast<xToolChangeEventSource&>(m_input).Register(this);
}

GuideRegion::~GuideRegion() {
    static_cast<xToolChangeEventSource&>(m_input).Unregister(this);
}

void GuideRegion::Keep() {
    auto* const tool = dynamic_cast<Tool*>(m_input.GetToolWidget());
    if (!tool) return;
    const bool marked = tool->GetArea().IsSelectionValid() || !tool->GetArea().GetCurve().GetControlPoints().empty();
    marked ? m_input.SetToolData(Tool::Kind, std::make_unique<Region>(*tool)) : m_input.RemoveToolData(Tool::Kind);
}

void GuideRegion::OnToolBeginChange(IxToolChangeEvent*, TTool, TTool before, TToolLayer) {
    if (before == Tool::Kind) Keep();
}

void GuideRegion::OnToolEndChange(IxToolChangeEvent*, TTool now, TTool, TToolLayer layer) {
    auto* const tool = now == Tool::Kind ? dynamic_cast<Tool*>(m_input.GetToolWidget(layer)) : nullptr;
    if (const auto* const region = dynamic_cast<Region*>(m_input.GetToolData(Tool::Kind)); tool && region)
        region->Mark(*tool);
}
