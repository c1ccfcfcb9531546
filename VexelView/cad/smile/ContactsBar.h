#pragma once

#include <QWidget>

#include "VexelCAD/library/teeth/ToothPose.h"
#include "VexelCAD/reconstructions/engine/Design.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "foundation/dispatch/dispatch.h"

class QToolButton;

/// Colours new teeth where they touch the other jaw and, when the user wants, their neighbours and their own jaw. The
/// colours follow every change, and go with this.
class ContactsBar : public QWidget, private qv::enable_dispatch_t {
    Q_OBJECT
public:
    /// Where the other jaw meets this one, from where it lies.
    using Bite = std::function<teeth::ToothPose(const xReconstruction& workflow, int jaw)>;
    /// `teeth`: the role of those that are coloured. `bite`: empty when the scans lie in it.
    ContactsBar(xReconstruction& workflow, const Role& teeth, QWidget* parent, Bite bite = {});
    ~ContactsBar() override;

    /// Also after another jaw was shown.
    void Follow();

private:
    xReconstruction& m_workflow;
    const Role m_teeth;
    const Bite m_bite;
    SurfaceColors::Shapes m_moved;  ///< what they touch; the colours don't own it
    QToolButton *btnContacts, *btnAdjacentContacts;
};
