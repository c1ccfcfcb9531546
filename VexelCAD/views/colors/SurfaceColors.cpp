/*
 * Paints measured values onto the surfaces of meshes and volumes and shows the legend that goes
 * with them. The ways to switch colours on end in ShowLoose, which hides what was there, notes the
 * objects and calls Update. Update measures each object, builds its colour table and hands both to
 * the object. Later changes of shape, place or colour only start the timer m_later, so that
 * several in a row lead to one Update. Lengths are measured in a mesh's own units and brought to
 * mm by the scale of its transform.
 */
#include "VexelCAD/views/colors/SurfaceColors.h"

#include <vtkMatrix4x4.h>
#include <vtkObjectFactory.h>

#include <QElapsedTimer>
#include <QMenu>
#include <cmath>

#include "VexelCAD/document/objects/Curvature.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/fit/UndercutDepths.h"
#include "VexelCAD/library/fit/WallThickness.h"
#include "VexelCAD/views/ViewInput.h"

namespace {

/// Colours that lie over what the surface looks like by itself, and fade away where there is nothing to see.
class FadingColors : public vtkColorTransferFunction {
public:
    static FadingColors* New();
    vtkTypeMacro(FadingColors, vtkColorTransferFunction);

    /// The table shows the object's own colour from the value `nothing` on. Null: it is solid everywhere.
    void FadeOut(std::optional<double> nothing) {
        // Equal ends stand for solid everywhere, which is how GetOpacity reads them.
        m_full = m_nothing = nothing.value_or(0);
        if (!nothing) return;
        // The point with the object's own colour goes first, so that the range then ends at the
        // nearest point with a real colour. That end becomes the solid one: the upper end for a
        // positive `nothing`, or else the lower. This needs a table freshly filled by SetColors,
        // and exactly the value that was added there.
        RemovePoint(*nothing);
        m_full = *nothing > 0 ? GetRange()[1] : GetRange()[0];
    }
    // Runs evenly from 0 at m_nothing to 1 at m_full, whichever of them is greater. With nothing
    // at 2.6 and full at 1.5, a value of 2.05 gives 0.5, and 1 gives 1 after clamping.
    double GetOpacity(double value) override {
        return m_full == m_nothing ? 1 : std::clamp((value - m_nothing) / (m_full - m_nothing), 0., 1.);
    }

private:
    double m_full = 0, m_nothing = 0;
};
vtkStandardNewMacro(FadingColors);

SurfaceColors* current = nullptr;

/// Colours that take longer follow only once the hand rests.
constexpr int slow = 60, rest = 250;  // ms
constexpr float fading = 0.1f;        // mm

void SetColor(vtkColorTransferFunction& colors, double value, const xColor& color) {
    colors.AddRGBPoint(value, color.red, color.green, color.blue);
}

bool NeedsOther(SurfaceColors::By by) {
    return by == SurfaceColors::By::Contacts || by == SurfaceColors::By::Distances;
}

// The reach is in mm and the mesh in its own units, so the limit is divided by the scale and the
// results are multiplied by it. With a scale of 2, a reach of 2.1 mm becomes 1.05 units. An empty
// result makes Update pass over the object.
std::vector<float> Thickness(xPolyData* mesh, float scale, float reach) {
    xMeshLibrary::ThicknessOptions quick;
    quick.rays = 24;
    quick.most = reach / scale;
    auto values = xMeshLibrary::WallThickness(mesh, quick);
    if (!values) return {};
    for (float& value : *values) value *= scale;
    return std::move(*values);
}

xMeshLabel* FindMesh(int id) {
    return xDocument::GetInstance()->GetMeshLabelById(id);
}

bool HasColors(const xVisualObject& object) {
    return (dynamic_cast<const xMeshLabel*>(&object) || dynamic_cast<const xVolumeLabel*>(&object)) &&
           object.GetMesh()->HasPointsPolys();
}

// Empty values with null colours are what Hide passes to end the display. An object that is
// neither a mesh nor a volume is left as it is.
void ShowValues(xVisualObject& object, const std::vector<float>& values, vtkScalarsToColors* colors) {
    if (auto* const mesh = dynamic_cast<xMeshLabel*>(&object)) mesh->ShowValues(values, colors);
    if (auto* const volume = dynamic_cast<xVolumeLabel*>(&object)) volume->ShowValues(values, colors);
}

std::vector<float> Undercuts(xVisualObject& object, float scale) {
    constexpr float Lift = 0.02f;
    ml::vec3d out(object.GetUndercutDirection());
    // Without a direction of its own, an object is looked at along the z axis: downwards for the
    // maxilla, upwards for anything else.
    if (length(out) == 0) out = {0, 0, object.GetMaxilla() ? -1. : 1.};
    // The depths are measured in the mesh's own coordinates, so the direction is turned into them.
    // A scale in the transform changes its length, hence the normalizing below.
    object.GetInverseTransform()->TransformVector(out.data(), out.data());
    auto* const mesh = dynamic_cast<xMeshLabel*>(&object);
    std::vector<float> depths =
        xMeshLibrary::UndercutDepths(object.GetMesh(), normalized(out),
                                     mesh ? mesh->GetProtectionMask() : std::vector<unsigned char>(), Lift / scale);
    for (float& depth : depths) depth *= scale;
    return depths;
}

/// Where the legend ends, in mm. It stays as the user left it.
double& ScaleOf(SurfaceColors::By by) {
    static std::map<SurfaceColors::By, double> scales;
    using enum SurfaceColors::By;
    // The start value counts only on the first call for a kind, as try_emplace leaves an existing
    // entry alone. The caller gets a reference into the map and changes the kept scale through it.
    return scales.try_emplace(by, by == Undercuts || by == Distances ? 1.5 : 1.).first->second;
}

}  // namespace

