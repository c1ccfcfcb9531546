#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/engine/Design.h"
#include "foundation/dispatch/dispatch.h"

class QToolButton;

/// A button that colours new teeth where they touch the other jaw. The colours follow every change, and go with this.
class ContactsBar : public QWidget, private qv::enable_dispatch_t {
    Q_OBJECT
public:
    /// `teeth`: the role of those that are coloured.
    ContactsBar(xReconstruction& workflow, const Role& teeth, QWidget* parent);
    ~ContactsBar() override;

    /// Also after another jaw was shown.
    void Follow();

private:
    xReconstruction& m_workflow;
    const Role m_teeth;
    QToolButton* btnContacts;
};
