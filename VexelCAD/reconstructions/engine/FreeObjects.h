#pragma once

#include <QStringList>
#include <memory>
#include <vector>

class xPolyData;
class xVisualObject;

/// The project's own objects, which belong to no workflow, as they are when this is made.
class FreeObjects {
public:
    FreeObjects();
    /// What a project keeps of it: the numbers of those that are seen. Only that can be restored then.
    explicit FreeObjects(const QString& seen);
    ~FreeObjects();
    QString GetSeen() const { return m_seen.join(','); }
    /// Whether objects came, went, moved or got other shapes since.
    bool HaveChanged() const;
    /// All of them are as they were then; those that came since go. Once.
    void Restore();
    /// Those that are still there are seen as they were.
    void RestoreLook() const;

    static std::vector<std::shared_ptr<xVisualObject>> Find();
    /// Where nobody remembers which of them the user had hidden.
    static void Show();
    /// Tells the smallest change of a shape, and of where it lies.
    static unsigned long long HashOf(const xVisualObject& object);
    static unsigned long long HashOf(xPolyData& mesh);

private:
    struct Kept;
    std::vector<Kept> m_kept;
    QStringList m_seen;
    bool m_isLoaded = false;
};
