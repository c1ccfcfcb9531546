/*
 * Shows the teeth libraries in a chooser with three columns, and makes new ones from mesh files or
 * from the open project. ShowTeethLibraries turns a GUID into the texts of its row, runs the
 * dialog and turns the chosen row back into a GUID. Both ways of adding collect named bodies and
 * meet in Keep, where the user assigns tooth numbers and MakeLibrary builds the result. Rows are
 * indices into the database that Read loads, so Read has to come before whatever takes an entry.
 */
#include "VexelView/cad/libraries/TeethCatalogue.h"

#include <QFileDialog>
#include <QRegularExpression>
#include <QUuid>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelView/cad/libraries/AssetCatalogue.h"
#include "VexelView/cad/libraries/TAddTeethLibraryWidget.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "VexelView/items/ToothNames.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"

namespace {

/// The first words of a name tell its type and subtype.
QStringList TextsOf(const xTeethLibrary& library) {
    // A copy, because replace works in place and the third column shows the name unchanged.
    QString name = library.name;
    const QStringList words = name.replace('-', ' ').replace('_', ' ').split(' ', Qt::SkipEmptyParts);
    const auto word = [&](int place) {
        // The second word counts as a subtype only if another word follows it: "abc front set"
        // gives "Front", while "abc set" gives "-". The first word is missing only when the name
        // has no words at all.
        if (place >= words.size() - (place > 0)) return QString("-");
        const QString text = words[place].toLower();
        // A first word of up to three letters is taken for an abbreviation: "abc" becomes "ABC",
        // but "abcd" becomes "Abcd". In second place "abc" becomes "Abc".
        return text.size() < 4 && place == 0 ? text.toUpper() : text.left(1).toUpper() + text.mid(1);
    };
    return {word(0), word(1), library.name};
}

// Sorts the teeth into one design per jaw and lets the setup workflow make a library of them. The
// jaw constants index the two designs directly, so they have to be 0 and 1.
Result<SetupWorkflow::OwnLibrary> MakeLibrary(const TAddTeethLibraryWidget::Teeth& teeth, Job& job) {
    std::vector<int> numbers;
    std::vector<SetupDesign> designs(2);
    for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
        designs[jaw].jaw = jaw;
        // Up points from the jaw towards the opposite one: along -z for the maxilla, along +z for
        // the mandible.
        designs[jaw].up = {0, 0, jaw == xDocument::Maxilla ? -1. : 1.};
    }
    for (const auto& [number, body] : teeth) {
        designs[teeth::IsUpper(number) ? xDocument::Maxilla : xDocument::Mandible]
            .meshes[{SetupWorkflow::Body, number}] = body;
        numbers.push_back(number);
    }
    // Needs the numbers alone, so teeth that fill neither side are turned down before the library
    // is built.
    if (!SetupWorkflow::FindFullerSide(numbers))
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Left or right arch teeth have to be assigned.").toStdString());
    return SetupWorkflow::MakeTeethLibrary(designs, job);
}

