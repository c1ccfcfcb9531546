/*
 * Reads coded healing abutments in a jaw's scan and registers the implants they tell of.
 * DecodeMarkers gathers the marked teeth, has ReadMarkers read those whose reading isn't in
 * readMarkers yet, lets the user choose among the implants that were read, and registers the
 * choices in one change. The readings stay in readMarkers, where ShowSuggestions and the
 * suggestion handlers look them up for the active tooth, so a tooth has to be read before anything
 * can be suggested for it. The rest replaces coded implants, holds back workflows that can't go on
 * with them, and exports what was decoded.
 */
#include <QDir>
#include <QFileDialog>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/io/FileNames.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "VexelView/cad/libraries/ImplantCatalogue.h"
#include "VexelView/cad/scanbodies/ScanAround.h"
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"
#include "VexelView/cad/scanbodies/TTessalyDecodingPreviewWidget.h"
#include "VexelView/cad/scanbodies/TessalyMarkers.h"
#include "VexelView/cad/scanbodies/xMarkerRegistrationWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

// What the panel does where healing abutments tell of the implants.

namespace {

constexpr float SearchHeight = 0.5f;  ///< most of them is under the gum
const QChar Registered(0xae);

/// By their teeth, so that nothing is searched twice.
OfStudy<std::map<int, ReadMarker>> readMarkers;

QString NameOf(const xImplantLibraryEntry& implant) {
    return implant.systemName + ", " + implant.GetDisplayInformation();
}

// The point and the fit are copied into the act, because the entry behind `read` may be erased
// from readMarkers before the act runs.
Act<Design> Take(int tooth, const ScanBodies::ImplantPtr& implant, const ReadMarker& read) {
    return [=, point = read.point, fit = read.fit](Design& design, Job& job) {
        design.implants[tooth].point = point;
        return ScanBodies::Place(tooth, implant, fit, SearchHeight)(design, job);
    };
}

// Null for a tooth that wasn't read or was refused. The pointer is good only until the entry is
// erased, so it is looked up anew at each use and not kept.
const ReadMarker* ReadAt(int tooth) {
    const auto read = readMarkers->find(tooth);
    return read == readMarkers->end() ? nullptr : &read->second;
}

}  // namespace

// A fresh click wins over the point stored in the design. A tooth with neither gets no entry, so
// nothing is searched there.
std::map<int, ml::vec3d> ScanBodiesPanel::MarkedTeeth(const Design& design) const {
    std::map<int, ml::vec3d> marked;
    for (const int tooth : Teeth(design)) {
        const auto clicked = m_points.find(tooth);
        const auto known = design.implants.find(tooth);
        if (clicked != m_points.end())
            marked[tooth] = clicked->second;
        else if (known != design.implants.end() && known->second.point)
            marked[tooth] = *known->second.point;
        // Other teeth that are registered already are left alone. The active one stays in even if
        // registered, so that it can be decoded again.
        if (tooth != m_tooth && design.implants.Registered(tooth)) marked.erase(tooth);
    }
    return marked;
}

/// Reads the healing abutments that weren't read yet, and tells which ones it refuses.
bool ScanBodiesPanel::ReadMarkers(const std::map<int, ml::vec3d>& marked, xPolyData& scan) {
    // Loaded once and then kept in m_markers. A failed load leaves it empty, so the next call
    // tries again.
    if (!m_markers) {
        const auto loaded = RunWithProgress(tr("Load Tessaly%1 Library").arg(Registered), [this](Job& job) {
            return TessalyMarkers::Load(HybridTeeth::KeepsCoded(m_workflow), job);
        });
        if (!Succeeded(loaded, tr("Error"))) return false;
        m_markers = *loaded;
    }
    QStringList refused;
    const Status searched = RunWithProgress(tr("Register Tessaly%1 Library").arg(Registered), [&](Job& job) -> Status {
        for (const auto& [tooth, point] : marked) {
            // The same point would give the same reading. Once the point has moved, the old
            // reading goes first: if the new one is refused, no outdated implant is left for the
            // tooth.
            if (const ReadMarker* const known = ReadAt(tooth); known && known->point == point) continue;
            readMarkers->erase(tooth);
            auto read = m_markers->Read(scan, point, job);
            // Asked before the result is looked at, so that a cancelled search isn't listed as a
            // refused abutment. Teeth read before the cancel keep their readings.
            if (job.IsCancelled()) return Cancelled();
            if (read)
                readMarkers->emplace(tooth, std::move(*read));
            else
                refused << tr("Tooth %1: %2").arg(ToothText(tooth), tr(read.error().text.c_str()));
        }
        return {};
    });
    if (!Succeeded(searched, tr("Error"))) return false;
    // Refusals are told but don't fail the call: the teeth that could be read still go on to the
    // choice. Only a failed load or search returns false.
    if (!refused.isEmpty())
        xError::ShowError(tr("No appropriate tessaly implant has been found!\nAdjust registration point.") + "\n\n" +
                              refused.join('\n'),
                          tr("Error"));
    return true;
}

