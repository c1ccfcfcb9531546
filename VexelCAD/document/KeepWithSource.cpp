/*
 * Tells the part's number and its source's to each workflow of the document that is also an
 * IxChildObjects, and passes over the others. Whether the source belongs to a workflow isn't asked
 * here.
 */
#include "VexelCAD/document/KeepWithSource.h"

#include "VexelCAD/document/IxChildObjects.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xReconstructionBase.h"

void KeepWithSource(const xVisualObject& part, const xVisualObject& source) {
    for (const auto& workflow : xDocument::GetInstance()->GetReconstructions())
        if (auto* const keeper = dynamic_cast<IxChildObjects*>(workflow.get()))
            keeper->AddChildObjectId(source.GetId(), part.GetId());
}
