#pragma once

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/params/TWidgetParam.h"
#include "VexelCAD/views/xToolInput.h"
#include "foundation/Job.h"

/// A tool of the document. It lives from the moment it is switched on until its layer gets another one, and takes its
/// own records out of the history when it goes. What it changes in objects is recorded under the objects and stays.
class xWidget : public xToolBase, public xToolInput, public IxInteractorEvent, public qv::enable_dispatch_t {
public:
    /// `undo`: the history marks the start of the tool.
    explicit xWidget(bool undo = true);
    ~xWidget() override;

    /// The title of its panel and the name of its steps.
    virtual QString GetLabel() const = 0;
    /// The panel: the tool's own parameter object first.
    virtual TWidgetParams GetParams() { return {}; }
    void OnViewWidgetEvent(xView*, TViewEvent) override {}

    void SetVisibility(bool visible);
    virtual void Hide() {}
    virtual void Show() {}

    void OnInteractorBegin(xView*) override { m_interacting = true; }
    void OnInteractorEnd(xView*) override { m_interacting = false; }
    void OnInteractorModified(xView*) override {}

protected:
    /// Adds an object without a step, and selects it too.
    void AddObject(const std::shared_ptr<xVisualObject>& object) const;
    /// Takes it out again, with all that could bring it back.
    void RemoveObject(xVisualObject* object) const;

    /// Computes another mesh behind the progress window and records it as one step of the object. `edit` gets a copy,
    /// in the object's frame. After a failure the object is as it was, and the user knows why.
    bool Apply(xMeshLabel* object, const std::function<Status(xPolyData& mesh, Job& job)>& edit);
    /// Switches the tool off once the current event is done. The tool can't be used after that.
    void Finish();

    xDocument* const m_document;
    bool m_interacting = false;

private:
    bool m_visible = true;
};

/// What a tool is started with: an object of the document by its number, so that one that is gone is missed and not
/// touched.
std::unique_ptr<xObject> ToolFor(const xVisualObject* object, const QString& key = "MeshLabel");
/// Null when there is none.
xMeshLabel* GetToolMesh(const std::unique_ptr<xObject>& parameters, const QString& key = "MeshLabel");

/// For tools that work on one mesh: `Tool::Kind` is their number, and their constructor takes the mesh.
template <class Tool>
void RegisterMeshTool() {
    xInputMode::RegisterTool(Tool::Kind, [](std::unique_ptr<xObject>& parameters) -> std::unique_ptr<xToolBase> {
        xMeshLabel* const mesh = GetToolMesh(parameters);
        return mesh ? std::make_unique<Tool>(mesh) : nullptr;
    });
}