void ScanBodiesPanel::DecodeMarkers() {
    if (Tool()) Tool()->EndFit();
    // Done only when coming from ordinary scan bodies; decoding again keeps the selection.
    if (!IsCoded()) Select(nullptr);
    m_params.SetTessalyDecodingState(*isCoded = true);
    Follow();
    const auto design = TakeJaw(Jaw());
    const MeshPtr scan = design->Shared(Roles::Model);
    const auto marked = MarkedTeeth(*design);
    // Marks on other teeth aren't enough: the active tooth needs a point of its own, from a click
    // or from the design.
    if (!marked.count(m_tooth))
        return void(xError::ShowError(tr("Registration point has not been placed!\nPlace a registration point first."),
                                      tr("Error")));
    if (!scan || !ReadMarkers(marked, *scan)) return;

    std::vector<int> teeth;
    std::vector<ImplantPlace> places;
    QStringList told;
    std::size_t begin = 0;
    for (const auto& [tooth, point] : marked) {
        const ReadMarker* const read = ReadAt(tooth);
        // Refused teeth drop out here, so `teeth` and `places` stay parallel, and `begin` counts
        // only the teeth that were kept. If the active tooth was refused, the choice begins at the
        // first one.
        if (!read) continue;
        if (tooth == m_tooth) begin = teeth.size();
        teeth.push_back(tooth);
        places.push_back({.tooth = tooth,
                          .first = read->implants.front(),
                          .scan = ScanAround(*scan, read->fit.pose),
                          .pose = read->fit.pose,
                          .point = point});
        told << tr("Tooth %1: %2. It lies %3 mm beside the scan on average.")
                    .arg(ToothText(tooth), NameOf(*read->implants.front()))
                    .arg(read->fit.distance, 0, 'f', 3);
    }
    if (teeth.empty()) return;
    // One filter serves the whole window: an implant is offered if the reading of at least one
    // tooth has it. With A read at tooth 14 and B at tooth 16, both are offered for both teeth,
    // which is why each choice is checked against its own tooth below.
    const auto suits = [&](const xImplantLibraryEntry& implant) {
        return std::ranges::any_of(teeth, [&](int tooth) {
            return std::ranges::any_of(ReadAt(tooth)->implants, [&](const auto& one) { return *one == implant; });
        });
    };
    const auto chosen = ChooseImplants(places, begin, scan, told.join('\n'), suits, window(), m_markers->Libraries());
    std::vector<Act<Design>> acts;
    QStringList others;
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        // Nothing was chosen for this tooth, so it stays as it is.
        if (!chosen[i]) continue;
        const ReadMarker& read = *ReadAt(teeth[i]);
        // Compared by value, as the window hands back entries of its own. The implant taken is the
        // one from the reading. In the example above, B chosen for tooth 14 isn't found and ends
        // up in `others`.
        const auto implant = std::ranges::find_if(read.implants, [&](const auto& one) { return *one == *chosen[i]; });
        if (implant != read.implants.end())
            acts.push_back(Take(teeth[i], *implant, read));
        else
            others << ToothText(teeth[i]);
    }
    if (!others.isEmpty())
        xError::ShowError(tr("Another healing abutment stands there: %1").arg(others.join(", ")), tr("Error"));
    if (acts.empty()) return;
    // All teeth go into a single change, which ends with the first act that fails.
    const bool isDone = Change(tr("Tessaly%1 Decoding").arg(Registered), [acts](Design& jaw, Job& job) -> Status {
        for (const auto& act : acts)
            if (Status done = act(jaw, job); !done) return done;
        return {};
    });
    if (isDone) ChooseNext();
}

/// Of the active tooth, once its healing abutment was read.
void ScanBodiesPanel::ShowSuggestions(const xMarkerRegistration* found) {
    // A reading counts only while the registered implant is a coded one; after a replacement by an
    // ordinary implant there is nothing to suggest. The controls need at least two implants to
    // choose from.
    const ReadMarker* const read = found && found->implant->IsCoded() ? ReadAt(m_tooth) : nullptr;
    m_suggestionControls->setVisible(read && read->implants.size() > 1);
    if (read) m_suggestions.Show(read->implants, *found->implant);
}