class TeethCatalogue : public Catalogue {
public:
    Texts GetTexts() const override {
        return {.title = QObject::tr("Teeth Library"),
                .columns = {QObject::tr("Type"), QObject::tr("Subtype"), QObject::tr("Library")},
                .empty = QObject::tr("Library is empty.") + '\n' + QObject::tr("Please import a teeth library first."),
                .add = QObject::tr("Add New Library")};
    }
    // Replaces the database as a whole, so indices and references taken from the former one no
    // longer hold. The rows keep the order of GetTeethLibraries, on which At relies.
    Result<std::vector<QStringList>> Read(Job&) override {
        m_database.emplace(xTeethDatabase::Folders());
        std::vector<QStringList> entries;
        for (const xTeethLibrary& library : m_database->GetTeethLibraries()) entries.push_back(TextsOf(library));
        return entries;
    }
    // Gives a crown for each tooth and a neck where there is one, both moved by the pose that the
    // library stores for the tooth. One tooth that can't be found fails the whole entry, so no
    // partial arch is returned.
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        std::vector<Body> bodies;
        for (const auto& [number, pose, shape] : At(entry).teeth) {
            const auto tooth = xTeethDatabase::FindTooth(At(entry).guid, number);
            if (!tooth) return tl::unexpected(tooth.error());
            const QString jaw = teeth::IsUpper(number) ? QObject::tr("Maxilla") : QObject::tr("Mandible");
            bodies.push_back({std::shared_ptr<xPolyData>(teeth::PlacedTooth((*tooth)->crown.get(), pose)),
                              xColor::Palette(TCADObjectType::Crown), jaw});
            if (const auto& neck = (*tooth)->neck)
                bodies.push_back(
                    {std::shared_ptr<xPolyData>(teeth::PlacedTooth(neck.get(), pose)), xColor(1, 0, 0), jaw});
        }
        return bodies;
    }

    QString GetGuid(std::size_t entry) const { return At(entry).guid; }
    QString GetDetails(std::size_t entry) const override {
        return At(entry).prefabricated ? QObject::tr("prefabricated") : QString();
    }

    std::optional<QStringList> Add(QWidget* parent) override {
        const char* const group = "ImportScans";
        const QString title = GetTexts().add;
        const QStringList files =
            QFileDialog::getOpenFileNames(parent, title, ReadStringSetting(group, "Path", QDir::homePath()),
                                          xFileUtils::MeshFileFilter(QObject::tr("3D Files")));
        if (files.isEmpty()) return {};
        // Remembered before reading, so the next dialog opens in this folder even if a file turns
        // out to be unreadable.
        WriteStringSetting(group, "Path", QFileInfo(files.first()).absolutePath());
        using Bodies = std::vector<TAddTeethLibraryWidget::Body>;
        auto bodies = RunWithProgress(title, [&](Job& job) -> Result<Bodies> {
            Bodies read;
            for (const QString& file : files) {
                // Cancelling takes effect between files; one that has been begun is read to its
                // end.
                if (job.IsCancelled()) return Cancelled();
                // Counts finished files: with four files, the third starts at 0.5.
                job.Report(double(read.size()) / files.size());
                auto mesh = xFileUtils::ReadMeshFile(file);
                if (!mesh) return tl::unexpected(mesh.error());
                read.push_back({QFileInfo(file).completeBaseName(), MeshPtr(std::move(mesh->mesh))});
            }
            return read;
        });
        // Keep is reached only when every file was read; one failure drops those read before it.
        return Succeeded(bodies, QObject::tr("Error"), parent) ? Keep(std::move(*bodies), parent) : std::nullopt;
    }
    /// Of its teeth: imported ones, those of a setup, and those that were separated from scans.
    std::optional<QStringList> AddFromProject(QWidget* parent) {
        constexpr TCADObjectType Kinds[]{TCADObjectType{102}, TCADObjectType{95}, TCADObjectType::Crown};
        std::vector<TAddTeethLibraryWidget::Body> bodies;
        for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) {
            const auto* const label = dynamic_cast<const xMeshLabel*>(object.get());
            // The listed kinds count whatever their names are. A generic body counts only if its
            // name holds a valid tooth number, which leaves out other generic meshes of the
            // project.
            const bool isTooth =
                label && (std::ranges::count(Kinds, label->GetType()) ||
                          (label->GetType() == TCADObjectType::Generic && FindToothIn(label->GetDisplayText())));
            if (isTooth) bodies.push_back({label->GetDisplayText(), PatientMesh(*label)});
        }
        if (!bodies.empty()) return Keep(std::move(bodies), parent);
        xError::ShowError(QObject::tr("Teeth have to be imported first."), QObject::tr("Error"), false, parent);
        return {};
    }
    /// The user tells which teeth they are, and names the library.
    std::optional<QStringList> Keep(std::vector<TAddTeethLibraryWidget::Body> bodies, QWidget* parent) {
        // Filled only after the library was stored, so it is still empty when the dialog is given
        // up or each attempt failed.
        std::optional<QStringList> added;
        // Called by the dialog while exec runs, once for each attempt, so it may capture locals by
        // reference. A failure it returns leaves the dialog open for another try.
        const auto keep = [&](const QString& name, bool prefabricated,
                              const TAddTeethLibraryWidget::Teeth& teeth) -> Status {
            if (name.isEmpty()) return Fail(Failure::Kind::BadInput, QObject::tr("Invalid name.").toStdString());
            // With true the text is looked up as a name; ShowTeethLibraries passes false to look
            // up a GUID.
            if (m_database->GetTeethLibrary(name, true))
                return Fail(Failure::Kind::BadInput,
                            QObject::tr("The name is empty or taken. Choose another one.").toStdString());
            auto own =
                RunWithProgress(QObject::tr("Add Teeth Library"), [&](Job& job) { return MakeLibrary(teeth, job); });
            if (!own) return tl::unexpected(own.error());
            // Set on each attempt, so a new library never shares its identity with a stored one,
            // whatever its name.
            own->library.guid = QUuid::createUuid().toString(QUuid::WithoutBraces);
            own->library.name = name;
            own->library.prefabricated = prefabricated;
            // Reads from own, so it may be used only during the call below. Each number in the
            // library needs its tooth in own->teeth, as at throws otherwise.
            const auto find = [&](int number) -> Result<std::shared_ptr<const teeth::LibraryTooth>> {
                return own->teeth.at(number);
            };
            // The function given to map runs only on success.
            return xTeethDatabase::AddTeethLibrary(own->library, find).map([&] { added = TextsOf(own->library); });
        };
        TAddTeethLibraryWidget(std::move(bodies), keep, parent).exec();
        return added;
    }
    bool HasOwn() const override { return true; }
    bool IsOwn(std::size_t entry) const override { return xTeethDatabase::IsOwn(At(entry)); }
    Status Rename(std::size_t entry, const QString& name) override {
        return xTeethDatabase::RenameTeethLibrary(At(entry), name.trimmed());
    }
    Status Remove(std::size_t entry) override { return xTeethDatabase::RemoveTeethLibrary(At(entry)); }
    std::vector<Action> GetActions() override {
        return {{.name = "btnAddFromProject",
                 .text = QObject::tr("Add From Project"),
                 .act = [this](QWidget* parent) { return AddFromProject(parent); }},
                {.name = "chkPrefabricated",
                 .text = QObject::tr("Prefabricated"),
                 .act = {},
                 .actOnOne = [this](std::size_t entry, QWidget* parent) -> std::optional<QStringList> {
                     // Works on a copy, since At gives a const reference. The changed flag travels
                     // in that copy through RenameTeethLibrary, with the name left as it is.
                     xTeethLibrary library = At(entry);
                     library.prefabricated = !library.prefabricated;
                     if (!Succeeded(xTeethDatabase::RenameTeethLibrary(library, library.name), QObject::tr("Error"),
                                    parent))
                         return {};
                     return TextsOf(library);
                 },
                 .onlyOwn = true},
                ManageDownloads()};
    }

private:
    // Needs an earlier Read and an entry below the number of rows; neither is checked. The
    // reference lasts until the next Read.
    const xTeethLibrary& At(std::size_t entry) const { return m_database->GetTeethLibraries()[entry]; }

    std::optional<xTeethDatabase> m_database;
};

}  // namespace

int FindToothIn(const QString& name) {
    // Going through int drops leading zeros: "lower_036" gives "036", then 36. A name without
    // digits gives 0, which is no tooth.
    return TTeethUtil::ToFdi(QString::number(QRegularExpression("[0-9]+").match(name).captured().toInt()));
}

QString ShowTeethLibraries(const QString& first, QWidget* parent) {
    const xTeethDatabase database(xTeethDatabase::Folders());
    // Points into the local database, which therefore has to live until TextsOf has run. An
    // unknown GUID gives null, and then the dialog gets no first choice.
    const xTeethLibrary* const known = database.GetTeethLibrary(first, false);
    TeethCatalogue teeth;
    const auto chosen = TCatalogueWidget(teeth, parent).Choose(known ? TextsOf(*known) : QStringList());
    // The index belongs to the database that the dialog had teeth read, not to the local one
    // above.
    return chosen ? teeth.GetGuid(*chosen) : QString();
}