SurfaceColors::SurfaceColors(QWidget* view) : m_legend(new xScalarBar(view)) {
    current = this;
    m_later.setSingleShot(true);
    // The timer is also the context of the connections, so they end with it and their use of
    // `this` does not outlast this object.
    QObject::connect(&m_later, &QTimer::timeout, &m_later, [this] { Update(); });
    QObject::connect(m_legend, &xScalarBar::Closed, &m_later, [this] { Hide(); });
    QObject::connect(m_legend, &xScalarBar::Scaled, &m_later, [this](double factor) {
        double& scale = ScaleOf(m_by);
        // Scaling is relative to the kept value, and the limits stop it from running off: 15 times
        // 2 gives 20, not 30.
        scale = std::clamp(scale * factor, 0.05, 20.);
        Update();
    });
    ViewInput::ScaleColors = [this](int step) {
        if (m_legend) m_legend->Scale(step);
    };
    xDocument::GetInputMode()->xMeshLabelEventSource::Register(this);
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

SurfaceColors::~SurfaceColors() {
    Hide();
    ViewInput::ScaleColors = nullptr;
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    xDocument::GetInputMode()->xMeshLabelEventSource::Unregister(this);
    delete m_legend;
    current = nullptr;
}

SurfaceColors* SurfaceColors::Get() {
    return current;
}

// Goes by ids, so ShowIds can fetch the shared pointers from the document that ShowLoose needs.
// Objects that are not in the document are dropped there.
void SurfaceColors::Show(const std::vector<xMeshLabel*>& objects, By by, const std::vector<const xMeshLabel*>& others) {
    std::vector<int> ids, otherIds;
    for (const xMeshLabel* const one : objects) ids.push_back(one->GetId());
    for (const xMeshLabel* const one : others) otherIds.push_back(one->GetId());
    ShowIds(ids, by, otherIds);
}

void SurfaceColors::ShowIds(const std::vector<int>& objects, By by, const std::vector<int>& others) {
    Shapes shown, met;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) {
        if (std::ranges::count(objects, object->GetId())) shown.push_back(object);
        if (std::ranges::count(others, object->GetId())) met.push_back(object);
    }
    ShowLoose(shown, by, met);
}

