/*
 * Spreads news about the module's loading, its layout and the type of its freeform tool. The three
 * sources forward each call through NotifyAll, at once and in the order of registration. No source
 * remembers what it has announced, so a listener that registers after the loading has been
 * announced must find out the present state by itself.
 */
#pragma once

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/document/observers/xEventSource.h"

/// The CAD module as a whole comes and goes with the planner's pages. Senders are called like everybody else.

class IxVexelCADEvent {
public:
    virtual ~IxVexelCADEvent() = default;
    virtual void OnVexelCADLoaded() = 0;
    virtual void OnVexelCADUnloaded() = 0;
    virtual void OnVexelCADWidgetsLoaded() = 0;
    virtual void OnVexelCADProjectLoaded() = 0;
};

class xVexelCADEventSource : public xEventSource<IxVexelCADEvent> {
public:
    void NotifyVexelCADLoaded() { NotifyAll(&IxVexelCADEvent::OnVexelCADLoaded); }
    void NotifyVexelCADUnloaded() { NotifyAll(&IxVexelCADEvent::OnVexelCADUnloaded); }
    void NotifyVexelCADWidgetsLoaded() { NotifyAll(&IxVexelCADEvent::OnVexelCADWidgetsLoaded); }
    void NotifyVexelCADProjectLoaded() { NotifyAll(&IxVexelCADEvent::OnVexelCADProjectLoaded); }
};

class IxVexelCADLayoutChangedEvent {
public:
    virtual ~IxVexelCADLayoutChangedEvent() = default;
    // The sender hears this too. If it sets the layout again in response and announces that, it
    // calls itself without end, unless it first compares the sender with itself.
    virtual void OnVexelCADLayoutChanged(IxVexelCADLayoutChangedEvent* sender, TLayoutType layout) = 0;
};

class xVexelCADLayoutChangedSource : public xEventSource<IxVexelCADLayoutChangedEvent> {
public:
    void NotifyVexelCADLayoutChanged(IxVexelCADLayoutChangedEvent* sender, TLayoutType layout) {
        NotifyAll(&IxVexelCADLayoutChangedEvent::OnVexelCADLayoutChanged, sender, layout);
    }
};

class IxVexelCADFreeformToolTypeChangedEvent {
public:
    virtual ~IxVexelCADFreeformToolTypeChangedEvent() = default;
    virtual void OnVexelCADFreeformToolTypeChanged(IxVexelCADFreeformToolTypeChangedEvent* sender,
                                                   FreeformToolType type, bool flag) = 0;
};

class xVexelCADFreeformToolTypeChangedSource : public xEventSource<IxVexelCADFreeformToolTypeChangedEvent> {
public:
    // The name ends differently from the callback's, but it leads to
    // OnVexelCADFreeformToolTypeChanged. Type and flag are passed on as they are.
    void NotifyVexelCADFreeformToolTypeChangeSource(IxVexelCADFreeformToolTypeChangedEvent* sender,
                                                    FreeformToolType type, bool flag) {
        NotifyAll(&IxVexelCADFreeformToolTypeChangedEvent::OnVexelCADFreeformToolTypeChanged, sender, type, flag);
    }
};
