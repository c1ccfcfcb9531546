#include "VexelView/cad/libraries/ImplantCatalogue.h"

#include <QDir>
#include <QFileDialog>

#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"

namespace {

std::shared_ptr<const xImplantsDatabase> known;

/// Also those below the folder that the user named.
std::shared_ptr<const xImplantsDatabase> ReadLibraries() {
    QStringList folders = xImplantsDatabase::Folders();
    const QString own = ReadStringSetting("ImplantLibrary", "Path", "");
    if (!own.isEmpty() && !folders.contains(own)) folders << own;
    return std::make_shared<const xImplantsDatabase>(folders);
}

/// As they are seen from outside to inside, so that what is behind can shine through.
struct Shown {
    ImplantPart part;
    TCADObjectType type;
    double opacity = 1;
};
constexpr Shown Bodies[] = {
    {ImplantPart::Screw, TCADObjectType{18}},        {ImplantPart::Abutment, TCADObjectType{16}},
    {ImplantPart::Support, TCADObjectType{65}},      {ImplantPart::MarkerComplete, TCADObjectType{14}},
    {ImplantPart::Implant, TCADObjectType{22}, 0.5}, {ImplantPart::Interface, TCADObjectType{99}, 0.25}};

class ImplantCatalogue : public Catalogue {
public:
    std::vector<ImplantPlace> places;
    std::function<bool(const xImplantLibraryEntry&)> suits;

    Texts GetTexts() const override {
        return {.title = QObject::tr("Implant Library"),
                .columns = {QObject::tr("Folder Name"), QObject::tr("Display Information"),
                            QObject::tr("Implant Display Information"), QObject::tr("Sub Implant Display Information")},
                .empty = QObject::tr("There is no implant library. Set the folder that contains them."),
                .add = QObject::tr("Set The Root Folder That Contains All Library Folders"),
                .sizes = {QObject::tr("Diameter"), QObject::tr("Height")}};
    }

    Result<std::vector<QStringList>> Read(Job&) override {
        known = ReadLibraries();
        m_libraries = known;
        m_implants.clear();
        std::vector<QStringList> entries;
        for (const xImplantLibraryEntry& library : m_libraries->GetImplantLibraries())
            for (const xImplantLibraryEntry* const implant : library.Leaves()) {
                if (suits && !suits(*implant)) continue;
                m_implants.push_back(implant);
                entries.push_back(PathOf(*implant));
            }
        return entries;
    }

    static QStringList PathOf(const xImplantLibraryEntry& implant) {
        const QStringList& texts = implant.displayInformations;
        return {implant.GetName(), texts.size() > 1 ? texts.first() : QString(),
                texts.mid(1, std::max(texts.size() - 2, 0)).join(", "),
                texts.isEmpty() ? implant.keywords.join(' ') : texts.last()};
    }
    /// Of a line as far as all its sizes share it.
    static QStringList PathOfLine(const xImplantLibraryEntry& line) {
        const auto leaves = line.Leaves();
        QStringList path = PathOf(*leaves.front());
        if (leaves.size() > 1) path.removeLast();
        return path;
    }

    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        xImplantLibraryEntry implant = *m_implants[entry];
        if (const Status loaded = implant.LoadMeshes(); !loaded) return tl::unexpected(loaded.error());
        std::vector<Body> bodies;
        const auto add = [&](const std::shared_ptr<xPolyData>& mesh, TCADObjectType type, double opacity) {
            if (mesh)
                bodies.push_back({mesh, xColor::Palette(type), QObject::tr(GetObjectTypeInfo(type).name), opacity});
        };
        for (const auto& [part, type, opacity] : Bodies) {
            const bool isWhole = part != ImplantPart::MarkerComplete || implant.Mesh(part);
            add(implant.Mesh(isWhole ? part : ImplantPart::Marker), type, opacity);
        }
        if (m_place < places.size()) add(places[m_place].scan, TCADObjectType::Model, 0.5);
        return bodies;
    }

    QString GetDetails(std::size_t entry) const override {
        const xImplantLibraryEntry& implant = *m_implants[entry];
        return implant.producer + ' ' + implant.systemName + '\n' +
               QObject::tr("Platform size %1, connection %2")
                   .arg(implant.GetPlatformSize(true),
                        GetAbutmentConnectionTypeTag(implant.GetAbutmentConnectionType()));
    }

    QStringList GetSizes(std::size_t entry) const override {
        const QString size = m_implants[entry]->GetPlatformSize(false);
        if (!size.endsWith("mm")) return {{}, {}};
        return {size.section('x', 0, 0).remove("mm"), size.section('x', 1, 1).remove("mm")};
    }
    void SetPlace(std::size_t place) override { m_place = place; }

    std::optional<QStringList> Add(QWidget* parent) override {
        const QString folder = QFileDialog::getExistingDirectory(
            parent, GetTexts().add, ReadStringSetting("ImplantLibrary", "Path", QDir::homePath()));
        if (folder.isEmpty()) return {};
        WriteStringSetting("ImplantLibrary", "Path", folder);
        return QStringList();
    }

    const xImplantLibraryEntry& Get(std::size_t entry) const { return *m_implants[entry]; }

private:
    std::shared_ptr<const xImplantsDatabase> m_libraries;
    std::vector<const xImplantLibraryEntry*> m_implants;
    std::size_t m_place = 0;
};

}  // namespace

std::shared_ptr<const xImplantsDatabase> ImplantLibraries() {
    if (!known)
        (void)RunWithProgress(QObject::tr("Load") + ' ' + QObject::tr("Implant Library"),
                              [](Job&) { return known = ReadLibraries(), Status(); }, {.cancelable = false});
    return known ? known : std::make_shared<const xImplantsDatabase>(QStringList());
}

std::optional<xImplantLibraryEntry> ChooseImplant(const xImplantLibraryEntry* first, const QString& hint,
                                                  QWidget* parent) {
    ImplantCatalogue implants;
    const QStringList path = first ? ImplantCatalogue::PathOfLine(*first) : QStringList();
    const auto chosen = TCatalogueWidget(implants, parent).Choose(path, hint);
    return chosen ? std::optional(implants.Get(*chosen)) : std::nullopt;
}

std::vector<std::optional<xImplantLibraryEntry>> ChooseImplants(
    const std::vector<ImplantPlace>& places, std::size_t begin, const QString& hint,
    const std::function<bool(const xImplantLibraryEntry&)>& suits, QWidget* parent) {
    ImplantCatalogue implants;
    implants.places = places;
    implants.suits = suits;
    std::vector<Catalogue::Place> steps;
    for (const ImplantPlace& place : places)
        steps.push_back({place.tooth, place.first ? ImplantCatalogue::PathOfLine(*place.first) : QStringList()});
    std::vector<std::optional<xImplantLibraryEntry>> chosen;
    for (const auto& entry : TCatalogueWidget(implants, parent).Choose(steps, begin, hint))
        chosen.push_back(entry ? std::optional(implants.Get(*entry)) : std::nullopt);
    return chosen;
}