// Takes shapes by pointer without looking them up in the document. With acrossJaws, contacts and
// distances count only between an object and others of the opposite jaw.
void SurfaceColors::ShowLoose(const Shapes& shapes, By by, const Shapes& others, bool acrossJaws) {
    // Comes first, since it empties both maps and takes back the callbacks of what was shown
    // before.
    Hide();
    for (const auto& object : shapes) {
        m_shown[object->GetId()] = {object, vtkSmartPointer<FadingColors>::New()};
        // Undercuts depend on the direction, so a change of it measures again. Like the callback
        // for volumes below, this is registered under `this`, by which Hide removes it.
        if (by == By::Undercuts)
            object->RegisterLambda(this, [this](TUndercutDirectionChangeEvent) { m_later.start(); });
        if (dynamic_cast<const xVolumeLabel*>(object.get())) object->RegisterLambda(this, [this] { m_later.start(); });
    }
    // The contacts stay null here and are built by Measure when they are first needed.
    for (const auto& other : others) m_others[other->GetId()].object = other;
    m_acrossJaws = acrossJaws;
    m_by = by;
    Update();
}

void SurfaceColors::Show(xMeshLabel& object, By by, const xMeshLabel* other) {
    Show({&object}, by, other ? std::vector{other} : std::vector<const xMeshLabel*>());
}

void SurfaceColors::Hide() {
    // A pending Update would have nothing left to show.
    m_later.stop();
    m_others.clear();
    m_legend->hide();
    // The map is emptied before the objects are touched, so whatever their calls set off finds
    // nothing shown any more. Objects that are gone by now are skipped, as the map does not keep
    // them alive.
    for (const auto& [id, one] : std::exchange(m_shown, {}))
        if (const auto shown = one.object.lock()) {
            shown->UnregisterLambda(this);
            ShowValues(*shown, {}, nullptr);
        }
    xDocument::GetDocumentState()->SceneRefresh();
}

void SurfaceColors::Follow(const xMeshLabel* changed, bool shape) {
    const auto other = m_others.find(changed->GetId());
    if (!m_shown.count(changed->GetId()) && other == m_others.end()) return;
    // The contacts are built from the other's mesh and must go when its shape changes. A mere move
    // keeps them, because Measure passes the place anew each time.
    if (shape && other != m_others.end()) other->second.contacts.reset();
    // After a move without a change of shape, only contacts, distances and undercuts are measured
    // again.
    if (shape || NeedsOther(m_by) || m_by == By::Undercuts) m_later.start();
}

std::vector<float> SurfaceColors::Measure(xVisualObject& object, float reach) {
    if (m_by == By::Curvature) return PrincipalCurvatures(*object.GetMesh());
    // The determinant is the factor for volumes, so its cube root is the one for lengths: 8 gives
    // 2. The absolute value lets mirrored objects pass.
    const auto own = static_cast<float>(std::cbrt(std::abs(object.GetTransform()->GetMatrix()->Determinant())));
    if (m_by == By::Thickness) return Thickness(object.GetMesh(), own, reach);
    if (m_by == By::Undercuts) return Undercuts(object, own);
    std::vector<float> nearest;
    for (auto& [id, standing] : m_others) {
        auto& [known, contacts] = standing;
        const auto other = known.lock();
        if (!other || other.get() == &object || !other->GetMesh()->HasPointsPolys()) continue;
        if (m_acrossJaws && other->GetMaxilla() == object.GetMaxilla()) continue;
        if (!contacts) contacts = std::make_unique<xMeshLibrary::xMeshContacts>(other->GetMesh());
        vtkNew<vtkMatrix4x4> place;
        // Leads from the object's coordinates through the world into those of the other, where its
        // contacts were built. The values therefore come back in the other's units and take its
        // scale, not the object's own.
        vtkMatrix4x4::Multiply4x4(other->GetInverseTransform()->GetMatrix(), object.GetTransform()->GetMatrix(), place);
        const auto scale = static_cast<float>(std::cbrt(std::abs(other->GetTransform()->GetMatrix()->Determinant())));
        const std::vector<float> values =
            contacts->Measure(object.GetMesh(), place, reach / scale, m_by == By::Contacts);
        // Only the first other fills the list; later ones find it at full size and keep the minima
        // so far. Points that no other comes near stay at reach, where the object's own colour is.
        nearest.resize(values.size(), reach);
        for (std::size_t i = 0; i < values.size(); ++i) {
            if (values[i] == xMeshLibrary::xMeshContacts::Far) continue;
            const float value = values[i] * scale;
            nearest[i] = std::min(nearest[i], m_by == By::Distances ? std::abs(value) : value);
        }
    }
    return nearest;
}

