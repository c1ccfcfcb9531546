#include "VexelView/views/xActiveToolManager.h"

#include "VexelView/views/xActiveTool.h"

xActiveToolManager::xActiveToolManager() = default;
xActiveToolManager::~xActiveToolManager() = default;

bool xActiveToolManager::SetTool(TActiveTool kind, QObject* target) {
    if (kind == m_kind) return false;
    m_active.reset();
    m_kind = kind;
    const auto maker = m_makers.find(kind);
    if (maker == m_makers.end()) return true;
    m_active = maker->second(target);
    // Measuring works through the measurements tool; camera and slab stay chosen until they get their object.
    const bool stays =
        kind == TActiveTool::Measurement || kind == TActiveTool::FlyCamera || kind == TActiveTool::Thinslab;
    if (!m_active && !stays) m_kind = TActiveTool::None;
    return m_kind == kind;
}

// The old tool goes last, so that what it triggers on its way out already finds the new one.
void xActiveToolManager::SetPickWidget(std::unique_ptr<xActiveTool> tool) {
    m_pick.swap(tool);
}
void xActiveToolManager::SetCursorWidget(std::unique_ptr<xActiveTool> tool) {
    m_cursor.swap(tool);
}
void xActiveToolManager::SetMeasurementsWidget(std::unique_ptr<xActiveTool> tool) {
    m_measurements.swap(tool);
}
