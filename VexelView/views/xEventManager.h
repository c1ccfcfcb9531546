#pragma once

#include <algorithm>
#include <vector>

class vtkPolyData;
class xViewWidgetBase;

/// Hears when a view's camera or plane changed, so that what is drawn over the view can follow.
class IxViewWidgetCameraEvent {
public:
    virtual ~IxViewWidgetCameraEvent() = default;
    virtual void OnCameraChanged(IxViewWidgetCameraEvent* sender, xViewWidgetBase* view) = 0;
};

/// Hears when the outline of a plan item in a view was cut anew. `hasCut`: the plane meets the item.
class IxItemRepresentationEvent {
public:
    virtual ~IxItemRepresentationEvent() = default;
    virtual void OnItemRepresentationMPRChanged(IxItemRepresentationEvent* sender, xViewWidgetBase* view,
                                                vtkPolyData* representation, bool hasCut) = 0;
    virtual void OnItemRepresentationCPRChanged(IxItemRepresentationEvent* sender, xViewWidgetBase* view,
                                                vtkPolyData* representation, bool hasCut) = 0;
};

/// Listeners of one kind; it never owns them. While listeners are told, they may register, leave or destroy
/// one another: who left isn't called, who joined isn't called yet. GUI thread only.
template <class Listener>
class xListenerList {
public:
    void Register(Listener* listener) {
        if (!IsRegistered(listener)) m_listeners.push_back(listener);
    }
    void Unregister(Listener* listener) { std::erase(m_listeners, listener); }
    bool IsRegistered(const Listener* listener) const {
        return std::find(m_listeners.begin(), m_listeners.end(), listener) != m_listeners.end();
    }
    template <class Call>
    void Notify(const Listener* sender, Call&& call) {
        const std::vector<Listener*> present = m_listeners;
        for (Listener* const listener : present) {
            if (listener != sender && IsRegistered(listener)) call(*listener);
        }
    }

private:
    std::vector<Listener*> m_listeners;
};

/// The planning window's event hub. A sender isn't told of its own events.
class xEventManager {
public:
    xListenerList<IxViewWidgetCameraEvent> Cameras;
    xListenerList<IxItemRepresentationEvent> Representations;

    void NotifyCameraChanged(IxViewWidgetCameraEvent* sender, xViewWidgetBase* view) {
        Cameras.Notify(sender, [&](auto& listener) { listener.OnCameraChanged(sender, view); });
    }
    void NotifyItemRepresentationMPRChanged(IxItemRepresentationEvent* sender, xViewWidgetBase* view,
                                            vtkPolyData* representation, bool hasCut) {
        Representations.Notify(sender, [&](auto& listener) {
            listener.OnItemRepresentationMPRChanged(sender, view, representation, hasCut);
        });
    }
    void NotifyItemRepresentationCPRChanged(IxItemRepresentationEvent* sender, xViewWidgetBase* view,
                                            vtkPolyData* representation, bool hasCut) {
        Representations.Notify(sender, [&](auto& listener) {
            listener.OnItemRepresentationCPRChanged(sender, view, representation, hasCut);
        });
    }
};
