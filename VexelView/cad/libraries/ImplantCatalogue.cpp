/*
 * Lets the user pick implants from the installed or from given libraries, for one implant or for
 * several places in a jaw, and shows how each fits the scan. Read flattens the libraries into a
 * list of single implants, and an entry number leads the other methods back to the implant. The
 * choosing functions fill the public fields before the dialog opens; SetPlace then tells for which
 * place GetBodies builds its pictures. The installed libraries are kept in one shared variable,
 * which ImplantLibraries fills at first need and which Read renews unless libraries were given.
 */
#include "VexelView/cad/libraries/ImplantCatalogue.h"

#include <vtkPointData.h>
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include <QDir>
#include <QFileDialog>

#include "VexelCAD/io/implants/xTessalyDatabase.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelView/cad/libraries/AssetCatalogue.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"

namespace {

// Null until the first reading. It is replaced as a whole and never changed, so whoever holds the
// former pointer goes on with the former libraries.
std::shared_ptr<const xImplantsDatabase> known;

/// Also those below the folder that the user named.
std::shared_ptr<const xImplantsDatabase> ReadLibraries() {
    QStringList folders = xImplantsDatabase::Folders();
    const QString own = ReadStringSetting("ImplantLibrary", "Path", "");
    // A folder that is already in the list isn't added a second time.
    if (!own.isEmpty() && !folders.contains(own)) folders << own;
    return std::make_shared<const xImplantsDatabase>(folders);
}

/// As they are seen from outside to inside, so that what is behind can shine through.
struct Shown {
    ImplantPart part;
    TCADObjectType type;
    double opacity = 1;
};
// The opaque parts come first and the translucent ones last, an order that BodiesOf keeps. It also
// unpacks the three members by position, so a new member has to be taken up there too.
constexpr Shown Bodies[] = {
    {ImplantPart::Screw, TCADObjectType{18}},        {ImplantPart::Abutment, TCADObjectType{16}},
    {ImplantPart::Support, TCADObjectType{65}},      {ImplantPart::MarkerComplete, TCADObjectType{14}},
    {ImplantPart::Implant, TCADObjectType{22}, 0.5}, {ImplantPart::Interface, TCADObjectType{99}, 0.25}};

// Positions in the list that GetViews returns when there is a jaw, so the two have to be changed
// together.
enum Picture : std::size_t { Parts, Fit, Scan, Overview };

std::shared_ptr<xPolyData> Balls(const std::vector<ml::vec3d>& places) {
    constexpr double Radius = 0.75;
    std::shared_ptr<xPolyData> balls(MakePolyData());
    shapes::SetBalls(balls.get(), places, Radius);
    return balls;
}

/// Green where the scan lies on the scan body, red where it is 0.2 mm away; the rest of it is grey.
std::shared_ptr<xPolyData> ColoredByDistance(xPolyData& scan, xPolyData& body) {
    constexpr float Bad = 0.2f, Other = 0.5f;
    std::shared_ptr<xPolyData> colored(MakePolyData());
    // A deep copy, so that the colours don't end up on the scan, which AddScans also shows without
    // them.
    colored->DeepCopy(&scan);
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName("Colors");
    colors->SetNumberOfComponents(3);
    for (const ml::vec3f& point : scan.Points()) {
        // The tree works with squares: the limit of 0.5 mm is passed as 0.25, and distance2 needs
        // the root before it is compared with `Bad`.
        const auto near = body.polygon_tree()->closest(point, Other * Other);
        // On the body, `part` is 0 and the colour 0, 255, 60, which is green. At 0.1 mm it is 0.5,
        // giving 255, 255, 60, a yellow; from 0.2 mm on it is 1, giving 255, 0, 60. This red holds
        // up to 0.5 mm, beyond which a point counts as not belonging to the body.
        const float part = near ? std::min(std::sqrt(near.distance2) / Bad, 1.f) : 0;
        if (near)
            colors->InsertNextTuple3(255 * std::min(1.f, 2 * part), 255 * std::min(1.f, 2 - 2 * part), 60);
        else
            colors->InsertNextTuple3(170, 165, 155);
    }
    // One colour was inserted for each point, in the order of the points, and only this order ties
    // them together.
    colored->GetPointData()->AddArray(colors);
    return colored;
}

class ImplantCatalogue : public Catalogue {
public:
    // Stays empty when an implant is chosen without a place; then no scans are shown and
    // ready-made parts aren't filtered. With a jaw there has to be at least one place, as GetViews
    // asks the first for its tooth.
    std::vector<ImplantPlace> places;
    std::shared_ptr<xPolyData> jaw;
    std::function<bool(const xImplantLibraryEntry&)> suits;
    std::shared_ptr<const xImplantsDatabase> given;  ///< null: all that are installed

