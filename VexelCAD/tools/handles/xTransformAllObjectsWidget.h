#pragma once

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"

/// Neither shown nor in the document. A base, since the handles need it from their start to their end.
struct BoxAroundObjects {
    explicit BoxAroundObjects(const std::vector<xVisualObject*>& objects);
    xMeshLabel m_box;
};

/// Moves and turns several objects as one, by handles around them all. Ends when one of them goes, and by Escape.
class xTransformAllObjectsWidget : private BoxAroundObjects, public xTransformSelectionWidget {
public:
    explicit xTransformAllObjectsWidget(const std::vector<xVisualObject*>& objects, bool undo = true);
    ~xTransformAllObjectsWidget() override;

    QString GetLabel() const override { return QObject::tr("Modify All Objects Placement"); }
};
