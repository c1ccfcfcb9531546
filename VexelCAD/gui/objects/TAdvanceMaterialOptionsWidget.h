/*
 * A modal-style editor for the look of materials, split in two: a QObject that declares the fields
 * and buttons of the form, and a dialog that owns it and acts on it. An edit is passed to Change()
 * as a function on a Material, so number fields, switches and colors can share one path. Before
 * that can be undone, the old state has to be held somewhere: m_before keeps the material and
 * color of labels, and m_materials keeps the looks of materials. These two stores are what a way
 * back depends on when the dialog is rejected.
 */
#pragma once

#include <QDialog>

#include "VexelCAD/document/drawing/MaterialStore.h"
#include "VexelCAD/tools/params/declare.h"

// Only pointers to these appear below, so their definitions needn't be included here.
class QScrollArea;
class xMeshLabel;
class xVisualObject;

// Names and labels are crossed for two settings: RealisticRenderingRidge is shown as "Cavity" and
// RealisticRenderingGroove as "Ridge", for their numbers and their colors alike. Go by the member
// name when connecting a field, not by the text on the screen. A color takes four entries, a
// label, a name that starts empty, "Change" and "Restore Default", where a number takes just a
// field and its button.
class TAdvanceMaterialOptionsParams : public QObject {
    Q_OBJECT
    PARAM_COMBOBOX(Material, QObject::tr("Material"), {}, {}, 0, 0)
    PARAM_NUMBER(float, RealisticRenderingDiffuse, QObject::tr("Diffuse"), "", 0, 0, 1, 0.01f, 502)
    PARAM_BUTTON(RealisticRenderingDiffuseDefault, QObject::tr("Restore Default"), 102)
    PARAM_NUMBER(float, RealisticRenderingAmbient, QObject::tr("Ambient"), "", 0, 0, 1, 0.01f, 503)
    PARAM_BUTTON(RealisticRenderingAmbientDefault, QObject::tr("Restore Default"), 103)
    PARAM_NUMBER(float, RealisticRenderingSpecular, QObject::tr("Specular"), "", 0, 0, 1, 0.01f, 504)
    PARAM_BUTTON(RealisticRenderingSpecularDefault, QObject::tr("Restore Default"), 104)
    PARAM_NUMBER(float, RealisticRenderingSpecularPower, QObject::tr("Specular Power"), "", 0, 0, 255, 1, 505)
    PARAM_BUTTON(RealisticRenderingSpecularPowerDefault, QObject::tr("Restore Default"), 105)
    PARAM_NUMBER(float, RealisticRenderingRidge, QObject::tr("Cavity"), "", 0, 0, 5, 0.01f, 507)
    PARAM_BUTTON(RealisticRenderingRidgeDefault, QObject::tr("Restore Default"), 107)
    PARAM_NUMBER(float, RealisticRenderingGroove, QObject::tr("Ridge"), "", 0, -5, 0, 0.01f, 508)
    PARAM_BUTTON(RealisticRenderingGrooveDefault, QObject::tr("Restore Default"), 108)
    PARAM_NUMBER(float, RealisticRenderingBaseStart, QObject::tr("Base Start"), "", 0, -2.5f, 2.5f, 0.01f, 509)
    PARAM_BUTTON(RealisticRenderingBaseStartDefault, QObject::tr("Restore Default"), 109)
    PARAM_NUMBER(float, RealisticRenderingBaseEnd, QObject::tr("Base End"), "", 0, -2.5f, 3.5f, 0.01f, 510)
    PARAM_BUTTON(RealisticRenderingBaseEndDefault, QObject::tr("Restore Default"), 110)
    PARAM_LABEL(RealisticRenderingRidgeColorLabel, QObject::tr("Cavity Color"), 211)
    PARAM_LABEL(RealisticRenderingRidgeColorName, {}, 211)
    PARAM_BUTTON(RealisticRenderingRidgeColor, QObject::tr("Change"), 111)
    PARAM_BUTTON(RealisticRenderingRidgeColorDefault, QObject::tr("Restore Default"), 111)
    PARAM_LABEL(RealisticRenderingGrooveColorLabel, QObject::tr("Ridge Color"), 212)
    PARAM_LABEL(RealisticRenderingGrooveColorName, {}, 212)
    PARAM_BUTTON(RealisticRenderingGrooveColor, QObject::tr("Change"), 112)
    PARAM_BUTTON(RealisticRenderingGrooveColorDefault, QObject::tr("Restore Default"), 112)
    PARAM_LABEL(RealisticRenderingBaseColorLabel, QObject::tr("Base Color"), 213)
    PARAM_LABEL(RealisticRenderingBaseColorName, {}, 213)
    PARAM_BUTTON(RealisticRenderingBaseColor, QObject::tr("Change"), 113)
    PARAM_BUTTON(RealisticRenderingBaseColorDefault, QObject::tr("Restore Default"), 113)
    PARAM_LABEL(RealisticRenderingObjectColorLabel, QObject::tr("Object Color"), 214)
    PARAM_LABEL(RealisticRenderingObjectColorName, {}, 214)
    PARAM_BUTTON(RealisticRenderingObjectColor, QObject::tr("Change"), 114)
    PARAM_BUTTON(RealisticRenderingObjectColorDefault, QObject::tr("Restore Default"), 114)
    PARAM_SWITCH(PhysicallyBasedRendering, QObject::tr("Physically Based Rendering"), false, 516)
    PARAM_NUMBER(float, PhysicallyBasedRenderingMetallic, QObject::tr("Metallic"), "", 0, 0, 1, 0.01f, 517)
    PARAM_BUTTON(PhysicallyBasedRenderingMetallicDefault, QObject::tr("Restore Default"), 117)
    PARAM_NUMBER(float, PhysicallyBasedRenderingRoughness, QObject::tr("Roughness"), "", 0, 0, 1, 0.01f, 518)
    PARAM_BUTTON(PhysicallyBasedRenderingRoughnessDefault, QObject::tr("Restore Default"), 118)
    PARAM_NUMBER(float, PhysicallyBasedRenderingToneMap, QObject::tr("Tone Map"), "", 0, 0, 1, 0.01f, 519)
    PARAM_BUTTON(PhysicallyBasedRenderingToneMapDefault, QObject::tr("Restore Default"), 119)
    PARAM_NUMBER(float, PhysicallyBasedRenderingFresnel, QObject::tr("Fresnel"), "", 0, 0, 1, 0.01f, 520)
    PARAM_BUTTON(PhysicallyBasedRenderingFresnelDefault, QObject::tr("Restore Default"), 120)
    PARAM_LABEL(PhysicallyBasedRenderingLightColorLabel, QObject::tr("Light Color"), 221)
    PARAM_LABEL(PhysicallyBasedRenderingLightColorName, {}, 221)
    PARAM_BUTTON(PhysicallyBasedRenderingLightColor, QObject::tr("Change"), 121)
    PARAM_BUTTON(PhysicallyBasedRenderingLightColorDefault, QObject::tr("Restore Default"), 121)
    PARAM_NUMBER(float, PhysicallyBasedRenderingTranslucencyStrength, QObject::tr("Translucency Strength"), "", 0, 0, 1,
                 0.01f, 522)
    PARAM_BUTTON(PhysicallyBasedRenderingTranslucencyStrengthDefault, QObject::tr("Restore Default"), 122)
    PARAM_NUMBER(float, PhysicallyBasedRenderingTranslucencyPower, QObject::tr("Translucency Power"), "", 0, 0, 10,
                 0.01f, 523)
    PARAM_BUTTON(PhysicallyBasedRenderingTranslucencyPowerDefault, QObject::tr("Restore Default"), 123)
    PARAM_NUMBER(float, PhysicallyBasedRenderingTranslucencyWrap, QObject::tr("Translucency Wrap"), "", 0, 0, 1, 0.01f,
                 524)
    PARAM_BUTTON(PhysicallyBasedRenderingTranslucencyWrapDefault, QObject::tr("Restore Default"), 124)
    PARAM_LABEL(PhysicallyBasedRenderingTranslucencyColorLabel, QObject::tr("Translucency Color"), 225)
    PARAM_LABEL(PhysicallyBasedRenderingTranslucencyColorName, {}, 225)
    PARAM_BUTTON(PhysicallyBasedRenderingTranslucencyColor, QObject::tr("Change"), 125)
    PARAM_BUTTON(PhysicallyBasedRenderingTranslucencyColorDefault, QObject::tr("Restore Default"), 125)
    PARAM_BUTTON(RestoreDefaults, QObject::tr("Restore Defaults"), 27)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), 129)
    PARAM_BUTTON(Cancel, QObject::tr("Cancel"), 129)

