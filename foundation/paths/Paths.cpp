/*
 * Keeps two folder names behind one mutex and offers them to free functions through the current
 * Context, with an empty name while there is none.
 */
#include "foundation/paths/Paths.h"

QString Paths::Get(const QString& folder) const {
    const std::lock_guard lock(m_mutex);
    return folder;
}

void Paths::Set(QString& folder, const QString& value) {
    // "/data" becomes "/data/", while an empty name stays empty and does not turn into the root
    // folder.
    const QString text = value.isEmpty() || value.endsWith('/') ? value : value + '/';
    {
        const std::lock_guard lock(m_mutex);
        if (folder == text) return;
        folder = text;
    }
    // Emitted after the lock is released, because a directly connected slot may read the folders
    // and would otherwise block on the mutex.
    emit changed();
}

QString Paths::home() const {
    return Get(m_home);
}
void Paths::setHome(const QString& folder) {
    Set(m_home, folder);
}
QString Paths::database() const {
    return Get(m_database);
}
void Paths::setDatabase(const QString& folder) {
    Set(m_database, folder);
}

QString qv::internals::HomeFolder() {
    Context* context = Context::Current();
    return context ? context->paths().home() : QString();
}

QString qv::internals::DatabaseFolder() {
    Context* context = Context::Current();
    return context ? context->paths().database() : QString();
}
