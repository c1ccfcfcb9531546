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
#include "VexelView/cad/libraries/KeepNamed.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "VexelView/items/ToothNames.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"

namespace {

/// The first words of a name tell its type and subtype.
QStringList TextsOf(const xTeethLibrary& library) {
    QString name = library.name;
    const QStringList words = name.replace('-', ' ').replace('_', ' ').split(' ', Qt::SkipEmptyParts);
    const auto word = [&](int place) {
        if (place >= words.size() - (place > 0)) return QString("-");
        const QString text = words[place].toLower();
        return text.size() < 4 && place == 0 ? text.toUpper() : text.left(1).toUpper() + text.mid(1);
    };
    return {word(0), word(1), library.name};
}

/// The body of a single tooth, whose name has its number first.
struct NamedTooth {
    QString name;
    std::function<Result<MeshPtr>()> read;
};

Result<SetupWorkflow::OwnLibrary> ReadTeeth(const std::vector<NamedTooth>& bodies, Job& job) {
    std::vector<SetupDesign> designs(2);
    for (const int jaw : {xDocument::Mandible, xDocument::Maxilla}) {
        designs[jaw].jaw = jaw;
        designs[jaw].up = {0, 0, jaw == xDocument::Maxilla ? -1. : 1.};
    }
    for (const auto& [name, readBody] : bodies) {
        if (job.IsCancelled()) return Cancelled();
        const int number = FindToothIn(name);
        if (!number)
            return Fail(Failure::Kind::BadInput, QObject::tr("The name of %1 doesn't tell its tooth, such as %2.")
                                                     .arg(name, ToothText(36))
                                                     .toStdString());
        const auto body = readBody();
        if (!body) return tl::unexpected(body.error());
        const int jaw = teeth::IsUpper(number) ? xDocument::Maxilla : xDocument::Mandible;
        if (!designs[jaw].meshes.try_emplace({SetupWorkflow::Body, number}, *body).second)
            return Fail(Failure::Kind::BadInput,
                        QObject::tr("There are several bodies of tooth %1.").arg(ToothText(number)).toStdString());
    }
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
    Result<std::vector<QStringList>> Read(Job&) override {
        m_database.emplace(xTeethDatabase::Folders());
        std::vector<QStringList> entries;
        for (const xTeethLibrary& library : m_database->GetTeethLibraries()) entries.push_back(TextsOf(library));
        return entries;
    }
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
        WriteStringSetting(group, "Path", QFileInfo(files.first()).absolutePath());
        std::vector<NamedTooth> bodies;
        for (const QString& file : files)
            bodies.push_back({QFileInfo(file).completeBaseName(), [file] {
                                  return xFileUtils::ReadMeshFile(file).map(
                                      [](xFileUtils::MeshFile&& read) { return MeshPtr(std::move(read.mesh)); });
                              }});
        return Keep(bodies, title, parent);
    }
    /// Of its objects that are named like teeth: imported ones, or those of a setup.
    std::optional<QStringList> AddFromProject(QWidget* parent) {
        constexpr TCADObjectType Kinds[]{TCADObjectType{102}, TCADObjectType::Crown, TCADObjectType::Generic};
        std::vector<NamedTooth> bodies;
        for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) {
            const auto* const label = dynamic_cast<const xMeshLabel*>(object.get());
            if (!label || !std::ranges::count(Kinds, label->GetType()) || !FindToothIn(label->GetDisplayText()))
                continue;
            bodies.push_back({label->GetDisplayText(), [mesh = PatientMesh(*label)] { return Result<MeshPtr>(mesh); }});
        }
        if (!bodies.empty()) return Keep(bodies, QObject::tr("Add From Project"), parent);
        xError::ShowError(QObject::tr("Teeth have to be imported first."), QObject::tr("Error"), false, parent);
        return {};
    }
    /// Under a name that the user gives it.
    std::optional<QStringList> Keep(const std::vector<NamedTooth>& bodies, const QString& title, QWidget* parent) {
        auto own = RunWithProgress(title, [&](Job& job) { return ReadTeeth(bodies, job); });
        if (!Succeeded(own, title, parent)) return {};
        own->library.guid = QUuid::createUuid().toString(QUuid::WithoutBraces);
        const QString name = KeepNamed(QObject::tr("Generic"), parent, [&](const QString& wanted) -> Status {
            if (wanted.trimmed().isEmpty() || m_database->GetTeethLibrary(wanted.trimmed(), true))
                return Fail(Failure::Kind::BadInput,
                            QObject::tr("The name is empty or taken. Choose another one.").toStdString());
            own->library.name = wanted.trimmed();
            return xTeethDatabase::AddTeethLibrary(
                own->library, [&](int number) -> Result<std::shared_ptr<const teeth::LibraryTooth>> {
                    return own->teeth.at(number);
                });
        });
        return name.isEmpty() ? std::nullopt : std::optional(TextsOf(own->library));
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
                     xTeethLibrary library = At(entry);
                     library.prefabricated = !library.prefabricated;
                     if (!Succeeded(xTeethDatabase::RenameTeethLibrary(library, library.name), QObject::tr("Error"),
                                    parent))
                         return {};
                     return TextsOf(library);
                 },
                 .onlyOwn = true}};
    }

private:
    const xTeethLibrary& At(std::size_t entry) const { return m_database->GetTeethLibraries()[entry]; }

    std::optional<xTeethDatabase> m_database;
};

}  // namespace

int FindToothIn(const QString& name) {
    return TTeethUtil::ToFdi(QString::number(QRegularExpression("[0-9]+").match(name).captured().toInt()));
}

QString ShowTeethLibraries(const QString& first, QWidget* parent) {
    const xTeethDatabase database(xTeethDatabase::Folders());
    const xTeethLibrary* const known = database.GetTeethLibrary(first, false);
    TeethCatalogue teeth;
    const auto chosen = TCatalogueWidget(teeth, parent).Choose(known ? TextsOf(*known) : QStringList());
    return chosen ? teeth.GetGuid(*chosen) : QString();
}
