/*
 * Finds scan bodies in a jaw's scan, and lets the user choose or replace the implants that belong
 * to them. Fit is the main path: it decodes healing abutments, or makes sure that an implant is
 * selected, if need be through FindLibrary, and then fits from the hand-placed body, the click or
 * the known place. StartFit opens the manual ways, whose marks FitByMarks turns into a place.
 * SelectMarker and ReplaceMarker change libraries at several teeth. The clicks in m_points, the
 * selection in m_implant and the search height are shared by these paths, and the design is
 * altered through Change.
 */
#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/registration/RegistrationError.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/libraries/ImplantCatalogue.h"
#include "VexelView/cad/scanbodies/ScanAround.h"
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"
#include "VexelView/cad/scanbodies/xMarkerRegistrationWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/xError.h"

// What the panel does to find the scan bodies, and to choose their libraries.

using ml::vec3d;
using teeth::ToothPose;

namespace {

/// What the user took last in place of a coded healing abutment: the next one often lies over the same.
OfStudy<ScanBodies::ImplantPtr> lastReplacement;

/// Upright on the jaw, with its top at a place that was clicked on it.
ToothPose StandingAt(xPolyData& scan, const vec3d& click, double height) {
    // Half the edge of a box around the click. In the loop, i / 2 picks the axis and i % 2 the
    // side, so a click at x = 5 gives bounds from -3 to 13.
    constexpr double Around = 8;
    double bounds[6];
    for (int i = 0; i < 6; ++i) bounds[i] = click[i / 2] + (i % 2 ? Around : -Around);
    const xPolyDataPtr near = MakePolyData(), rest = MakePolyData();
    xMeshLibrary::ExtractMeshInsideBounds(&scan, bounds, near.get(), rest.get());
    vec3d z;
    const auto points = near->Points();
    // Each cross product is as long as twice its triangle's area, so large triangles count for
    // more and the sum points along the mean normal of the surface near the click.
    for (const auto& [a, b, c] : near->Triangles())
        z += cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a]));
    // An empty box or normals that cancel out give a zero sum, which can't be normalized; the z
    // axis stands in.
    z = length(z) > 0 ? normalized(z) : vec3d(0, 0, 1);
    // The helper axis must not be parallel to z, or the cross product would vanish. Y serves
    // unless z leans to it by 0.9 or more, then x does.
    const vec3d x = normalized(cross(std::abs(z.y) < 0.9 ? vec3d(0, 1, 0) : vec3d(1, 0, 0), z));
    // The origin lies `height` below the click along z, so a body whose top is at z = height
    // touches the click with it.
    return {x, cross(z, x), z, click - z * height};
}

/// The placed body as far down as the scan shows it: what is under the gum would spoil the figures of a fit.
xPolyDataPtr AboveGum(xPolyData& body, const ToothPose& pose, xPolyData& scan) {
    // How near a placed point must come to the scan to count as seen. The tree is given the square
    // of it.
    constexpr float Seen = 0.1f;
    const auto surface = scan.polygon_tree();
    double bounds[6], lowest = body.GetBounds()[5];
    std::ranges::copy_n(body.GetBounds(), 6, bounds);
    // Starts from the top and goes down only to points the scan confirms. With points at z = 9 and
    // 6 near the scan and one at 3 far from it, the cut is at 6. The height is compared first,
    // which spares a search for points that couldn't lower the cut.
    for (const ml::vec3f& point : body.Points())
        if (point.z < lowest && surface->closest(ml::vec3f(pose(vec3d(point))), Seen * Seen)) lowest = point.z;
    bounds[4] = lowest;
    xPolyDataPtr seen = MakePolyData();
    const xPolyDataPtr rest = MakePolyData();
    xMeshLibrary::ExtractMeshInsideBounds(&body, bounds, seen.get(), rest.get());
    return seen;
}

/// What screws into one screws into the other.
bool HaveSameConnection(const xImplantLibraryEntry& a, const xImplantLibraryEntry& b) {
    return a.GetPlatformSize(true) == b.GetPlatformSize(true) &&
           a.GetAbutmentConnectionType() == b.GetAbutmentConnectionType();
}

}  // namespace

