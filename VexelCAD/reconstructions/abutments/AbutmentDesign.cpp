#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"

using namespace xSerializeLibrary;

namespace {

constexpr auto Abutment = "Abutment", ToothNumber = "ToothId";

/// The members under the names that projects know.
void Visit(auto& plan, auto&& member) {
    member("Platform", plan.seat.platform);
    member("PlatformAxis", plan.seat.axis);
    member("PlatformRadii", plan.seat.radius);
    member("TopShape", plan.profile.shape.TopShape);
    member("BottomShape", plan.profile.shape.BottomShape);
    member("InsDir", plan.direction);
    member("Kind", plan.params.Kind);
    member("FlatTop", plan.params.FlatTop);
    member("ShrinkValue", plan.params.ShrinkValue);
    member("Diameter", plan.params.Diameter);
    member("InitialHeight3", plan.params.Height);
    member("Angle", plan.params.Angle);
    member("Shape", plan.params.Shape);
    member("ShapeRotation", plan.params.ShapeRotation);
    member("TubeThickness", plan.params.TubeThickness);
    member("ExtendTube", plan.params.ExtendTube);
    member("SlotRadii", plan.channel.SlotRadii);
    member("Inclined", plan.channel.Inclined);
    member("InclinedTopRadii", plan.channel.TopRadius);
    member("InclinedTransitionHeight", plan.channel.TransitionHeight);
    member("InclinedBottomHeight", plan.channel.BottomHeight);
    member("InclinedBottomRadii", plan.channel.BottomRadius);
    member("InclinedRotation", plan.channel.Rotation);
    member("InclinedInclination", plan.channel.Inclination);
    member("InclinedSplitWidth", plan.channel.SplitWidth);
    member("VerticalOffset", plan.channel.VerticalOffset);
    member("ExtendToleranceOffset", plan.channel.ExtendToleranceOffset);
    member("NotchThickness", plan.notch.Thickness);
    member("NotchWidth", plan.notch.Width);
    member("NotchHeight", plan.notch.Height);
    member("NotchRoundness", plan.notch.Roundness);
    member("NotchSubtract", plan.notch.Subtract);
    member("ControlContoursPts", plan.profile.controls);
    member("ControlSplinePts", plan.post);
}

void WriteOne(QDomDocument& document, QDomElement& element, const char* name, const auto& value) {
    if constexpr (requires { value.data()->data(); })  // rings
        for (const abutments::Ring& ring : value)
            WriteArray(document, element, name, ring.data(), static_cast<int>(ring.size()));
    else if constexpr (requires { value.data(); })
        WriteArray(document, element, name, value.data(), 3);
    else
        WriteArray(document, element, name, &value, 1);
}

void ReadOne(const QDomElement& element, const char* name, auto& value) {
    const QDomElement first = element.firstChildElement(name);
    if constexpr (requires { value.push_back({}); }) {
        value.clear();
        for (QDomElement ring = first; !ring.isNull(); ring = ring.nextSiblingElement(name))
            ReadArray(ring, value.emplace_back());
    } else {
        ReadArray(first, &value);
    }
}

/// A damaged one can't be built on.
bool IsSound(const abutments::Plan& plan) {
    if (plan.profile.controls.empty()) return false;
    const std::size_t count = plan.profile.controls.front().size();
    const auto fits = [&](const abutments::Ring& ring) { return ring.size() == count; };
    return count >= 3 && std::ranges::all_of(plan.profile.controls, fits) && std::ranges::all_of(plan.post, fits);
}

}  // namespace

void AbutmentPlans::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    if (empty()) return;
    QDomElement list = AppendParentNode(document, parent, name, static_cast<int>(size()));
    for (const auto& [tooth, plan] : *this) {
        QDomElement element = document.createElement(Abutment);
        list.appendChild(element);
        WriteArray(document, element, ToothNumber, &tooth, 1);
        Visit(plan, [&](const char* member, const auto& value) { WriteOne(document, element, member, value); });
    }
}

void AbutmentPlans::Read(const QDomElement& list) {
    clear();
    for (QDomElement child = list.firstChildElement(Abutment); !child.isNull();
         child = child.nextSiblingElement(Abutment)) {
        int tooth = 0;
        ReadArray(child.firstChildElement(ToothNumber), &tooth);
        abutments::Plan plan;
        Visit(plan, [&](const char* member, auto& value) { ReadOne(child, member, value); });
        if (tooth >= 11 && tooth <= 48 && IsSound(plan)) emplace(tooth, std::move(plan));
    }
}
