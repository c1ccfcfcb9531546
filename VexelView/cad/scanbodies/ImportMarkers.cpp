/*
 * Imports implants that are already known elsewhere, so that the user needn't click their scan
 * bodies. Other designs of the study come first; marker files are read when those offer nothing
 * for the teeth still open. Both sources end up as a list of Told, with poses in the patient, and
 * TakeOver refines each of them against the scan in a single change. What the scan doesn't confirm
 * is left out and reported at the end.
 */
#include <QDir>
#include <QFileDialog>
#include <algorithm>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/tools/margins/FindScanMove.h"
#include "VexelCAD/tools/margins/MarkerFiles.h"
#include "VexelView/cad/libraries/ImplantCatalogue.h"
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using teeth::ToothPose;

namespace {

/// What is told of a tooth's implant; the scan has to agree.
struct Told {
    int tooth;
    ScanBodies::ImplantPtr implant;
    ToothPose pose;  ///< in the patient
    bool imported;   ///< by whoever sent the scan
};

// Starts at the folder chosen last under this setting, and at `first` when there is none. Returns
// an empty string on cancel, and the remembered folder then stays as it was.
QString AskForFolder(const char* setting, const QString& first, QWidget* window) {
    const QString folder = QFileDialog::getExistingDirectory(window, QObject::tr("Select Markers Import Folder"),
                                                             ReadStringSetting(setting, "Path", first));
    if (!folder.isEmpty()) WriteStringSetting(setting, "Path", folder);
    return folder;
}

// The geometry's file name decides; the display names are a fallback, and are skipped when the
// marker has none. The result points into `libraries`, which must outlive it.
const xImplantLibraryEntry* FindImplant(const xImplantsDatabase& libraries, const StoredMarker& marker) {
    const auto* const found = libraries.FindBySupportFilename(marker.geometry);
    return found || marker.names.isEmpty() ? found : libraries.FindByDisplayInformations(marker.names);
}

/// Implants of other designs on the same jaw.
std::vector<Told> FindInOthers(const xReconstruction& own, int jaw) {
    std::vector<Told> told;
    for (const auto& one : xDocument::GetInstance()->GetReconstructions()) {
        const auto* const other = dynamic_cast<const xReconstruction*>(one.get());
        // The cast leaves null for objects that aren't reconstructions, and the own design would
        // merely offer what it already has.
        if (!other || other == &own) continue;
        for (const auto& design : other->Take())
            for (const auto& [tooth, known] : design->implants)
                if (design->jaw == jaw && known.IsRegistered())
                    told.push_back({tooth, known.implant, *known.transform, known.imported});
    }
    return told;
}

/// From the files beside the scan to where it lies now.
Result<ToothPose> FindPlace(const QString& folder, const xMeshLabel& scan, const std::vector<StoredMarker>& markers) {
    constexpr float Near = 8;  // mm: implants stand below their scan bodies
    const ToothPose place = ToothPose::FromMatrix(scan.GetTransform()->GetMatrix()->GetData());
    const xPolyDataPtr surface = MakePolyData();
    scan.GetTransformedMesh(surface.get());
    const auto isNear = [&](const StoredMarker& marker) {
        // The search radius goes in squared: 8 mm become 64.
        return bool(surface->polygon_tree()->closest(ml::vec3f(place(marker.place.origin)), Near * Near));
    };
    // When every marker has surface nearby, the files still share the scan's own frame and its
    // transform is enough. A single distant marker leads to the slower search for a move.
    if (std::ranges::all_of(markers, isNear)) return place;
    return RunWithProgress(QObject::tr("Import Markers"), [&](Job& job) -> Result<ToothPose> {
        const auto move = FindScanMove(folder, surface.get(), job);
        if (move) return ToothPose::FromMatrix((*move)->GetMatrix()->GetData());
        // A cancelled search also comes back without a move, so this is asked before the failure
        // is blamed on the input.
        if (job.IsCancelled()) return Cancelled();
        return Fail(Failure::Kind::BadInput, QObject::tr("The implants don't lie on this scan.").toStdString());
    });
}

/// Takes those that the scan shows, and names the others.
Act<Design> TakeOver(const std::vector<Told>& told, const std::shared_ptr<QStringList>& refused) {
    // Captures by value, because the act may run after the caller's arguments are gone; the
    // refusals are shared so that the caller can read them afterwards.
    return [=](Design& design, Job& job) -> Status {
        for (const auto& [tooth, implant, pose, imported] : told) {
            if (!design.teeth.count(tooth)) continue;
            // Has to be asked before Refine, which may create the tooth's entry.
            const bool isNew = !design.implants.count(tooth);
            const Status found = ScanBodies::Refine(tooth, implant, pose, 1)(design, job);
            // Cancelling fails the whole act, whereas one refused implant is just noted and the
            // loop goes on.
            if (job.IsCancelled()) return Cancelled();
            if (found) {
                design.implants[tooth].imported = imported;
                continue;
            }
            // Removes what a refused attempt may have left for a tooth that had no entry. A tooth
            // that had one before keeps it.
            if (isNew) design.implants.erase(tooth);
            *refused << QString::fromStdString(found.error().text);
        }
        // Succeeds even when some or all were refused, so the implants that did fit are kept.
        return {};
    };
}

}  // namespace

