/*
 * Reads a jaw recorder's file, XML or JSON, into xMovements. Both formats are wrapped in Node, so
 * one set of Read functions walks either tree: each takes the names it knows and descends into the
 * rest with the same target, so extra levels of nesting don't matter. Lost points are first kept
 * as NaN to hold their place; Import then has Align drop those moments from all tracks, and leaves
 * out movements without tracks. GetRest later picks the marks at rest from the result.
 */
#include <QDomDocument>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QObject>
#include <cmath>
#include <functional>
#include <limits>

#include "VexelCAD/io/movements/xMovements.h"

#include "VexelCAD/io/ReadXml.h"

using ml::vec3f;

namespace {

/// An element of such a file. In JSON the members of an object are its children, and so is each entry of a list.
class Node {
public:
    explicit Node(const QDomElement& element) : m_name(element.tagName()), m_element(element) {}
    Node(const QString& name, const QJsonValue& value) : m_name(name), m_value(value) {}

    const QString& Name() const { return m_name; }
    QString Text() const { return m_element.isNull() ? m_value.toVariant().toString() : m_element.text().trimmed(); }
    // A JSON number is taken as it is; a text, in either format, has to parse as one. Infinity and
    // NaN count as no number, which leaves NaN free as the sign of a lost point.
    std::optional<float> Number() const {
        bool isNumber = false;
        const float number = m_value.isDouble() ? static_cast<float>(m_value.toDouble()) : Text().toFloat(&isNumber);
        return (isNumber || m_value.isDouble()) && std::isfinite(number) ? std::optional(number) : std::nullopt;
    }
    // Only one of the two loops finds anything, since a node has either an element or a JSON
    // value. Lists are flattened: a member track that holds [A, B] calls use twice with the name
    // track, just as two sibling elements in XML do.
    void ForEach(const std::function<void(const Node&)>& use) const {
        for (QDomElement child = m_element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement())
            use(Node(child));
        const QJsonObject members = m_value.toObject();
        for (auto member = members.begin(); member != members.end(); ++member) {
            if (!member->isArray()) {
                use({member.key(), *member});
                continue;
            }
            for (const QJsonValue& entry : member->toArray()) use({member.key(), entry});
        }
    }

private:
    QString m_name;
    QDomElement m_element;
    QJsonValue m_value;
};

/// The place of a text in a list of known ones; -1 for others.
int Find(const QStringList& known, const QString& text) {
    // Only the text is lowered, so the known names must be in lower case.
    return known.indexOf(text.toLower());
}

/// Its x, y and z, or three numbers whatever their names.
std::optional<vec3f> ReadPoint(const Node& node) {
    // all keeps the order of the file, named that of the axes. Children in the order z, x, y thus
    // still come out as x, y, z, and a fourth child does no harm. all is used only if named has a
    // gap, and then needs exactly three children.
    std::vector<std::optional<float>> all, named(3);
    node.ForEach([&](const Node& one) {
        all.push_back(one.Number());
        if (const int axis = Find({"x", "y", "z"}, one.Name()); axis >= 0)
            named[static_cast<std::size_t>(axis)] = all.back();
    });
    for (const auto& values : {named, all})
        if (values.size() == 3 && values[0] && values[1] && values[2]) return vec3f(*values[0], *values[1], *values[2]);
    return std::nullopt;
}

// The place in the list becomes the value of the enum, so the order here must not change:
// "Opening" gives 4, an unknown text -1.
TMovementType ReadType(const Node& node) {
    return TMovementType{Find({"protrusion", "retrusion", "lateral_lt", "lateral_rt", "opening"}, node.Text())};
}

void Read(const Node& node, xMovementTrack& track) {
    node.ForEach([&](const Node& one) {
        if (one.Name() == "id") return void(track.id = one.Text());
        if (one.Name() == "type") return void(track.type = ReadType(one));
        if (one.Name() == "frequency") return void(track.frequency = one.Number().value_or(track.frequency));
        if (one.Name() != "quants") return Read(one, track);
        // A quant that can't be read still takes its place. Otherwise the later points of this
        // track would move up and no longer match those of the same moment in other tracks.
        constexpr float Missing = std::numeric_limits<float>::quiet_NaN();
        one.ForEach([&](const Node& quant) {
            if (quant.Name() == "quant")
                track.points.push_back(ReadPoint(quant).value_or(vec3f(Missing, Missing, Missing)));
        });
    });
}

/// Tracks tell the same moments: what one of them lacks none of them keeps.
void Align(xMovement& movement) {
    constexpr std::size_t Least = 3;
    auto& tracks = movement.tracks;
    // Short tracks go first, or one with a single point would cut all the others down to one
    // moment as well.
    std::erase_if(tracks, [](const xMovementTrack& track) { return track.points.size() < Least; });
    if (tracks.empty()) return;
    const std::size_t count =
        std::ranges::min_element(tracks, {}, [](const auto& track) { return track.points.size(); })->points.size();
    // Tracks are cut to the shortest, then thinned to the moments at which all of them have a
    // point. With four moments and the second lost in one track, whole is 0, 2, 3. Looking at x is
    // enough, as a lost point is NaN in all three.
    std::vector<std::size_t> whole;
    for (std::size_t i = 0; i < count; ++i)
        if (std::ranges::none_of(tracks, [i](const auto& track) { return std::isnan(track.points[i].x); }))
            whole.push_back(i);
    for (xMovementTrack& track : tracks) {
        std::vector<vec3f> points;
        for (const std::size_t i : whole) points.push_back(track.points[i]);
        track.points = std::move(points);
    }
    // Import drops a movement that is left without tracks.
    if (whole.size() < Least) tracks.clear();
}

void Read(const Node& node, xMovement& movement) {
    node.ForEach([&](const Node& one) {
        if (one.Name() == "id") return void(movement.id = one.Text());
        if (one.Name() == "type") return void(movement.type = ReadType(one));
        if (one.Name() != "tracks") return Read(one, movement);
        one.ForEach([&](const Node& track) {
            if (track.Name() == "track") Read(track, movement.tracks.emplace_back());
        });
    });
}

void Read(const Node& node, xPosition& position) {
    node.ForEach([&](const Node& one) {
        if (one.Name() == "id") return void(position.id = one.Text());
        if (one.Name() == "type")
            return void(position.type = TMovementPositionType{
                            Find({"bite_fork", "habitual_occlusion", "rest_position", "scan_position"}, one.Text())});
        // mark and mark_1 pass; marker doesn't, and is only searched for marks inside it.
        if (one.Name().section('_', 0, 0) != "mark") return Read(one, position);
        if (const auto point = ReadPoint(one)) position.points.push_back(*point);
    });
}

void Read(const Node& node, xMovements& recording) {
    static const std::map<QString, QString xMovements::*> texts{{"program", &xMovements::program},
                                                                {"program_version", &xMovements::programVersion},
                                                                {"bite_fork_name", &xMovements::biteForkName},
                                                                {"bite_fork_id", &xMovements::biteForkId}},
        ofPatient{{"first_name", &xMovements::patientFirstName},
                  {"last_name", &xMovements::patientLastName},
                  {"born", &xMovements::patientBorn},
                  {"sex", &xMovements::patientSex}};
    const auto take = [&](const auto& known, const Node& one) {
        const auto text = known.find(one.Name());
        if (text != known.end()) recording.*text->second = one.Text();
        return text != known.end();
    };
    node.ForEach([&](const Node& one) {
        if (take(texts, one)) return;
        if (one.Name() == "coordinate_system") {
            recording.coordinateSystem = Find({"bite_fork"}, one.Text());
        } else if (one.Name() == "patient") {
            one.ForEach([&](const Node& text) { take(ofPatient, text); });
        } else if (one.Name() == "movements") {
            one.ForEach([&](const Node& movement) {
                if (movement.Name() == "movement") Read(movement, recording.movements.emplace_back());
            });
        } else if (one.Name() == "positions") {
            one.ForEach([&](const Node& position) {
                if (position.Name() == "position") Read(position, recording.positions.emplace_back());
            });
        } else if (one.Name() == "upper_position") {
            Read(one, recording.upperPosition.emplace());
        } else {
            Read(one, recording);
        }
    });
}

}  // namespace

