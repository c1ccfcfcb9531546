#include "VexelCAD/catalogues/xArticulatorLibrary.h"

#include <QDebug>
#include <QDir>
#include <QDomDocument>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/LibraryFolders.h"
#include "VexelCAD/io/meshes/LibraryMesh.h"
#include "VexelCAD/io/meshes/MeshLoaders.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/mesh/xPolyData.h"

using ml::vec3d;
using teeth::Rotation;
using teeth::ToothPose;
using Movement = TArticulatorMovement;
using Version = TArticulatorVersion;

namespace {

constexpr const char* Versions[] = {"AmannGirrbachArtexCRAverage",
                                    "AmannGirrbachArtexCRIndividual",
                                    "AmannGirrbachArtexCRStandard",
                                    "GammaDentalSLIndividualIncisalGuidance",
                                    "PanadentWhipMixPSHIndividual",
                                    "PanadentWhipMixPSHStandard",
                                    "SAMSAM3Adjustable",
                                    "SAMSAM3Standard",
                                    "IvoclarStratos300Individual"};
constexpr const char* Lengths[] = {"AnteriorPosteriorDistance", "IntercondylarDistance", "HeightUpperArticulatorPart",
                                   "HeightFrontPlate"};
constexpr const char* Pivots[] = {"FrontplateAdjustablePivotPoint", "FrontplateAdjustablePivotPointOffsetLeft",
                                  "FrontplateAdjustablePivotPointOffsetRight"};

struct Row {
    Movement movement;
    const char *section, *label, *unit, *element;
    std::vector<int> versions;
};

const std::vector<Row>& Rows() {
    static const char* const left = QT_TRANSLATE_NOOP("QObject", "Left Side Parameters");
    static const char* const right = QT_TRANSLATE_NOOP("QObject", "Right Side Parameters");
    static const char* const table = QT_TRANSLATE_NOOP("QObject", "Incisal Table Parameters");
    static const std::vector<int> all{0, 1, 2, 3, 4, 5, 6, 7, 8}, retrusion{0, 1, 2, 6, 7, 8},
        bennett{0, 1, 2, 3, 6, 7, 8}, shift{0, 1, 2, 8}, bennettInsert{3, 4, 5, 6, 7}, condylarInsert{3, 6, 7},
        inclination{1, 3, 4, 6, 8}, wings{1, 3, 4, 8};
    static const std::vector<Row> rows{
        {Movement::Retrusion, QT_TRANSLATE_NOOP("QObject", "Retrusion Parameter"),
         QT_TRANSLATE_NOOP("QObject", "Retrusion"), "mm", "RetrusionParam", retrusion},
        {Movement::BennettAngleLeft, left, QT_TRANSLATE_NOOP("QObject", "Bennett Angle Left"), "°",
         "BennettAngleLeftParam", bennett},
        {Movement::ImmediateSideshiftLeft, left, QT_TRANSLATE_NOOP("QObject", "Immediate Sideshift Left"), "mm",
         "ImmediateSideShiftLeftParam", shift},
        {Movement::CondylarAngleLeft, left, QT_TRANSLATE_NOOP("QObject", "Condylar Angle Left"), "°",
         "TiltCondylarGuideLeftParam", all},
        {Movement::BennettInsertLeft, left, QT_TRANSLATE_NOOP("QObject", "Bennett Insert Left"), "",
         "BennettInsertLeftParam", bennettInsert},
        {Movement::CondylarInsertLeft, left, QT_TRANSLATE_NOOP("QObject", "Condylar Insert Left"), "",
         "CondylarInsertLeftParam", condylarInsert},
        {Movement::BennettAngleRight, right, QT_TRANSLATE_NOOP("QObject", "Bennett Angle Right"), "°",
         "BennettAngleRightParam", bennett},
        {Movement::ImmediateSideshiftRight, right, QT_TRANSLATE_NOOP("QObject", "Immediate Sideshift Right"), "mm",
         "ImmediateSideShiftRightParam", shift},
        {Movement::CondylarAngleRight, right, QT_TRANSLATE_NOOP("QObject", "Condylar Angle Right"), "°",
         "TiltCondylarGuideRightParam", all},
        {Movement::BennettInsertRight, right, QT_TRANSLATE_NOOP("QObject", "Bennett Insert Right"), "",
         "BennettInsertRightParam", bennettInsert},
        {Movement::CondylarInsertRight, right, QT_TRANSLATE_NOOP("QObject", "Condylar Insert Right"), "",
         "CondylarInsertRightParam", condylarInsert},
        {Movement::IncisalTableInclination, table, QT_TRANSLATE_NOOP("QObject", "Incisal Table Inclination"), "°",
         "TiltFrontplateParam", inclination},
        {Movement::IncisalTableAngleLeft, table, QT_TRANSLATE_NOOP("QObject", "Incisal Table Angle Left"), "°",
         "RotationFrontplateYLeftParam", wings},
        {Movement::IncisalTableAngleRight, table, QT_TRANSLATE_NOOP("QObject", "Incisal Table Angle Right"), "°",
         "RotationFrontplateYRightParam", wings},
        {Movement::IncisalTableRotation,
         table,
         QT_TRANSLATE_NOOP("QObject", "Incisal Table Rotation"),
         "°",
         "RotationFrontplateZParam",
         {6}},
        {Movement::OpeningOfBite, QT_TRANSLATE_NOOP("QObject", "Opening Of Bite"),
         QT_TRANSLATE_NOOP("QObject", "Opening Of Bite"), "mm", "HeightIncisalNeedleOffsetParam", all}};
    return rows;
}

QStringList InsertsOf(Version version, Movement movement) {
    const bool isBennett = movement == Movement::BennettInsertLeft || movement == Movement::BennettInsertRight;
    if (version == Version::GammaDentalSLIndividualIncisalGuidance) return {"Black", "Blue", "Red", "White", "Yellow"};
    if (version == Version::SAMSAM3Adjustable || version == Version::SAMSAM3Standard)
        return isBennett ? QStringList{"Blue", "Green", "Metal", "Red"} : QStringList{"Green", "Red", "White"};
    return {"0.5", "1.0", "1.5", "2.0", "2.5"};
}

/// Written by hand, or as a project, which holds the meshes too.
struct Description {
    QDomElement root;
    std::unique_ptr<xLoadProject> project;
    QDomDocument document;

