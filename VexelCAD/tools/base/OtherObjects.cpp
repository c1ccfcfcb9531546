/*
 * Lists the surfaces that a tool can bring its object onto, and finds the one chosen from that
 * list. The ids and names are parallel lists, and FindChosen looks the id up in the document
 * again, so an object removed since the list was made isn't returned from it.
 */
#include "VexelCAD/tools/base/OtherObjects.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/params/elements.h"

bool AreOppositeJaws(const xVisualObject& a, const xVisualObject& b) {
    constexpr TCADObjectType upper{156}, lower{157};  // as they come from files
    const auto isScan = [](const xVisualObject& object) {
        const auto kinds = {upper, lower, TCADObjectType::Model, TCADObjectType::ModelAntagonist};
        return std::ranges::count(kinds, object.GetType()) > 0;
    };
    // The types only tell that both are scans; which jaw each belongs to is decided by the maxilla
    // flag.
    return isScan(a) && isScan(b) && a.GetMaxilla() != b.GetMaxilla();
}

std::pair<std::vector<int>, std::vector<QString>> FindOtherObjects(const xMeshLabel* object) {
    xDocument* const document = xDocument::GetInstance();
    std::vector<const xMeshLabel*> others;
    for (const auto& other : document->GetVisualObjects())
        if (const xMeshLabel* const mesh = document->GetMeshLabelById(other->GetId());
            mesh && mesh != object && !IsPicture(mesh->GetType()) && mesh->GetMesh()->HasPointsPolys())
            others.push_back(mesh);
    // False sorts before true, so opposite scans come last whether shown or not, and within each
    // group the hidden ones follow the shown. Ties keep the document's order. Without an object,
    // only visibility counts.
    std::ranges::stable_sort(others, {}, [object](const xMeshLabel* other) {
        return std::pair(object && AreOppositeJaws(*object, *other), !other->GetVisibility());
    });
    std::pair<std::vector<int>, std::vector<QString>> found;
    for (const xMeshLabel* const other : others) {
        found.first.push_back(other->GetId());
        found.second.push_back(other->GetDisplayText());
    }
    return found;
}

xMeshLabel* FindChosen(const params::Selection& others) {
    return others.Selected >= 0 && others.Selected < static_cast<int>(others.Items.size())
               ? xDocument::GetInstance()->GetMeshLabelById(others.Items[static_cast<std::size_t>(others.Selected)])
               : nullptr;
}
