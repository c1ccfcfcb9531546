/*
 * Applies a material's limits to the parameters of a crown's inside, and stores the material in a
 * project's XML. The visiting helpers each hold one table that pairs limits or tags with fields:
 * SetDefaults and Hold share one, and Write and Read share the other two. A field added to a table
 * is therefore handled in both directions at once. AllowedReconstructionDesigns is in none of them
 * and is not stored.
 */
#include "VexelCAD/catalogues/TProductionCenterMaterial.h"

#include <numbers>

#include "VexelCAD/io/project/xSerializeLibrary.h"

using namespace xSerializeLibrary;

namespace {

// Limits for angles are in degrees and the parameter is in radians: the usual 60 becomes about
// 1.047.
constexpr float degree = std::numbers::pi_v<float> / 180;

/// Calls visit(limit, value, its unit) for each value that has a limit.
void VisitValues(const TProductionCenterMaterial& material, TMilledBottomParams& params, auto&& visit) {
    visit(material.Gap, params.Offset, 1);
    visit(material.NoCementGapOffset, params.TightOffset, 1);
    visit(material.Horizontal, params.HorizontalOffset, 1);
    visit(material.Angle, params.Angle, degree);
    visit(material.Angled, params.AngledLength, 1);
    visit(material.Vertical, params.VerticalOffset, 1);
    visit(material.MinimalThickness, params.MinimalThickness, 1);
}

/// Calls visit(name, value) for numbers and texts.
void VisitPlain(auto& material, auto&& visit) {
    visit("ProductionCenterId", material.ProductionCenterId);
    visit("ProductionCenterName", material.ProductionCenterName);
    visit("MaterialId", material.MaterialId);
    visit("MaterialName", material.MaterialName);
    visit("MaterialType", material.MaterialType);
    visit("SelectedMaterialColor", material.SelectedMaterialColor);
}

}  // namespace

QString TProductionCenterMaterial::GetDisplayText() const {
    const QString color = GetSelectedMaterialColor();
    return MaterialName + (color.isEmpty() ? "" : ' ' + color) + ", " + ProductionCenterName;
}

// Works without a chosen material too, from the limits' initial values. The usual value is clamped
// first, since one read from a file may lie outside its range.
void TProductionCenterMaterial::SetDefaults(TMilledBottomParams& params) const {
    VisitValues(*this, params,
                [](const Limit& limit, float& value, float unit) { value = limit.Clamped(limit.usual) * unit; });
}

void TProductionCenterMaterial::Hold(TMilledBottomParams& params) const {
    if (!IsChosen()) return;
    // Compares in the unit of the limit. With a most of 90, an angle of 1.745 is 100 degrees, is
    // held at 90 and becomes 1.571. The tolerance absorbs the rounding of dividing by the unit.
    VisitValues(*this, params, [](const Limit& limit, float& value, float unit) {
        // A value within stays as it is, to the last digit.
        if (const float held = limit.Clamped(value / unit); std::abs(held - value / unit) > 1e-4f) value = held * unit;
    });
}

void TProductionCenterMaterial::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    if (!IsChosen()) return;
    QDomElement element = document.createElement(name);
    parent.appendChild(element);
    VisitPlain(*this, [&](const char* tag, const auto& value) {
        // Tells texts from numbers at compile time: QString has toUtf8, an int has not.
        if constexpr (requires { value.toUtf8(); })
            WriteString(document, element, tag, value);
        else
            WriteArray(document, element, tag, &value, 1);
    });
    if (!MaterialColors.isEmpty()) {
        QDomElement colors = AppendParentNode(document, element, "MaterialColors", MaterialColors.size());
        for (const QString& color : MaterialColors) WriteString(document, colors, "MaterialColor", color);
    }
    VisitLimits(*this, [&](const QString& tag, const Limit& limit) {
        WriteArray(document, element, tag + "Default", &limit.usual, 1);
        // Two floats from `least` onwards, which are least and most. Limit has to keep them next
        // to each other and in this order, here and in Read.
        WriteArray(document, element, tag + "Range", &limit.least, 2);
    });
}

void TProductionCenterMaterial::Read(const QDomElement& element) {
    VisitPlain(*this, [&](const char* tag, auto& value) {
        const QDomElement stored = element.firstChildElement(tag);
        // A missing tag leaves the field at the value it had.
        if (stored.isNull()) return;
        if constexpr (requires { value.toUtf8(); })
            ReadString(stored, value);
        else
            ReadArray(stored, &value);
    });
    // Cleared even when the element has no colours, because Write leaves the list out when it is
    // empty.
    MaterialColors.clear();
    for (QDomElement one = element.firstChildElement("MaterialColors").firstChildElement(); !one.isNull();
         one = one.nextSiblingElement())
        ReadString(one, MaterialColors.insert(MaterialColors.end(), QString()).operator*());
    VisitLimits(*this, [&](const QString& tag, Limit& limit) {
        ReadArray(element.firstChildElement(tag + "Default"), &limit.usual);
        ReadArray(element.firstChildElement(tag + "Range"), &limit.least, 2);
    });
}
