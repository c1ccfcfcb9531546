#pragma once

#include <QListWidget>
#include <functional>
#include <map>
#include <vector>

#include "VexelCAD/document/observers/DocumentEvents.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelView/cad/crowns/AttachmentPlacing.h"
#include "foundation/dispatch/dispatch.h"

/// What stands on a bar, each with buttons that hide and remove it. Installations that want it say so in their
/// settings. What was hidden here is seen again when it ends.
class ManagedList : public QListWidget, private IxObjectsChangeEvent, private qv::enable_dispatch_t {
public:
    using Find = std::function<std::vector<ManagedItem>()>;

    /// Null where it isn't wanted. It follows all that comes and goes. `hidden`: something was hidden, or shown again.
    static ManagedList* Make(Find find, std::function<void()> hidden, QWidget* parent);
    ~ManagedList() override;

private:
    ManagedList(Find find, std::function<void()> hidden, QWidget* parent);
    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override;
    void List();
    void Toggle(const std::vector<int>& objects);

    const Find m_find;
    const std::function<void()> m_onHidden;
    std::map<int, std::unique_ptr<BorrowedLook>> m_hidden;
    bool m_waiting = false;
};
