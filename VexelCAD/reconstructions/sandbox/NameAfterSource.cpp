/*
 * Replaces the naming function of a design kind by one that looks up the used object in the
 * document and appends the ending of the part's role.
 */
#include "VexelCAD/reconstructions/sandbox/NameAfterSource.h"

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xDocument.h"

DesignKind NameAfterSource(DesignKind kind, const std::map<Role, const char*>& endings) {
    kind.name = [endings](const Design& design, const Part& part) -> QString {
        const auto ending = endings.find(part.first);
        if (ending == endings.end() || design.used.empty()) return {};
        // Prefers the object used under the part's own number and falls back to the first. Number
        // 0 is never appended to the name.
        auto used = std::ranges::find_if(design.used, [&](const auto& one) { return one.first.second == part.second; });
        if (used == design.used.end()) used = design.used.begin();
        const xVisualObject* const source = xDocument::GetInstance()->GetVisualObjectById(used->second);
        if (!source) return {};
        const QString name = source->GetDisplayText() + ' ' + QObject::tr(ending->second);
        return part.second && design.teeth.empty() ? QString("%1 %2").arg(name).arg(part.second) : name;
    };
    return kind;
}
