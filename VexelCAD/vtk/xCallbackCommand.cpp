#include "VexelCAD/vtk/xCallbackCommand.h"

void xCallbackCommand::Execute(vtkObject* caller, unsigned long event, void* callData) {
    m_triggered = 1;
    if (!m_enabled) return;
    if (m_callback) m_callback(caller, event, m_clientData, callData);
    if (m_callbackVoid) m_callbackVoid();
}

xCallbackCommand::~xCallbackCommand() {
    // What the closures captured may still use the client data.
    m_callbackVoid = nullptr;
    m_callback = nullptr;
    if (m_deleteClientData) m_deleteClientData(m_clientData);
}
