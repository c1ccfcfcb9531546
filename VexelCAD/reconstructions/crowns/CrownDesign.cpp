/*
 * Keeps the settings of a crown design by tooth, writes them to the project's XML and reads them
 * back, and answers what follows from them: which teeth hang together, where a part is inserted,
 * which parameters hold. Write and Read of PerTooth go through the same Visit overload for a type,
 * so that both use one list of names. The queries build on each other: Restored puts the teeth in
 * order along the jaw, BridgeOf and TeethOf cut runs out of that row, and DirectionOf starts from
 * the bridge. Parameters fall back from the tooth to the entry under 0, drawings don't.
 */
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

using namespace xSerializeLibrary;

namespace {

/// The members under the names that projects know.
template <class T>
requires requires(T params) {
    params.TightHeight;
}
// The overload is picked by a member that the type has, here TightHeight; a type with the tested
// members of two overloads would be ambiguous. T is const when writing and not when reading, so
// one list serves both ways. A member missing from it isn't saved, and a changed string no longer
// finds the values in existing projects.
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
// The names in the file differ from those of the members here: `tightCurve` is stored as
// NoCementGapCurve. Renaming a member is free, renaming its string is not.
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
    member("TubeThickness", params.TubeThickness);
    member("TubeTopOffset", params.TubeTopOffset);
}

template <class T>
requires requires(T areas) {
    areas.keep;
}
void Visit(T& areas, auto&& member) {
    member("NoShrinkArea", areas.keep);
    member("CustomShrinkArea", areas.custom);
}

template <class T>
requires requires(T areas) {
    areas.occlusal;
}
void Visit(T& areas, auto&& member) {
    member("PonticArea", areas.pontic);
    member("OcclusalArea", areas.occlusal);
    member("ApproximalArea", areas.approximal);
    member("ApproximalGingivaArea", areas.approximalGingiva);
}

template <class T>
requires requires(T joint) {
    joint.shape;
}
// The nested shape is written flat, beside the joint's own values. Index 0 is left, 1 the middle
// and 2 right, for the points as for the contours.
void Visit(T& joint, auto&& member) {
    member("RightToothId", joint.next);
    member("Enabled", joint.enabled);
    member("Colliding", joint.colliding);
    member("LeftPoint", joint.shape.points[0]);
    member("MiddlePoint", joint.shape.points[1]);
    member("RightPoint", joint.shape.points[2]);
    member("CenterNormal", joint.shape.along);
    member("InsDir", joint.shape.up);
    member("MiddleNormal", joint.shape.facing);
    member("MajorAxis", joint.shape.width);
    member("MinorAxis", joint.shape.height);
    member("Area", joint.section);
    member("CrossSectionName", joint.sectionName);
    member("CrossSection", joint.shape.shape);
    member("LeftContour", joint.shape.contours[0]);
    member("MiddleContour", joint.shape.contours[1]);
    member("RightContour", joint.shape.contours[2]);
}

template <class T>
requires requires(T curves) {
    curves.ends;
}
void Visit(T& curves, auto&& member) {
    member("Points", curves.points);
    member("Ends", curves.ends);
}

template <class T>
requires requires(T attachment) {
    attachment.bought;
}
void Visit(T& attachment, auto&& member) {
    member("Subtract", attachment.subtract);
    member("Protect", attachment.protect);
    member("WithElements", attachment.bought);
    member("Axis", attachment.axis);
}

// For types without a list of their own, such as float, int and a vector of points. The overloads
// above win where their condition holds, as they are more constrained. A new struct without an
// overload would land here and be handed on whole as one "Value".
void Visit(auto& number, auto&& member) {
    member("Value", number);
}

// "Number" is the child that holds the key, next to the members, so no Visit may use that name for
// a member.
constexpr auto ToothInfo = "ToothInfo", ToothNumber = "Number";

