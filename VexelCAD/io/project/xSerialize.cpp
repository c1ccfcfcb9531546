/*
 * Moves one object between its XML elements and a project, while subclasses decide what the
 * elements hold. Save opens the project, lets WriteData fill the root and hands the finished text
 * over before it closes the project. Load opens the project, parses its description and passes
 * what lies below the document, the root element, to ReadOnElement.
 */
#include "VexelCAD/io/project/xSerialize.h"

#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

void xSerialize::OnReadFinished(xLoadProject*) {}

bool xSerialize::ReadChildren(QDomNode& node, xLoadProject* project, bool finish) {
    for (QDomElement child = node.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        if (!ReadOnElement(child, project)) return false;
    }
    // Skipped when a child has ended the reading. Load passes false for `finish`, so it doesn't
    // get here either.
    if (finish) OnReadFinished(project);
    return true;
}

bool xSerialize::Load(const std::unique_ptr<xLoadProject>& project) {
    if (!project->Open(false)) return false;
    auto document = ReadXml(project->GetProjectBuffer());
    return document && ReadData(*document, project.get(), false);
}

bool xSerialize::Save(const std::unique_ptr<xSaveProject>& project, const QString& name) {
    if (!project->Open()) return false;
    QDomDocument document;
    xSerializeLibrary::CreateProcessingInstruction(document);
    QDomElement root = document.createElement(name);
    document.appendChild(root);
    xSerializeLibrary::SetTimestamp(root);
    xSerializeLibrary::SetVersion(root);
    // May add blocks to the project as well, so it has to run between Open and Close.
    WriteData(document, root, project.get());
    project->AddProject(document.toByteArray(1));
    return project->Close().has_value();
}
