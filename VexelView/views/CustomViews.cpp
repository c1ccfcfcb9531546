/*
 * Keeps camera directions in a map sorted by name, and writes them to a project document and reads
 * them back. Loading goes through Insert, so its rules on directions and duplicate names hold for
 * stored views too.
 */
#include "VexelView/views/CustomViews.h"

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/views/ViewPlane.h"

QString CustomViews::Add(const Orientation& orientation) {
    // Counting starts at the number of views: with Entry 0 and Entry 2 kept, it tries 2, finds it
    // taken and returns Entry 3. The lambda reads the number by reference, so its result follows
    // the increments.
    std::size_t number = m_views.size();
    const auto name = [&] { return QStringLiteral("Entry %1").arg(number); };
    while (m_views.count(name())) ++number;
    m_views[name()] = orientation;
    return name();
}

void CustomViews::Insert(const QString& name, const Orientation& orientation) {
    // For unit vectors this length is the sine of the angle between them, and 1e-3 is about 0.06
    // degrees. A zero vector is left out too.
    if (views::Length(views::Cross(orientation.ViewUp, orientation.DirectionOfProjection)) > 1e-3)
        m_views.emplace(name, orientation);
}

bool CustomViews::Rename(const QString& from, const QString& to) {
    const auto found = m_views.find(from);
    if (found == m_views.end() || m_views.count(to)) return false;
    // The key of a map entry is constant while it is in the map. Taking the node out lets the name
    // change without copying the view.
    auto node = m_views.extract(found);
    node.key() = to;
    m_views.insert(std::move(node));
    return true;
}

static QString Key(const QString& prefix, int index) {
    return prefix + QStringLiteral("CUSTOM_VIEW_%1::").arg(index);
}

void CustomViews::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetData(prefix + "CUSTOM_VIEWS_COUNT", int(m_views.size()));
    int index = 0;
    for (const auto& [name, view] : m_views) {
        const QString key = Key(prefix, index++);
        document.SetData(key + "NAME", name);
        document.SetVector(key + "VIEWUP", view.ViewUp.v, 3);
        document.SetVector(key + "DIRECTION", view.DirectionOfProjection.v, 3);
    }
}

void CustomViews::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    m_views.clear();
    int count = 0;
    document.GetData(prefix + "CUSTOM_VIEWS_COUNT", count);
    for (int i = 0; i < count; ++i) {
        const QString key = Key(prefix, i);
        QString name;
        Orientation view;
        // A count larger than the number of stored views ends at the first one without a name.
        if (document.GetData(key + "NAME", name) < 0) break;
        document.GetVector(key + "VIEWUP", view.ViewUp.v, 3);
        document.GetVector(key + "DIRECTION", view.DirectionOfProjection.v, 3);
        Insert(name, view);
    }
}
