#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

namespace stllib::impl::store {

std::optional<QByteArray> ReadWhole(const QString& path);
/// The file holds all the bytes or stays as it was.
bool WriteWhole(const QString& path, const QByteArray& bytes);
/// Keeps an unreadable file beside the new one that will take its name.
void SetAside(const QString& path);
QString Sha256(const QByteArray& bytes);

}  // namespace stllib::impl::store
