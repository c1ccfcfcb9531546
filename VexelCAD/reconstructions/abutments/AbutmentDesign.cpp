/*
 * Saves the plans of abutments in a project's XML and restores them. Visit and VisitNotch pair
 * each stored name with its member once, and Write and Read both go through these lists, so the
 * two directions can't drift apart. WriteOne and ReadOne treat lists of rings apart from single
 * values. What Read finds is kept only if the tooth number and the contours hold up. The small
 * methods of AbutmentDesign decode the keys of notches and the teeth of a bridge.
 */
#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/DesignKind.h"

using namespace xSerializeLibrary;

namespace {

// Read looks for the same names that Write gives, so changing one cuts off the projects already
// saved.
constexpr auto Abutment = "Abutment", ToothNumber = "ToothId", Notch = "AbutmentNotch", Plane = "FlatTopPlane",
               Pulled = "DeformationPoints";

/// The members under the names that projects know.
void Visit(auto& plan, auto&& member) {
    // `plan` is const when writing and changeable when reading, and the same list serves both. A
    // member added here is saved and restored at once.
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
    // Stored names needn't match the members: this one is Height, and HorizontalOffset further
    // down is the channel's Aside. A member may be renamed freely, its text may not.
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
    // These two belong to the params. The channel's own radii are stored as InclinedBottomRadii
    // and InclinedTopRadii.
    member("BottomRadius", plan.params.BottomRadius);
    member("TopRadius", plan.params.TopRadius);
    member("Parametric", plan.channel.Parametric);
    member("ScrewRadius", plan.channel.ScrewRadius);
    member("ScrewH", plan.channel.ScrewH);
    member("ScrewV", plan.channel.ScrewV);
    member("ScrewL", plan.channel.ScrewL);
    member("ScrewChannelType", plan.channel.ScrewType);
    member("HorizontalOffset", plan.channel.Aside);
    member("Type", plan.type);
    // Both are lists of rings, so each becomes a run of elements with the same name, one for each
    // ring.
    member("ControlContoursPts", plan.profile.controls);
    member("ControlSplinePts", plan.post);
}

// Kept apart from Visit because a plan can have several notches: each gets an element of its own,
// in which these names occur once.
void VisitNotch(auto& notch, auto&& member) {
    member("Thickness", notch.Thickness);
    member("Width", notch.Width);
    member("Height", notch.Height);
    member("Roundness", notch.Roundness);
    member("CutRoundness", notch.CutRoundness);
    member("Subtract", notch.Subtract);
}

void WriteOne(QDomDocument& document, QDomElement& element, const char* name, const auto& value) {
    // Holds only for a list whose items have data() themselves. The rings are written in their
    // order, and an empty list leaves no element behind.
    if constexpr (requires { value.data()->data(); })  // rings
        for (const abutments::Ring& ring : value)
            WriteArray(document, element, name, ring.data(), static_cast<int>(ring.size()));
    else
        DesignStorage::Write(document, element, name, value);
}

void ReadOne(const QDomElement& element, const char* name, auto& value) {
    const QDomElement first = element.firstChildElement(name);
    // Has to pick the same members as the test in WriteOne, or a list would be read as a single
    // value. Siblings of the same name come back in document order, so the last contour, used as
    // the margin elsewhere, stays the last.
    if constexpr (requires { value.push_back({}); }) {
        value.clear();
        for (QDomElement ring = first; !ring.isNull(); ring = ring.nextSiblingElement(name))
            ReadArray(ring, value.emplace_back());
    } else {
        ReadArray(first, &value);
    }
}

QDomElement Append(QDomDocument& document, QDomElement& parent, const char* name) {
    // The element returned is a handle to the node in the document, so what is added to it later
    // ends up in the file.
    return parent.appendChild(document.createElement(name)).toElement();
}

/// A damaged one can't be built on.
bool IsSound(const abutments::Plan& plan) {
    if (plan.profile.controls.empty()) return false;
    const auto areAll = [](const abutments::Rings& rings, std::size_t count) {
        return std::ranges::all_of(rings, [&](const abutments::Ring& ring) { return ring.size() == count; });
    };
    // The first contour sets the number of points that the others must have; front() is allowed
    // because an empty list was turned away above.
    const std::size_t count = plan.profile.controls.front().size();
    // With contours of 8 points the rings of the post must all have 8 or all have Columns; a
    // mixture is refused. An empty post passes, as all_of holds for no rings, and that is needed:
    // it marks a crown without an abutment.
    return count >= 3 && areAll(plan.profile.controls, count) &&
           (areAll(plan.post, count) || areAll(plan.post, abutments::Columns));
}

}  // namespace