    Description(const QString& folder, bool withMeshes) {
        const TMode mode = TMode::CAD_ARTICULATOR_LIBRARY;
        for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, QDir::Name)) {
            const QString suffix = '.' + file.completeSuffix().toLower();
            QByteArray text;
            if (suffix == ".xml" && xFileUtils::LoadData(file.filePath(), text) && document.setContent(text)) break;
            if (suffix != xLoadSaveProject::GetModeProjectExtension(mode)) continue;
            project = std::make_unique<xLoadProject>(folder, file.completeBaseName(), mode);
            if (project->Open(!withMeshes) && document.setContent(project->GetProjectBuffer())) break;
            project.reset();
        }
        root = document.documentElement();
    }
    QDomElement Find(const char* name) const { return root.elementsByTagName(name).at(0).toElement(); }
    /// Empty when it has no such element. `names`: of the elements that hold them in a description by hand.
    std::vector<float> Numbers(const char* name, std::initializer_list<const char*> names) const {
        std::vector<float> numbers;
        const QDomElement element = Find(name);
        if (element.isNull()) return numbers;
        if (project) {
            xSerializeLibrary::ReadArray(element, numbers);
            numbers.resize(std::max<std::size_t>(names.size(), 1));
        } else {
            for (const char* const one : names) numbers.push_back(element.firstChildElement(one).text().toFloat());
            if (!names.size()) numbers.push_back(element.text().toFloat());
        }
        return numbers;
    }
};

QString WithoutSide(QString type) {
    return type.remove("Left").remove("Right");
}

}  // namespace

