/*
 * Keeps callbacks per owner address and hands out those of one signature in calling order, with
 * one lock around each access to the map. Registration ends in Append; a notification asks Collect
 * for a list of weak pointers and calls them after Collect has given up its lock. Since each
 * pointer is locked just before its call, a callback removed during the round is skipped.
 */
#include "VexelCAD/document/observers/xLambdaObserver.h"

void xLambdaObserver::Append(const void* owner, std::type_index signature, callback_ptr callback, bool front) {
    const std::lock_guard lock(m_mutex);
    Owner& entry = m_owners[owner];
    entry.callbacks.push_back({signature, std::move(callback)});
    entry.blocked = false;
    // The first owner at the back gets 0, the next 1; owners at the front get -1, then -2, so the
    // latest of them is called first. Further registrations keep the number.
    if (!entry.priority) entry.priority = front ? m_nextFront-- : m_nextBack++;
}

void xLambdaObserver::UnregisterLambda(const void* owner) {
    decltype(m_owners)::node_type gone;  // what a callback holds may want this lock when it dies
    const std::lock_guard lock(m_mutex);
    gone = m_owners.extract(owner);
}

void xLambdaObserver::BlockLambda(const void* owner, bool blocked) {
    const std::lock_guard lock(m_mutex);
    // An unknown owner gets an entry without a priority, which Collect skips until Append gives it
    // one and ends the block.
    m_owners[owner].blocked = blocked;
}

bool xLambdaObserver::Has(const void* owner, std::type_index signature) const {
    const std::lock_guard lock(m_mutex);
    const auto found = m_owners.find(owner);
    return found != m_owners.end() && std::any_of(found->second.callbacks.begin(), found->second.callbacks.end(),
                                                  [&](const Registered& r) { return r.signature == signature; });
}

void xLambdaObserver::Remove(const void* owner, std::type_index signature) {
    std::vector<Registered> gone;
    const std::lock_guard lock(m_mutex);
    const auto found = m_owners.find(owner);
    if (found == m_owners.end()) return;
    auto& callbacks = found->second.callbacks;
    const auto end = std::stable_partition(callbacks.begin(), callbacks.end(),
                                           [&](const Registered& r) { return r.signature != signature; });
    // The removed callbacks move to `gone`, which was declared before the lock and so dies after
    // it is released.
    gone.assign(std::make_move_iterator(end), std::make_move_iterator(callbacks.end()));
    callbacks.erase(end, callbacks.end());
    // With its last callback an owner also loses its place and its block.
    if (callbacks.empty()) m_owners.erase(found);
}

std::vector<std::weak_ptr<const std::any>> xLambdaObserver::Collect(std::type_index signature) const {
    const std::lock_guard lock(m_mutex);
    std::vector<std::pair<int, std::weak_ptr<const std::any>>> found;
    for (const auto& [key, owner] : m_owners) {
        if (owner.blocked || !owner.priority) continue;
        for (const auto& registered : owner.callbacks)
            if (registered.signature == signature) found.emplace_back(*owner.priority, registered.callback);
    }
    // Callbacks of one owner share its number; the stable sort keeps them in the order of their
    // registration.
    std::stable_sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<std::weak_ptr<const std::any>> callbacks;
    callbacks.reserve(found.size());
    for (auto& entry : found) callbacks.push_back(std::move(entry.second));
    return callbacks;
}
