#pragma once

#include <memory>
#include <vector>

class xVisualObject;

/// The project's own objects, which belong to no workflow, as they are when this is made.
class FreeObjects {
public:
    FreeObjects();
    ~FreeObjects();
    /// All of them are as they were then; those that came since go. Once.
    void Restore();
    /// Those that are still there are seen as they were.
    void RestoreLook() const;

    static std::vector<std::shared_ptr<xVisualObject>> Find();

private:
    struct Kept;
    std::vector<Kept> m_kept;
};