// Null means that the user has already been told why, so callers just return.
ScanBodies::ImplantPtr ScanBodiesPanel::Selected() {
    const auto implant =
        m_implant ? Load(*m_implant) : Fail(Failure::Kind::BadInput, tr("Choose the implant first.").toStdString());
    if (implant) return *implant;
    xError::ShowError(QString::fromStdString(implant.error().text), tr("Select Marker"));
    return nullptr;
}

void ScanBodiesPanel::Refuse(const Failure& failure) const {
    // Who cancels knows it, so no message is shown then.
    if (failure.kind != Failure::Kind::Cancelled)
        xError::ShowError(tr("Tooth %1: %2").arg(ToothText(m_tooth)).arg(tr(failure.text.c_str())), tr("Best Fit"));
}

static MeshPtr ScanOf(const Design& design) {
    return design.Shared(Roles::Model);
}

/// For the library's window.
ImplantPlace ScanBodiesPanel::PlaceOf(const Design& design, int tooth,
                                      std::shared_ptr<const xImplantLibraryEntry> first,
                                      const std::optional<ToothPose>& pose) const {
    const MeshPtr scan = ScanOf(design);
    // Without a pose there is no place around which to cut the scan, so the window gets none.
    return {.tooth = tooth,
            .first = std::move(first),
            .scan = pose && scan ? ScanAround(*scan, *pose) : nullptr,
            .pose = pose,
            .isStock = HybridTeeth::StandsOnStock(m_workflow, tooth)};
}

// Offers the teeth of the jaw in one window, then fits or replaces wherever the choice calls for
// it.
void ScanBodiesPanel::SelectMarker() {
    const auto design = TakeJaw(Jaw());
    std::vector<int> teeth;
    std::vector<ImplantPlace> places;
    std::size_t begin = 0;
    for (const int tooth : Teeth(*design)) {
        const xMarkerRegistration* const known = design->implants.Registered(tooth);
        if (tooth == m_tooth) begin = teeth.size();
        // Another tooth needs a registration or a click, for otherwise there is nothing to replace
        // and nowhere to search. The active tooth may come without either, just to have its
        // implant selected.
        if (tooth != m_tooth && !known && !m_points.count(tooth)) continue;
        if (known && known->imported && !known->replaced) continue;  // as it was prescribed; "Replace" asks first
        // Teeth on stock parts and others aren't mixed in one window; the active tooth decides
        // which kind is shown.
        if (HybridTeeth::StandsOnStock(m_workflow, tooth) != HybridTeeth::StandsOnStock(m_workflow, m_tooth)) continue;
        teeth.push_back(tooth);
        places.push_back(
            PlaceOf(*design, tooth, known ? known->implant : m_implant, known ? known->transform : std::nullopt));
        if (const auto clicked = m_points.find(tooth); clicked != m_points.end()) places.back().point = clicked->second;
        places.back().isFound = known;
    }
    const auto chosen = ChooseImplants(places, begin, ScanOf(*design), {}, {}, window());
    // The choice for the active tooth becomes the panel's selection even if nothing can be fitted
    // there yet.
    if (chosen[begin]) Select(std::make_shared<const xImplantLibraryEntry>(*chosen[begin]));
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        const xMarkerRegistration* const known = design->implants.Registered(teeth[i]);
        const auto clicked = m_points.find(teeth[i]);
        // Skips teeth without a choice, those that have this very implant, and those neither
        // registered nor clicked. So whatever gets past is either known or has a valid `clicked`,
        // on which the Find below relies.
        if (!chosen[i] || (known && *known->implant == *chosen[i]) || (!known && clicked == m_points.end())) continue;
        const auto implant = Load(*chosen[i]);
        // An implant that can't be loaded is told, and the loop goes on with the other teeth.
        if (!implant)
            Refuse(implant.error());
        else if (known)
            Change(tr("Replace Implant Connection"), ScanBodies::Replace(teeth[i], *implant));
        else
            Change(tr("Best Fit"),
                   ScanBodies::Find(teeth[i], *implant, clicked->second, m_params.SearchHeight.Value / 100));
    }
}

