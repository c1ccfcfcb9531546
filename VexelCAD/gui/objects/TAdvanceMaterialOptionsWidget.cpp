/*
 * Runs a dialog that edits materials and shows each change in the view at once. A control's
 * callback goes through Change, which remembers the look as it was, stores the new one with
 * SetLook and loads the controls again. Materials are shared, so an edit reaches all mesh labels
 * of the document made of that material, not only the objects the dialog was opened for. The state
 * at the start is kept in m_before for the labels and in m_materials for the looks: accept uses
 * the first to make an undo step, reject sets both back.
 */
#include "VexelCAD/gui/objects/TAdvanceMaterialOptionsWidget.h"

#include <QColorDialog>
#include <QScreen>
#include <QScrollArea>
#include <QTimer>
#include <QVBoxLayout>
#include <algorithm>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "foundation/widgets/ScreenScale.h"

using M = TCurvatureRendering;

namespace {

/// A surface made of the material follows it, unless it has a colour of its own.
void Follow(xMeshLabel& label, const xColor& baseBefore) {
    // Has to run after SetMaterial, since the new base is read from there. With an old base of
    // white, a white label takes the new base and a red one stays red; its colour is handed over
    // as a copy because this reference may point into the label.
    const xColor& color = label.GetColor();
    label.SetColor(color == baseBefore ? GetMaterial(label.GetCurvatureRendering()).base : xColor(color), false);
}

/// Whether a look makes use of the value.
bool Counts(const Material& look, double Material::*member) {
    // Members are told apart by comparing member pointers. The four curvature limits count only in
    // a look that shows curvature, the next four in any look, and what is left, such as metallic,
    // only in a physical one.
    for (const auto curvature : {&Material::furrowFrom, &Material::bulgeFrom, &Material::baseFrom, &Material::baseTo})
        if (member == curvature) return look.showsCurvature;
    for (const auto plain : {&Material::diffuse, &Material::ambient, &Material::specular, &Material::specularPower})
        if (member == plain) return true;
    return look.physical;
}
// The same for colours: light and translucency need a physical look, object needs curvature
// without it, base counts in any look, and the remaining two, furrow and bulge, need curvature.
bool Counts(const Material& look, xColor Material::*member) {
    if (member == &Material::light || member == &Material::translucency) return look.physical;
    if (member == &Material::object) return look.showsCurvature && !look.physical;
    return member == &Material::base || look.showsCurvature;
}

template <class Act>
void ForEachLabel(Act act) {
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (auto* const label = dynamic_cast<xMeshLabel*>(object.get())) act(*label);
}

void SetLook(M material, const Material& look) {
    // A copy, taken before SetMaterial overwrites it: Follow needs the old base to tell which
    // labels had no colour of their own.
    const xColor before = GetMaterial(material).base;
    SetMaterial(material, look);
    ForEachLabel([&](xMeshLabel& label) {
        if (label.GetCurvatureRendering() == material) Follow(label, before);
    });
}

}  // namespace