void ScanBodiesPanel::ImportMarkers() {
    const QString title = tr("Import Markers");
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    if (!scan) return;
    const auto design = TakeJaw(Jaw());
    const std::vector<int> own = Teeth(*design);
    std::vector<Told> told = FindInOthers(m_workflow, Jaw());
    // Implants of other designs serve the teeth of this step that have none yet; a registered one
    // isn't replaced by them.
    std::erase_if(told, [&](const Told& one) {
        return !std::ranges::count(own, one.tooth) || design->implants.Registered(one.tooth);
    });

    if (told.empty()) {
        const bool isFromFile = !scan->GetImportPath().isEmpty();
        QString folder = isFromFile ? QFileInfo(scan->GetImportPath()).path() : QString();
        auto stored = ReadMarkerFiles(folder);
        // The folder of the scan is tried without asking. The dialog comes up when the scan has no
        // import path or that folder couldn't be read, and starts there in the latter case.
        if (!isFromFile || !stored) {
            folder = AskForFolder("ImportMarkers", isFromFile ? folder : QDir::homePath(), window());
            if (folder.isEmpty()) return;
            stored = ReadMarkerFiles(folder);
        }
        if (!Succeeded(stored, title)) return;
        // Here teeth with a registered implant stay in, unlike with other designs above, so files
        // can renew them.
        std::erase_if(*stored, [&](const StoredMarker& marker) { return !std::ranges::count(own, marker.tooth); });
        if (stored->empty()) return void(xError::ShowError(tr("The folder holds no implants of these teeth."), title));

        auto libraries = ImplantLibraries();
        const auto isKnown = [&](const StoredMarker& marker) { return FindImplant(*libraries, marker) != nullptr; };
        // The question for another library folder comes when not one marker is known. If at least
        // one is, the unknown ones are reported tooth by tooth in the loop below.
        if (std::ranges::none_of(*stored, isKnown)) {
            if (xError::ShowError(tr("No compatible implant library was found. Do you want to manually select the "
                                     "implant library root folder?"),
                                  title, true, true) != 0)
                return;
            const QString root = AskForFolder("ImportImplantLibrary", QDir::homePath(), window());
            if (root.isEmpty()) return;
            // Replaces the usual libraries for this import; the entries found below point into it,
            // so it's held until the loop is done.
            libraries = std::make_shared<const xImplantsDatabase>(QStringList{root});
        }
        const auto place = FindPlace(folder, *scan, *stored);
        if (!Succeeded(place, title)) return;
        for (const StoredMarker& marker : *stored) {
            const xImplantLibraryEntry* const entry = FindImplant(*libraries, marker);
            if (!entry) {
                xError::ShowError(tr("Tooth %1: no library has the implant \"%2\".")
                                      .arg(ToothText(marker.tooth),
                                           marker.names.isEmpty() ? marker.geometry : marker.names.join(' ')),
                                  title);
                continue;
            }
            const auto implant = Load(*entry);
            if (!Succeeded(implant, title)) continue;
            // Read from right to left: the marker's place in the files' frame, then the move from
            // there to where the scan lies now.
            ToothPose pose = *place * marker.place;
            // The inverse stands on the right, so it acts in the implant's own frame, before the
            // marker's place does.
            if (const auto upright = entry->GetInitialAxisTransform())
                pose = pose * ToothPose::FromMatrix(upright->GetMatrix()->GetData()).Inverse();
            told.push_back({marker.tooth, *implant, pose, true});
        }
    }
    // Still empty when none of the markers had an implant that could be loaded; no change is made
    // then.
    if (told.empty()) return;
    const auto refused = std::make_shared<QStringList>();
    Change(title, TakeOver(told, refused));
    if (!refused->isEmpty()) xError::ShowError(refused->join('\n'), title);
}
