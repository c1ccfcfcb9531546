/*
 * Shows the viewer's current choice and runs the dialogs that import, download and delete
 * libraries. ShowChoice() asks choice() once and fills the Apply button, the part cards and the
 * labels from that one answer, with ShowPart() fetching the meshes. The dialogs change the library
 * through m_manager and don't touch the lists or cards themselves. Imports and online searches go
 * through RunWithProgress(), which hands the manager a Job.
 */
#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QMenu>
#include <QTimer>

#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TPButton.h"
#include "foundation/widgets/assetlist/Downloads.h"
#include "foundation/widgets/xError.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/LibraryList.h"
#include "stllib/chooser/PartCard.h"
#include "stllib/chooser/TSTLLibraryBaseViewer.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"
#include "stllib/manager/STLLibraryReadInterface.h"
#include "stllib/store/STLLibraryStore.h"

using namespace stllib;

// Redraws nothing itself, it just starts m_showSoon. A listener to choiceChanged() should
// therefore ask choice() and not read the labels or cards, which may still show the choice before.
void TSTLLibraryBaseViewer::Changed() {
    m_showSoon->start();
    emit choiceChanged();
}

namespace {

// The parts "A", "B", "C" with the code "7" give "A > B > C (7)"; without a code the brackets are
// left out. Both values go into one arg() call, so a "%2" inside a name is not taken for a
// placeholder.
QString Described(const QStringList& path, const QString& sellingCode) {
    const QString text = path.join(QStringLiteral(" > "));
    return sellingCode.isEmpty() ? text : QStringLiteral("%1 (%2)").arg(text, sellingCode);
}

}  // namespace

// Waits for the part's file on the calling thread. A file that can't be had or read is no error
// here: the mesh stays null, and the card still gets the name and colour.
template <class Part>
void TSTLLibraryBaseViewer::ShowPart(PartCard& card, const std::optional<Part>& part) {
    if (!part) {
        card.Clear(tr("None chosen"));
        return;
    }
    PartCard::Mesh mesh;
    const auto file = m_manager->getSTLFile(part->uuid)->run();
    if (file.success) {
        const auto bytes = (*file.value)->getFileContents();
        auto triangles =
            readStl(QByteArray(reinterpret_cast<const char*>(bytes.data()), static_cast<int>(bytes.size())));
        if (triangles) mesh = std::make_shared<const std::vector<StlTriangle>>(std::move(*triangles));
    }
    // A colour of 0 means that none is set, and the part is shown in grey.
    card.Show(part->name, part->color == 0 ? QColor(0xb9, 0xbe, 0xc6) : QColor(QRgb(part->color)), mesh);
}

void TSTLLibraryBaseViewer::ShowChoice() {
    const auto chosen = choice();
    m_ui->btnApply->setEnabled(chosen.has_value());
    // Lets the lines below read the parts of a choice without asking each time whether there is
    // one. `shown` refers to `chosen` or `none`, so both must live to the end of the method.
    const ImplantChoice none, &shown = chosen ? *chosen : none;
    std::optional<STLAbutment> abutment;
    if (shown.abutment) abutment = shown.abutment->abutment;
    // The implant isn't optional inside a choice, so it is wrapped here; otherwise the card would
    // show a default implant when nothing is chosen.
    ShowPart(*m_ui->card_implant, chosen ? std::optional(shown.implant.implant) : std::nullopt);
    ShowPart(*m_ui->card_abutment, abutment);
    ShowPart(*m_ui->card_scan_abutment, shown.scanAbutment);
    ShowPart(*m_ui->card_secondary, shown.secondaryAbutment);
    ShowPart(*m_ui->card_secondary_scan, shown.secondaryScanAbutment);
    ShowPart(*m_ui->card_analog, shown.analog);
    ShowPart(*m_ui->card_sleeve, shown.sleeve);

    const STLImplant& implant = shown.implant.implant;
    m_ui->label_implant_selection->setText(
        chosen
            ? Described({shown.implant.manufacturer.name, shown.implant.model.name, implant.name}, implant.sellingCode)
            : tr("Nothing found"));
    m_ui->label_abutment_selection->setText(
        abutment ? Described({shown.abutment->manufacturer.name, shown.abutment->model.name, abutment->name},
                             abutment->sellingCode)
                 : QString());
    m_ui->label_sleeve_selection->setText(
        shown.sleeve ? Described({shown.sleeve->manufacturerName, shown.sleeve->name}, shown.sleeve->sellingCode)
                     : QString());
    for (QLabel* label : {m_ui->label_implant_selection, m_ui->label_abutment_selection, m_ui->label_sleeve_selection})
        label->setToolTip(label->text());
}

