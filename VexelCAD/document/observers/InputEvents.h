/*
 * Passes news of what the user does, and of the settings that go with it, from whoever made a
 * change to the listeners registered for it. Each listener interface is paired with a source whose
 * methods hand the matching callback and its arguments to xEventSource, which walks over a copy of
 * its list and passes over those that have left. The camera movement and view layout sources call
 * everybody; the others leave out the sender. Sources hold bare pointers and don't own them, so a
 * listener must unregister before it dies. Nothing is queued: a call returns after the last
 * callback, and later registrations don't hear of it.
 */
#pragma once

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/document/observers/xEventSource.h"

// A forward declaration is enough, since labels pass through here only as pointers.
class xMeshLabel;

/// What tools, views and the objects they change tell while the user works. The first argument of most methods is the
/// listener that made the change, or null; it isn't called itself unless said otherwise.

class IxToolChangeEvent {
public:
    virtual ~IxToolChangeEvent() = default;
    // The new tool comes before the old one in all three callbacks. Both have the type TTool, so
    // swapped arguments compile without a word.
    virtual void OnToolBeginChange(IxToolChangeEvent* sender, TTool now, TTool before, TToolLayer layer) = 0;
    virtual void OnToolEndChange(IxToolChangeEvent* sender, TTool now, TTool before, TToolLayer layer) = 0;
    virtual void OnToolChange(IxToolChangeEvent* sender, TTool now, TTool before, TToolLayer layer) = 0;
};

// The sender is compared with the listeners by address. With A, B and C registered and B as the
// sender, A and C are called; with null all three are, since no listener matches.
class xToolChangeEventSource : public xEventSource<IxToolChangeEvent> {
public:
    // The source keeps no state between its calls: it doesn't check that a begin is followed by an
    // end, so that order is up to the caller.
    void NotifyToolBeginChange(IxToolChangeEvent* sender, TTool now, TTool before, TToolLayer layer) {
        NotifyOthers(&IxToolChangeEvent::OnToolBeginChange, sender, now, before, layer);
    }
    void NotifyToolChange(IxToolChangeEvent* sender, TTool now, TTool before, TToolLayer layer) {
        NotifyOthers(&IxToolChangeEvent::OnToolChange, sender, now, before, layer);
    }
    void NotifyToolEndChange(IxToolChangeEvent* sender, TTool now, TTool before, TToolLayer layer) {
        NotifyOthers(&IxToolChangeEvent::OnToolEndChange, sender, now, before, layer);
    }
};

class IxUndoManagerEvent {
public:
    virtual ~IxUndoManagerEvent() = default;
    virtual void OnUndoManagerChange(IxUndoManagerEvent* sender, TUndoManager kind) = 0;
    // The only callback here with a body, so a listener that doesn't care about the start of an
    // undo or redo may leave it out. The other two must be implemented.
    virtual void OnUndoManagerUndoRedoStart(IxUndoManagerEvent*, TUndoManager) {}
    // Unlike the other two callbacks this one carries no kind, so a listener can't tell from the
    // call which one is meant.
    virtual void OnUndoManagerPop(IxUndoManagerEvent* sender) = 0;
};

class xUndoManagerEventSource : public xEventSource<IxUndoManagerEvent> {
public:
    void NotifyUndoManagerChange(IxUndoManagerEvent* sender, TUndoManager kind) {
        NotifyOthers(&IxUndoManagerEvent::OnUndoManagerChange, sender, kind);
    }
    void NotifyUndoManagerUndoRedoStart(IxUndoManagerEvent* sender, TUndoManager kind) {
        NotifyOthers(&IxUndoManagerEvent::OnUndoManagerUndoRedoStart, sender, kind);
    }
    void NotifyUndoManagerPop(IxUndoManagerEvent* sender) {
        NotifyOthers(&IxUndoManagerEvent::OnUndoManagerPop, sender);
    }
};

class IxMeshLabelEvent {
public:
    virtual ~IxMeshLabelEvent() = default;
    // All listeners get the same bare pointer one after the other, so the label must stay alive
    // until the last of them has returned.
    virtual void OnMeshLabelMeshEndModified(IxMeshLabelEvent* sender, xMeshLabel* label) = 0;
    virtual void OnMeshLabelTransformModified(IxMeshLabelEvent* sender, xMeshLabel* label) = 0;
};

class xMeshLabelEventSource : public xEventSource<IxMeshLabelEvent> {
public:
    void NotifyMeshLabelMeshEndModified(IxMeshLabelEvent* sender, xMeshLabel* label) {
        NotifyOthers(&IxMeshLabelEvent::OnMeshLabelMeshEndModified, sender, label);
    }
    void NotifyMeshLabelTransformModified(IxMeshLabelEvent* sender, xMeshLabel* label) {
        NotifyOthers(&IxMeshLabelEvent::OnMeshLabelTransformModified, sender, label);
    }
};

class IxActiveCameraEvent {
public:
    virtual ~IxActiveCameraEvent() = default;
    virtual void OnActiveCameraChange(IxActiveCameraEvent* sender, xView* view) = 0;
};