// With `all`, the chosen implant goes to each registered tooth that has its connection, otherwise
// to the active tooth only. The active tooth must be registered in either case, since it sets
// which connections are offered.
void ScanBodiesPanel::ReplaceMarker(bool all) {
    const auto design = TakeJaw(Jaw());
    const xMarkerRegistration* const known = design->implants.Registered(m_tooth);
    if (!known) return;
    // Imported implants that were not replaced yet, among the teeth that are to change. One of
    // them is enough for the question below, and an answer other than 0 ends it before anything is
    // chosen.
    const auto isTold = [&](const auto& one) {
        return one.second.imported && !one.second.replaced && (all || one.first == m_tooth);
    };
    const auto jaws = m_workflow.Take();
    if (std::ranges::any_of(jaws, [&](const auto& jaw) { return std::ranges::any_of(jaw->implants, isTold); }) &&
        xError::ShowError(tr("Are you sure you want to replace the imported implant connection, which may conflict "
                             "with the doctor\u2019s prescription? Do you want to proceed anyway?"),
                          tr("Warning"), true, true) != 0)
        return;
    const auto fits = [&](const xImplantLibraryEntry& other) { return HaveSameConnection(other, *known->implant); };
    const bool isCoded = known->implant->IsCoded();
    // For a healing abutment the window opens at the last replacement, if there is one and it has
    // the same connection; otherwise at the implant that is there now.
    const auto first = isCoded && *lastReplacement && fits(**lastReplacement) ? *lastReplacement : known->implant;
    const auto chosen = ChooseImplants({PlaceOf(*design, m_tooth, first, known->transform)}, 0, ScanOf(*design),
                                       tr("These have the same connection and platform size."), fits, window());
    if (!chosen.front()) return;
    const auto implant = Load(*chosen.front());
    if (!implant) return Refuse(implant.error());
    // Remembered only for coded ones, and only once it could be loaded.
    if (isCoded) *lastReplacement = *implant;
    std::vector<int> replaced;
    QStringList others;
    for (const auto& jaw : m_workflow.Take())
        for (const auto& [tooth, one] : jaw->implants) {
            // With `all` false, other teeth are passed over silently: they weren't meant, so they
            // don't belong in the list of those not replaced.
            if (!one.IsRegistered() || (!all && tooth != m_tooth)) continue;
            if (HaveSameConnection(*one.implant, **implant))
                replaced.push_back(tooth);
            else
                others << ToothText(tooth);
        }
    const QString what = tr("Replace Implant Connection");
    // One change for all teeth. The first that fails ends it, and the message about the others is
    // left out as well.
    const bool done = Change(what, [replaced, with = *implant](Design& jaw, Job& job) -> Status {
        for (const int tooth : replaced)
            if (Status fitted = ScanBodies::Replace(tooth, with)(jaw, job); !fitted) return fitted;
        return {};
    });
    if (done && !others.isEmpty())
        xError::ShowError(
            tr("Not replaced, since the connection or the platform size is another one: %1").arg(others.join(", ")),
            what);
}

