/*
 * Carries news of changes in the document from whoever made them to whoever registered for them.
 * Each listener interface is paired with a source built on xEventSource, whose Notify methods name
 * one callback and hand it the sender and a few arguments. The callbacks carry ids, pointers or
 * kinds of change rather than new values, so a change should be complete before its Notify method
 * is called.
 */
#pragma once

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/document/observers/xEventSource.h"

class xReconstructionBase;
class xVisualObject;

/// What the document tells about its content. The first argument of every method is the listener that made the change,
/// or null; it isn't called itself unless said otherwise.

/// Listeners override what they want to hear of.
class IxObjectsChangeEvent {
public:
    virtual ~IxObjectsChangeEvent() = default;
    // The bodies are empty rather than pure, so a listener compiles without this callback; an
    // override whose signature differs would go unnoticed unless it is marked override.
    virtual void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int /*objectId*/) {}
    virtual void OnObjectsSelectionChange(IxObjectsChangeEvent*) {}
    virtual void OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*, TVisualObjectProperty) {}
    virtual void OnObjectGroupsChange(IxObjectsChangeEvent*) {}
};

// Notifying of object and property changes is virtual, so a derived source can extend it;
// selection and group changes always go straight to the listeners.
class xObjectsChangeEventSource : public xEventSource<IxObjectsChangeEvent> {
public:
    virtual void NotifyObjectsChange(IxObjectsChangeEvent* sender, TVisualObjectEvent event, int objectId) {
        NotifyOthers(&IxObjectsChangeEvent::OnObjectsChange, sender, event, objectId);
    }
    // With listeners A and B and A as sender, only B is called, or both if senderToo is true. A
    // null sender leaves nobody out. An override should repeat the default of false, since C++
    // takes default arguments from the static type of the caller's pointer.
    virtual void NotifyObjectsPropertyChange(IxObjectsChangeEvent* sender, xVisualObject* object,
                                             TVisualObjectProperty property, bool senderToo = false) {
        // Goes through the listeners itself because NotifyOthers would leave the sender out in
        // every case. The lambda refers to the arguments, so it has to run before this method
        // returns.
        NotifyListeners([&](IxObjectsChangeEvent* listener) {
            if (senderToo || listener != sender) listener->OnObjectsPropertyChange(sender, object, property);
        });
    }
    /// Reaches the listeners of this interface only.
    void NotifyObjectPropertyChange(IxObjectsChangeEvent* sender, xVisualObject* object,
                                    TVisualObjectProperty property) {
        // Doesn't pass through the virtual NotifyObjectsPropertyChange, whose name differs by one
        // letter, so what an override adds there isn't run. The sender can't ask to be included.
        NotifyOthers(&IxObjectsChangeEvent::OnObjectsPropertyChange, sender, object, property);
    }
    void NotifyObjectsSelectionChange(IxObjectsChangeEvent* sender) {
        NotifyOthers(&IxObjectsChangeEvent::OnObjectsSelectionChange, sender);
    }
    void NotifyObjectGroupsChange(IxObjectsChangeEvent* sender) {
        NotifyOthers(&IxObjectsChangeEvent::OnObjectGroupsChange, sender);
    }
};

// Both callbacks are pure, unlike those for objects, so a listener that cares for only one must
// still implement the other.
class IxReconstructionsChangeEvent {
public:
    virtual ~IxReconstructionsChangeEvent() = default;
    virtual void OnReconstructionsChange(IxReconstructionsChangeEvent* sender) = 0;
    virtual void OnReconstructionsSelectionChange(IxReconstructionsChangeEvent* sender) = 0;
};

class xReconstructionsChangeEventSource : public xEventSource<IxReconstructionsChangeEvent> {
public:
    void NotifyReconstructionsChange(IxReconstructionsChangeEvent* sender) {
        NotifyOthers(&IxReconstructionsChangeEvent::OnReconstructionsChange, sender);
    }
    void NotifyReconstructionsSelectionChange(IxReconstructionsChangeEvent* sender) {
        NotifyOthers(&IxReconstructionsChangeEvent::OnReconstructionsSelectionChange, sender);
    }
};

// Kept apart from the other reconstruction events, so a listener can register for names alone and
// learns which reconstruction was renamed.
class IxReconstructionNameChangeEvent {
public:
    virtual ~IxReconstructionNameChangeEvent() = default;
    virtual void OnReconstructionNameChange(IxReconstructionNameChangeEvent* sender,
                                            xReconstructionBase* reconstruction) = 0;
};

class xReconstructionNameChangeEventSource : public xEventSource<IxReconstructionNameChangeEvent> {
public:
    void NotifyReconstructionNameChange(IxReconstructionNameChangeEvent* sender, xReconstructionBase* reconstruction) {
        NotifyOthers(&IxReconstructionNameChangeEvent::OnReconstructionNameChange, sender, reconstruction);
    }
};

class IxActiveJawEvent {
public:
    virtual ~IxActiveJawEvent() = default;
    // Doesn't say which jaw is active now; a listener has to look that up.
    virtual void OnActiveJawChange(IxActiveJawEvent* sender) = 0;
};

class xActiveJawEventSource : public xEventSource<IxActiveJawEvent> {
public:
    void NotifyActiveJawChange(IxActiveJawEvent* sender) { NotifyOthers(&IxActiveJawEvent::OnActiveJawChange, sender); }
};

class IxReconstructionActiveToothEvent {
public:
    virtual ~IxReconstructionActiveToothEvent() = default;
    virtual void OnActiveToothChange(IxReconstructionActiveToothEvent* sender, xReconstructionBase* reconstruction) = 0;
};

class xReconstructionActiveToothSource : public xEventSource<IxReconstructionActiveToothEvent> {
public:
    /// The sender is called too.
    virtual void NotifyActiveToothChange(IxReconstructionActiveToothEvent* sender,
                                         xReconstructionBase* reconstruction) {
        // Since the sender hears its own change, a listener that sets the active tooth from this
        // callback should first check that it differs, or it could notify itself without end.
        NotifyAll(&IxReconstructionActiveToothEvent::OnActiveToothChange, sender, reconstruction);
    }
};

class IxSceneEvent {
public:
    virtual ~IxSceneEvent() = default;
    virtual void OnSceneRepaint(IxSceneEvent* sender) = 0;
    virtual void OnSceneRefresh(IxSceneEvent* sender) = 0;
    virtual void OnSceneReset(IxSceneEvent* sender) = 0;
};

// The three methods differ only in the callback they name. The sender is left out, so it has to do
// its own repaint, refresh or reset.
class xSceneEventSource : public xEventSource<IxSceneEvent> {
public:
    void NotifySceneRepaint(IxSceneEvent* sender) { NotifyOthers(&IxSceneEvent::OnSceneRepaint, sender); }
    void NotifySceneRefresh(IxSceneEvent* sender) { NotifyOthers(&IxSceneEvent::OnSceneRefresh, sender); }
    void NotifySceneReset(IxSceneEvent* sender) { NotifyOthers(&IxSceneEvent::OnSceneReset, sender); }
};
