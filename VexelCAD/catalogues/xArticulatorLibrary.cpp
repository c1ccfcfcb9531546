/*
 * Reads articulators from folders and projects, writes them into projects, and works out where
 * each part stands for the movements that are set. Reading a folder takes the description alone
 * and LoadMeshes adds the meshes later, while reading a project's element takes both at once.
 * Tables at the top give the names used in XML, and the place of a version or movement in its
 * table is its enum value. GetPose builds on these settings, lengths and pivots, where a missing
 * setting or length counts as zero.
 */
#include "VexelCAD/catalogues/xArticulatorLibrary.h"

#include <vtkTransform.h>

#include <QDebug>
#include <QDir>
#include <QDomDocument>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/LibraryFolders.h"
#include "VexelCAD/io/ReadXml.h"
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

// The place in this list is the value of the enum. Take turns a name into a version by its place,
// Write goes the other way, and the version numbers in Rows and IsOneOf mean the same places.
constexpr const char* Versions[] = {"AmannGirrbachArtexCRAverage",
                                    "AmannGirrbachArtexCRIndividual",
                                    "AmannGirrbachArtexCRStandard",
                                    "GammaDentalSLIndividualIncisalGuidance",
                                    "PanadentWhipMixPSHIndividual",
                                    "PanadentWhipMixPSHStandard",
                                    "SAMSAM3Adjustable",
                                    "SAMSAM3Standard",
                                    "IvoclarStratos300Individual"};
constexpr const char* Lengths[] = {"AnteriorPosteriorDistance",  "IntercondylarDistance",
                                   "HeightUpperArticulatorPart", "HeightFrontPlate",
                                   "HeightIncisalNeedle",        "ArticulationPlaneIncisalNeedleMarkerLengthY",
                                   "RotationPointShift"};
// Used by place as well: 0 is the pivot of the incisal table, 1 and 2 those of its left and right
// wing, and 3 to 5 the points of the articulation plane.
constexpr const char* Pivots[] = {"FrontplateAdjustablePivotPoint",
                                  "FrontplateAdjustablePivotPointOffsetLeft",
                                  "FrontplateAdjustablePivotPointOffsetRight",
                                  "ArticulationPlaneLegLeft",
                                  "ArticulationPlaneLegRight",
                                  "ArticulationPlaneIncisalNeedle"};
constexpr const char* Ways[] = {"ProtrusionParam", "RetrusionParam", "LaterotrusionLeftParam",
                                "LaterotrusionRightParam"};
// In the order of the jaws in the excluded areas.
constexpr const char* Excluded[] = {"MandibleExclusionArea", "MaxillaExclusionArea"};
/// What the user has set, in the order of the movements.
constexpr const char* Chosen[] = {"Retrusion",
                                  "BennettAngleLeft",
                                  "BennettAngleRight",
                                  "ImmediateSideshiftLeft",
                                  "ImmediateSideshiftRight",
                                  "CondylarAngleLeft",
                                  "CondylarAngleRight",
                                  "BennettInsertColorLeft",
                                  "BennettInsertColorRight",
                                  "CondylarInsertColorLeft",
                                  "CondylarInsertColorRight",
                                  "IncisalTableInclination",
                                  "IncisalTableAngleLeft",
                                  "IncisalTableAngleRight",
                                  "IncisalTableRotation",
                                  "OpeningOfBite"};

// One movement as the user sees it and as the description names it. An empty unit means that an
// insert is chosen by name instead of a number, and versions holds the places in Versions that
// have the movement.
struct Row {
    Movement movement;
    const char *section, *label, *unit, *element;
    std::vector<int> versions;
};