// True once an implant has been selected, so that Fit can go on. False if the search failed or was
// cancelled, if there is no scan, or if nothing was chosen.
bool ScanBodiesPanel::FindLibrary(const vec3d& point) {
    const auto design = TakeJaw(Jaw());
    const MeshPtr scan = design->Shared(Roles::Model);
    const auto known = ImplantLibraries();
    std::vector<const xImplantLibraryEntry*> libraries;
    std::vector<ScanBody> bodies;
    QStringList unread;
    for (const xImplantLibraryEntry& library : known->GetImplantLibraries()) {
        // The first size stands for its whole library here; the sizes are told apart only by the
        // user's choice below.
        const auto implant = Load(*library.Leaves().front());
        if (!implant) unread << library.producer + ' ' + library.systemName;
        // `libraries` and `bodies` are filled together, because a candidate's `body` is an index
        // into both. A library without a marker must therefore be left out of both.
        if (!implant || !(*implant)->Mesh(ImplantPart::Marker)) continue;
        libraries.push_back(&library);
        bodies.emplace_back(*(*implant)->Mesh(ImplantPart::Marker), m_params.SearchHeight.Value / 100);
    }
    if (!scan) return false;
    // One of another maker may look much like the one that is missing.
    if (!unread.isEmpty() && std::exchange(m_unread, unread) != unread)
        xError::ShowError(
            tr("These libraries can't be read, so their scan bodies aren't looked for: %1").arg(unread.join(", ")),
            tr("Marker Register"));
    const auto found =
        RunWithProgress(tr("Marker Register"), [&](Job& job) { return FindScanBodies(bodies, *scan, point, job); });
    if (!found) return Refuse(found.error()), false;
    std::vector<const xImplantLibraryEntry*> sizes;
    QStringList folders;
    // Gathers the sizes of all libraries that matched, and their folders, by which the window is
    // narrowed down.
    for (const ScanBodyCandidate& one : *found) {
        folders << libraries[one.body]->dir;
        for (const xImplantLibraryEntry* const size : libraries[one.body]->Leaves()) sizes.push_back(size);
    }
    const xImplantLibraryEntry& best = *libraries[found->front().body];
    // A single size leaves nothing to ask, so it is selected without the window.
    if (sizes.size() == 1) return Select(std::make_shared<const xImplantLibraryEntry>(*sizes.front())), true;
    const QString hint = found->size() == 1
                             ? tr("Tooth %1: the scan body belongs to %2. Choose the implant.")
                                   .arg(ToothText(m_tooth))
                                   .arg(best.producer + ' ' + best.systemName)
                             : tr("Tooth %1: the scan bodies of %2 libraries look like this one. Choose the implant.")
                                   .arg(ToothText(m_tooth))
                                   .arg(found->size());
    // With one matching library the window opens at it. With several, none is put forward, so that
    // the user has to decide; the scan is still shown around the first candidate's place.
    const auto chosen = ChooseImplants(
        {PlaceOf(*design, m_tooth, found->size() == 1 ? std::make_shared<const xImplantLibraryEntry>(best) : nullptr,
                 found->front().fit.pose)},
        0, scan, hint, [&](const xImplantLibraryEntry& implant) { return folders.contains(implant.dir); }, window());
    if (!chosen.front()) return false;
    Select(std::make_shared<const xImplantLibraryEntry>(*chosen.front()));
    return true;
}

/// From where the hand put it, where it was found, or where it was clicked.
void ScanBodiesPanel::Fit() {
    Follow();
    // Healing abutments are read from their clicks, unless a manual fit is under way: then that
    // one is finished below.
    if (IsCoded() && (!Tool() || Tool()->GetFit() == MarkerFit::None)) return DecodeMarkers();
    // A click without a selected implant asks the scan which library it is. Without a click this
    // is skipped, and Selected tells the user to choose.
    if (const auto point = m_points.find(m_tooth); !m_implant && point != m_points.end())
        if (!FindLibrary(point->second)) return;
    const auto implant = Selected();
    if (!implant) return;
    const MarkerFit how = Tool() ? Tool()->GetFit() : MarkerFit::None;
    if (how == MarkerFit::Brush || how == MarkerFit::Points) return FitByMarks(implant);
    // The setting is in percent and the fits take a share: 50 becomes 0.5.
    const float height = m_params.SearchHeight.Value / 100;
    const auto design = TakeJaw(Jaw());
    const xMarkerRegistration* const known = design->implants.Registered(m_tooth);
    const auto clicked = m_points.find(m_tooth);
    bool isFound = false;
    // The body placed by hand comes first, then a click, then the earlier registration. With none
    // of them nothing is done and the tooth stays active.
    if (how == MarkerFit::Widget) {
        isFound = Change(tr("Fit By Widget"), ScanBodies::Refine(m_tooth, implant, Tool()->GetBodyPose(), height));
        // Ended only after success, so a failed fit leaves the body where the hand put it for
        // another try.
        if (isFound && Tool()) Tool()->EndFit();
    } else if (clicked != m_points.end()) {
        isFound = Change(tr("Best Fit"), ScanBodies::Find(m_tooth, implant, clicked->second, height));
    } else if (known) {
        isFound = Change(tr("Best Fit"), ScanBodies::Refine(m_tooth, implant, *known->transform, height));
    }
    Follow();
    if (isFound) ChooseNext();
}

