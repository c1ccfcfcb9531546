#pragma once

#include <vtkCommand.h>

#include <functional>
#include <memory>

/// Calls closures when the observed event occurs, and remembers that it did, also while switched off. The owner keeps
/// one reference, the observed object another.
class xCallbackCommand : public vtkCommand {
public:
    using FullCallback = std::function<void(vtkObject* caller, unsigned long event, void* clientData, void* callData)>;

    static xCallbackCommand* New() { return new xCallbackCommand; }
    vtkTypeMacro(xCallbackCommand, vtkCommand);

    void Execute(vtkObject* caller, unsigned long event, void* callData) override;

    void SetClientData(void* data) { m_clientData = data; }
    void* GetClientData() const { return m_clientData; }
    /// Gets the client data when the command ends.
    void SetClientDataDeleteCallback(void (*callback)(void*)) { m_deleteClientData = callback; }
    /// When both are set, this one is called first.
    void SetCallback(FullCallback&& callback) { m_callback = std::move(callback); }
    void SetCallbackVoid(std::function<void()>&& callback) { m_callbackVoid = std::move(callback); }

    void SetEnabled(int enabled) { m_enabled = enabled; }
    int GetEnabled() const { return m_enabled; }
    void ResetTriggered() { m_triggered = 0; }
    int GetTriggered() const { return m_triggered; }
    /// For the owner; the command doesn't use it.
    void SetObserverId(long long id) { m_observerId = id; }
    long long GetObserverId() const { return m_observerId; }

protected:
    xCallbackCommand() = default;
    ~xCallbackCommand() override;

private:
    void (*m_deleteClientData)(void*) = nullptr;
    FullCallback m_callback;
    std::function<void()> m_callbackVoid;
    long long m_observerId = -1;
    int m_enabled = 1;
    int m_triggered = 0;
    void* m_clientData = nullptr;
};