class xActiveCameraEventSource : public xEventSource<IxActiveCameraEvent> {
public:
    // The sender is a listener and has nothing to do with the view argument: a null sender means
    // that nobody is left out, not that there is no view.
    void NotifyActiveCameraChange(IxActiveCameraEvent* sender, xView* view) {
        NotifyOthers(&IxActiveCameraEvent::OnActiveCameraChange, sender, view);
    }
};

class IxViewEnterEvent {
public:
    virtual ~IxViewEnterEvent() = default;
    // The call doesn't say which view was entered; a listener that needs it must find out by other
    // means.
    virtual void OnViewEnterEvent(IxViewEnterEvent* sender) = 0;
};

class xViewEnterSource : public xEventSource<IxViewEnterEvent> {
public:
    void NotifyViewEnterEvent(IxViewEnterEvent* sender) { NotifyOthers(&IxViewEnterEvent::OnViewEnterEvent, sender); }
};

class IxResliceChangeEvent {
public:
    virtual ~IxResliceChangeEvent() = default;
    // The plane is a plain int that the source passes on unchecked, so callers and listeners must
    // agree on the numbering.
    virtual void OnMPRPlaneChange(IxResliceChangeEvent* sender, int plane) = 0;
    virtual void OnMPROriginChange(IxResliceChangeEvent* sender) = 0;
    virtual void OnDentalCurveChange(IxResliceChangeEvent* sender) = 0;
    virtual void OnDentalPlaneChange(IxResliceChangeEvent* sender, int plane) = 0;
    virtual void OnDentalOriginChange(IxResliceChangeEvent* sender) = 0;
    // Like the other origin callbacks and the one for the curve, this carries no new value. A
    // listener has to read it from where it is kept, so the caller must store it before it
    // notifies.
    virtual void OnOriginChange(IxResliceChangeEvent* sender) = 0;
    // Both directions share this callback; only the flag tells them apart.
    virtual void OnEnableDisableRotations(IxResliceChangeEvent* sender, bool enabled) = 0;
};

class xResliceChangeEventSource : public xEventSource<IxResliceChangeEvent> {
public:
    void NotifyMPRPlaneChange(IxResliceChangeEvent* sender, int plane) {
        NotifyOthers(&IxResliceChangeEvent::OnMPRPlaneChange, sender, plane);
    }
    void NotifyMPROriginChange(IxResliceChangeEvent* sender) {
        NotifyOthers(&IxResliceChangeEvent::OnMPROriginChange, sender);
    }
    void NotifyDentalCurveChange(IxResliceChangeEvent* sender) {
        NotifyOthers(&IxResliceChangeEvent::OnDentalCurveChange, sender);
    }
    void NotifyDentalPlaneChange(IxResliceChangeEvent* sender, int plane) {
        NotifyOthers(&IxResliceChangeEvent::OnDentalPlaneChange, sender, plane);
    }
    void NotifyDentalOriginChange(IxResliceChangeEvent* sender) {
        NotifyOthers(&IxResliceChangeEvent::OnDentalOriginChange, sender);
    }
    void NotifyOriginChange(IxResliceChangeEvent* sender) {
        NotifyOthers(&IxResliceChangeEvent::OnOriginChange, sender);
    }
    void NotifyEnableDisableRotations(IxResliceChangeEvent* sender, bool enabled) {
        NotifyOthers(&IxResliceChangeEvent::OnEnableDisableRotations, sender, enabled);
    }
};

class IxComputeContactEvent {
public:
    virtual ~IxComputeContactEvent() = default;
    // The three settings travel together. Whoever changes just one, say the scale, must still pass
    // the current values of the other two, because listeners can't see which of them is new.
    virtual void OnComputeContactChange(IxComputeContactEvent* sender, bool enabled, TComputeContactsMode mode,
                                        float scale) = 0;
    // Comes without mode and scale, so a listener that needs them here must have kept them from
    // elsewhere.
    virtual void OnComputeContactFreezeModeChange(IxComputeContactEvent* sender, bool frozen) = 0;
};

class xComputeContactSource : public xEventSource<IxComputeContactEvent> {
public:
    void NotifyComputeContactChange(IxComputeContactEvent* sender, bool enabled, TComputeContactsMode mode,
                                    float scale) {
        NotifyOthers(&IxComputeContactEvent::OnComputeContactChange, sender, enabled, mode, scale);
    }
    void NotifyComputeContactFreezeModeChange(IxComputeContactEvent* sender, bool frozen) {
        NotifyOthers(&IxComputeContactEvent::OnComputeContactFreezeModeChange, sender, frozen);
    }
};

class IxModeChangeEvent {
public:
    virtual ~IxModeChangeEvent() = default;
    // Says that the mode changed but not to what; a listener has to look it up.
    virtual void OnModeChange(IxModeChangeEvent* sender) = 0;
};

class xModeChangeSource : public xEventSource<IxModeChangeEvent> {
public:
    void NotifyModeChange(IxModeChangeEvent* sender) { NotifyOthers(&IxModeChangeEvent::OnModeChange, sender); }
};

