#include <QDebug>
#include <QDir>
#include <QXmlStreamWriter>
#include <cmath>

#include "VexelCAD/io/implants/generator/bodies.h"
#include "foundation/files/WriteFile.h"
#include "stllib/store/stl.h"

namespace {

using generic::Connection;

struct Size {
    double diameter, length;
};
struct Line {
    const char *folder, *name, *geometry, *connection;
    generic::Shape shape;
    Connection fit;
    std::vector<Size> sizes;
};
const std::vector<Line> kLines = {{"generic_conical",
                                   "Conical Tapered",
                                   "conical",
                                   "Conical",
                                   generic::Shape::Tapered,
                                   Connection::Conical,
                                   {{3.5, 11.5}, {4.0, 11.5}, {4.5, 11.5}, {5.0, 10}}},
                                  {"generic_internal_hex",
                                   "Internal Hex Parallel",
                                   "internal",
                                   "Internal Hex",
                                   generic::Shape::Parallel,
                                   Connection::InternalHex,
                                   {{3.75, 11.5}, {4.2, 11.5}, {5.0, 10}}}};

/// Writes elements of a description, and the meshes that it names.
class Library {
public:
    explicit Library(const QDir& folder) : m_folder(folder), m_xml(&m_text) {
        m_xml.setAutoFormatting(true);
        m_xml.writeStartDocument();
    }
    void Open(const char* name) { m_xml.writeStartElement(name); }
    void Close() { m_xml.writeEndElement(); }
    void Add(const char* name, const QString& text) { m_xml.writeTextElement(name, text); }
    void Add(const char* name, double value) { Add(name, QString::number(value)); }
    void AddVector(const char* name, double x, double y, double z) {
        Open(name);
        Add("x", x);
        Add("y", y);
        Add("z", z);
        Close();
    }
    void AddLimit(const char* name, double least, double most) {
        Open(name);
        Add("Min", least);
        Add("Max", most);
        Close();
    }
    void AddRange(const char* name, double value, double least, double most, double step) {
        Open(name);
        Add("Value", value);
        Add("MinValue", least);
        Add("MaxValue", most);
        Add("StepValue", step);
        Close();
    }
    void AddMesh(const char* name, const QString& file, const generic::Mesh& mesh) {
        Add(name, file);
        m_isWhole = WriteFile(m_folder.filePath(file), stllib::writeStl(mesh)) && m_isWhole;
    }
    /// The description comes last, so that no half library is ever found.
    bool Finish() {
        m_xml.writeEndDocument();
        return m_isWhole && WriteFile(m_folder.filePath("config.xml"), m_text);
    }

private:
    QDir m_folder;
    QByteArray m_text;
    QXmlStreamWriter m_xml;
    bool m_isWhole = true;
};

bool Write(const Line& line, const QDir& folder) {
    Library library(folder);
    library.Open("ImplantLibraryEntry");
    library.Add("Producer", "Generic");
    library.Add("SystemName", line.name);
    library.Add("DisplayInformation", "Generic");
    library.Add("DisplayInformation", QString("%1, %2").arg(line.name, line.connection));
    library.Add("GeometryType", line.geometry);
    library.Add("IsWithRotationLock", "true");
    library.Add("IsScrewRetained", "true");
    library.Add("RotationLockCount", 6);
    library.Add("ImplantRotationStep", 60);
    library.AddVector("AxisOcclusal", 0, 0, 1);
    library.AddVector("AxisAsymmetric", 1, 0, 0);
    library.AddVector("AxisScrewChannel", 0, 0, 1);
    library.AddVector("RegistrationClickCenter", 0, 0, line.fit == Connection::Conical ? 10 : 8.8);
    library.Add("AngulatedScrewChannelDiameter", 2.6);
    library.Add("AxisScrewChannelMinUserAngle", 0);
    library.Add("AxisScrewChannelMaxUserAngle", 25);
    library.AddLimit("HeightAbutmentLimit", 4, 14);
    library.AddLimit("HeightAbutmentPostLimit", 3, 10);
    library.AddLimit("GingivalMarginDiameterLimit", 4, 9);
    library.AddLimit("GingivalMarginHeightLimit", 0.5, 6);
    library.AddLimit("AngulationAbutmentLimit", 0, 30);
    library.AddLimit("AbutmentExtrusionMaxAngulation", 0, 60);
    library.Open("ScrewAccessParameters");
    library.AddRange("TopDiameter", 2.55, 2.4, 3.4, 0.05);
    library.AddRange("BottomDiameter", 3.2, 3, 3.6, 0.05);
    library.AddRange("TransitionHeight", 8, 1, 10, 0.1);
    library.AddRange("HorizontalOffset", 0.5, 0, 1, 0.1);
    library.Close();
    library.AddMesh("MarkerFilename", "scan_body.stl", generic::ScanBodyOf(line.fit));
    library.AddMesh("ScrewFilename", "screw.stl", generic::Screw(line.fit));
    library.AddMesh("AnalogFilename", "analog.stl", generic::Analog(line.fit));
    for (const Size& size : line.sizes) {
        const QString name = QString("%1x%2").arg(size.diameter, 0, 'f', 2).arg(size.length);
        const QString file = QString(name).replace('.', '_') + ".stl";
        library.Open("ImplantTypeConfig");
        library.Add("Keyword", name);
        library.Add("DisplayInformation", QString("%1 x %2 mm").arg(size.diameter).arg(size.length));
        library.Add("OEMSpecificPlatformType", qRound(size.diameter * 100));
        library.AddMesh("ImplantFilename", "implant_" + file,
                        generic::Implant(line.shape, line.fit, size.diameter, size.length));
        library.AddMesh("SupportFilename", "base_" + file,
                        generic::TitaniumBase(line.fit, std::max(4.5, size.diameter + 0.3), 0.8));
        library.Close();
    }
    library.Close();
    return library.Finish();
}

/// The way of an analog that is put in from below. It goes through the model, so it is open at both ends.
generic::Mesh Passage(double radius, double low, double high) {
    constexpr int Sides = 48;
    const auto at = [radius](int side, double z) {
        const double angle = 2 * M_PI * (side % Sides) / Sides;
        return StlPoint{float(radius * std::cos(angle)), float(radius * std::sin(angle)), float(z)};
    };
    generic::Mesh wall;
    for (int i = 0; i < Sides; ++i) {
        wall.push_back({at(i, low), at(i + 1, low), at(i + 1, high)});
        wall.push_back({at(i, low), at(i + 1, high), at(i, high)});
    }
    return wall;
}

/// Three analogs for each line.
bool WriteAnalogs(const QDir& folder) {
    Library library(folder);
    library.Open("AnalogLibrary");
    library.Add("Supplier", "Generic");
    library.Add("DisplayInformation", "Generic Analogs");
    for (const Line& line : kLines)
        for (const auto& [name, length, isFromBelow] :
             {std::tuple("Standard", 12., false), {"Short", 9., false}, {"From Below", 12., true}}) {
            library.Open("ModelLabAnalogEntry");
            library.Add("SubtypeInfo", QString("%1, %2").arg(line.name, name));
            library.AddMesh("ModelLabAnalogFile", QString("%1_%2.stl").arg(line.folder, name).toLower(),
                            generic::Analog(line.fit, length));
            if (isFromBelow)
                library.AddMesh("ModelLabAnalogRetentionFile", QString("%1_retention.stl").arg(line.folder),
                                Passage(2.25, -length, -0.1));
            library.Open("CompatibleImplants");
            library.Add("string", line.folder + QString(":*"));
            library.Close();
            library.Close();
        }
    library.Close();
    return library.Finish();
}

}  // namespace

/// Writes the generic libraries of implants, a folder each, into the folder named, and that of analogs beside it.
int main(int count, char** arguments) {
    if (count != 2) {
        qCritical("usage: generic_implants FOLDER");
        return 2;
    }
    for (const Line& line : kLines) {
        const QDir folder(QString::fromLocal8Bit(arguments[1]) + '/' + line.folder);
        if (folder.mkpath(".") && Write(line, folder)) continue;
        qCritical("The library can't be written: %s", qPrintable(folder.path()));
        return 1;
    }
    const QDir analogs(QString::fromLocal8Bit(arguments[1]) + "/../cad_analog_libraries/generic");
    if (analogs.mkpath(".") && WriteAnalogs(analogs)) return 0;
    qCritical("The library can't be written: %s", qPrintable(analogs.path()));
    return 1;
}