Result<xMovements> xMovements::Import(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return Fail(Failure::Kind::Io, QObject::tr("%1 can't be read: %2").arg(path, file.errorString()).toStdString());
    const QByteArray content = file.readAll();
    const auto damaged = [&](const QString& why) {
        return Fail(Failure::Kind::BadFile, QObject::tr("%1 is damaged: %2").arg(path, why).toStdString());
    };
    // The free functions need the :: below, because in a member of xMovements the plain name finds
    // xMovements::Read.
    xMovements recording;
    // The content decides, not the suffix: a JSON recording has an object at its top, so its first
    // character after blanks is a brace.
    if (content.trimmed().startsWith('{')) {
        QJsonParseError error;
        const QJsonDocument document = QJsonDocument::fromJson(content, &error);
        if (document.isNull()) return damaged(error.errorString());
        ::Read(Node({}, document.object()), recording);
    } else {
        QString error;
        const auto document = ReadXml(content, &error);
        if (!document) return damaged(error);
        ::Read(Node(document->documentElement()), recording);
    }
    for (xMovement& movement : recording.movements) Align(movement);
    std::erase_if(recording.movements, [](const xMovement& movement) { return movement.tracks.empty(); });
    if (recording.movements.empty())
        return Fail(Failure::Kind::BadFile, QObject::tr("%1 has no jaw movements.").arg(path).toStdString());
    return recording;
}

// Only system 2 looks through the positions, where the first scan position wins; without one it
// gets the upper position like the other systems. The pointer leads into this object, so it
// doesn't outlive it or a change of its positions.
const xPosition* xMovements::GetRest(int system) const {
    constexpr int ScansItself = 2;  // and tells where the marks were meanwhile
    if (system == ScansItself)
        for (const xPosition& position : positions)
            if (position.type == TMovementPositionType::ScanPosition) return &position;
    return upperPosition ? &*upperPosition : nullptr;
}
