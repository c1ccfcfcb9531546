/*
 * Tries one reader per storage format in a fixed order and returns what the first successful one
 * found, so lines of different formats are never mixed. Each reader turns its files into
 * StoredMargin values and hands them to Add, the single gate for tooth number, point count and
 * finite coordinates. The readers report damage by passing on an empty or NaN-bearing point list,
 * which Add then drops without a message.
 */
#include "VexelCAD/tools/margins/MarginFiles.h"

#include <QDir>
#include <QDomDocument>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <cmath>

#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/tools/margins/FolderFiles.h"

using ml::vec3f;

namespace {

using Margins = std::vector<StoredMargin>;

// Splits the number into quadrant and place: 36 gives 3 and 6, while 0, 19 and 51 are turned down.
// A closed line needs three points. Nothing looks for a tooth that is already there, so one may
// occur twice.
void Add(Margins& margins, StoredMargin margin) {
    const int quadrant = margin.tooth / 10, place = margin.tooth % 10;
    // One sum tests all three: a NaN or an infinity in any coordinate leaves it not finite.
    const auto isSound = [](const vec3f& p) { return std::isfinite(p.x + p.y + p.z); };
    if (quadrant < 1 || quadrant > 4 || place < 1 || place > 8 || margin.points.size() < 3) return;
    if (std::all_of(margin.points.begin(), margin.points.end(), isSound)) margins.push_back(std::move(margin));
}

Margins ReadJson(const QString& folder) {
    Margins margins;
    for (const QFileInfo& file : FilesOfKind(folder, "qvmargin")) {
        const QJsonDocument document = QJsonDocument::fromJson(ReadWhole(file.filePath()));
        QJsonArray teeth = document.array();
        // The teeth may stand in a list or as the members of an object. Whichever the document
        // isn't comes back empty, so both can be read without asking.
        for (const QJsonValue& member : document.object()) teeth.append(member);
        for (const QJsonValue& tooth : teeth) {
            StoredMargin margin{tooth["toothNumber"].toInt()};
            const QJsonArray numbers = tooth["margin"].toArray();
            // An entry that is no number becomes NaN instead of 0, so that Add drops the line
            // rather than keep a false point.
            const auto number = [&](int i) { return static_cast<float>(numbers[i].toDouble(NAN)); };
            // One or two numbers left over at the end are ignored: ten numbers make three points.
            for (int i = 0; i + 2 < numbers.size(); i += 3)
                margin.points.emplace_back(number(i), number(i + 1), number(i + 2));
            Add(margins, std::move(margin));
        }
    }
    return margins;
}

std::optional<vec3f> ReadVector(const QDomElement& element) {
    vec3f value;
    int axis = 0;
    for (const char* const name : {"x", "y", "z"}) {
        bool known = false;
        // A missing child has an empty text, which fails to convert just as a damaged one does. So
        // an absent "Axis" leaves the margin without an axis.
        value[axis++] = element.firstChildElement(name).text().toFloat(&known);
        if (!known) return {};
    }
    return value;
}

/// None when one is damaged: without it the line would take a shortcut.
std::vector<vec3f> ReadPoints(const QDomElement& element) {
    std::vector<vec3f> points;
    const QDomNodeList all = element.elementsByTagName("Vec3");
    for (int i = 0; i < all.size(); ++i) {
        const auto point = ReadVector(all.at(i).toElement());
        if (!point) return {};
        points.push_back(*point);
    }
    return points;
}

Margins ReadTeeth(const QString& folder, const QString& kind) {
    Margins margins;
    for (const QFileInfo& file : FilesOfKind(folder, kind)) {
        const auto document = ReadXmlFile(file.filePath());
        if (!document) continue;
        for (const char* const name : {"ScanTooth", "Tooth"}) {
            const QDomNodeList teeth = document->elementsByTagName(name);
            for (int i = 0; i < teeth.size(); ++i) {
                const QDomElement tooth = teeth.at(i).toElement();
                StoredMargin margin{tooth.firstChildElement("Number").text().toInt()};
                margin.points = ReadPoints(tooth.firstChildElement("PreparationMargin"));
                // Also reached when the first element is there but damaged, since ReadPoints then
                // returns nothing.
                if (margin.points.empty()) margin.points = ReadPoints(tooth.firstChildElement("Margin"));
                margin.axis = ReadVector(tooth.firstChildElement("Axis"));
                Add(margins, std::move(margin));
            }
        }
    }
    return margins;
}

/// A point a line; a line with one number tells how many there are.
std::vector<vec3f> ReadPointLines(const QString& path) {
    std::vector<vec3f> points;
    for (const QByteArray& line : ReadWhole(path).split('\n')) {
        // Simplifying turns tabs and runs of blanks into one blank and removes the carriage return
        // that a Windows line end leaves after the split.
        const QList<QByteArray> numbers = line.simplified().split(' ');
        if (numbers.size() != 3) continue;
        bool known[3];
        const vec3f point(numbers[0].toFloat(&known[0]), numbers[1].toFloat(&known[1]), numbers[2].toFloat(&known[2]));
        if (!known[0] || !known[1] || !known[2]) return {};
        points.push_back(point);
    }
    return points;
}

Margins ReadOrder(const QString& folder) {
    static const QRegularExpression name(R"(\bitero_export_.*_v(\d+))", QRegularExpression::CaseInsensitiveOption);
    QString newest;
    int version = -1;
    for (const QFileInfo& file : FilesOfKind(folder, "xml")) {
        const QRegularExpressionMatch match = name.match(file.completeBaseName());
        // Versions are compared as numbers, so 10 beats 9 although its name sorts first. Of equal
        // versions the first by name stays.
        if (!match.hasMatch() || match.captured(1).toInt() <= version) continue;
        version = match.captured(1).toInt();
        newest = file.filePath();
    }
    Margins margins;
    const auto document = ReadXmlFile(newest);
    if (!document) return margins;
    const QDomNodeList objects = document->elementsByTagName("Object");
    for (int i = 0; i < objects.size(); ++i) {
        const QDomElement object = objects.at(i).toElement();
        if (object.attribute("ObjectType") != "Line" || object.attribute("SubType") != "Margin") continue;
        const int n = object.attribute("AdaId").toInt();  // 1 to 32, from the upper right around to the lower right
        // Each branch covers one quadrant: 1 to 8 give 18 down to 11, 9 to 16 give 21 to 28, 17 to
        // 24 give 38 down to 31, and 25 to 32 give 41 to 48. So 20 is tooth 35.
        const int tooth = n <= 8 ? 19 - n : n <= 16 ? 12 + n : n <= 24 ? 55 - n : 16 + n;
        // The order may only name files beside it.
        const QString beside = QFileInfo(object.attribute("FileName")).fileName();
        if (n >= 1 && n <= 32 && !beside.isEmpty()) Add(margins, {tooth, ReadPointLines(folder + "/" + beside)});
    }
    return margins;
}

Margins ReadXyz(const QString& folder) {
    Margins margins;
    // These files hold nothing but points, so the tooth comes from the name; without a number it
    // is 0, which Add drops.
    for (const QFileInfo& file : FilesOfKind(folder, "xyz"))
        Add(margins, {LastNumber(file.completeBaseName()), ReadPointLines(file.filePath())});
    return margins;
}

}  // namespace

Result<Margins> ReadMarginFiles(const QString& folder) {
    // The readers are wrapped in functions so that a later one doesn't touch the folder unless the
    // earlier ones came back empty, be it for lack of files or because all were damaged.
    for (const auto& read : std::initializer_list<std::function<Margins()>>{
             [&] { return ReadJson(folder); }, [&] { return ReadTeeth(folder, "scaninfo"); },
             [&] { return ReadTeeth(folder, "constructioninfo"); }, [&] { return ReadOrder(folder); },
             [&] { return ReadXyz(folder); }})
        if (Margins margins = read(); !margins.empty()) return margins;
    return Fail(Failure::Kind::NotFound, QObject::tr("The folder holds no margin lines.").toStdString());
}