Result<xArticulatorLibrary> xArticulatorLibrary::Read(const QString& folder) {
    const Description description(folder, false);
    xArticulatorLibrary library;
    library.folder = folder;
    library.name = QFileInfo(folder).fileName();
    library.m_isPacked = description.project != nullptr;
    const QDomNodeList parts = description.root.elementsByTagName("ArticulatorPart");
    for (int i = 0; i < parts.size(); ++i) {
        const QDomElement part = parts.at(i).toElement();
        library.parts.push_back(
            {part.firstChildElement("Type").text(), part.firstChildElement("Filename").text(), nullptr});
    }
    if (library.parts.empty())
        return Fail(Failure::Kind::BadFile, "The articulator has no readable description: " + folder.toStdString());
    const auto version = std::ranges::find(Versions, description.Find("ArticulatorVersion").text());
    if (version != std::end(Versions)) library.version = static_cast<Version>(version - std::begin(Versions));
    for (const char* const name : Lengths)
        if (const auto length = description.Numbers(name, {}); !length.empty()) library.lengths[name] = length[0];
    for (const char* const name : Pivots)
        if (const auto p = description.Numbers(name, {"x", "y", "z"}); !p.empty())
            library.pivots[name] = {p[0], p[1], p[2]};
    for (const Row& row : Rows()) {
        if (!std::ranges::count(row.versions, static_cast<int>(library.version))) continue;
        Setting setting{row.movement, row.section, row.label, row.unit};
        if (!*row.unit) {
            setting.inserts = InsertsOf(library.version, row.movement);
            setting.insert = description.Find(row.element).text();
        } else if (const auto range = description.Numbers(row.element, {"Value", "MinValue", "MaxValue"});
                   !range.empty()) {
            setting.least = range[1], setting.most = std::max(range[1], range[2]);
            setting.value = std::clamp(range[0], setting.least, setting.most);
        } else {
            continue;  // this one doesn't say how far it goes
        }
        library.settings.push_back(std::move(setting));
    }
    return library;
}

std::vector<xArticulatorLibrary> xArticulatorLibrary::Find(const QStringList& folders) {
    std::vector<xArticulatorLibrary> found;
    for (const QString& folder : folders)
        for (const QFileInfo& one : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name))
            if (auto library = Read(one.filePath()))
                found.push_back(std::move(*library));
            else
                qWarning("%s", library.error().text.c_str());
    return found;
}

QStringList xArticulatorLibrary::Folders() {
    return LibraryFolders("articulator_libraries");
}

Status xArticulatorLibrary::LoadMeshes() {
    const auto isLoaded = [](const Part& part) { return part.mesh != nullptr; };
    if (std::ranges::any_of(parts, isLoaded)) return {};
    if (m_isPacked) {
        const Description description(folder, true);
        const QDomNodeList labels = description.root.elementsByTagName("MeshLabel");
        for (int i = 0; description.project && i < std::min(labels.size(), static_cast<int>(parts.size())); ++i) {
            const auto label = std::make_shared<xMeshLabel>();
            QDomElement element = labels.at(i).toElement();
            if (label->xSerialize::ReadData(element, description.project.get(), true))
                parts[static_cast<std::size_t>(i)].mesh = {label, label->GetMesh()};
        }
        if (description.project) description.project->AwaitAsyncTasks();
    } else {
        static const QRegularExpression besideCondyle("^(BennettInsert.*|CondylarGuide|CondylarInsert[A-Z].*)$");
        for (Part& part : parts) {
            // A description names files of its own folder.
            const auto mesh = xFileUtils::LibraryMeshLoad(folder + '/' + QFileInfo(part.filename).fileName());
            if (!mesh) {
                qWarning("Import mesh failed: %s.", qUtf8Printable(part.filename));
                continue;
            }
            part.mesh = *mesh;
            vec3d way;
            if (part.type.startsWith("IncisalPlate") && !part.type.endsWith("XAxis2"))
                way = Pivot("");
            else if (besideCondyle.match(WithoutSide(part.type)).hasMatch())
                way.x = Length("IntercondylarDistance") / (part.type.contains("Right") ? 2 : -2);
            for (ml::vec3f& p : part.mesh->Points()) p += ml::vec3f(way);
            part.mesh->PointsModified();
        }
    }
    if (std::ranges::any_of(parts, isLoaded)) return {};
    return Fail(Failure::Kind::BadFile, "The articulator has no readable parts: " + folder.toStdString());
}

const xArticulatorLibrary::Setting* xArticulatorLibrary::Find(Movement movement) const {
    const auto found = std::ranges::find(settings, movement, &Setting::movement);
    return found == settings.end() ? nullptr : &*found;
}

double xArticulatorLibrary::Get(Movement movement, bool isRight) const {
    const Setting* const own = Find(static_cast<Movement>(static_cast<int>(movement) + isRight));
    if (own) return own->value;
    // There the size of the insert is the shift.
    if (movement == Movement::ImmediateSideshiftLeft && IsOneOf({4, 5})) {
        const Setting* const insert = Find(isRight ? Movement::BennettInsertRight : Movement::BennettInsertLeft);
        return insert ? insert->insert.toDouble() : 0;
    }
    return 0;
}

