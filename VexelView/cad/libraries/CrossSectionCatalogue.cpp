/*
 * Feeds a dialog with the cross-sections of several libraries, so that the user can pick one or,
 * in the editing mode, design, import, copy, rename, remove and export them. Read loads the
 * databases and lays their cross-sections out as one flat list; an entry number from that list is
 * what the other methods turn back into a library and a name. Changes go straight into the user's
 * own library. The free functions at the end open the dialogs and hand over the result. No entry
 * number is valid before Read, and a new Read gives the numbers anew.
 */
#include "VexelView/cad/libraries/CrossSectionCatalogue.h"

#include <QDir>
#include <QFileDialog>
#include <QListWidget>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QVBoxLayout>

#include "VexelCAD/catalogues/ImportCrossSection.h"
#include "VexelCAD/catalogues/xCrossSectionsDatabase.h"
#include "VexelView/cad/libraries/KeepNamed.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "VexelView/cad/libraries/TEditCrossSectionWidget.h"
#include "foundation/archive/TZIPUtil.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"

namespace {

using Database = xCrossSectionsDatabase;

class CrossSectionCatalogue : public Catalogue {
public:
    // Without `edits` only looking and choosing remain: HasOwn is false and GetActions is empty.
    explicit CrossSectionCatalogue(bool edits) : m_edits(edits) {}

    Texts GetTexts() const override {
        return {.title = QObject::tr("Cross-Section Library"),
                .columns = {QObject::tr("Library"), QObject::tr("Cross-Section")},
                .empty = QObject::tr("Library is empty."),
                .add = {}};
    }
    // Fills the returned texts and m_entries in step, so that row n of the table is m_entries[n].
    Result<std::vector<QStringList>> Read(Job&) override {
        m_libraries.clear();
        m_entries.clear();
        // The user's library has to come first: IsOwn tests for index 0 and Own() takes the front.
        m_libraries.push_back({OwnName(), Database(Database::OwnFolder())});
        m_libraries.push_back({QObject::tr("Connectors"), Database(Database::ConnectorFolder())});
        // Each library below the cloud folder becomes a database of its own, listed under its own
        // name.
        for (const QString& name : Database(Database::CloudFolder()).GetLibraries())
            m_libraries.push_back({name, Database(Database::CloudFolder() + '/' + name)});
        std::vector<QStringList> texts;
        for (std::size_t i = 0; i < m_libraries.size(); ++i) {
            // By reference, since Get later asks the very database that is loaded here; a copy
            // would be loaded and thrown away.
            auto& [name, database] = m_libraries[i];
            // A library that fails to load only leaves a warning, and the loop goes on with what
            // its database holds and with the others.
            if (const Status loaded = database.LoadDatabase(); !loaded) qWarning("%s", loaded.error().text.c_str());
            for (const Database::Entry& entry : database.GetCrossSections()) {
                m_entries.emplace_back(i, entry.name);
                texts.push_back({name, entry.name});
            }
        }
        return texts;
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        const auto section = Get(entry);
        if (!section) return tl::unexpected(section.error());
        constexpr double Length = 12;
        return bars::MakePiece(section->GetOutline(), Length).map([](const xPolyDataPtr& piece) {
            // The axes are swapped in a circle, which is a turn and not a mirroring, so the faces
            // keep their outer side. What ran along z now runs along x: (1, 2, 12) becomes (12, 1,
            // 2).
            for (ml::vec3f& p : piece->Points()) p = {p.z, p.x, p.y};  // a bar lies
            piece->PointsModified();
            std::shared_ptr<xPolyData> shown(MakePolyData());
            // The shallow copy shares the arrays of the piece, so the points aren't copied and
            // outlive the piece.
            shown->ShallowCopy(piece.get());
            return std::vector<Body>{{shown, xColor(0.72f, 0.74f, 0.78f)}};
        });
    }
    QString GetDetails(std::size_t entry) const override {
        const auto section = Get(entry);
        // A section that can't be read and one without an outline end alike, with no details.
        const bars::Outline outline = section ? section->GetOutline() : bars::Outline();
        if (outline.empty()) return {};
        // Both corners of the box start at the first point, which is why an empty outline has to
        // be sorted out before. An outline that reaches from (-2, 0) to (2, 3) is shown as "4.0 x
        // 3.0 mm", followed by its area.
        auto low = outline.front(), high = low;
        for (const auto& p : outline)
            for (const int axis : {0, 1})
                low[axis] = std::min(low[axis], p[axis]), high[axis] = std::max(high[axis], p[axis]);
        return QObject::tr("%1 x %2 mm, %3 mm²")
            .arg(high[0] - low[0], 0, 'f', 1)
            .arg(high[1] - low[1], 0, 'f', 1)
            .arg(bars::SignedArea(outline), 0, 'f', 1);
    }
    QImage GetThumbnail(std::size_t entry) override {
        const auto section = Get(entry);
        return section ? section->GetScreenshot(90, 90, QColor(0x11, 0x16, 0x20)) : QImage();
    }

