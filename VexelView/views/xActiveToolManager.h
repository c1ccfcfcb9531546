#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>

class QObject;
class xActiveTool;

/// Kinds of tool that SetTool switches to.
enum class TActiveTool : int {
    None = 0,
    ImplantPinSelection = 1,
    Curve = 2,
    Nerve = 3,
    Empty = 4,
    Measurement = 5,
    FlyCamera = 6,
    Thinslab = 7,
    Sculpting = 8,
    Matching = 9,
    Teeth = 10,
};

/// The tool in use, and the three that run beside it whatever is in use.
class xActiveToolManager {
public:
    /// Makes a tool for the object that it will work on. Null: the target doesn't suit; then no tool is active.
    using Maker = std::function<std::unique_ptr<xActiveTool>(QObject* target)>;

    xActiveToolManager();
    ~xActiveToolManager();

    /// Tools of other modules become available here. Without a maker a kind has no tool of its own.
    void Register(TActiveTool kind, Maker maker) { m_makers[kind] = std::move(maker); }

    /// Ends the tool in use and starts one of this kind. False when the kind is in use already, or when its tool
    /// can't work on the target: then none is in use.
    bool SetTool(TActiveTool kind, QObject* target = nullptr);
    TActiveTool GetTool() const { return m_kind; }

    void SetPickWidget(std::unique_ptr<xActiveTool> tool);
    void SetCursorWidget(std::unique_ptr<xActiveTool> tool);
    void SetMeasurementsWidget(std::unique_ptr<xActiveTool> tool);

    // Any may be null.
    xActiveTool* ActiveTool() const { return m_active.get(); }
    xActiveTool* PickTool() const { return m_pick.get(); }
    xActiveTool* CursorTool() const { return m_cursor.get(); }
    xActiveTool* MeasurementsTool() const { return m_measurements.get(); }

    /// In the order in which they are offered the mouse: cursor, measurements, tool in use, pick.
    std::array<xActiveTool*, 4> Chain() const { return {CursorTool(), MeasurementsTool(), ActiveTool(), PickTool()}; }

private:
    std::map<TActiveTool, Maker> m_makers;
    TActiveTool m_kind = TActiveTool::None;
    std::unique_ptr<xActiveTool> m_active, m_pick, m_cursor, m_measurements;
};