// Stays silent when the user closes the file dialog or cancels the import, since a cancelled
// import leaves `error` empty.
void TSTLLibraryBaseViewer::AskForImport() {
    const QString last = ReadStringSetting("STLLibraryLastSelected", "LastFolderImported", {});
    const QString path = QFileDialog::getOpenFileName(this, tr("Select file"), last,
                                                      tr("Libraries") + QStringLiteral(" (*.zip *.json)"));
    QString error;
    if (!path.isEmpty() && !importLocalLibraryFromPath(path, &error) && !error.isEmpty())
        xError::ShowError(error, tr("Error"), false, this);
}

// Returns false with `error` filled on a failure, and false with `error` untouched when cancelled.
// An import that left out some items still counts as done: they are listed in a message, and the
// result is true. `error` may be null.
bool TSTLLibraryBaseViewer::importLocalLibraryFromPath(const QString& path, QString* error) {
    constexpr int kMostNamed = 12;
    // Stored before the import, so the next file dialog starts from this path even if the import
    // fails. It is the path of the file, not just of its folder.
    WriteStringSetting("STLLibraryLastSelected", "LastFolderImported", path);
    const auto report = RunWithProgress(tr("Importing local library..."),
                                        [&](Job& job) { return m_manager->importCatalogue(path, job); });
    if (!report) {
        if (error && report.error().kind != Failure::Kind::Cancelled)
            *error = QString::fromStdString(report.error().text);
        return false;
    }
    if (!report->problems.isEmpty()) {
        QStringList named = report->problems.mid(0, kMostNamed);
        // Of 15 problems the first 12 are named, followed by "and 3 more".
        if (report->problems.size() > kMostNamed)
            named.append(tr("and %n more", "", report->problems.size() - kMostNamed));
        xError::ShowError(
            tr("%n item(s) imported. These were left out:", "", report->items) + "\n\n" + named.join('\n'),
            tr("Import local library"), false, this, false, true);
    }
    return true;
}

// The names are looked up first, and the download window opens only if that succeeded. The window
// gets a callback that fetches one library by its name under the Job it is given.
void TSTLLibraryBaseViewer::AskWhatToFetch() {
    const QString title = tr("Manage Downloads");
    const auto names = RunWithProgress(title, [this](Job& job) { return m_manager->findOnline(job); });
    if (!Succeeded(names, title, this)) return;
    ShowDownloads({title, *names, [this](const QString& name, Job& job) { return m_manager->fetchOnline(name, job); }},
                  this);
}

void TSTLLibraryBaseViewer::AskToDelete(const QPoint& at) {
    // `at` is a position in the list's viewport, which is also why the menu's place is mapped from
    // the viewport and not from the list.
    const QListWidgetItem* item = m_ui->listwidget_manufacturer->itemAt(at);
    if (!item) return;
    // Copied before the menu and the question open: both run an event loop, in which the list
    // could be filled anew and the item deleted.
    const QString name = item->text();
    QMenu menu(this);
    menu.addAction(tr("Delete Library"));
    if (!menu.exec(m_ui->listwidget_manufacturer->viewport()->mapToGlobal(at))) return;
    // Only an answer of 0 goes on to the deletion.
    if (xError::ShowError(tr("Delete library \"%1\"?").arg(name), tr("Delete Library"), true, this, true) != 0) return;
    if (!m_manager->deleteLibrary(name))
        xError::ShowError(tr("The library can't be deleted."), tr("Delete Library"), false, this);
}
