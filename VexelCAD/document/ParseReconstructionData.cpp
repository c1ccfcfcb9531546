/*
 * Opens a project only to list its reconstructions: the description is parsed as XML and the few
 * values of each header are picked from it, without making any workflow. A missing project gives
 * an empty list, while one that can't be opened or parsed gives a failure.
 */
#include "VexelCAD/document/ParseReconstructionData.h"

#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

using namespace xSerializeLibrary;

Result<std::vector<ReconstructionHeader>> ParseReconstructionData(const QString& folder, const QString& name,
                                                                  TMode mode) {
    std::vector<ReconstructionHeader> headers;
    xLoadProject project(folder, name, mode);
    if (!project.Exists()) return headers;
    if (const Status opened = project.Open(true); !opened) return tl::unexpected(opened.error());
    const auto description = ReadXml(project.GetProjectBuffer());
    if (!description) return Fail(Failure::Kind::BadFile, "The description of the designs is damaged.");
    const QDomNodeList lists = description->elementsByTagName("Reconstructions");
    // Finds the lists at any depth of the description, and joins their entries.
    for (int i = 0; i < lists.size(); ++i)
        for (QDomElement one = lists.at(i).firstChildElement(); !one.isNull(); one = one.nextSiblingElement()) {
            if (one.tagName() == "SelectedReconstructions") continue;
            // Added before anything is read, so an entry without some elements still appears, with
            // -1, 0 or an empty name there.
            ReconstructionHeader& header = headers.emplace_back();
            ReadString(one.firstChildElement("Name"), header.name);
            ReadArray(one.firstChildElement("Type"), &header.type);
            ReadArray(one.firstChildElement("Id"), &header.id);
            ReadArray(one.firstChildElement("Hash"), &header.hash);
            // The matrix is made only when the element exists, so an empty optional means that the
            // project doesn't tell.
            if (const QDomElement plan = one.firstChildElement("PlanTransform"); !plan.isNull())
                ReadArray(plan, header.plan.emplace().data(), 16);
        }
    return headers;
}