void WriteOne(QDomDocument& document, QDomElement& element, const char* name, const auto& value) {
    // Strings have to be asked for first: QString has a size(), too, and would otherwise be
    // written as an array. A single value goes out as an array of one.
    if constexpr (std::is_same_v<std::decay_t<decltype(value)>, QString>)
        WriteString(document, element, name, value);
    else if constexpr (requires { value.size(); })
        WriteArray(document, element, name, value.data(), static_cast<int>(value.size()));
    else
        WriteArray(document, element, name, &value, 1);
}

void ReadOne(const QDomElement& element, auto& value) {
    // The same order of cases as in WriteOne, so that a value is read the way it was written.
    if constexpr (std::is_same_v<std::decay_t<decltype(value)>, QString>)
        ReadString(element, value);
    else if constexpr (requires { value.size(); })
        ReadArray(element, value);
    else
        ReadArray(element, &value);
}

}  // namespace

/// An element with a child for each tooth, and the members in there. An empty one counts, too: the way back may lead to
/// it.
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
    // What was known before is dropped, even if the list turns out to be empty.
    this->clear();
    for (QDomElement child = list.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        int tooth = 0;
        ReadArray(child.firstChildElement(ToothNumber), &tooth);
        // 0 passes, since it is the key for values of no particular tooth. Other numbers outside 1
        // to 48 are skipped with their members, and the reading goes on with the next child.
        if (tooth < 0 || tooth > 48) continue;
        Visit((*this)[tooth], [&](const char* member, auto& v) { ReadOne(child.firstChildElement(member), v); });
    }
}

// The bodies of Write and Read are in this source file, so a type used elsewhere has to be
// instantiated here, or the program won't link.
template struct PerTooth<xMarginLine>;
template struct PerTooth<TMilledBottomParams>;
template struct PerTooth<GapDrawing>;
template struct PerTooth<float>;
template struct PerTooth<TCrownShrinkParams>;
template struct PerTooth<ShrinkAreas>;
template struct PerTooth<CutAreas>;
template struct PerTooth<std::vector<ml::vec3f>>;
template struct PerTooth<int>;
template struct PerTooth<Joint>;
template struct PerTooth<MillingCurves>;
template struct PerTooth<BarAttachment>;