// The settings of an articulator follow the order of these rows, not that of the enum. The macro
// marks the texts for translation and leaves them as they are, so they still have to be translated
// where they are shown.
const std::vector<Row>& Rows() {
    static const char* const left = QT_TRANSLATE_NOOP("QObject", "Left Side Parameters");
    static const char* const right = QT_TRANSLATE_NOOP("QObject", "Right Side Parameters");
    static const char* const table = QT_TRANSLATE_NOOP("QObject", "Incisal Table Parameters");
    // Places in Versions: retrusion, for example, leaves out 3, 4 and 5, the Gamma and the two
    // Panadent articulators.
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
        {Movement::OpeningOfBite, QT_TRANSLATE_NOOP("QObject", "Opening Of Bite Parameter"),
         QT_TRANSLATE_NOOP("QObject", "Opening Of Bite"), "mm", "HeightIncisalNeedleOffsetParam", all}};
    return rows;
}

// The names have to equal what InsertOf cuts out of the part types, because IsShown compares the
// two. The sizes at the end are for the Panadent articulators, and Get reads them as numbers.
QStringList InsertsOf(Version version, Movement movement) {
    const bool isBennett = movement == Movement::BennettInsertLeft || movement == Movement::BennettInsertRight;
    if (version == Version::GammaDentalSLIndividualIncisalGuidance) return {"Black", "Blue", "Red", "White", "Yellow"};
    if (version == Version::SAMSAM3Adjustable || version == Version::SAMSAM3Standard)
        return isBennett ? QStringList{"Blue", "Green", "Metal", "Red"} : QStringList{"Green", "Red", "White"};
    return {"0.5", "1.0", "1.5", "2.0", "2.5"};
}

// Hides the difference between the two forms of a description: packed ones keep numbers as an
// array in one element, those by hand as text in child elements.
struct Description {
    QDomElement root;
    bool isPacked;  ///< as projects have it; otherwise written by hand

    // The first element of that name at any depth, or a null element.
    QDomElement Find(const char* name) const { return root.elementsByTagName(name).at(0).toElement(); }
    /// Empty when it has no such element. `names`: of the elements that hold them in a description by hand.
    std::vector<float> Numbers(const char* name, std::initializer_list<const char*> names) const {
        std::vector<float> numbers;
        const QDomElement element = Find(name);
        if (element.isNull()) return numbers;
        if (isPacked) {
            xSerializeLibrary::ReadArray(element, numbers);
            // Brings the array to the expected length, filled up with zeros, so callers can use
            // each place once the result isn't empty.
            numbers.resize(std::max<std::size_t>(names.size(), 1));
        } else {
            // A missing or unreadable child gives 0, so the count stays right here too.
            for (const char* const one : names) numbers.push_back(element.firstChildElement(one).text().toFloat());
            if (!names.size()) numbers.push_back(element.text().toFloat());
        }
        return numbers;
    }
    // Holds the value within its limits. Limits in the wrong order are made one point, since clamp
    // needs least <= most: value 5 with limits 10 and 0 gives 10 within 10 to 10.
    std::optional<xArticulatorLibrary::Range> GetRange(const char* name) const {
        const auto range = Numbers(name, {"Value", "MinValue", "MaxValue"});
        if (range.empty()) return {};
        const float most = std::max(range[1], range[2]);
        return xArticulatorLibrary::Range{std::clamp(range[0], range[1], most), range[1], most};
    }
};

/// What lies in a folder: a description by hand, or a project, which holds the meshes too.
struct Source {
    std::unique_ptr<xLoadProject> project;
    QDomDocument document;

    Source(const QString& folder, bool withMeshes) {
        const TMode mode = TMode::CAD_ARTICULATOR_LIBRARY;
        for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, QDir::Name)) {
            // The complete suffix takes in all after the first dot, so "a.b.xml" isn't taken for a
            // description.
            const QString suffix = '.' + file.completeSuffix().toLower();
            if (suffix == ".xml" && Take(ReadXmlFile(file.filePath()))) break;
            if (suffix != xLoadSaveProject::GetModeProjectExtension(mode)) continue;
            project = std::make_unique<xLoadProject>(folder, file.completeBaseName(), mode);
            if (project->Open(!withMeshes) && Take(ReadXml(project->GetProjectBuffer()))) break;
            // Without this, a description by hand found later would be read as a packed one.
            project.reset();
        }
    }
    // Leaves the document alone when nothing was read.
    bool Take(const std::optional<QDomDocument>& read) {
        if (read) document = *read;
        return read.has_value();
    }
    Description Describe() const { return {document.documentElement(), project != nullptr}; }
};

