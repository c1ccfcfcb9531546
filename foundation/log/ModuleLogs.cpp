/*
 * Keeps the open logs in order of opening, so the last entry is the current one: after Open of A,
 * B and A again the order is B, A. Take removes an entry for Open and Close, which let go of the
 * log outside the lock, since its destructor still writes.
 */
#include "foundation/log/ModuleLogs.h"

#include <algorithm>

#include "foundation/log/TSimpleLogger.h"

std::shared_ptr<TSimpleLogger> ModuleLogs::Take(const QString& name) {
    const std::lock_guard lock(m_mutex);
    const auto known = std::find_if(m_logs.begin(), m_logs.end(), [&](const Log& log) { return log.name == name; });
    if (known == m_logs.end()) return {};
    auto log = std::move(known->log);
    m_logs.erase(known);
    return log;
}

void ModuleLogs::Open(const QString& name) {
    // The old log ends here, before the new one opens the same file, unless somebody still holds
    // it.
    Take(name).reset();
    auto log = std::make_shared<TSimpleLogger>(name);
    const std::lock_guard lock(m_mutex);
    m_logs.push_back({name, std::move(log)});
}

void ModuleLogs::Close(const QString& name) {
    if (const auto log = Take(name)) log->writeStringToLog("Program END");
}

QString ModuleLogs::CurrentName() const {
    const std::lock_guard lock(m_mutex);
    return m_logs.empty() ? QString() : m_logs.back().name;
}

std::shared_ptr<TSimpleLogger> ModuleLogs::Current() const {
    return Find(CurrentName());
}

std::shared_ptr<TSimpleLogger> ModuleLogs::Find(const QString& name) const {
    const std::lock_guard lock(m_mutex);
    for (const Log& log : m_logs)
        if (log.name == name) return log.log;
    return {};
}
