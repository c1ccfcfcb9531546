#include "VexelView/cad/ShowButton.h"

#include <QApplication>
#include <QToolButton>
#include <QToolTip>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"

using Number = xVisualObjectNumberUndo;

namespace {

constexpr int HoldAfter = 250, FadeFor = 2000;  // ms

}  // namespace

ShowButton::ShowButton(QToolButton* button, QString step, std::function<Targets()> find, bool toggles)
    : QObject(button), m_step(std::move(step)), m_find(std::move(find)), m_toggles(toggles) {
    connect(&m_timer, &QTimer::timeout, this, &ShowButton::Fade);
    connect(button, &QToolButton::pressed, this, [this] { m_timer.start(HoldAfter); });
    connect(button, &QToolButton::released, this, &ShowButton::Release);
}

QString ShowButton::Hint() {
    return "\n(" + QObject::tr("Hold to change opacity") + ")\n(" + QObject::tr("CTRL + Click to reset opacity") + ')';
}

/// From the end of the wait on, faster and faster.
void ShowButton::Fade() {
    if (m_before.empty()) {
        m_held.start();
        m_timer.start(50);
    }
    const double part = std::min<qint64>(m_held.elapsed(), FadeFor) / double(FadeFor);
    QToolTip::showText(QCursor::pos() + QPoint(0, 8), QString("%1%").arg(std::lround(100 * part * part)));
    const Targets targets = m_find();
    const auto set = [this](xVisualObject& object, bool visible) {
        m_before.try_emplace(object.GetId(), object.GetOpacity(), object.GetVisibility());
        object.SetVisibility(visible, false);
    };
    for (xVisualObject* const object : targets.hidden) set(*object, false);
    for (xVisualObject* const object : targets.shown) {
        set(*object, true);
        object->SetOpacity(part * part, false);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void ShowButton::Release() {
    m_timer.stop();
    const Targets targets = m_find();
    if (m_before.empty()) return Click(targets);
    Fade();
    std::map<int, double> reached;
    for (const auto& [id, before] : m_before)
        if (xVisualObject* const object = xDocument::GetInstance()->GetVisualObjectById(id)) {
            reached[id] = object->GetOpacity();
            object->SetOpacity(before.first, false);
            object->SetVisibility(before.second, false);
        }
    m_before.clear();
    Keep(targets, true, [&](const xVisualObject& object) { return reached[object.GetId()]; });
}

void ShowButton::Click(const Targets& targets) const {
    if (QApplication::keyboardModifiers() & Qt::ControlModifier)
        return Keep(targets, m_toggles ? std::nullopt : std::optional(true), [](const xVisualObject&) { return 1; });
    const bool shown = std::ranges::any_of(targets.shown, [](const auto* object) { return object->GetVisibility(); });
    Keep(targets, !(m_toggles && shown), [](const xVisualObject& object) { return object.GetOpacity(); });
}

void ShowButton::Keep(const Targets& targets, std::optional<bool> visible,
                      const std::function<double(const xVisualObject&)>& opacity) const {
    xUndoManager* const history = xDocument::GetUndoManager().get();
    {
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