/// `chosen`: as the user has set it.
void Take(const Description& description, xArticulatorLibrary& library, bool chosen) {
    // Parts keep the order of the description, since TakeMeshes pairs them with the stored meshes
    // by place.
    const QDomNodeList parts = description.root.elementsByTagName("ArticulatorPart");
    for (int i = 0; i < parts.size(); ++i) {
        const QDomElement part = parts.at(i).toElement();
        library.parts.push_back(
            {part.firstChildElement("Type").text(), part.firstChildElement("Filename").text(), nullptr});
    }
    // Has to come before the rows, because the version decides which of them apply. An unknown
    // name leaves the version at its default, as a new library has it.
    const auto version = std::ranges::find(Versions, description.Find("ArticulatorVersion").text());
    if (version != std::end(Versions)) library.version = static_cast<Version>(version - std::begin(Versions));
    // Missing lengths and pivots stay out of the maps, so that the defaults of those who look them
    // up apply.
    for (const char* const name : Lengths)
        if (const auto length = description.Numbers(name, {}); !length.empty()) library.lengths[name] = length[0];
    for (const char* const name : Pivots)
        if (const auto p = description.Numbers(name, {"x", "y", "z"}); !p.empty())
            library.pivots[name] = {p[0], p[1], p[2]};
    for (const char* const name : Ways)
        if (const auto range = description.GetRange(name)) library.ways[name] = *range;
    for (const Row& row : Rows()) {
        if (!std::ranges::count(row.versions, static_cast<int>(library.version))) continue;
        const char* const own = Chosen[static_cast<int>(row.movement)];
        xArticulatorLibrary::Setting setting{row.movement, row.section, row.label, row.unit};
        // A row without a unit takes the name of an insert. The user's own choice replaces the one
        // in the description, if there is one.
        if (!*row.unit) {
            setting.inserts = InsertsOf(library.version, row.movement);
            setting.insert = description.Find(row.element).text();
            if (const QDomElement text = description.Find(own); chosen && !text.isNull()) setting.insert = text.text();
        } else if (const auto range = description.GetRange(row.element)) {
            setting.least = range->least, setting.most = range->most, setting.value = range->value;
            // The user's value is held within the range of the description: 12 stored for a range
            // of 0 to 10 becomes 10.
            if (const auto value = description.Numbers(own, {}); chosen && !value.empty())
                setting.value = std::clamp(value[0], range->least, range->most);
        } else {
            continue;  // this one doesn't say how far it goes
        }
        library.settings.push_back(std::move(setting));
    }
}

// Pairs meshes and parts by place, as Write stores them. Surplus ones on either side are left out,
// and without a project nothing is loaded.
void TakeMeshes(const QDomElement& root, xLoadProject* project, std::vector<xArticulatorLibrary::Part>& parts) {
    const QDomNodeList labels = root.elementsByTagName("MeshLabel");
    for (int i = 0; project && i < std::min(labels.size(), static_cast<int>(parts.size())); ++i) {
        const auto label = std::make_shared<xMeshLabel>();
        QDomElement element = labels.at(i).toElement();
        // The mesh pointer shares ownership of its label, so the label lives as long as the part
        // uses its mesh.
        if (label->xSerialize::ReadData(element, project, true))
            parts[static_cast<std::size_t>(i)].mesh = {label, label->GetMesh()};
    }
}

QString WithoutSide(QString type) {
    return type.remove("Left").remove("Right");
}

}  // namespace

// Loads no meshes, and takes the values of the description as the settings. Whether the folder is
// packed is kept, because LoadMeshes needs to know where the meshes are. Without parts the
// description counts as unreadable.
Result<xArticulatorLibrary> xArticulatorLibrary::Read(const QString& folder) {
    const Source source(folder, false);
    xArticulatorLibrary library;
    library.folder = folder;
    library.name = QFileInfo(folder).fileName();
    library.m_isPacked = source.project != nullptr;
    Take(source.Describe(), library, false);
    if (library.parts.empty())
        return Fail(Failure::Kind::BadFile, "The articulator has no readable description: " + folder.toStdString());
    return library;
}