void ScanBodiesPanel::BindSuggestions() {
    m_suggestions.OnSuggestionSelected = [this](const ScanBodies::ImplantPtr& implant) {
        dispatch([this, implant] {
            // Looked up when the dispatched work runs, not when the suggestion is clicked, so a
            // reading erased in between is simply not found.
            if (const ReadMarker* const read = ReadAt(m_tooth))
                Change(tr("Tessaly%1 Suggestion").arg(Registered), Take(m_tooth, implant, *read));
        });
    };
    m_suggestions.OnSuggestionAccepted = [this] {
        dispatch([this] {
            // Without its reading, ShowSuggestions has nothing more to offer for this tooth.
            // Decoding it later reads the abutment again.
            readMarkers->erase(m_tooth);
            Follow();
            ChooseNext();
        });
    };
}

// Insists on a registered coded implant at the active tooth, then leaves the work to ReplaceMarker
// for that tooth alone.
void ScanBodiesPanel::ReplaceTessaly() {
    const auto design = TakeJaw(Jaw());
    const xMarkerRegistration* const known = design->implants.Registered(m_tooth);
    if (!known) return void(xError::ShowError(tr("Marker has to be registered first."), tr("Error")));
    if (!known->implant->IsCoded())
        return void(xError::ShowError(tr("Tessaly%1 marker has to be registered first.").arg(Registered), tr("Error")));
    ReplaceMarker(false);
}

bool ScanBodiesPanel::MayGoOn() {
    const QString workflow = m_workflow.GetElementName();
    // These workflows may keep coded implants. In others, the first registered one found in either
    // jaw holds the user back.
    if (workflow == "DravikAbutmentReconstruction" || workflow == "TessalyEvolutionReconstruction" ||
        HybridTeeth::KeepsCoded(m_workflow))
        return true;
    for (const auto& design : m_workflow.Take())
        for (const auto& [tooth, known] : design->implants)
            if (known.IsRegistered() && known.implant->IsCoded()) {
                xError::ShowError(tr("Tessalyd%1 marker(s) is(are) used. Replace or remove tessalyd marker(s) prior to "
                                     "proceed.")
                                      .arg(Registered),
                                  tr("Error"));
                return false;
            }
    return true;
}

void ScanBodiesPanel::ExportConversion() {
    TTessalyDecodingPreviewWidget::Run(m_workflow, false, window());
}

void ScanBodiesPanel::ExportScrewDetection() {
    const QString title = tr("Export Tessaly%1 Screw Detection").arg(Registered), group = "TessalyDecodingExport";
    const QString folder = QFileDialog::getExistingDirectory(window(), tr("Select Export Folder"),
                                                             ReadStringSetting(group, "Path", QDir::homePath()));
    if (folder.isEmpty()) return;
    WriteStringSetting(group, "Path", folder);
    QStringList files;
    std::vector<std::shared_ptr<xPolyData>> meshes;
    for (const auto& jaw : m_workflow.Take())
        for (const auto& [tooth, known] : jaw->implants) {
            // Only teeth with a coded implant registered, in a jaw that has a model, get a file.
            // `files` and `meshes` grow together, since they are written by the same index.
            if (!known.IsRegistered() || !known.implant->IsCoded() || !jaw->Mesh(Roles::Model)) continue;
            // For a system X, tooth 14 and a workflow named Y this gives X___Marker___14___Y,
            // before the name is validated and ".stl" is added.
            QString name =
                QStringList{known.implant->systemName, "Marker", QString::number(tooth), m_workflow.GetName()}.join(
                    "___");
            xFileUtils::ValidateFileName(name);
            files << QDir(folder).filePath(name + ".stl");
            meshes.push_back(ScanAround(*jaw->Mesh(Roles::Model), *known.transform));
        }
    // Asked once for the whole list and before anything is written, so declining leaves the folder
    // untouched.
    if (!ExportObjects::MayReplace(files, window())) return;
    const Status done = RunWithProgress(title, [&](Job&) -> Status {
        // Stops at the first file that can't be written; those before it remain.
        for (std::size_t i = 0; i < meshes.size(); ++i)
            if (Status one = xFileUtils::STLWrite(files[static_cast<int>(i)], meshes[i].get()); !one) return one;
        return {};
    });
    (void)Succeeded(done, title);
}
