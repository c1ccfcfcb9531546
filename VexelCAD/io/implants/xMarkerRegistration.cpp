/*
 * Stores the registered implants of a project as XML and restores them. Each tooth gets a
 * MarkerRegistration element with its number as an attribute and its values as child elements.
 * Write and Read must agree on the element names. Values that aren't known are left out on writing
 * and stay unset on reading.
 */
#include "VexelCAD/io/implants/xMarkerRegistration.h"

#include <vtkTransform.h>

#include <QDebug>

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

using namespace xSerializeLibrary;

void ToothImplants::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    QDomElement list = AppendParentNode(document, parent, name, static_cast<int>(size()));
    for (const auto& [tooth, registration] : *this) {
        QDomElement element = document.createElement("MarkerRegistration");
        element.setAttribute("Tooth", tooth);
        list.appendChild(element);
        WriteArray(document, element, "SearchHeight", &registration.searchHeight, 1);
        WriteArray(document, element, "Imported", &registration.imported, 1);
        WriteArray(document, element, "Replaced", &registration.replaced, 1);
        if (registration.turnError) WriteArray(document, element, "TurnError", &*registration.turnError, 1);
        if (registration.point) WriteArray(document, element, "RegistrationPoint", registration.point->data(), 3);
        if (!registration.scan.empty())
            WriteArray(document, element, "Scan", registration.scan.data(), static_cast<int>(registration.scan.size()));
        // The matrix goes through a vtkTransform because WriteTransform takes one; Read goes the
        // same way back.
        if (registration.transform) {
            vtkNew<vtkTransform> transform;
            transform->SetMatrix(registration.transform->Matrix().data());
            WriteTransform(document, element, "Transform", transform);
        }
        if (registration.implant) registration.implant->WriteData(document, element, project);
    }
}

void ToothImplants::Read(const QDomElement& list, xLoadProject* project) {
    clear();
    for (QDomElement e = list.firstChildElement("MarkerRegistration"); !e.isNull(); e = e.nextSiblingElement()) {
        xMarkerRegistration registration;
        ReadArray(e.firstChildElement("SearchHeight"), &registration.searchHeight);
        ReadArray(e.firstChildElement("Imported"), &registration.imported);
        ReadArray(e.firstChildElement("Replaced"), &registration.replaced);
        // Reading into a list first tells a stored value from an absent one: only exactly one
        // number sets the field.
        if (std::vector<float> error; ReadArray(e.firstChildElement("TurnError"), error) && error.size() == 1)
            registration.turnError = error.front();
        if (std::vector<ml::vec3d> point;
            ReadArray(e.firstChildElement("RegistrationPoint"), point) && point.size() == 1)
            registration.point = point.front();
        if (const QDomElement scan = e.firstChildElement("Scan"); !scan.isNull()) ReadArray(scan, registration.scan);
        vtkNew<vtkTransform> transform;
        // Element is a 4x4 array, so this passes a pointer to the first of its sixteen numbers, in
        // the order that Write gave to SetMatrix.
        if (const QDomElement at = e.firstChildElement("Transform"); !at.isNull() && ReadTransform(at, transform))
            registration.transform = teeth::ToothPose::FromMatrix(*transform->GetMatrix()->Element);
        if (const QDomElement stored = e.firstChildElement("ImplantLibraryEntry"); !stored.isNull()) {
            const auto entry = std::make_shared<xImplantLibraryEntry>();
            // Without its bodies it is of no use; they may still lie in the library.
            const bool isWhole = entry->ReadData(stored, project);
            // LoadMeshes fills only the slots that the project left empty, and when it fails it
            // keeps those already there. So an implant whose library is gone survives if its
            // stored data was whole and brought the scan body. If ReadData failed, every body
            // named must load. Otherwise the registration stays, but without an implant, and
            // IsRegistered is false.
            if (const Status loaded = entry->LoadMeshes(); loaded || (isWhole && entry->Mesh(ImplantPart::Marker)))
                registration.implant = entry;
            else
                qWarning("%s", loaded.error().text.c_str());
        }
        // emplace doesn't overwrite: if a tooth occurs twice, the first element stays. A Tooth
        // attribute that is no number gives 0.
        emplace(e.attribute("Tooth").toInt(), std::move(registration));
    }
}