    Texts GetTexts() const override {
        return {.title = QObject::tr("Implant Library"),
                .columns = {QObject::tr("Folder Name"), QObject::tr("Display Information"),
                            QObject::tr("Implant Display Information"), QObject::tr("Sub Implant Display Information")},
                .empty = QObject::tr("There is no implant library. Set the folder that contains them."),
                .add = given ? QString() : QObject::tr("Set The Root Folder That Contains All Library Folders"),
                .sizes = {QObject::tr("Library"), QObject::tr("Diameter"), QObject::tr("Height")},
                .views = GetViews()};
    }
    std::vector<View> GetViews() const {
        if (!jaw) return {{}};
        const bool isUpper = teeth::IsUpper(places.front().tooth);
        return {{.title = QObject::tr("Implant")},
                {.title = QObject::tr("Distances")},
                {.title = QObject::tr("Model")},
                {.title = QObject::tr("Overview"), .tilt = isUpper ? -55. : 55., .isApart = true}};
    }

    Result<std::vector<QStringList>> Read(Job&) override {
        // Read anew each time, so that a folder set through Add is taken in by the next Read.
        if (!given) known = ReadLibraries();
        m_libraries = given ? given : known;
        if (given) m_coded = xTessalyDatabase();
        m_implants.clear();
        std::vector<QStringList> entries;
        for (const xImplantLibraryEntry& library : m_libraries->GetImplantLibraries())
            for (const xImplantLibraryEntry* const implant : library.Leaves()) {
                // What is skipped enters neither list, so entry n stays m_implants[n]. Without
                // `suits` every implant passes. In the test below, the first place decides for all
                // places whether ready-made parts are listed.
                if (suits && !suits(*implant)) continue;
                // What is ready-made has no place where something is to be designed.
                if (!places.empty() && implant->stockAbutment != places.front().isStock) continue;
                m_implants.push_back(implant);
                entries.push_back(PathOf(*implant));
            }
        return entries;
    }

