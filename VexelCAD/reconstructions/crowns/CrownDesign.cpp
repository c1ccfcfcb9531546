#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

using namespace xSerializeLibrary;

namespace {

/// The members under the names that projects know.
template <class T>
requires requires(T params) {
    params.TightHeight;
}
void Visit(T& params, auto&& member) {
    member("TightHeight", params.TightHeight);
    member("Offset", params.Offset);
    member("CustomOffset", params.CustomOffset);
    member("TightOffset", params.TightOffset);
    member("ApplyTool", params.ApplyTool);
    member("FlatTool", params.FlatTool);
    member("ToolDiameter", params.ToolDiameter);
    member("ToolRoundness", params.ToolRoundness);
    member("FillIters", params.FillIters);
    member("ExtendUndercuts", params.ExtendUndercuts);
    member("AllowUndercuts", params.AllowUndercuts);
    member("UndercutUpTo", params.UndercutUpTo);
    member("HorizontalOffset", params.HorizontalOffset);
    member("Angle", params.Angle);
    member("AngledLength", params.AngledLength);
    member("VerticalOffset", params.VerticalOffset);
    member("MinimalThickness", params.MinimalThickness);
}

template <class T>
requires requires(T line) {
    line.seeds;
}
void Visit(T& line, auto&& member) {
    member("ToothId", line.tooth);
    member("Seeds", line.seeds);
    member("Points", line.points);
    member("Direction", line.direction);
    member("Ridge", line.ridge);
    member("Manual", line.manual);
    member("Imported", line.imported);
}

template <class T>
requires requires(T drawn) {
    drawn.tightCurve;
}
void Visit(T& drawn, auto&& member) {
    member("NoCementGapCurve", drawn.tightCurve);
    member("CustomOffsetArea", drawn.customArea);
}

template <class T>
requires requires(T params) {
    params.CustomShrink;
}
void Visit(T& params, auto&& member) {
    member("SkipShrink", params.SkipShrink);
    member("ShrinkValue", params.Shrink);
    member("CustomShrinkValue", params.CustomShrink);
}

template <class T>
requires requires(T areas) {
    areas.keep;
}
void Visit(T& areas, auto&& member) {
    member("NoShrinkArea", areas.keep);
    member("CustomShrinkArea", areas.custom);
}

void Visit(auto& number, auto&& member) {
    member("Value", number);
}

constexpr auto ToothInfo = "ToothInfo", ToothNumber = "Number";

void WriteOne(QDomDocument& document, QDomElement& element, const char* name, const auto& value) {
    if constexpr (requires { value.size(); })
        WriteArray(document, element, name, value.data(), static_cast<int>(value.size()));
    else
        WriteArray(document, element, name, &value, 1);
}

void ReadOne(const QDomElement& element, auto& value) {
    if constexpr (requires { value.size(); })
        ReadArray(element, value);
    else
        ReadArray(element, &value);
}

}  // namespace

/// An element with a child for each tooth, and the members in there.
template <class T>
void PerTooth<T>::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement list = AppendParentNode(document, parent, name, static_cast<int>(this->size()));
    for (const auto& [tooth, value] : *this) {
        QDomElement element = document.createElement(ToothInfo);
        list.appendChild(element);
        WriteArray(document, element, ToothNumber, &tooth, 1);
        Visit(value, [&](const char* member, const auto& v) { WriteOne(document, element, member, v); });
    }
}

template <class T>
void PerTooth<T>::Read(const QDomElement& list) {
    this->clear();
    for (QDomElement child = list.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        int tooth = 0;
        ReadArray(child.firstChildElement(ToothNumber), &tooth);
        if (tooth != 0 && (tooth < 11 || tooth > 48)) continue;
        Visit((*this)[tooth], [&](const char* member, auto& v) { ReadOne(child.firstChildElement(member), v); });
    }
}

template struct PerTooth<xMarginLine>;
template struct PerTooth<TMilledBottomParams>;
template struct PerTooth<GapDrawing>;
template struct PerTooth<float>;
template struct PerTooth<TCrownShrinkParams>;
template struct PerTooth<ShrinkAreas>;

namespace {

/// What is known of the tooth, or else of none in particular.
template <class T>
T Of(const PerTooth<T>& values, std::initializer_list<int> places) {
    for (const int place : places)
        if (const auto known = values.find(place); known != values.end()) return known->second;
    return {};
}

}  // namespace

std::vector<int> CrownDesign::Crowned() const {
    std::vector<int> crowned;
    for (const auto& [number, tooth] : teeth)
        if (tooth.type == Tooth::Type::Crown) crowned.push_back(number);
    return crowned;
}

TMilledBottomParams CrownDesign::BottomOf(int tooth) const {
    return Of(bottoms, {tooth, 0});
}

GapDrawing CrownDesign::GapOf(int tooth) const {
    return Of(gaps, {tooth});
}

TCrownShrinkParams CrownDesign::ShrinkOf(int tooth) const {
    return Of(shrinks, {tooth, 0});
}

ShrinkAreas CrownDesign::AreasOf(int tooth) const {
    return Of(shrinkAreas, {tooth});
}