/// Where there is nothing to see, the object keeps its own colour.
void SurfaceColors::SetColors(vtkColorTransferFunction& colors, const xScalarBar::Table& table, const xColor& own,
                              float reach) const {
    colors.RemoveAllPoints();
    // Contacts are coloured where their values are negative, so the table is mirrored: 0.5 in the
    // legend colours -0.5. Its entry at 0 is left out for contacts and undercuts, as the blend
    // into the object's own colour takes place there.
    for (const auto& [value, color] : table)
        if (value > 0 || (m_by != By::Contacts && m_by != By::Undercuts))
            SetColor(colors, m_by == By::Contacts ? -value : value, color);
    if (m_by == By::Undercuts)
        SetColor(colors, 0, own);
    else if (m_by != By::Curvature)
        SetColor(colors, m_by == By::Contacts ? fading : reach, own);
}

void SurfaceColors::Update() {
    if (m_shown.empty()) return;
    QElapsedTimer time;
    time.start();
    const auto scale = static_cast<float>(ScaleOf(m_by));
    // Leaves room beyond the end of the legend for the colours to fade: a scale of 1.5 gives a
    // reach of 2.6 mm.
    const float reach = scale + 1 + fading;
    xScalarBar::Table table = xScalarBar::GetTable(m_by == By::Curvature ? -scale : 0, scale);
    if (m_by == By::Distances || m_by == By::Thickness)  // little is what stands out
        for (int i = 0; i < 3; ++i) std::swap(table[i].second, table[5 - i].second);
    bool any = false;
    for (const auto& [id, shown] : m_shown) {
        const auto object = shown.object.lock();
        const std::vector<float> values = object ? Measure(*object, reach) : std::vector<float>();
        if (values.empty()) continue;
        SetColors(*shown.colors, table, object->GetColor(), reach);
        const auto* const mesh = dynamic_cast<const xMeshLabel*>(object.get());
        // Only meshes that show a texture or colours of their own need fading, since one plain
        // colour cannot stand in for those. The others blend into their plain colour in the table.
        const bool isColored = mesh && mesh->HasTextureOrColors() && mesh->GetEnableTextureColor();
        const float nothing = m_by == By::Contacts ? fading : m_by == By::Undercuts ? 0 : reach;
        // Has to follow SetColors, which puts back the point that FadeOut removes, and has to run
        // even without a value, to make a table solid again that faded before.
        static_cast<FadingColors&>(*shown.colors)
            .FadeOut(isColored && m_by != By::Curvature ? std::optional<double>(nothing) : std::nullopt);
        ShowValues(*object, values, shown.colors);
        any = true;
    }
    // Nothing could be measured, for instance because the others are gone. This forgets the
    // objects too, so later changes do not bring the colours back.
    if (!any) return Hide();
    QString title = m_by == By::Contacts    ? QObject::tr("Contacts")
                    : m_by == By::Distances ? QObject::tr("Distances")
                    : m_by == By::Curvature ? QObject::tr("Curvature")
                    : m_by == By::Thickness ? QObject::tr("Thickness")
                                            : QObject::tr("Undercuts");
    QStringList names;
    for (const auto& [id, other] : m_others)
        if (const auto object = other.object.lock()) names << object->GetDisplayText();
    constexpr int Readable = 3;
    if (NeedsOther(m_by) && names.size() <= Readable) title += " - " + names.join(", ");
    const bool fades = m_by == By::Distances || m_by == By::Thickness;
    m_legend->Show(title + (m_by == By::Curvature ? ", 1/mm" : ", mm"), table,
                   fades                   ? xScalarBar::NoEnd
                   : m_by == By::Curvature ? xScalarBar::LowEnd | xScalarBar::HighEnd
                                           : xScalarBar::HighEnd);
    // Sets the wait for the next start of the timer by what this round took: after 80 ms it waits
    // 250, after 20 ms it runs as soon as events are processed. Each new start begins the wait
    // again.
    m_later.setInterval(time.elapsed() > slow ? rest : 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

void SurfaceColors::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    // One removed object ends the display for all, even if it was only one of several others.
    if (event == TVisualObjectEvent::Removed && (m_shown.count(id) || m_others.count(id))) Hide();
}

void SurfaceColors::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                            TVisualObjectProperty property) {
    // The own colour is part of the table, and the texture decides about fading. Colours of the
    // others play no part, so only shown objects count.
    if ((property == TVisualObjectProperty::Color || property == TVisualObjectProperty::TextureColor) && object &&
        m_shown.count(object->GetId()))
        m_later.start();
}

