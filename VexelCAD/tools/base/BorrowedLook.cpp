/*
 * Changes an object's look for as long as this lives and gives the old one back at the end. Borrow
 * records the look before and after the change, and Return compares both with the present one. The
 * saving state switches between them: Return when saving begins, Borrow on other states.
 */
#include "VexelCAD/tools/base/BorrowedLook.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"

BorrowedLook::BorrowedLook(xVisualObject* object, Change change)
    : m_object(object), m_alive(object->track_lifetime()), m_change(std::move(change)) {
    Borrow();
    if (const auto& state = xDocument::GetDocumentState())
        state->RegisterLambda(
            this, [this](TProjectSavingState saving) { saving == TProjectSavingState::eBEGIN ? Return() : Borrow(); });
}

BorrowedLook::~BorrowedLook() {
    // Unregistered first, so that no later saving state can borrow the look again.
    if (const auto& state = xDocument::GetDocumentState()) state->UnregisterLambda(this);
    Return();
}

BorrowedLook::Look::Look(const xVisualObject& object)
    : render(object.GetRender()),
      visible(object.GetVisibility()),
      pickable(object.GetPickable()),
      opacity(object.GetOpacity()),
      color(object.GetColor()) {}

// Return has to come before this is called again, or m_own would record the changed look as the
// object's own.
void BorrowedLook::Borrow() {
    if (!m_alive) return;
    m_own.emplace(*m_object);
    m_change(*m_object);
    m_borrowed.emplace(*m_object);
}

void BorrowedLook::Return() {
    if (!m_alive) return;
    const Look now(*m_object);
    const auto give = [&](auto Look::*part, auto&& set) {
        // Each part is judged by itself. If opacity was changed from 1 to 0.3 and is still 0.3, it
        // goes back to 1; if somebody has made it 0.5 since, it stays.
        if (now.*part == (*m_borrowed).*part && now.*part != (*m_own).*part) set((*m_own).*part);
    };
    give(&Look::render, [&](int mask) { m_object->SetRender(mask); });
    give(&Look::visible, [&](bool on) { m_object->SetVisibility(on, false); });
    give(&Look::pickable, [&](bool on) { m_object->SetPickable(on, false); });
    give(&Look::opacity, [&](double opacity) { m_object->SetOpacity(opacity, false); });
    give(&Look::color, [&](const xColor& color) { m_object->SetColor(color, false); });
}
