#pragma once

#include <functional>
#include <memory>
#include <vector>

class BorrowedLook;
class xMeshLabel;
class xVisualObject;

/// Shows a photograph of the patient behind the objects of the space view, seen from where it was taken. There is one
/// while the CAD module is loaded.
class PatientPicture {
public:
    PatientPicture();
    ~PatientPicture();
    static PatientPicture* Get();

    /// All of the project, in the order of their kinds and names. Only those that were matched to a scan can be shown.
    static std::vector<xVisualObject*> FindAll();
    /// By its number; below 0: none. The view goes to the middle of that object.
    void Show(int id, const xMeshLabel* middle);
    int GetShown() const { return m_shown; }
    std::function<void()> Changed;  ///< another one is shown

private:
    int m_shown = -1;
    std::unique_ptr<xMeshLabel> m_picture;                ///< not in the document
    std::vector<std::unique_ptr<BorrowedLook>> m_hidden;  ///< all pictures, which would pass through the teeth
};