    // Gives one text per column. Display texts a, b, c, d become the name, "a", "b, c" and "d"; a
    // single text goes into the last column and leaves the two in the middle empty. Without any,
    // the keywords fill the last column.
    static QStringList PathOf(const xImplantLibraryEntry& implant) {
        const QStringList& texts = implant.displayInformations;
        return {implant.GetName(), texts.size() > 1 ? texts.first() : QString(),
                texts.mid(1, std::max(texts.size() - 2, 0)).join(", "),
                texts.isEmpty() ? implant.keywords.join(' ') : texts.last()};
    }
    /// Of a line as far as all its sizes share it.
    static QStringList PathOfLine(const xImplantLibraryEntry& line) {
        // The line needs at least one leaf, since the first one supplies the path.
        const auto leaves = line.Leaves();
        QStringList path = PathOf(*leaves.front());
        if (leaves.size() > 1) path.removeLast();
        return path;
    }

    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        // A copy, because the meshes are loaded into it, while the entry in the shared library is
        // const and stays as it is.
        xImplantLibraryEntry implant = *m_implants[entry];
        if (const Status loaded = implant.LoadMeshes(); !loaded) return tl::unexpected(loaded.error());
        std::vector<Body> bodies = BodiesOf(implant);
        // Without places this is 0 < 0, so only the parts of the implant are shown.
        if (m_place < places.size()) AddScans(implant, bodies);
        return bodies;
    }
    /// How the scan body lies on the scan, and where the jaw's implants are.
    void AddScans(const xImplantLibraryEntry& implant, std::vector<Body>& bodies) const {
        const ImplantPlace& place = places[m_place];
        const auto& marker = implant.Mesh(ImplantPart::Marker);
        const xColor model = xColor::Palette(TCADObjectType::Model), own(1, 0.6f, 0.1f);
        const xColor other = xColor::Palette(TCADObjectType{14});
        // Scan and marker are compared as they are, with no transform between them, so the scan of
        // a place has to come in the coordinates of the marker.
        if (place.scan && marker) {
            bodies.push_back(
                {ColoredByDistance(*place.scan, *marker), xColor(1, 1, 1), QObject::tr("Model"), 1, Fit, true});
            bodies.push_back({marker, other, QObject::tr("Marker"), 0.3, Fit});
            bodies.push_back({place.scan, model, {}, 1, Scan});
        }
        if (!jaw) return;
        bodies.push_back({jaw, model, {}, 1, Overview});
        for (const ImplantPlace& one : places) {
            // Compared by address, which works because `place` refers into `places` and isn't a
            // copy.
            const xColor& color = &one == &place ? own : other;
            // The current place, and each one without an implant so far, takes the marker of the
            // implant being looked at; the others take that of their own implant. Where the pose
            // or the mesh is missing, a ball marks the point, and without a point nothing is
            // drawn.
            const auto& shown = &one == &place || !one.first ? marker : one.first->Mesh(ImplantPart::Marker);
            if (one.pose && shown)
                bodies.push_back(
                    {std::shared_ptr<xPolyData>(teeth::PlacedTooth(shown.get(), *one.pose)), color, {}, 1, Overview});
            else if (one.point)
                bodies.push_back({Balls({*one.point}), color, {}, 1, Overview});
        }
    }

    QString GetDetails(std::size_t entry) const override {
        const xImplantLibraryEntry& implant = *m_implants[entry];
        return implant.producer + ' ' + implant.systemName + '\n' +
               QObject::tr("Platform size %1, connection %2")
                   .arg(implant.GetPlatformSize(true),
                        GetAbutmentConnectionTypeTag(implant.GetAbutmentConnectionType()));
    }

    QStringList GetSizes(std::size_t entry) const override {
        using Type = xImplantLibraryEntry::TImplantLibraryEntryType;
        const QString kind =
            m_implants[entry]->libraryType == Type::Cloud ? QObject::tr("Cloud") : QObject::tr("Local");
        // The sizes of a coded marker take precedence over the platform size, which is only read
        // when none is found.
        if (const auto* const marker = m_coded.Find(m_implants[entry])) {
            const auto size = [](const QString& text) {
                return QString::number(xTessalyDatabase::GetDisplaySize(text));
            };
            return {kind, size(marker->displayDiameter), size(marker->displayHeight)};
        }
        const QString size = m_implants[entry]->GetPlatformSize(false);
        if (!size.endsWith("mm")) return {kind, {}, {}};
        // "4.1x10mm" gives "4.1" and "10", and "4.1mm" gives "4.1" and an empty height. A text
        // that doesn't end in "mm" was sorted out above and gives no sizes.
        return {kind, size.section('x', 0, 0).remove("mm"), size.section('x', 1, 1).remove("mm")};
    }
    void SetPlace(std::size_t place) override { m_place = place; }

    std::optional<QStringList> Add(QWidget* parent) override {
        const QString folder = QFileDialog::getExistingDirectory(
            parent, GetTexts().add, ReadStringSetting("ImplantLibrary", "Path", QDir::homePath()));
        if (folder.isEmpty()) return {};
        WriteStringSetting("ImplantLibrary", "Path", folder);
        // An empty path and not nothing: the folder was set, though there is no single entry to
        // name.
        return QStringList();
    }

    std::vector<Action> GetActions() override {
        return given ? std::vector<Action>() : std::vector<Action>{ManageDownloads()};
    }

