/*
 * Saves and loads the parts on a bar and the telescopic bars of a jaw as XML, and matches those
 * bars to edited margin lines. Writing and reading go through the same visitors, so a member named
 * there is both saved and loaded. A TelescopicShape is itself the first bar and keeps the rest in
 * others, so its own values are written straight into its element and the rest into children. When
 * reading, the first bar has to come before the others, since lines without values of their own
 * copy from it.
 */
#include "VexelCAD/reconstructions/bars/BarPart.h"

#include "VexelCAD/reconstructions/engine/DesignKind.h"

using namespace xSerializeLibrary;

namespace {

constexpr auto Element = "BarPart", Number = "Number", OtherBar = "OtherBar", OtherMargin = "OtherMarginLine",
               Curves = "ControlCurves", Curve = "ControlCurve";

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
    // Height belongs to the slot here, so the spacer's height is passed another name.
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
    member("ShrinkValue", plan.shrink);
}

void WriteBar(QDomDocument& document, QDomElement& element, const OneBar& bar) {
    WriteArray(document, element, "MarginLine", bar.margin.data(), static_cast<int>(bar.margin.size()));
    // The curves get a parent of their own, written even when there are none, and keep their order
    // in it.
    QDomElement curves = document.createElement(Curves);
    element.appendChild(curves);
    for (const abutments::Ring& ring : bar.curves)
        WriteArray(document, curves, Curve, ring.data(), static_cast<int>(ring.size()));
    VisitTelescopic(bar,
                    [&](const char* member, const auto& value) { WriteArray(document, element, member, &value, 1); });
}

// Only direct children are looked up, so the same names inside the OtherBar children don't get
// mixed up with those of the first bar.
void ReadBar(const QDomElement& element, OneBar& bar) {
    ReadArray(element.firstChildElement("MarginLine"), bar.margin);
    bar.curves.clear();
    for (QDomElement ring = element.firstChildElement(Curves).firstChildElement(Curve); !ring.isNull();
         ring = ring.nextSiblingElement(Curve))
        ReadArray(ring, bar.curves.emplace_back());
    VisitTelescopic(bar,
                    [&](const char* member, auto& value) { ReadArray(element.firstChildElement(member), &value); });
}

}  // namespace

// Measures to the points of the margin lines, not to the stretches between them. On a tie the
// earlier bar wins. Without any bar the result is 0 as well, so it proves nothing about Count.
std::size_t TelescopicShape::Nearest(const ml::vec3f& place) const {
    std::size_t nearest = 0;
    float least = std::numeric_limits<float>::max();
    for (std::size_t bar = 0; bar < Count(); ++bar)
        for (const ml::vec3f& p : At(bar).margin)
            if (const float away = distance(p, place); away < least) least = away, nearest = bar;
    return nearest;
}

void TelescopicShape::SetMargins(std::vector<std::vector<ml::vec3f>> lines) {
    std::vector<OneBar> known;
    for (std::size_t bar = 0; bar < Count(); ++bar) known.push_back(At(bar));
    // What a newly drawn line starts from: the values of the first bar, but without its curves.
    OneBar fresh = *this;
    fresh.curves.clear();
    std::vector<OneBar> made(lines.size(), fresh);
    std::vector<std::size_t> changed;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        // An untouched line is found by its exact points and keeps its bar, whatever its new
        // position in the list.
        const auto same = std::ranges::find(known, lines[i], &OneBar::margin);
        if (same == known.end()) {
            changed.push_back(i);
            continue;
        }
        made[i] = *same;
        // A bar is given away once, so two equal lines can't both get the same one.
        known.erase(same);
    }
    // As many as before: these were moved, and not drawn.
    const bool moved = known.size() == changed.size();
    // From bars A, B, C and lines A, X, C, only B is left over and only X is new, so X gets B's
    // values. With lines A, B, C, X nothing is left over, and X gets the fresh ones. With lines A,
    // C bar B is dropped.
    for (std::size_t k = 0; k < changed.size(); ++k) {
        if (moved) made[changed[k]] = known[k];
        bars::MoveMargin(made[changed[k]], std::move(lines[changed[k]]));
    }
    // Without lines the first bar keeps its values but loses its margin, so Count gives 0.
    fresh.margin.clear();
    // The cast assigns the bar alone and leaves others as it is until it is replaced below.
    static_cast<OneBar&>(*this) = made.empty() ? fresh : made.front();
    if (!made.empty()) made.erase(made.begin());
    others = std::move(made);
}

ml::vec3f TelescopicShape::Up() const {
    ml::vec3f up = axis;
    for (const OneBar& other : others) up += other.axis;
    return normalized(up);
}

void TelescopicShape::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    QDomElement element = document.createElement(name);
    parent.appendChild(element);
    WriteBar(document, element, *this);
    for (const OneBar& other : others) {
        QDomElement own = document.createElement(OtherBar);
        element.appendChild(own);
        WriteBar(document, own, other);
    }
}

void TelescopicShape::Read(const QDomElement& element) {
    ReadBar(element, *this);
    others.clear();
    for (QDomElement own = element.firstChildElement(OtherBar); !own.isNull(); own = own.nextSiblingElement(OtherBar))
        ReadBar(own, others.emplace_back());
    // Projects once had but the lines of the others, which were all alike.
    for (QDomElement line = element.firstChildElement(OtherMargin); !line.isNull();
         line = line.nextSiblingElement(OtherMargin)) {
        // Takes over the values of the first bar, then its own line. The top follows from the
        // line, so it is found last.
        OneBar& own = others.emplace_back(*this);
        own.curves.clear();
        ReadArray(line, own.margin);
        own.top = bars::FindTop(own);
    }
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
        // Entries without a positive number are dropped, and of two with the same number the first
        // stays.
        if (number > 0) emplace(number, std::move(part));
    }
}
