#include "VexelCAD/reconstructions/sandbox/NameAfterSource.h"

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/xDocument.h"

DesignKind NameAfterSource(DesignKind kind, const std::map<Role, const char*>& endings) {
    kind.name = [endings](const Design& design, const Part& part) -> QString {
        const auto ending = endings.find(part.first);
        if (ending == endings.end() || design.used.empty()) return {};
        const xVisualObject* const source = xDocument::GetInstance()->GetVisualObjectById(design.used.begin()->second);
        if (!source) return {};
        const QString name = source->GetDisplayText() + ' ' + QObject::tr(ending->second);
        return part.second && design.teeth.empty() ? QString("%1 %2").arg(name).arg(part.second) : name;
    };
    return kind;
}
