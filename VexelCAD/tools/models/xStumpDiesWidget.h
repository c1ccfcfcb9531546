#pragma once

#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/models/ArrowHandles.h"
#include "VexelCAD/tools/models/ClipHandles.h"

/// Shows the ways in which dies come out of a printed model, and the clips that hold them. The page that starts the
/// tool has the controls.
class xStumpDiesWidget : public xWidget {
public:
    static constexpr TTool Kind{110};

    explicit xStumpDiesWidget(xMeshLabel*) : xWidget(false) { m_parts.Add(m_names, m_clips, m_arrows); }

    ArrowHandles& GetArrows() { return m_arrows; }
    ClipHandles& GetClips() { return m_clips; }
    /// Of the analogs beside the dies.
    ToolLabels& GetNames() { return m_names; }

    QString GetLabel() const override { return QObject::tr("Detachable Dies"); }
    /// It has no steps of its own.
    bool IgnoreUndoWidget() const override { return true; }

private:
    ArrowHandles m_arrows;
    ClipHandles m_clips;
    ToolLabels m_names;
};
