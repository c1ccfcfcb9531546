/*
 * Takes the scan bodies out of a jaw's scan, and out of the antagonist when the opposite jaw has
 * implants. A hook may ask the user how much to clear; the answer is kept here for both jaws and
 * read once the design has the question among those agreed to. Without the hook the usual distance
 * applies.
 */
#include "VexelCAD/reconstructions/steps/MarkerRemoval.h"

#include <QObject>
#include <algorithm>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/library/scanbodies/RemoveScanBodies.h"
#include "VexelCAD/reconstructions/steps/Roles.h"

std::function<std::optional<float>(const QString&, float)> ScanBodies::OnRemoveMarkersFromModel;

namespace {

constexpr float Usual = 0.3f;  // mm

/// What the user has answered. Acts run only after that.
std::optional<double> chosen;
/// It is offered the next time.
OfStudy<float> lastTolerance(Usual);

// This text is also the key in `agreed` and the means by which AskAboutMarkers knows its question,
// so the three have to use the same one.
QString Question() {
    return QObject::tr("Do you want to remove marker(s) from the model?");
}

// The bodies as they were scanned. The complete marker stands in for the plain one, but not for a
// coded one. The pointers are borrowed from the implants' library entries, which must outlive the
// list.
std::vector<StandingScanBody> Standing(const Design& design) {
    std::vector<StandingScanBody> bodies;
    for (const auto& [tooth, found] : design.implants) {
        if (!found.IsRegistered()) continue;
        const ImplantPart scanned = ScanBodies::ScannedPart(*found.implant);
        const auto& complete = found.implant->Mesh(ImplantPart::MarkerComplete);
        const bool isComplete = complete && scanned == ImplantPart::Marker;
        if (const auto& marker = isComplete ? complete : found.implant->Mesh(scanned))
            bodies.push_back({marker.get(), *found.transform});
    }
    return bodies;
}

/// The answer holds for both jaws.
bool IsAnswered(const Design& design) {
    const std::string question = Question().toStdString();
    return design.agreed.count(question) || (design.opposite && design.opposite->agreed.count(question));
}

Status TakeOut(Design& design, double clear, Job& job) {
    xPolyData* const scan = design.Mesh(Roles::Model);
    if (!scan) return Fail(Failure::Kind::NotFound, QObject::tr("There is no scan of the jaw any more.").toStdString());
    const auto bodies = Standing(design);
    // With a JawScan the jaw was scanned without scan bodies as well, so there is nothing to take
    // out.
    if (design.Mesh(Roles::JawScan) || bodies.empty()) return {};
    auto gum = RemoveScanBodies(scan, bodies, job, clear);
    if (!gum) return tl::unexpected(gum.error());
    // The surface around the implants has changed, so their samples are renewed, or NeedSameScan
    // could report them as moved. This comes before the mesh is moved into the design.
    for (auto& [tooth, found] : design.implants)
        if (found.IsRegistered()) ScanBodies::Remember(found, **gum);
    design.Set(Roles::Model, 0, std::move(*gum));
    return {};
}

}  // namespace

ImplantPart ScanBodies::ScannedPart(const xImplantLibraryEntry& implant) {
    return implant.Mesh(ImplantPart::CodedMarker) ? ImplantPart::CodedMarker : ImplantPart::Marker;
}

// False means that the question is another one or that no hook is set. True means it was put to
// the user, even if the answer was no; `chosen` is then empty and the last tolerance stays.
bool ScanBodies::AskAboutMarkers(const QString& question) {
    if (!OnRemoveMarkersFromModel || !question.endsWith(Question())) return false;
    chosen = OnRemoveMarkersFromModel(Question(), *lastTolerance);
    if (chosen) *lastTolerance = static_cast<float>(*chosen);
    return true;
}

Status ScanBodies::RemoveMarkersFromModel(Design& design, Job& job) {
    return TakeOut(design, Usual, job);
}

Status ScanBodies::RemoveMarkers(Design& design, Job& job) {
    // With nothing to remove, nobody is asked, and TakeOut returns without a change.
    if (!OnRemoveMarkersFromModel || design.Mesh(Roles::JawScan) || Standing(design).empty())
        return TakeOut(design, Usual, job);
    // The first run ends here with the question; a run after it was agreed to goes on below. An
    // empty answer leaves the scan bodies in.
    if (!IsAnswered(design)) return design.Confirm(Question().toStdString());
    return chosen ? TakeOut(design, *chosen, job) : Status();
}

Status ScanBodies::RemoveMarkersFromAntagonist(Design& design, Job& job) {
    if (!design.opposite || design.opposite->Mesh(Roles::JawScan)) return {};
    // Unanswered means the usual distance; answered with no leaves this empty, and the antagonist
    // stays as it is.
    const std::optional<double> clear = IsAnswered(design) ? chosen : Usual;
    // The implants are those of the opposite design, but the mesh that changes is this design's
    // own copy of that jaw.
    const auto bodies = Standing(*design.opposite);
    // Sought by its type, since workflows choose the antagonist's role themselves.
    const auto other = std::ranges::find_if(
        design.meshes, [](const auto& mesh) { return mesh.first.first.type == TCADObjectType::ModelAntagonist; });
    if (!clear || bodies.empty() || other == design.meshes.end() || !other->second) return {};
    auto gum = RemoveScanBodies(other->second.get(), bodies, job, *clear);
    if (!gum) return tl::unexpected(gum.error());
    other->second = MeshPtr(std::move(*gum));
    return {};
}
