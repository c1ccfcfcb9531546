#pragma once

#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"

/// Moves and turns an occlusor together with all that belongs to it.
class xOcclusorWidget : public xTransformAllObjectsWidget {
public:
    static constexpr TTool Kind{117};

    explicit xOcclusorWidget(const std::vector<xVisualObject*>& parts) : xTransformAllObjectsWidget(parts, false) {}

    QString GetLabel() const override { return QObject::tr("Occlusor"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its panel follows whatever is undone

    /// Lets the input mode make the tool.
    static void Register();
    static std::unique_ptr<xObject> For(const std::vector<xMeshLabel*>& parts);
};