    // The reference leads into m_libraries, so callers copy the implant before the catalogue goes.
    const xImplantLibraryEntry& Get(std::size_t entry) const { return *m_implants[entry]; }

private:
    // Keeps alive what m_implants points to; `known` alone wouldn't do, as it can be replaced
    // meanwhile.
    std::shared_ptr<const xImplantsDatabase> m_libraries;
    std::vector<const xImplantLibraryEntry*> m_implants;
    xTessalyDatabase m_coded{QStringList()};  ///< tells the sizes of healing abutments
    std::size_t m_place = 0;
};

}  // namespace

std::vector<Catalogue::Body> BodiesOf(const xImplantLibraryEntry& implant) {
    std::vector<Catalogue::Body> bodies;
    const auto add = [&](const std::shared_ptr<xPolyData>& mesh, TCADObjectType type, double opacity) {
        if (mesh) bodies.push_back({mesh, xColor::Palette(type), QObject::tr(GetObjectTypeInfo(type).name), opacity});
    };
    for (const auto& [part, type, opacity] : Bodies) {
        // Only the complete marker has a substitute: where its mesh is missing, the plain marker
        // is shown with the same colour and name. Other missing parts are left out by `add`.
        const bool isWhole = part != ImplantPart::MarkerComplete || implant.Mesh(part);
        add(implant.Mesh(isWhole ? part : ImplantPart::Marker), type, opacity);
    }
    // A length of 0 stands for no point, so a point exactly at the origin isn't shown either.
    if (ml::length(implant.registrationClickCenter) > 0) {
        const auto upright = implant.GetInitialAxisTransform();
        ml::vec3d click(implant.registrationClickCenter);
        if (upright) upright->TransformPoint(click.data(), click.data());
        bodies.push_back({Balls({click}), xColor(1, 0.8f, 0.2f), QObject::tr("Registration Point"), 0.25});
    }
    return bodies;
}

std::shared_ptr<const xImplantsDatabase> ImplantLibraries() {
    // The lambda assigns first and then returns a plain success, since the result travels through
    // `known` and not through the job.
    if (!known)
        (void)RunWithProgress(QObject::tr("Load") + ' ' + QObject::tr("Implant Library"),
                              [](Job&) { return known = ReadLibraries(), Status(); }, {.cancelable = false});
    // Never null. The empty substitute isn't stored in `known`, so the next call tries to read
    // again.
    return known ? known : std::make_shared<const xImplantsDatabase>(QStringList());
}

std::optional<xImplantLibraryEntry> ChooseImplant(const xImplantLibraryEntry* first, const QString& hint,
                                                  QWidget* parent) {
    ImplantCatalogue implants;
    // Without a former implant the path is empty. With one, it reaches only as far as the line's
    // sizes agree.
    const QStringList path = first ? ImplantCatalogue::PathOfLine(*first) : QStringList();
    const auto chosen = TCatalogueWidget(implants, parent).Choose(path, hint);
    return chosen ? std::optional(implants.Get(*chosen)) : std::nullopt;
}

std::vector<std::optional<xImplantLibraryEntry>> ChooseImplants(
    const std::vector<ImplantPlace>& places, std::size_t begin, const std::shared_ptr<xPolyData>& jaw,
    const QString& hint, const std::function<bool(const xImplantLibraryEntry&)>& suits, QWidget* parent,
    const std::shared_ptr<const xImplantsDatabase>& libraries) {
    ImplantCatalogue implants;
    implants.given = libraries;
    implants.places = places;
    implants.jaw = jaw;
    implants.suits = suits;
    // One step for each place and in the same order, because SetPlace's number is used as an index
    // into `places`.
    std::vector<Catalogue::Place> steps;
    for (const ImplantPlace& place : places)
        steps.push_back({ToothText(place.tooth),
                         place.first ? ImplantCatalogue::PathOfLine(*place.first) : QStringList(), place.isFound});
    std::vector<std::optional<xImplantLibraryEntry>> chosen;
    // A place without a choice keeps its position as an empty optional, so the results can be
    // matched to the steps by index.
    for (const auto& entry : TCatalogueWidget(implants, parent).Choose(steps, begin, hint))
        chosen.push_back(entry ? std::optional(implants.Get(*entry)) : std::nullopt);
    return chosen;
}