QString AbutmentDesign::PlaceOf(const Part& part) const {
    // Undoes NotchKey: 135 is tooth 35 with n = 1 and gets "(2)" after its text, while 35 itself,
    // its first notch, gets no number.
    const QString tooth = ToothText(part.second % 100);
    return part.second < 100 ? tooth : QString("%1 (%2)").arg(tooth).arg(part.second / 100 + 1);
}

void AbutmentPlans::Write(QDomDocument& document, QDomElement& parent, const char* name) const {
    // No plans, no element: Read takes a missing list for an empty one.
    if (empty()) return;
    QDomElement list = AppendParentNode(document, parent, name, static_cast<int>(size()));
    for (const auto& [tooth, plan] : *this) {
        QDomElement element = document.createElement(Abutment);
        list.appendChild(element);
        WriteArray(document, element, ToothNumber, &tooth, 1);
        Visit(plan, [&](const char* member, const auto& value) { WriteOne(document, element, member, value); });
        for (const TAbutmentNotchParams& notch : plan.notches) {
            QDomElement own = Append(document, element, Notch);
            VisitNotch(notch, [&](const char* member, const auto& value) { WriteOne(document, own, member, value); });
        }
        // Left out when nothing was pulled.
        if (!plan.pulled.empty())
            WriteArray(document, element, Pulled, plan.pulled.data(), static_cast<int>(plan.pulled.size()));
        for (const abutments::FlatTop& top : plan.flatTops) {
            QDomElement own = Append(document, element, Plane);
            WriteOne(document, own, "Origin", top.origin);
            WriteOne(document, own, "Normal", top.normal);
            WriteOne(document, own, "Radius", top.radius);
            WriteOne(document, own, "Height", top.height);
        }
    }
}

void AbutmentPlans::Read(const QDomElement& list) {
    // What was there before goes, even if the list turns out to be missing or damaged.
    clear();
    for (QDomElement child = list.firstChildElement(Abutment); !child.isNull();
         child = child.nextSiblingElement(Abutment)) {
        int tooth = 0;
        ReadArray(child.firstChildElement(ToothNumber), &tooth);
        // A new plan for each element, so that nothing is carried over from the tooth before.
        abutments::Plan plan;
        Visit(plan, [&](const char* member, auto& value) { ReadOne(child, member, value); });
        // Notches and planes are found by name among the plan's other elements, and their order in
        // the file becomes their order in the plan.
        for (QDomElement own = child.firstChildElement(Notch); !own.isNull(); own = own.nextSiblingElement(Notch))
            VisitNotch(plan.notches.emplace_back(),
                       [&](const char* member, auto& value) { ReadOne(own, member, value); });
        ReadArray(child.firstChildElement(Pulled), plan.pulled);
        for (QDomElement own = child.firstChildElement(Plane); !own.isNull(); own = own.nextSiblingElement(Plane)) {
            abutments::FlatTop& top = plan.flatTops.emplace_back();
            ReadOne(own, "Origin", top.origin);
            ReadOne(own, "Normal", top.normal);
            ReadOne(own, "Radius", top.radius);
            ReadOne(own, "Height", top.height);
        }
        // A plan that fails either test is left out without a message and the rest are still read.
        // If a tooth occurs twice the first one stays, as emplace doesn't replace.
        if (teeth::IsToothNumber(tooth) && IsSound(plan)) emplace(tooth, std::move(plan));
    }
}

std::vector<int> AbutmentDesign::TeethOf(int body) const {
    std::vector<int> teeth;
    // `bridges` leads from a tooth to the tooth of its body. With 35, 36 and 37 all leading to 35,
    // body 35 gives these three; a body that no tooth leads to stands for its own tooth alone.
    for (const auto& [tooth, kept] : bridges)
        if (kept == body) teeth.push_back(tooth);
    return teeth.empty() ? std::vector{body} : teeth;
}
