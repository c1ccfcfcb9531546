/*
 * Turns a folder of files into dentures: the teeth with their margins and axes, and the files or
 * surfaces that hold the shapes. Read gathers what it finds in a map by base name, so that several
 * files can fill one denture. XML descriptions go through ReadInfo to ReadTooth and ReadFile;
 * without such descriptions, ReadPoints hands blocks of a text file to TakeBlock, and the surfaces
 * are recognized by their file names. Both ways enter teeth through Add, which keeps one entry for
 * a number. Unreadable input leaves gaps instead of raising an error, and Read drops dentures that
 * are too incomplete at the end.
 */
#include "VexelCAD/reconstructions/dentures/ForeignDenture.h"

#include <QDir>
#include <QDomDocument>
#include <QRegularExpression>
#include <algorithm>

#include "VexelCAD/library/teeth/ToothNumbers.h"

using ml::vec3f;

namespace {

// Endings of the STL names. Without the underscore they are the keys of `surfaces`, and Read wants
// all four of them where no files are listed.
constexpr const char* Surfaces[]{"_BaseBottom", "_BasePockets", "_BaseTop", "_TopCaps"};

/// Visits all elements below, depth first; false: not those below this one.
void Visit(const QDomElement& parent, const std::function<bool(const QDomElement&)>& visit) {
    for (QDomElement child = parent.firstChildElement(); !child.isNull(); child = child.nextSiblingElement())
        if (visit(child)) Visit(child, visit);
}

// Doesn't look inside a match, so an element of the same name nested in another isn't listed
// again.
std::vector<QDomElement> FindAll(const QDomElement& parent, const QString& name) {
    std::vector<QDomElement> found;
    Visit(parent, [&](const QDomElement& child) {
        if (child.tagName() == name) found.push_back(child);
        return child.tagName() != name;
    });
    return found;
}

/// Nothing when a part is missing, or isn't a number.
std::optional<vec3f> PlaceIn(const QDomElement& element) {
    vec3f place;
    for (int axis = 0; const char* const name : {"x", "y", "z"}) {
        const auto found = FindAll(element, name);
        bool isNumber = false;
        if (!found.empty()) place[axis++] = found.front().text().toFloat(&isNumber);
        if (!isNumber) return {};
    }
    return place;
}

// One unreadable point empties the whole curve, since a margin with a gap would have another
// shape.
std::vector<vec3f> CurveIn(const QDomElement& element) {
    std::vector<vec3f> curve;
    for (const QDomElement& one : FindAll(element, "Vec3")) {
        const auto place = PlaceIn(one);
        if (!place) return {};
        curve.push_back(*place);
    }
    return curve;
}

/// Column by column.
std::optional<teeth::ToothPose> MatrixIn(const QDomElement& element) {
    // Cells are taken in the order of the document; their names just tell them from other
    // elements. Each column takes three of four values: column 1 reads values 4 to 6 and passes
    // over 7.
    std::vector<double> values;
    bool isWhole = true;
    static const QRegularExpression cell("^_[0-3][0-3]$");
    Visit(element, [&](const QDomElement& child) {
        bool isNumber = true;
        if (cell.match(child.tagName()).hasMatch() && values.size() < 16)
            values.push_back(child.text().toDouble(&isNumber));
        isWhole = isWhole && isNumber;
        return true;
    });
    if (values.size() < 16 || !isWhole) return {};
    const auto column = [&](int i) { return ml::vec3d(values[4 * i], values[4 * i + 1], values[4 * i + 2]); };
    return teeth::ToothPose{column(0), column(1), column(2), column(3)};
}

// What comes before the first valid Number is skipped, as there is no tooth yet to put it in. A
// later valid Number switches to that tooth.
void ReadTooth(const QDomElement& element, ForeignDenture& denture) {
    ForeignDenture::Tooth* own = nullptr;
    Visit(element, [&](const QDomElement& child) {
        const QString name = child.tagName();
        if (name == "Number" && teeth::IsToothNumber(child.text().toInt())) own = &denture.Add(child.text().toInt());
        if (!own) return true;
        if (name == "ProstheticBasePocketMargin") own->pocket = CurveIn(child);
        if (name == "AxisProstheticBasePocket") own->axis = PlaceIn(child);
        if (name == "Center") own->origin = PlaceIn(child);
        if (name == "AxisProstheticBase") own->off = PlaceIn(child);
        return true;
    });
}

void ReadFile(const QDomElement& element, const QDir& folder, ForeignDenture& denture) {
    ForeignDenture::File* own = nullptr;
    Visit(element, [&](const QDomElement& child) {
        const QString name = child.tagName();
        if (name == "Filename") {
            const QString path = QDir::cleanPath(folder.filePath(child.text()));
            // Nothing from elsewhere on this computer.
            const bool isInside = path.startsWith(QDir::cleanPath(folder.path()) + '/');
            // Each Filename begins a new entry, to which the elements after it belong. The slash
            // in the test matters: for a folder /a/case, it turns down /a/case2/x.stl as well as
            // ../x.stl. Such a file keeps its entry, with an empty path.
            own = &denture.files.emplace_back(ForeignDenture::File{isInside ? path : QString(), {}, {}, {}});
        }
        if (!own) return true;
        if (name == "PartType") own->type = child.text();
        if (name == "ZRotationMatrix")
            if (const auto turn = MatrixIn(child)) own->turn = turn;
        if (name == "ToothNumbers")
            for (const QDomElement& number : FindAll(child, "int")) {
                bool isNumber = false;
                // The number is added before it is known to be one, and taken off again if not.
                // That ends this list: 11, x, 12 leaves just 11.
                own->teeth.push_back(number.text().toInt(&isNumber));
                if (isNumber) continue;
                own->teeth.pop_back();
                break;
            }
        return true;
    });
}

void ReadInfo(const QFileInfo& info, ForeignDenture& denture) {
    QFile file(info.filePath());
    QDomDocument document;
    if (!file.open(QIODevice::ReadOnly) || !document.setContent(&file)) return;
    const auto root = document.documentElement();
    for (const QDomElement& list : FindAll(root, "Teeth"))
        for (const QDomElement& tooth : FindAll(list, "Tooth")) ReadTooth(tooth, denture);
    for (const QDomElement& list : FindAll(root, "ConstructionFileList"))
        for (const QDomElement& one : FindAll(list, "ConstructionFile")) ReadFile(one, info.dir(), denture);
}

/// Teeth have their American numbers there.
int ToothOf(const QString& american) {
    // Searches all 32 teeth for the one with this American number. The 0 at the end means none,
    // and TakeBlock relies on it.
    const int number = american.toInt();
    for (int order = 0; order < 32; ++order)
        if (teeth::AmericanNumberOf(teeth::NumberOf(order)) == number) return teeth::NumberOf(order);
    return 0;
}

void TakeBlock(const QString& name, const std::vector<vec3f>& points, ForeignDenture& denture) {
    // A block M8 with two points is the axis of tooth 8, from its origin towards the second point;
    // a block 8 is its pocket's margin. M8 with three points is no axis, and its name is no number
    // either, so it is ignored.
    const bool isAxis = name.startsWith('M') && points.size() == 2;
    if (const int tooth = ToothOf(isAxis ? name.mid(1) : name)) {
        ForeignDenture::Tooth& own = denture.Add(tooth);
        if (!isAxis) return void(own.pocket = points);
        own.origin = points[0];
        own.axis = normalized(points[1] - points[0]);
    } else if (name.toUpper() == "Q" && !denture.teeth.empty()) {
        // Goes to the tooth that was added last, so this block depends on the order in the file.
        // Its own points aren't used.
        denture.teeth.back().off = vec3f(0, 0, 1);
    }
}

void ReadPoints(const QFileInfo& info, ForeignDenture& denture) {
    QFile file(info.filePath());
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) return;
    QString block;
    std::vector<vec3f> points;
    static const QRegularExpression begin("^BEGIN_(\\w+)"), end("^END_(\\w+)");
    while (!file.atEnd()) {
        const QString line = QString::fromLatin1(file.readLine()).trimmed();
        if (const auto begins = begin.match(line); begins.hasMatch()) {
            block = begins.captured(1);
            points.clear();
        } else if (const auto ends = end.match(line); ends.hasMatch()) {
            // A block counts if it has points and ends with the name it began with. Another BEGIN
            // before that discards what was collected.
            if (!points.empty() && ends.captured(1) == block) TakeBlock(block, points, denture);
            block.clear();
        } else if (!block.isEmpty()) {
            const QStringList words = line.simplified().split(' ');
            vec3f place;
            // Lines with fewer than three words, or with something else than numbers in front, are
            // passed over; words after the third are ignored.
            bool isPlace = words.size() >= 3;
            for (int i = 0; i < 3 && isPlace; ++i) place[i] = words[i].toFloat(&isPlace);
            if (isPlace) points.push_back(place);
        }
    }
}