    bool HasOwn() const override { return m_edits; }
    bool IsOwn(std::size_t entry) const override { return m_entries[entry].first == 0; }
    // The name is looked up in the user's own library, whichever library the entry is from. So
    // this, like Remove, may only be called where IsOwn holds; otherwise a section of the same
    // name there would be hit.
    Status Rename(std::size_t entry, const QString& name) override {
        return Own().RenameCrossSection(m_entries[entry].second, name);
    }
    Status Remove(std::size_t entry) override { return Own().RemoveCrossSection(m_entries[entry].second); }

    std::vector<Action> GetActions() override {
        if (!m_edits) return {};
        return {{.name = "btnDesignNew",
                 .text = QObject::tr("Design New"),
                 .act =
                     [this](QWidget* parent) {
                         // The editor starts from a default section. Nothing is stored until Keep
                         // has a name for the result, so giving up in the editor leaves the
                         // library as it was.
                         const auto made = Edit({}, parent);
                         return made ? Keep(QObject::tr("Section"), *made, parent) : std::nullopt;
                     }},
                {.name = "btnImportFromFile",
                 .text = QObject::tr("Import From File"),
                 .act =
                     [this](QWidget* parent) {
                         const auto read = AskForCrossSection(parent);
                         return read ? Keep(read->first, read->second, parent) : std::nullopt;
                     }},
                {.name = "btnEdit",
                 .text = QObject::tr("Edit"),
                 .act = {},
                 .actOnOne = [this](std::size_t entry, QWidget* parent) { return Change(entry, parent); },
                 .onlyOwn = true},
                {.name = "btnDuplicate",
                 .text = QObject::tr("Duplicate"),
                 .act = {},
                 .actOnOne = [this](std::size_t entry, QWidget* parent) -> std::optional<QStringList> {
                     // Not limited to the user's own entries: the copy of a connector or of a
                     // cloud section lands in the user's library.
                     const auto section = Get(entry);
                     if (!Succeeded(section, QObject::tr("Error"), parent)) return {};
                     return Keep(m_entries[entry].second, *section, parent);
                 }},
                {.name = "btnLibraryExport",
                 .text = QObject::tr("Export Library"),
                 .act = [this](QWidget* parent) -> std::optional<QStringList> {
                     // Returns no path, as an export neither adds nor changes an entry.
                     Export(parent);
                     return {};
                 }}};
    }

    Result<xParametricCrossSection> Get(std::size_t entry) const {
        const auto& [library, name] = m_entries[entry];
        return m_libraries[library].second.GetCrossSection(name);
    }

private:
    // Stands in the first column in Read and at the head of the paths that Keep and Change return.
    // Both must use the same text, or a path would match no row.
    static QString OwnName() { return QObject::tr("Custom"); }
    // Needs a Read before, as there is no front in an empty list.
    Database& Own() { return m_libraries.front().second; }

    static std::optional<xParametricCrossSection> Edit(const xParametricCrossSection& section, QWidget* parent) {
        TEditCrossSectionWidget editor(section, parent);
        return editor.exec() == QDialog::Accepted ? std::optional(editor.GetSection()) : std::nullopt;
    }
    std::optional<QStringList> Keep(const QString& name, const xParametricCrossSection& section, QWidget* parent) {
        // The name that is kept may differ from the one passed in, so the returned path is built
        // from the result.
        const QString kept =
            KeepNamed(name, parent, [&](const QString& wanted) { return Own().AddCrossSection(wanted, section); });
        return kept.isEmpty() ? std::nullopt : std::optional(QStringList{OwnName(), kept});
    }
    std::optional<QStringList> Change(std::size_t entry, QWidget* parent) {
        const auto section = Get(entry);
        if (!Succeeded(section, QObject::tr("Error"), parent)) return {};
        const auto changed = Edit(*section, parent);
        const QString name = m_entries[entry].second;
        // A cancelled editor ends here without a message, before the library is touched. Otherwise
        // the section is replaced under its old name.
        if (!changed || !Succeeded(Own().ReplaceCrossSection(name, *changed), QObject::tr("Error"), parent)) return {};
        return QStringList{OwnName(), name};
    }
    void Export(QWidget* parent);