// For an articulator inside a project. The user's choices and the meshes are read along, and the
// result is null when the element lists no parts.
std::shared_ptr<const xArticulatorLibrary> xArticulatorLibrary::Read(const QDomElement& element,
                                                                     xLoadProject* project) {
    const auto library = std::make_shared<xArticulatorLibrary>();
    Take({element, true}, *library, true);
    if (library->parts.empty()) return nullptr;
    library->name = element.firstChildElement("Name").text();
    TakeMeshes(element, project, library->parts);
    for (const std::size_t jaw : {0, 1})
        if (const QDomElement area = element.firstChildElement(Excluded[jaw]); !area.isNull())
            xSerializeLibrary::ReadArray(area, library->excluded[jaw]);
    // One transform serves both places. A place whose element is missing or can't be read keeps
    // its default.
    vtkNew<vtkTransform> transform;
    for (const auto& [name, place] :
         {std::pair("Transform", &library->place), {"InitialTransform", &library->initialPlace}})
        if (const QDomElement stored = element.firstChildElement(name);
            !stored.isNull() && xSerializeLibrary::ReadTransform(stored, transform))
            *place = ToothPose::FromMatrix(*transform->GetMatrix()->Element);
    return library;
}

// Writes the packed form that Description reads. GlobalParams holds the ranges as the articulator
// has them and LocalParams what the user has set, under the names in Chosen, so Read can put the
// second over the first.
void xArticulatorLibrary::Write(QDomDocument& document, QDomElement& parent, const char* name,
                                xSaveProject* project) const {
    using namespace xSerializeLibrary;
    QDomElement element = document.createElement(name);
    parent.appendChild(element);
    WriteString(document, element, "Name", this->name);
    const auto add = [&](const char* child) { return element.appendChild(document.createElement(child)).toElement(); };
    QDomElement global = add("GlobalParams"), local = add("LocalParams");
    if (version != Version::Unknown)
        WriteString(document, global, "ArticulatorVersion", Versions[static_cast<int>(version)]);
    for (const auto& [length, value] : lengths) WriteArray(document, global, length, &value, 1);
    for (const auto& [pivot, place] : pivots) WriteArray(document, global, pivot, ml::vec3f(place).data(), 3);
    // Relies on value, least and most lying in this order, one after the other.
    for (const auto& [way, range] : ways) WriteArray(document, global, way, &range.value, 3);
    // Movements that this articulator doesn't have are left out.
    for (const Row& row : Rows()) {
        const Setting* const setting = Find(row.movement);
        if (!setting) continue;
        const char* const own = Chosen[static_cast<int>(row.movement)];
        const float range[]{setting->value, setting->least, setting->most};
        if (setting->inserts.isEmpty()) {
            // Retrusion is among the ways as well and has been written with them. A second element
            // of that name would be passed over, as Find takes the first.
            if (!ways.count(row.element)) WriteArray(document, global, row.element, range, 3);
            WriteArray(document, local, own, &setting->value, 1);
        } else {
            WriteString(document, global, row.element, setting->insert);
            WriteString(document, local, own, setting->insert);
        }
    }
    for (const std::size_t jaw : {0, 1})
        if (const auto& area = excluded[jaw]; !area.empty())
            WriteArray(document, element, Excluded[jaw], area.data(), static_cast<int>(area.size()));
    // Those without a mesh are of no use, and the others are told by their order.
    std::vector<const Part*> whole;
    for (const Part& part : parts)
        if (part.mesh) whole.push_back(&part);
    const int count = static_cast<int>(whole.size());
    // Labels and parts have to come from the same filtered list: with 5 parts of which the second
    // has no mesh, 4 of each are written and the places still agree. Without a project, just the
    // names are written.
    if (project) {
        QDomElement labels = AppendParentNode(document, element, "ArticulatorPartLabels", count);
        for (const Part* const part : whole)
            xMeshLabel(part->type, TCADObjectType{196}, -1, part->mesh.get()).WriteData(document, labels, project);
    }
    QDomElement list = AppendParentNode(document, element, "ArticulatorParts", count);
    for (const Part* const part : whole) {
        QDomElement one = list.appendChild(document.createElement("ArticulatorPart")).toElement();
        WriteString(document, one, "Type", part->type);
        WriteString(document, one, "Filename", part->filename);
    }
    for (const auto& [transform, pose] : {std::pair("Transform", &place), {"InitialTransform", &initialPlace}}) {
        vtkNew<vtkTransform> stored;
        stored->SetMatrix(pose->Matrix().data());
        WriteTransform(document, element, transform, stored);
    }
}

