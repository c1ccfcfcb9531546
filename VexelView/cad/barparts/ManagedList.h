#pragma once

#include <QListWidget>
#include <functional>
#include <vector>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelView/cad/crowns/AttachmentPlacing.h"
#include "foundation/dispatch/dispatch.h"

/// What stands on a bar, each with buttons that hide and remove it. Installations that want it say so in their
/// settings.
class ManagedList : public QListWidget, private IxObjectsChangeEvent, private qv::enable_dispatch_t {
public:
    using Find = std::function<std::vector<ManagedItem>()>;

    /// Null where it isn't wanted. It follows all that comes and goes.
    static ManagedList* Make(Find find, QWidget* parent);
    ~ManagedList() override;

private:
    ManagedList(Find find, QWidget* parent);
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;
    void List();

    const Find m_find;
    bool m_waiting = false;
};