void SurfaceColors::AddEntries(QMenu& menu, const xVisualObject& object) {
    if (current && HasColors(object)) current->Add(menu, object);
}

void SurfaceColors::Add(QMenu& menu, const xVisualObject& object) {
    // The entries keep ids instead of pointers, as objects may go before one is chosen. Meshes
    // that no longer exist are dropped then, and contacts or distances with none left do nothing.
    const auto add = [this, id = object.GetId()](QMenu* into, const QString& text, By by, const std::vector<int>& ids) {
        QObject::connect(into->addAction(text), &QAction::triggered, &m_later, [this, id, by, ids] {
            std::vector<int> others = ids;
            std::erase_if(others, [](int other) { return !FindMesh(other); });
            if (!others.empty() || !NeedsOther(by)) ShowIds({id}, by, others);
        });
    };
    QMenu* const colors = menu.addMenu(QObject::tr("Surface Colors"));
    for (const auto& [text, by] :
         {std::pair(QObject::tr("Contacts"), By::Contacts), {QObject::tr("Distances"), By::Distances}}) {
        QMenu* const others = colors->addMenu(text);
        std::vector<int> visible;
        for (const auto& one : xDocument::GetInstance()->GetVisualObjects())
            if (const auto* const other = dynamic_cast<const xMeshLabel*>(one.get());
                other && other != &object && other->GetMesh()->HasPointsPolys()) {
                add(others, other->GetDisplayText(), by, {other->GetId()});
                if (other->GetVisibility()) visible.push_back(other->GetId());
            }
        // For a single visible mesh this would only repeat its own entry.
        if (visible.size() > 1) {
            others->addSeparator();
            add(others, QObject::tr("All Visible"), by, visible);
        }
        // An empty submenu stays in sight but cannot be opened.
        others->menuAction()->setEnabled(!others->isEmpty());
    }
    add(colors, QObject::tr("Curvature"), By::Curvature, {});
    add(colors, QObject::tr("Thickness"), By::Thickness, {});
    add(colors, QObject::tr("Undercuts"), By::Undercuts, {});
    if (m_shown.count(object.GetId()))
        QObject::connect(colors->addAction(QObject::tr("None")), &QAction::triggered, &m_later, [this] { Hide(); });
}
