#pragma once

#include <memory>
#include <mutex>

#include "foundation/Job.h"
#include "foundation/Result.h"
#include "stllib/store/STLLibraryStore.h"

namespace stllib::impl::store {

/// The catalogue that the cloud server offers. What is fetched enters the store's downloaded catalogue maker by maker,
/// so that the records there always belong to the meshes that are there. Any thread may call.
class OnlineCatalogue {
public:
    /// Reads it anew, and names the manufacturers who aren't in the store as they are in it.
    ::Result<QStringList> Find(const STLLibraryStore& store, Job& job);
    /// One whom `Find` has named, with all his meshes. Until they are here the store stays as it is.
    Status Fetch(STLLibraryStore& store, const QString& manufacturer, Job& job);

private:
    std::mutex m_mutex;
    std::shared_ptr<const STLLibraryStore::Catalogue> m_catalogue;
};

}  // namespace stllib::impl::store
