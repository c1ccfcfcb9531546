#include "VexelCAD/reconstructions/bars/BarPart.h"

#include "VexelCAD/reconstructions/engine/DesignKind.h"

using namespace xSerializeLibrary;

namespace {

constexpr auto Element = "BarPart", Number = "Number", OtherMargin = "OtherMarginLine", Curves = "ControlCurves",
               Curve = "ControlCurve";

/// The members under the names that projects know.
void Visit(auto& part, auto&& member) {
    member("Name", part.name);
    member("Kind", part.kind);
    member("Points", part.foothold.points);
    member("Places", part.foothold.places);
    member("Angle", part.slot.Angle);
    member("Height", part.slot.Height);
    member("BaseDiameter", part.slot.BaseDiameter);
    member("BaseRoundness", part.slot.BaseRoundness);
    member("Width", part.slot.Width);
    member("Depth", part.slot.Depth);
    member("Cylinder", part.slot.Cylinder);
    member("HeadDiameter", part.seat.HeadDiameter);
    member("HeadHeight", part.seat.HeadHeight);
    member("CollarDiameter", part.seat.CollarDiameter);
    member("CollarHeight", part.seat.CollarHeight);
    member("SeatAngle", part.seat.SeatAngle);
    member("ChamferHeigth", part.seat.ChamferHeigth);
    member("ChamferAngle", part.seat.ChamferAngle);
    member("SeatBaseDiameter", part.seat.BaseDiameter);
    member("BaseHeight", part.seat.BaseHeight);
    member("BaseAngle", part.seat.BaseAngle);
    member("BaseAngledHeight", part.seat.BaseAngledHeight);
    member("MarginRadii", part.marginRadius);
    member("MarginHeight", part.marginHeight);
    VisitSpacer(part.spacer, "SpacerHeight", member);
    member("ChannelEnabled", part.channel.Enabled);
    member("SlotRadii", part.channel.SlotRadii);
    member("SlotHeight", part.channel.SlotHeight);
}

void VisitTelescopic(auto& plan, auto&& member) {
    member("Axis", plan.axis);
    member("TopOrigin", plan.top);
    member("TopAxis", plan.topNormal);
    member("Diameter", plan.params.Diameter);
    member("Angle", plan.params.Angle);
    member("TubeThickness", plan.params.TubeThickness);
    member("ExtendTube", plan.params.ExtendTube);
    member("Height", plan.params.Height);
    member("Roundness", plan.params.Roundness);
}

}  // namespace

bars::TelescopicPlan TelescopicShape::Get(std::size_t bar) const {
    bars::TelescopicPlan plan = *this;
    if (bar == 0) return plan;
    plan.margin = others.at(bar - 1);
    plan.curves = bar - 1 < otherCurves.size() ? otherCurves[bar - 1] : abutments::Rings();
    plan.top = bars::FindTop(plan);  // each is as high over its own margin
    return plan;
}

void TelescopicShape::SetCurves(std::size_t bar, abutments::Rings shaped) {
    if (bar > 0) otherCurves.resize(others.size());
    (bar > 0 ? otherCurves.at(bar - 1) : curves) = std::move(shaped);
}

void TelescopicShape::DropCurves() {
    curves.clear();
    otherCurves.clear();
}

void TelescopicShape::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement element = document.createElement(name);
    parent.appendChild(element);
    WriteArray(document, element, "MarginLine", margin.data(), static_cast<int>(margin.size()));
    for (const auto& line : others)
        WriteArray(document, element, OtherMargin, line.data(), static_cast<int>(line.size()));
    for (std::size_t bar = 0; bar < Count(); ++bar) {
        QDomElement own = document.createElement(Curves);
        element.appendChild(own);
        for (const abutments::Ring& ring : Get(bar).curves)
            WriteArray(document, own, Curve, ring.data(), static_cast<int>(ring.size()));
    }
    VisitTelescopic(*this,
                    [&](const char* member, const auto& value) { WriteArray(document, element, member, &value, 1); });
}

void TelescopicShape::Read(const QDomElement& element) {
    ReadArray(element.firstChildElement("MarginLine"), margin);
    others.clear();
    for (QDomElement line = element.firstChildElement(OtherMargin); !line.isNull();
         line = line.nextSiblingElement(OtherMargin))
        ReadArray(line, others.emplace_back());
    DropCurves();
    std::size_t bar = 0;
    for (QDomElement own = element.firstChildElement(Curves); !own.isNull() && bar < Count();
         own = own.nextSiblingElement(Curves)) {
        abutments::Rings shaped;
        for (QDomElement ring = own.firstChildElement(Curve); !ring.isNull(); ring = ring.nextSiblingElement(Curve))
            ReadArray(ring, shaped.emplace_back());
        SetCurves(bar++, std::move(shaped));
    }
    VisitTelescopic(*this,
                    [&](const char* member, auto& value) { ReadArray(element.firstChildElement(member), &value); });
}

/// An empty one counts, too: the way back may lead to it.
void BarPartList::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement list = AppendParentNode(document, parent, name, static_cast<int>(size()));
    for (const auto& [number, part] : *this) {
        QDomElement element = document.createElement(Element);
        list.appendChild(element);
        WriteArray(document, element, Number, &number, 1);
        Visit(part,
              [&](const char* member, const auto& value) { DesignStorage::Write(document, element, member, value); });
    }
}

void BarPartList::Read(const QDomElement& list) {
    clear();
    for (QDomElement child = list.firstChildElement(Element); !child.isNull();
         child = child.nextSiblingElement(Element)) {
        int number = 0;
        ReadArray(child.firstChildElement(Number), &number);
        BarPart part;
        Visit(part,
              [&](const char* member, auto& value) { DesignStorage::Read(child.firstChildElement(member), value); });
        if (number > 0) emplace(number, std::move(part));
    }
}