/// The camera is being moved in a view.
class IxInteractorEvent {
public:
    virtual ~IxInteractorEvent() = default;
    virtual void OnInteractorBegin(xView* view) = 0;
    virtual void OnInteractorEnd(xView* view) = 0;
    virtual void OnInteractorModified(xView* view) = 0;
};

// There is no sender here, so nobody can be left out. A listener that moves the camera from its
// own callback and announces it is called again from within, and needs a guard of its own to stop
// that.
class xInteractorSource : public xEventSource<IxInteractorEvent> {
public:
    void NotifyInteractorBegin(xView* view) { NotifyAll(&IxInteractorEvent::OnInteractorBegin, view); }
    void NotifyInteractorModified(xView* view) { NotifyAll(&IxInteractorEvent::OnInteractorModified, view); }
    void NotifyInteractorEnd(xView* view) { NotifyAll(&IxInteractorEvent::OnInteractorEnd, view); }
};

/// The sender is called too.
class IxViewLayoutChangeEvent {
public:
    virtual ~IxViewLayoutChangeEvent() = default;
    // The sender is const here but not in the two callbacks below. An override must repeat this
    // exactly; without the const it is another function and the listener's class stays abstract.
    virtual void OnViewLayoutChange(const IxViewLayoutChangeEvent* sender, TViewLayout now, TViewLayout before) = 0;
    virtual void OnViewLayoutGeometryChange(IxViewLayoutChangeEvent* sender, TViewLayout layout) = 0;
    virtual void OnViewLayoutUpdateEnabled(IxViewLayoutChangeEvent* sender, TViewLayout layout) = 0;
};

// NotifyAll treats the sender as an ordinary argument. A listener that wants to overlook its own
// change must compare the sender with itself.
class xViewLayoutChangeSource : public xEventSource<IxViewLayoutChangeEvent> {
public:
    void NotifyViewLayoutChange(const IxViewLayoutChangeEvent* sender, TViewLayout now, TViewLayout before) {
        NotifyAll(&IxViewLayoutChangeEvent::OnViewLayoutChange, sender, now, before);
    }
    void NotifyViewLayoutGeometryChange(IxViewLayoutChangeEvent* sender, TViewLayout layout) {
        NotifyAll(&IxViewLayoutChangeEvent::OnViewLayoutGeometryChange, sender, layout);
    }
    void NotifyViewLayoutUpdateEnabled(IxViewLayoutChangeEvent* sender, TViewLayout layout) {
        NotifyAll(&IxViewLayoutChangeEvent::OnViewLayoutUpdateEnabled, sender, layout);
    }
};

/// A tool's panel has to be built again, or goes.
class IxToolParamsChangeEvent {
public:
    virtual ~IxToolParamsChangeEvent() = default;
    // The overload without a tool names just the layer. Both overloads are pure, so a listener has
    // to implement the pair even if it treats them alike.
    virtual void OnToolParamsChange(IxToolParamsChangeEvent* sender, TToolLayer layer) = 0;
    virtual void OnToolParamsChange(IxToolParamsChangeEvent* sender, TTool tool, TToolLayer layer) = 0;
    virtual void OnToolParamsClear(IxToolParamsChangeEvent* sender, TToolLayer layer) = 0;
    virtual void OnToolParamsClear(IxToolParamsChangeEvent* sender, TTool tool, TToolLayer layer) = 0;
};

class xToolParamsChangeEventSource : public xEventSource<IxToolParamsChangeEvent> {
public:
    void NotifyToolParamsChange(IxToolParamsChangeEvent* sender, TToolLayer layer) {
        // The template arguments are spelled out because OnToolParamsChange is overloaded and its
        // address alone doesn't say which one is meant. Sender and layer pick the version with two
        // parameters.
        NotifyOthers<IxToolParamsChangeEvent*, TToolLayer>(&IxToolParamsChangeEvent::OnToolParamsChange, sender, layer);
    }
    void NotifyToolParamsChange(IxToolParamsChangeEvent* sender, TTool tool, TToolLayer layer) {
        // With TTool in the list the version with three parameters is picked. If a callback's
        // parameters change, this list has to change with them.
        NotifyOthers<IxToolParamsChangeEvent*, TTool, TToolLayer>(&IxToolParamsChangeEvent::OnToolParamsChange, sender,
                                                                  tool, layer);
    }
    void NotifyToolParamsClear(IxToolParamsChangeEvent* sender, TToolLayer layer) {
        NotifyOthers<IxToolParamsChangeEvent*, TToolLayer>(&IxToolParamsChangeEvent::OnToolParamsClear, sender, layer);
    }
    // OnToolParamsClear is overloaded in the same way, so here too the listed types decide which
    // callback runs.
    void NotifyToolParamsClear(IxToolParamsChangeEvent* sender, TTool tool, TToolLayer layer) {
        NotifyOthers<IxToolParamsChangeEvent*, TTool, TToolLayer>(&IxToolParamsChangeEvent::OnToolParamsClear, sender,
                                                                  tool, layer);
    }
};
