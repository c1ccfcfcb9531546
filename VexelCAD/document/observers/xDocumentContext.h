#pragma once

#include <QString>
#include <functional>

#include "VexelCAD/document/observers/DocumentTypes.h"

class xActiveTools;
class xDocumentState;
class xMeshLabelEventSource;
class xScene;
class xUndo;
class xUndoManager;
class xUndoManagerEventSource;
class xViewEnterSource;

/// The tools that are switched on, as the history sees them.
class xActiveTools {
public:
    virtual ~xActiveTools() = default;
    /// The owner of the records that the layer's tool makes; null without a tool. Some tools ask to be overlooked when
    /// the history looks for the step that a tool began with; `all` finds these too.
    virtual xUndo* GetUndoWidget(TToolLayer layer, bool all) const = 0;
    virtual void ResetDefaultLayer() = 0;
};

/// Shows how far a long undo or redo has come.
class xUndoProgress {
public:
    virtual ~xUndoProgress() = default;
    virtual void Start(const QString& step) = 0;
    virtual void SetValue(int percent) = 0;
    virtual void Stop() = 0;
};

/// Where objects, views and the history find what lies above them. The document fills it while the CAD module is
/// loaded; otherwise everything in it is null. For the GUI thread.
struct xDocumentContext {
    static xDocumentContext& Get();

    xDocumentState* state = nullptr;
    xScene* scene = nullptr;
    xUndoManager* undo = nullptr;
    xActiveTools* tools = nullptr;
    xUndoProgress* progress = nullptr;
    xUndoManagerEventSource* undoEvents = nullptr;
    xMeshLabelEventSource* meshLabelEvents = nullptr;
    xViewEnterSource* viewEnterEvents = nullptr;
    std::function<void(TProjectState)> projectState;
    std::function<void()> changed;

    /// Nothing happens without a document.
    void SetProjectState(TProjectState value) const {
        if (projectState) projectState(value);
    }
    /// Whoever changes what a project holds says so. Records of the history do it by themselves.
    void Changed() const {
        if (changed) changed();
    }
};