// Tries each direct subfolder, in the order of the folders and then by name. One that can't be
// read goes to the log and doesn't stop the others.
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

// Can be called again at no cost, since it returns at once when a mesh is there. It succeeds when
// at least one part could be loaded, so callers have to expect parts without a mesh.
Status xArticulatorLibrary::LoadMeshes() {
    const auto isLoaded = [](const Part& part) { return part.mesh != nullptr; };
    if (std::ranges::any_of(parts, isLoaded)) return {};
    if (m_isPacked) {
        // Opens the project again, now with its meshes, because reading the folder had left them
        // out.
        const Source source(folder, true);
        TakeMeshes(source.document.documentElement(), source.project.get(), parts);
        // The tasks of the project have to end before it is destroyed with this block.
        if (source.project) source.project->AwaitAsyncTasks();
    } else {
        // Matched after the side is taken off. These parts are drawn around their own middle and
        // belong at the condyle.
        static const QRegularExpression besideCondyle("^(BennettInsert.*|CondylarGuide|CondylarInsert[A-Z].*)$");
        for (Part& part : parts) {
            // A description names files of its own folder.
            const auto mesh = xFileUtils::LibraryMeshLoad(folder + '/' + QFileInfo(part.filename).fileName());
            // One bad file costs just its own part.
            if (!mesh) {
                qWarning("Import mesh failed: %s.", qUtf8Printable(part.filename));
                continue;
            }
            part.mesh = *mesh;
            // From the place in the file to the place in the articulator. Plates go to the incisal
            // table, and parts beside a condyle go half the distance sideways: with 110 between
            // the condyles, right ones move by 55 and left ones by -55. Packed meshes skip this
            // step.
            vec3d way;
            if (part.type.startsWith("IncisalPlate") && !part.type.endsWith("XAxis2"))
                way = Pivot("");
            else if (besideCondyle.match(WithoutSide(part.type)).hasMatch())
                way.x = Length("IntercondylarDistance") / (part.type.contains("Right") ? 2 : -2);
            for (ml::vec3f& p : part.mesh->Points()) p += ml::vec3f(way);
            // The points were written directly, so the mesh has to be told.
            part.mesh->PointsModified();
        }
    }
    if (std::ranges::any_of(parts, isLoaded)) return {};
    return Fail(Failure::Kind::BadFile, "The articulator has no readable parts: " + folder.toStdString());
}

// Null when the articulator doesn't have the movement.
const xArticulatorLibrary::Setting* xArticulatorLibrary::Find(Movement movement) const {
    const auto found = std::ranges::find(settings, movement, &Setting::movement);
    return found == settings.end() ? nullptr : &*found;
}

// The value for one side, where paired movements are asked for by their left one. Gives 0 for a
// movement that isn't there, which leaves a pose unchanged.
double xArticulatorLibrary::Get(Movement movement, bool isRight) const {
    // Right follows left directly in the enum, so adding 1 gives the other side.
    const Setting* const own = Find(static_cast<Movement>(static_cast<int>(movement) + isRight));
    if (own) return own->value;
    // There the size of the insert is the shift.
    if (movement == Movement::ImmediateSideshiftLeft && IsOneOf({4, 5})) {
        const Setting* const insert = Find(isRight ? Movement::BennettInsertRight : Movement::BennettInsertLeft);
        return insert ? insert->insert.toDouble() : 0;
    }
    return 0;
}