QFileInfoList FilesOf(const QString& folder, const QStringList& names) {
    // Sorted by name, so that results don't depend on the order in which the disk lists the files.
    return QDir(folder).entryInfoList(names, QDir::Files | QDir::NoSymLinks, QDir::Name | QDir::IgnoreCase);
}

}  // namespace

ForeignDenture::Tooth* ForeignDenture::Find(int number) {
    const auto found = std::ranges::find(teeth, number, &Tooth::number);
    return found == teeth.end() ? nullptr : &*found;
}

// The reference points into the vector `teeth`, and may be invalid once another tooth is added.
ForeignDenture::Tooth& ForeignDenture::Add(int number) {
    if (Tooth* const known = Find(number)) return *known;
    teeth.emplace_back().number = number;
    return teeth.back();
}

std::vector<ForeignDenture> ForeignDenture::Read(const QString& folder) {
    std::map<QString, ForeignDenture> all;
    // The entry exists even if the description can't be read, and then the point files below
    // aren't tried.
    for (const QFileInfo& info : FilesOf(folder, {"*.constructioninfo"}))
        ReadInfo(info, all[info.baseName().toLower()]);
    if (all.empty())
        for (const QFileInfo& info : FilesOf(folder, {"*.pts", "*.stl"})) {
            // All that follows the first dot: jaw.old.stl has the suffix old.stl, and is not
            // taken.
            const QString type = info.completeSuffix().toLower();
            QString name = info.baseName(), surface;
            for (const QString ending : Surfaces)
                if (surface.isEmpty() && name.endsWith(ending, Qt::CaseInsensitive)) {
                    // Case1_BaseTop.stl gives the surface BaseTop and the name Case1, and so joins
                    // Case1.pts. The key is spelled as in the table, however the file is written.
                    surface = ending.mid(1);
                    name.chop(ending.size());
                }
            if (type == "stl" && !surface.isEmpty()) all[name.toLower()].surfaces[surface] = info.filePath();
            if (type == "pts") ReadPoints(info, all[name.toLower()]);
        }
    std::vector<ForeignDenture> whole;
    // A denture needs a tooth, and besides that a listed file or all four surfaces; three surfaces
    // aren't enough.
    for (auto& [name, denture] : all)
        if (!denture.teeth.empty() && (!denture.files.empty() || denture.surfaces.size() == std::size(Surfaces)))
            whole.push_back(std::move(denture));
    return whole;
}

QStringList ForeignDenture::DescriptionsIn(const QString& folder) {
    QStringList paths;
    // Point files count just where there are no XML descriptions, as in Read.
    for (const char* const kind : {"*.constructioninfo", "*.pts"})
        if (paths.isEmpty())
            for (const QFileInfo& info : FilesOf(folder, {kind})) paths << info.filePath();
    return paths;
}

QString ForeignDenture::NameOf(const QString& folder) {
    QString name;
    for (const QString& path : DescriptionsIn(folder)) {
        const QString own = QFileInfo(path).baseName();
        int same = 0;
        while (same < std::min(name.size(), own.size()) && name[same] == own[same]) ++same;
        // Keeps the beginning that the names share: Case_Lower and Case_Upper give Case_, and then
        // Case without the underscore. Where nothing is shared the later name replaces the
        // earlier.
        name = name.isEmpty() || same == 0 ? own : own.left(same);
    }
    while (name.endsWith('_')) name.chop(1);
    return name;
}
