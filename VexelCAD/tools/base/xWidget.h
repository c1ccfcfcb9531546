#pragma once

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/base/ToolParts.h"
#include "VexelCAD/tools/params/SingleParams.h"
#include "VexelCAD/tools/params/TWidgetParam.h"
#include "foundation/Job.h"

/// A tool of the document. It lives from the moment it is switched on until its layer gets another one, and takes its
/// own records out of the history when it goes. What it changes in objects is recorded under the objects and stays.
/// Events go on to its parts; a tool overrides a handler only for what they don't do.
class xWidget : public xToolBase, public xToolInput, public IxInteractorEvent, public qv::enable_dispatch_t {
public:
    /// `undo`: the history marks the start of the tool.
    explicit xWidget(bool undo = true);
    ~xWidget() override;

    /// The title of its panel and the name of its steps.
    virtual QString GetLabel() const = 0;
    /// The panel: the tool's own parameter object first.
    virtual TWidgetParams GetParams() { return {}; }
    /// These, and below them the line that tells what to do next.
    TWidgetParams GetPanel();
    void SetToolLayer(TToolLayer layer) override;

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override {
        return m_parts.OnMouseMove(x, y, lastX, lastY, keys, view);
    }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override {
        return m_parts.OnMouseLeftBeginDrag(x, y, keys, view);
    }
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override {
        return m_parts.OnMouseLeftEndDrag(x, y, keys, view);
    }
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override {
        return m_parts.OnMouseRightBeginDrag(x, y, keys, view);
    }
    bool OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override {
        return m_parts.OnMouseRightEndDrag(x, y, keys, view);
    }
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override {
        return m_parts.OnMouseWheel(steps, keys, view);
    }
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override {
        return m_parts.OnKeyPress(key, autoRepeat, keys, view);
    }
    bool OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override {
        return m_parts.OnKeyRelease(key, autoRepeat, keys, view);
    }
    void OnEnter(xViewWidget* view) override { m_parts.OnEnter(view); }
    void OnLeave(xViewWidget* view) override { m_parts.OnLeave(view); }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override { m_parts.OnViewWidgetEvent(view, event); }

    void SetVisibility(bool visible);
    bool IsVisible() const { return m_visible; }
    virtual void Hide() {}
    virtual void Show() {}

    void OnInteractorBegin(xView*) override { m_interacting = true; }
    void OnInteractorEnd(xView*) override { m_interacting = false; }
    void OnInteractorModified(xView*) override {}

protected:
    /// Once the tool is in its place and everybody knows of it. Long work belongs here, not into the constructor.
    virtual void OnStarted() {}
    /// What the user can do next, in a line.
    void SetHint(const QString& text) { m_hint.SetParamText(text); }
    /// A button of the panel. The panel may go with what the button does, so that is done after the click.
    void Bind(params::Button& button, std::function<void()> action) const;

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
    ToolParts m_parts;
    bool m_interacting = false;

private:
    bool m_visible = true;
    xLabelParam m_hint;
};

/// What a tool is started with: an object of the document by its number, so that one that is gone is missed and not
/// touched.
std::unique_ptr<xObject> ToolFor(const xVisualObject* object, const QString& key = "MeshLabel");
/// Null when there is none.
xMeshLabel* GetToolMesh(const std::unique_ptr<xObject>& parameters, const QString& key = "MeshLabel");
