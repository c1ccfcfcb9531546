#pragma once

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "VexelCAD/library/smile/xSmileDesignHelperPrimitive.h"
#include "foundation/dispatch/dispatch.h"

class BorrowedLook;
class SmileView;
class xMeshLabel;
class xVisualObject;

/// Shows a photograph of the patient behind the objects of the space view, seen from where it was taken. One on which
/// the lips are known has a view of its own. There is one while the CAD module is loaded.
class PatientPicture : private qv::enable_dispatch_t {
public:
    /// What was drawn on a photograph: the lips, in its own frame, and guides.
    struct Smile {
        std::vector<ml::vec3f> lips;
        std::vector<xSmileDesignHelperPrimitive> guides;
    };
    /// Set by whoever knows.
    static std::function<Smile(const xMeshLabel& picture)> FindSmile;

    PatientPicture();
    ~PatientPicture();
    static PatientPicture* Get();

    /// All of the project, in the order of their kinds and names. Only those that were matched to a scan can be shown.
    static std::vector<xVisualObject*> FindAll();
    /// By its number; below 0: none. The view goes to the middle of that object.
    void Show(int id, const xMeshLabel* middle);
    int GetShown() const { return m_shown; }
    /// It goes, unless it is asked for again at once: the panel that wanted it may be made anew.
    void Leave();
    /// Null while the photograph shown has none.
    SmileView* GetSmileView() const { return m_smile.get(); }
    std::function<void()> Changed;  ///< another one is shown

private:
    int m_shown = -1;
    std::array<double, 16> m_place{};  ///< of the photograph and the lips on it, when they were taken over
    std::vector<ml::vec3f> m_lips;
    bool m_leaves = false;
    std::unique_ptr<SmileView> m_smile;
    std::unique_ptr<xMeshLabel> m_picture;                ///< not in the document
    std::vector<std::unique_ptr<BorrowedLook>> m_hidden;  ///< all pictures, which would pass through the teeth
};
