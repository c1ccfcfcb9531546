/*
 * Turns the edges of a CAD file into polylines. The suffix of the path picks a reader, then each
 * distinct edge of the shape that comes out is sampled into a line of its own. An unknown suffix,
 * a file that doesn't parse, a null shape and a caught exception all end in the same BadFile
 * failure, so a caller gets the whole list or none of it.
 */
#include "VexelCAD/io/drawings/ReadDrawing.h"

#include <BRepAdaptor_Curve.hxx>
#include <BRepTools.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <GCPnts_TangentialDeflection.hxx>
#include <IGESControl_Reader.hxx>
#include <Message.hxx>
#include <Message_Messenger.hxx>
#include <Message_PrinterOStream.hxx>
#include <QFileInfo>
#include <STEPControl_Reader.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedMapOfShape.hxx>
#include <TopoDS.hxx>
#include <exception>
#include <optional>

namespace {

template <class Reader>
std::optional<TopoDS_Shape> Transfer(const QByteArray& path) {
    Reader reader;
    // ReadFile only parses; shapes exist after TransferRoots. If no root gave one, OneShape is
    // null, which ReadDrawing refuses.
    if (reader.ReadFile(path.constData()) != IFSelect_RetDone) return {};
    reader.TransferRoots();
    return reader.OneShape();
}

std::optional<TopoDS_Shape> ReadShape(const QString& path) {
    const QString suffix = QFileInfo(path).suffix().toLower();
    const QByteArray name = path.toUtf8();
    if (suffix == "stp" || suffix == "step") return Transfer<STEPControl_Reader>(name);
    if (suffix == "igs" || suffix == "iges") return Transfer<IGESControl_Reader>(name);
    TopoDS_Shape shape;
    if (suffix != "brep" || !BRepTools::Read(shape, name.constData(), BRep_Builder())) return {};
    return shape;
}

std::vector<ml::vec3f> Follow(const TopoDS_Edge& edge) {
    // The angle is in radians, about 5.7 degrees. It keeps small arcs round where the deviation
    // alone would allow very few points.
    constexpr double Angle = 0.1, Deviation = 0.01;
    const BRepAdaptor_Curve curve(edge);
    const GCPnts_TangentialDeflection points(curve, Angle, Deviation);
    std::vector<ml::vec3f> line;
    for (int i = 1; i <= points.NbPoints(); ++i) {
        const gp_Pnt p = points.Value(i);
        line.push_back(ml::vec3f(ml::vec3d(p.X(), p.Y(), p.Z())));
    }
    return line;
}

}  // namespace

Result<std::vector<std::vector<ml::vec3f>>> ReadDrawing(const QString& path) {
    const auto damaged = [&] { return Fail(Failure::Kind::BadFile, path.toStdString() + " can't be read."); };
    // It tells the console about each file.
    Message::DefaultMessenger()->RemovePrinters(STANDARD_TYPE(Message_PrinterOStream));
    try {
        const std::optional<TopoDS_Shape> shape = ReadShape(path);
        if (!shape || shape->IsNull()) return damaged();
        // Faces that meet share an edge. The map keeps it once, whatever its orientation, so a box
        // gives 12 lines and not 24.
        TopTools_IndexedMapOfShape edges;
        TopExp::MapShapes(*shape, TopAbs_EDGE, edges);
        std::vector<std::vector<ml::vec3f>> lines;
        // The map counts from 1. Degenerated edges, such as the pole of a sphere, have no curve in
        // space to follow.
        for (int i = 1; i <= edges.Extent(); ++i)
            if (const TopoDS_Edge& edge = TopoDS::Edge(edges(i)); !BRep_Tool::Degenerated(edge))
                lines.push_back(Follow(edge));
        return lines;
    } catch (const Standard_Failure&) {
        return damaged();
    } catch (const std::exception&) {
        return damaged();
    }
}
