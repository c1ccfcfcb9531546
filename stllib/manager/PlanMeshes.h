#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

namespace stllib {

namespace impl::store {
class STLLibraryStore;
}

/// The meshes that plans were made with, by their SHA-256. They outlive catalogues, so that an old plan opens
/// unchanged.
class PlanMeshes {
public:
    /// `store` seals them.
    PlanMeshes(const impl::store::STLLibraryStore& store, const QString& folder) : m_store(store), m_folder(folder) {}

    /// Returns the SHA-256, also when the mesh can't be kept.
    QString Keep(const QByteArray& stl) const;
    std::optional<QByteArray> Find(const QString& sha256) const;

private:
    QString Path(const QString& sha256) const;

    const impl::store::STLLibraryStore& m_store;
    QString m_folder;
};

}  // namespace stllib
