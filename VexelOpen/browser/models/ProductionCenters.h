#pragma once

#include <QByteArray>
#include <QColor>
#include <QMap>

#include "foundation/Result.h"

/// Who makes what was ordered, as the cloud server describes it. The CAD module reads their materials from the same
/// file.
class ProductionCenters {
public:
    /// From the file; none without it.
    static ProductionCenters Read();
    /// Puts the server's answer into the file. One that names nobody changes nothing.
    static Status Store(const QByteArray& answer);

    /// Empty when the centre isn't known.
    QString NameOf(int center) const { return m_names.value(center); }
    /// Not valid when no centre has a colour for it. Of two the first one's holds.
    QColor ColorOf(qint64 status) const { return m_colors.value(status); }

private:
    QMap<int, QString> m_names;
    QMap<qint64, QColor> m_colors;
};