// Gives 0 for a length that the description doesn't have.
double xArticulatorLibrary::Length(const char* length) const {
    const auto found = lengths.find(length);
    return found == lengths.end() ? 0 : found->second;
}

/// On the incisal table.
vec3d xArticulatorLibrary::Pivot(const char* offset) const {
    // The stored pivot is an offset that is taken away from the table's place. With a table at (0,
    // 100, -40), an offset of (0, 5, 0) gives (0, 95, -40), and an unknown name gives the table
    // itself.
    const auto found = pivots.find(offset);
    const vec3d table(0, Length("AnteriorPosteriorDistance"),
                      Length("HeightFrontPlate") - Length("HeightUpperArticulatorPart"));
    return found == pivots.end() ? table : table - found->second;
}

bool xArticulatorLibrary::IsOneOf(std::initializer_list<int> versions) const {
    return std::ranges::count(versions, static_cast<int>(version)) > 0;
}

// Left, right and front, in the order that GetIncisalPoint takes them apart.
std::array<vec3d, 3> xArticulatorLibrary::GetArticulationPlane() const {
    const double reach = Length("AnteriorPosteriorDistance"), height = Length("HeightUpperArticulatorPart");
    // Stored points are relative: each goes down by the height of the upper part, and the front
    // one also forward by the reach. The usual points are complete already and get neither.
    const auto at = [&](const char* name, const vec3d& usual, double ahead) {
        const auto found = pivots.find(name);
        return found == pivots.end() ? usual : found->second + vec3d(0, ahead, -height);
    };
    constexpr double Side = 40, Front = 100, Below = -40;  // as average ones have them
    return {at(Pivots[3], {-Side, 0, Below}, 0), at(Pivots[4], {Side, 0, Below}, 0),
            at(Pivots[5], {0, Front, Below}, reach)};
}

// Goes from the middle of the plane's back towards its front until the distance to the left
// condyle equals that between the condyles. With the usual plane and a width of 110, the way is
// (55, 0, -40), so the step is sqrt(12100 - 4625) = 86.5 and the point (0, 86.5, -40).
vec3d xArticulatorLibrary::GetIncisalPoint() const {
    const auto [left, right, front] = GetArticulationPlane();
    const double width = lengths.count("IntercondylarDistance") ? Length("IntercondylarDistance") : 110;
    const vec3d middle = (left + right) * 0.5, ahead = normalized(front - middle);
    const vec3d way = middle - vec3d(-width / 2, 0, 0);
    // The larger root of |way + t * ahead| = width. Below zero, no point on the line is that close
    // to the condyle, and the front point has to do.
    const double b = dot(ahead, way), inside = b * b - dot(way, way) + width * width;
    return inside < 0 ? front : middle + ahead * (std::sqrt(inside) - b);  // it may not reach that far
}

bool xArticulatorLibrary::IsLower(const Part& part) {
    return part.type.startsWith("LowerPart") || part.type.startsWith("IncisalPlate");
}

// The lower part turns about the x axis through the origin. An opening of 100 at a distance of 100
// gives -45 degrees, and without a distance it stays closed, which also avoids dividing by zero.
ToothPose xArticulatorLibrary::GetOpened() const {
    const double opening = Get(Movement::OpeningOfBite), reach = Length("AnteriorPosteriorDistance");
    return Rotation({1, 0, 0}, reach > 0 ? -std::atan(opening / reach) * 180 / M_PI : 0, {});
}