TAdvanceMaterialOptionsParams::TAdvanceMaterialOptionsParams(QObject* parent) : QObject(parent) {
    const std::pair<M, QString> materials[]{{M::Tooth, tr("Tooth")},
                                            {M::ToothA1, tr("Tooth A1")},
                                            {M::ToothA2, tr("Tooth A2")},
                                            {M::ToothA3, tr("Tooth A3")},
                                            {M::ToothB1, tr("Tooth B1")},
                                            {M::ToothB2, tr("Tooth B2")},
                                            {M::Model, tr("Model")},
                                            {M::ModelAntagonist, tr("Model Antagonist")},
                                            {M::Gingiva, tr("Gingiva")},
                                            {M::GingivaLight, tr("Gingiva Light")},
                                            {M::GingivaMedium, tr("Gingiva Medium")},
                                            {M::GingivaDark, tr("Gingiva Dark")},
                                            {M::Denture, tr("Denture")},
                                            {M::BiteSplint, tr("Bite Splint")},
                                            {M::Blockout, tr("Blockout")},
                                            {M::Bar, tr("Bar")},
                                            {M::Titanium, tr("Titanium")},
                                            {M::ColorScan, tr("Color Scan")},
                                            {M::None, tr("None")}};
    // The two lists are filled side by side, so one row number fits both. Items holds the enum's
    // value, which need not equal the row; Chosen relies on this to get from the selected row back
    // to the material.
    for (const auto& [material, text] : materials) {
        Material.Items.push_back(static_cast<int>(material));
        Material.ItemLabels.push_back(text);
    }
    for (params::Button* const restore : {&RealisticRenderingDiffuseDefault,
                                          &RealisticRenderingAmbientDefault,
                                          &RealisticRenderingSpecularDefault,
                                          &RealisticRenderingSpecularPowerDefault,
                                          &RealisticRenderingRidgeDefault,
                                          &RealisticRenderingGrooveDefault,
                                          &RealisticRenderingBaseStartDefault,
                                          &RealisticRenderingBaseEndDefault,
                                          &RealisticRenderingRidgeColorDefault,
                                          &RealisticRenderingGrooveColorDefault,
                                          &RealisticRenderingBaseColorDefault,
                                          &RealisticRenderingObjectColorDefault,
                                          &PhysicallyBasedRenderingMetallicDefault,
                                          &PhysicallyBasedRenderingRoughnessDefault,
                                          &PhysicallyBasedRenderingToneMapDefault,
                                          &PhysicallyBasedRenderingFresnelDefault,
                                          &PhysicallyBasedRenderingLightColorDefault,
                                          &PhysicallyBasedRenderingTranslucencyStrengthDefault,
                                          &PhysicallyBasedRenderingTranslucencyPowerDefault,
                                          &PhysicallyBasedRenderingTranslucencyWrapDefault,
                                          &PhysicallyBasedRenderingTranslucencyColorDefault}) {
        restore->IconPath = "ik_replaceAll";
        restore->IconOnly = true;
        restore->MinimalWidth = 20;
    }
}

TAdvanceMaterialOptionsWidget::TAdvanceMaterialOptionsWidget(const std::vector<xVisualObject*>& objects,
                                                             QWidget* parent)
    : QDialog(parent) {
    setObjectName("AdvanceMaterialOptionsWidget");
    setWindowTitle(tr("Advanced Options"));
    // Recorded before anything is changed. Objects that are not mesh labels are passed over, so
    // m_before may be empty.
    for (xVisualObject* const object : objects)
        if (auto* const label = dynamic_cast<xMeshLabel*>(object))
            m_before.push_back({label, label->GetCurvatureRendering(), label->GetColor()});

// Ties a number control to a member of Material in three ways: moving it writes the member, its
// default button takes the member from the default look of the same kind, physical or not, and a
// loader shows the stored value and greys out what the look does not use. Loaders run inside
// Change, so a setter that set off ChangedCallback there would lead back into Change without end.
#define BIND_NUMBER(E, member)                                                                                     \
    m_params.E.ChangedCallback = [this](float now, float) { Change([=](Material& look) { look.member = now; }); }; \
    m_params.E##Default.InvokeCallback = [this] {                                                                  \
        Change([this](Material& look) { look.member = GetDefaultMaterial(Chosen(), look.physical).member; });      \
    };                                                                                                             \
    m_load.push_back([this](const Material& look, bool known) {                                                    \
        const bool counts = known && Counts(look, &Material::member);                                              \
        m_params.Set##E##Emit(static_cast<float>(look.member), false);                                             \
        m_params.Set##E##Enable(counts);                                                                           \
        m_params.Set##E##DefaultEnable(counts);                                                                    \
    });
