/*
 * Changes the visibility and opacity of the objects that `m_find` returns at that moment, and
 * writes the outcome to undo. Fade alters the objects directly and notes their first state in
 * `m_before`; EndFade puts that state back and lets Keep record the way from there to what was
 * reached. Click goes to Keep at once.
 */
#include "VexelView/cad/ShowButton.h"

#include <QToolButton>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "foundation/widgets/xButtonHoldOpacityController.h"

using Number = xVisualObjectNumberUndo;

ShowButton::ShowButton(QToolButton* button, QString step, std::function<Targets()> find, bool toggles)
    : QObject(button), m_step(std::move(step)), m_find(std::move(find)), m_toggles(toggles) {
    new xButtonHoldOpacityController(
        button, {[this] { Click(); },
                 [this] {
                     const auto solid = [](const xVisualObject&) { return 1; };
                     // Without a value the visibility stays as it is, so a toggling button makes
                     // its objects solid but does not bring up hidden ones.
                     Keep(m_find(), m_toggles ? std::nullopt : std::optional(true), solid);
                 },
                 [] { return true; }, [this](double opacity) { Fade(opacity); }, [this] { EndFade(); }});
}

void ShowButton::Fade(double opacity) {
    const Targets targets = m_find();
    const auto set = [this](xVisualObject& object, bool visible) {
        // `try_emplace` does nothing for an id it already has, so the state before the first call
        // survives however often the opacity changes.
        m_before.try_emplace(object.GetId(), object.GetOpacity(), object.GetVisibility());
        object.SetVisibility(visible, false);
    };
    for (xVisualObject* const object : targets.hidden) set(*object, false);
    for (xVisualObject* const object : targets.shown) {
        set(*object, true);
        object->SetOpacity(opacity, false);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void ShowButton::EndFade() {
    std::map<int, double> reached;
    for (const auto& [id, before] : m_before)
        if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id)) {
            reached[id] = object->GetOpacity();
            // The old state has to be back before Keep runs, because Keep compares with the
            // current values. After a fade from 0.3 to 0.8 it finds 0.3 and wants 0.8; with 0.8
            // still set it would record nothing.
            object->SetOpacity(before.first, false);
            object->SetVisibility(before.second, false);
        }
    m_before.clear();
    Keep(m_find(), true, [&](const xVisualObject& object) { return reached[object.GetId()]; });
}

void ShowButton::Click() const {
    const Targets targets = m_find();
    // One visible object is enough: if one of three is showing, a toggling click asks for all
    // three to be hidden.
    const bool shown = std::ranges::any_of(targets.shown, [](const auto* object) { return object->GetVisibility(); });
    Keep(targets, !(m_toggles && shown), [](const xVisualObject& object) { return object.GetOpacity(); });
}

void ShowButton::Keep(const Targets& targets, std::optional<bool> visible,
                      const std::function<double(const xVisualObject&)>& opacity) const {
    xUndoManager* const history = xDocument::GetUndoManager().get();
    {
        // The inner block ends this step before the repaint is requested.
        const xUndoStep open(history, m_step);
        const auto show = [history](xVisualObject* object, bool on) {
            if (on != object->GetVisibility())
                history->Add(object, std::make_unique<xVisualObjectVisibleUndo>(object, on, nullptr));
        };
        for (xVisualObject* const object : targets.hidden) show(object, false);
        for (xVisualObject* const object : targets.shown) {
            if (const double wanted = opacity(*object); wanted != object->GetOpacity())
                history->Add(object, std::make_unique<Number>(object, Number::Property::Opacity, wanted));
            if (visible) show(object, *visible);
        }
    }
    xDocument::GetDocumentState()->SceneRepaint();
}