// Picks the movement by the type of the part, with its side taken off. The order of the checks
// counts, as later ones take what earlier ones left, and so does the order of the factors, since
// turning and moving can't be swapped. Parts that no check knows stay where they are.
ToothPose xArticulatorLibrary::GetPose(const Part& part, const ToothPose& lower) const {
    const vec3d sideways(1, 0, 0), ahead(0, 1, 0), up(0, 0, 1);
    const bool isRight = part.type.contains("Right"), isPaired = isRight || part.type.contains("Left");
    const double side = isRight ? 1 : -1;
    const QString kind = WithoutSide(part.type);
    const bool isStratos = version == Version::IvoclarStratos300Individual;

    // A positive angle tips the front downwards: at 90 degrees (0, 1, 0) goes to (0, 0, -1). Each
    // side has its own angle.
    const ToothPose inclined = Rotation(sideways, -Get(Movement::CondylarAngleLeft, isRight), {});
    // Towards the middle on both sides: left parts move along x, right ones against it.
    const ToothPose shifted = ToothPose().Moved(sideways * -side * Get(Movement::ImmediateSideshiftLeft, isRight));
    if (kind.startsWith("RetrusionInsert")) {
        const double back = Get(Movement::Retrusion);
        constexpr double DegreesPerMm = 2.65;
        // Here the insert turns about its own axis instead of sliding back: 2 mm are 5.3 degrees.
        if (isStratos) return Rotation(sideways, back * DegreesPerMm, {side * 56.55, -14.25, -22.75});
        return inclined * ToothPose().Moved(ahead * -back);
    }
    // Takes inserts named by a color, which begin with a capital, but not those named by a size. A
    // "BennettInsert1.5" falls through to the check further down and is inclined without shift or
    // turn.
    static const QRegularExpression guide("^(BennettInsert([A-Z].*)?|CondylarGuide)$");
    if (guide.match(kind).hasMatch()) {
        const vec3d condyle(side * Length("IntercondylarDistance") / 2, 0, 0);
        // The Bennett angle turns about the upright axis through the condyle, in opposite senses
        // on the two sides.
        const ToothPose turned = shifted * Rotation(up, side * Get(Movement::BennettAngleLeft, isRight), condyle);
        // The inserts of Stratos don't follow the condylar angle, while its guide does.
        return isStratos && kind != "CondylarGuide" ? turned : inclined * turned;
    }
    if (kind == "ImmediateSideShiftInsert") return isStratos ? shifted : inclined * shifted;
    if (kind.startsWith("BennettInsert") || kind.startsWith("CondylarInsert")) return inclined;

    // The needle goes straight down by the opening, while the lower parts turn.
    if (kind.startsWith("IncisalNeedle")) return ToothPose().Moved(up * -Get(Movement::OpeningOfBite));
    if (kind.startsWith("LowerPart")) return lower;
    if (!kind.startsWith("IncisalPlate")) return {};
    const vec3d pivot = Pivot(Pivots[0]);
    const ToothPose tilted = Rotation(sideways, -Get(Movement::IncisalTableInclination), pivot);
    const ToothPose turned = Rotation(up, -Get(Movement::IncisalTableRotation), pivot);
    // The middle parts turn and tilt with the table, except those on the second axis, which turn
    // without tilting.
    if (!isPaired) return lower * turned * (kind.endsWith("XAxis2") ? ToothPose() : tilted);
    const ToothPose wing =
        Rotation(ahead, -side * Get(Movement::IncisalTableAngleLeft, isRight), Pivot(Pivots[isRight ? 2 : 1]));
    // Of the versions with wing angles, 1, 4 and 8 tilt their wings with the table. 3 has an
    // inclination too, but its wings don't follow it.
    return lower * (IsOneOf({1, 4, 8}) ? tilted : ToothPose()) * wing;
}

// Cuts the name of the insert out of the type: "BennettInsertBlueLeft" gives "Blue". Other parts,
// and inserts without a name such as "BennettInsertLeft", give an empty text.
QString xArticulatorLibrary::InsertOf(const Part& part) {
    static const QRegularExpression insert("^(?:Bennett|Condylar)Insert(.+)(?:Left|Right)$");
    return insert.match(part.type).captured(1);
}

// Of the inserts that share a place, just the chosen one is shown. Parts that aren't named inserts
// are shown, apart from the guides of Stratos, and a named insert without a setting for its side
// stays hidden.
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