// Starts a manual fit, or ends it if the same one is asked for again.
void ScanBodiesPanel::StartFit(MarkerFit how) {
    if (!Tool()) return;
    // Must be read before EndFit, which is called in both cases so that two fits never overlap.
    const bool isGivenUp = Tool()->GetFit() == how;
    Tool()->EndFit();
    const auto implant = isGivenUp ? nullptr : Selected();
    const auto design = TakeJaw(Jaw());
    const MeshPtr scan = design->Shared(Roles::Model);
    const auto* const view = xDocument::GetViewLayout()->GetView(TViewMode::View3D);
    const xMarkerRegistration* const known = design->implants.Registered(m_tooth);
    const auto clicked = m_points.find(m_tooth);
    // A fit that was given up also leaves here, since `implant` is null then. Past this point
    // there is a registration or a click from which to take the pose.
    if (!implant || !implant->Mesh(ImplantPart::Marker) || !view || !scan || (!known && clicked == m_points.end()))
        return Follow();
    // An earlier registration is the better start; only without one is the body stood upright on
    // the click, with its top from the marker's upper z bound.
    ToothPose pose = known ? *known->transform
                           : StandingAt(*scan, clicked->second, implant->Mesh(ImplantPart::Marker)->GetBounds()[5]);
    if (how == MarkerFit::Points) {
        // Before the teeth, so that they don't hide it.
        constexpr double Beside = 12, Before = 8;
        // Viewing direction cross up points to the right of the screen. The body is moved 12 that
        // way and 8 against the viewing direction, towards the viewer.
        const vec3d into(view->GetCamera()->GetDirectionOfProjection());
        pose = pose.Moved(cross(into, vec3d(view->GetCamera()->GetViewUp())) * Beside - into * Before);
    }
    Tool()->StartFit(how, implant->Mesh(ImplantPart::Marker).get(), pose);
    Follow();
}

// Needs a running tool, as Fit makes sure. The result goes into the design only after the user has
// accepted the errors shown.
void ScanBodiesPanel::FitByMarks(const ScanBodies::ImplantPtr& implant) {
    const auto design = TakeJaw(Jaw());
    const MeshPtr scan = design->Shared(Roles::Model);
    const auto& marker = implant->Mesh(ImplantPart::Marker);
    const bool isPainted = Tool()->GetFit() == MarkerFit::Brush;
    const float height = m_params.SearchHeight.Value / 100;
    const auto pairs = Tool()->GetPairs();
    const xPolyDataPtr painted = Tool()->GetPainted();
    if (!marker || !scan) return;
    // Only the brush needs paint; the point pairs are left to the search to judge.
    if (isPainted && !painted->HasPointsPolys())
        return Refuse({Failure::Kind::BadInput, QT_TR_NOOP("Paint the scan body in the scan first.")});
    // The brush limits the search to the painted piece, while the pairs guide one in the whole
    // scan.
    const auto fit = RunWithProgress(tr("Marker Register"), [&](Job& job) {
        const ScanBody body(*marker, height);
        return isPainted ? body.FindIn(*painted, job) : body.Find(*scan, pairs, job);
    });
    if (!fit) return Refuse(fit.error());
    // Cut for the error figures only. The fit itself was made with the full marker and the search
    // height.
    const xPolyDataPtr seen = AboveGum(*marker, fit->pose, *scan);
    xMeshLabel placed(tr("Marker"), TCADObjectType{14}, -1, seen.get());
    vtkNew<vtkTransform> transform;
    // The cut piece is still in the body's own coordinates, so the label has to carry the fitted
    // pose.
    transform->SetMatrix(fit->pose.Matrix().data());
    placed.SetTransform(transform);
    vtkNew<vtkMatrix4x4> stay;
    // Declining changes nothing and leaves the tool open with its marks, so that they can be
    // improved.
    if (!ShowRegistrationErrorDialog(placed, *Tool()->GetScan(), stay)) return;
    const QString what = isPainted ? tr("Fit By Brush") : tr("Fit By Points");
    // Takes the fit that was just shown instead of searching again, so what the user accepted is
    // what gets registered.
    if (!Change(what, ScanBodies::Place(m_tooth, implant, *fit, height))) return;
    if (Tool()) Tool()->EndFit();
    Follow();
    ChooseNext();
}
