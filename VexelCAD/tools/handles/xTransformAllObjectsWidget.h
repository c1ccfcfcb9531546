#pragma once

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"

/// Moves the object by so much in the world.
void MoveBy(xVisualObject& object, vtkTransform* delta);
/// The objects go with what these handles move, in the same step of undo. They are asked for each time.
void LetFollow(xMeshLabelTransformWidget& handles, std::function<std::vector<xVisualObject*>()> objects);
/// Turns objects as one around their middle, so that what looked to `from` looks to `to`. Records into the open step.
void TurnTogether(const std::vector<xMeshLabel*>& objects, const ml::vec3d& from, const ml::vec3d& to);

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
