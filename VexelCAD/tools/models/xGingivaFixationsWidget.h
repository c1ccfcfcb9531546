#pragma once

#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/models/ClipHandles.h"

/// Shows the clips that hold gum in a printed model, and lets the mouse move them. The page that starts the tool has
/// the controls.
class xGingivaFixationsWidget : public xWidget {
public:
    static constexpr TTool Kind{159};

    explicit xGingivaFixationsWidget(xMeshLabel*) : xWidget(false) { m_parts.Add(m_clips); }

    ClipHandles& GetClips() { return m_clips; }

    QString GetLabel() const override { return QObject::tr("Gingiva Fixations"); }
    /// It has no steps of its own.
    bool IgnoreUndoWidget() const override { return true; }

private:
    ClipHandles m_clips;
};
