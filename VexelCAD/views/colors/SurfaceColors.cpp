#include "VexelCAD/views/colors/SurfaceColors.h"

#include <vtkMatrix4x4.h>

#include <QElapsedTimer>
#include <QMenu>
#include <cmath>

#include "VexelCAD/document/objects/Curvature.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"

namespace {

SurfaceColors* current = nullptr;

/// Colours that take longer follow only once the hand rests.
constexpr int slow = 60, rest = 250;  // ms
constexpr float fading = 0.1f;        // mm

void SetColor(vtkColorTransferFunction& colors, double value, const xColor& color) {
    colors.AddRGBPoint(value, color.red, color.green, color.blue);
}

}  // namespace

SurfaceColors::SurfaceColors(QWidget* view) : m_legend(new xScalarBar(view)) {
    current = this;
    m_later.setSingleShot(true);
    QObject::connect(&m_later, &QTimer::timeout, &m_later, [this] { Update(); });
    QObject::connect(m_legend, &xScalarBar::Closed, &m_later, [this] { Hide(); });
    QObject::connect(m_legend, &xScalarBar::Scaled, &m_later, [this](double factor) {
        m_scale = std::clamp(m_scale * factor, 0.05, 20.);
        Update();
    });
    xDocument::GetInputMode()->xMeshLabelEventSource::Register(this);
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

SurfaceColors::~SurfaceColors() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    xDocument::GetInputMode()->xMeshLabelEventSource::Unregister(this);
    delete m_legend;
    current = nullptr;
}

SurfaceColors* SurfaceColors::Get() {
    return current;
}

xMeshLabel* SurfaceColors::Find(int id) const {
    return xDocument::GetInstance()->GetMeshLabelById(id);
}

void SurfaceColors::Show(xMeshLabel& object, By by, const xMeshLabel* other) {
    Hide();
    m_object = object.GetId();
    const auto& all = xDocument::GetInstance()->GetVisualObjects();
    m_shown = *std::find_if(all.begin(), all.end(), [&](const auto& one) { return one.get() == &object; });
    m_other = other ? other->GetId() : -1;
    m_by = by;
    m_scale = 1;
    Update();
}

void SurfaceColors::Hide() {
    m_later.stop();
    m_contacts.reset();
    m_legend->hide();
    m_other = -1;
    m_object = -1;
    if (const auto shown = std::exchange(m_shown, {}).lock()) static_cast<xMeshLabel&>(*shown).ShowValues({}, nullptr);
    xDocument::GetDocumentState()->SceneRefresh();
}

void SurfaceColors::Follow(const xMeshLabel* changed, bool shape) {
    if (m_object < 0 || (changed->GetId() != m_object && changed->GetId() != m_other)) return;
    if (shape && changed->GetId() == m_other) m_contacts.reset();
    if (shape || m_by != By::Curvature) m_later.start();
}

std::vector<float> SurfaceColors::Measure(xMeshLabel& object, float reach) {
    if (m_by == By::Curvature) return PrincipalCurvatures(*object.GetMesh());
    const xMeshLabel* const other = Find(m_other);
    if (!other || !other->GetMesh()->HasPointsPolys()) return {};
    if (!m_contacts) m_contacts = std::make_unique<xMeshLibrary::xMeshContacts>(other->GetMesh());
    vtkNew<vtkMatrix4x4> place;
    vtkMatrix4x4::Multiply4x4(other->GetInverseTransform()->GetMatrix(), object.GetTransform()->GetMatrix(), place);
    const auto scale = static_cast<float>(std::cbrt(std::abs(other->GetTransform()->GetMatrix()->Determinant())));
    std::vector<float> values = m_contacts->Measure(object.GetMesh(), place, reach / scale);
    for (float& value : values) {
        value = value == xMeshLibrary::xMeshContacts::Far ? reach : value * scale;
        if (m_by == By::Distances) value = std::abs(value);
    }
    return values;
}

/// Where the other object isn't near, this one keeps its own colour.
void SurfaceColors::Update() {
    xMeshLabel* const object = Find(m_object);
    if (!object) return;
    QElapsedTimer time;
    time.start();
    const auto scale = static_cast<float>(m_scale);
    const float reach = scale + 1 + fading;
    const std::vector<float> values = Measure(*object, reach);
    if (values.empty()) return Hide();
    const bool bends = m_by == By::Curvature;
    xScalarBar::Table table = xScalarBar::GetTable(bends ? -scale : 0, scale);
    if (m_by == By::Distances)  // near is what stands out
        for (int i = 0; i < 3; ++i) std::swap(table[i].second, table[5 - i].second);
    m_colors->RemoveAllPoints();
    for (const auto& [value, color] : table)
        if (m_by != By::Contacts || value > 0) SetColor(*m_colors, m_by == By::Contacts ? -value : value, color);
    if (!bends) SetColor(*m_colors, m_by == By::Contacts ? fading : reach, object->GetColor());
    object->ShowValues(values, m_colors);
    const xMeshLabel* const other = Find(m_other);
    m_legend->Show(m_by == By::Contacts ? QObject::tr("Contacts") + " - " + other->GetDisplayText() + ", mm"
                   : bends              ? QObject::tr("Curvature") + ", 1/mm"
                                        : QObject::tr("Distances") + " - " + other->GetDisplayText() + ", mm",
                   table);
    m_later.setInterval(time.elapsed() > slow ? rest : 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

void SurfaceColors::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    if (event == TVisualObjectEvent::Removed && m_object >= 0 && (id == m_object || id == m_other)) Hide();
}

void SurfaceColors::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                            TVisualObjectProperty property) {
    if (property == TVisualObjectProperty::Color && m_object >= 0 && object && object->GetId() == m_object)
        m_later.start();
}

void SurfaceColors::AddEntries(QMenu& menu, const xVisualObject& object) {
    const auto* const label = dynamic_cast<const xMeshLabel*>(&object);
    if (current && label && label->GetMesh()->HasPointsPolys()) current->Add(menu, *label);
}

void SurfaceColors::Add(QMenu& menu, const xMeshLabel& label) {
    const auto add = [this, id = label.GetId()](QMenu* into, const QString& text, By by, int other) {
        QObject::connect(into->addAction(text), &QAction::triggered, &m_later, [this, id, by, other] {
            xMeshLabel* const shown = Find(id);
            const xMeshLabel* const to = Find(other);
            if (shown && (to || by == By::Curvature)) Show(*shown, by, to);
        });
    };
    QMenu* const colors = menu.addMenu(QObject::tr("Surface Colors"));
    for (const auto& [text, by] :
         {std::pair(QObject::tr("Contacts"), By::Contacts), {QObject::tr("Distances"), By::Distances}}) {
        QMenu* const others = colors->addMenu(text);
        for (const auto& one : xDocument::GetInstance()->GetVisualObjects())
            if (const auto* const other = dynamic_cast<const xMeshLabel*>(one.get());
                other && other != &label && other->GetMesh()->HasPointsPolys())
                add(others, other->GetDisplayText(), by, other->GetId());
        others->menuAction()->setEnabled(!others->isEmpty());
    }
    add(colors, QObject::tr("Curvature"), By::Curvature, -1);
    if (label.GetId() == m_object)
        QObject::connect(colors->addAction(QObject::tr("None")), &QAction::triggered, &m_later, [this] { Hide(); });
}
