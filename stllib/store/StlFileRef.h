#pragma once

#include <QString>

namespace stllib::impl::store {

/// Names one mesh of a catalogue.
struct STLFileRef {
    quint64 stlDataId = 0;
    quint64 revisionId = 0;
    QString sha256Hash;
    QString s3ObjectRef;
};

}  // namespace stllib::impl::store
