/*
 * Turns a primitive into a library project and back. What defines it is its type, its sizes by
 * name and, for a custom cross-section, the drawn section; Writer puts these into the document and
 * GetPrimitive collects them from the same places. The mesh is written as well, but GetPrimitive
 * doesn't read it.
 */
#include "VexelCAD/catalogues/xGeometricPrimitivesDatabase.h"

#include "VexelCAD/io/project/xSerializeLibrary.h"

static const char map[] = "PrimitiveParametersMap", value[] = "PrimitiveParameters";

ProjectStore::Write xGeometricPrimitivesDatabase::Writer(const GeometricPrimitive& primitive) {
    // The primitive is captured by value, so the function stays usable after the caller's own one
    // is gone.
    return [primitive](QDomDocument& document, QDomElement& element, xSaveProject& project) {
        const int type = static_cast<int>(primitive.type);
        xSerializeLibrary::WriteArray(document, element, "GeometricType", &type, 1);
        if (const xPolyDataPtr mesh = primitive.MakeMesh())
            xSerializeLibrary::WriteMesh(document, element, "Mesh", mesh.get(), &project);
        if (primitive.type == TGeometricPrimitiveType::CustomCrossSection)
            primitive.section.WriteData(document, element, project);
        // The sizes go beside the element, below its parent, and not into it. GetPrimitive starts
        // from the parent too, so both have to change together.
        QDomElement root = element.parentNode().toElement();
        QDomElement sizes =
            xSerializeLibrary::AppendParentNode(document, root, map, static_cast<int>(primitive.parameters.size()));
        for (const auto& [name, size] : primitive.parameters)
            xSerializeLibrary::WriteArray(document, sizes, value, &size, 1).setAttribute("Key", name);
    };
}

Result<GeometricPrimitive> xGeometricPrimitivesDatabase::GetPrimitive(const Entry& entry) const {
    GeometricPrimitive primitive;
    return Open(entry,
                [&](QDomElement& element, xLoadProject& project) {
                    int type = 0;
                    xSerializeLibrary::ReadArray(element.firstChildElement("GeometricType"), &type);
                    primitive.type = static_cast<TGeometricPrimitiveType>(type);
                    // This searches all levels below the parent, so it finds the sizes inside
                    // their map element without naming that.
                    const QDomNodeList sizes = element.parentNode().toElement().elementsByTagName(value);
                    for (int i = 0; i < sizes.size(); ++i) {
                        const QDomElement size = sizes.at(i).toElement();
                        xSerializeLibrary::ReadArray(size, &primitive.parameters[size.attribute("Key")]);
                    }
                    const QDomElement section = element.firstChildElement("ParametricCrossSection");
                    // A custom one stands or falls with its section. The other types are accepted
                    // when the program has names of sizes for them, which also turns away a stored
                    // number that is no known type.
                    if (primitive.type == TGeometricPrimitiveType::CustomCrossSection)
                        return !section.isNull() && primitive.section.ReadData(section, project);
                    return !GeometricPrimitive::GetNames(primitive.type).isEmpty();
                })
        .map([&] { return primitive; });
}

Status xGeometricPrimitivesDatabase::AddPrimitive(const QString& name, const GeometricPrimitive& primitive) {
    return Add(name, Writer(primitive));
}

Status xGeometricPrimitivesDatabase::RenamePrimitive(const Entry& entry, const QString& name) {
    const auto primitive = GetPrimitive(entry);
    return primitive ? Replace(entry, name, Writer(*primitive)) : tl::unexpected(primitive.error());
}