// The same for a colour, except that the control is a button: it opens the colour dialog and shows
// the value as text, pure red as #ff0000.
#define BIND_COLOR(E, member)                                                                                 \
    m_params.E.InvokeCallback = [this] { ChangeColor(&Material::member); };                                   \
    m_params.E##Default.InvokeCallback = [this] {                                                             \
        Change([this](Material& look) { look.member = GetDefaultMaterial(Chosen(), look.physical).member; }); \
    };                                                                                                        \
    m_load.push_back([this](const Material& look, bool known) {                                               \
        const bool counts = known && Counts(look, &Material::member);                                         \
        m_params.Set##E##NameText(look.member.GetQColor().name());                                            \
        m_params.Set##E##Enable(counts);                                                                      \
        m_params.Set##E##DefaultEnable(counts);                                                               \
    });
    // Each member bound here has a default button, which also needs its entry in the list of the
    // params constructor to get an icon. Ridge goes with furrow and Groove with bulge, for numbers
    // and colours alike.
    BIND_NUMBER(RealisticRenderingDiffuse, diffuse)
    BIND_NUMBER(RealisticRenderingAmbient, ambient)
    BIND_NUMBER(RealisticRenderingSpecular, specular)
    BIND_NUMBER(RealisticRenderingSpecularPower, specularPower)
    BIND_NUMBER(RealisticRenderingRidge, furrowFrom)
    BIND_NUMBER(RealisticRenderingGroove, bulgeFrom)
    BIND_NUMBER(RealisticRenderingBaseStart, baseFrom)
    BIND_NUMBER(RealisticRenderingBaseEnd, baseTo)
    BIND_COLOR(RealisticRenderingRidgeColor, furrow)
    BIND_COLOR(RealisticRenderingGrooveColor, bulge)
    BIND_COLOR(RealisticRenderingBaseColor, base)
    BIND_COLOR(RealisticRenderingObjectColor, object)
    BIND_NUMBER(PhysicallyBasedRenderingMetallic, metallic)
    BIND_NUMBER(PhysicallyBasedRenderingRoughness, roughness)
    BIND_NUMBER(PhysicallyBasedRenderingToneMap, toneMap)
    BIND_NUMBER(PhysicallyBasedRenderingFresnel, fresnel)
    BIND_COLOR(PhysicallyBasedRenderingLightColor, light)
    BIND_NUMBER(PhysicallyBasedRenderingTranslucencyStrength, translucencyStrength)
    BIND_NUMBER(PhysicallyBasedRenderingTranslucencyPower, translucencyPower)
    BIND_NUMBER(PhysicallyBasedRenderingTranslucencyWrap, translucencyWrap)
    BIND_COLOR(PhysicallyBasedRenderingTranslucencyColor, translucency)
#undef BIND_NUMBER
#undef BIND_COLOR
    m_params.PhysicallyBasedRendering.ChangedCallback = [this](bool now, bool) {
        // Swaps the whole look for that of the other kind, not just the flag. Change notices the
        // switch and remembers the other kind too.
        Change([this, now](Material& look) { look = ReadMaterial(Chosen(), now); });
    };
    m_params.RestoreDefaults.InvokeCallback = [this] {
        Change([this](Material& look) { look = GetDefaultMaterial(Chosen()); });
    };
    m_params.Apply.InvokeCallback = [this] { accept(); };
    m_params.Cancel.InvokeCallback = [this] { reject(); };
    // Selects the first label's material before the callback is set, so Show does not run on
    // opening. Labels of mixed materials thus keep theirs until the user picks one.
    if (!m_before.empty()) m_params.SetMaterialSelectedItemEmit(m_before.front().material, false);
    m_params.Material.ChangedCallback = [this](int, int) { Show(); };
    LoadMaterial();

    auto* const column = new QVBoxLayout(this);
    auto* const controls = new TActiveToolWidget(&m_params, this);
    controls->setFixedWidth(adjustWidth(380));
    m_scroll = new QScrollArea(this);
    m_scroll->setFrameShape(QFrame::NoFrame);
    m_scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_scroll->setWidgetResizable(true);
    m_scroll->setWidget(controls);
    column->addWidget(m_scroll);
    column->setSizeConstraint(QLayout::SetFixedSize);
    move(parent->mapToGlobal({0, adjustHeight(64)}));  // beside the view, which shows what changes
}

void TAdvanceMaterialOptionsWidget::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    // The controls are made now, and have a size once they are shown themselves.
    QTimer::singleShot(0, this, [this] {
        // Height is that of the controls, but no more than fits between the dialog's top and the
        // screen's bottom. With 900 pixels of room, controls of 700 get 700, and controls of 1200
        // get 900 and scroll. The timer is bound to this, so nothing runs if the dialog is gone by
        // then.
        const QWidget& controls = *m_scroll->widget();
        const int room = screen()->availableGeometry().bottom() - y() - adjustHeight(40);
        m_scroll->setFixedSize(controls.minimumWidth() + adjustWidth(14), std::min(controls.sizeHint().height(), room));
    });
}

// Blocks until the dialog is closed, so the objects, kept as plain pointers, have to live that
// long. The parent must not be null.
void TAdvanceMaterialOptionsWidget::Edit(const std::vector<xVisualObject*>& objects, QWidget* parent) {
    TAdvanceMaterialOptionsWidget(objects, parent->window()).exec();
}

M TAdvanceMaterialOptionsWidget::Chosen() const {
    return M(m_params.Material.Items.at(m_params.Material.Selected));
}