    bool m_edits;
    std::vector<std::pair<QString, Database>> m_libraries;  ///< first the user's own
    // Index into m_libraries and the name in that library.
    std::vector<std::pair<std::size_t, QString>> m_entries;
};

/// All are ticked at first. Nothing when cancelled.
std::optional<QStringList> ChooseSome(const QStringList& names, const QString& title, QWidget* parent) {
    QDialog dialog(parent);
    dialog.setObjectName("ChooseCrossSections");
    dialog.setWindowTitle(title);
    auto* const column = new QVBoxLayout(&dialog);
    auto* const list = Named(new QListWidget, "lstCrossSections");
    column->addWidget(list);
    column->addLayout(AnswerButtons(dialog));
    // The list isn't sorted, so row i belongs to names[i], on which the loop below relies.
    for (const QString& name : names) (new QListWidgetItem(name, list))->setCheckState(Qt::Checked);
    // Nothing means cancelled, while an empty list means that no tick was left; Export is silent
    // on the first and shows an error on the second.
    if (dialog.exec() != QDialog::Accepted) return {};
    QStringList chosen;
    for (int i = 0; i < list->count(); ++i)
        if (list->item(i)->checkState() == Qt::Checked) chosen << names[i];
    return chosen;
}

void CrossSectionCatalogue::Export(QWidget* parent) {
    const QString title = QObject::tr("Cross-Section Library Export"), group = "CrossSectionLibraryExport";
    QStringList names;
    for (const Database::Entry& entry : Own().GetCrossSections()) names << entry.name;
    if (names.isEmpty())
        return (void)xError::ShowError(QObject::tr("Library is empty."), QObject::tr("Error"), false, parent);
    const auto chosen = ChooseSome(names, title, parent);
    if (!chosen) return;
    if (chosen->isEmpty())
        return (void)xError::ShowError(QObject::tr("Select at least one cross-section first!"), QObject::tr("Error"),
                                       false, parent);
    const QString folder =
        ReadStringSetting(group, "Path", QStandardPaths::writableLocation(QStandardPaths::DesktopLocation));
    const QString archive =
        QFileDialog::getSaveFileName(parent, title, folder + '/' + QObject::tr("CrossSectionLibrary"),
                                     QObject::tr("Cross-Section Library") + " (*.zip)");
    if (archive.isEmpty()) return;
    WriteStringSetting(group, "Path", QFileInfo(archive).absolutePath());
    // Deletes its folder when it goes out of scope, so it has to live until the archive is packed.
    const QTemporaryDir prepared;
    // The folder to be packed is named after the archive without its last ending: "Bars.v2.zip"
    // gives "Bars.v2".
    const QString library = prepared.filePath(QFileInfo(archive).completeBaseName());
    Database copy(library);
    Status done;
    for (const QString& name : *chosen) {
        const auto section = Own().GetCrossSection(name);
        // Once `done` holds an error it is left alone, so the first failure is the one that is
        // shown, and the return below keeps a partial copy from being packed.
        if (done) done = section ? copy.AddCrossSection(name, *section) : tl::unexpected(section.error());
    }
    if (!Succeeded(done, QObject::tr("Error"), parent)) return;
    if (TZIPUtil::compress({library}, archive, true) != 0)
        xError::ShowError(QObject::tr("Failed to ZIP export!"), QObject::tr("Error"), false, parent);
}

}  // namespace

// `forAll` is only ever set to true and never reset, so the caller has to start with false. A
// section that can't be read after the choice gives nothing, just as cancelling does.
std::optional<xParametricCrossSection> ChooseCrossSection(QWidget* parent, bool* forAll) {
    CrossSectionCatalogue catalogue(false);
    TCatalogueWidget dialog(catalogue, parent);
    if (forAll) dialog.AddAnswer("btnOkAll", QObject::tr("Apply To All"), [forAll] { *forAll = true; });
    const auto chosen = dialog.Choose();
    if (!chosen) return {};
    const auto section = catalogue.Get(*chosen);
    return section ? std::optional(*section) : std::nullopt;
}

void ShowCrossSectionLibrary(QWidget* parent) {
    CrossSectionCatalogue catalogue(true);
    // The choice is dropped, since the actions have already stored each change.
    TCatalogueWidget(catalogue, parent).Choose();
}

std::optional<std::pair<QString, xParametricCrossSection>> AskForCrossSection(QWidget* parent) {
    const QString file = QFileDialog::getOpenFileName(parent, QObject::tr("Import Cross-section"),
                                                      ReadStringSetting("ImportCrossSection", "LastUsed", ""),
                                                      QObject::tr("2D CAD (*.igs *.iges *.stp *.step *.txt)"));
    if (file.isEmpty()) return {};
    // Done before the import, so the folder is remembered even when the file turns out to be
    // unusable.
    WriteStringSetting("ImportCrossSection", "LastUsed", QFileInfo(file).absolutePath());
    const auto section = ImportCrossSection(file);
    if (section) return std::pair(QFileInfo(file).completeBaseName(), *section);
    xError::ShowError(QObject::tr("Invalid cross-section!") + '\n' + QString::fromStdString(section.error().text),
                      QObject::tr("Error"), false, parent);
    return {};
}