public:
    explicit TAdvanceMaterialOptionsParams(QObject* parent);
};

/// Gives surfaces a material, and changes how materials look, for all that is made of them. The views follow at once.
class TAdvanceMaterialOptionsWidget : public QDialog {
    Q_OBJECT
public:
    // The list comes by const reference, so the caller's vector isn't altered, though the objects
    // it points to can be.
    TAdvanceMaterialOptionsWidget(const std::vector<xVisualObject*>& objects, QWidget* parent);

    /// For the menu of objects.
    static void Edit(const std::vector<xVisualObject*>& objects, QWidget* parent);

    // QDialog sends Escape and the window's close button to reject(), so the pair of overrides
    // sees those ways out as well as a button's.
    void accept() override;
    /// Everything looks again as it did.
    void reject() override;

protected:
    // Qt calls this at each showing, and again when the window system brings back a minimized
    // window, so what is done here must bear repeating.
    void showEvent(QShowEvent* event) override;

private:
    // Gives the kind of value that Before::material holds and that m_materials uses as its key.
    TCurvatureRendering Chosen() const;
    void LoadMaterial();
    /// Changes the chosen material, and shows it.
    void Change(const std::function<void(Material&)>& change);
    // The look is taken by const reference; the vectors in m_materials hold Material by value, so
    // what they keep doesn't follow later edits.
    void Remember(const Material& look);
    // The argument is a pointer to a member, so one method serves each xColor field of Material:
    // the caller names the field, and material.*color reaches it.
    void ChangeColor(xColor Material::*color);
    // Differs from QWidget::show() by its capital letter alone; calling the wrong one still
    // compiles.
    void Show();

    // One label's state in full: which label, and the material and color to give back to it. Both
    // are copies, so they stay as they were while the label changes.
    struct Before {
        // Not owned, so the label has to live as long as this record is used.
        xMeshLabel* label;
        TCurvatureRendering material;
        xColor color;
    };
    // Const for the dialog and for the record, yet the label can still be changed, since the
    // record's pointer is to a non-const label.
    void PutBack(const Before& before) const;

    std::vector<Before> m_before;
    /// Those that were changed, as they were: first with the light that they had, then with the other one.
    std::map<TCurvatureRendering, std::vector<Material>> m_materials;
    // Both a member and a QObject child of the dialog. That doesn't delete it twice: members are
    // destroyed before the QObject base deletes its children, and a destroyed child leaves its
    // parent's list.
    TAdvanceMaterialOptionsParams m_params{this};
    // Each function gets the material as const, so it can read values from it but not edit it;
    // edits belong in Change().
    std::vector<std::function<void(const Material&, bool known)>> m_load;
    // Has no initializer, so it can't be read until the constructor has set it.
    QScrollArea* m_scroll;
};
