#pragma once

#include <array>
#include <functional>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xLambdaObserver.h"
#include "VexelCAD/document/xToolBase.h"

/// The tools that are switched on, one in each layer, and the events of views, tools and meshes. The highest layer that
/// has a tool gets the input first.
class xInputMode : public xToolChangeEventSource,
                   public xUndoManagerEventSource,
                   public xMeshLabelEventSource,
                   public xActiveCameraEventSource,
                   public xViewEnterSource,
                   public xResliceChangeEventSource,
                   public xComputeContactSource,
                   public xModeChangeSource,
                   public xInteractorSource,
                   public xViewLayoutChangeSource,
                   public xToolParamsChangeEventSource,
                   public xLambdaObserver,
                   public xActiveTools {
public:
    /// Second to last arguments of the callbacks void(TTool now, TTool before, TToolLayer, kind).
    enum class TToolBeginChange { Begin };
    enum class TToolEndChange { End };
    /// Makes a tool, or null when it can't work with what it is given.
    using MakeTool = std::function<std::unique_ptr<xToolBase>(std::unique_ptr<xObject>& parameters)>;
    /// Restores a tool's saved work from an element of a project.
    using MakeData = std::function<std::unique_ptr<xSerialize>()>;

    /// `data` belongs to the project, which keeps it.
    explicit xInputMode(ToolData& data) : m_data(data) {}
    ~xInputMode() override;

    /// Modules with tools register them once, at start.
    static void RegisterTool(TTool tool, MakeTool make);
    static std::vector<TTool> GetRegisteredTools();
    static void RegisterToolData(const QString& elementName, MakeData make);
    /// Null for elements that nobody registered.
    static std::unique_ptr<xSerialize> MakeToolData(const QString& elementName);

    /// Switches a layer. `sender` made the change and isn't told. `force` starts a tool anew that is on already.
    /// False when the layer ends with another tool than asked for, had this one before, or is locked.
    bool SetTool(TTool tool, std::unique_ptr<xObject> parameters = nullptr, TToolLayer layer = TToolLayer::Default,
                 bool updateViews = true, IxToolChangeEvent* sender = nullptr, bool force = false);
    bool ResetTool(TToolLayer layer, bool updateViews = true, IxToolChangeEvent* sender = nullptr) {
        return SetTool(TTool::None, nullptr, layer, updateViews, sender);
    }
    /// All layers, the top one first.
    void ResetTools(bool updateViews = true, IxToolChangeEvent* sender = nullptr);
    /// A busy tool keeps its layer from being switched. False when it is locked already.
    bool LockTool(TToolLayer layer);
    void UnlockTool(TToolLayer layer) { At(layer).locked = false; }
    void Clear();

    TTool GetTool(TToolLayer layer = TToolLayer::Default) const { return At(layer).tool; }
    /// Null without a tool.
    xToolBase* GetToolWidget(TToolLayer layer = TToolLayer::Default) const { return At(layer).widget.get(); }
    TToolLayer GetLastActiveLayer() const;
    TToolLayer GetFirstNonActiveLayer() const;

    /// Work that tools left, by tool. Null when there is none.
    xSerialize* GetToolData(TTool tool) const;
    void SetToolData(TTool tool, std::unique_ptr<xSerialize> data) { m_data[tool] = std::move(data); }
    void RemoveToolData(TTool tool) { m_data.erase(tool); }
    /// Asks the default layer's tool for its work.
    void SaveActiveToolData();

    /// The panel of free-form tools appears, changes its tools' settings, or goes.
    using MakeParameters = std::function<std::unique_ptr<xObject>()>;
    void EnableFreeformTools(TToolLayer layer, bool enabled, TFreeformTools tools, const MakeParameters& make) const {
        Notify<std::function<void(TToolLayer, bool, TFreeformTools, const MakeParameters&)>>(layer, enabled, tools,
                                                                                             make);
    }
    void UpdateFreeformTools(const MakeParameters& make) const {
        Notify<std::function<void(const MakeParameters&)>>(make);
    }
    void DisableFreeformTools(TToolLayer layer) const { Notify<std::function<void(TToolLayer)>>(layer); }
    void TriggerProgressBarEvent(TProgressBarEvent event) const {
        Notify<std::function<void(TProgressBarEvent)>>(event);
    }

    xUndo* GetUndoWidget(TToolLayer layer, bool all) const override;
    void ResetDefaultLayer() override { ResetTool(TToolLayer::Default); }

private:
    struct Layer {
        TTool tool = TTool::None;
        std::unique_ptr<xToolBase> widget;
        bool locked = false;
    };
    Layer& At(TToolLayer layer) { return m_layers[static_cast<size_t>(layer)]; }
    const Layer& At(TToolLayer layer) const { return m_layers[static_cast<size_t>(layer)]; }

    std::array<Layer, 4> m_layers;
    ToolData& m_data;
};