void TAdvanceMaterialOptionsWidget::LoadMaterial() {
    const Material& look = GetMaterial(Chosen());
    // For None the values are still shown, but the controls are disabled.
    const bool known = Chosen() != M::None;
    for (const auto& load : m_load) load(look, known);
    m_params.SetPhysicallyBasedRenderingEmit(look.physical, false);
    m_params.SetPhysicallyBasedRenderingEnable(known);
    m_params.SetRestoreDefaultsEnable(known);
}

void TAdvanceMaterialOptionsWidget::Show() {
    for (const Before& before : m_before) {
        before.label->SetCurvatureRendering(Chosen(), false);
        // Going back to a label's first material, or to None, brings back the colour it had on
        // opening: a red Tooth label shown as Model is red again once Tooth is chosen.
        if (Chosen() == before.material || Chosen() == M::None) before.label->SetColor(before.color, false);
    }
    LoadMaterial();
    xDocument::GetDocumentState()->SceneRefresh();
}

void TAdvanceMaterialOptionsWidget::Change(const std::function<void(Material&)>& change) {
    Material look = GetMaterial(Chosen());
    const bool before = look.physical;
    // Before the change, or cancelling would bring back the edited look.
    Remember(look);
    change(look);
    // After a switch of kind the other look is about to be overwritten as well, so it is read and
    // remembered before SetLook stores the new one.
    if (look.physical != before) Remember(ReadMaterial(Chosen(), look.physical));
    SetLook(Chosen(), look);
    LoadMaterial();
    xDocument::GetDocumentState()->SceneRefresh();
}

void TAdvanceMaterialOptionsWidget::Remember(const Material& look) {
    std::vector<Material>& known = m_materials[Chosen()];
    // Keeps the first look of each kind, so at most two per material. If diffuse goes from 0.5 to
    // 0.6 to 0.7, the second call brings 0.6 and is ignored, and 0.5 stays.
    if (std::ranges::none_of(known, [&](const Material& one) { return one.physical == look.physical; }))
        known.push_back(look);
}

void TAdvanceMaterialOptionsWidget::ChangeColor(xColor Material::*color) {
    const xColor before = GetMaterial(Chosen()).*color;
    // Each colour tried in the dialog is applied at once, so the view follows. Capturing by
    // reference is possible because exec returns before the locals end. When the dialog is
    // cancelled the old colour goes the same way.
    const auto set = [&](const xColor& now) { Change([&](Material& look) { look.*color = now; }); };
    QColorDialog dialog(before.GetQColor(), this);
    dialog.setWindowTitle(tr("Change Color"));
    connect(&dialog, &QColorDialog::currentColorChanged, this, [&](const QColor& now) { set(xColor(now)); });
    if (dialog.exec() != Accepted) set(before);
}

void TAdvanceMaterialOptionsWidget::PutBack(const Before& before) const {
    // Material first, colour second, so that whatever the first call does to the colour is
    // overwritten.
    before.label->SetCurvatureRendering(before.material, false);
    before.label->SetColor(before.color, false);
}

void TAdvanceMaterialOptionsWidget::accept() {
    objectcommands::Objects changed;
    for (const Before& before : m_before)
        if (before.material != Chosen()) {
            // The preview has already given the label the chosen material. It is put back first,
            // so that the undo step is made from the state before the dialog. With labels of
            // Tooth, Tooth and Model and Model chosen, two are changed.
            PutBack(before);
            changed.push_back(before.label);
        }
    // Without this check, accepting with no other material would call for a change of no objects.
    // The step covers which material the labels have; edited looks stay as SetLook stored them.
    if (!changed.empty())
        objectcommands::Change(changed, tr("Material"), [this](xVisualObject& object) {
            return std::make_unique<xMeshLabelCurvatureRenderingUndo>(static_cast<xMeshLabel*>(&object), Chosen());
        });
    QDialog::accept();
}

void TAdvanceMaterialOptionsWidget::reject() {
    // Backwards, so that the look in use before the first edit is set last and remains. After a
    // switch from plain to physical the list is plain, physical: physical is set first, then
    // plain.
    for (const auto& [material, looks] : m_materials)
        for (auto look = looks.rbegin(); look != looks.rend(); ++look) SetLook(material, *look);
    // After the looks, because SetLook may recolour labels through Follow.
    for (const Before& before : m_before) PutBack(before);
    xDocument::GetDocumentState()->SceneRefresh();
    // QDialog also comes here on Escape or when the window is closed, so these cancel in the same
    // way.
    QDialog::reject();
}
