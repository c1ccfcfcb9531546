/*
 * Generates two articulators and a bite fork from plain shapes. An Articulator object gathers
 * parameters as XML in memory while its parts go to STL files at once, and Finish adds the list of
 * parts and stores the description. AddFrame supplies what both articulators share, and each adds
 * its own guides after it. The condyles lie at height zero, the front at y = Reach and the lower
 * member at -Height.
 */
#include <QXmlStreamWriter>

#include "VexelCAD/catalogues/generator/Solid.h"
#include "VexelCAD/catalogues/generator/generic.h"
#include "VexelCAD/catalogues/xMovementMarkerLibrary.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/files/WriteFile.h"

namespace {

// These go into the description and also shape the meshes, so a change here keeps the two in
// agreement.
constexpr double Reach = 100, Width = 110, Height = 100, Table = 14;  // mm
constexpr double Condyle = 5;                                         // its radius

class Articulator {
public:
    // The root element stays open for the Add methods; Finish closes it.
    Articulator(const QString& folder, const char* version) : m_folder(folder), m_xml(&m_text) {
        m_xml.setAutoFormatting(true);
        m_xml.writeStartDocument();
        m_xml.writeStartElement("ArticulatorLibrary");
        m_xml.writeTextElement("ArticulatorVersion", version);
        // The first pair fixes the type of the list, and the braces after it follow.
        for (const auto& [name, length] : {std::pair("AnteriorPosteriorDistance", Reach),
                                           {"IntercondylarDistance", Width},
                                           {"HeightUpperArticulatorPart", Height},
                                           {"HeightFrontPlate", Table}})
            m_xml.writeTextElement(name, QString::number(length));
    }
    // The usual value comes first in the arguments, before the two bounds.
    void AddRange(const QString& name, double usual, double least, double most) {
        m_xml.writeStartElement(name);
        for (const auto& [element, value] : {std::pair("Value", usual), {"MinValue", least}, {"MaxValue", most}})
            m_xml.writeTextElement(element, QString::number(value));
        m_xml.writeEndElement();
    }
    void AddPoint(const QString& name, const ml::vec3d& point) {
        m_xml.writeStartElement(name);
        for (const auto& [element, value] : {std::pair("x", point.x), {"y", point.y}, {"z", point.z}})
            m_xml.writeTextElement(element, QString::number(value));
        m_xml.writeEndElement();
    }
    void AddText(const QString& name, const QString& text) { m_xml.writeTextElement(name, text); }
    void AddPart(const QString& type, const Solid& body) {
        // UpperPart1 goes to upperpart1.stl. Types that differ only in case, or in a dot against
        // an underscore, would share a file.
        const QString file = QString(type).replace('.', '_').toLower() + ".stl";
        // After one failure no further part is written, and Finish returns false.
        m_isWhole = m_isWhole && body.Write(m_folder + '/' + file);
        m_parts.emplace_back(type, file);
    }
    /// The description comes last, so that no half articulator is ever found.
    bool Finish() {
        m_xml.writeStartElement("ArticulatorParts");
        for (const auto& [type, file] : m_parts) {
            m_xml.writeStartElement("ArticulatorPart");
            m_xml.writeTextElement("Type", type);
            m_xml.writeTextElement("Filename", file);
            m_xml.writeEndElement();
        }
        // Also closes the list of parts and the root, which are still open. The text is complete
        // only after this.
        m_xml.writeEndDocument();
        return m_isWhole && WriteFile(m_folder + "/articulator.xml", m_text).has_value();
    }

private:
    QString m_folder;
    // Declared before the writer, which is constructed with its address.
    QByteArray m_text;
    QXmlStreamWriter m_xml;
    // Kept until Finish, because parts and parameters are added in turns but the parts form one
    // element in the file.
    std::vector<std::pair<QString, QString>> m_parts;
    bool m_isWhole = true;
};

/// Two members that meet at the condyles and, in front, at a needle on a table.
void AddFrame(Articulator& to) {
    constexpr double TeethMeet = 60;  // above the table's member
    to.AddPoint("ArticulationPlaneLegLeft", {-40, 0, TeethMeet});
    to.AddPoint("ArticulationPlaneLegRight", {40, 0, TeethMeet});
    to.AddPoint("ArticulationPlaneIncisalNeedle", {0, 0, TeethMeet});
    to.AddRange("ProtrusionParam", 0, 0, 12);
    to.AddRange("RetrusionParam", 0, 0, 2);
    to.AddRange("HeightIncisalNeedleOffsetParam", 0, -5, 15);
    to.AddRange("TiltFrontplateParam", 0, -10, 60);
    for (const char* const side : {"Left", "Right"}) {
        to.AddRange(QString("Laterotrusion%1Param").arg(side), 0, 0, 12);
        to.AddRange(QString("BennettAngle%1Param").arg(side), 10, 0, 30);
        to.AddRange(QString("TiltCondylarGuide%1Param").arg(side), 35, -15, 75);
    }
    // Counting `at` as the middle of a box, both bars span 13 to 19 in height, and the plate of
    // UpperPart2 ends at 13, right under them.
    to.AddPart("UpperPart1", Solid().Box({130, 12, 6}, {0, -4, 16}).Box({14, 116, 6}, {0, 48, 16}));
    to.AddPart("UpperPart2", Solid().Box({56, 44, 4}, {0, 46, 11}));
    // The needle is 108 long around -32, so it runs from 22 down to -86, which is Table above the
    // lower member's top at -100.
    to.AddPart("IncisalNeedleMain", Solid().Rod(3, Height - Table + 22, {0, Reach, (22 - Height + Table) / 2}));
    to.AddPart("LowerPart1", Solid().Box({124, 132, 8}, {0, 46, -Height - 4}));
    Solid posts;
    // Each post reaches from the lower member at -100 up to zero, where the ball sits around its
    // end, 55 to the side.
    for (const double side : {-Width / 2, Width / 2})
        posts.Box({7, 9, Height}, {side, 0, -Height / 2}).Ball(Condyle, {side, 0, 0});
    to.AddPart("LowerPart2", posts);
    to.AddPart("LowerPart3", Solid().Box({56, 44, 4}, {0, 46, -Height + 2}));
    to.AddPart("IncisalPlateMain", Solid().Box({16, 32, 5}, {0, 0, -2.5}));
}

/// With guides that are set by their angles.
bool WriteAdjustable(const QString& folder) {
    Articulator made(folder, "AmannGirrbachArtexCRIndividual");
    AddFrame(made);
    for (const auto& [name, side] : {std::pair("Left", -1.), {"Right", 1.}}) {
        made.AddRange(QString("ImmediateSideShift%1Param").arg(name), 0, 0, 1.5);
        made.AddRange(QString("RotationFrontplateY%1Param").arg(name), 0, 0, 45);
        // The underside lies at Condyle, so the guide rests on top of the ball.
        made.AddPart(QString("CondylarGuide") + name, Solid().Box({16, 28, 3}, {0, 2, Condyle + 1.5}));
        // The minus sign puts the insert on the inner side of its condyle: at x = 7 for the left
        // one, whose side is -1.
        made.AddPart(QString("BennettInsert") + name, Solid().Box({3, 24, 9}, {-side * 7, 2, 2}));
        made.AddPart(QString("RetrusionInsert") + name, Solid().Box({10, 3, 8}, {side * Width / 2, -11, 1}));
        // Spans 8.5 to 20.5 to the side, which leaves 0.5 to the middle plate that ends at 8.
        made.AddPart(QString("IncisalPlateMain") + name, Solid().Box({12, 32, 5}, {side * 14.5, 0, -2.5}));
    }
    return made.Finish();
}

/// With guides of several forms, of which one is built in.
bool WriteWithInserts(const QString& folder) {
    Articulator made(folder, "SAMSAM3Adjustable");
    AddFrame(made);
    made.AddRange("RotationFrontplateZParam", 0, -15, 15);
    for (const auto& [name, side] : {std::pair("Left", -1.), {"Right", 1.}}) {
        // The colours named here have to be among those written below.
        made.AddText(QString("BennettInsert%1Param").arg(name), "Green");
        made.AddText(QString("CondylarInsert%1Param").arg(name), "White");
        // The outer face stays at 9 while the inner one moves away from the condyle: Blue starts
        // at 5 and is 4 thick, Red starts at 5.75 and is 3.25 thick.
        double play = 0;
        for (const char* const color : {"Blue", "Green", "Metal", "Red"}) {
            const double from = Condyle + play, to = Condyle + 4;
            made.AddPart(QString("BennettInsert") + color + name,
                         Solid().Box({to - from, 24, 9}, {-side * (from + to) / 2, 2, 2}));
            play += 0.25;
        }
        // They bulge in front of the condyle, the one more, the other less.
        constexpr double Bulge = 10;
        // Counts up after each use, so the lowest point of the bulge is at 5 for Green, 4 for Red
        // and 3 for White.
        double lower = 0;
        for (const char* const color : {"Green", "Red", "White"})
            made.AddPart(QString("CondylarInsert") + color + name,
                         Solid()
                             .Box({16, 28, 3}, {0, 2, Condyle + 1.5})
                             .Rod(Bulge, 16, {0, 18, Condyle + Bulge - lower++}, true));
    }
    return made.Finish();
}

/// A plate between the teeth with a handle, on which three balls are followed. They also tell above from below.
bool WriteBiteFork(const QString& folder) {
    Solid fork;
    // The pieces overlap so that they unite: the plate ends at y = 17 and the handle begins at 15,
    // then runs to 55 into the crossbar, which begins at 54.5.
    fork.Box({46, 34, 2}, {0, 0, 0}).Box({8, 40, 2}, {0, 35, 0}).Box({40, 3, 3}, {0, 56, 0});
    // The middle ball is 12 higher than the outer two, so the triangle looks different upside
    // down.
    for (const double side : {-20., 0., 20.}) fork.Ball(3, {side, 58, side == 0 ? 12. : 0.});
    // This rod carries the raised ball, from the crossbar up to its centre.
    const auto whole = fork.Rod(1, 12, {0, 57, 6}).Make();
    if (!whole) return false;
    xMovementMarkerLibrary marker;
    marker.name = "Bite Fork";
    marker.coordinateSystem = 0;
    // Each gets a copy of its own, so a change to one leaves the other as it was.
    for (auto* const mesh : {&marker.mesh, &marker.meshDecoration}) {
        *mesh = std::shared_ptr<xPolyData>(MakePolyData());
        (*mesh)->DeepCopy(whole->get());
    }
    return marker.Save(folder).has_value();
}

}  // namespace

// Stops at the first failure; what was written before it stays.
bool WriteArticulators(const QString& folder) {
    return WriteAdjustable(folder + "/articulator_libraries/Generic, Angles") &&
           WriteWithInserts(folder + "/articulator_libraries/Generic, Inserts") &&
           WriteBiteFork(folder + "/movement_markers/bite_fork");
}
