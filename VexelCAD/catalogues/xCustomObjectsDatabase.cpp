/*
 * Stores mesh labels as library entries and reads them back, on top of the store's Open, Add and
 * Replace. A rename reads the whole object and writes it again under the new name.
 */
#include "VexelCAD/catalogues/xCustomObjectsDatabase.h"

#include "VexelCAD/document/objects/xMeshLabel.h"

Result<std::shared_ptr<xMeshLabel>> xCustomObjectsDatabase::GetMeshLabel(const Entry& entry) const {
    auto object = std::make_shared<xMeshLabel>();
    return Open(entry,
                [&](QDomElement& element, xLoadProject& project) {
                    QDomElement label = element.firstChildElement("MeshLabel");
                    // An entry whose mesh has no points or polygons is refused just as one without
                    // the element is.
                    return !label.isNull() && object->xSerialize::ReadData(label, &project, true) &&
                           object->GetMesh()->HasPointsPolys();
                })
        .map([&] { return object; });
}

ProjectStore::Write xCustomObjectsDatabase::Writer(const xMeshLabel& object) {
    // The object is captured by reference, so it has to live until the store has run the function.
    return [&object](QDomDocument& document, QDomElement& element, xSaveProject& project) {
        xMeshLabel(&object, -1, true).WriteData(document, element, &project);
    };
}

Status xCustomObjectsDatabase::AddObject(const QString& name, const xMeshLabel& object) {
    return Add(name, Writer(object));
}

Status xCustomObjectsDatabase::RenameObject(const Entry& entry, const QString& name) {
    const auto object = GetMeshLabel(entry);
    return object ? Replace(entry, name, Writer(**object)) : tl::unexpected(object.error());
}
