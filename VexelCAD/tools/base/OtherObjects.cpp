#include "VexelCAD/tools/base/OtherObjects.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/params/elements.h"

std::pair<std::vector<int>, std::vector<QString>> FindOtherObjects(const xMeshLabel* object) {
    std::pair<std::vector<int>, std::vector<QString>> found;
    xDocument* const document = xDocument::GetInstance();
    for (const bool shown : {true, false})
        for (const auto& other : document->GetVisualObjects()) {
            const xMeshLabel* const mesh = document->GetMeshLabelById(other->GetId());
            if (!mesh || mesh == object || mesh->GetVisibility() != shown || IsPicture(mesh->GetType()) ||
                !mesh->GetMesh()->HasPointsPolys())
                continue;
            found.first.push_back(mesh->GetId());
            found.second.push_back(mesh->GetDisplayText());
        }
    return found;
}

xMeshLabel* FindChosen(const params::Selection& others) {
    return others.Selected >= 0 && others.Selected < static_cast<int>(others.Items.size())
               ? xDocument::GetInstance()->GetMeshLabelById(others.Items[static_cast<std::size_t>(others.Selected)])
               : nullptr;
}