double xArticulatorLibrary::Length(const char* length) const {
    const auto found = lengths.find(length);
    return found == lengths.end() ? 0 : found->second;
}

/// On the incisal table.
vec3d xArticulatorLibrary::Pivot(const char* offset) const {
    const auto found = pivots.find(offset);
    const vec3d table(0, Length("AnteriorPosteriorDistance"),
                      Length("HeightFrontPlate") - Length("HeightUpperArticulatorPart"));
    return found == pivots.end() ? table : table - found->second;
}

bool xArticulatorLibrary::IsOneOf(std::initializer_list<int> versions) const {
    return std::ranges::count(versions, static_cast<int>(version)) > 0;
}

ToothPose xArticulatorLibrary::GetPose(const Part& part) const {
    const vec3d sideways(1, 0, 0), ahead(0, 1, 0), up(0, 0, 1);
    const bool isRight = part.type.contains("Right"), isPaired = isRight || part.type.contains("Left");
    const double side = isRight ? 1 : -1;
    const QString kind = WithoutSide(part.type);
    const bool isStratos = version == Version::IvoclarStratos300Individual;

    const ToothPose inclined = Rotation(sideways, -Get(Movement::CondylarAngleLeft, isRight), {});
    const ToothPose shifted = ToothPose().Moved(sideways * -side * Get(Movement::ImmediateSideshiftLeft, isRight));
    if (kind.startsWith("RetrusionInsert")) {
        const double back = Get(Movement::Retrusion);
        constexpr double DegreesPerMm = 2.65;
        if (isStratos) return Rotation(sideways, back * DegreesPerMm, {side * 56.55, -14.25, -22.75});
        return inclined * ToothPose().Moved(ahead * -back);
    }
    static const QRegularExpression guide("^(BennettInsert([A-Z].*)?|CondylarGuide)$");
    if (guide.match(kind).hasMatch()) {
        const vec3d condyle(side * Length("IntercondylarDistance") / 2, 0, 0);
        const ToothPose turned = shifted * Rotation(up, side * Get(Movement::BennettAngleLeft, isRight), condyle);
        return isStratos && kind != "CondylarGuide" ? turned : inclined * turned;
    }
    if (kind == "ImmediateSideShiftInsert") return isStratos ? shifted : inclined * shifted;
    if (kind.startsWith("BennettInsert") || kind.startsWith("CondylarInsert")) return inclined;

    const double opening = Get(Movement::OpeningOfBite), reach = Length("AnteriorPosteriorDistance");
    if (kind.startsWith("IncisalNeedle")) return ToothPose().Moved(up * -opening);
    // The lower member turns about the condyles until the needle rests on its table again.
    const ToothPose opened = Rotation(sideways, reach > 0 ? -std::atan(opening / reach) * 180 / M_PI : 0, {});
    if (kind.startsWith("LowerPart")) return opened;
    if (!kind.startsWith("IncisalPlate")) return {};
    const vec3d pivot = Pivot(Pivots[0]);
    const ToothPose tilted = Rotation(sideways, -Get(Movement::IncisalTableInclination), pivot);
    const ToothPose turned = Rotation(up, -Get(Movement::IncisalTableRotation), pivot);
    if (!isPaired) return opened * turned * (kind.endsWith("XAxis2") ? ToothPose() : tilted);
    const ToothPose wing =
        Rotation(ahead, -side * Get(Movement::IncisalTableAngleLeft, isRight), Pivot(Pivots[isRight ? 2 : 1]));
    return opened * (IsOneOf({1, 4, 8}) ? tilted : ToothPose()) * wing;
}

QString xArticulatorLibrary::InsertOf(const Part& part) {
    static const QRegularExpression insert("^(?:Bennett|Condylar)Insert(.+)(?:Left|Right)$");
    return insert.match(part.type).captured(1);
}

bool xArticulatorLibrary::IsShown(const Part& part) const {
    if (version == Version::IvoclarStratos300Individual && part.type.startsWith("CondylarGuide")) return false;
    const QString insert = InsertOf(part);
    if (insert.isEmpty()) return true;
    const bool isRight = part.type.endsWith("Right");
    const Setting* const chosen = Find(part.type.startsWith("Bennett")
                                           ? (isRight ? Movement::BennettInsertRight : Movement::BennettInsertLeft)
                                           : (isRight ? Movement::CondylarInsertRight : Movement::CondylarInsertLeft));
    return chosen && chosen->insert == insert;
}
