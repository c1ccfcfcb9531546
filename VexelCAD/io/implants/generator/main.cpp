/*
 * A command line tool that writes whole generic libraries: one of implants for each line, one of
 * analogs, and the coded healing abutments. Each library opens its root element, adds entries with
 * their meshes, and is finished last, which puts its description on disk. The steps run in order
 * and the first that fails ends the program, with what was written before it left in place.
 */
#include <QDebug>

#include "VexelCAD/io/implants/generator/bodies.h"
#include "VexelCAD/io/implants/generator/lines.h"
#include "VexelCAD/io/implants/generator/markers.h"

namespace {

using generic::Connection;

/// Ready-made, for crowns that are cemented onto it.
void AddAbutment(Library& library, const Line& line, const Size& size) {
    // A size of 3.75 by 11.5 is named 3.75x11.5, and its files end in 3_75x11_5.stl, so the only
    // dot left is that of the suffix. Write builds its names in the same way.
    const QString name = QString("%1x%2").arg(size.diameter, 0, 'f', 2).arg(size.length);
    const QString file = QString(name).replace('.', '_') + ".stl";
    library.Open("ImplantTypeConfig");
    library.Add("Keyword", name + " abutment");
    library.Add("DisplayInformation", QString("%1 x %2 mm abutment").arg(size.diameter).arg(size.length));
    library.Add("OEMSpecificPlatformType", qRound(size.diameter * 100));
    // Only named here. The mesh itself is written by Write, in the loop before this is called, so
    // both must form the same file name.
    library.Add("ImplantFilename", "implant_" + file);
    // The body is at least 4.5 wide and otherwise 0.3 wider than the implant: 3.5 gives 4.5, and 5
    // gives 5.3.
    library.AddMesh("StockAbutmentSupportFileName", "abutment_" + file,
                    generic::Abutment(line.fit, std::max(4.5, size.diameter + 0.3), kCollar, 0));
    library.Close();
}

bool Write(const Line& line, const QDir& folder) {
    Library library(folder);
    library.Open("ImplantLibraryEntry");
    library.Add("Producer", "Generic");
    library.Add("SystemName", line.name);
    library.Add("DisplayInformation", "Generic");
    library.Add("DisplayInformation", QString("%1, %2").arg(line.name, line.connection));
    // Must come before the entries, while the root element is still the open one, as these values
    // hold for the entire line.
    AddValues(library, line);
    // ScanBodyOf leaves the conical body as it is and squeezes the other from 10 to 8.8. This
    // height has to change along with it.
    library.AddVector("RegistrationClickCenter", 0, 0, line.fit == Connection::Conical ? 10 : 8.8);
    library.AddMesh("MarkerFilename", "scan_body.stl", generic::ScanBodyOf(line.fit));
    library.AddMesh("ScrewFilename", "screw.stl", generic::Screw(line.fit));
    library.AddMesh("AnalogFilename", "analog.stl", generic::Analog(line.fit));
    // Each size is entered twice, first with a base that locks and then with one for bridges. The
    // keyword and the name of the base differ, while the implant's file has the same name and
    // content both times.
    for (const bool isLocked : {true, false})
        for (const Size& size : line.sizes) {
            const QString name = QString("%1x%2").arg(size.diameter, 0, 'f', 2).arg(size.length);
            const QString file = QString(name).replace('.', '_') + ".stl", use = isLocked ? "" : " bridge";
            library.Open("ImplantTypeConfig");
            library.Add("Keyword", name + use);
            library.Add("DisplayInformation", QString("%1 x %2 mm").arg(size.diameter).arg(size.length) + use);
            library.Add("OEMSpecificPlatformType", qRound(size.diameter * 100));
            // Stands against the "true" that AddValues wrote for the line, and is needed only for
            // the bases that can turn.
            if (!isLocked) library.Add("IsWithRotationLock", "false");
            library.AddMesh("ImplantFilename", "implant_" + file,
                            generic::Implant(line.shape, line.fit, size.diameter, size.length));
            library.AddMesh("SupportFilename", (isLocked ? "base_" : "bridge_base_") + file,
                            generic::TitaniumBase(line.fit, std::max(4.5, size.diameter + 0.3), kCollar, isLocked));
            library.Close();
        }
    for (const Size& size : line.sizes) AddAbutment(library, line, size);
    library.Close();
    return library.Finish();
}

/// The way of an analog that is put in from below. It goes through the model, so it is open at both ends.
generic::Mesh Passage(double radius, double low, double high) {
    constexpr int Sides = 48;
    // The remainder makes side 48 the same as side 0. The last strip thus ends on exactly the
    // points where the first began, without a gap from rounding.
    const auto at = [radius](int side, double z) {
        const double angle = 2 * M_PI * (side % Sides) / Sides;
        return StlPoint{float(radius * std::cos(angle)), float(radius * std::sin(angle)), float(z)};
    };
    generic::Mesh wall;
    for (int i = 0; i < Sides; ++i) {
        // Two triangles for each strip, with their corners counterclockwise as seen from outside,
        // so that the normals point away from the axis.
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
            // The name of the kind goes into the file name in lower case with its space kept, as
            // in generic_conical_from below.stl.
            library.AddMesh("ModelLabAnalogFile", QString("%1_%2.stl").arg(line.folder, name).toLower(),
                            generic::Analog(line.fit, length));
            // The passage has a radius of 2.25 and runs from the analog's length below 0, here
            // -12, up to -0.1, so it ends just short of the platform.
            if (isFromBelow)
                library.AddMesh("ModelLabAnalogRetentionFile", QString("%1_retention.stl").arg(line.folder),
                                Passage(2.25, -length, -0.1));
            library.Open("CompatibleImplants");
            // The part before the colon is the folder into which Write put the line's library,
            // such as generic_conical:*.
            library.Add("string", line.folder + QString(":*"));
            library.Close();
            library.Close();
        }
    library.Close();
    return library.Finish();
}

}  // namespace

/// Writes the generic libraries of implants, a folder each, into the folder named, and beside it that of analogs and
/// the coded healing abutments.
int main(int count, char** arguments) {
    // The program's own name counts too, so exactly one argument is expected. A wrong call returns
    // 2, a failed write 1.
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
    // Goes up from the folder named, so this library becomes its sibling and not its child.
    const QDir analogs(QString::fromLocal8Bit(arguments[1]) + "/../cad_analog_libraries/generic");
    if (!analogs.mkpath(".") || !WriteAnalogs(analogs)) {
        qCritical("The library can't be written: %s", qPrintable(analogs.path()));
        return 1;
    }
    if (WriteMarkers(QString::fromLocal8Bit(arguments[1]) + "/..")) return 0;
    qCritical("The coded healing abutments can't be written.");
    return 1;
}
