#pragma once

#include <QDomDocument>

/// Reads XML that may come from anywhere. Without a result it is damaged, or nested more deeply than any real one: the
/// toolkit's own functions would exhaust the stack.
std::optional<QDomDocument> ReadXml(const QByteArray& text, QString* error = nullptr);
/// Also when there is no such file.
std::optional<QDomDocument> ReadXmlFile(const QString& path);