namespace {

/// What is known of the tooth, or else of none in particular.
template <class T>
T Of(const PerTooth<T>& values, std::initializer_list<int> places) {
    // The order of the places is their priority: {14, 0} gives the entry of 14 if there is one,
    // else that of 0, else a default-constructed value.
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

std::vector<int> CrownDesign::Restored() const {
    std::vector<int> row;
    for (const auto& [number, tooth] : teeth) row.push_back(number);
    // By position along the jaw and not by number; BridgeOf relies on neighbours being next to
    // each other in the row. The leading :: is needed because the member `teeth` hides the
    // namespace.
    std::ranges::sort(row, {}, ::teeth::OrderOf);
    return row;
}

std::vector<int> CrownDesign::BridgeOf(int tooth) const {
    const auto isPontic = [&](int one) { return teeth.at(one).type == Tooth::Type::Pontic; };
    std::vector<int> bridge;
    for (const int next : Restored()) {
        // Neighbours belong together if at least one of them is a pontic. For a crown, a pontic
        // and two crowns at positions 4, 5, 6 and 7, the run is 4 to 6; 7 starts anew, as neither
        // 6 nor 7 is a pontic.
        const bool joined = !bridge.empty() && ::teeth::OrderOf(next) - ::teeth::OrderOf(bridge.back()) == 1 &&
                            (isPontic(next) || isPontic(bridge.back()));
        // The run has ended, so it is complete if the tooth is in it. The last run has no such end
        // and is checked after the loop; a tooth that isn't restored gets an empty one.
        if (!joined && std::ranges::count(bridge, tooth)) return bridge;
        if (!joined) bridge.clear();
        bridge.push_back(next);
    }
    return std::ranges::count(bridge, tooth) ? bridge : std::vector<int>();
}

std::vector<int> CrownDesign::TeethOf(int body) const {
    std::vector<int> row = Restored();
    std::erase_if(row, [&](int tooth) { return BodyOf(tooth) != body; });
    return row;
}

int CrownDesign::BodyOf(int tooth) const {
    // A body goes by the number of a tooth, and a tooth without an entry is a body of its own.
    const auto known = bodies.find(tooth);
    return known == bodies.end() ? tooth : known->second;
}

QString CrownDesign::PlaceOf(const Part& part) const {
    if (attachments.count(part.second)) return QString::number(part.second);
    // Just the finished part under the body's own number stands for all its teeth. With tooth 12
    // in body 11, the finished part of 11 is named by the range and any part of 12 by 12 alone.
    const bool joined = part.first == CrownWorkflow::Finished && BodyOf(part.second) == part.second;
    return joined ? TeethName(TeethOf(part.second)) : ToothText(part.second);
}

ml::vec3f CrownDesign::DirectionOf(int tooth) const {
    if (const auto own = margins.find(tooth); own != margins.end() && teeth.at(tooth).type == Tooth::Type::Crown)
        return own->second.direction;
    std::vector<int> beside = BridgeOf(tooth);
    // Pontics have no insertion direction of their own to lend. Where the bridge has nothing else,
    // the crowns of the whole design step in.
    std::erase_if(beside, [&](int other) { return teeth.at(other).type == Tooth::Type::Pontic; });
    if (beside.empty()) beside = Crowned();
    const auto away = [&](int other) { return std::abs(::teeth::OrderOf(other) - ::teeth::OrderOf(tooth)); };
    std::ranges::sort(beside, {}, away);
    ml::vec3f sum;
    // The two nearest at most, and one without a margin isn't replaced by a third. From (0, 0, 1)
    // and (0.6, 0, 0.8) the sum is (0.6, 0, 1.8), normalized about (0.32, 0, 0.95).
    for (std::size_t i = 0; i < std::min<std::size_t>(2, beside.size()); ++i)
        if (const auto line = margins.find(beside[i]); line != margins.end()) sum += line->second.direction;
    // A jaw may get pontics alone.
    if (ml::length(sum) == 0) return {0, 0, ::teeth::IsUpper(tooth) ? -1.f : 1.f};
    return ml::normalized(sum);
}

QString TeethName(const std::vector<int>& row, QString (*name)(int tooth)) {
    if (row.empty()) return {};
    const auto [first, last] = std::ranges::minmax(row, {}, ::teeth::OrderOf);
    if (first == last) return name(first);
    const QString from = name(first), to = name(last);
    // Order along the jaw may run against the numbers, so the smaller one is put in front: 14 and
    // 12 give "12-14". Teeth missing between the ends don't show.
    return from.toInt() < to.toInt() ? from + '-' + to : to + '-' + from;
}

TMilledBottomParams CrownDesign::BottomOf(int tooth) const {
    // Asked before Of, whose default-constructed result couldn't be told from stored values. The
    // material's defaults count just when neither the tooth nor 0 has an entry.
    if (bottoms.count(tooth) || bottoms.count(0)) return Of(bottoms, {tooth, 0});
    TMilledBottomParams params;
    if (material.IsChosen()) material.SetDefaults(params);
    return params;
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

Result<xPolyDataPtr> CrownDesign::Prepare(int tooth, Job& job) const {
    // The tooth must have a margin: `at` throws otherwise.
    return ExtractMarginMesh(Mesh(Roles::Model), margins.at(tooth), job);
}

MeshPtr CrownDesign::StumpOf(int tooth) const {
    return Shared(CrownWorkflow::Prepared, tooth);
}

xPolyDataPtr CrownDesign::InsideOf(const std::vector<int>& teeth) const {
    xPolyDataPtr inside = MakePolyData();
    std::vector<xPolyData*> bottoms;
    for (const int tooth : teeth)
        if (xPolyData* const bottom = Mesh(CrownWorkflow::Bottom, tooth)) bottoms.push_back(bottom);
    // Teeth without a bottom are passed over, and if none has one, the result is an empty mesh and
    // not null.
    if (!bottoms.empty()) xMeshLibrary::MergePolys(bottoms, inside.get(), true, false);
    return inside;
}
