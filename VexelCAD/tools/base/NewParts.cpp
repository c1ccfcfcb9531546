/*
 * Adds a mesh to the document as a new object that takes after an existing one. AddPart names the
 * object before it enters the document, so that it can't collide with itself in the search for a
 * free name, and selects it afterwards.
 */
#include "VexelCAD/tools/base/NewParts.h"

#include <algorithm>

#include "VexelCAD/document/KeepWithSource.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"

namespace {

/// With a number behind it when another object has that name already.
QString UniqueText(const QString& wanted, const QString& (xVisualObject::*text)() const) {
    const auto& objects = xDocument::GetInstance()->GetVisualObjects();
    QString unique = wanted;
    // The number goes behind the wanted text, not behind the last attempt: "Jaw - Cut", then "Jaw
    // - Cut 2", then "Jaw - Cut 3".
    for (int i = 2; std::ranges::any_of(objects, [&](const auto& o) { return (*o.*text)() == unique; }); ++i)
        unique = QString("%1 %2").arg(wanted).arg(i);
    return unique;
}

}  // namespace

void NameAfter(xVisualObject& part, const xVisualObject& source, const QString& suffix) {
    // The new text goes to the same place as the source's: the display text if that has one,
    // otherwise the name. It is compared only with texts of that sort.
    if (const QString& text = source.GetRawDisplayText(); !text.isEmpty())
        part.SetDisplayText(UniqueText(text + suffix, &xVisualObject::GetRawDisplayText));
    else
        part.SetName(UniqueText(source.GetName() + suffix, &xVisualObject::GetName));
}

xMeshLabel* AddPart(const xMeshLabel* source, xPolyData* mesh, const QString& suffix) {
    xDocument* const document = xDocument::GetInstance();
    auto part = std::make_shared<xMeshLabel>(source, document->GetFirstAvailableObjectId());
    NameAfter(*part, *source, " - " + suffix);
    // The part is shown opaque even when its source is transparent or hidden.
    part->SetOpacity(1, false);
    part->SetVisibility(true, false);
    part->UpdateMesh(mesh, false);
    document->AddVisualObject(part, true);
    KeepWithSource(*part, *source);
    xSelection selection = document->GetSelection();
    selection.Add(part.get());
    document->SetSelection(selection, nullptr, true);
    // The local shared pointer ends here, so the result is valid only while the document or
    // another owner keeps the object.
    return part.get();
}
